import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isTrackingChanges } from "@client/core/state/accessors";
import { carryOver } from "@client/core/state/carried-state";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { regainCaretEvents } from "@client/editing/focus/caret-follows";
import { isInText } from "@client/editing/focus/focus-ops";
import { dict, getIn, setIn } from "@model/data";
import { type Document, orderIds } from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import { documentHash } from "@model/operations/applying/document-hash";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { rebuildDocument } from "@model/operations/applying/rebuild-document";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import type { PathOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";
import { keepLastLine } from "./last-line";
import { unsentOperations, wholeOutbox } from "./outbox";
import { changesFormat } from "./remote-events";

declare module "@client/core/loop/events" {
  interface Events {
    /** Follows every answer of the service: makes sure that the window shows what the service has. */
    ":sync/check-document": { readonly "doc-hash"?: string | undefined };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    /** The change at which the draft was last loaded anew because it differed from the service's. */
    readonly "reloaded-at-change"?: number;
  }
}

/** The one thing in a document that each window sets for itself. */
const shortBreaks = [":format", ":short-breaks?"] as const;

const withOwnSettings = (base: Document, shown: Document): Document => {
  const own = getIn(shown, shortBreaks);
  return own === getIn(base, shortBreaks) ? base : setIn(base, shortBreaks, own);
};

/** For a window with nothing unsent whose document isn't the service's. */
export function reloadEffects(state: State, reason: string): Effects {
  const changeId = state.outbox?.["base-id"];
  // The service's own copy didn't match either; another round would never end.
  if (state.edit?.["reloaded-at-change"] === changeId) return {};
  return {
    "apply-ops": [
      setAt([":edit", ":reloaded-at-change"], changeId),
      setAt([":edit", ":exit", ":no-cache?"], true),
    ],
    "error-tracker": { "error-msg": reason, topic: state.topic, "change-id": changeId },
    "before-reload": { "in-text?": isInText(state) },
    dispatch: [event(":transition", { topic: state.topic!, "force?": true, "no-cache?": true })],
  };
}

/** The drawn paragraphs anew, from the first of them that is still there. */
function pageWindowOps(state: State, { "paragraph-order": order }: Document): readonly PathOperation[] {
  const drawn = state.edit?.["page/window"]?.["rendered-ids"];
  if (!drawn) return [];
  const start = order.indexOf(drawn.find((id) => order.includes(id)) ?? order[0]!);
  return [setAt([":edit", ":page/window", ":rendered-ids"], order.slice(start, start + drawn.length + 1))];
}

/** What the service has, with the writer's unsent edits on top, and where the shown document differs from that. */
function rebuilt(state: State, shown: Document, known: Document) {
  const unsent = unsentOperations(wholeOutbox(state));
  // An unsent edit may replace the whole format.
  const own = dict<Field, unknown>([[shortBreaks, getIn(shown, shortBreaks)]]);
  const onTop: OperationList = unsent.some(changesFormat)
    ? [...unsent, [":set-fields", { to: own }]]
    : unsent;
  return rebuildDocument({ base: withOwnSettings(known, shown), ordered: [], unsent: onTop, shown });
}

/** The shown document without anything that only the marking of changes has drawn into it. */
export function unmarkedDocument(state: State, shown: Document): Document {
  const known = state.edit?.["base-document"];
  const plain = plainDocument(shown);
  // Marked letters also name their writer, and some name one without being marked.
  return known ? rebuilt(state, plain, known).document : plain;
}

function checking(state: State, hash: string | undefined): Effects | undefined {
  const shown = state.document;
  const known = state.edit?.["base-document"];
  if (!shown || !known) return;
  const unsent = unsentOperations(wholeOutbox(state));
  if (hash !== undefined && unsent.length === 0 && hash !== documentHash(known))
    return reloadEffects(state, "sync--hash-mismatch");
  const isMarked = isTrackingChanges(state);
  // Every marked paragraph differs, so only the hash can tell quickly whether the words do.
  if (
    isMarked &&
    documentHash(applyDocumentOperations({ document: known }, unsent).document) === documentHash(shown)
  )
    return;
  const { base, document, difference } = rebuilt(state, shown, known);
  const keepBase: PathOperation = setAt([":edit", ":base-document"], base);
  if (!difference) return base === known ? undefined : { "apply-ops": [keepBase] };
  return {
    "apply-ops": [
      keepBase,
      setAt([":document"], document),
      ...(isMarked ? [{ p: [":edit", ":diff"], unset: ":document" }] : []),
      ...(difference.keys.includes(":paragraph-order") ? pageWindowOps(state, document) : []),
    ],
    "error-tracker": { "error-msg": "sync--document-rebuilt", severity: "warning", difference },
    "dispatch-after": regainCaretEvents(state),
    dispatch: [
      event(":analyzer/init-order-path", { "load-draft?": true }),
      ...eventList(isMarked && event(":drafts/rediff")),
    ],
  };
}

carryOver("reloaded-at-change");

handle(":sync/check-document", ({ state }, { "doc-hash": hash }) =>
  mergeEffects(checking(state, hash), { dispatch: orderIds(state).length === 0 ? [keepLastLine] : [] }),
);
