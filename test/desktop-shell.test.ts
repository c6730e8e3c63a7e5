import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromiumShell } from "@desktop-host/shell/chromium/chromium-shell";
import type { Shell, ShellWindow, WindowListeners } from "@desktop-host/shell/shell";
import { silentLog } from "@desktop-host/start/log";
import { clientFiles } from "@desktop-host/windows/client-files";
import { afterAll, beforeEach, expect, test } from "vitest";
import { chromiumWithoutSandbox } from "./without-sandbox";

// Windows without a screen: what Chromium itself does with a page of ours.

const origin = "http://plumetta.localhost";
const folders: string[] = [];
/** What the system would open goes into this file. */
let opened: string;
let shell: Shell;
let ended: Promise<boolean>;

beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), "shell-"));
  folders.push(folder);
  mkdirSync(join(folder, "client"));
  writeFileSync(
    join(folder, "client/index.html"),
    `<!doctype html><title>Page</title><script>
      const { sendEvent, receive } = desktopHost;
      receive("app-dispatch", (_, text) => {
        try { sendEvent("result " + eval(text)); } catch (error) { sendEvent("error " + error); }
      });
      receive("will-quit", (channel) => sendEvent(channel));
      sendEvent("hello " + location.hash + " " + serviceHost + " " + navigator.userAgent.split(" ").pop());
    </script>`,
  );
  const files = clientFiles(origin, join(folder, "client"));

  opened = join(folder, "opened");
  mkdirSync(join(folder, "bin"));
  // Appends its first argument as one line, so several openings add up in the file instead of
  // replacing each other.
  writeFileSync(join(folder, "bin/xdg-open"), `#!/bin/sh\necho "$1" >> "${opened}"\n`, { mode: 0o755 });
  // The new folder goes in front, so this test's script wins over the system's and over those of
  // earlier tests, which stay in the path.
  process.env["PATH"] = `${join(folder, "bin")}:${process.env["PATH"]}`;

  /** The first time a window's page can't be had, as when Escape stops it. */
  let isLost = true;
  ended = new Promise((resolve) => {
    shell = chromiumShell({
      theme: "system",
      program: chromiumWithoutSandbox(folder),
      profile: join(folder, "profile"),
      windowClass: "test",
      isHeadless: true,
      log: silentLog,
      origin,
      service: () => "http://localhost:4230",
      // Its script is made of texts, which the usual policy would refuse.
      files: async (address) => {
        // Whatever is asked for first gets no answer. The tests still expect a hello, so a window
        // has to get over that on its own.
        const file = isLost ? undefined : await files(address);
        isLost = false;
        return file && { ...file, headers: { "content-type": "text/html" } };
      },
      dialogs: undefined,
      launcher: { name: "Test", icon: "", windowClass: "test", command: [] },
      dataHome: folder,
      ended: resolve,
    });
  });
});

afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

function open(fragment = "") {
  // Page events and window callbacks share this list, so their order can be checked too.
  const heard: string[] = [];
  let isAllowed = false;
  const listeners: WindowListeners = {
    message: (text) => void heard.push(text),
    focused() {},
    blurred() {},
    mayClose() {
      heard.push("may it close?");
      return isAllowed;
    },
    closed: () => void heard.push("closed"),
    crashed: () => void heard.push("crashed"),
    hangs: () => void heard.push("hangs"),
    loading: () => void heard.push("loading"),
  };
  const window: ShellWindow = shell.openWindow({
    bounds: { width: 800, height: 600 },
    query: "",
    fragment,
    listeners,
  });
  return {
    window,
    heard,
    // The flag is read anew at each request to close, so this works on a window that is already
    // open.
    allow: () => {
      isAllowed = true;
    },
    run: (code: string) => window.send("app-dispatch", code),
  };
}

test("a window shows our page, edits its fields, holds its closing up and lets no other page in", async () => {
  const { window, heard, run, allow } = open("topic");
  const hello = "hello #topic http://localhost:4230 kestrane-desktop";
  await expect.poll(() => heard).toEqual(["loading", hello]);

  run("1 + 1");
  await expect.poll(() => heard.at(-1)).toBe("result 2");
  run("location.href = 'file:///etc/passwd'");
  // The trailing 'asked' is the value of the evaluated code, which gives the test a definite
  // answer to wait for.
  run("window.open('https://a.example/?b=1&c', '_blank', 'noopener'); 'asked'");
  await expect.poll(() => heard.at(-1)).toBe("result asked");
  run("location.href = 'https://b.example/'");
  const addresses = ["https://a.example/?b=1&c", "https://b.example/"];
  // The last line break leaves an empty text that slice drops. Sorting is needed because the two
  // openings may be written in either order. The exact match also shows that the file address was
  // not handed to the system.
  await expect
    .poll(() => existsSync(opened) && readFileSync(opened, "utf8").split("\n").slice(0, -1).sort())
    .toEqual(addresses);
  run("document.title");
  await expect.poll(() => heard.at(-1)).toBe("result Page");

  // Only what comes after this point counts, as the same loading and hello are already in the
  // list.
  const before = heard.length;
  run("location.reload()");
  await expect.poll(() => heard.slice(before)).toEqual(["result undefined", "loading", hello]);

  window.close();
  await expect.poll(() => heard.at(-1)).toBe("may it close?");
  // The page echoes the channel's name, which proves that it outlived the refused closing.
  window.send("will-quit");
  await expect.poll(() => heard.at(-1)).toBe("will-quit");

  const second = open();
  await expect.poll(() => second.heard.at(-1)).toContain("hello");
  // Without a declaration, field becomes a global, so code sent later can still reach it.
  second.run("document.body.append(field = document.createElement('input')); field.focus()");
  second.run("document.execCommand('insertText', false, 'rain'); field.value");
  await expect.poll(() => second.heard.at(-1)).toBe("result rain");
  for (const [command, left] of [
    ["undo", ""],
    ["redo", "rain"],
  ] as const) {
    second.window.edit(command);
    // The last entry may still be the answer to an earlier question, so each poll asks again until
    // the edit shows.
    const text = () => {
      second.run("field.value");
      return second.heard.at(-1);
    };
    await expect.poll(text).toBe(`result ${left}`);
  }
  second.allow();
  second.window.close();
  await expect.poll(() => second.heard.at(-1)).toBe("closed");

  allow();
  window.close();
  await expect.poll(() => heard.at(-1)).toBe("closed");
  expect(await ended).toBe(true);
});

test("a document becomes a PDF with the client's files, and none of its scripts runs", async () => {
  const page = (text: string) => `<p style="break-after: page">${text}</p>`;
  const html = `${page("One")}${page("Two")}<script>document.body.innerHTML = ""</script>`;
  // Latin-1 turns each byte into one character, so patterns can search the binary file.
  const pdf = Buffer.from(await shell.makePdf({ html, isLandscape: true })).toString("latin1");
  expect(pdf.slice(0, 5)).toBe("%PDF-");
  expect(pdf).toMatch(/\/MediaBox \[0 0 792 612\]/);
  // The word boundary keeps "/Pages" from counting. Had the script emptied the body, the two
  // paragraphs and their page breaks would be gone.
  expect(pdf.match(/\/Type \/Page\b/g)?.length).toBeGreaterThan(1);
});
