// The hunks of a merge with their decisions, as handlers and views read them.
import { isUiToggled, uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type CommentRecord, isChat, isOpenRoot } from "@model/comments/records";
import { type Dict, dict, equal, lookup, remembered, removeIn, values } from "@model/data";
import type { ChangeKind } from "@model/diff/diff-info";
import type { Hunk } from "@model/diff/hunks";
import type { Document, DraftId } from "@model/document/paragraph";
import { isRecordKind } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import type { Versions } from "@model/merge/changes";
import { type Comparison, compareForMerge, type SubdocId, subdocHunks } from "@model/merge/comparison";
import {
  type Decisions,
  decidedAction,
  type MergeAction,
  type Strategy,
  strategyOf,
} from "@model/merge/decisions";
import { KEEPS_ALTERNATES, type MergeState, mergeOf, mergePath, RESOLUTION } from "./state";

export type ReviewedHunk = Hunk & {
  readonly action: MergeAction | undefined;
  readonly "seen?": boolean;
  readonly "conflict?": boolean;
  /** In conflict about a card, a shot or a note's title, beside which no other wording can be seen. */
  readonly "single?"?: boolean;
};

export type Review = {
  readonly versions: Versions;
  readonly comparison: Comparison;
  readonly hunks: ReadonlyMap<SubdocId, readonly ReviewedHunk[]>;
};

type Parts = Pick<MergeState, "versions" | "decisions" | "seen">;

declare module "@client/core/views/queries" {
  interface Queries {
    ":merge": () => MergeState | undefined;
    ":merge/versions": () => Versions | undefined;
    ":merge/decisions": () => Decisions | undefined;
    ":merge/seen": () => MergeState["seen"];
    /** Nothing until the versions have come. */
    ":merge/review": () => Review | undefined;
    /** What the copy did to a paragraph, while its changes are shown. */
    ":merge/change-kind": (id: ParagraphId) => ChangeKind | undefined;
    ":merge/preview-decisions": () => Decisions | null | undefined;
    ":merge/highlighted": () => MergeState["highlighted"];
    ":merge/all-comments": () => Dict<string, CommentRecord> | undefined;
    /** Whether the merge has the board to show, too. */
    ":merge/board?": () => boolean;
    ":merge/open-comments": (id: DraftId) => number;
  }
}

export const comparisonOf = remembered(compareForMerge);

export const touchedChangeId = (versions: Versions, id: ParagraphId): number =>
  lookup(versions["branch-hints"]?.touched, id)?.["change-id"] ?? 0;

const reviewed = remembered(
  (versions: Versions, decisions: Parts["decisions"], seen: Parts["seen"]): Review => {
    const comparison = comparisonOf(versions);
    const isRecord = (id: ParagraphId) =>
      [versions.branch, versions.base].some(({ paragraphs }) => {
        const paragraph = lookup(paragraphs, id);
        return paragraph?.id && isRecordKind(paragraph);
      });
    const annotated = (hunk: Hunk): ReviewedHunk => {
      const ids = hunk["paragraph-ids"];
      const [action, ...others] = new Set(ids.map((id) => decidedAction(comparison, decisions, id)));
      const conflicts = ids.filter((id) => comparison.conflicts.has(id));
      return {
        ...hunk,
        action: others.length === 0 ? action : undefined,
        "seen?": ids.every((id) => (lookup(seen, id) ?? -1) >= touchedChangeId(versions, id)),
        "conflict?": conflicts.length > 0,
        "single?": conflicts.some(isRecord),
      };
    };
    const hunks = [...comparison.subdocs.keys()].map(
      (id) => [id, subdocHunks(versions, comparison, id, decisions).map(annotated)] as const,
    );
    return { versions, comparison, hunks: new Map(hunks) };
  },
);

export const reviewOf = ({ versions, decisions, seen }: Parts): Review | undefined =>
  versions && reviewed(versions, decisions, seen);

export const decisionsFor = (
  { kinds }: Comparison,
  ids: readonly ParagraphId[],
  action: MergeAction | null,
): Decisions =>
  dict(ids.flatMap((id) => (kinds.has(id) ? [[[id, kinds.get(id)!] as const, { action }] as const] : [])));

