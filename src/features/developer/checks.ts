// Whether the analyzer and the service have the same text as the window, and what puts them out of step.

import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { hasUnsentWork, makeOpsEnvelope, type Outbox } from "@client/sync/outbox";
import { lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, type OrderPath, orderParagraphs, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { tell, warn } from "./notice";

declare module "@client/core/loop/events" {
  interface Events {
    /** Has the whole draft analysed from nothing. */
    ":dev/analyzer-draft": null;
    /** Waits until the service has every word. */
    ":dev/compare-backend-first-p": null;
    ":dev/send-first-p": null;
    ":dev/first-p-compared": { readonly "equal?"?: boolean };
    ":dev/test-sync-recovery": null;
    ":dev/send-1500-ops": null;
    ":dev/make-doc-inconsistent": null;
    ":dev/make-quill-inconsistent": null;
    ":dev/publish-empty-opss": null;
    ":dev/add-duplicate-paragraph": { readonly "order-path": OrderPath };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":dev/check-text": (what: { readonly "draft-id": string; readonly text: string }) => {
      readonly "equal?": boolean;
    };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    /** The crash screen is told that this failure was wanted. */
    readonly "sync-recovery-test?"?: boolean;
  }
}

handle(":dev/analyzer-draft", () => ({
  "dispatch-after": [event(":analyzer/init-order-path", { "load-draft?": true })],
}));

// No difference means equal copies. Otherwise the message counts the paragraphs and adds the keys
// if there are some: two ids and the key "outline" give "differs in 2 paragraphs and in outline".
// The console gets this window's version of those paragraphs, not the analyzer's.
handle(":analyzer.dev/compared", ({ state }, { difference }) => {
  if (!difference) return tell("The analyzer's copy is equal.");
  const { "paragraph-ids": ids, keys } = difference;
  return {
    ...warn(
      `The analyzer's copy differs in ${ids.length} paragraphs${keys.length > 0 ? ` and in ${keys.join(", ")}` : ""}.`,
    ),
    inspect: {
      label: "Different paragraphs",
      value: ids.map((id) => lookup(state.document?.paragraphs, id)),
    },
  };
});

// Both ways out of the wait lead to the same event, so the comparison also goes on when there is
// stored work.
handle(":dev/compare-backend-first-p", () => ({
  dispatch: [
    event(":when-all-sent", {
      then: event(":dev/send-first-p"),
      "on-stored-work": event(":dev/send-first-p"),
    }),
  ],
}));

// Sends the first paragraph's text for the service to compare, and the answer goes to
// `:dev/first-p-compared`. The text is read here, after the wait, so that it is the one that
// stands there now. A draft without paragraphs, or a first one without content, is compared as an
// empty text.
handle(":dev/send-first-p", ({ state }) => {
  const draftId = state.edit?.draft?.id;
  if (!draftId) return;
  const text = orderParagraphs(state)[0]?.content?.t ?? "";
  return {
    mutate: [
      {
        action: action(":dev/check-text", { "draft-id": draftId, text }),
        then: event(":dev/first-p-compared", {}),
      },
    ],
  };
});

// An answer without `equal?` counts as a difference.
handle(":dev/first-p-compared", (_, { "equal?": isEqual }) =>
  isEqual ? tell("The first paragraph is equal.") : warn("The service has another first paragraph."),
);

/**
 * True when the draft is loaded, subscribed and writable, the channel is connected and nothing
 * waits to be sent. The recovery test relies on this because it overwrites the outbox's buffer: an
 * edit still waiting there would be lost. The base is compared with undefined, so that a base of 0
 * counts as known.
 */
const isAtRest = (state: State): boolean => {
  const { edit, outbox, topic } = state;
  const isOpen = topic?.[0] === ":drafts" && edit?.loading === ":done" && Boolean(edit["subscribed?"]);
  const isWriting = Boolean(edit?.wip?.["init-id"] || edit?.wip?.["persisted?"]);
  const isSent = outbox?.["base-id"] !== undefined && !hasUnsentWork(state) && !isWriting;
  return isOpen && isChannelConnected(state) && !edit?.["readonly?"] && isSent;
};

// A place before the text's beginning: the service refuses this edit, as after a fault in the client, and the
// window has to come back with every real word.
handle(":dev/test-sync-recovery", ({ state, newId }) => {
  // This also refuses a second run while the first is under way, since that one has set
  // `:subscribed?` to false.
  if (!isAtRest(state))
    return warn("Open a writable draft and wait for it to finish syncing before testing recovery.");
  const change = [{ p: -1, d: "sync recovery test" }];
  // A fresh id, so the operation names none of the writer's own paragraphs.
  const id = newId() as ParagraphId;
  const lost: DocumentOperation = [":change-content", { "paragraph-id": id, field: ":content", change }];
  // The bad edit takes the place of the whole buffer, and the window counts as unsubscribed before
  // `:rejoin` is dispatched. The flag comes along so that the crash screen can tell this failure
  // from a real one.
  return {
    "apply-ops": [
      setAt([":edit", ":sync-recovery-test?"], true),
      setAt([":edit", ":subscribed?"], false),
      setAt([":outbox", ":buffer"], [[lost]] satisfies Outbox["buffer"]),
    ],
    "dispatch-after": [event(":rejoin")],
  };
});

const MANY = 1500;
const REPAIR_AFTER = 3000;

handle(":dev/send-1500-ops", ({ state }) => {
  const kind = state.app === "plumetta" ? ":general" : ":action";
  // Null when the text has no paragraph yet, so that the first line has none to follow.
  const last = orderParagraphs(state).at(-1)?.id ?? null;
  const added = Array.from({ length: MANY }, (_, k) =>
    newParagraph(kind, { content: { t: `Line ${k + 1}` } }),
  );
  return {
    "document-ops": added.map(
      (paragraph, k): DocumentOperation => [
        ":insert-paragraphs-after",
        { path: mainOrder, "after-paragraph-id": added[k - 1]?.id ?? last, paragraphs: [paragraph] },
      ],
    ),
  };
});

/** These go past the operations: the service never hears of them, and the next check has to put the text right. */
const onlyHere = (operation: PathOperation, what: string): Effects => ({
  "apply-ops": [operation],
  dispatch: [
    event(":notifications/show", {
      kind: ":info",
      message: `${what} In a moment the sync check repairs it.`,
    }),
    { event: event(":sync/check-document", {}), "delay-ms": REPAIR_AFTER },
  ],
});

// Writes straight into the document's state: "Hello" becomes "Hello (only in this window)". The
// text is set as a whole, so pressing the button again before the repair adds the words a second
// time.
handle(":dev/make-doc-inconsistent", ({ state }) => {
  const first = orderParagraphs(state)[0];
  if (!first) return warn("There is no paragraph to change.");
  const set = `${first.content?.t ?? ""} (only in this window)`;
  const p = [":document", ":paragraphs", first.id, ":content", ":t"];
  return onlyHere({ p, set }, "The first paragraph has another text here.");
});

// Puts the first id after itself in the given order, so that a, b becomes a, a, b. The paragraph
// itself isn't copied: both places refer to the same one.
handle(":dev/add-duplicate-paragraph", ({ state }, { "order-path": p }) => {
  const first = orderParagraphs(state, p)[0];
  if (!first) return warn("There is no paragraph to double.");
  return onlyHere({ p, after: first.id, "insert-v": [first.id] }, "The first paragraph stands here twice.");
});

/** The paragraph with the caret; a click on a button leaves it there. */
export const focusedParagraph = (state: State) => {
  const id = state.edit?.selection?.["focus-id"];
  return id ? paragraphById(state, id) : undefined;
};

export const NO_CARET = "Put the caret into the text first.";

// Here the document stays as it is and just the field with the caret gets another text, so it is
// the field and the state that disagree. Unlike the two above, this one schedules no sync check.
handle(":dev/make-quill-inconsistent", ({ state }) => {
  const focused = focusedParagraph(state);
  if (!focused) return warn(NO_CARET);
  const shown = { t: `${focused.content?.t ?? ""} (only in this field)` };
  return {
    "send-commands": [{ "paragraph-id": focused.id, command: command(":quill/reset", shown) }],
  };
});

// Goes directly to the service with an empty list of operations, past the outbox's buffer. The
// envelope needs a base and a topic, so without them nothing is sent.
handle(":dev/publish-empty-opss", ({ state, newId }) => {
  const { outbox, topic } = state;
  if (!topic || outbox?.["base-id"] === undefined) return;
  return { backend: [[":editor/opss", makeOpsEnvelope(newId(), [], outbox["base-id"], topic)]] };
});
