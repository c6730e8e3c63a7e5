import { type Dict, entries, getIn, isMap, type Path, print, setIn } from "@model/data";
import { typedText } from "@model/operations/typed-text";
import type { SignedIn } from "@service/requests/registry";
import { Refusal } from "@service/requests/request-checks";
import type { Store } from "@service/storage/store";
import type { Script } from "./records";

/** What was written last in the texts of scripts since the start, and by whom. */
const written = new WeakMap<Store, Map<string, { readonly accountId: string; readonly text: unknown }>>();

/**
 * The changed script, with what others have written in its texts since the writer began with them. `typedFrom` has what
 * stood there then, by paths.
 */
export function withOthersWords(
  { store, account }: SignedIn,
  before: Script,
  changed: Script,
  typedFrom: unknown,
): Script {
  if (typedFrom === undefined) return changed;
  if (!isMap(typedFrom)) throw new Refusal(400);
  const known = written.get(store) ?? new Map();
  written.set(store, known);
  let script = changed;
  for (const [path, from] of entries(typedFrom as Dict<Path, unknown>)) {
    if (!Array.isArray(path)) throw new Refusal(400);
    const [stored, text] = [before, changed].map((each) => getIn(each, path));
    if (stored === text || typeof text !== "string" || typeof from !== "string") continue;
    const key = print([script.id, path]);
    const last = known.get(key);
    // An answer may have been lost, and the writer's own words come again.
    const isOwn = last?.accountId === account.id && last.text === stored;
    const joined = isOwn ? text : typedText(from, stored, text);
    if (joined === text) known.set(key, { accountId: account.id, text });
    else script = setIn(script, path, joined);
  }
  return script;
}
