/*
 * Turns a failure of the analyzer into a crash and a report to the error tracker. `classify` sorts
 * it by name and message; the kind goes to the tracker and decides whether the crash gets the
 * title and message about the connection. `errorOf` rebuilds an `Error` from the plain fields, so
 * that the tracker gets an object with a stack where one can be had.
 */
import type { WorkerFailure } from "@client/core/channels/worker-channel";
import { event, handle } from "@client/core/loop/events";

/** The analyzer's script did not come, in the words of the various browsers. */
function isNetworkError(name: string | undefined, message: string): boolean {
  // `message` must be in lower case, as `classify` passes it, while `name` keeps its capitals.
  if (message === "worker--not-loaded" || message === "networkerror: load failed") return true;
  if (name === "NetworkError" && message === "load failed") return true;
  const isOfNetwork = name === "NetworkError" || message.includes("networkerror:");
  return isOfNetwork && message.includes("importscripts") && message.includes("failed to load");
}

function classify({ name, message }: WorkerFailure) {
  const text = (message ?? "").toLowerCase();
  if (text.trim() === "") return "analyzer--empty-message";
  return isNetworkError(name, text) ? "analyzer--network-error" : "analyzer--error";
}

function errorOf(failure: WorkerFailure): Error {
  const { filename, "line-number": line, "column-number": column } = failure;
  const error = new Error(failure.message ?? "");
  error.name = failure.name ?? "Error";
  const place = filename && `${error.name}: ${error.message}\n    at ${filename}:${line}:${column}`;
  // The failure's own stack goes first. Otherwise a file name gives a single frame, such as `at
  // app.js:3:7`, and without one the stack is undefined.
  error.stack = failure.stack ?? (place || undefined);
  return error;
}

handle(":analyzer/error", ({ text }, failure) => {
  const kind = classify(failure);
  const connection = {
    title: text("analyzer/connection-error", "Connection error"),
    message: text("analyzer/not-loaded", "Could not load the app. Please reload to continue."),
  };
  return {
    "error-tracker": {
      "error-obj": errorOf(failure),
      "uncaught?": true,
      "event-message": failure.message,
      "event-filename": failure.filename,
      "event-line-number": failure["line-number"],
      "event-column-number": failure["column-number"],
      "error-msg": kind,
    },
    dispatch: [
      event(":crashed", {
        "error-message": `analyzer: ${failure.message ?? ""}`,
        ...(kind !== "analyzer--error" && connection),
      }),
    ],
  };
});
