// A thread that hears from the service's own once in each round. What has been silent for so many never answers again.
import { appendFile, writeSync } from "node:fs";
import { type Debugger, Session } from "node:inspector";
import { parentPort, workerData } from "node:worker_threads";
import type { Watch } from "./watch-thread";

const { roundMs, rounds, askForName, file } = workerData as Watch;

/** Some long steps in native code don't let themselves be looked at. */
const LOOK_MS = 5000;

function end(place: string): void {
  try {
    // The console of a thread needs the one that hangs.
    writeSync(2, `The service has stopped answering and is ended. It was busy ${place}\n`);
  } finally {
    process.kill(process.pid, "SIGKILL");
  }
}

function tellPlaceAndEnd(): void {
  setTimeout(end, LOOK_MS, "outside of JavaScript");
  const files = new Map<string, string>();
  const session = new Session();
  session.connectToMainThread();
  session.on("Debugger.scriptParsed", ({ params }) => void files.set(params.scriptId, params.url));
  session.on("Debugger.paused", ({ params }) => {
    const line = ({ functionName, location }: Debugger.CallFrame) =>
      `\n    at ${functionName || "<anonymous>"} (${files.get(location.scriptId)}:${location.lineNumber + 1})`;
    end(`here:${params.callFrames.map(line).join("")}`);
  });
  const findPlace = () => {
    session.post("Debugger.enable");
    session.post("Debugger.pause");
  };
  session.post("Runtime.evaluate", { expression: askForName }, (_, answer) => {
    const name: unknown = answer?.result?.value;
    // On a full disk it isn't noted, and may come again.
    if (name) appendFile(file, `${Date.now()} ${name}\n`, findPlace);
    else findPlace();
  });
}

let silent = 0;
parentPort?.on("message", () => {
  silent = 0;
});
// Not by the clock: while the machine sleeps or is short of memory, this thread stands still, too.
setInterval(() => ++silent === rounds && tellPlaceAndEnd(), roundMs);
