import { log } from "@client/core/errors/log";
import { clampOrNil } from "@model/data";
import type { Field, ParagraphId } from "@model/document/rich-text";

// Between offsets of a field and places on the screen, for static text and editors alike. Coordinates that
// aren't the window's count from the paragraph's frame: the nearest element around the text that has
// `data-paragraph-id`, else the text box itself.

const fieldName = (field: Field | null | undefined): string =>
  typeof field === "string" ? field : (field?.join(" ") ?? ":content");

/** Makes an element the text box of a field. */
export const textBoxAttributes = (id: ParagraphId | undefined, field: Field | undefined) => ({
  className: "paragraph-text",
  "data-text-of": id,
  "data-field": fieldName(field),
  dir: "auto",
});

/** Where a paragraph shows twice, the one with an editor counts. */
export function textBoxOf(id: ParagraphId, field?: Field | null): HTMLElement | undefined {
  // Handlers ask as well, and their tests have no page.
  if (typeof document === "undefined") return undefined;
  const selector = `[data-text-of="${CSS.escape(id)}"][data-field="${CSS.escape(fieldName(field))}"]`;
  const boxes = [...document.querySelectorAll<HTMLElement>(selector)];
  return boxes.find((box) => box.isContentEditable) ?? boxes[0];
}

const frameOf = (box: HTMLElement): DOMRect =>
  (box.closest("[data-paragraph-id]") ?? box).getBoundingClientRect();

/** The text nodes and references of a text box, in their order. */
function* textPieces(parent: Node): Generator<readonly [node: Text | Element, length: number]> {
  for (const node of parent.childNodes) {
    if (node instanceof Text) yield [node, node.length];
    else if (!(node instanceof Element) || node.classList.contains("no-sel")) continue;
    else if (node.hasAttribute("data-reference")) yield [node, 1];
    else yield* textPieces(node);
  }
}

/** The offset of a place in the page's tree; one outside the box is its start or its end. */
function offsetAtDomPosition(box: HTMLElement, node: Node, within: number): number {
  const before = document.createRange();
  before.setStart(node, within);
  let offset = 0;
  for (const [piece, length] of textPieces(box)) {
    if (piece === node && piece instanceof Text) return offset + within;
    if (before.comparePoint(piece, 0) >= 0) break;
    offset += length;
  }
  return offset;
}

type DomPosition = { readonly element: Node | null; readonly offset: number };

/** Between two text nodes it is the end of the first, or with `isForward` the start of the second. */
export function domPositionAtOffset(box: HTMLElement, offset: number, isForward = false): DomPosition {
  let rest = offset;
  let end: DomPosition | undefined;
  for (const [piece, length] of textPieces(box)) {
    if (rest <= length) {
      const parent = piece.parentNode!;
      end =
        piece instanceof Text
          ? { element: piece, offset: rest }
          : { element: parent, offset: [...parent.childNodes].indexOf(piece) + rest };
      if (rest < length || !isForward) return end;
    }
    rest -= length;
  }
  return end ?? { element: null, offset: rest };
}

/** The rectangle of a caret in the window. At the end of a wrapped line it is that of the next line's start. */
export function caretRect(box: HTMLElement, offset: number): DOMRect {
  const { element, offset: within } = domPositionAtOffset(box, offset, true);
  if (element instanceof Text && element.length > 0) {
    const isAtEnd = within === element.length;
    const range = document.createRange();
    range.setStart(element, isAtEnd ? within - 1 : within);
    range.setEnd(element, isAtEnd ? within : within + 1);
    const rect = [...range.getClientRects()].at(-1);
    if (rect) return new DOMRect(isAtEnd ? rect.right : rect.left, rect.top, 0, rect.height);
  } else if (element) {
    const next = element.childNodes[within];
    const isBefore = next instanceof Element && next.hasAttribute("data-reference");
    const rect = (isBefore ? next : (element.childNodes[within - 1] as Element)).getBoundingClientRect();
    return new DOMRect(isBefore ? rect.left : rect.right, rect.top, 0, rect.height);
  }
  const rect = (box.querySelector(":scope > br") ?? box).getBoundingClientRect();
  return new DOMRect(rect.left, rect.top, 0, Math.min(rect.height, lineHeightPx(box)));
}

