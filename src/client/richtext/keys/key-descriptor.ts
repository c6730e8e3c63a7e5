import { isIosApp } from "@client/core/start/page-inputs";

/** A key event as plain data. */
export type KeyDescriptor = {
  readonly key: string;
  readonly "key-code": number;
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

export function keyDescriptor(pressed: KeyboardEvent, isMac = isApple(navigator)): KeyDescriptor {
  const { keyCode, altKey, target } = pressed;
  // With AltGr a letter key types a character of its own, and so is no shortcut.
  const isAltGraph = !isMac && pressed.getModifierState?.("AltGraph");
  // Option turns letters into accents and signs.
  const isAltLetter =
    keyCode && altKey && !isAltGraph && /^Key[A-Z]$/.test(pressed.code) && !pressed.charCode;
  return {
    key: isAltLetter ? String.fromCharCode(keyCode).toLowerCase() : (pressed.key ?? ""),
    "key-code": keyCode,
    "meta?": pressed.metaKey,
    "alt?": altKey && !isAltGraph,
    "ctrl?": pressed.ctrlKey && !isAltGraph,
    "shift?": pressed.shiftKey,
    "mac?": isMac,
    "body-target?": Boolean((target as Element | null)?.matches?.("body, .selection-keys")),
  };
}

const modifiers = new Set(["Alt", "Control", "Meta", "Shift"]);
/** Some keyboards need Shift or Alt for these, which then is no part of the chord. */
const shifted = new Set("])!(?:<.,[#@>");
const withAlt = new Set("[]");

/** The name of a key with its modifiers, such as "Mod-S-Z"; nothing for a modifier alone. */
export function keyChord(descriptor: KeyDescriptor): string | undefined {
  const { key } = descriptor;
  if (modifiers.has(key)) return undefined;
  const isMod = descriptor["mac?"] ? descriptor["meta?"] : descriptor["ctrl?"];
  const name = /^\d$/.test(key) ? "Num" : key === " " ? "Space" : key.length === 1 ? key.toUpperCase() : key;
  return [
    isMod && "Mod-",
    descriptor["ctrl?"] && !isMod && "C-",
    descriptor["alt?"] && !withAlt.has(key) && "A-",
    descriptor["shift?"] && !shifted.has(key) && "S-",
    name,
  ]
    .filter(Boolean)
    .join("");
}
