import { release as kernelRelease } from "node:os";
import { join } from "node:path";
import { appName, flavourId, version } from "@model/product/build";
import "./components";
import { chromiumShell } from "./shell/chromium/chromium-shell";
import { findChromium } from "./shell/chromium/find-chromium";
import { hasZenity, zenityDialogs } from "./shell/chromium/zenity";
import { startComponents } from "./start/components";
import { reportCrash } from "./start/crash-reports";
import type { Host } from "./start/host";
import { type Launch, Message, readLaunch } from "./start/launch";
import { type Log, openLog } from "./start/log";
import { heardLaunch } from "./start/main-dispatch";
import { osInfoOf } from "./start/os-info";
import { type LocalService, localService } from "./start/service";
import { openSettingsStore, type SettingsStore, storedTheme } from "./start/settings-store";
import { becomeOnlyInstance, type FurtherLaunch, privateFolder } from "./start/single-instance";
import { clientFiles } from "./windows/client-files";

const { platform, env } = process;

function chromium(isHeadless: boolean): string {
  const program = findChromium();
  if (!program)
    throw new Message("The windows need Chromium: install it, or set CHROMIUM_PATH to the program.");
  if (platform === "linux" && !isHeadless && !env["DISPLAY"] && !env["WAYLAND_DISPLAY"])
    throw new Message("There is no display to open a window on. Start this in a graphical session.");
  return program;
}

async function openShell(launch: Launch, log: Log, store: SettingsStore) {
  const { applicationFolder, isHeadless, userFolder } = launch;
  const windowClass = `${flavourId}-desktop`;
  const origin = `http://${flavourId}.localhost`;
  let service: LocalService | undefined;
  const shell = chromiumShell({
    program: chromium(isHeadless),
    profile: join(userFolder, "windows"),
    windowClass,
    isHeadless,
    log,
    origin,
    service: () => service?.url ?? "",
    files: clientFiles(origin, join(applicationFolder, "client")),
    dialogs: !isHeadless && (await hasZenity()) ? zenityDialogs : undefined,
    launcher: {
      name: appName,
      icon: join(applicationFolder, "client/img/logo.svg"),
      windowClass,
      command: launch.command,
    },
    dataHome: launch.dataHome,
    theme: storedTheme(store),
    async ended(hasShown) {
      if (!hasShown) console.error("Chromium has ended without opening a window.");
      await service?.stop();
      process.exit(hasShown ? 0 : 1);
    },
  });
  // The browser starts meanwhile.
  service = launch.service
    ? { url: launch.service, stop: async () => {} }
    : await localService(join(applicationFolder, "service/main.js"), launch.dataFolder);
  return { shell, service: service.url };
}

async function run(): Promise<void> {
  const launch = readLaunch(process.argv.slice(2), env, import.meta.url);
  const { isDevelopment, links, userFolder } = launch;
  const log = openLog(join(userFolder, "host.log"), isDevelopment);
  const early: (readonly string[])[] = [];
  let heard: FurtherLaunch = (args) => void early.push(args);
  const folder = privateFolder(`${flavourId}-desktop`);
  const release = await becomeOnlyInstance(folder, launch.profile, links, (args) => heard(args));
  if (!release) {
    log.info("Another instance of the app is already running. Exiting.");
    return;
  }
  process.once("exit", release);

  const store = openSettingsStore(join(userFolder, "settings.json"), log);
  const host: Host = {
    ...(await openShell(launch, log, store)),
    log,
    store,
    args: links,
    isDevelopment,
    isReset: launch.isReset,
    isAppStore: launch.isAppStore,
    osInfo: osInfoOf(platform, kernelRelease()),
    platform,
    appName,
    version,
    applicationFolder: launch.applicationFolder,
    userFolder,
    environment: env,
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
  const quit = () => host.shell.quit();
  // The last one comes when the terminal is closed.
  process.on("SIGINT", quit).on("SIGTERM", quit).on("SIGHUP", quit);
}

run().catch((error: unknown) => {
  console.error(error instanceof Message ? error.message : error);
  process.exit(1);
});
