// Looking at hunks and deciding on them. The service keeps both for everybody who reviews the merge.
import { event, handle } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected, isMergePreviewActive } from "@client/core/state/accessors";
import { notConnected } from "@features/snapshots/texts";
import { dict, entries, equal, lookup, putAll } from "@model/data";
import type { Hunk } from "@model/diff/hunks";
import type { ParagraphId } from "@model/document/rich-text";
import type { SubdocId } from "@model/merge/comparison";
import type { Decisions } from "@model/merge/decisions";
import { comparisonOf, decisionsFor, reviewOf, subdocAction, touchedChangeId } from "./review";
import { mergeChanges, mergeOf, SHEET } from "./state";

type OfParagraphs = Pick<Hunk, "paragraph-ids">;

declare module "@client/core/loop/events" {
  interface Events {
    ":merge/select-hunk": { readonly hunk: Hunk };
    ":merge/scroll-to": { readonly "paragraph-id": ParagraphId };
    ":merge/highlight-hunk": OfParagraphs;
    ":merge/unhighlight-hunk": null;
    ":merge/mark-seen": OfParagraphs;
    ":merge/decide": { readonly decisions: Decisions };
    /** Somebody else who reviews this merge has decided. */
    ":backend/merge-decided": { readonly topic: Topic; readonly decisions: Decisions };
    ":merge/preview-decisions": { readonly decisions: Decisions | null };
    /** Accepts all of it, or discards it when all is accepted. */
    ":merge/toggle-subdoc-decision": { readonly "subdoc-id": SubdocId };
  }
}

handle(":merge/select-hunk", ({ state }, { hunk }) => {
  const { "first-paragraph-id": id, "paragraph-ids": ids } = hunk;
  if (!mergeOf(state).versions) return;
  return {
    "apply-ops": mergeChanges({ "active-id": id, highlighted: ids }),
    "dispatch-after": [
      event(":merge/mark-seen", { "paragraph-ids": ids }),
      event(":merge/scroll-to", { "paragraph-id": id }),
    ],
  };
});

handle(":merge/scroll-to", ({ state }, { "paragraph-id": id }) => {
  const { versions, "subdoc-id": subdocId = null } = mergeOf(state);
  const entries = versions && comparisonOf(versions).subdocs.get(subdocId)?.entries;
  const index = isMergePreviewActive(state)
    ? subdocId
      ? undefined
      : state.document?.["paragraph-order"].indexOf(id)
    : entries?.findIndex((entry) => entry.id === id && !entry.isDuplicate);
  return index === undefined || index < 0
    ? undefined
    : { "scroll-to-index": { id: SHEET, index, align: "center" } };
});

handle(":merge/highlight-hunk", (_, { "paragraph-ids": ids }) => ({
  "apply-ops": mergeChanges({ highlighted: ids }),
}));

handle(":merge/unhighlight-hunk", ({ state }) =>
  mergeOf(state).highlighted ? { "apply-ops": mergeChanges({ highlighted: null }) } : undefined,
);

handle(":merge/preview-decisions", (_, { decisions }) => ({
  "apply-ops": mergeChanges({ "preview-decisions": decisions }),
}));

handle(":merge/mark-seen", ({ state }, { "paragraph-ids": ids }) => {
  const { versions, seen = dict() } = mergeOf(state);
  if (!versions) return;
  const marks = ids
    .map((id) => [id, touchedChangeId(versions, id)] as const)
    .filter(([id, at]) => lookup(seen, id) !== at);
  if (marks.length === 0) return;
  return {
    "apply-ops": mergeChanges({ seen: putAll(seen, marks) }),
    backend: state.edit?.["readonly?"]
      ? []
      : [[":merge/mark-seen", { topic: state.topic, seen: dict(marks) }]],
  };
});

handle(":merge/decide", ({ state }, { decisions }) => {
  const { versions, decisions: known = dict(), "change-ids": ids } = mergeOf(state);
  if (!versions || state.edit?.["readonly?"]) return;
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  const made = [...entries(decisions)].map(
    ([key, { action }]) => [key, { action, "change-id": touchedChangeId(versions, key[0]) }] as const,
  );
  return {
    "apply-ops": mergeChanges({
      decisions: putAll(known, made),
      "preview-decisions": null,
      highlighted: null,
    }),
    backend: [
      [":merge/decide", { topic: state.topic, decisions: dict(made), "main-change-id": ids?.master }],
    ],
    "dispatch-after": [
      event(":merge/mark-seen", { "paragraph-ids": made.map(([[id]]) => id) }),
      ...(isMergePreviewActive(state) ? [event(":merge/show-preview")] : []),
    ],
  };
});

handle(":backend/merge-decided", ({ state }, { topic, decisions }) => {
  if (!equal(topic, state.topic)) return;
  return {
    "apply-ops": mergeChanges({ decisions: putAll(mergeOf(state).decisions, entries(decisions)) }),
    "dispatch-after": isMergePreviewActive(state) ? [event(":merge/show-preview")] : [],
  };
});

handle(":merge/toggle-subdoc-decision", ({ state }, { "subdoc-id": id }) => {
  const review = reviewOf(mergeOf(state));
  const ids = review?.hunks.get(id)?.flatMap((hunk) => hunk["paragraph-ids"]);
  if (!review || !ids) return;
  const action = subdocAction(review, id) === ":keep" ? ":drop" : ":keep";
  return {
    "dispatch-after": [event(":merge/decide", { decisions: decisionsFor(review.comparison, ids, action) })],
  };
});
