import { paragraphLines } from "@client/core/state/accessors";
import { isHidden } from "@client/core/state/page-mask";
import type { State } from "@client/core/state/state";
import { itemAfter, itemBefore } from "@model/data";
import { isOffsetOnFirstLine, isOffsetOnLastLine } from "@model/document/lines/caret-lines";
import { type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import {
  caretCoordsAtOffset,
  caretPointForLineMove,
  fieldOffsetAtPoint,
  graphemeBoundaries,
} from "../text-offsets";

// Where the moving end of a selection over several paragraphs goes; no editor is there to ask.

export type Direction = ":up" | ":down" | ":left" | ":right";

type LinePosition = {
  readonly "paragraph-id": ParagraphId;
  readonly offset: number;
  /** The wrapped line, counted from 1, and the place in it. */
  readonly line: number;
  readonly char: number;
};

type CaretMove = LinePosition & { readonly pos: { readonly x: number; readonly y: number } };

type Head = Pick<LinePosition, "paragraph-id" | "offset">;

const linesOf = (state: State, id: ParagraphId) => paragraphLines(state, id) ?? [];

const textOf = (state: State, id: ParagraphId): string => paragraphById(state, id)?.content?.t ?? "";

/** The end of a line belongs to that line. The last one takes what the analysis hasn't seen yet. */
export function caretLinePosition(state: State, id: ParagraphId, offset: number): LinePosition {
  let line = 1;
  let char = offset;
  for (const { length } of linesOf(state, id).slice(0, -1)) {
    if (char <= length) break;
    char -= length;
    line += 1;
  }
  return { "paragraph-id": id, offset, line, char };
}

function moveTo(state: State, id: ParagraphId, offset: number): CaretMove {
  const [x, y] = caretCoordsAtOffset(id, offset);
  return { ...caretLinePosition(state, id, offset), pos: { x, y } };
}

/** Nothing at the edge of the one section that the page shows. */
function neighbourOf(state: State, path: OrderPath | null | undefined, id: ParagraphId, isBack: boolean) {
  const next = (isBack ? itemBefore : itemAfter)(id, orderIds(state, path));
  return next && isHidden(state, next) ? undefined : next;
}

/** To the start of the paragraph before, or the end of the one after. */
export function caretJumpToParagraphEdge(state: State, head: Head, direction: Direction): CaretMove {
  const from = head["paragraph-id"];
  const isBack = direction === ":up";
  const id = neighbourOf(state, state.edit?.selection?.["order-path"], from, isBack) ?? from;
  return moveTo(state, id, isBack ? 0 : textOf(state, id).length);
}

const stepFrom = (text: string, offset: number, isBack: boolean): number => {
  const places = graphemeBoundaries(text);
  return isBack
    ? (places.findLast((at) => at < offset) ?? 0)
    : (places.find((at) => at > offset) ?? text.length);
};

/**
 * By one line, in the column where the selection began, or by one character. `leaves` passes the rest of a paragraph
 * that is always selected whole.
 */
export function caretMoveByLine(
  state: State,
  head: Head,
  path: OrderPath,
  direction: Direction,
  leaves = false,
): CaretMove {
  const { "paragraph-id": from, offset } = head;
  const text = textOf(state, from);
  const isBack = direction === ":up" || direction === ":left";
  const analysed = { content: { t: text }, lines: linesOf(state, from) };
  const isAtEdge = {
    ":up": isOffsetOnFirstLine(analysed, offset),
    ":down": isOffsetOnLastLine(analysed, offset),
    ":left": offset === 0,
    ":right": offset === text.length,
  }[direction];
  const isLeaving = leaves || isAtEdge;
  const id = isLeaving ? neighbourOf(state, path, from, isBack) : from;
  if (!id) return moveTo(state, from, isBack ? 0 : text.length);

  if (direction === ":left" || direction === ":right") {
    const target = textOf(state, id);
    const entered = isBack ? target.length : 0;
    return moveTo(state, id, stepFrom(target, isLeaving ? entered : offset, isBack));
  }
  const { "anchor-xy": anchor, "anchor-id": anchorId } = state.edit?.selection ?? {};
  const [ownX, y] = caretPointForLineMove(from, offset, direction);
  const x = anchor && (isLeaving || anchorId !== id) ? anchor.x : ownX;
  return moveTo(state, id, fieldOffsetAtPoint(x, y, id, { direction: isLeaving ? direction : null }));
}
