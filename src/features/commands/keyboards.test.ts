import { keyChord, keyDescriptor } from "@client/core/window/pressed-key";
import { lookup } from "@model/data";
import { expect, test } from "vitest";
import { existsIn } from "./applicable-commands";
import { allEntries } from "./command-groups";
import { compileShortcutTable, shortcutChord } from "./shortcut-table";

const row = (name: string, signs: string) => [...signs].map((sign) => `${name}${sign}`);
const codes = [
  ...["Backquote", ...row("Digit", "1234567890"), "Minus", "Equal"],
  ...[...row("Key", "QWERTYUIOP"), "BracketLeft", "BracketRight"],
  ...[...row("Key", "ASDFGHJKL"), "Semicolon", "Quote", "Backslash"],
  ...[...row("Key", "ZXCVBNM"), "Comma", "Period", "Slash"],
];

/** What the keys write, in the order of `codes`, alone and with Shift. */
const keyboards = {
  American: [
    "`1234567890-=qwertyuiop[]asdfghjkl;'\\zxcvbnm,./",
    '~!@#$%^&*()_+QWERTYUIOP{}ASDFGHJKL:"|ZXCVBNM<>?',
  ],
  German: [
    "^1234567890ß´qwertzuiopü+asdfghjklöä#yxcvbnm,.-",
    "°!\"§$%&/()=?`QWERTZUIOPÜ*ASDFGHJKLÖÄ'YXCVBNM;:_",
  ],
  French: [
    "²&é\"'(-è_çà)=azertyuiop^$qsdfghjklmù*wxcvbn,;:!",
    "~1234567890°+AZERTYUIOP¨£QSDFGHJKLM%µWXCVBN?./§",
  ],
  Czech: [
    ";+ěščřžýáíé=´qwertzuiopú)asdfghjklů§¨yxcvbnm,.-",
    "°1234567890%ˇQWERTZUIOP/(ASDFGHJKL\"!'YXCVBNM?:_",
  ],
  Russian: [
    "ё1234567890-=йцукенгшщзхъфывапролджэ\\ячсмитьбю.",
    'Ё!"№;%:?*()_+ЙЦУКЕНГШЩЗХЪФЫВАПРОЛДЖЭ/ЯЧСМИТЬБЮ,',
  ],
  Hebrew: [
    ";1234567890-=/'קראטוןםפ][שדגכעיחלךף,\\זסבהנמצתץ.",
    '~!@#$%^&*)(_+QWERTYUIOP}{ASDFGHJKL:"|ZXCVBNM><?',
  ],
  Japanese: [
    "`1234567890-^qwertyuiop@[asdfghjkl;:]zxcvbnm,./",
    "~!\"#$%&'()0=~QWERTYUIOP`{ASDFGHJKL+*}ZXCVBNM<>?",
  ],
} as const;
type Keyboard = keyof typeof keyboards;
type System = "Windows" | "Mac";

/** As browsers number them: by the letter that a key writes, or else by its place. */
function keyCodeOf(key: string, code: string): number {
  if (/^[a-z]$/i.test(key)) return key.toUpperCase().charCodeAt(0);
  return /^(Key|Digit)/.test(code) && key !== "," ? code.charCodeAt(code.length - 1) : 219;
}

type Held = { readonly [name in "mod" | "alt" | "shift" | "altGr"]?: boolean | undefined };

function pressedKey(system: System, held: Held, key: string, code: string, isInText = true): KeyboardEvent {
  const isMac = system === "Mac";
  return {
    // With the command key Option still writes its signs.
    key: isMac && held.alt && held.mod ? "∫" : key,
    code,
    keyCode: keyCodeOf(key, code),
    shiftKey: Boolean(held.shift),
    ctrlKey: Boolean(held.altGr || (held.mod && !isMac)),
    metaKey: Boolean(held.mod && isMac),
    altKey: Boolean(held.alt || held.altGr),
    getModifierState: () => Boolean(held.altGr),
    target: { closest: () => isInText, matches: () => !isInText },
    // Safe: nothing else of the event is read.
  } as unknown as KeyboardEvent;
}

/** Where a sign is printed, or else where Americans have it: digits, and what Option or another alphabet replaces. */
function pressOn(keyboard: Keyboard, system: System, held: Held, sign: string, isInText: boolean) {
  const own = keyboards[keyboard];
  const isLetter = /[a-z]/.test(sign);
  const isReplaced = /\d/.test(sign) || !own[0].includes("z") || (system === "Mac" && held.alt && !isLetter);
  const [alone, shifted] = isReplaced || !own.join("").includes(sign) ? keyboards.American : own;
  const isShifted = isLetter ? held.shift : !alone.includes(sign);
  const place = (isLetter || !isShifted ? alone : shifted).indexOf(sign);
  const key = own[isShifted ? 1 : 0][place]!;
  return pressedKey(system, { ...held, shift: isShifted }, key, codes[place]!, isInText);
}

/** There this sign stands on the key for a digit, which counts. */
const onDigits: Readonly<Record<string, readonly string[]>> = { French: ["-"] };

const everywhere = Object.keys(keyboards).flatMap((keyboard) => [
  // Safe: the keys of this very object.
  [keyboard as Keyboard, "Windows"] as const,
  [keyboard as Keyboard, "Mac"] as const,
]);

test.each(everywhere)("every shortcut works on a %s keyboard of %s", (keyboard, system) => {
  const platform = system === "Mac" ? ":mac" : ":win";
  const table = compileShortcutTable(allEntries, platform);
  const missed = allEntries.filter((entry, place) => {
    const { "mod?": mod, "alt?": alt, "shift?": shift } = entry;
    const isChord = Boolean(mod || alt);
    const key = entry.key?.toLowerCase() ?? "";
    // Beside the text only letters are shortcuts. Those with Control are developers' alone.
    const isSign = isChord ? key.length === 1 && !entry["ctrl?"] : /^[a-z]$/.test(key);
    if (!isSign || !existsIn({ platform }, entry)) return false;
    const pressed = pressOn(keyboard, system, { mod, alt, shift }, key, isChord);
    const meant = keyDescriptor(pressed, system === "Mac");
    return !lookup(table, shortcutChord(meant.key, meant))?.includes(place);
  });
  expect([...new Set(missed.map(({ key }) => key))]).toEqual(onDigits[keyboard] ?? []);
});

test.each(["American", "German", "French", "Japanese"] as const)(
  "plus zooms in on a %s keyboard",
  (keyboard) => {
    expect(keyDescriptor(pressOn(keyboard, "Windows", { mod: true }, "+", true), false).key).toBe("=");
  },
);

test.each<[System, Held, string]>([
  ["Windows", { altGr: true }, "@KeyQ €KeyE {Digit7 [Digit8 ~BracketRight @Digit0 #Digit3 #KeyX {KeyB"],
  ["Windows", { altGr: true, shift: true }, "ĄKeyA ¿Slash"],
  ["Mac", { alt: true }, "@KeyL €KeyE {Digit8 [Digit5 ~KeyN @Digit2 #Digit3 ąKeyA"],
  ["Mac", { alt: true, shift: true }, "ĄKeyA ¿Slash €Digit2 [Digit5 ÅKeyA"],
])("on %s %j writes %s", (system, held, keys) => {
  for (const [sign = "", ...code] of keys.split(" ")) {
    const meant = keyDescriptor(pressedKey(system, held, sign, code.join("")), system === "Mac");
    expect(keyChord(meant)?.replace("S-", "")).toBe(sign.toUpperCase());
  }
});
