import { event } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import { isApple } from "@client/core/window/pressed-key";
import { caretRect, offsetAtPoint, textBoxOf } from "@client/richtext/text-offsets";
import type { Keyword } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";

// The browser's selection can't leave an editor, and ends where the page window drops a paragraph. So a drag is
// followed here, and only one that stays inside the editor in which it began is left to the browser.

type Pointed = { readonly id: ParagraphId; readonly field: Field; readonly offset: number };
type Pointer = { readonly clientX: number; readonly clientY: number };

const farEnd: Pointer = { clientX: Number.MAX_SAFE_INTEGER, clientY: Number.MAX_SAFE_INTEGER };

const idOf = (paragraph: HTMLElement) => paragraph.dataset["paragraphId"] as ParagraphId; // the views write it

/** The field that a part of a paragraph belongs to; only paragraphs with columns have more than one. */
function fieldAt(target: Element): Field {
  const name = target.closest<HTMLElement>("[data-field-area]")?.dataset["fieldArea"] ?? ":content";
  // Safe: the views write a keyword there, or the parts of a path.
  return name.includes(" ") ? name.split(" ") : (name as Keyword);
}

function pointedIn(id: ParagraphId, field: Field, { clientX, clientY }: Pointer): Pointed {
  const offset = offsetAtPoint(clientX, clientY, id, { field }) ?? 0;
  const box = textBoxOf(id, field);
  // Beyond the end of a wrapped line the offset is also the start of the next, where the caret would be drawn.
  const isOnNextLine =
    box && offset > 0 && caretRect(box, offset).top > Math.max(clientY, caretRect(box, offset - 1).top + 1);
  return { id, field, offset: isOnNextLine ? offset - 1 : offset };
}

/** Where a drag has come to. Between two paragraphs it reaches to the edge of the one on its own side. */
function draggedTo(area: Element, from: Pointed, pointer: Pointer, isDown: boolean): Pointed | undefined {
  // Selections over several paragraphs are of the original, so one in a translation stays there.
  if (typeof from.field !== "string") return pointedIn(from.id, from.field, pointer);
  const drawn = [...area.querySelectorAll<HTMLElement>("[data-paragraph-id]")];
  const rowOf = (paragraph: HTMLElement) =>
    (paragraph.querySelector(".paragraph-row") ?? paragraph).getBoundingClientRect();
  const index = drawn.findIndex((paragraph) => rowOf(paragraph).bottom > pointer.clientY);
  const next = drawn[index];
  const isBetween = !next || rowOf(next).top > pointer.clientY;
  const before =
    isBetween && (isDown || !next) && index !== 0 ? drawn.at(Math.max(-1, index - 1)) : undefined;
  const paragraph = before ?? next;
  if (!paragraph) return undefined;
  const id = idOf(paragraph);
  const field = id === from.id ? from.field : ":content";
  if (!isBetween) return pointedIn(id, field, pointer);
  return before ? pointedIn(id, field, farEnd) : { id, field, offset: 0 };
}

function scrollerOf(element: Element): Element {
  let found = element;
  while (found.parentElement && !/auto|scroll/.test(getComputedStyle(found).overflowY))
    found = found.parentElement;
  return found;
}

const EDGE_PX = 24;
/** Pixels in a millisecond, for each pixel by which the pointer is past the edge. */
const SCROLL_RATE = 0.02;
const LONGEST_FRAME_MS = 50;
/** A hand that trembles while it clicks doesn't drag. */
const LEAST_DRAG_PX = 3;

function pastEdge(scroller: Element, y: number): number {
  const { top, bottom } = scroller.getBoundingClientRect();
  return Math.min(0, y - top - EDGE_PX) + Math.max(0, y - Math.min(bottom, innerHeight) + EDGE_PX);
}

type Press = {
  readonly at: Pointed;
  readonly path: OrderPath;
  readonly scroller: Element;
  readonly isInEditor: boolean;
  readonly onClick?: (release: MouseEvent) => void;
};

