import type { DocumentOperation, PathOperation } from "@model/operations/types";
import type { EditorView } from "./editor-view";

type OperationList = readonly DocumentOperation[];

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
