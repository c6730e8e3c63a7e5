import type { WorkerFailure, WorkerMessage } from "@client/core/channels/worker-channel";
import { type AppEvent, event } from "@client/core/loop/events";
import { decode, encode } from "@model/data";
import { measureOthersWith } from "@model/document/lines/text-width";
import { flavourId } from "@model/product/build";
import { Analyzer } from "./analyzer";
import { measureInSystemFonts } from "./system-fonts";

/** What the analyzer needs of the thread that it runs on. */
type WorkerScope = {
  postMessage(message: string): void;
  addEventListener(type: "message", listener: (message: { readonly data: unknown }) => void): void;
  addEventListener(type: "error", listener: (error: ErrorEvent) => void): void;
};

function canMake(make: () => unknown): boolean {
  try {
    return Boolean(make());
  } catch {
    return false;
  }
}

const failureOf = ({ error, message, filename, lineno, colno }: ErrorEvent): WorkerFailure => ({
  ...(error instanceof Error
    ? { name: error.name, message: error.message, stack: error.stack }
    : { message }),
  filename,
  "line-number": lineno,
  "column-number": colno,
});

/** Answers the client's commands, in their order, until something fails. */
export function startWorker(scope: WorkerScope): void {
  const post = (answer: AppEvent) => scope.postMessage(encode(answer));
  const analyzer = new Analyzer(flavourId, post);
  let hasFailed = false;
  scope.addEventListener("error", (failure) => {
    failure.preventDefault();
    // The copy of the draft can't be trusted any more, and one report is enough.
    hasFailed = true;
    analyzer.stop();
    post(event(":analyzer/error", failureOf(failure)));
  });
  scope.addEventListener("message", ({ data }) => {
    // Safe: only the client of the same build writes to this thread.
    if (!hasFailed) analyzer.take(decode(String(data)) as WorkerMessage);
  });
  const hasCanvas = canMake(() => new OffscreenCanvas(0, 0).getContext("2d"));
  if (hasCanvas) measureOthersWith(measureInSystemFonts);
  post(
    event(":analyzer/setup", {
      "offscreen-canvas?": hasCanvas,
      "font-face?": canMake(() => new FontFace("", "")),
    }),
  );
}
