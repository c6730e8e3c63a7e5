// What a pressed key means. Keyboards have other signs in other places, so nobody else asks for codes.

import { isIosApp } from "@client/core/start/page-inputs";

/** A pressed key as plain data: what it writes, or how shortcuts name it. */
export type KeyDescriptor = {
  readonly key: string;
  readonly "meta?": boolean;
  readonly "alt?": boolean;
  readonly "ctrl?": boolean;
  readonly "shift?": boolean;
  readonly "mac?": boolean;
  /** No field of text has the keyboard. */
  readonly "body-target?": boolean;
};

export const isApple = ({ platform, userAgent }: Navigator): boolean =>
  /Mac|iP(hone|ad|od)/.test(platform) || isIosApp(userAgent);

/** Even the Enter that only confirms a word is the input method's. Safari sends it behind the word, with this code. */
export const isOfInputMethod = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  isComposing || keyCode === 229;

/**
 * Android composes each word until the space behind it: an Enter before that has its own code, and is meant for the field.
 * On an iPhone only input methods compose, and on Linux some let an Enter through that was to confirm a word.
 */
export const isEnterInWord = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  isComposing && keyCode === 13 && navigator.maxTouchPoints > 0 && !isApple(navigator);

/** Whether it writes a sign where there is text. AltGr, and Option on a Mac, then choose the sign as Shift does. */
export function writesSign(pressed: KeyboardEvent, isMac = isApple(navigator)): boolean {
  const { key = "", ctrlKey, metaKey, altKey } = pressed;
  if ([...key].length !== 1 && key !== "Dead") return false;
  if (isMac) return !(ctrlKey || metaKey);
  return !(ctrlKey || metaKey || altKey) || pressed.getModifierState("AltGraph");
}

/** The signs that shortcuts have, by the keys that Americans have for them. */
const signs: Readonly<Record<string, string>> = {
  Minus: "-",
  Equal: "=",
  BracketLeft: "[",
  BracketRight: "]",
  Semicolon: ";",
  Comma: ",",
  Slash: "/",
};
const known: ReadonlySet<string> = new Set(Object.values(signs));
const sameKey: Readonly<Record<string, string>> = { "+": "=", "?": "/" };

/** Browsers number a letter by the Latin one, also where it is of another alphabet or Option has changed it. */
export const latinLetter = ({ keyCode }: KeyboardEvent): string | undefined =>
  keyCode >= 65 && keyCode <= 90 ? String.fromCharCode(keyCode).toLowerCase() : undefined;

/** A digit by its place; a letter, or else a sign, by what is on the key; and what is no such sign by its place again. */
function nameInChord(pressed: KeyboardEvent): string {
  const { key = "", code, shiftKey } = pressed;
  const digit = /^Digit(\d)$/.exec(code)?.[1];
  if (digit && !shiftKey) return digit;
  const sign = sameKey[key] ?? key;
  return latinLetter(pressed) ?? (known.has(sign) ? sign : (signs[code] ?? sign));
}

export function keyDescriptor(pressed: KeyboardEvent, isMac = isApple(navigator)): KeyDescriptor {
  const { key = "", altKey, ctrlKey, metaKey, shiftKey } = pressed;
  // Safe: keys are pressed in elements.
  const target = pressed.target as Element | null;
  const isWritten = writesSign(pressed, isMac);
  const isChord = !isWritten && (altKey || ctrlKey || metaKey);
  // Where nothing can be written, a letter is a shortcut by itself.
  const isInText = target?.closest?.("input, textarea, select, [contenteditable=true]");
  return {
    key: isChord ? nameInChord(pressed) : (!isInText && latinLetter(pressed)) || key,
    "meta?": metaKey,
    "alt?": altKey && !isWritten,
    "ctrl?": ctrlKey && !isWritten,
    "shift?": shiftKey,
    "mac?": isMac,
    "body-target?": Boolean(target?.matches?.("body, .selection-keys")),
  };
}

/** A sign has its Shift already, which not every keyboard needs for it. */
export const countsShift = (key: string): boolean => key.length > 1 || /[\p{L}\d ]/u.test(key);

const modifiers = new Set(["Alt", "Control", "Meta", "Shift"]);

/** The name of a key with its modifiers, such as "Mod-S-Z"; nothing for a modifier alone. */
export function keyChord(descriptor: KeyDescriptor): string | undefined {
  const { key } = descriptor;
  if (modifiers.has(key)) return undefined;
  const isMod = descriptor["mac?"] ? descriptor["meta?"] : descriptor["ctrl?"];
  const name = /^\d$/.test(key) ? "Num" : key === " " ? "Space" : key.length === 1 ? key.toUpperCase() : key;
  return [
    isMod && "Mod-",
    descriptor["ctrl?"] && !isMod && "C-",
    descriptor["alt?"] && !/[[\]]/.test(key) && "A-",
    descriptor["shift?"] && countsShift(key) && "S-",
    name,
  ]
    .filter(Boolean)
    .join("");
}
