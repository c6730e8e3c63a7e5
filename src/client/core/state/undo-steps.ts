import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { isNarrowWindow, isUiToggled, uiSetting } from "./accessors";
import type { State } from "./state";

type OperationList = readonly DocumentOperation[];

/** What the switch at the top of a draft leads to. */
export type EditorView = ":script" | ":board" | ":treatment" | ":research";

/** A narrow window has tabs instead. */
export function editorView(state: State): EditorView | undefined {
  if (isNarrowWindow(state)) return undefined;
  if (state.edit?.["research-mode"]?.["open?"]) return ":research";
  if (!isUiToggled(state, ":outline/board?")) return ":script";
  return uiSetting(state, ":board-layout") === ":treatment" ? ":treatment" : ":board";
}

/** One step that the writer can undo. */
export type UndoEntry = {
  /** The step's operations, in the order in which they were applied. */
  readonly change: OperationList;
  /** Where the writer made it. */
  readonly view?: EditorView | undefined;
  /** What co-writers did after it; undoing has to move past that. */
  readonly "remote-opss"?: readonly OperationList[];
};

export type StackKey = ":undos" | ":redos";

declare module "./state" {
  interface EditState {
    /** The newest entry is the last. */
    readonly history?: {
      readonly undos?: readonly UndoEntry[];
      readonly redos?: readonly UndoEntry[];
      /** While an input method composes: the number of steps before it. */
      readonly "composing-after"?: number | null;
      /** The next edit belongs to the newest step: that has brought what it needs. */
      readonly "joins-next?"?: boolean;
    };
  }
}

export const undoPushOp = (stack: StackKey, entry: UndoEntry): PathOperation => ({
  p: [":edit", ":history", stack],
  push: entry,
});
