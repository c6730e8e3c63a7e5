import { type Dict, entries, getIn, isMap, type Path, print, setIn } from "@model/data";
import { typedText } from "@model/operations/making/typed-text";
import { Refusal } from "@service/requests/request-checks";
import { hashToken } from "@service/storage/secrets";
import type { Script } from "./records";

/** Hashes of what was written last in the texts of scripts, each with its writer and place. */
const written = new Set<string>();
const MOST_WRITTEN = 10_000;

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
    if (stored === text || typeof text !== "string" || typeof from !== "string") continue;
    const own = (words: unknown) => hashToken(print([accountId, script.id, path, words]));
    // An answer may have been lost, and the writer's own words come again.
    const joined = written.has(own(stored)) ? text : typedText(from, stored, text);
    if (joined === text) written.add(own(text));
    else script = setIn(script, path, joined);
    if (written.size > MOST_WRITTEN) written.delete(written.keys().next().value!);
  }
  return script;
}
