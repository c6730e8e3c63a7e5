/*
 * Sorts scripts by their tags into a tree kept flat, with one entry for each tag path. An entry
 * has the scripts tagged with that path or with one below it, and the next parts that lead further
 * down.
 */
import { splitTagPath, tagPathPrefixes } from "@client/core/records/desk-records";
import type { Script, ScriptId } from "@client/core/records/script-records";
import { type Dict, dict, lookup, put, setOf, type ValueSet } from "@model/data";

type Tagged = { readonly "sub-tags": ValueSet<string>; readonly "script-ids": ValueSet<ScriptId> };

export type TagIndex = {
  /** Every tag with all that it lies in: "a" and "a/b". */
  readonly all: ValueSet<string>;
  /** By the parts of a tag; the empty path has every script. */
  readonly paths: Dict<readonly string[], Tagged>;
};

export function tagIndex(scripts: readonly Script[]): TagIndex {
  let paths: TagIndex["paths"] = dict();
  function add(path: readonly string[], id: ScriptId, subTag?: string): void {
    const known = lookup(paths, path) ?? { "sub-tags": setOf<string>(), "script-ids": setOf<ScriptId>() };
    paths = put(paths, path, {
      "sub-tags": subTag === undefined ? known["sub-tags"] : known["sub-tags"].add(subTag),
      "script-ids": known["script-ids"].add(id),
    });
  }
  for (const { id, info } of scripts) {
    if (!id) continue;
    add([], id);
    // Parts "a" and "b" put the script under the empty path with sub-tag "a", under "a" with
    // sub-tag "b", and under "a", "b" with none, since `parts[depth]` is undefined at the full
    // length.
    for (const parts of (info?.tags ?? []).map(splitTagPath))
      for (let depth = 0; depth <= parts.length; depth++) add(parts.slice(0, depth), id, parts[depth]);
  }
  return { all: setOf(scripts.flatMap(({ info }) => (info?.tags ?? []).flatMap(tagPathPrefixes))), paths };
}
