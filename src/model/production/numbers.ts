// Numbers of scenes and speeches, which stay once they are given, and the scenes that are omitted to keep theirs.
import { equal, indexOfId, lookup, print, setOf } from "@model/data";
import { derivedId, newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type HoldsDocument,
  mainOrder,
  type NumberRecord,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { passageIds } from "@model/document/passages";
import type { ParagraphId } from "@model/document/rich-text";
import { isOmitted, OMITTED } from "@model/document/screenplay/scene-heading";
import {
  assignSceneNumbers,
  isNumberedScene,
  type NumberOptions,
  parseNumberText,
} from "@model/document/screenplay/scene-number";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { broughtBack, stashParagraphsOps, unstashOps } from "@model/operations/making/stash";
import type { DocumentOperation } from "@model/operations/types";
import { changeFields } from "./set-fields";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Of a cue or a dual dialogue. */
    readonly "dialogue-number"?: NumberRecord | number | null;
    /** Of the heading that stands for an omitted scene, and of the stash item that holds the scene. */
    readonly "omitted?"?: boolean;
    readonly "omitted-scene-id"?: ParagraphId;
    readonly "placeholder-for-stash"?: ParagraphId;
  }
}

type Operations = readonly DocumentOperation[];

const keyOf = ({ base, sub }: NumberRecord): string => print([base ?? null, sub ?? []]);

function nextLetter(number: NumberRecord, previous: NumberRecord | undefined): NumberRecord {
  const last = number.sub?.at(-1);
  if (last === undefined) return { ...number, base: previous?.base ?? number.base, sub: [0] };
  return { ...number, sub: number.sub!.with(-1, last + 1) };
}

/** Numbers for the items that have none. Where items were moved, their neighbours may lead to one that is in use. */
function freeNumbers(
  items: readonly Paragraph[],
  options?: NumberOptions,
): ReadonlyMap<ParagraphId, NumberRecord> {
  const proposed = assignSceneNumbers(items, options);
  const used = new Set(items.flatMap(({ "scene-number": number }) => (number ? [keyOf(number)] : [])));
  const given = new Map<ParagraphId, NumberRecord>();
  let previous: NumberRecord | undefined;
  for (const item of items) {
    let number = lookup(proposed, item.id);
    if (number) {
      while (used.has(keyOf(number))) number = nextLetter(number, previous);
      used.add(keyOf(number));
      given.set(item.id, number);
    }
    previous = number ?? item["scene-number"];
  }
  return given;
}

function freeSceneNumbers(state: HoldsDocument) {
  const options = lookup(state.document?.format?.elements, ":scene")?.numbers ?? undefined;
  return freeNumbers(orderParagraphs(state).filter(isNumberedScene), options);
}

export const assignSceneNumbersOps = (state: HoldsDocument): Operations =>
  [...freeSceneNumbers(state)].flatMap(([id, number]) =>
    changeFields(paragraphById(state, id)!, { "scene-number": number }),
  );

export const clearSceneNumbersOps = (state: HoldsDocument): Operations =>
  orderParagraphs(state).flatMap((paragraph) => changeFields(paragraph, { "scene-number": null }));

/** Lets paragraphs that are no headings take part in the numbering, or ends that. In a numbered script they get theirs at once. */
export function numberLikeScenesOps(
  state: HoldsDocument,
  added: readonly Paragraph[],
  removed: readonly Paragraph[],
): Operations {
  const flags = [
    ...added.flatMap((paragraph) => changeFields(paragraph, { "scene-number?": true })),
    ...removed.flatMap((paragraph) =>
      changeFields(paragraph, { "scene-number?": null, "scene-number": null }),
    ),
  ];
  const flagged = applyDocumentOperations({ document: state.document }, flags);
  if (!orderParagraphs(flagged).some((paragraph) => paragraph["scene-number"])) return flags;
  const numbers = freeSceneNumbers(flagged);
  const numbering = added.flatMap((paragraph) => {
    const number = numbers.get(paragraph.id);
    return number ? changeFields(paragraph, { "scene-number": number }) : [];
  });
  return [...flags, ...numbering];
}

const speechesOf = (state: HoldsDocument) =>
  orderParagraphs(state).filter(({ kind }) => kind === ":character" || kind === ":dual");

export function assignDialogueNumbersOps(state: HoldsDocument): Operations {
  const asScenes = speechesOf(state).map(
    ({ id, kind, "dialogue-number": number }): Paragraph => ({
      id,
      kind,
      "scene-number": typeof number === "number" ? { base: number } : (number ?? undefined),
    }),
  );
  return [...freeNumbers(asScenes)].flatMap(([id, number]) =>
    changeFields(paragraphById(state, id)!, { "dialogue-number": number }),
  );
}

export const clearDialogueNumbersOps = (state: HoldsDocument): Operations =>
  orderParagraphs(state).flatMap((paragraph) => changeFields(paragraph, { "dialogue-number": null }));

/** A number that can't be read stays as it was typed; an empty text clears. */
export const typedDialogueNumberOps = (speech: Paragraph, typed: string): Operations =>
  changeFields(speech, {
    "dialogue-number": typed.trim() ? parseNumberText(typed.trim().slice(0, 20)) : null,
  });

