// Every change of taggings. The marks in the text are the truth: each builder reads them from the document as it
// is, in the script and wherever else text lies, and writes the tagging's own list anew.
import { dict, entries, keys, lookup, setOf, values } from "@model/data";
import {
  type HoldsDocument,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { joinRichTexts, type ParagraphId, type RichText } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { insertionOf } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { type Breakdown, elementFinder } from "./breakdown";
import { changeFields } from "./set-fields";
import {
  findTaggingByTitle,
  scriptNames,
  storedNames,
  type TaggedRange,
  taggedRanges,
  taggingById,
  taggingsOfTag,
  taggingTitle,
  titleKey,
} from "./taggings";
import { type MarkEntry, type Shot, type Tagging, type TagId, taggingsOrder } from "./types";

export type Operations = readonly DocumentOperation[];
type Step = (state: HoldsDocument) => Operations;

/** Builds each step on the document that the ones before it leave. */
export function inTurn(state: HoldsDocument, steps: readonly Step[]): Operations {
  let current: HoldsDocument = { document: state.document };
  return steps.flatMap((step) => {
    const operations = step(current);
    current = applyDocumentOperations(current, operations);
    return operations;
  });
}

/** Those of the script in its order, then those in the stash, in notes and in alternates. */
function rangesOf(state: HoldsDocument, taggingId: ParagraphId): readonly TaggedRange[] {
  const paragraphs = new Set([...orderParagraphs(state), ...values(state.document?.paragraphs)]);
  return [...paragraphs]
    .flatMap((paragraph) => (paragraph?.id ? taggedRanges(paragraph) : []))
    .filter((range) => range["tagging-id"] === taggingId);
}

export type Words = Pick<TaggedRange, "paragraph-id" | "field" | "offset" | "length" | "text">;

/** Tagging is no change of the text, so it earns no revision mark. */
export const markOp = (words: Words, taggingId: ParagraphId | null): DocumentOperation => [
  ":change-content",
  {
    "paragraph-id": words["paragraph-id"],
    field: words.field,
    change: [{ p: words.offset, l: words.length, m: { "production-tagging": taggingId } }],
    "skip-changemarks?": true,
  },
];

/** One entry for each paragraph; those that the taggings had keep their text. */
export function markEntries(ranges: readonly Words[], ...earlier: readonly Tagging[]): readonly MarkEntry[] {
  const known = earlier.flatMap(({ marks }) => marks ?? []);
  const byParagraph = new Map<ParagraphId, MarkEntry>();
  for (const { "paragraph-id": id, text } of ranges) {
    if (byParagraph.has(id)) continue;
    byParagraph.set(
      id,
      known.find((entry) => entry["paragraph-id"] === id) ?? { "paragraph-id": id, "original-text": text },
    );
  }
  return [...byParagraph.values()];
}

export const newTagging = (
  id: ParagraphId,
  tagId: TagId | undefined,
  title: string,
  fields: Partial<Tagging>,
): Tagging => ({
  id,
  kind: ":production/tagging",
  content: { t: title },
  ...(tagId && { "tag-id": tagId, "script-names": setOf([titleKey(tagId, title)]) }),
  ...fields,
});

export const insertTaggingOp = (tagging: Tagging): DocumentOperation => [
  ":insert-paragraphs-after",
  // Safe: a tagging is a paragraph with fields of its own.
  { path: taggingsOrder, "after-paragraph-id": null, paragraphs: [tagging as Paragraph] },
];

export const removalOp = (tagging: Tagging): DocumentOperation => [
  ":remove-paragraphs-after",
  { path: taggingsOrder, paragraphs: [tagging as Paragraph] },
];

const titleOf = (words: Words): string => words.text.trim().replace(/\s+/g, " ");

/** A new tagging on these words. Its title is their text on one line. */
export const createTaggingOps = (id: ParagraphId, tagId: TagId, words: Words): Operations => [
  insertTaggingOp(newTagging(id, tagId, titleOf(words), { marks: markEntries([words]) })),
  markOp(words, id),
];

/** What the category has under this title now; new ones are put in front, and the oldest counts. */
export const elementTitled = (state: HoldsDocument, tagId: TagId, title: string): Tagging | undefined =>
  findTaggingByTitle(taggingsOfTag(state, tagId).toReversed(), title);

/**
 * Whose words these are, also by a former name. One that has left the category keeps its name for headings and cues, not
 * for what a writer puts there now.
 */
const elementNamed = (state: HoldsDocument, tagId: TagId, name: string): Tagging | undefined =>
  elementTitled(state, tagId, name) ?? elementFinder(taggingsOfTag(state, tagId))(tagId, name);

/** Also merging gives an element the name that it has now. */
function isRenamed(tagging: Tagging): boolean {
  const names = storedNames(tagging);
  return names.length > 0 && !names.includes(titleKey(tagging["tag-id"], taggingTitle(tagging)));
}

/**
 * Gives the words to the element of that category that has their name, or else to a new one. An element that was renamed
 * since can be refused those that stand for its former name.
 */
export function tagWordsOps(
  state: HoldsDocument,
  newId: ParagraphId,
  tagId: TagId,
  words: Words,
  isMeant: (renamed: Tagging) => boolean = () => true,
): Operations {
  const title = titleOf(words);
  const named = elementNamed(state, tagId, title);
  const isFormerName = named && isRenamed(named) && !elementTitled(state, tagId, title);
  const known = isFormerName && !isMeant(named) ? undefined : named;
  if (!known) return createTaggingOps(newId, tagId, words);
  const marks = markEntries([...rangesOf(state, known.id), words], known);
  return [...changeFields(known, { marks }), markOp(words, known.id)];
}

/** It names no scene: it is where its name stands, and so leaves a scene whose text no longer has that. */
export const acceptProposalOp = (proposal: Tagging): DocumentOperation =>
  insertTaggingOp(newTagging(proposal.id, proposal["tag-id"], taggingTitle(proposal), {}));

export const insertAutoTaggingsOps = (breakdown: Breakdown, sceneId: ParagraphId): Operations =>
  (breakdown["nav-items"].get(sceneId)?.["auto-taggings"] ?? []).map(acceptProposalOp);

export const changeCategoryOps = (tagging: Tagging, tagId: TagId): Operations =>
  changeFields(tagging, { "tag-id": tagId, "script-names": setOf(scriptNames(tagging)) });

export const addToSceneOps = (tagging: Tagging, sceneId: ParagraphId): Operations =>
  changeFields(tagging, { "scene-ids": (tagging["scene-ids"] ?? setOf<ParagraphId>()).add(sceneId) });

export type Reach = {
  /** Without them, all marks. */
  readonly "paragraph-ids"?: readonly ParagraphId[];
  /** Tells whether the script names the tagging. Without it, it goes with its last mark. */
  readonly breakdown?: Breakdown;
  /** The scene that the tagging leaves for others; the paragraphs are those of that scene. */
  readonly "scene-id"?: ParagraphId;
  /** The tagging that takes the marks over. */
  readonly "replacement-id"?: ParagraphId;
};

/** What only a writer gives it. */
export const isFilledIn = ({ "scene-ids": sceneIds, description, images }: Tagging): boolean =>
  Boolean(sceneIds?.size || description?.t.trim() || !keys(images).next().done);

const isMoreThanItsMarks = (breakdown: Breakdown, tagging: Tagging): boolean =>
  Boolean(breakdown.taggings.get(tagging.id)?.["named?"]) || isFilledIn(tagging);

/** Takes marks away. With its last mark the tagging goes, unless it is more than that or only leaves a scene. */
export function removeTaggingOps(state: HoldsDocument, id: ParagraphId, reach: Reach = {}): Operations {
  const tagging = taggingById(state, id);
  if (!tagging) return [];
  const { "paragraph-ids": ids, "scene-id": sceneId, breakdown } = reach;
  const ranges = rangesOf(state, id);
  const taken = ranges.filter((range) => !ids || ids.includes(range["paragraph-id"]));
  if (ids && !sceneId && taken.length === 0) return [];
  const kept = ranges.filter((range) => !taken.includes(range));
  const sceneIds = sceneId ? tagging["scene-ids"]?.delete(sceneId) : undefined;
  const unmarking = taken.map((range) => markOp(range, reach["replacement-id"] ?? null));
  const stays = sceneId || kept.length > 0 || (breakdown && isMoreThanItsMarks(breakdown, tagging));
  if (!stays) return [...unmarking, removalOp(tagging)];
  return [
    ...unmarking,
    ...changeFields(tagging, {
      ...(taken.length > 0 && { marks: markEntries(kept, tagging) }),
      ...(sceneIds && { "scene-ids": sceneIds }),
    }),
  ];
}

/** Whether the tagging itself goes with the marks. */
export const removesTagging = (removal: Operations): boolean =>
  removal.at(-1)?.[0] === ":remove-paragraphs-after";

function descriptionOps(target: Tagging, source: Tagging): Operations {
  const [own, added] = [target.description?.t ?? "", source.description];
  if (!added?.t.trim() || own.includes(added.t)) return [];
  if (!target.description) return changeFields(target, { description: added });
  const appended: RichText = own ? joinRichTexts({ t: "\n" }, added) : added;
  return [
    [
      ":change-content",
      { "paragraph-id": target.id, field: ":description", change: insertionOf(appended, own.length) },
    ],
  ];
}

function pictureOps(target: Tagging, source: Tagging): Operations {
  const added = [...entries(source.images)].filter(([id]) => !lookup(target.images, id));
  if (added.length === 0) return [];
  const by = (pick: (image: unknown) => unknown) =>
    dict(added.map(([id, image]) => [[":images", id], pick(image)] as const));
  return [[":set-fields", { "paragraph-id": target.id, from: by(() => null), to: by((image) => image) }]];
}

function subjectOps(state: HoldsDocument, from: ParagraphId, to: ParagraphId): Operations {
  return [...values(state.document?.paragraphs)].flatMap((paragraph) => {
    // Safe: the kind says so.
    const shot = paragraph?.kind === ":production/shot" ? (paragraph as Shot) : undefined;
    return shot?.subjects?.has(from)
      ? changeFields(shot, { subjects: shot.subjects.delete(from).add(to) })
      : [];
  });
}

/** Moves a tagging's marks, or those of one paragraph. When none is left, all else that it had moves too. */
function mergeOne(
  state: HoldsDocument,
  fromId: ParagraphId,
  toId: ParagraphId,
  only?: OneParagraph,
): Operations {
  const [source, target] = [taggingById(state, fromId), taggingById(state, toId)];
  if (!source || !target || fromId === toId) return [];
  const removal = removeTaggingOps(state, fromId, {
    "replacement-id": toId,
    ...only,
  });
  if (removal.length === 0) return [];
  const isGone = removesTagging(removal);
  const marks = markEntries(rangesOf(applyDocumentOperations(state, removal), toId), target, source);
  const scenes = [...(target["scene-ids"] ?? []), ...((isGone && source["scene-ids"]) || [])];
  return [
    ...removal,
    ...changeFields(target, {
      marks,
      ...(scenes.length > 0 && { "scene-ids": setOf(scenes) }),
      ...(isGone && { "script-names": setOf([...scriptNames(target), ...scriptNames(source)]) }),
    }),
    ...(isGone
      ? [...descriptionOps(target, source), ...pictureOps(target, source), ...subjectOps(state, fromId, toId)]
      : []),
  ];
}

type OneParagraph = Required<Pick<Reach, "paragraph-ids" | "breakdown">>;

export const mergeTaggingsOps = (
  state: HoldsDocument,
  fromIds: readonly ParagraphId[],
  toId: ParagraphId,
  only?: OneParagraph,
): Operations =>
  inTurn(
    state,
    fromIds.map((fromId) => (current) => mergeOne(current, fromId, toId, only)),
  );

/** Gives the marks in some paragraphs to a new tagging of the same title. Nothing when the source would be empty. */
export function splitTaggingOps(
  state: HoldsDocument,
  breakdown: Breakdown,
  id: ParagraphId,
  paragraphIds: readonly ParagraphId[],
  newId: ParagraphId,
): Operations {
  const source = taggingById(state, id);
  const ranges = rangesOf(state, id);
  const taken = ranges.filter((range) => paragraphIds.includes(range["paragraph-id"]));
  const kept = ranges.filter((range) => !taken.includes(range));
  if (!source || taken.length === 0 || (kept.length === 0 && !isMoreThanItsMarks(breakdown, source)))
    return [];
  const split = newTagging(newId, source["tag-id"], taggingTitle(source), {
    marks: markEntries(taken, source),
  });
  return [
    insertTaggingOp(split),
    ...taken.map((range) => markOp(range, newId)),
    ...changeFields(source, { marks: markEntries(kept, source) }),
  ];
}

/** The first tagging by hand sets a scene to "in progress". */
export function startSceneOps(state: HoldsDocument, sceneId: ParagraphId | undefined): Operations {
  const heading = paragraphById(state, sceneId);
  return heading && !heading["breakdown-status"]
    ? changeFields(heading, { "breakdown-status": ":tagged" })
    : [];
}
