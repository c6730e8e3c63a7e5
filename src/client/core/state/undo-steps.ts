import type { Place } from "@client/editing/focus/text-place";
import { equal } from "@model/data";
import { mainOrder } from "@model/document/paragraph";
import type { PathOperation } from "@model/operations/types";
import { grownStep, isTyping, isWriting, type OperationList } from "@model/operations/undoing/squash";
import type { AppEvent } from "../loop/events";
import { type EditorView, editorView, type ProductionMode, productionMode } from "./editor-view";
import { setAt } from "./set-at";
import type { State } from "./state";

/** A dialog in which the draft is edited. */
export type Workplace = { readonly id: string; readonly name: string };

/** One step that the writer can undo. */
export type UndoEntry = {
  /** The step's operations, in the order in which they were applied. */
  readonly change: OperationList;
  /** Where the writer made it. */
  readonly view?: EditorView | undefined;
  readonly mode?: ProductionMode | undefined;
  /** The dialog in which it was made. */
  readonly workplace?: Workplace | null | undefined;
  /** The caret before it, where that was in a note or a card. On the page it is known anyway. */
  readonly "beside-page"?: Place | undefined;
  /** What was changed then, if it is beside the document and isn't undone. The change is empty. */
  readonly beside?: ":title-page" | ":headers";
  /** Changes beside the document that are undone and redone right before it, or alone when the change is empty. */
  readonly also?: { readonly undo: AppEvent; readonly redo: AppEvent } | undefined;
  /** The writer knows that nothing of it can be taken back now. */
  readonly "told?"?: boolean;
  /** What co-writers did after it; undoing has to move past that. */
  readonly "remote-opss"?: readonly OperationList[];
  /** When its writing began, and when the last letter came; a step that was undone or redone is over. */
  readonly written?: readonly [since: number, until: number] | null;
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
      /** The open dialog in which the draft is edited. */
      readonly workplace?: Workplace | null;
    };
  }
}

function placeBesidePage({ edit }: State): Place | undefined {
  const { "paragraph-id": id, field, offset = 0, "order-path": path = mainOrder } = edit?.tfm ?? {};
  return id && !equal(path, mainOrder) ? { "paragraph-id": id, field, offset } : undefined;
}

export const undoPushOp = (stack: StackKey, entry: UndoEntry): PathOperation => ({
  p: [":edit", ":history", stack],
  push: entry,
});

/** For what was changed with the newest step, or for a step of its own. */
export function alsoOps(
  { edit }: State,
  also: NonNullable<UndoEntry["also"]>,
  isOwnStep: boolean,
): readonly PathOperation[] {
  const newest = (edit?.history?.undos?.length ?? 0) - 1;
  if (isOwnStep)
    return [
      setAt([":edit", ":history", ":redos"], []),
      undoPushOp(":undos", { change: [], also, workplace: edit?.history?.workplace }),
    ];
  return newest < 0 ? [] : [setAt([":edit", ":history", ":undos", newest, ":also"], also)];
}

/** The newest step of each stack remembers what co-writers did after it. */
export const noteRemoteOps = (state: State, ops: OperationList): readonly PathOperation[] =>
  (["undos", "redos"] as const).flatMap((name) => {
    const last = (state.edit?.history?.[name]?.length ?? 0) - 1;
    if (last < 0 || ops.length === 0) return [];
    return [{ p: [":edit", ":history", `:${name}`, last, ":remote-opss"], push: ops }];
  });

/** After such a rest the next letter begins a step. */
const REST_MS = 3000;

/** So much writing is taken back at once; then the next word begins a step. */
const LONGEST_MS = 20_000;

const beginsWord = ([operation]: OperationList): boolean => {
  if (operation?.[0] !== ":change-content") return true;
  const [edit] = operation[1].change;
  return Boolean(edit && "i" in edit && /^\s/.test(edit.i));
};

const isOver = ({ written }: UndoEntry, operations: OperationList, now: number): boolean =>
  !written || now - written[1] > REST_MS || (now - written[0] > LONGEST_MS && beginsWord(operations));

/** The next letter begins a step, wherever it comes. */
export function endStepOps({ edit }: State): readonly PathOperation[] {
  const newest = (edit?.history?.undos?.length ?? 0) - 1;
  return newest < 0 ? [] : [setAt([":edit", ":history", ":undos", newest, ":written"], null)];
}

type StepDoneNow = (
  state: State,
  change: OperationList,
  remote: OperationList,
) => { readonly change: OperationList; readonly remote: OperationList };

let stepDoneNow: StepDoneNow | undefined;

/** Registers what moves a step past co-writers' edits, so that it can grow. It comes with the code that undoes. */
export function growStepsWith(move: StepDoneNow): void {
  stepDoneNow = move;
}

/** The newest step as it is after co-writers' edits, and those edits as they are without it. */
export function newestNow(state: State, { change, "remote-opss": opss = [] }: UndoEntry) {
  const remote = opss.flat();
  if (remote.length === 0) return { change, remote };
  try {
    return stepDoneNow?.(state, change, remote);
  } catch {
    return undefined; // it can't be undone any more, and so not grow either
  }
}

/**
 * Puts an edit on the undo stack. Writing on in one place grows the newest step, also while others write. After an undo
 * it doesn't: the step that has come to light may be a page old, and would go with the next word that is taken back.
 */
export function recordingOps(state: State, operations: OperationList, now: number): readonly PathOperation[] {
  const stack = [":edit", ":history", ":undos"] as const;
  const {
    undos = [],
    redos = [],
    "composing-after": before,
    "joins-next?": joins,
    workplace,
  } = state.edit?.history ?? {};
  const newest = undos.at(-1);
  const place = { view: editorView(state), mode: productionMode(state), workplace };
  const moves: PathOperation[] = [setAt([":edit", ":history", ":redos"], [])];
  if (joins) moves.push(setAt([":edit", ":history", ":joins-next?"], false));

  const isComposing = typeof before === "number" && isTyping(operations);
  // A composition is one step, whatever it showed on its way.
  const isPart = joins || (isComposing && undos.length > before && newest && isWriting(newest.change));
  const goesOn = newest && redos.length === 0 && (isPart || !isOver(newest, operations, now));
  const moved = goesOn ? newestNow(state, newest) : undefined;
  const grown = moved && (isPart ? [...moved.change, ...operations] : grownStep(moved.change, operations));
  if (!moved || !grown)
    return [
      ...moves,
      undoPushOp(":undos", {
        change: operations,
        ...place,
        "beside-page": placeBesidePage(state),
        written: [now, now],
      }),
    ];

  moves.push({ p: stack, pop: true });
  if (moved.remote.length > 0 && undos.length > 1)
    moves.push({ p: [...stack, undos.length - 2, ":remote-opss"], push: moved.remote });
  if (grown.length > 0)
    moves.push(
      undoPushOp(":undos", {
        change: grown,
        ...place,
        "beside-page": newest?.["beside-page"],
        also: newest?.also,
        written: [newest?.written?.[0] ?? now, now],
      }),
    );
  if (isComposing && !isPart) moves.push(setAt([":edit", ":history", ":composing-after"], undos.length - 1));
  return moves;
}