type Omission = {
  readonly operations: Operations;
  readonly placeholder: Paragraph;
  readonly ids: readonly ParagraphId[];
};

/** Two writers who omit a scene at once make the same paragraphs. One of an earlier omission may still be there. */
function omissionId(state: HoldsDocument, headingId: ParagraphId, part: ":heading" | ":stash-item") {
  let id = derivedId(headingId, ":omitted", part);
  while (paragraphById(state, id)) id = derivedId(id, part);
  return id;
}

/** Moves a scene into the stash, and leaves a heading that keeps its number and its locked page. */
export function omitScene(
  state: Parameters<typeof stashParagraphsOps>[0],
  headingId: ParagraphId,
  path: OrderPath,
  now: Date,
): Omission | undefined {
  // What stands in the next act without a heading stays: it could not come back to its place.
  const ids = passageIds(state, headingId, path);
  const scene = orderParagraphs(state, path, ids);
  const [heading] = scene;
  if (heading?.kind !== ":scene" || heading["omitted?"]) return undefined;
  const { "scene-number": number, "locked-page": page } = heading;
  const bare = newParagraph(":scene", {
    "force-id": omissionId(state, heading.id, ":heading"),
    content: { t: OMITTED },
    "omitted?": true,
    "omitted-scene-id": heading.id,
    ...(number && { "scene-number": number }),
    ...(page && { "locked-page": page }),
  });
  const beatIds = setOf(scene.flatMap((paragraph) => paragraph["beat-id"] ?? []));
  const fields = {
    "force-id": omissionId(state, heading.id, ":stash-item"),
    "omitted?": true,
    "placeholder-id": bare.id,
    "beat-ids": beatIds,
  };
  const [item, insertion, move] = stashParagraphsOps(state, fields, {
    "order-path": path,
    "move-ids": ids,
    now,
  });
  const placeholder = { ...bare, "placeholder-for-stash": item.id };
  const order = orderIds(state, path);
  const after = order[indexOfId(order, headingId) - 1] ?? null;
  const placing: DocumentOperation = [
    ":insert-paragraphs-after",
    { path, "after-paragraph-id": after, paragraphs: [placeholder] },
  ];
  return { operations: [insertion, move!, placing], placeholder, ids };
}

/** The scene takes its placeholder's number and page. Its own locks hold only while that page is the one it left. */
function takeOverOps(scene: readonly Paragraph[], placeholder: Paragraph | undefined): Operations {
  const [heading, ...body] = scene;
  if (!heading) return [];
  const isOnItsPage =
    placeholder && equal(placeholder["locked-page"] ?? null, heading["locked-page"] ?? null);
  return [
    ...changeFields(heading, {
      "locked-page": placeholder?.["locked-page"],
      ...(placeholder && { "scene-number": placeholder["scene-number"] }),
    }),
    ...(isOnItsPage ? [] : body.flatMap((paragraph) => changeFields(paragraph, { "locked-page": null }))),
  ];
}

/** One that somebody has written in stays, as a heading of its own. */
function removePlaceholderOps(placeholder: Paragraph): Operations {
  if (placeholder.content?.t.trim() === OMITTED)
    return [[":remove-paragraphs-after", { path: mainOrder, paragraphs: [placeholder] }]];
  const links = ["omitted?", "omitted-scene-id", "placeholder-for-stash", "scene-number"] as const;
  return changeFields(placeholder, Object.fromEntries(links.map((key) => [key, null])));
}

/** Brings an omitted scene back in place of its placeholder; nothing when its stash item is gone. */
export function unOmitScene(state: HoldsDocument, stashId: ParagraphId) {
  const item = paragraphById(state, stashId);
  if (item?.kind !== ":stash-item") return undefined;
  const order = orderIds(state);
  const placeholder = orderParagraphs(state).find(
    (paragraph) => paragraph["placeholder-for-stash"] === stashId,
  );
  const oldPlace = item["after-id"] && order.includes(item["after-id"]) ? item["after-id"] : order.at(-1);
  // Where another scene was written over it, both stay whole.
  const place =
    placeholder && !isOmitted(placeholder)
      ? passageIds(state, placeholder.id).at(-1)
      : (placeholder?.id ?? oldPlace);
  const returning = unstashOps(state, {
    "after-id": place,
    "order-path": mainOrder,
    "stash-item-id": stashId,
  })!;
  const held = [...orderIds(state, childOrder(stashId)), ...broughtBack(state, item, mainOrder, place)];
  const scene = orderParagraphs(applyDocumentOperations(state, returning)).filter(({ id }) =>
    held.includes(id),
  );
  // Undoing one of two omissions brings the scene back beside its placeholder.
  const returns = scene.length > 0 || order.includes(placeholder?.["omitted-scene-id"] ?? "");
  const removal = placeholder && returns ? removePlaceholderOps(placeholder) : [];
  return {
    placeholder,
    heading: scene[0],
    operations: [...returning, ...takeOverOps(scene, placeholder), ...removal],
  };
}
