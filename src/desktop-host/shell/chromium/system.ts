// What the desktop around the windows does for us. Every address and path is one argument of a program, never a
// part of a command line.

import { execFile, spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";

const run = promisify(execFile);

const openers: Partial<Record<NodeJS.Platform, string>> = { darwin: "open", win32: "explorer.exe" };

/** Opens an address or a folder with the program that the system has for it. */
export function openBySystem(address: string, onError: (error: Error) => void): void {
  const opener = spawn(openers[process.platform] ?? "xdg-open", [address], {
    stdio: "ignore",
    detached: true,
  });
  opener.on("error", onError);
  opener.unref();
}

/** Shows a file in the file manager, chosen where that can be asked for. */
export async function showInFileManager(path: string, onError: (error: Error) => void): Promise<void> {
  // A comma would begin the next item.
  const items = `array:string:${pathToFileURL(path).href.replaceAll(",", "%2C")}`;
  const call = ["--session", "--print-reply", "--dest=org.freedesktop.FileManager1"];
  const method = ["/org/freedesktop/FileManager1", "org.freedesktop.FileManager1.ShowItems"];
  try {
    if (process.platform !== "linux") throw new Error("No such service");
    await run("dbus-send", [...call, ...method, items, "string:"], { timeout: 3000 });
  } catch {
    openBySystem(dirname(path), onError);
  }
}

/** For the desktop's menus: a value of "Exec" in double quotes. */
const quoted = (text: string): string => `"${text.replace(/[\\"`$]/g, "\\$&").replaceAll("%", "%%")}"`;

export type Launcher = {
  readonly name: string;
  readonly scheme: string;
  readonly icon: string;
  readonly windowClass: string;
  /** The program with its arguments; the link follows them. */
  readonly command: readonly string[];
};

/** Enters the application among those of this person and makes it the one for links of its scheme. */
export async function registerLauncher(launcher: Launcher, dataHome: string): Promise<void> {
  const { name, scheme, icon, windowClass, command } = launcher;
  const type = `x-scheme-handler/${scheme}`;
  const file = `${scheme}-desktop.desktop`;
  const lines = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${name}`,
    `Exec=${command.map(quoted).join(" ")} %u`,
    `Icon=${icon}`,
    `StartupWMClass=${windowClass}`,
    `MimeType=${type};`,
    "Terminal=false",
  ];
  const folder = join(dataHome, "applications");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, file), `${lines.join("\n")}\n`);
  await run("xdg-mime", ["default", file, type], { timeout: 5000 });
}
