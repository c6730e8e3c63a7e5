// The merge in the state. It holds the three versions and what was decided; all else is derived.

import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Dict } from "@model/data";
import type { Document, DraftId, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { Versions } from "@model/merge/changes";
import type { SubdocId } from "@model/merge/comparison";
import type { Decisions } from "@model/merge/decisions";
import type { PathOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";

export type ChangeIds = { readonly master?: number; readonly branch?: number };

/** What was typed in the copy since it was loaded. */
export type OwnTyping = {
  readonly paragraphs: readonly Paragraph[];
  /** The last change that the service confirmed. */
  readonly "change-id"?: number | undefined;
  /** The same as edits of the copy as it was loaded. */
  readonly outbox: { readonly "base-id"?: number | undefined; readonly buffer: readonly OperationList[] };
};

export type MergeState = {
  readonly state?: ":preflight" | ":loading" | ":done" | ":preparing" | ":exec" | null;
  /** Of the copy. */
  readonly id?: DraftId;
  readonly "main-id"?: DraftId;
  /** The states of the two drafts that are reviewed. */
  readonly "change-ids"?: ChangeIds;
  readonly "may-merge?"?: boolean;
  readonly versions?: Versions;
  readonly decisions?: Decisions;
  /** Those of the menu row under the pointer. */
  readonly "preview-decisions"?: Decisions | null;
  /** The change that last touched a paragraph when it was looked at. */
  readonly seen?: Dict<ParagraphId, number>;
  /** Paragraphs that were typed in since the comparison, with their newest change. */
  readonly typed?: Dict<ParagraphId, number> | null;
  /** The copy before anything was typed here, and its change. */
  readonly "loaded-branch"?: Document;
  readonly "loaded-change-id"?: number | undefined;
  /** While the versions are loaded anew. */
  readonly "own-typing"?: OwnTyping | undefined;
  readonly "subdoc-id"?: SubdocId;
  /** The first paragraph of the selected hunk. */
  readonly "active-id"?: ParagraphId | null;
  readonly highlighted?: readonly ParagraphId[] | null;
  readonly "confirm?"?: boolean;
  readonly preview?: { readonly "active?": boolean };
  /** The request to merge was sent, and the line was lost before its answer. */
  readonly "unanswered?"?: boolean;
  /** The comparison has failed once already. */
  readonly "retried?"?: boolean;
  /** Why the merge can't go on. */
  readonly notice?: { readonly message: string; readonly info: string; readonly "retry?"?: boolean } | null;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly merge?: MergeState;
  }
}

export const mergePath = [":edit", ":merge"] as const;

export const mergeOf = (state: State): MergeState =>
  (state.topic?.[0] === ":merge" && state.edit?.merge) || {};

export const mergeChanges = (changes: MergeState): readonly PathOperation[] => setKeysAt(mergePath, changes);

/** Interface values and toggles. */
export const BOARD = ":outline/board?";
export const MODE = ":merge/mode";
export const HUNK_FILTER = ":merge/hunk-filter";
export const HUNK_ORDER = ":merge/hunk-order";
export const RESOLUTION = ":merge.strategy/resolve-changes";
export const KEEPS_ALTERNATES = ":merge.strategy/keep-conflicts-as-alternates";
export const RESOLVES_COMMENTS = ":merge.strategy/resolve-comments";

/** The windowed list of the compared paragraphs. */
export const SHEET = "merge-sheet";
