// Writers type without looking. Who goes on in an empty line after a second Enter has begun a word, and not chosen a kind.

import { command } from "@client/core/loop/commands";
import { event } from "@client/core/loop/events";
import { type App, answerNow } from "@client/core/views/view";
import { isCovered } from "@client/core/window/covered";
import { followedKeys } from "@client/core/window/held-keys";
import { hearKeys } from "@client/core/window/key-order";
import { writesSign } from "@client/core/window/pressed-key";
import { isModifier, pressedAt } from "@client/core/window/waiting-keys";
import { editorOf } from "@client/richtext/mounted-editors";
import type { Keyword } from "@model/data";
import { isKnownBeginning } from "@model/document/keys/completions";
import type { ParagraphId } from "@model/document/rich-text";

/** Nobody writes faster for long; a device that types does. */
const LEAST_PACE = 100;
/** The median of the milliseconds between two keys, which pauses don't change. */
let pace = 200;
let last = 0;

hearKeys("first-letter", (pressed) => {
  if (!pressed.isTrusted || pressed.repeat || isModifier(pressed)) return;
  pace = Math.max(LEAST_PACE, pace * (pressed.timeStamp - last > pace ? 1.03 : 0.97));
  last = pressed.timeStamp;
});

/** A small letter, or any other sign that needs no Shift. */
const isPlain = ({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean =>
  [...key].length === 1 && !(ctrlKey || metaKey || shiftKey) && key === key.toLowerCase();

/** What the key may write. An accent comes before its letter, so that can be any letter of the names that has one. */
const lettersOf = ({ key }: KeyboardEvent, names: Iterable<string>): readonly string[] =>
  key === "Dead" ? [...[...names].join("")].filter((letter) => letter.normalize("NFD").length > 1) : [key];

type Choice = { readonly id: ParagraphId; readonly before: Keyword; readonly chosen: Keyword };

/** Takes the choice back, and gives the letter to the word that it has begun. */
function writeAnew({ dispatch }: App, { id, before, chosen }: Choice, word: string): void {
  const undoneWithChoice = () => chosen !== before && dispatch(event(":undo/join-next"));
  undoneWithChoice();
  dispatch(event(":paragraphs/set-kind", { "paragraph-id": id, kind: before }));
  undoneWithChoice();
  const editor = editorOf(document.activeElement);
  if (word.length > 1)
    editor?.run(
      command(":quill/replace-text", { replacement: "", selection: { offset: 0, length: ":end" } }),
    );
  for (const letter of word) editor?.type(letter);
}

/**
 * Watches the word that follows a letter which has chosen a kind. Nobody goes on at their full pace after a choice, unless
 * with what is known of that kind, as "fade out" behind the "t" of a transition.
 */
export function followFirstLetter(app: App, first: KeyboardEvent, choice: Choice): void {
  let written = "";
  const take = (pressed: KeyboardEvent) => {
    if (pressed.repeat || isModifier(pressed)) return;
    const { key } = pressed;
    const isAccent = key === "Dead" && writesSign(pressed);
    const goesOn =
      (isAccent || isPlain(pressed)) &&
      !isCovered(window) &&
      (written === "" || /\p{L}/u.test(key)) &&
      pressedAt(pressed) - pressedAt(first) < 2 * pace * (written.length + 1);
    const names = answerNow(app, ":analysis/parts")?.["character/name"] ?? [];
    const isKnown =
      goesOn &&
      lettersOf(pressed, names).some((letter) => isKnownBeginning(choice.chosen, written + letter, names));
    if (isKnown && !isAccent) {
      written += key;
      followedKeys.add(pressed);
      return;
    }
    window.removeEventListener("keydown", take, true);
    if (goesOn && !isKnown) writeAnew(app, choice, first.key + written);
  };
  window.addEventListener("keydown", take, true);
}
