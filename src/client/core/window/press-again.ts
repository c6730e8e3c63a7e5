// What a browser does with a key, for one that had to wait.
import { clipboardEvent, pasteOf } from "./paste-event";
import { keyChord, keyDescriptor, writesSign } from "./pressed-key";
import { tabOn } from "./tab-stops";
import {
  clippings,
  copyOf,
  copyOfKey,
  held,
  isPasting,
  keptKeys,
  leavesPage,
  textOfHeld,
  texts,
} from "./waiting-keys";

/** How a browser moves the caret. */
const moves: Readonly<Record<string, readonly [direction: string, granularity: string]>> = {
  ArrowLeft: ["left", "character"],
  ArrowRight: ["right", "character"],
  ArrowUp: ["backward", "line"],
  ArrowDown: ["forward", "line"],
  Home: ["backward", "lineboundary"],
  End: ["forward", "lineboundary"],
};

/** The same by whole words; the last two take away what they pass. */
const wordMoves: Readonly<Record<string, string>> = {
  ArrowLeft: "left",
  ArrowRight: "right",
  Backspace: "backward",
  Delete: "forward",
};

/** To which a held Tab has led since keys wait. */
let nextStop: HTMLElement | undefined;

export const forgetStop = (): void => {
  nextStop = undefined;
};

/**
 * What a browser does with a key that nobody else has used, as far as a line of text needs it. A Tab leads on only from
 * where it was meant to; elsewhere the next words would replace those of any field.
 */
export function pressAgain(document: Document, pressed: KeyboardEvent, isWhereMeant = false): void {
  const { key, ctrlKey, altKey, metaKey, shiftKey } = pressed;
  const text = textOfHeld(pressed);
  // Where nothing has the keyboard, a key first leads back to the text.
  const isLost = text !== undefined && (document.activeElement ?? document.body) === document.body;
  if (isLost && !document.body.dispatchEvent(copyOfKey(pressed))) return;
  const target = document.activeElement ?? document.body;
  // What is selected is still in the field before it, where a letter would go.
  const isForButton = isWhereMeant && target === nextStop && target.matches("button, a");
  if (isForButton && text !== undefined) return;
  const clipboardData = clippings.get(pressed);
  if (clipboardData && !target.dispatchEvent(pasteOf(clipboardData))) return;
  // Without any, what is selected in the new field stays.
  if (text) document.execCommand("insertText", false, text);
  if (text !== undefined) return;
  const copy = copyOfKey(pressed);
  // On phones and tablets the editor leaves an Enter with its code to the browser, which makes nothing of a copy.
  if (key === "Enter") Object.defineProperty(copy, "keyCode", { value: 0 });
  if (!target.dispatchEvent(copy)) return;
  const chord = keyChord(keyDescriptor(pressed));
  if (chord === "Mod-A") return void document.execCommand("selectAll");
  if (chord === "Mod-C" || chord === "Mod-X")
    return void copyAgain(document, chord === "Mod-C" ? "copy" : "cut");
  if (metaKey || leavesPage(pressed)) return;
  if ((ctrlKey || altKey) && !writesSign(pressed)) {
    const direction = wordMoves[key];
    const erases = key === "Backspace" || key === "Delete";
    if (direction) document.getSelection()?.modify(shiftKey || erases ? "extend" : "move", direction, "word");
    if (erases) document.execCommand("delete");
    return;
  }
  const move = moves[key];
  if (key === "Tab" && isWhereMeant) nextStop = tabOn(document, shiftKey);
  else if (isForButton) {
    if (key === "Enter" || (key === " " && target.matches("button"))) nextStop?.click();
  } else if (move) document.getSelection()?.modify(shiftKey ? "extend" : "move", ...move);
  else if (key === "Backspace") document.execCommand("delete");
  else if (key === "Delete") document.execCommand("forwardDelete");
  else if (key === "Enter" && target instanceof HTMLTextAreaElement)
    document.execCommand("insertText", false, "\n");
  else if (key === "Enter" && target instanceof HTMLInputElement) target.form?.requestSubmit();
  else if ([...key].length === 1) document.execCommand("insertText", false, key);
}

/** Those that wait behind it paste what it copies, and not what the clipboard held when they were pressed. */
function copyAgain(document: Document, type: "copy" | "cut"): void {
  const selected = String(document.getSelection());
  const pasting = [...held, ...keptKeys].filter(isPasting);
  let copied: DataTransfer | undefined;
  let isHeard = false;
  let isLeftToBrowser = true;
  const note = ({ clipboardData, defaultPrevented }: ClipboardEvent) => {
    isHeard = true;
    if (defaultPrevented) isLeftToBrowser = false;
    if (clipboardData?.types.length) copied = copyOf(clipboardData);
  };
  // Selected paragraphs are copied before the event reaches them, and it goes no further.
  document.addEventListener(type, note, true);
  window.addEventListener(type, note);
  document.execCommand(type);
  document.removeEventListener(type, note, true);
  window.removeEventListener(type, note);
  if (!isHeard) {
    // Browsers refuse it seconds after the key. What nobody pastes stays, since the clipboard doesn't get it.
    const late = clipboardEvent(pasting.length > 0 ? type : "copy", new DataTransfer());
    document.activeElement?.dispatchEvent(late);
    note(late);
    // Nor may the next words replace it. Where nothing is selected, the caret stays.
    const step = { key: "ArrowRight", bubbles: true, cancelable: true };
    if (late.type !== type && (copied || selected)) pressAgain(document, new KeyboardEvent("keydown", step));
  }
  if (isLeftToBrowser && selected) {
    copied = new DataTransfer();
    copied.setData("text/plain", selected);
  }
  if (!copied) return;
  const clipping = copied.getData("text/plain");
  for (const pressed of pasting) {
    texts.set(pressed, () => clipping);
    clippings.set(pressed, copied);
  }
}
