import type { Command, Commands } from "@client/core/loop/commands";
import { isInInput } from "@client/core/window/covered";
import { themeColor } from "@client/ui/styles/colors";
import { InvariantError } from "@model/data";
import { applyTextChange } from "@model/operations/text/text-change";
import type { Transaction } from "prosemirror-state";
import { Decoration } from "prosemirror-view";
import type { FieldSelection } from "../commands";
import { type DecorationCommand, decorate, replacing, replacingSpans } from "./decoration-plugin";
import type { EditDecorations, SpanKey, TextRange } from "./edit-decorations";
import { editorMarkKey, positionsOf } from "./editor-document";
import type { FieldEditor } from "./field-editor";
import { setLink, setMark, toggleMark } from "./formatting";
import { insertReference, select, selecting } from "./select-in-field";

function commandsOf(editor: FieldEditor): Commands {
  const { view } = editor;
  const { state } = view;
  const { doc } = state;

  const rangeOf = (selection: FieldSelection): TextRange => {
    const [anchor, head] = positionsOf(doc, selection);
    return [Math.min(anchor, head), Math.max(anchor, head)];
  };
  const show = (command: DecorationCommand) => view.dispatch(decorate(state.tr, command));
  const showSpans = (kind: SpanKey, decorations: EditDecorations) =>
    show(replacingSpans(doc, decorations, kind));
  /** A menu may have taken the keyboard; the writer goes on typing. */
  const edit = (transaction: Transaction) => {
    view.dispatch(transaction.setMeta("focus-move", true));
    view.focus();
  };
  const format = (name: string, value: unknown, selection: FieldSelection) => {
    const key = editorMarkKey(name);
    if (key) edit(setMark(selecting(state, selection), key, value));
  };

  return {
    ":quill/focus": (offset, length, options) => {
      if (options?.["yields?"] && isInInput()) return;
      editor.focus(offset === undefined || offset === null ? undefined : { offset, length }, true);
    },
    ":richtext/focus": (selection) => editor.focus(selection, false),
    ":quill/enable-and-focus": () => editor.focus(undefined, false),
    ":quill/blur": (options) => {
      // The browser would bring the keyboard back to its selection with the next letter.
      if (view.hasFocus() && !options?.["moves-on?"]) getSelection()?.removeAllRanges();
      view.dom.blur();
    },
    ":quill/set-selection": (selection) => view.dispatch(select(state.tr, selection)),
    ":quill/scroll-to-cursor": () => view.dispatch(state.tr.scrollIntoView()),

    ":quill/change-text": (change, caretAt) =>
      editor.show(applyTextChange(editor.value, change), change, caretAt),
    ":quill/reset": (content, pages) => {
      editor.show(content);
      editor.redraw(pages);
    },
    ":quill/re-render": () => editor.redraw(),

    ":richtext/type": (text) => view.dispatch(state.tr.insertText(text)),
    ":quill/replace-text": ({ replacement, selection }) =>
      view.dispatch(state.tr.insertText(replacement, ...rangeOf(selection))),
    ":quill/format": ({ kind, value, ...selection }) => format(kind, value, selection),
    ":pm/text-color": ({ value, ...selection }) =>
      format("text-color", value, typeof selection.length === "number" ? selection : {}),
    ":quill/link": (target, selection) => edit(setLink(selecting(state, selection), target)),
    ":quill/toggle-formats": (keys, selection) =>
      edit(keys.flatMap((name) => editorMarkKey(name) ?? []).reduce(toggleMark, selecting(state, selection))),
    ":quill/set-color": (colors) =>
      view.dispatch(
        colors.reduce((transaction, [[anchor, head], color]) => {
          const [from, to] = rangeOf({ anchor, head });
          return setMark(transaction, "highlight", color, { from, to });
        }, state.tr),
      ),
    // Its picker gives the keyboard back. A new tag comes later, when the writer may be in another text.
    ":pm/insert-tag": ({ offset, "tag-id": id, label = "" }) => {
      const written = `#${label}`;
      const { t } = editor.value;
      const at = label && !t.startsWith(written, offset) ? t.indexOf(written) : offset;
      if (at >= 0) view.dispatch(insertReference(state, "tag", at, id, written));
    },
    ":pm/insert-mention": (at) => edit(insertReference(state, "mention", at.offset, at["account-id"])),
    ":pm/insert-container-ref": (at) =>
      edit(insertReference(state, "container-ref", at.offset, at["container-ref"])),

    ":quill/set-selection-mark": (selection) => showSpans("selection", { selection: rangeOf(selection) }),
    ":quill/clear-selection-mark": (of) => {
      const color = of?.color && themeColor(of.color);
      show(color ? { remove: (spec) => spec.color === color } : replacing("selection"));
    },
    ":quill/set-remote-selection-marks": (selections) =>
      showSpans("remote-selections", {
        "remote-selections": selections.map((selection) => [rangeOf(selection), selection]),
      }),
    ":quill/comment-highlight": (comment) => {
      if (editor.props.hideComments) return;
      const classes = { class: `comment open comment-${comment.id}` };
      show(
        replacing("open-comment", [
          Decoration.inline(...rangeOf(comment), classes, { kind: "open-comment" }),
        ]),
      );
    },
    ":quill/spelling": (misspellings) => showSpans("misspellings", { misspellings }),
    ":pm/update-search-results": (results) => showSpans("search-results", { "search-results": results }),
    ":pm/update-delete-marks": (marks) =>
      show(editor.replacingDeletions({ ...editor.props.decorations, ...marks })),
    ":pm/clear-changemarks": () => show(replacing("changemarks")),
  };
}

export function runFieldCommand(editor: FieldEditor, [id, ...args]: Command): void {
  // Safe: a command carries the arguments that its declaration asks for, see `command`.
  const run = commandsOf(editor)[id as keyof Commands] as ((...given: unknown[]) => void) | undefined;
  if (!run) throw new InvariantError(`No matching clause: ${id}`);
  run(...args);
}
