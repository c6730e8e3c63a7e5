// A character who goes by another name in the cues is still the same role.
import { setOf } from "@model/data";
import { type HoldsDocument, orderParagraphs } from "@model/document/paragraph";
import { titleCase } from "@model/document/text-patterns";
import { respellingOf } from "@model/operations/text/text-change";
import { scenesOf, speakersOf } from "./breakdown";
import { changeFields } from "./set-fields";
import { inTurn, mergeTaggingsOps, type Operations } from "./tagging-ops";
import { scriptNames, taggingById, taggingsOfTag, taggingTitle, titleKey } from "./taggings";
import { tagOfKind } from "./tags";
import type { ProductionTag, Tagging, TagId } from "./types";

/** The name in each cue. */
const cuesOf = (state: HoldsDocument): ReadonlyMap<string, string> =>
  new Map(
    scenesOf(orderParagraphs(state))
      .flatMap(({ paragraphs }) => paragraphs.flatMap(speakersOf))
      .map(({ name, mention }) => [`${mention["paragraph-id"]} ${mention.field}`, titleCase(name)]),
  );

function renameOps(state: HoldsDocument, id: Tagging["id"], tagId: TagId, title: string): Operations {
  const key = titleKey(tagId, title);
  // What was made for the new name in the meantime.
  const others = taggingsOfTag(state, tagId).filter(
    (each) => each.id !== id && scriptNames(each).includes(key),
  );
  return inTurn(state, [
    (current) =>
      mergeTaggingsOps(
        current,
        others.map((each) => each.id),
        id,
      ),
    (current) => changeFields(taggingById(current, id)!, { "script-names": setOf([key]) }),
    (current) => {
      const change = respellingOf({ t: taggingTitle(taggingById(current, id)!) }, { t: title });
      return [[":change-content", { "paragraph-id": id, change }]];
    },
  ]);
}

/**
 * Gives the elements of the cast their new names where the cues leave no doubt: no cue has an element's name any more,
 * and a name that is new since then stands in most of the cues that had it.
 */
export function renamedCastOps(
  before: HoldsDocument,
  state: HoldsDocument,
  tags: readonly ProductionTag[],
): Operations {
  const tagId = tagOfKind(tags, ":tag/cast")?.id;
  if (!tagId) return [];
  const [old, now] = [cuesOf(before), cuesOf(state)];
  const keysOf = (cues: ReadonlyMap<string, string>) =>
    new Set(Array.from(cues.values(), (name) => titleKey(tagId, name)));
  const [oldKeys, keys] = [keysOf(old), keysOf(now)];
  const renamed = taggingsOfTag(state, tagId).flatMap((tagging) => {
    const names = scriptNames(tagging);
    if (names.some((name) => keys.has(name))) return [];
    const cues = [...old].filter(([, name]) => names.includes(titleKey(tagId, name)));
    const titles = cues.flatMap(([cue]) => now.get(cue) ?? []);
    const found = new Set(titles.map((title) => titleKey(tagId, title)));
    const isPlain = found.size === 1 && !oldKeys.has([...found][0]!) && 2 * titles.length > cues.length;
    return isPlain ? [{ id: tagging.id, title: titles[0]!, key: [...found][0] }] : [];
  });
  return inTurn(
    state,
    renamed
      .filter(({ key }) => renamed.filter((each) => each.key === key).length === 1)
      .map(
        ({ id, title }) =>
          (current) =>
            renameOps(current, id, tagId, title),
      ),
  );
}
