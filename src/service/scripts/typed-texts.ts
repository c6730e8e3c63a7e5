import { type Dict, entries, equal, getIn, isMap, type Path, print, setIn } from "@model/data";
import { letterDiff } from "@model/diff/char-diff";
import { besideOthers } from "@model/operations/making/typed-text";
import { Refusal } from "@service/requests/request-checks";
import { hashToken } from "@service/storage/secrets";
import type { Script } from "./records";

/** Hashes of what was written last in the texts of scripts, with its writer and place, and of the places alone. */
const written = new Set<string>();
const MOST_WRITTEN = 10_000;

const distance = (a: string, b: string): number =>
  letterDiff(a, b).reduce((sum, [op, { length }]) => sum + (op === 0 ? 0 : length), 0);

/**
 * The changed script, with what others have written in its texts since the writer began with them. `typedFrom` has what
 * stood there then, by paths. The whole can be longer than either text.
 */
export function withOthersWords(
  accountId: string,
  before: Script,
  changed: Script,
  typedFrom: unknown,
): Script {
  if (typedFrom === undefined) return changed;
  if (!isMap(typedFrom)) throw new Refusal(400);
  let script = changed;
  for (const [path, from] of entries(typedFrom as Dict<Path, unknown>)) {
    if (!Array.isArray(path)) throw new Refusal(400);
    const [stored, text] = [before, changed].map((each) => getIn(each, path));
    if (typeof text !== "string" || typeof from !== "string") {
      const joined = besideOthers(from, stored, text);
      if (!equal(joined, text)) script = setIn(script, path, joined);
      continue;
    }
    if (stored === text) continue;
    const own = (words: unknown) => hashToken(print([accountId, script.id, path, words]));
    const place = hashToken(print([script.id, path]));
    // After a restart nobody remembers whose words are stored. Two may begin a field with the same letter.
    const goesOn =
      !written.has(place) && typeof stored === "string" && stored.startsWith(from) && text.startsWith(stored);
    // An answer may have been lost, and the writer's own words come again. From another window of theirs come other words.
    const comeAgain =
      goesOn || (written.has(own(stored)) && distance(String(stored), text) <= distance(from, text));
    const joined = comeAgain ? text : besideOthers(from, stored, text);
    written.add(place);
    if (joined === text) written.add(own(text));
    else script = setIn(script, path, joined);
    while (written.size > MOST_WRITTEN) written.delete(written.keys().next().value!);
  }
  return script;
}
