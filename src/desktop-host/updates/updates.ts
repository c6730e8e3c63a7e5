import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { createReadStream, mkdirSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { download } from "@desktop-host/files/download";
import { topic } from "@desktop-host/loop/topics";
import { windowEvent } from "@desktop-host/loop/window-events";
import { component } from "@desktop-host/start/components";
import type { Host } from "@desktop-host/start/host";
import { fetchUpdate, isNewer, type Update } from "./feed";

declare module "@desktop-host/start/components" {
  interface Components {
    readonly ":app.system/updates": {
      /** Looks for a newer version because somebody asked. */
      readonly check: () => void;
      /** Asks whether the version that has come is to be installed now. */
      readonly showDialog: () => Promise<void>;
    };
  }
}

const HOUR_MS = 3_600_000;

async function isGenuine(path: string, { sha512 }: Update): Promise<boolean> {
  const hash = createHash("sha512");
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex") === sha512;
}

/** Starts what installs the file; without such a program the writer gets to see the file. */
function install({ shell, environment, log }: Host, file: string): void {
  const [program, ...args] = environment["UPDATE_COMMAND"]?.split(" ") ?? [];
  if (!program) {
    shell.showInFolder(file);
    return;
  }
  log.info("quit-and-install");
  shell.quit(() => {
    const child = spawn(program, [...args, file], { detached: true, stdio: "ignore" });
    child.on("error", (error) => log.error("The update was not installed", error));
    child.unref();
  });
}

component(":app.system/updates", {
  uses: [":app.system/broadcast"],
  start({ ":app.system/broadcast": broadcast }, host) {
    const { log, environment, isDevelopment } = host;
    log.info("booting :app.system/updates");
    const feed = environment["UPDATE_FEED"];
    const folder = join(host.userFolder, "updates");
    let isBusy = false;
    let isAsking = false;
    let file: string | undefined;

    const progress = (percent: number) => {
      log.debug("download-progress", percent);
      broadcast([windowEvent(":app.updates/progress", { percent })]);
    };

    async function fetchFile(update: Update): Promise<string> {
      // Each version would leave its own there.
      await rm(folder, { recursive: true, force: true });
      mkdirSync(folder, { recursive: true });
      const path = join(folder, update.name);
      let told = -1;
      const onProgress = (bytes: number, total: number | undefined) => {
        const percent = total ? Math.min(99, Math.floor((100 * bytes) / total)) : 0;
        if (percent > told) progress(percent);
        told = Math.max(told, percent);
      };
      await download(update.address, path, { onProgress, redirect: "follow" });
      if (await isGenuine(path, update)) return path;
      await rm(path, { force: true });
      throw new Error("The update was damaged on its way");
    }

    async function look(address: string): Promise<void> {
      const update = await fetchUpdate(address);
      if (!isNewer(update.version, host.version)) {
        log.info("update-not-available");
        return broadcast([windowEvent(":app.updates/not-found", { "found?": false })]);
      }
      log.info("update-available");
      file = await fetchFile(update);
      log.info("update-downloaded");
      progress(100);
      broadcast([windowEvent(":app.updates/downloaded")]);
    }

    async function lookOnce(address: string): Promise<void> {
      if (isBusy) return;
      isBusy = true;
      try {
        await look(address);
      } catch (error) {
        const message = error instanceof Error ? error.message : String(error);
        log.error("update-check-error", message);
        broadcast([windowEvent(":app.updates/error", { message, error: { message } })]);
      } finally {
        isBusy = false;
      }
    }

    if (feed && !isDevelopment) {
      void lookOnce(feed);
      setInterval(() => {
        if (!file) void lookOnce(feed);
      }, HOUR_MS).unref();
    }
    log.info("booted :app.system/updates");
    return {
      check() {
        log.info("checking for updates");
        broadcast([windowEvent(":app.updates/checking")]);
        if (file) broadcast([windowEvent(":app.updates/downloaded")]);
        else if (feed) void lookOnce(feed);
        else broadcast([windowEvent(":app.updates/no-source")]);
      },
      async showDialog() {
        log.info("update-already-shown");
        if (!file || isAsking) return;
        isAsking = true;
        const question = host.shell.dialogs.ask({
          title: "Application Update",
          message: "A new version has been downloaded.",
          buttons: ["Install later", "Install and restart now"],
        });
        const choice = await question.finally(() => {
          isAsking = false;
        });
        if (choice === 1) install(host, file);
        else log.info("install-later");
      },
    };
  },
});

topic(":updates/check", ({ parts }) => parts[":app.system/updates"].check());
topic(":updater/show-dialog", ({ parts, inBackground }) =>
  inBackground(() => parts[":app.system/updates"].showDialog()),
);
