import { type AppEvent, event } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import { isCovered } from "@client/core/window/covered";
import { listenOnPage } from "@client/core/window/page-listeners";
import { keyChord, keyDescriptor } from "@client/core/window/pressed-key";
import { currentOrder } from "@client/editing/focus/focus-ops";
import type { FieldProps } from "@client/richtext/field-props";
import { caretCoordsAtOffset } from "@client/richtext/text-offsets";
import type { OrderPath } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";

/** The keys that go or select up to an end of the whole text. */
export function wideningEvent(chord: string | null | undefined): AppEvent | undefined {
  if (chord === "Mod-A") return event(":selection/all");
  const [, shift, edge] = /^Mod-(S-)?(Home|End)$/.exec(chord ?? "") ?? [];
  return edge
    ? event(":selection/jump-to-edge", { "top?": edge === "Home", "shift?": Boolean(shift) })
    : undefined;
}

export type FieldPlace = {
  readonly "order-path": OrderPath;
  readonly "paragraph-id": ParagraphId;
  readonly field: Field;
};

/** Opens the text-format menu over a selection, a link or a footnote, and closes it at a bare caret. */
export const fieldSelectionHandler =
  (dispatch: App["dispatch"], place: FieldPlace): NonNullable<FieldProps["onSelection"]> =>
  (view, { offset, length, marks, footnote, "full?": isFull }) => {
    const { "paragraph-id": id, field } = place;
    const { link, "paragraph-link": target } = marks;
    if (length === 0) dispatch(event(":focus/move-internal", { "paragraph-id": id, offset }));
    if (length === 0 && !link && !target && !footnote) {
      const closing = [
        event(":text-format-menu/close"),
        event(":focus/expand-hover", false),
        event(":spellcheck/hide"),
      ];
      for (const each of closing) dispatch(each);
      return;
    }
    const { top, bottom, left, right } = view.coordsAtPos(offset);
    const [x, y] = caretCoordsAtOffset(id, offset, { field });
    dispatch(
      event(":text-format-menu/show", {
        ...place,
        offset,
        length,
        formats: marks,
        "full?": isFull,
        link: link ?? null,
        "paragraph-link": target ?? null,
        footnote: footnote || null,
        "selection-pos": { top, bottom, left, right },
        "caret-pos": { x, y },
      }),
    );
  };

// Outside the text, too. Left to itself the browser would select the paragraphs that are drawn, which looks like the
// whole text, and the next words would go to where the caret had been.
listenOnPage((system) => {
  const { window } = system.platform;
  window.addEventListener("keydown", (pressed) => {
    const widening = wideningEvent(keyChord(keyDescriptor(pressed)));
    if (!widening || pressed.defaultPrevented || isCovered(window)) return;
    const isTaken = (pressed.target as Element).closest?.("input, textarea, [contenteditable=true]");
    if (isTaken || !window.document.querySelector(".page-loaded .paragraph")) return;
    pressed.preventDefault();
    // Whoever has pressed beside the words of a card means those. All cards would be selected, and the next letter take
    // their place.
    if (currentOrder(system[":app-state"].value).at(-1) === ":paragraph-order") system.dispatch(widening);
  });
});
