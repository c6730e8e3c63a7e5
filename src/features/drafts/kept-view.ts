import { openDraftId, textSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { ShownId } from "@features/notes/state";
import type { BoardLayout } from "@features/outline/state";
import { type Dict, lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { PathOperation } from "@model/operations/types";

type KeptView = {
  /** The board's, in case it was in front of the text. */
  readonly layout: BoardLayout | undefined;
  readonly "note-id": ShownId | undefined;
};

declare module "@client/core/state/state" {
  interface State {
    /** How drafts looked when they were left. */
    readonly "kept-views"?: Dict<DraftId, KeptView>;
  }
}

export function keepViewOps(state: State): readonly PathOperation[] {
  const id = openDraftId(state);
  const developed = state.edit?.["research-mode"]?.["note-id"];
  // Safe: the board and the notes write nothing else there.
  const view = {
    layout: textSetting(state, ":board-layout") || undefined,
    "note-id": developed ?? (textSetting(state, ":notes/selected") || undefined),
  } as KeptView;
  return id ? [setAt([":kept-views", id], view)] : [];
}

/** Nothing for whoever follows an address, which tells itself what to show. */
export const keptView = (state: State): KeptView | undefined =>
  state["url-target"] ? undefined : lookup(state["kept-views"], openDraftId(state) ?? "");
