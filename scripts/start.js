import { execFileSync, fork } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import Database from "libsql";
import { fingerprint } from "./fingerprint.js";
import { flavourNamed } from "./flavours.js";
import { Message, root } from "./install.js";

/** @import { Flavour } from "./flavours.js" */

/** @param {number} port @param {string} host */
const isTaken = (port, host) =>
  new Promise((settle) => {
    const probe = createServer();
    probe.once("error", (/** @type {NodeJS.ErrnoException} */ error) => settle(error.code === "EADDRINUSE"));
    probe.listen(port, host, () => probe.close(() => settle(false)));
  });

/**
 * Each flavour is a product with accounts and documents of its own.
 * @param {Flavour} flavour @param {string} [given]
 */
export const dataFolder = (flavour, given) =>
  resolve(given || process.env["DATA_DIR"] || join(root, "data", flavour));

/**
 * The address of the service that has the folder, if one runs there: it alone may read its database.
 * @param {string} data
 */
function runningAt(data) {
  const file = join(data, "service.db");
  if (!existsSync(file)) return undefined;
  let database;
  try {
    database = new Database(file, { readonly: true });
    database.prepare("SELECT name FROM sqlite_master").get();
    return undefined;
  } catch (error) {
    const isHeld = /** @type {{ code?: string }} */ (error).code === "SQLITE_BUSY";
    const address = join(data, "address");
    // Whatever else is wrong with it, the service says.
    return isHeld && existsSync(address) ? readFileSync(address, "utf8").trim() : undefined;
  } finally {
    database?.close();
  }
}

const help = `npm start -- [--flavour plumetta|kestrane] [--port 4230] [--host 127.0.0.1] [--data FOLDER]

"--host 0.0.0.0" lets other machines in. All else is set in the environment: see docs/hosting.md.`;

/** What `npm start` and `npm run dev` take; the same settings can come from the environment. */
export async function settings() {
  const { values } = parseArgs({
    args: process.argv.slice(3),
    options: {
      flavour: { type: "string" },
      host: { type: "string" },
      port: { type: "string" },
      data: { type: "string" },
      help: { type: "boolean", short: "h" },
    },
  });
  if (values.help) {
    console.log(help);
    process.exit(0);
  }
  const flavour = flavourNamed(values.flavour);
  const data = dataFolder(flavour, values.data);
  // Asked before anything is built: a running service hands out the files of its build.
  const running = runningAt(data);
  if (running) throw new Message(`It already runs at ${running}`);
  const port = values.port ?? process.env["PORT"] ?? "4230";
  const host = values.host || process.env["HOST"] || "127.0.0.1";
  if (/^\d+$/.test(port) && Number(port) < 65536 && (await isTaken(Number(port), host)))
    throw new Message(`Port ${port} is taken. Choose another one: npm start -- --port ${Number(port) + 1}`);
  return { flavour, environment: { PORT: port, HOST: host, DATA_DIR: data } };
}

/** The service of a built product; it finds the client beside it. @param {string} folder */
export const serviceIn = (folder) => join(folder, "service/main.js");

/** Builds, unless the folder holds a whole build of the same sources. @param {Flavour} flavour @param {string} folder */
export function buildIfChanged(flavour, folder) {
  // Among the client's files, which every build deletes first.
  const stamp = join(folder, "client/.fingerprint");
  const current = fingerprint(flavour);
  if (existsSync(stamp) && existsSync(serviceIn(folder)) && readFileSync(stamp, "utf8") === current) return;
  // In a process of its own: the bundler's memory is free again before the service starts.
  try {
    execFileSync(process.execPath, [join(root, "scripts/run.cjs"), "build", "--flavour", flavour], {
      stdio: "inherit",
    });
  } catch {
    process.exit(1); // The build has said why.
  }
  writeFileSync(stamp, current);
}

/**
 * Runs the service, and starts it again whenever it fails. Ends with it.
 * @param {string} file @param {NodeJS.ProcessEnv} env
 * @returns {() => void} ends it for good
 */
function keepRunning(file, env) {
  let isWanted = true;
  let hasStarted = false;
  /** @type {import("node:child_process").ChildProcess} */
  let child;
  const start = () => {
    hasStarted = false;
    child = fork(file, { env, execArgv: [...process.execArgv, "--enable-source-maps"] });
    child.once("message", () => {
      hasStarted = true;
    });
    child.once("exit", (code) => {
      if (!isWanted || !hasStarted || code === 0) process.exit(code ?? 1);
      console.error("The service has failed. It starts again.");
      start();
    });
  };
  start();
  return () => {
    isWanted = false;
    // It ends once nobody listens to it. Ctrl+C has reached it already, and a second signal would cut it off.
    if (!hasStarted) child.kill();
    else if (child.connected) child.disconnect();
  };
}

export async function run() {
  const parent = process.ppid;
  const { flavour, environment } = await settings();
  const folder = join(root, "dist", flavour);
  buildIfChanged(flavour, folder);
  // A class that signs in at once needs more threads than Node.js has by itself.
  const end = keepRunning(serviceIn(folder), { UV_THREADPOOL_SIZE: "16", ...process.env, ...environment });
  process.on("SIGINT", end);
  process.on("SIGTERM", end);
  // npm passes a signal on to its shell, and that ends alone.
  if (process.env["npm_lifecycle_event"] === "start")
    setInterval(() => process.ppid === parent || end(), 500).unref();
}
