import { createHash } from "node:crypto";
import { homedir, release as kernelRelease } from "node:os";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { appName, flavourId, version } from "@model/product/build";
import "./components";
import { chromiumShell } from "./shell/chromium/chromium-shell";
import { findChromium } from "./shell/chromium/find-chromium";
import { hasZenity, zenityDialogs } from "./shell/chromium/zenity";
import { startComponents } from "./start/components";
import { reportCrash } from "./start/crash-reports";
import type { Host } from "./start/host";
import { openLog } from "./start/log";
import { heardLaunch } from "./start/main-dispatch";
import { osInfoOf } from "./start/os-info";
import { localService } from "./start/service";
import { openSettingsStore } from "./start/settings-store";
import { becomeOnlyInstance, type FurtherLaunch, privateFolder } from "./start/single-instance";
import { clientFiles } from "./windows/client-files";

const hostFile = fileURLToPath(import.meta.url);
const applicationFolder = dirname(dirname(hostFile));

/** What the user can act on: shown as this one line. */
class Message extends Error {}

const { values, positionals } = parseArgs({
  args: process.argv.slice(2),
  allowPositionals: true,
  options: {
    data: { type: "string" },
    service: { type: "string" },
    dev: { type: "boolean" },
    "dev-mas": { type: "boolean" },
    reset: { type: "boolean" },
  },
});
const isDevelopment = process.env["KESTRANE_DEV"] === "true" || Boolean(values.dev || values["dev-mas"]);

/** Each service has its own place on this machine, so that the work of one never comes before the accounts of another. */
const served = values.service?.replace(/\/+$/, "") ?? resolve(values.data ?? join("data", flavourId));
const dataHome = process.env["XDG_DATA_HOME"] || join(homedir(), ".local/share");
const profileName = createHash("sha256").update(served).digest("hex").slice(0, 12);
const userFolder = join(dataHome, `${flavourId}-desktop`, profileName);

async function run(): Promise<void> {
  const log = openLog(join(userFolder, "host.log"), isDevelopment);
  const early: (readonly string[])[] = [];
  let heard: FurtherLaunch = (args) => void early.push(args);
  const runtime = privateFolder(`${flavourId}-desktop`);
  const release = await becomeOnlyInstance(runtime, profileName, positionals, (args) => heard(args));
  if (!release) {
    log.info("Another instance of the app is already running. Exiting.");
    return;
  }
  process.once("exit", release);

  const program = findChromium();
  if (!program)
    throw new Message("The windows need Chromium: install it, or set CHROMIUM_PATH to the program.");
  const isHeadless = process.env["DESKTOP_HEADLESS"] === "true";
  if (
    process.platform === "linux" &&
    !isHeadless &&
    !process.env["DISPLAY"] &&
    !process.env["WAYLAND_DISPLAY"]
  )
    throw new Message("There is no display to open a window on. Start this in a graphical session.");

  const service = values.service
    ? { url: served, stop: async () => {} }
    : await localService(join(applicationFolder, "service/main.js"), served);
  const origin = `http://${flavourId}.localhost`;
  const shell = chromiumShell({
    program,
    profile: join(userFolder, "windows"),
    windowClass: `${flavourId}-desktop`,
    isHeadless,
    log,
    origin,
    service: service.url,
    files: clientFiles(origin, join(applicationFolder, "client")),
    dialogs: (await hasZenity()) && !isHeadless ? zenityDialogs : undefined,
    launcher: {
      name: appName,
      icon: join(applicationFolder, "client/img/logo.svg"),
      windowClass: `${flavourId}-desktop`,
      command: [
        process.execPath,
        hostFile,
        ...process.argv.slice(2).filter((arg) => !positionals.includes(arg)),
      ],
    },
    dataHome,
    ended: () => void service.stop().then(() => process.exit()),
  });
  const host: Host = {
    shell,
    log,
    store: openSettingsStore(join(userFolder, "settings.json"), log),
    args: positionals,
    isDevelopment,
    isReset: Boolean(values.reset),
    isAppStore: Boolean(values["dev-mas"]),
    osInfo: osInfoOf(process.platform, kernelRelease()),
    platform: process.platform,
    appName,
    version,
    applicationFolder,
    userFolder,
    service: service.url,
    environment: process.env,
  };
  log.info("App 'ready' event triggered. Booting...");
  const parts = startComponents(host);
  log.info("App is ready.");
  heard = (args) => heardLaunch(parts[":app.system/events"], args);
  for (const args of early) heard(args);

  // The windows hold what the writer is typing, so a fault of the host must not take them down.
  process.on("uncaughtException", (error) => {
    log.error("Uncaught", error);
    const { accountId } = parts[":app.system/event-loop"].state();
    const { message, stack = "" } = error;
    void reportCrash(host, { message, stack, account_id: accountId });
  });
  const quit = () => shell.quit();
  process.on("SIGINT", quit).on("SIGTERM", quit);
}

run().catch((error: unknown) => {
  console.error(error instanceof Message ? error.message : error);
  process.exit(1);
});
