// The characters' names are known words, wherever they stand.
import { event, handle } from "@client/core/loop/events";
import { followState } from "@client/core/loop/state-followers";
import type { State } from "@client/core/state/state";
import { changedKeys, entries, has, remembered } from "@model/data";
import { nameKey } from "@model/document/letter-case";
import type { Document } from "@model/document/paragraph";
import { characterList } from "@model/document/screenplay/characters";
import { learnedForms, nameBehindApostrophe, type WordRange, wordRanges } from "@model/spelling/words";
import { misspellingsOp, spellcheckOf, textOf } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Somebody speaks for the first time, often just after the text has introduced them, or is in the season by now. */
    ":spellcheck/character-named": null;
  }
}

const wordsOf = (name: string): readonly string[] => wordRanges(name).map((range) => name.slice(...range));

const namesIn = remembered((document: Document): string =>
  characterList({ document })
    .map(({ name }) => name)
    .join(" "),
);

/** Of the season's characters, whom an episode may mention before it knows them. */
function seasonNames({ edit }: State): string {
  const season = edit?.bible?.document;
  return season ? namesIn(season) : "";
}

/** Asked for each marked paragraph in turn, of which there may be thousands. */
const namedWords = remembered(
  (state: State): ReadonlySet<string> =>
    new Set(
      [seasonNames(state), ...characterList(state).map(({ name }) => name)].flatMap((name) =>
        wordsOf(nameKey(name)),
      ),
    ),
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
  const speaksFirst = old !== characters && changedKeys(old, characters).some(isNew);
  // The season often comes after the first check.
  return spellcheckOf(now).locale && (speaksFirst || seasonNames(before) !== seasonNames(now))
    ? [event(":spellcheck/character-named")]
    : [];
});
