import { event } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import { type Path, print } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { Field, ParagraphId, RichText } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import type { EditorView } from "prosemirror-view";
import type { FieldProps, KeyHandler, TextChangeHandler } from "../field-props";
import type { EditorMarkKey } from "../marks/mark-html";
import { toggleMark } from "./formatting";

type Dispatch = App["dispatch"];

const textBeforeCaret = ({ state }: EditorView): string => state.doc.textBetween(0, state.selection.head);

/** The id under which the input of a comment gets its commands. */
export const commentFieldId = (commentPath: Path): ParagraphId => print(commentPath);

export const commentTextChangeHandler =
  (dispatch: Dispatch, setValue: (value: RichText) => void): TextChangeHandler =>
  (_, change, before) => {
    try {
      const value = applyTextChange(before, change);
      dispatch(event(":text-format-menu/close"));
      setValue(value);
    } catch (error) {
      const report = { "error-msg": "PM-on-text-change--comment", "error-obj": error };
      dispatch(event(":errored", { "clear-doc?": true, report }));
    }
  };

type CommentInput = {
  readonly "input-path": Path;
  /** An existing comment is being changed. */
  readonly "edit?"?: boolean;
  readonly "no-pickers?"?: boolean;
  readonly "enter-submits?"?: boolean;
  submit(): void;
  escape(): void;
};

const styleKeys = new Map<string, EditorMarkKey>([
  ["Mod-B", "b"],
  ["Mod-I", "i"],
  ["Mod-U", "u"],
  ["Mod-S-X", "s"],
  ["Mod-S-U", "upper-case"],
]);

export const commentInputKeyHandler =
  (dispatch: Dispatch, input: CommentInput): KeyHandler =>
  (chord, _, view) => {
    const { "input-path": path, "enter-submits?": enterSubmits } = input;
    const offset = view.state.selection.head;
    const id = commentFieldId(path);
    const style = styleKeys.get(chord);
    if (chord === "Mod-Enter" || (chord === "Enter" && enterSubmits)) input.submit();
    else if (chord === "Escape") input.escape();
    else if (style) view.dispatch(toggleMark(view.state.tr, style));
    else if (chord === "Mod-K")
      dispatch(event(":commands.palette/open", { context: { "paragraph-id": id, selection: { offset } } }));
    else {
      if (input["no-pickers?"]) return true;
      if (chord === "@" || chord === "#") {
        // Typed here: by the time the browser would type it, the list's own field has the keyboard.
        const at = { "input-path": path, offset: view.state.selection.from };
        view.dispatch(view.state.tr.insertText(chord));
        dispatch(
          chord === "@"
            ? event(":comments/start-mention", { ...at, "edit?": input["edit?"] })
            : event(":comments/start-tag", at),
        );
        return false;
      }
      return !opensContextPicker(chord, view, id, dispatch);
    }
    return false;
  };

export const beatFieldSelectionHandler =
  (dispatch: Dispatch, field: Field, id: ParagraphId, path: OrderPath): NonNullable<FieldProps["onFocus"]> =>
  (view, { offset, formats }) => {
    const { from, to, anchor, head } = view.state.selection;
    dispatch(event(":cards/close-autocompleter"));
    dispatch(
      event(":focus/selection-changed", {
        "paragraph-id": id,
        "order-path": path,
        field,
        offset,
        // What a dialog or the palette gives the keyboard back to may still be selected.
        length: to - from,
        "backwards?": head < anchor,
        formats,
      }),
    );
  };

/** For "[" in a card: a second one offers notes and cards to link. The bracket is typed in any case. */
export function noteRefKey(dispatch: Dispatch, view: EditorView, id: ParagraphId): true {
  if (!textBeforeCaret(view).endsWith("[")) return true;
  const { head } = view.state.selection;
  const rect = view.coordsAtPos(head);
  dispatch(
    event(":cards/open-autocompleter", {
      "paragraph-id": id,
      "note-link?": true,
      position: rect,
      offset: head - 1,
      "focus-offset": head + 1,
    }),
  );
  return true;
}

/** A slash at the start of a word offers parts of the work. True when the key was one, and has been typed. */
export function opensContextPicker(
  chord: string,
  view: EditorView,
  id: ParagraphId,
  dispatch: App["dispatch"],
): boolean {
  if (chord !== "/" || !/(^|\s)$/.test(textBeforeCaret(view))) return false;
  const offset = view.state.selection.from;
  // Typed here: by the time the browser would type it, the picker has the keyboard.
  view.dispatch(view.state.tr.insertText("/"));
  dispatch(event(":container-ref/open-picker", { "paragraph-id": id, offset }));
  return true;
}
