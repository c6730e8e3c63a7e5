// A web page, or a PDF behind a link, becomes a source.
import { refusalText } from "@client/core/errors/refusal-text";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isChannelConnected, textSetting } from "@client/core/state/accessors";
import { paragraphById } from "@model/document/paragraph";
import { briefNotice } from "../state";
import { awaitImport, endWaiting, importStarted, lineFailure, type OfSource } from "./source-events";

/**
 * Most of these events may come without a source id. Ending the wait for an undefined id then
 * removes no entry, so the handlers need no check of their own. The overdue event must have one,
 * because it looks for exactly that entry.
 */
declare module "@client/core/loop/events" {
  interface Events {
    ":notes/prompt-import-url": null;
    ":notes/import-url": null;
    ":ai.import-url/started": Partial<OfSource> & { readonly "no-spinner?"?: boolean };
    ":ai.import-url.backend/status": { readonly stage: string; readonly "num-images"?: number };
    ":ai.import-url/done": Partial<OfSource>;
    /** The service gives the reason, which names the page, or refuses the address. */
    ":ai.import-url/failed": Partial<OfSource> & { readonly reason?: string; readonly refusal?: string };
    ":ai.import-url/images-failed": { readonly "image-count": number };
    ":ai.import-url/running": Partial<OfSource>;
    /** Ends the wait for a request that the line has lost. */
    ":ai.import-url/overdue": OfSource;
  }
}

const LINK = ":note/import-url";
/** It stays until its page has come: after a failure nobody types it again. */
const SENT_LINK = ":note/sent-import-url";
/**
 * Counted from sending the request until the overdue check, not until the end of the whole import.
 */
const PATIENCE_MS = 30_000;

// The field starts empty while any import still waits to begin. Otherwise it offers the link last
// sent, which is cleared only when an import is done, so a failed link can be sent again without
// typing.
handle(":notes/prompt-import-url", ({ state, text }) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("link", "Link"),
      input: { placeholder: "https://" },
      "value-key": LINK,
      "focus-key": LINK,
      "default-value": state.edit?.notes?.["sources-importing"]?.length ? "" : textSetting(state, SENT_LINK),
      then: event(":notes/import-url"),
    }),
  ],
}));

// The id is made here and travels with the backend request, the waiting entry and the overdue
// timer, so that later events can be matched to this import.
handle(":notes/import-url", ({ state, text, newId }) => {
  const url = textSetting(state, LINK).trim();
  const source = { "source-id": newId() };
  if (url === "") return;
  const sent = event(":ui/set-value", { setting: SENT_LINK, value: url });
  // Offline, nothing is added to the waiting list and no timer starts. The link is still stored
  // first, so the next prompt can offer it.
  if (!isChannelConnected(state)) return { dispatch: [sent, event(":ai.import-url/failed", {})] };
  return mergeEffects(awaitImport(state, source["source-id"], url.replace(/^.*:\/\//, "")), {
    backend: [[":ai.import-url/start", { ...source, topic: state.topic, "in-note?": true, url }]],
    dispatch: [
      sent,
      briefNotice(text("import-url/started", "Import started"), { emoji: "⬇️" }),
      { event: event(":ai.import-url/overdue", source), "delay-ms": PATIENCE_MS },
    ],
  });
});

// The timer fires for every request that was sent. If the entry has gone by then, a start, an end
// or a failure has already been handled and there is nothing left to do.
handle(":ai.import-url/overdue", ({ state }, source) => {
  const id = source["source-id"];
  if (!state.edit?.notes?.["sources-importing"]?.some((each) => each.id === id)) return undefined;
  // The line was lost with the word that it has begun, and its note has come all the same.
  if (paragraphById(state, id)) return endWaiting(state, id);
  // Neither an answer nor a note has come, so the request counts as failed. The failure handler
  // removes the entry and supplies a reason if the connection is down.
  return { dispatch: [event(":ai.import-url/failed", source)] };
});

// The event may come with no payload at all. Without an id no waiting entry is touched, and the
// spinner still starts unless it is told to be quiet.
handle(":ai.import-url/started", ({ state, text }, told) => {
  const { "source-id": id, "no-spinner?": isQuiet } = told ?? {};
  const title = text("import-url/title", "Importing content from link");
  const spinner = [
    event(":spinner/start", { title, messages: [], "modal?": true }),
    event(":ai.import-url.backend/status", { stage: ":fetching" }),
  ];
  return mergeEffects(id ? importStarted(state, id) : {}, { "dispatch-after": isQuiet ? [] : spinner });
});

// Parsing gets a looping pair of messages, every other stage a single one. A stage that is not in
// the map falls back to the general "Processing..." text.
handle(":ai.import-url.backend/status", ({ text }, { stage, "num-images": count = 0 }) => {
  if (stage === ":parsing") {
    const messages = [
      text("import-url/parsing", "Extracting article..."),
      text("import-url/parsing-2", "This may take a while..."),
    ];
    return { "dispatch-after": [event(":spinner/set-messages", { messages, "loop?": true })] };
  }
  const messages = new Map([
    [":fetching", text("import-url/fetching", "Fetching website...")],
    [":images", text("import-url/images", "Processing images (%1)...", [count])],
    [":finishing", text("import-url/finishing", "Finishing up...")],
  ]);
  return {
    "dispatch-after": [
      event(":spinner/show-message", { message: messages.get(stage) ?? text("processing", "Processing...") }),
    ],
  };
});

// Only success clears the stored link. The finished event is sent on only when an id came and a
// document is open.
handle(":ai.import-url/done", ({ state }, { "source-id": id }) =>
  mergeEffects(endWaiting(state, id), {
    dispatch: [
      event(":ui/reset-values", { settings: [SENT_LINK] }),
      ...(id && state.document ? [event(":sources/source-import-finished", { "source-id": id })] : []),
    ],
  }),
);

// The service's own reason comes first, then the text for a refusal, then a lost connection. With
// a reason, the general sentence becomes the title; with none, it is the message itself.
handle(":ai.import-url/failed", (context, failure) => {
  const { state, text } = context;
  const refusal = failure.refusal ? refusalText(text, failure.refusal) : undefined;
  const reason = failure.reason ?? refusal ?? lineFailure(context);
  const failed = text("import-url/failed", "There was an error importing content from link");
  const told = reason ? { title: failed, message: reason } : { message: failed };
  return mergeEffects(endWaiting(state, failure["source-id"]), {
    dispatch: [
      event(":notifications/show", { kind: ":error", ...told, "contact-support?": true }),
      event(":spinner/stop"),
    ],
  });
});

handle(":ai.import-url/images-failed", ({ text }, { "image-count": count }) => {
  const message =
    count === 1
      ? text("import-url/image-failed", "There was an error importing 1 image from link")
      : text("import-url/images-failed", "There was an error importing %1 images from link", [count]);
  return {
    dispatch: [event(":notifications/show", { kind: ":error", message, "contact-support?": true })],
  };
});

// The new request is dropped but its link stays stored, so the prompt can offer it again later.
handle(":ai.import-url/running", ({ state, text }, { "source-id": id }) => {
  const message = text("import-url/running", "There's an import already running. Try again later.");
  return mergeEffects(endWaiting(state, id), {
    dispatch: [event(":notifications/show", { kind: ":warn", message, "contact-support?": true })],
  });
});
