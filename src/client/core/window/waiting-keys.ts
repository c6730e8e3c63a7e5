// Keys that wait for their turn, and what is known of each: when it was pressed, and what it brings.
import { keyChord, keyDescriptor, writesSign } from "./pressed-key";

/** For a field that is still on its way. */
export const held: KeyboardEvent[] = [];

/** Text that is still to be written, since it came faster than the page can draw. */
export const keptKeys: KeyboardEvent[] = [];

const modifiers: ReadonlySet<string> = new Set(["Control", "Shift", "Alt", "AltGraph", "Meta"]);

/** Also of the nameless keys with which a browser fills in a form. */
export const isModifier = ({ key }: KeyboardEvent): boolean => !key || modifiers.has(key);

const times = new WeakMap<KeyboardEvent, number>();

/** When the writer pressed it, also if it had to wait. */
export const pressedAt = (pressed: KeyboardEvent): number => times.get(pressed) ?? pressed.timeStamp;

/** The same key, for where the keyboard is by now. */
export function copyOfKey(pressed: KeyboardEvent): KeyboardEvent {
  const copy = new KeyboardEvent("keydown", pressed);
  // No copy has AltGr of its own.
  copy.getModifierState = (name) => pressed.getModifierState(name);
  times.set(copy, pressedAt(pressed));
  // It may have to wait once more.
  const [text, clipping] = [texts.get(pressed), clippings.get(pressed)];
  if (text) texts.set(copy, text);
  if (clipping) clippings.set(copy, clipping);
  return copy;
}

/**
 * The keyboard may have moved on while the key is on its way to where that was. `isAnew` also lets those hear it who have
 * begun to listen meanwhile.
 */
export function passOn(pressed: KeyboardEvent, isAnew = false): void {
  const { activeElement } = document;
  if (!activeElement || (activeElement === pressed.target && !isAnew)) return;
  pressed.stopImmediatePropagation();
  // Unless somebody uses it, the browser does with it what it does where the keyboard is now.
  if (!activeElement.dispatchEvent(copyOfKey(pressed))) pressed.preventDefault();
}

/** What held keys have brought from the clipboard, or write by an input method. */
export const texts = new WeakMap<KeyboardEvent, () => string>();

export const textOfHeld = (pressed: KeyboardEvent): string | undefined => texts.get(pressed)?.();

/** What the clipboard held then, with pictures and formats. */
export const clippings = new WeakMap<KeyboardEvent, DataTransfer>();

export function copyOf(data: DataTransfer): DataTransfer {
  const copy = new DataTransfer();
  for (const type of data.types) if (type !== "Files") copy.setData(type, data.getData(type));
  for (const file of data.files) copy.items.add(file);
  return copy;
}

export const isPasting = (pressed: KeyboardEvent): boolean =>
  /^Mod-(S-)?V$/.test(keyChord(keyDescriptor(pressed)) ?? "");

const editingKeys = new Set(["Enter", "Tab", "Backspace", "Delete", "Home", "End", "Dead", "Process"]);

/** Whether it changes a text or moves the caret in it. */
export function isWriting(pressed: KeyboardEvent): boolean {
  const { key } = pressed;
  return editingKeys.has(key) || key.startsWith("Arrow") || writesSign(pressed) || isPasting(pressed);
}

/** The browser's Back, or a step that leads nowhere before the text is there. */
export const leavesPage = ({ key, altKey, metaKey }: KeyboardEvent): boolean =>
  (altKey || metaKey) && key.startsWith("Arrow");