/** Found by the places of the characters, so that it holds off screen and under a menu as well. */
function offsetInBox(box: HTMLElement, x: number, y: number): number {
  let length = 0;
  for (const [, more] of textPieces(box)) length += more;
  const half = lineHeightPx(box) / 2;
  const middleOf = (offset: number) => {
    const { top, height } = caretRect(box, offset);
    return top + height / 2;
  };
  const firstWhere = (holds: (offset: number) => boolean) => {
    let [low, high] = [0, length + 1];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (holds(middle)) high = middle;
      else low = middle + 1;
    }
    return low;
  };
  const start = firstWhere((offset) => middleOf(offset) + half > Math.min(y, middleOf(length)));
  const line = middleOf(start);
  const end = firstWhere((offset) => middleOf(offset) > line + half);
  const text = Array.from(textPieces(box), ([piece]) => (piece instanceof Text ? piece.data : "*")).join("");
  let nearest = start;
  let least = Number.POSITIVE_INFINITY;
  for (const offset of graphemeBoundaries(text)) {
    if (offset < start || offset >= end) continue;
    const distance = Math.abs(caretRect(box, offset).left - x);
    if (distance < least) [nearest, least] = [offset, distance];
  }
  return nearest;
}

const graphemes = new Intl.Segmenter();

/** The offsets at which a caret may stand. */
export const graphemeBoundaries = (text: string): readonly number[] => [
  ...Array.from(graphemes.segment(text), ({ index }) => index),
  text.length,
];

type InField = { readonly field?: Field | null };

/** The offset under a point of the window, or the nearest one; nothing when the field isn't shown. */
export function offsetAtPoint(
  x: number,
  y: number,
  id: ParagraphId,
  { field }: InField = {},
): number | undefined {
  const box = textBoxOf(id, field);
  if (!box) {
    log.debug("editor.browser.text-offsets", "No text under the point", { x, y, id, field });
    return undefined;
  }
  const { left, right, top, bottom } = box.getBoundingClientRect();
  const [insideX, insideY] = [clampOrNil(left, x, right - 1), clampOrNil(top + 1, y, bottom - 1)];
  const caret = document.caretPositionFromPoint?.(insideX, insideY);
  const node = caret?.offsetNode;
  const isInText =
    node instanceof Text && box.contains(node) && !node.parentElement?.closest(".no-sel, [data-reference]");
  return caret && isInText
    ? offsetAtDomPosition(box, node, caret.offset)
    : offsetInBox(box, insideX, insideY);
}

/** The offset at a point of the frame. A caret that travels up enters on the last line, down on the first. */
export function fieldOffsetAtPoint(
  x: number,
  y: number,
  id: ParagraphId,
  { field, direction }: InField & { readonly direction?: ":up" | ":down" | null } = {},
): number {
  const box = textBoxOf(id, field);
  if (!box) return 0;
  const frame = frameOf(box);
  const edge = direction === ":up" ? Number.POSITIVE_INFINITY : Number.NEGATIVE_INFINITY;
  return offsetInBox(box, frame.left + x, direction ? edge : frame.top + y);
}

type CaretCoords = readonly [x: number, y: number, isInRightHalf?: boolean];

/** Where the caret at an offset stands in the frame; 0 and 0 when the field isn't shown. */
export function caretCoordsAtOffset(id: ParagraphId, offset: number, { field }: InField = {}): CaretCoords {
  const box = textBoxOf(id, field);
  if (!box) return [0, 0];
  const frame = frameOf(box);
  const { left, top } = caretRect(box, offset);
  const x = Math.max(0, left - frame.left);
  return [x, Math.max(0, top - frame.top), frame.width / 2 < x];
}

export function lineHeightPx(element: Element): number {
  const { lineHeight, fontSize } = getComputedStyle(element);
  return Number.parseFloat(lineHeight) || Number.parseFloat(fontSize) * 1.2;
}

/** A point of the frame on the line above or below an offset, past a page break that lies between them. */
export function caretPointForLineMove(
  id: ParagraphId,
  offset: number,
  direction: ":up" | ":down",
): CaretCoords {
  const box = textBoxOf(id);
  if (!box) return [0, 0];
  const frame = frameOf(box);
  const caret = caretRect(box, offset);
  const sign = direction === ":down" ? 1 : -1;
  let y = caret.top + caret.height / 2 + sign * lineHeightPx(box);
  for (const seam of box.querySelectorAll(".inset-page-break")) {
    const { top, bottom, height } = seam.getBoundingClientRect();
    if (top <= y && y <= bottom) y += sign * height;
  }
  return [caret.left - frame.left, y - frame.top];
}
