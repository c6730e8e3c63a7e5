// The characters' names are known words, wherever they stand.
import { event, handle } from "@client/core/loop/events";
import { followState } from "@client/core/loop/state-followers";
import type { State } from "@client/core/state/state";
import { changedKeys, entries, has, remembered } from "@model/data";
import { nameKey } from "@model/document/letter-case";
import { characterList } from "@model/document/screenplay/characters";
import { learnedForms, nameBehindApostrophe, type WordRange, wordRanges } from "@model/spelling/words";
import { misspellingsOp, spellcheckOf, textOf } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Somebody speaks for the first time, often just after the text has introduced them. */
    ":spellcheck/character-named": null;
  }
}

const wordsOf = (name: string): readonly string[] => wordRanges(name).map((range) => name.slice(...range));

/** Asked for each marked paragraph in turn, of which there may be thousands. */
const namedWords = remembered(
  (state: State): ReadonlySet<string> =>
    new Set(characterList(state).flatMap(({ name }) => wordsOf(nameKey(name)))),
);

/** Leaves out the capitalised words that belong to a character's name, with "'s" too. */
export function withoutNames(state: State, text: string, ranges: readonly WordRange[]): readonly WordRange[] {
  if (ranges.length === 0) return ranges;
  const known = namedWords(state);
  const isName = (word: string) =>
    /^\p{Lu}/u.test(word) && (known.has(nameKey(word)) || known.has(nameKey(learnedForms(word)[0])));
  return ranges.filter((range) => {
    const word = text.slice(...range);
    return !isName(word) && !isName(nameBehindApostrophe(word) ?? "");
  });
}

handle(":spellcheck/character-named", ({ state }) => ({
  "apply-ops": Array.from(entries(spellcheckOf(state).misspellings)).flatMap(([id, ranges]) => {
    const left = withoutNames(state, textOf(state, id), ranges);
    return left.length < ranges.length ? [misspellingsOp(id, left)] : [];
  }),
}));

followState((before, now) => {
  const [old, characters] = [before.edit?.analysis?.characters, now.edit?.analysis?.characters];
  const isNew = (name: string) => !has(old, name);
  return old !== characters && spellcheckOf(now).locale && changedKeys(old, characters).some(isNew)
    ? [event(":spellcheck/character-named")]
    : [];
});
