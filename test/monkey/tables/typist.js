// Somebody who types, in a thread of their own: whatever the window of the flood has to read delays no letter here.
import { randomUUID } from "node:crypto";
import { readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { parentPort, workerData } from "node:worker_threads";
import { io } from "socket.io-client";

const PAUSE_MS = 50;

/** @type {{ url: string, path: string, auth: object, pid: number, base: number, letter: string }} */
const { url, path, auth, pid, letter, ...given } = workerData;
let { base } = given;
const socket = io(url, { path, auth, transports: ["websocket"] });

/**
 * How long the service's own thread has worked, in milliseconds, so that it hardly counts what else the machine does.
 * Only Linux tells.
 */
const worked = () => Number(readFileSync(`/proc/${pid}/task/${pid}/schedstat`, "utf8").split(" ")[0]) / 1e6;

/** Settles with the number of the change. */
const acknowledged = () =>
  new Promise((resolve) => {
    socket.on("message", function listen(text) {
      if (!text.startsWith('["~:backend/ack"')) return;
      socket.off("message", listen);
      resolve(Number(/"~:change-id",(\d+)/.exec(text)?.[1]));
    });
  });

let sent = "";
// On a busy machine the line may be lost, and what was on it.
socket.on("connect", () => sent && socket.send(sent));

for (;;) {
  const start = worked();
  const next = acknowledged();
  sent = letter.replace("ENVELOPE", randomUUID()).replace('"BASE"', String(base));
  socket.send(sent);
  base = await next;
  parentPort?.postMessage(worked() - start);
  await sleep(PAUSE_MS);
}
