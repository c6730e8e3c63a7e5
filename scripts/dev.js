import { spawn } from "node:child_process";
import { rmSync } from "node:fs";
import { createServer } from "node:http";
import { join } from "node:path";
import { build } from "./build.js";
import { root } from "./install.js";
import { serviceIn, settings } from "./start.js";

/** Builds again after each change, starts the service again and reloads the open pages. */
export async function run() {
  const { flavour, environment } = await settings();
  // A folder for each port, so that two of them can run side by side.
  const folder = join(root, ".cache", `dev-${environment.PORT}`);

  /** @type {Set<import("node:http").ServerResponse>} */
  const pages = new Set();
  const reloads = createServer((_request, response) => {
    response.writeHead(200, { "content-type": "text/event-stream", "access-control-allow-origin": "*" });
    response.flushHeaders();
    pages.add(response);
    response.once("close", () => pages.delete(response));
  });
  await new Promise((listening) => reloads.listen(0, "127.0.0.1", () => listening(undefined)));
  const address = /** @type {import("node:net").AddressInfo} */ (reloads.address());
  const reload = () => {
    for (const page of pages) page.write("data: changed\n\n");
  };

  /** @type {import("node:child_process").ChildProcess | undefined} */
  let child;
  const start = () => {
    const started = spawn(process.execPath, ["--enable-source-maps", serviceIn(folder)], {
      stdio: ["ignore", "pipe", "inherit"],
      env: { ...process.env, ...environment, CLIENT_DIR: join(folder, "client") },
    });
    child = started;
    // The page may ask as soon as the service has said where it is.
    started.stdout.once("data", reload);
    started.stdout.pipe(process.stdout, { end: false });
  };
  const restart = () => {
    if (!child || child.exitCode !== null) return start();
    child.once("exit", start);
    child.kill();
  };

  const watchers = await build({
    flavour,
    environment: "dev",
    folder,
    watch: true,
    reloadAddress: `http://127.0.0.1:${address.port}`,
  });
  // The service names its address at once, so it waits until there is a page to open.
  const built = new Set();
  [() => (child ? reload() : restart()), restart].forEach((changed, index) => {
    const watcher = /** @type {import("rolldown").RolldownWatcher} */ (watchers[index]);
    watcher.on("event", (event) => {
      if (event.code === "BUNDLE_END" && built.add(index).size === watchers.length) changed();
      if (event.code === "ERROR") console.error(event.error.message);
    });
  });

  const stop = () => {
    child?.kill();
    rmSync(folder, { recursive: true, force: true });
    process.exit(0);
  };
  process.once("SIGINT", stop);
  process.once("SIGTERM", stop);
}
