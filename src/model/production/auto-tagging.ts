// Tagging a scene without a hand: its set and speakers, mentions of known elements, and what a model found.

import { newId, values } from "@model/data";
import { type NameFinder, nameFinder } from "@model/document/names-in-text";
import { type HoldsDocument, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { elementFinder, taggingsByScene } from "./breakdown";
import { groupBy } from "./group-by";
import { changeFields } from "./set-fields";
import {
  acceptProposalOp,
  insertTaggingOp,
  isFilledIn,
  markEntries,
  markOp,
  newTagging,
  removalOp,
  startSceneOps,
} from "./tagging-ops";
import {
  documentTaggings,
  normalizeTitle,
  type TaggedRange,
  taggedRanges,
  taggingById,
  taggingTitle,
} from "./taggings";
import { isVisibleTag, tagOfKind } from "./tags";
import type { ProductionTag, Tagging, TagId } from "./types";

export type Finding = { readonly "tag-id": TagId; readonly words: string };

type MarkPlace = Pick<TaggedRange, "tagging-id" | "paragraph-id">;

/** What a run added, and so what undoing it takes away. */
export type AutoAdded = {
  readonly "tagging-ids": readonly ParagraphId[];
  /** Of taggings that had none in these paragraphs. */
  readonly marks: readonly MarkPlace[];
};

/** In lower case "will" is a word and no person. Arabic and others have no capitals to tell by. */
const mayBePerson = (words: string): boolean =>
  words !== words.toLowerCase() || words === words.toUpperCase();

/** For each title its first mention in the paragraph, unless those words are tagged or the tagging is there already. */
function mentionsIn(
  paragraph: Paragraph,
  findTitles: NameFinder,
  byTitle: ReadonlyMap<string, Tagging>,
  castId: TagId | undefined,
): readonly TaggedRange[] {
  const text = paragraph.content?.t ?? "";
  const tagged = taggedRanges(paragraph);
  const listed = new Set(tagged.map((range) => range["tagging-id"]));
  const taken = tagged.filter(({ field }) => field === ":content");
  const found: TaggedRange[] = [];
  let next = 0;
  for (const { name, start, end } of findTitles(text)) {
    const { id, "tag-id": tagId } = byTitle.get(name)!;
    if (tagId === castId && !mayBePerson(text.slice(start, end))) continue;
    while (next < taken.length && taken[next]!.offset + taken[next]!.length <= start) next++;
    if (listed.has(id) || (taken[next]?.offset ?? end) < end) continue;
    listed.add(id);
    found.push({
      "tagging-id": id,
      "paragraph-id": paragraph.id,
      field: ":content",
      offset: start,
      length: end - start,
      text: text.slice(start, end),
    });
  }
  return found;
}

export type AutoTagged = AutoAdded & {
  /** In which something was added. */
  readonly "scene-ids": readonly ParagraphId[];
  readonly operations: readonly DocumentOperation[];
};

/**
 * Findings count only under a known category and with words that stand in the scenes. Many scenes at once take hardly
 * longer than one: the whole script is looked through for either.
 */
export function autoTagScenes(
  state: HoldsDocument,
  tags: readonly ProductionTag[],
  sceneIds: readonly ParagraphId[],
  findings: readonly Finding[],
): AutoTagged {
  const offered = new Set<TagId | undefined>(tags.filter(isVisibleTag).map(({ id }) => id));
  const breakdown = taggingsByScene(tags, state);
  const scenes = sceneIds.flatMap((id) => breakdown["nav-items"].get(id) ?? []);
  // Each in the first of the scenes that it is made for.
  const firstScenes = new Map<Tagging, ParagraphId>();
  for (const id of sceneIds)
    for (const proposal of breakdown["nav-items"].get(id)?.["auto-taggings"] ?? [])
      if (offered.has(proposal["tag-id"]) && !firstScenes.has(proposal)) firstScenes.set(proposal, id);
  const accepting = [...firstScenes.keys()].map(acceptProposalOp);
  const known = documentTaggings(applyDocumentOperations({ document: state.document }, accepting)).filter(
    (tagging) => offered.has(tagging["tag-id"]),
  );
  const elementNamed = elementFinder(known);
  const found = findings
    .filter((finding) => offered.has(finding["tag-id"]))
    .map(({ "tag-id": tagId, words }): readonly [string, Tagging] => [
      normalizeTitle(words),
      elementNamed(tagId, words) ?? newTagging(newId(), tagId, words.trim(), {}),
    ]);
  const fresh = found.map(([, tagging]) => tagging).filter((tagging) => !known.includes(tagging));
  const [castId, setId] = [tagOfKind(tags, ":tag/cast")?.id, tagOfKind(tags, ":tag/set")?.id];
  // Of two with one title the later counts, so a known element is never made again. Where a scene is shot, only its
  // heading says: a street that can be heard is no set.
  const byTitle = new Map(
    [...found, ...known.map((tagging) => [normalizeTitle(taggingTitle(tagging)), tagging] as const)].filter(
      ([, tagging]) => tagging["tag-id"] !== setId,
    ),
  );
  const findTitles = nameFinder(byTitle.keys());
  // What is only spoken of needn't be on the set.
  const described = orderParagraphs(
    state,
    null,
    scenes.flatMap((scene) => scene["paragraph-ids"]),
  ).filter(({ kind }) => ![":scene", ":character", ":dialogue", ":dual", ":transition"].includes(kind));
  const mentions = described.flatMap((paragraph) => mentionsIn(paragraph, findTitles, byTitle, castId));
  const mentionsOf = groupBy(mentions, (range) => range["tagging-id"]);
  const made = fresh
    .filter(({ id }) => mentionsOf.has(id))
    .map((tagging) => ({ ...tagging, marks: markEntries(mentionsOf.get(tagging.id)!) }));
  const listing = known.flatMap((tagging) => {
    const added = mentionsOf.get(tagging.id);
    return added ? changeFields(tagging, { marks: [...(tagging.marks ?? []), ...markEntries(added)] }) : [];
  });
  const added = new Set([
    ...firstScenes.values(),
    ...mentions.map((range) => breakdown["scene-of"].get(range["paragraph-id"])!),
  ]);
  return {
    "scene-ids": [...added],
    operations: [
      ...accepting,
      ...made.map(insertTaggingOp),
      ...mentions.map((range) => markOp(range, range["tagging-id"])),
      ...listing,
      ...[...added].flatMap((id) => startSceneOps(state, id)),
    ],
    "tagging-ids": [...firstScenes.keys(), ...made].map(({ id }) => id),
    marks: mentions.map((range) => ({
      "tagging-id": range["tagging-id"],
      "paragraph-id": range["paragraph-id"],
    })),
  };
}

/** An element to which a writer has given something since then stays, with that alone. */
export function undoAutoTaggingOps(state: HoldsDocument, added: AutoAdded): readonly DocumentOperation[] {
  const keyOf = (place: MarkPlace) => `${place["tagging-id"]} ${place["paragraph-id"]}`;
  const [made, marked] = [new Set(added["tagging-ids"]), new Set(added.marks.map(keyOf))];
  const ranges = [...values(state.document?.paragraphs)].flatMap((paragraph) =>
    paragraph?.id ? taggedRanges(paragraph) : [],
  );
  const isAdded = (range: TaggedRange) => marked.has(keyOf(range));
  const kept = groupBy(
    ranges.filter((range) => !isAdded(range)),
    (range) => range["tagging-id"],
  );
  const touched = new Set([...made, ...added.marks.map((place) => place["tagging-id"])]);
  const records = [...touched].flatMap((id) => {
    const tagging = taggingById(state, id);
    if (!tagging) return [];
    return made.has(id) && !kept.has(id) && !isFilledIn(tagging)
      ? [removalOp(tagging)]
      : changeFields(tagging, { marks: markEntries(kept.get(id) ?? [], tagging) });
  });
  return [...ranges.filter(isAdded).map((range) => markOp(range, null)), ...records];
}
