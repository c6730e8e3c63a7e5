import { decode, encode, type Keyword } from "@model/data";
import { component, kept } from "../loop/components";
import { effect } from "../loop/effects";
import { type AppEvent, event, receivedEvent } from "../loop/events";
import { loadLater } from "../start/later-code";
import { pageInputs } from "../start/page-inputs";

/** A command for the analyzer, or what it answers: both travel as Transit JSON. */
export type WorkerMessage = readonly [topic: Keyword, payload?: unknown];

interface WorkerChannel {
  post(message: WorkerMessage): void;
}

export type WorkerFailure = {
  readonly message?: string;
  readonly name?: string;
  readonly stack?: string;
  readonly filename?: string;
  readonly "line-number"?: number;
  readonly "column-number"?: number;
};

declare module "../loop/events" {
  interface Events {
    /** The analyzer failed, in a message or as a whole. */
    ":analyzer/error": WorkerFailure;
  }
}

declare module "../loop/components" {
  interface Components {
    readonly ":analyzer": WorkerChannel;
  }
}

declare module "../loop/effects" {
  interface Effects {
    readonly analyzer?: readonly WorkerMessage[] | null | false;
  }
}

type WorkerLike = Pick<Worker, "postMessage" | "onmessage" | "onmessageerror" | "onerror">;

/**
 * Messages keep their order in both directions; each answer is put as the event that it names. A worker whose
 * script is lost on the way starts once more when that can be had, and gets all that the first one was sent.
 */
export function openWorkerChannel(start: () => WorkerLike, put: (event: AppEvent) => void): WorkerChannel {
  let worker: WorkerLike | undefined;
  let unanswered: WorkerMessage[] | undefined = [];
  let isSecond = false;
  const open = () => {
    try {
      worker = start();
    } catch (error) {
      // Writing goes on without pages, counts and search.
      unanswered = undefined;
      put(event(":analyzer/error", { message: String(error) }));
      return;
    }
    worker.onerror = (error) => {
      error.preventDefault();
      // A script that can't be loaded has no message.
      if (error.message === undefined && !isSecond) {
        isSecond = true;
        void loadLater(["analyzer"], async () => open());
        return;
      }
      put(
        event(":analyzer/error", {
          message: error.message ?? "worker--not-loaded",
          filename: error.filename,
          "line-number": error.lineno,
          "column-number": error.colno,
        }),
      );
    };
    worker.onmessage = ({ data }) => {
      unanswered = undefined;
      const received = receivedEvent(decode(String(data)));
      if (received) put(received);
    };
    for (const message of unanswered ?? []) worker.postMessage(encode(message));
  };
  open();
  return {
    post(message) {
      unanswered?.push(message);
      worker?.postMessage(encode(message));
    },
  };
}

component(":analyzer", {
  uses: [":main-events"],
  start(parts, { window }) {
    const { scriptPath } = pageInputs(window);
    return openWorkerChannel(() => {
      if (!scriptPath) throw new Error("analyzer--no-script");
      return new window.Worker(scriptPath, { type: "module" });
    }, parts[":main-events"].put);
  },
  resume: kept,
});

effect("analyzer", (messages, system) => {
  for (const message of messages) system[":analyzer"].post(message);
});
