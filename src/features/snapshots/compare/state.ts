import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isNarrowWindow } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import type { ChangeMarkMode } from "@client/page/queries";
import { equal, getIn, type Keyword, setIn, type ValueSet } from "@model/data";
import type { DiffInfo } from "@model/diff/diff-info";
import type { SnapshotHunks } from "@model/diff/hunks";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { analyseAnew, analyzerEffects, withParagraphsOf } from "../replace-document";

/** Since when changes are shown, and how additions are coloured: by type without a choice. */
export type ChangesMenu = {
  readonly "snapshots/changes-menu-key"?: Keyword | null;
  readonly "highlight-changes"?: Keyword | null;
};

/** The current version while its changes are reverted. */
export type Branch = {
  readonly document: Document;
  /** The last change of the draft that the service has told of. */
  readonly "change-id": number;
  /** Set while a revert is on its way: those that wait behind it. */
  readonly waiting?: readonly DocumentOperation[] | null;
};

export type Comparison = Partial<SnapshotHunks> & {
  /** The newer of the two. */
  readonly "snapshot-id"?: string;
  readonly "base-snapshot-id"?: string;
  /** What the snapshots between them say. */
  readonly known?: DiffInfo;
  readonly "snapshots-in-range"?: ValueSet<string>;
  readonly "range-has-revision-colors?"?: boolean;
  readonly "marks-mode"?: ChangeMarkMode;
  /** The first paragraph of the hunk that was stepped to last. */
  readonly "current-hunk-id"?: ParagraphId | null;
  readonly "changes-menu"?: ChangesMenu;
  readonly branch?: Branch | null;
  /** The first paragraph of the hunk whose revert is to be confirmed. */
  readonly "confirming-id"?: ParagraphId | null;
  readonly "revert-all-failed?"?: boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly snapshots?: Comparison;
    readonly "revert-mode?"?: boolean;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":snapshots/comparison": () => Comparison | undefined;
  }
}

const comparisonPath = [":edit", ":snapshots"] as const;

query(":snapshots/comparison", () => comparisonPath);

export const comparisonOps = (changes: Comparison): readonly PathOperation[] =>
  setKeysAt(comparisonPath, changes);

/** By type without a choice, and where no revision has the colour that was chosen. */
export function highlightSetting(state: State): ChangeMarkMode | undefined {
  const setting = accountSetting(state, [":snapshots/highlight-changes"]);
  const hasColors = state.edit?.snapshots?.["range-has-revision-colors?"];
  return setting === ":by-writer" || (setting === ":by-revision" && hasColors) ? setting : undefined;
}

const FIRST_RENDERED = 30;
const shortBreaks = [":format", ":short-breaks?"] as const;

/** Puts a document on the page. When one is there already, the reader keeps their place. */
export function showDocument(state: State, shown: Document): Effects {
  const hasShortBreaks = Boolean(accountSetting(state, [":view", ":condensed?"])) || isNarrowWindow(state);
  const order = shown["paragraph-order"];
  const start = { "display-lines": 54, "first-id": order[0], "rendered-ids": order.slice(0, FIRST_RENDERED) };
  return {
    "apply-ops": [
      setAt([":document"], setIn(shown, shortBreaks, hasShortBreaks)),
      ...(state.document ? [] : [setAt([":edit", ":page/window"], start)]),
    ],
    "dispatch-after": [
      event(":document/update-doc-infos"),
      event(":analyzer/init-order-path", { "load-draft?": true }),
    ],
  };
}

/** For a step within the comparison that is on the page. `then` waits until every paragraph has its place. */
export function showNextDocument(state: State, next: Document, then: AppEvent | undefined): Effects {
  const shown = state.document;
  const awaiting: Effects = { "apply-ops": [setAt([":edit", ":analysis", ":then"], then ?? null)] };
  const { format } = setIn(next, shortBreaks, getIn(shown, shortBreaks));
  if (!shown || !equal(shown.format, format)) return mergeEffects(showDocument(state, next), awaiting);
  const document = withParagraphsOf(shown, { ...next, format: shown.format });
  const analysing = analyzerEffects(shown, document);
  return mergeEffects(
    { "apply-ops": [setAt([":document"], document)] },
    analysing,
    analysing === analyseAnew ? awaiting : { dispatch: then ? [then] : [] },
  );
}
