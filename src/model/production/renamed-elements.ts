// A character or a set that goes by another name in the script is still the same one.
import { setOf } from "@model/data";
import { speltParagraphs } from "@model/document/letter-case";
import { type HoldsDocument, orderIds, orderParagraphs, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { respellingOf } from "@model/operations/text/text-change";
import { namedIn, scenesOf } from "./breakdown";
import { changeFields } from "./set-fields";
import { inTurn, mergeTaggingsOps, type Operations } from "./tagging-ops";
import {
  documentTaggings,
  scriptNames,
  taggingById,
  taggingsOfTag,
  taggingTitle,
  titleKey,
} from "./taggings";
import type { ProductionTag, Tagging, TagId } from "./types";

type Named = {
  readonly tagId: TagId;
  readonly title: string;
  readonly key: string;
  readonly "paragraph-id": ParagraphId;
};

/** What each heading and cue names. */
const namesIn = (state: HoldsDocument, tags: readonly ProductionTag[]): ReadonlyMap<string, Named> =>
  new Map(
    scenesOf(speltParagraphs(state, orderParagraphs(state)))
      .flatMap((scene) => namedIn(state, tags, scene))
      .flatMap(([tag, title, mentions]) => {
        if (!tag || !title) return [];
        const named = { tagId: tag.id, title, key: titleKey(tag.id, title) };
        return mentions.flatMap((mention) => {
          const id = mention?.["paragraph-id"];
          return id ? [[`${tag.id} ${id} ${mention.field}`, { ...named, "paragraph-id": id }] as const] : [];
        });
      }),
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
 * Gives elements their new names where the script leaves no doubt: no heading or cue has an element's name any more, and
 * a name that is new since then stands in most of those that had it. Whoever was cut earlier and comes back is known.
 * `shared` has the keys of names that other scripts have for the same.
 */
export function renamedElementsOps(
  before: HoldsDocument,
  state: HoldsDocument,
  tags: readonly ProductionTag[],
  shared: ReadonlySet<string>,
): Operations {
  const [old, now] = [namesIn(before, tags), namesIn(state, tags)];
  const keysOf = (names: ReadonlyMap<string, Named>) => new Set(Array.from(names.values(), ({ key }) => key));
  const keys = keysOf(now);
  const settled = documentTaggings(state).filter(({ id }) => taggingById(before, id));
  const known = new Set([...keysOf(old), ...settled.flatMap(scriptNames)]);
  const order = new Set(orderIds(state));
  const isOmitted = ({ "paragraph-id": id }: Pick<Named, "paragraph-id">) =>
    !order.has(id) && paragraphById(state, id) !== undefined;
  const renamed = documentTaggings(state).flatMap((tagging) => {
    const names = scriptNames(tagging);
    if (names.some((name) => keys.has(name) || shared.has(name))) return [];
    const places = [...old].filter(([, { key, ...cue }]) => names.includes(key) && !isOmitted(cue));
    // What somebody else says now is as good as cut.
    const found = places.flatMap(([place]) => now.get(place) ?? []).filter(({ key }) => !known.has(key));
    const [name] = found;
    const isPlain = name && found.every(({ key }) => key === name.key) && 2 * found.length > places.length;
    return isPlain ? [{ id: tagging.id, ...name }] : [];
  });
  return inTurn(
    state,
    renamed
      .filter(({ key }) => renamed.filter((each) => each.key === key).length === 1)
      .map(
        ({ id, tagId, title }) =>
          (current) =>
            renameOps(current, id, tagId, title),
      ),
  );
}