/** What all hunks of a sub-document have in common. */
export function subdocAction({ hunks }: Review, id: SubdocId): MergeAction | undefined {
  const [action, ...others] = new Set(hunks.get(id)?.map((hunk) => hunk.action));
  return others.length === 0 ? action : undefined;
}

export type Unresolved = {
  readonly id: SubdocId;
  readonly changes: number;
  readonly conflicts: number;
  /** Whether one of them can't be kept as an alternate. */
  readonly isSingle: boolean;
};

/** The text first. Created and removed sub-documents are decided as a whole, and count only in conflict. */
export function unresolvedIn({ comparison, hunks }: Review): readonly Unresolved[] {
  return [...hunks].flatMap(([id, all]) => {
    const isWhole = comparison.subdocs.get(id)?.kind !== ":change";
    const open = all.filter((hunk) => !hunk.action && (!isWhole || hunk["conflict?"]));
    const conflicts = open.filter((hunk) => hunk["conflict?"]).length;
    const isSingle = open.some((hunk) => hunk["single?"]);
    return open.length > 0 ? [{ id, changes: open.length - conflicts, conflicts, isSingle }] : [];
  });
}

/** "Reject" is a choice about undecided changes, and holds as long as one sees it. */
export function chosenStrategy(state: State): Strategy {
  const review = reviewOf(mergeOf(state));
  const hasChanges = review && unresolvedIn(review).some(({ changes }) => changes > 0);
  return strategyOf(
    hasChanges && uiSetting(state, RESOLUTION) === ":drop" ? ":drop" : ":accept",
    isUiToggled(state, KEEPS_ALTERNATES),
  );
}

/** Whether the copy has a new layout, which isn't merged. */
export function leavesLayout({ versions: { base, main, branch } }: Review): boolean {
  // Each window sets the short breaks for itself.
  const layoutOf = ({ format = {} }: Document) => removeIn(format, [":short-breaks?"]);
  return [base, main].every((other) => !equal(layoutOf(branch), layoutOf(other)));
}

/** Whether the copy has changed anything on the board. */
export function touchesBoard({ comparison, versions: { base, branch } }: Review): boolean {
  const isOfBoard = (id: string) => {
    const paragraph = lookup(branch.paragraphs, id) ?? lookup(base.paragraphs, id);
    return (
      paragraph?.kind === ":outline/beat" || (paragraph?.["beat-id"] && comparison.kinds.get(id) === ":move")
    );
  };
  return comparison.subdocs.has(":board") || [...comparison.kinds.keys()].some(isOfBoard);
}

pathQueries({
  ":merge": mergePath,
  ":merge/versions": [...mergePath, ":versions"],
  ":merge/decisions": [...mergePath, ":decisions"],
  ":merge/seen": [...mergePath, ":seen"],
  ":merge/preview-decisions": [...mergePath, ":preview-decisions"],
  ":merge/highlighted": [...mergePath, ":highlighted"],
  ":merge/all-comments": [":comments"],
});

query(":merge/review", () => ({
  inputs: [question(":merge/versions"), question(":merge/decisions"), question(":merge/seen")],
  derive: (versions: Parts["versions"], decisions: Parts["decisions"], seen: Parts["seen"]) =>
    reviewOf({ versions, decisions, seen }),
}));

query(":merge/board?", () => ({
  inputs: [question(":merge/review")],
  derive: (review: Review | undefined) => Boolean(review && touchesBoard(review)),
}));

query(":merge/change-kind", (id) => ({
  inputs: [question(":merge/versions"), question(":merge.preview/active?")],
  derive: (versions: Versions | undefined, isPreview: boolean | undefined) =>
    versions && !isPreview ? comparisonOf(versions).kinds.get(id) : undefined,
}));

query(":merge/open-comments", (id) => ({
  inputs: [question(":merge/all-comments")],
  derive: (comments: Dict<string, CommentRecord> | undefined) =>
    [...values(comments)].filter((each) => each["draft-id"] === id && isOpenRoot(each) && !isChat(each))
      .length,
}));
