// Which elements occur in which scene. Nothing of it is stored, and it needs no pages: it reads the document alone.
import { compareNames, keys, keywordOf, lookup, remembered, setOf } from "@model/data";
import { nameKey, speltParagraphs } from "@model/document/letter-case";
import {
  type HoldsDocument,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { characterParts } from "@model/document/paragraph-parts";
import { type Scene, scenesIn } from "@model/document/passages";
import type { ParagraphId } from "@model/document/rich-text";
import { isOmitted, parseSceneHeading, sceneSetName } from "@model/document/screenplay/scene-heading";
import { scriptLanguage } from "@model/document/script-language";
import { titleCase } from "@model/document/text-patterns";
import { groupBy } from "./group-by";
import {
  documentTaggings,
  normalizeTitle,
  rereadNames,
  storedNames,
  type TaggedRange,
  taggedRanges,
  taggingTitle,
  titleKey,
} from "./taggings";
import { tagOfKind } from "./tags";
import type { ProductionTag, Tagging, TagId } from "./types";

/** What a scene holds of one category. */
export type SceneTag = {
  readonly id: TagId;
  readonly taggings: readonly ParagraphId[];
  readonly "auto-taggings": readonly Tagging[];
};

type SceneBreakdown = {
  /** Its place among the scenes that aren't omitted, from 0. */
  readonly index: number;
  /** With the heading. */
  readonly "paragraph-ids": readonly ParagraphId[];
  readonly tags: ReadonlyMap<TagId, SceneTag>;
  /** Its set and its speakers, as far as the document has no tagging of that title. */
  readonly "auto-taggings": readonly Tagging[];
};

export type Occurrences = {
  readonly "scene-ids": ReadonlySet<ParagraphId>;
  /** In the order of the script. */
  readonly ranges: readonly TaggedRange[];
  /** By a heading or a cue. */
  readonly "named?": boolean;
};

export type Breakdown = {
  /** By the id of the heading, in the order of the script, without omitted scenes. */
  readonly "nav-items": ReadonlyMap<ParagraphId, SceneBreakdown>;
  readonly "scene-of": ReadonlyMap<ParagraphId, ParagraphId>;
  /** Every tagging of the document, also one that occurs nowhere. */
  readonly taggings: ReadonlyMap<ParagraphId, Occurrences>;
  /** Where headings and cues name a tagging. They carry no mark of it. */
  readonly names: ReadonlyMap<ParagraphId, readonly TaggedRange[]>;
  /** By their first scene; those without one come last, and those whose words others have are left out. */
  readonly "taggings-by-tag": ReadonlyMap<TagId, readonly Tagging[]>;
  /** Proposals, each with all the scenes that it is made for. They are not in the document. */
  readonly "auto-taggings": ReadonlyMap<ParagraphId, Tagging>;
};

/** Words that name an element, whichever that is. */
type Mention = Omit<TaggedRange, "tagging-id">;
type Speaker = { readonly name: string; readonly mention: Mention };
type Facts = { readonly ranges: readonly TaggedRange[]; readonly speakers: readonly Speaker[] };

function mentionOf(
  paragraph: Paragraph,
  field: "content" | "character" | "right-character",
  first: string,
  last = first,
): Mention | undefined {
  const text = paragraph[field]?.t ?? "";
  const [lower, from, to] = [nameKey(text), nameKey(first), nameKey(last)];
  const [offset, lastStart] = [lower.indexOf(from), lower.lastIndexOf(to)];
  if (!first || offset < 0 || lastStart < offset) return undefined;
  const named = text.slice(offset, lastStart + to.length);
  return {
    "paragraph-id": paragraph.id,
    field: keywordOf(field),
    offset,
    length: named.length,
    text: named,
  };
}

const cueFields = { ":character": ["content"], ":dual": ["character", "right-character"] } as const;

const speakersOf = (paragraph: Paragraph): readonly Speaker[] =>
  (paragraph.kind === ":character" || paragraph.kind === ":dual" ? cueFields[paragraph.kind] : []).flatMap(
    (field) => {
      const name = characterParts(paragraph[field]?.t ?? "")["character/name"];
      const mention = mentionOf(paragraph, field, name);
      return mention ? [{ name, mention }] : [];
    },
  );

const factsOf = remembered(
  (paragraph: Paragraph): Facts => ({
    ranges: taggedRanges(paragraph),
    speakers: speakersOf(paragraph),
  }),
);

/** The scenes that aren't omitted. */
export const scenesOf = (paragraphs: readonly Paragraph[]): readonly Scene[] =>
  scenesIn(paragraphs).filter(({ heading }) => !isOmitted(heading));

/** FNV-1a, as eight digits. */
function hexHash(text: string): string {
  let hash = 0x811c9dc5;
  for (let k = 0; k < text.length; k++) hash = Math.imul(hash ^ text.charCodeAt(k), 0x01000193);
  return (hash >>> 0).toString(16).padStart(8, "0");
}

/** The same in every run and every window, so two writers who accept one proposal add one tagging. */
function proposalId(state: HoldsDocument, key: string, sceneId: ParagraphId): ParagraphId {
  for (let attempt = 0; ; attempt++) {
    const word = (k: number) => hexHash(`${k} ${attempt} ${key} ${sceneId}`);
    const id = [0, 1, 2, 3]
      .map(word)
      .join("")
      .replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
    if (!paragraphById(state, id)) return id;
  }
}

function entryOf<Key, Value>(map: Map<Key, Value>, key: Key, make: () => NoInfer<Value>): Value {
  if (!map.has(key)) map.set(key, make());
  return map.get(key)!;
}

const overlap = (a: Mention, b: Mention): boolean =>
  a.field === b.field && a.offset < b.offset + b.length && b.offset < a.offset + a.length;

type Named = readonly [
  tag: ProductionTag | undefined,
  title: string | undefined,
  mentions: readonly (Mention | undefined)[],
];

/** The set and the speakers of a scene, each under its category. */
export function namedIn(
  state: HoldsDocument,
  tags: readonly ProductionTag[],
  { heading, paragraphs }: Scene,
): readonly Named[] {
  const times = lookup(state.document?.format?.elements, ":scene")?.["times-of-day"] ?? undefined;
  const parts = parseSceneHeading(heading.content?.t ?? "", times);
  const [location, within] = [parts["scene/location"].trim(), parts["scene/sub-location"].trim()];
  const set = mentionOf(heading, "content", location || within, within || location);
  const speakers = groupBy(
    paragraphs.flatMap((paragraph) => factsOf(paragraph).speakers),
    ({ name }) => name,
  );
  const cast = tagOfKind(tags, ":tag/cast");
  const language = scriptLanguage(state);
  return [
    [tagOfKind(tags, ":tag/set"), sceneSetName(parts, language), [set]],
    ...Array.from(
      speakers,
      ([name, all]): Named => [cast, titleCase(name, language), all.map(({ mention }) => mention)],
    ),
  ];
}

/**
 * Of two who tag the same words at once one gets the mark, and the other leaves an element without anything, not even a
 * title of its own. So does who tags "shotgun" and then "shotgun shells" over it.
 */
function isOvertaken(state: HoldsDocument, tagging: Tagging): boolean {
  const { marks, description, images } = tagging;
  if (!marks?.length || description?.t || !keys(images).next().done) return false;
  const title = normalizeTitle(taggingTitle(tagging));
  return marks.every(({ "paragraph-id": id, "original-text": words = "" }) => {
    const paragraph = paragraphById(state, id);
    const ranges = paragraph ? factsOf(paragraph).ranges : [];
    const isTaken = ranges.some((range) => range.text.includes(words) && range["tagging-id"] !== tagging.id);
    return isTaken && normalizeTitle(words) === title;
  });
}

/** Finds the element of a category that has a name. Of two the oldest counts, which has the description. */
export function elementFinder(
  taggings: readonly Tagging[],
): (tagId: TagId | undefined, name: string) => Tagging | undefined {
  const [asStored, byName] = [new Map<string, Tagging>(), new Map<string, Tagging>()];
  const add = (found: Map<string, Tagging>, name: string, tagging: Tagging) => {
    if (!found.has(name)) found.set(name, tagging);
  };
  // New ones are put in front.
  const oldestFirst = taggings.toReversed();
  for (const tagging of oldestFirst) add(byName, titleKey(tagging["tag-id"], taggingTitle(tagging)), tagging);
  for (const tagging of oldestFirst) {
    for (const name of storedNames(tagging)) add(byName, name, tagging);
    // Older documents have two elements for two spellings.
    for (const name of tagging["script-names"] ?? []) add(asStored, name, tagging);
  }
  for (const tagging of oldestFirst) for (const name of rereadNames(tagging)) add(byName, name, tagging);
  return (tagId, name) =>
    asStored.get(`${tagId} ${name.trim().toLowerCase()}`) ?? byName.get(titleKey(tagId, name));
}

type OpenSceneTag = { id: TagId; taggings: ParagraphId[]; "auto-taggings": Tagging[] };
type OpenScene = Pick<SceneBreakdown, "index" | "paragraph-ids"> & {
  tags: Map<TagId, OpenSceneTag>;
  "auto-taggings": Tagging[];
};

const sceneTag = (scene: OpenScene, id: TagId) =>
  entryOf(scene.tags, id, () => ({ id, taggings: [], "auto-taggings": [] }));

/** A mark of an unknown tagging, and a scene id that is no scene, count for nothing. */
export function taggingsByScene(tags: readonly ProductionTag[], state: HoldsDocument): Breakdown {
  const paragraphs = orderParagraphs(state);
  const scenes = scenesOf(speltParagraphs(state, paragraphs));
  const all = new Map(documentTaggings(state).map((tagging) => [tagging.id, tagging]));
  const found = new Map(
    Array.from(all.keys(), (id) => [
      id,
      { "scene-ids": new Set<ParagraphId>(), ranges: [] as TaggedRange[], "named?": false },
    ]),
  );
  const items = new Map<ParagraphId, OpenScene>();
  const sceneOf = new Map<ParagraphId, ParagraphId>();
  for (const [index, { heading, paragraphs: own }] of scenes.entries()) {
    items.set(heading.id, {
      index,
      "paragraph-ids": own.map(({ id }) => id),
      tags: new Map(),
      "auto-taggings": [],
    });
    for (const { id } of own) sceneOf.set(id, heading.id);
  }

  const occurs = (tagging: Tagging, sceneId: ParagraphId | undefined) => {
    const [scene, sceneIds] = [sceneId && items.get(sceneId), found.get(tagging.id)!["scene-ids"]];
    if (!sceneId || !scene || sceneIds.has(sceneId)) return;
    sceneIds.add(sceneId);
    if (tagging["tag-id"]) sceneTag(scene, tagging["tag-id"]).taggings.push(tagging.id);
  };

  for (const tagging of all.values())
    for (const sceneId of tagging["scene-ids"] ?? []) occurs(tagging, sceneId);
  const elementNamed = elementFinder([...all.values()]);

  const names = new Map<ParagraphId, TaggedRange[]>();
  const proposed = new Map<string, { tagId: TagId; title: string; sceneIds: ParagraphId[] }>();
  for (const scene of scenes) {
    for (const [tag, title, mentions] of namedIn(state, tags, scene)) {
      if (!tag || !title) continue;
      const tagging = elementNamed(tag.id, title);
      if (tagging) {
        occurs(tagging, scene.heading.id);
        found.get(tagging.id)!["named?"] = true;
        for (const mention of mentions)
          if (mention)
            entryOf(names, mention["paragraph-id"], () => []).push({ ...mention, "tagging-id": tagging.id });
      } else
        entryOf(proposed, titleKey(tag.id, title), () => ({
          tagId: tag.id,
          title,
          sceneIds: [],
        })).sceneIds.push(scene.heading.id);
    }
  }

  for (const paragraph of paragraphs) {
    const { ranges } = factsOf(paragraph);
    const named = ranges.length > 0 && names.get(paragraph.id);
    // What a writer has marked counts more.
    if (named)
      names.set(
        paragraph.id,
        named.filter((name) => !ranges.some((range) => overlap(name, range))),
      );
    for (const range of ranges) {
      const tagging = all.get(range["tagging-id"]);
      if (!tagging) continue;
      found.get(tagging.id)!.ranges.push(range);
      occurs(tagging, sceneOf.get(paragraph.id));
    }
  }

  const proposals = new Map<ParagraphId, Tagging>();
  for (const [key, { tagId, title, sceneIds }] of proposed) {
    const id = proposalId(state, key, sceneIds[0]!);
    const proposal: Tagging = {
      id,
      kind: ":production/tagging",
      content: { t: title },
      "tag-id": tagId,
      "scene-ids": setOf(sceneIds),
      "script-names": setOf([key]),
      "auto-added?": true,
    };
    proposals.set(id, proposal);
    for (const sceneId of new Set(sceneIds)) {
      items.get(sceneId)!["auto-taggings"].push(proposal);
      sceneTag(items.get(sceneId)!, tagId)["auto-taggings"].push(proposal);
    }
  }

  const partial = {
    "nav-items": items,
    "scene-of": sceneOf,
    taggings: found,
    names,
    "auto-taggings": proposals,
  };
  const firstScenes = new Map(Array.from(all.keys(), (id) => [id, firstSceneIndex(partial, id)]));
  const byTag = new Map<TagId, Tagging[]>();
  const listed = [...all.values()].filter(
    (tagging) => found.get(tagging.id)!["scene-ids"].size > 0 || !isOvertaken(state, tagging),
  );
  for (const tagging of listed.sort((a, b) => firstScenes.get(a.id)! - firstScenes.get(b.id)!))
    if (tagging["tag-id"]) entryOf(byTag, tagging["tag-id"], () => []).push(tagging);
  return { ...partial, "taggings-by-tag": byTag };
}

type Placed = Pick<Breakdown, "nav-items" | "taggings">;

const sceneIndex = (breakdown: Placed, sceneId: ParagraphId | undefined): number =>
  (sceneId ? breakdown["nav-items"].get(sceneId)?.index : undefined) ?? Number.MAX_SAFE_INTEGER;

/** The scenes in which a tagging occurs, in the order of the script. */
export const taggingSceneIds = (breakdown: Placed, id: ParagraphId): readonly ParagraphId[] =>
  [...(breakdown.taggings.get(id)?.["scene-ids"] ?? [])].sort(
    (a, b) => sceneIndex(breakdown, a) - sceneIndex(breakdown, b),
  );

const firstSceneIndex = (breakdown: Placed, id: ParagraphId): number =>
  sceneIndex(breakdown, taggingSceneIds(breakdown, id)[0]);

export const markedParagraphIds = (breakdown: Breakdown, id: ParagraphId): readonly ParagraphId[] => [
  ...new Set(breakdown.taggings.get(id)?.ranges.map((range) => range["paragraph-id"])),
];

type SceneGroup = {
  readonly "scene-id": ParagraphId;
  readonly "paragraph-ids": readonly ParagraphId[];
};

export function taggingSceneGroups(breakdown: Breakdown, id: ParagraphId): readonly SceneGroup[] {
  const marked = markedParagraphIds(breakdown, id);
  return taggingSceneIds(breakdown, id).map((sceneId) => ({
    "scene-id": sceneId,
    "paragraph-ids": marked.filter((paragraphId) => breakdown["scene-of"].get(paragraphId) === sceneId),
  }));
}

export type TaggingSort = { readonly column: ":name" | ":scene-ids"; readonly direction: ":asc" | ":desc" };

export function tagTaggingsSorted(
  breakdown: Breakdown,
  tagId: TagId | undefined,
  sort: TaggingSort,
): readonly Tagging[] {
  const keyed = ((tagId && breakdown["taggings-by-tag"].get(tagId)) || []).map((tagging) => ({
    tagging,
    title: taggingTitle(tagging).toLowerCase(),
    scene: firstSceneIndex(breakdown, tagging.id),
  }));
  keyed.sort((a, b) => {
    const [byTitle, byScene] = [compareNames(a.title, b.title), a.scene - b.scene];
    return sort.column === ":scene-ids" ? byScene || byTitle : byTitle || byScene;
  });
  const sorted = keyed.map(({ tagging }) => tagging);
  return sort.direction === ":desc" ? sorted.reverse() : sorted;
}

const countedKinds = [
  ["cast", ":tag/cast"],
  ["extra", ":tag/extra"],
  ["fx", ":tag/fx"],
  ["stunt", ":tag/stunt"],
] as const;

export type TagCounts = { readonly [Name in (typeof countedKinds)[number][0]]?: number };

/** How many of the elements that make a scene hard to shoot it has. */
export function productionTagCounts(
  tags: readonly ProductionTag[],
  breakdown: Breakdown,
  sceneId: ParagraphId,
): TagCounts {
  const counted = countedKinds.flatMap(([name, kind]) => {
    const tag = tagOfKind(tags, kind);
    const entry = tag && breakdown["nav-items"].get(sceneId)?.tags.get(tag.id);
    return entry ? [[name, entry.taggings.length] as const] : [];
  });
  return Object.fromEntries(counted);
}
