// The marks in the open draft. They are drawn into `[:document]`, which never holds deleted text; while deletions
// show, a second document has that. Edits get marks at once by a guess, and true ones after a pause.

import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { unmarkedDocument } from "@client/sync/check-document";
import {
  changedKeys,
  type Dict,
  dict,
  type Keyword,
  lookup,
  remove,
  setOf,
  type ValueSet,
} from "@model/data";
import { compareDocuments } from "@model/diff/compare";
import type { DiffInfo } from "@model/diff/diff-info";
import { documentHunks, type Hunk } from "@model/diff/hunks";
import type { Document, DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import { snapshotDocument } from "../records";
import { analyseAnew, analyzerEffects, withParagraphsOf } from "../replace-document";

type Marks = {
  /** Only while deletions show. */
  readonly document?: Document;
  /** As of the last comparison, like the two below. */
  readonly info?: DiffInfo;
  readonly hunks?: readonly Hunk[];
  /** For which the service has told the colours. */
  readonly colored?: Document;
  /** There have been edits since. */
  readonly "stale?"?: boolean;
  readonly "error?"?: boolean;
  /** The base could not be fetched. */
  readonly "no-base-rev?"?: boolean;
};

/** What only the service knows of the changes since a base: their colours, and what was moved. */
export type KnownChanges = { readonly "base-id"?: string | null; readonly info?: Partial<DiffInfo> };

declare module "@client/core/state/state" {
  interface State {
    readonly "diff-infos"?: Dict<DraftId, KnownChanges>;
  }
  interface EditState {
    readonly diff?: Marks | null;
    /** Moved in this session. */
    readonly moved?: ValueSet<ParagraphId>;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Marks the draft anew against its base, or takes the marks away when it has none. */
    ":drafts/rediff": null;
    ":drafts/marks-stale": null;
    /** Marks what was edited since the last comparison, unless `wait?` is set and the writer is typing. */
    ":drafts/reload-hunks": { readonly "wait?"?: boolean };
  }
}

const PAUSE = 600;

export const displaySetting = (state: State, key: Keyword): unknown =>
  accountSetting(state, [":drafts", state.edit?.draft?.id ?? "", key]);

const showsDeletions = (state: State): boolean =>
  Boolean(displaySetting(state, ":live-deletes?")) && displaySetting(state, ":changemark-mode") !== ":hide";

function withDeletions(base: Document, plain: Document, info: DiffInfo): Document | undefined {
  const compared = compareDocuments(base, plain, info);
  if (compared === ":error") return undefined;
  const { document } = compared;
  // What was stashed is a living paragraph elsewhere, and can't be drawn twice.
  const order = document["paragraph-order"].filter((id) => !lookup(document.paragraphs, id)?.["mov-out"]);
  return { ...document, "paragraph-order": order };
}

/** What the service has told of the changes since the base, as far as it fits that. */
function fetchedInfo({ edit, "diff-infos": infos }: State): Partial<DiffInfo> {
  const fetched = edit?.draft?.id ? lookup(infos, edit.draft.id) : undefined;
  const isOfBase = fetched?.["base-id"] === (edit?.draft?.["tracking-base-id"] ?? null);
  return (isOfBase && fetched?.info) || {};
}

type Marking = { readonly document: Document; readonly marks: Marks };

function marking(
  state: State,
  base: Document,
  plain: Document,
  known: Partial<DiffInfo>,
): Marking | undefined {
  const moved = (known.moved ?? setOf<ParagraphId>()).with(state.edit?.moved ?? []);
  const compared = compareDocuments(
    base,
    plain,
    { ...known, moved },
    { "hide-del?": true, "hide-omitted?": true },
  );
  if (compared === ":error") return undefined;
  const { info } = compared;
  const before = state.edit?.diff?.document;
  const deleted = showsDeletions(state) ? withDeletions(base, plain, info) : undefined;
  return {
    document: withParagraphsOf(state.document ?? plain, compared.document),
    marks: {
      info,
      hunks: documentHunks(deleted ?? compared.document, info),
      document: before && deleted ? withParagraphsOf(before, deleted) : deleted,
    },
  };
}

const installing = ({ document, marks }: Marking): Effects => ({
  "apply-ops": [setAt([":document"], document), setAt([":edit", ":diff"], marks)],
});

function failure({ state, text }: HandlerContext, plain: Document): Effects {
  const message = text(
    "tracking/diff-error",
    "Error rebuilding document diff. Please reload the document if you find issues.",
  );
  const report = { "error-msg": "draft--re-diff-error", topic: state.topic };
  return mergeEffects(installing({ document: plain, marks: { "error?": true } }), analyseAnew, {
    dispatch: [event(":notifications/show", { kind: ":error", message, report })],
  });
}

handle(":drafts/rediff", (context) => {
  const { state } = context;
  const { draft, diff } = state.edit ?? {};
  if (state.topic?.[0] !== ":drafts" || !state.document || !draft?.id) return;
  const baseId = draft["tracking-base-id"];
  const base = snapshotDocument(state, baseId);
  if (!base) {
    const marks = baseId ? { "no-base-rev?": diff?.["no-base-rev?"] } : {};
    const document = unmarkedDocument(state, state.document);
    return mergeEffects(installing({ document, marks }), analyseAnew);
  }
  const plain = plainDocument(state.document);
  const marked = marking(state, base, plain, fetchedInfo(state));
  if (!marked) return failure(context, plain);
  const marks = { ...marked.marks, colored: plain };
  return mergeEffects(installing({ ...marked, marks }), analyseAnew, {
    dispatch: [event(":drafts/marks-shown")],
  });
});

const waitForPause: Effects = {
  dispatch: [{ event: event(":drafts/reload-hunks", { "wait?": true }), "delay-ms": PAUSE }],
};

handle(":drafts/marks-stale", () => waitForPause);

/**
 * What was typed in belongs to the revision that is being written, whichever it belonged to before. What reads as before
 * keeps its colour, also when it was undone and redone.
 */
function colorsNow(touched: DiffInfo["touched"], before: Document, now: Document): DiffInfo["touched"] {
  const textOf = (document: Document, id: ParagraphId) => lookup(document.paragraphs, id)?.content?.t;
  const retyped = changedKeys(before.paragraphs, now.paragraphs).filter(
    (id) => textOf(before, id) !== textOf(now, id),
  );
  return retyped.reduce((left, id) => remove(left, id), touched);
}

handle(":drafts/reload-hunks", (context, payload) => {
  const { state, now } = context;
  const { "wait?": waits } = payload ?? {};
  const { diff, draft, "last-typed-at": typedAt = 0 } = state.edit ?? {};
  const base = snapshotDocument(state, draft?.["tracking-base-id"]);
  if (!diff?.["stale?"] || !diff.info || !diff.colored || !base || !state.document) return;
  if (waits && now - typedAt < PAUSE) return waitForPause;
  const plain = plainDocument(state.document);
  const touched = colorsNow(fetchedInfo(state).touched ?? dict(), diff.colored, plain);
  const marked = marking(state, base, plain, { ...diff.info, touched });
  if (!marked) return failure(context, plain);
  const marks = { ...marked.marks, colored: diff.colored };
  return mergeEffects(
    installing({ ...marked, marks }),
    analyzerEffects(diff.document ?? state.document, marked.marks.document ?? marked.document),
  );
});