function followDrag(dispatch: App["dispatch"], down: Pointer, { at, path, scroller, ...press }: Press): void {
  const listening = new AbortController();
  const downY = down.clientY + scroller.scrollTop;
  let pointer = down;
  let hasMoved = false;
  let isEditors = press.isInEditor;
  let reached = at;

  const extend = () => {
    const { top, bottom } = scroller.getBoundingClientRect();
    const clientY = Math.max(top, Math.min(bottom - 1, pointer.clientY));
    const isDown = clientY + scroller.scrollTop > downY;
    const to = draggedTo(scroller, at, { clientX: pointer.clientX, clientY }, isDown);
    if (!to || (to.id === reached.id && to.offset === reached.offset)) return;
    reached = to;
    isEditors &&= to.id === at.id;
    if (isEditors) return;
    dispatch(
      event(":selection/extend", {
        "focus-id": to.id,
        "order-path": path,
        field: to.field,
        offset: to.offset,
      }),
    );
  };
  let lastFrame = performance.now();
  const scrollOn = (time: number) => {
    if (listening.signal.aborted) return;
    const elapsed = Math.min(LONGEST_FRAME_MS, Math.max(0, time - lastFrame));
    const by = hasMoved ? pastEdge(scroller, pointer.clientY) * SCROLL_RATE * elapsed : 0;
    if (by !== 0) scroller.scrollTop += Math.sign(by) * Math.ceil(Math.abs(by));
    lastFrame = time;
    requestAnimationFrame(scrollOn);
  };
  const end = () => {
    listening.abort();
    dispatch(event(":selection/end"));
  };
  const move = (moved: MouseEvent) => {
    // The button came up where no event told of it.
    if (moved.buttons === 0) return end();
    pointer = moved;
    hasMoved ||= Math.hypot(moved.clientX - down.clientX, moved.clientY - down.clientY) > LEAST_DRAG_PX;
    if (hasMoved) extend();
  };
  const release = (released: MouseEvent) => {
    end();
    if (!hasMoved) press.onClick?.(released);
  };
  const { signal } = listening;
  const early = { signal, capture: true };
  window.addEventListener("mousemove", move, early);
  window.addEventListener("mouseup", release, early);
  window.addEventListener("dragstart", end, early);
  window.addEventListener("keydown", ({ key }) => key !== "Shift" && end(), early);
  window.addEventListener("blur", end, { signal });
  const scrolled = () => {
    hasMoved = true;
    extend();
  };
  scroller.addEventListener("scroll", () => hasMoved && scrolled(), { signal, passive: true });
  scroller.addEventListener("wheel", scrolled, { signal, passive: true });
  requestAnimationFrame(scrollOn);
}

/** On a Mac, a press with Control is a right click. */
export const isMainPress = ({ button, ctrlKey }: MouseEvent): boolean =>
  button === 0 && !(ctrlKey && isApple(navigator));

/** A press of the mouse, or the tap of a finger, on a paragraph or beside it. */
export function pressOnParagraph(
  dispatch: App["dispatch"],
  press: MouseEvent,
  {
    id,
    path,
    extendsSelection,
  }: { readonly id: ParagraphId; readonly path: OrderPath; readonly extendsSelection: boolean },
  pointer: Pointer = press,
): void {
  const { target, detail: clicks } = press;
  if (!isMainPress(press) || !(target instanceof Element)) return;
  if (
    target.closest(
      ".page-break, .image-menu, .image-failed, .citation, button, input, label, [draggable=true]",
    )
  )
    return;
  const at = pointedIn(id, fieldAt(target), pointer);
  const editor = target.closest("[contenteditable=true]");
  const isInEditor =
    editor !== null && (!extendsSelection || (press.shiftKey && editor === document.activeElement));
  // Found before the press puts an editor in the place of its target.
  const scroller = scrollerOf(target);
  if (!isInEditor) press.preventDefault();

  const place = { "order-path": path, field: at.field, offset: at.offset };
  const unit = clicks > 2 ? ":paragraph" : clicks === 2 ? ":word" : undefined;
  const isExtension = extendsSelection && !isInEditor && typeof at.field === "string";
  if (isExtension) dispatch(event(":selection/click", { ...place, "focus-id": id }));
  else dispatch(event(":selection/start", { ...place, "anchor-id": id, unit, "in-editor?": isInEditor }));

  const marker = target.closest<HTMLElement>('[data-reference="footnote"]');
  const { top, bottom, left, right } = (marker ?? target).getBoundingClientRect();
  const click = (release: MouseEvent) => {
    const hasModifier = isApple(navigator) ? release.metaKey : release.ctrlKey;
    dispatch(
      event(":focus/click", {
        "paragraph-id": id,
        "order-path": path,
        offset: at.offset,
        "mod?": hasModifier,
      }),
    );
    // In an editor the click would select the marker, and the next letter replace it.
    if (marker && !hasModifier)
      dispatch(
        event(":text-format-menu/show", {
          ...place,
          "paragraph-id": id,
          footnote: marker.dataset["target"],
          "selection-pos": { top, bottom, left, right },
        }),
      );
  };
  const onClick = isInEditor || isExtension || unit ? undefined : click;
  followDrag(dispatch, press, { at, path, scroller, isInEditor, onClick });
}

/** The empty paper under the text counts as its end. */
export function pressBelowText(dispatch: App["dispatch"], press: MouseEvent, path: OrderPath): void {
  const drawn =
    press.target instanceof Element ? press.target.querySelectorAll<HTMLElement>("[data-paragraph-id]") : [];
  const last = [...drawn].at(-1);
  if (last)
    pressOnParagraph(dispatch, press, { id: idOf(last), path, extendsSelection: press.shiftKey }, farEnd);
}
