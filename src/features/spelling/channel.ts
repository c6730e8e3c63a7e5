import { sendToHost } from "@client/core/channels/host";
import type { System } from "@client/core/loop/components";
import { effect } from "@client/core/loop/effects";
import { event, receivedEvent } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import type { CheckerRequest } from "@model/spelling/messages";
import type { WorkerRequest } from "./worker";

declare module "@client/core/loop/effects" {
  interface Effects {
    /** To the shell around the page if there is one, else to a worker. Answers come as events. */
    readonly spellchecker?: readonly CheckerRequest[];
  }
}

let worker: Worker | undefined;

/** It is heavy, so it starts with the first request; after a failure, anew with the next one. */
function startWorker({ dispatch }: System): Worker {
  const started = new Worker(new URL("./worker.ts", import.meta.url), { type: "module" });
  started.onmessage = ({ data }) => {
    const answer = receivedEvent(data);
    if (answer) dispatch(answer);
  };
  started.onerror = (failure) => {
    failure.preventDefault();
    started.terminate();
    worker = undefined;
    dispatch(event(":spellcheck/failed", { message: failure.message ?? "worker--not-loaded" }));
  };
  return started;
}

effect("spellchecker", (requests, system) => {
  const { window } = system.platform;
  if (window.desktopHost || window.webkit?.messageHandlers?.iosListener) {
    for (const request of requests) sendToHost(window, request);
    return;
  }
  try {
    worker ??= startWorker(system);
    const repository = pageInputs(window).url("/dictionaries/");
    for (const request of requests) worker.postMessage({ repository, request } satisfies WorkerRequest);
  } catch (error) {
    system.dispatch(event(":spellcheck/failed", { message: String(error) }));
  }
});
