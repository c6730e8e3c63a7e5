import { event } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import { type KeyDescriptor, keyChord, keyDescriptor } from "@client/core/window/pressed-key";
import { redo, undo } from "prosemirror-history";
import { undoInputRule } from "prosemirror-inputrules";
import { NodeSelection } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import type { FieldProps } from "../field-props";
import { moveByLine } from "./move-by-line";

const drunkKeys = new Set([
  "Enter",
  "Tab",
  "Shift",
  "Alt",
  "AltGraph",
  "CapsLock",
  "Dead",
  "Process",
  "Unidentified",
  "Control",
  "Meta",
]);

/** Writing drunk, one may only go on: nothing is deleted and the caret stays at the end. */
function isBlockedWhileDrunk(descriptor: KeyDescriptor, dispatch: App["dispatch"]): boolean {
  const { key } = descriptor;
  const isCommand = (descriptor["ctrl?"] || descriptor["meta?"]) && key !== "Control" && key !== "Meta";
  if (!isCommand && ([...key].length === 1 || drunkKeys.has(key))) return false;
  if (key === "Escape" || (isCommand && key === "c")) dispatch(event(":drunk-mode/exit"));
  else if (key === "Backspace" || key === "Delete")
    dispatch(event(":drunk-mode/intercepted", { reason: ":deleted" }));
  else dispatch(event(":drunk-mode/intercepted", key.startsWith("Arrow") ? { reason: ":moved" } : {}));
  return true;
}

const historyKeys = new Map([
  ["Mod-Z", undo],
  ["Mod-Y", redo],
  ["Mod-S-Z", redo],
]);

/** Whether the field's own history had something to take back, or to bring again. What was sent since is passed over. */
function stepInHistory(view: EditorView, chord: string): boolean {
  const { doc } = view.state;
  const step = historyKeys.get(chord);
  for (let { state } = view; step?.(state, view.dispatch) && view.state !== state; { state } = view)
    if (!view.state.doc.eq(doc)) return true;
  return false;
}

/** What a rule has made of the last letter is that letter again. A step of its own would bring it back when undone. */
const undoRule = (view: EditorView, props: FieldProps, dispatch: App["dispatch"]): boolean =>
  undoInputRule(view.state, (transaction) => {
    if (!props.onTextChange) dispatch(event(":undo/join-next"));
    view.dispatch(transaction.setTime(0));
  });

/**
 * Answers whether the key is dealt with, which is the editor's sense and the opposite of a `KeyHandler`'s. Only while what
 * was typed here is the newest step can the rule that it met be taken back by itself. `isUnread` tells that others have just
 * changed the text.
 */
export function handleFieldKey(
  view: EditorView,
  pressed: KeyboardEvent,
  props: FieldProps,
  dispatch: App["dispatch"],
  isNewestStep: boolean,
  isUnread: boolean,
): boolean {
  const descriptor = keyDescriptor(pressed);
  // Option may still be down from the sign before it, such as a dash or an ellipsis on a Mac, and Shift with it.
  const chord = keyChord(descriptor)?.replace(/^A-(S-)?(?=Enter$)/, props.onTextChange ? "S-" : "");
  const consumed = () => {
    pressed.stopPropagation();
    return true;
  };
  if (props.isDrunkMode && !pressed.isComposing && isBlockedWhileDrunk(descriptor, dispatch))
    return consumed();
  if (!chord) return false;
  const isTakenByHost = () => props.onKey?.(chord, descriptor, view, pressed) === false;
  // The browser's own keys stay alive; what they would change is refused as input.
  if (props.disableKeys) return /Arrow|Home|End|Mod-A/.test(chord) && isTakenByHost() && consumed();

  // At the end of a text there is nothing to delete, also while others write on there. Later it means their words.
  if (isUnread && chord.endsWith("Delete") && !props.onTextChange) dispatch(event(":focus/catch-up"));
  if (isNewestStep && (chord === "Backspace" || chord === "Mod-Z") && undoRule(view, props, dispatch))
    return consumed();
  const isOwnHistory = Boolean(props.onTextChange) && historyKeys.has(chord);
  if (isOwnHistory && stepInHistory(view, chord)) return consumed();
  // Its events have run by now, and a shortcut would act on what they left.
  if (isTakenByHost() || isOwnHistory) return consumed();
  if (moveByLine(view, props, chord)) return consumed();
  if ((chord === "Backspace" || chord === "Delete") && view.state.selection instanceof NodeSelection) {
    view.dispatch(view.state.tr.deleteSelection());
    return true;
  }
  if (props.isMultiline && (chord === "Enter" || chord === "S-Enter")) {
    view.dispatch(view.state.tr.insertText("\n").scrollIntoView());
    return true;
  }
  return false;
}
