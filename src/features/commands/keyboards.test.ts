import { type EventId, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { keyChord, keyDescriptor } from "@client/core/window/pressed-key";
import { sidebarTabs } from "@client/shell/sidebar/panels";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import { eventsOf } from "./command-entry";
import "./key-events";
import { matchShortcut } from "./match-shortcut";

// Safe: only its being there counts.
sidebarTabs.set(":nav", {} as never);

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

function pressedKey(system: System, held: string, key: string, code: string): KeyboardEvent {
  const has = (name: string) => held.includes(name);
  const isMac = system === "Mac";
  return {
    // With the command key Option still writes its signs.
    key: isMac && has("Mod+Alt") ? "∫" : key,
    code,
    keyCode: keyCodeOf(key, code),
    shiftKey: has("Shift"),
    ctrlKey: (has("Mod") && !isMac) || has("AltGr"),
    metaKey: has("Mod") && isMac,
    altKey: has("Alt"),
    getModifierState: (name: string) => name === "AltGraph" && has("AltGr"),
    // Safe: nothing else of the event is read.
  } as KeyboardEvent;
}

/** Where the sign is. Digits, and all Latin signs beside another alphabet, are where Americans have them. */
function pressOn(keyboard: Keyboard, system: System, chord: string): KeyboardEvent {
  const [alone, shifted] = keyboards[keyboard];
  const [, held = "", sign = ""] = /^(.*\+)?(.)$/.exec(chord) ?? [];
  const isAmerican = /\d/.test(sign) || !alone.includes("z");
  const places = isAmerican
    ? keyboards.American.map((signs) => signs.indexOf(sign))
    : [alone.indexOf(sign), shifted.indexOf(sign)];
  const place = places.find((each) => each >= 0) ?? 0;
  const isShifted = held.includes("Shift") || place === places[1];
  const key = (isShifted ? shifted : alone)[place]!;
  return pressedKey(system, isShifted ? `${held}Shift+` : held, key, codes[place]!);
}

/** What a key does for a caret in a paragraph with an alternate. */
function askedFor(system: System, pressed: KeyboardEvent) {
  const paragraph = { id: "p", kind: ":action", content: { t: "a" }, alts: ["x"] };
  const { dispatch, system: client } = testSystem({
    state: {
      topic: [":drafts", "d"],
      "env-info": { platform: system === "Mac" ? ":mac" : ":other", app: "kestranepro" },
      document: { paragraphs: dict([["p", paragraph]]), "paragraph-order": ["p"] },
      edit: { selection: { "focus-id": "p" }, sidebar: { "tab-list": [":nav"] } },
      // Safe: the contexts of these entries look at nothing else.
    } as unknown as State,
  });
  dispatch(event(":keyboard/compile-shortcut-table"));
  const state = client[":app-state"].value;
  const descriptor = keyDescriptor(pressed, system === "Mac");
  const entry = matchShortcut(state, descriptor, { "in-text?": true });
  return [keyChord(descriptor), entry && eventsOf(state, entry)[0]?.[0]];
}

const shortcuts: readonly (readonly [pressed: string, inFields: string, asksFor: EventId])[] = [
  ["Mod+z", "Mod-Z", ":undo"],
  ["Mod+Shift+z", "Mod-S-Z", ":redo"],
  ["Mod+b", "Mod-B", ":focus/format"],
  ["Mod+Shift+x", "Mod-S-X", ":focus/format"],
  ["Mod+w", "Mod-W", ":transition"],
  ["Mod+Alt+b", "Mod-A-B", ":outline/show-board"],
  ["Mod+Alt+2", "Mod-A-Num", ":sidebar/open"],
  ...[..."1234567890"].map((digit) => [`Mod+${digit}`, "Mod-Num", ":paragraphs/set-kind-num"] as const),
  ["Mod+/", "Mod-/", ":support/toggle"],
  ["Mod+,", "Mod-,", ":ui/toggle-on"],
  ["Mod+=", "Mod-=", ":settings/zoom-page"],
  ["Mod++", "Mod-=", ":settings/zoom-page"],
  ["Mod+-", "Mod--", ":settings/zoom-page"],
];

/** The signs that stand on a key for a digit: there the digit counts. */
const onDigits: Readonly<Record<string, string>> = { French: "Mod+-", Czech: "Mod++" };

const everywhere = Object.keys(keyboards).flatMap((keyboard) => [
  // Safe: the keys of this very object.
  [keyboard as Keyboard, "Windows"] as const,
  [keyboard as Keyboard, "Mac"] as const,
]);

test.each(everywhere)("shortcuts on a %s keyboard of %s", (keyboard, system) => {
  const all = shortcuts.filter(([pressed]) => pressed !== onDigits[keyboard]);
  expect(all.map(([chord]) => [chord, ...askedFor(system, pressOn(keyboard, system, chord))])).toEqual(all);
});

test("Alt and Shift without the command key", () => {
  const asked = ["Alt+Shift+a", "Alt+?"].map((chord) =>
    askedFor("Windows", pressOn("German", "Windows", chord)),
  );
  expect(asked.map(([, id]) => id)).toEqual([":alts/switch-next", ":commands.step/search-in-knowledge-base"]);
  // On a Mac they write, unless no text has the keyboard.
  const beside = { ...pressedKey("Mac", "Alt+Shift", "Å", "KeyA"), target: { matches: () => true } };
  // Safe: nothing else of the event is read.
  expect(askedFor("Mac", beside as unknown as KeyboardEvent)[1]).toBe(":alts/switch-next");
});

test.each<[System, string, string]>([
  ["Windows", "AltGr", "@KeyQ €KeyE {Digit7 [Digit8 ~BracketRight @Digit0 #Digit3 #KeyX {KeyB"],
  ["Windows", "AltGr+Shift", "ĄKeyA ¿Slash"],
  ["Mac", "Alt", "@KeyL €KeyE {Digit8 [Digit5 ~KeyN @Digit2 #Digit3 ąKeyA"],
  ["Mac", "Alt+Shift", "ĄKeyA ¿Slash €Digit2 [Digit5 ÅKeyA"],
])("signs written on %s with %s", (system, held, keys) => {
  for (const [sign = "", ...code] of keys.split(" ")) {
    const chord = /\p{L}/u.test(sign) ? expect.stringMatching(/^(S-)?.$/) : sign;
    expect(askedFor(system, pressedKey(system, held, sign, code.join("")))).toEqual([chord, undefined]);
  }
});
