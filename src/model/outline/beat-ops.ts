import { entries, equal, getIn, indexOfId, type Keyword, print } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import { caseLanguage } from "@model/document/case-language";
import { upperCaseKinds } from "@model/document/document-format";
import { ACT_REACH, cardReach, headingLevel, reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { capitalsOf } from "@model/document/letter-case";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import {
  type HoldsDocument,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations, opsParagraphIds } from "@model/operations/applying/document-operations";
import { handingOps } from "@model/operations/pairs/handed-fields";
import type { DocumentOperation } from "@model/operations/types";
import { beatsPath, cardPath, isBeat, setFieldOps, startsAct } from "./cards";
import {
  beatHeadedBy,
  beatOrder,
  beatsIn,
  columnOf,
  columnTexts,
  type Ids,
  idAfter,
  idBefore,
  isOnBoard,
  linkedParagraph,
  sectionIds,
  sectionsOf,
  sequenceIds,
} from "./outline";

export type Operations = readonly DocumentOperation[];

/** A document with the flavour that it is written in. The state of a window is one. */
export type HoldsOutline = HoldsDocument & { readonly "env-info"?: { readonly app?: string } };

/** In a document a column's first beat is its title, and headings stand for beats. */
export const hasBlockColumns = (state: HoldsOutline): boolean => state["env-info"]?.app === "plumetta";

/** Builds each step on the result of the one before. */
export function inSteps<State extends HoldsDocument, Item>(
  state: State,
  items: Iterable<Item>,
  step: (state: State, item: Item) => Operations,
): Operations {
  let current = state;
  return [...items].flatMap((item) => {
    const operations = step(current, item);
    current = applyDocumentOperations(current, operations);
    return operations;
  });
}

export const insertOp = (
  path: OrderPath,
  after: ParagraphId | null | undefined,
  paragraphs: readonly Paragraph[],
): DocumentOperation => [
  ":insert-paragraphs-after",
  { path, "after-paragraph-id": after ?? null, paragraphs },
];

export function removeOps(state: HoldsDocument, path: OrderPath, ids: Ids): Operations {
  if (ids.length === 0) return [];
  const after = idBefore(orderIds(state, path), ids[0]);
  const paragraphs = orderParagraphs(state, null, ids);
  return [[":remove-paragraphs-after", { path, "after-paragraph-id": after, paragraphs }]];
}

/** Nothing when the paragraphs stand there already, or would go after one of themselves. */
export function moveOps(state: HoldsDocument, path: OrderPath, ids: Ids, to: ParagraphId | null): Operations {
  const order = orderIds(state, path);
  const from = idBefore(order, ids[0]);
  const places = [ids[0], ids.at(-1)].map((id) => indexOfId(order, id!));
  const isOneBlock = places[1]! - places[0]! === ids.length - 1;
  if (ids.length === 0 || (from === to && isOneBlock) || (to && ids.includes(to))) return [];
  const move = { "paragraph-ids": ids, "from-path": path, "to-path": path, "from-id": from, "to-id": to };
  return [[":paragraphs/move", move]];
}

/**
 * Where the text of a beat that comes before this one goes: right above its scene, or above the chapter or act, if what
 * goes there reaches as far. So whatever else stands above the first beat stays on top.
 */
export function frontOfSection(
  state: HoldsDocument,
  beatId: ParagraphId | undefined,
  reach = SCENE_REACH,
): ParagraphId | null {
  const order = orderIds(state);
  const heading = linkedParagraph(state, beatId);
  if (!heading) return order.at(-1) ?? null;
  let holder = heading.id;
  let most = cardReach(heading.kind);
  for (let at = indexOfId(order, holder) - 1; at >= 0 && most < reach; at--) {
    const own = reachOf(paragraphById(state, order[at])?.kind);
    if (own > reach && (own >= ACT_REACH || most >= SCENE_REACH)) break;
    if (own > most) [holder, most] = [order[at]!, own];
  }
  return idBefore(order, holder);
}

/** Where the text of a beat that follows these goes. What reaches that far takes over nothing of theirs. */
export const endOfSections = (
  state: HoldsDocument,
  beatIds: Ids,
  reach = cardReach(":scene"),
): ParagraphId | null =>
  sectionsOf(state, beatIds, reach).at(-1) ?? frontOfSection(state, beatOrder(state)[0]);

/** The empty paragraph that a script needs when all these leave it. */
export const placeholderFor = (state: HoldsOutline, leaving: Ids): Paragraph | undefined =>
  leaving.length > 0 && leaving.length >= orderIds(state).length
    ? newParagraph(hasBlockColumns(state) ? ":general" : ":action")
    : undefined;

export function removeTextOps(state: HoldsOutline, ids: Ids): Operations {
  const placeholder = placeholderFor(state, ids);
  return [
    ...(placeholder ? [insertOp(mainOrder, orderIds(state).at(-1), [placeholder])] : []),
    ...removeOps(state, mainOrder, ids),
  ];
}

/** The heading that stands for the beat in the script: empty in a screenplay, named like the beat in a document. */
export const newHeading = (
  state: HoldsOutline,
  beat: Pick<Paragraph, "id" | "title">,
  kind?: Keyword | null,
): Paragraph =>
  newParagraph(kind ?? (hasBlockColumns(state) ? ":heading-1" : ":scene"), {
    ...(hasBlockColumns(state) && beat.title && { content: { t: beat.title.t } }),
    "beat-id": beat.id,
    "auto-added?": true,
  });

/** Whether the board has made this heading, and it says nothing that its beat doesn't. */
export const isUnwritten = (state: HoldsDocument, heading: Paragraph): boolean =>
  Boolean(heading["auto-added?"]) &&
  (!heading.content?.t || heading.content.t === paragraphById(state, heading["beat-id"])?.title?.t);

/** The level of this block, but never the first, which would take all that follow from their column. */
export function kindBeside(state: HoldsOutline, beatId: ParagraphId | null | undefined): Keyword | null {
  const kind = linkedParagraph(state, beatId)?.kind;
  if (!kind || !hasBlockColumns(state)) return null;
  return isHeadingKind(kind) && kind !== ":heading-1" ? kind : ":heading-2";
}

/** For a new block right behind this one: no higher than the next card, whose text it would take over. */
export function kindBelow(
  state: HoldsOutline,
  previous: ParagraphId | null | undefined,
  wanted?: Keyword | null,
): Keyword | null {
  const own = wanted ?? kindBeside(state, previous);
  if (!own || !previous || !hasBlockColumns(state)) return own;
  const column = columnOf(state, previous);
  const next = column[0] === previous ? undefined : linkedParagraph(state, idAfter(column, previous))?.kind;
  return next && headingLevel(next) > headingLevel(own) ? next : own;
}

type NewBeat = {
  readonly fields?: NewFields;
  /** The beat that it follows; without one it is the first of the outline and its heading ends the script. */
  readonly "previous-beat-id"?: ParagraphId | null;
  /** It gets a heading in the script; else it lies in the inbox. */
  readonly "connect?"?: boolean;
  readonly "scene-kind"?: Keyword | null;
  /** The paragraph that the heading follows, in place of the usual one; null is the very front. */
  readonly "previous-scene-id"?: ParagraphId | null;
};

function headingAnchor(
  state: HoldsDocument,
  options: NewBeat,
  { kind }: Paragraph,
): ParagraphId | null | undefined {
  const { "previous-scene-id": named, "previous-beat-id": previous } = options;
  if (named !== undefined) return named;
  return previous ? endOfSections(state, [previous], cardReach(kind)) : orderIds(state).at(-1);
}

/** The line that a new text begins with, while nobody has used it. In a screenplay it is a scene heading. */
export function unusedLine(state: HoldsDocument): Paragraph | undefined {
  const ids = orderIds(state);
  const line = paragraphById(state, ids.at(-1));
  if (!line || line.content?.t || (line.kind !== ":scene" && line.kind !== ":general")) return undefined;
  const isAlone = ids.every((id) => id === line.id || paragraphById(state, id)?.kind === ":title");
  return isAlone && !beatHeadedBy(state, line.id) ? line : undefined;
}

/**
 * The empty heading with which a screenplay starts is taken for the first one that the board makes. In a document that one
 * stands above the empty line under the title, where one then writes on.
 */
export function insertHeadingsOps(
  state: HoldsDocument,
  after: ParagraphId | null | undefined,
  headings: readonly Paragraph[],
): { readonly first: Paragraph | undefined; readonly ops: Operations } {
  const [first, ...others] = headings;
  const start = unusedLine(state);
  const appended = { first, ops: [insertOp(mainOrder, after, headings)] };
  if (!first || !start || start.id !== after) return appended;
  const following = others.length > 0 ? [insertOp(mainOrder, start.id, others)] : [];
  if (start.kind === ":general")
    return { first, ops: [insertOp(mainOrder, idBefore(orderIds(state), start.id), [first]), ...following] };
  if (first.kind !== ":scene") return appended;
  const linking = [
    ...setFieldOps(start, ":beat-id", first["beat-id"]),
    ...setFieldOps(start, ":auto-added?", true),
  ];
  return { first: start, ops: [...linking, ...following] };
}

export function newBeatOps(
  state: HoldsOutline,
  options: NewBeat,
): { readonly beat: Paragraph; readonly scene: Paragraph | undefined; readonly ops: Operations } {
  const beat = newParagraph(":outline/beat", { title: emptyRichText, ...options.fields });
  const heading = options["connect?"] ? newHeading(state, beat, options["scene-kind"]) : undefined;
  const { first: scene, ops: inserting } = heading
    ? insertHeadingsOps(state, headingAnchor(state, options, heading), [heading])
    : { ops: [] };
  const previous = orderIds(state, beatsPath).find((id) => id === options["previous-beat-id"]);
  const ops = [
    insertOp(beatsPath, previous, [beat]),
    ...inserting,
    ...setFieldOps(paragraphById(state, beat["note-id"]), ":card-id", beat.id),
  ];
  return { beat, scene, ops };
}

export const isHeadingKind = (kind: Keyword | undefined): boolean => headingLevel(kind) > 0;

/** A new beat for each of the paragraphs that has none, named after it where it is a heading. */
export function newBeatsForParagraphs(state: HoldsOutline, ids: Ids, columnName = "New column"): Operations {
  return orderParagraphs(state, null, ids).flatMap((paragraph) => {
    if (paragraph.del || beatHeadedBy(state, paragraph.id)) return [];
    const isNamed = paragraph.kind === ":scene" || isHeadingKind(paragraph.kind);
    // As the script shows it, however it was typed.
    const shown = upperCaseKinds.has(paragraph.kind)
      ? capitalsOf(paragraph, caseLanguage(state))
      : paragraph.content?.t;
    const isColumn = hasBlockColumns(state) && paragraph.kind === ":heading-1";
    const { beat, ops } = newBeatOps(state, {
      fields: {
        title: { t: (isNamed && shown) || "" },
        ...(isColumn && { "act-name": columnName }),
      },
    });
    return [...ops, ...setFieldOps(paragraph, ":beat-id", beat.id)];
  });
}

/** Clears the further links of these beats, which would begin to count once the first has moved or gone. */
export function spareLinkOps(state: HoldsDocument, beatIds: Ids): Operations {
  return orderParagraphs(state, null, [...beatLinksOf(state.document).spare]).flatMap((paragraph) =>
    beatIds.some((id) => id === paragraph["beat-id"]) ? setFieldOps(paragraph, ":beat-id", null) : [],
  );
}

type Names = { readonly act: boolean; readonly sequence: boolean };

/** The lines that come, or come to another place. */
const comingLines = (state: HoldsDocument, operations: Operations): readonly Paragraph[] =>
  operations.flatMap(([kind, params]) => {
    if (kind === ":paragraphs/move") return orderParagraphs(state, null, params["paragraph-ids"]);
    return kind === ":insert-paragraphs-after" ? params.paragraphs : [];
  });

/** An act or sequence stays where it is when its first beat leaves: the next one that stays takes the name. */
function handOverOps(state: HoldsDocument, leaving: Ids, what: Names): Operations {
  const hand = (field: "act-name" | "sequence", beat: Paragraph, followers: Ids): Operations => {
    const heir = followers.find((id) => !leaving.includes(id));
    return heir ? handingOps(`:${field}`, beat[field], beat.id, heir) : [];
  };
  return orderParagraphs(state, null, leaving).flatMap((beat) => [
    ...(what.act && startsAct(beat) ? hand("act-name", beat, columnOf(state, beat.id)) : []),
    ...(what.sequence && beat.sequence ? hand("sequence", beat, sequenceIds(state, beat.id)) : []),
  ]);
}

/**
 * Whether a scene that stood behind this line is in the act above by now: a line that ends or begins one has come between
 * them.
 */
function isInActAbove(state: HoldsDocument, beatId: ParagraphId, line: ParagraphId | null | undefined) {
  const order = orderIds(state);
  const heading = linkedParagraph(state, beatId)?.id;
  const passed = order.slice(indexOfId(order, heading ?? ""), indexOfId(order, line ?? "") + 1);
  return orderParagraphs(state, null, passed).some(({ kind }) => reachOf(kind) >= ACT_REACH);
}

/**
 * What an edit of the text has to do besides, so that an act or sequence stays when its first heading goes. The heading of
 * a document is its column, and takes it along.
 */
export function staysOps(state: HoldsOutline, operations: Operations): Operations {
  const named = opsParagraphIds(operations);
  const beats = [...named].flatMap((id) => beatHeadedBy(state, id) ?? []);
  if (hasBlockColumns(state) || !beats.some((beat) => startsAct(beat) || beat.sequence)) return [];
  // What is done to the beats themselves sees to their names.
  if ([...named].some((id) => isBeat(paragraphById(state, id)))) return [];
  const after = applyDocumentOperations(state, operations);
  const isReordered = !equal(
    beatOrder(state).filter((id) => isOnBoard(after, id)),
    beatOrder(after).filter((id) => isOnBoard(state, id)),
  );
  const moved = new Set(comingLines(state, operations).map(({ id }) => id));
  const lines = orderIds(state);
  const hasLeft = (id: ParagraphId): boolean => {
    const [before, now] = [state, after].map((each) => linkedParagraph(each, id)?.id ?? "");
    if (!now || !moved.has(now)) return !now;
    const above = lines.slice(0, indexOfId(lines, before!)).findLast((line) => !moved.has(line));
    return isReordered || isInActAbove(after, id, above);
  };
  const leaving = beats.map(({ id }) => id).filter(hasLeft);
  return handOverOps(state, leaving, { act: true, sequence: true });
}

/** The line behind which the beat's heading stood before it went. */
const lineAboveBefore = (state: HoldsDocument, done: Operations, beatId: ParagraphId) =>
  done
    .flatMap(([kind, params]) => {
      const isGone = (line: Paragraph) => line["beat-id"] === beatId;
      if (kind === ":remove-paragraphs-after")
        return params.paragraphs.some(isGone) ? [params["after-paragraph-id"]] : [];
      if (kind !== ":paragraphs/move") return [];
      return orderParagraphs(state, null, params["paragraph-ids"]).some(isGone) ? [params["from-id"]] : [];
    })
    .at(-1);

/**
 * A beat that comes back right above the one that got its act or sequence takes that again, unless it comes into the act
 * before. `done` is what its writer has done before.
 */
export function takesBackOps(
  state: HoldsDocument,
  operations: Operations,
  done: () => Operations,
): Operations {
  const coming = new Set(
    comingLines(state, operations).flatMap(({ "beat-id": id }) => (id && !isOnBoard(state, id) ? [id] : [])),
  );
  if (coming.size === 0) return [];
  const after = applyDocumentOperations(state, operations);
  const order = beatOrder(after);
  const names = new Map<string, Operations>();
  const earlier = done();
  for (const [kind, params] of earlier) {
    const { "paragraph-id": heir, "other-id": id, to } = kind === ":set-fields" ? params : {};
    const at = id && coming.has(id) ? indexOfId(order, id) : -1;
    if (!id || at < 0 || order.slice(at).find((each) => !coming.has(each)) !== heir) continue;
    if (isInActAbove(after, id, lineAboveBefore(state, earlier, id))) continue;
    for (const [field] of entries(to)) {
      const name = getIn(paragraphById(state, heir), fieldPath(field));
      names.set(print(field), name ? handingOps(field, name, heir!, id) : []);
    }
  }
  return [...names.values()].flat();
}

/** Then the beats have no such act any more, nor the first of them such a sequence. */
function thenClearOps(state: HoldsDocument, handing: Operations, leaving: Ids, what: Names): Operations {
  const after = applyDocumentOperations(state, handing);
  return [
    ...handing,
    ...(what.act ? leaving.flatMap((id) => setFieldOps(paragraphById(after, id), ":act-name", null)) : []),
    ...(what.sequence ? setFieldOps(paragraphById(after, leaving[0]), ":sequence", null) : []),
  ];
}

/** The beats that leave take none of these names along. */
export const leaveNamesOps = (state: HoldsDocument, leaving: Ids, what: Names): Operations =>
  thenClearOps(state, handOverOps(state, leaving, what), leaving, what);

/** The note stays, as one of its own. */
function detachNoteOps(state: HoldsDocument, card: Paragraph): Operations {
  const note = paragraphById(state, card["note-id"]);
  return note?.["card-id"] === card.id ? setFieldOps(note, ":card-id", null) : [];
}

export type BeatRemoval = {
  /** The text stays in the script, but for a heading that only stood for the beat. */
  readonly "keep-script?"?: boolean;
  /** That one stays, too. */
  readonly "keep-heading?"?: boolean;
  /** The beat stays, in the inbox. */
  readonly "keep-beat?"?: boolean;
};

/** Nobody has written anything for the beat in the script, and its card keeps what the heading says. */
function isOnlyPlanned(state: HoldsDocument, beatId: ParagraphId, { "keep-beat?": keepsBeat }: BeatRemoval) {
  const [heading, ...text] = orderParagraphs(state, null, sectionIds(state, beatId));
  return heading && text.length === 0 && isUnwritten(state, heading) && (keepsBeat || !heading.content?.t);
}

/** Takes a beat off the board, by default with its text. Nothing when it is gone already. */
export function removeBeatOps(
  state: HoldsOutline,
  beatId: ParagraphId,
  options: BeatRemoval = {},
): Operations {
  const beat = paragraphById(state, beatId);
  if (!isBeat(beat)) return [];
  const keepsText =
    options["keep-script?"] && (options["keep-heading?"] || !isOnlyPlanned(state, beatId, options));
  const leaving = keepsText ? [] : sectionIds(state, beatId);
  const names = { act: true, sequence: true };
  const going = [beatId, ...beatsIn(state, leaving.slice(1))];
  const handing = hasBlockColumns(state) ? [] : handOverOps(state, going, names);
  const inScript = new Set(orderIds(state));
  // A stashed section finds its beat again as long as that is there.
  const unlinks = (paragraph: Paragraph) =>
    paragraph["beat-id"] === beatId &&
    // A heading that leaves may stay all the same, for what somebody writes in it at this moment.
    (!options["keep-beat?"] || inScript.has(paragraph.id));
  const unlinking = (isLeaving: boolean): Operations =>
    Array.from(entries(state.document?.paragraphs)).flatMap(([id, paragraph]) =>
      unlinks(paragraph) && leaving.includes(id) === isLeaving
        ? setFieldOps(paragraph, ":beat-id", null)
        : [],
    );
  return [
    ...(options["keep-beat?"] ? thenClearOps(state, handing, [beatId], names) : handing),
    ...unlinking(true),
    ...removeTextOps(state, leaving),
    ...(options["keep-beat?"]
      ? []
      : [...removeOps(state, beatsPath, [beatId]), ...detachNoteOps(state, beat)]),
    // Comes last: where the beat stays, for what somebody writes in it at this moment, so does its link.
    ...unlinking(false),
  ];
}

/** Several that go to the inbox lie there in the order of the script. */
export function removeBeatsOps(state: HoldsOutline, beatIds: Ids, options?: BeatRemoval): Operations {
  const several = options?.["keep-beat?"] && beatIds.length > 1 ? new Set(beatIds) : undefined;
  const placing = several
    ? moveOps(
        state,
        beatsPath,
        beatOrder(state).filter((id) => several.has(id)),
        null,
      )
    : [];
  return [...placing, ...inSteps(state, beatIds, (current, id) => removeBeatOps(current, id, options))];
}

/** Takes a column off with all its text. Another one that begins in its last scene stays, with the name. */
export function removeColumnOps(state: HoldsOutline, column: Ids): Operations {
  const text = new Set(columnTexts(state, column)[0]);
  const beats = removeBeatsOps(state, column);
  const left = applyDocumentOperations(state, beats);
  const rest = orderIds(left).filter((id) => text.has(id));
  const names = { act: !hasBlockColumns(state), sequence: false };
  return [...beats, ...leaveNamesOps(left, beatsIn(left, rest), names), ...removeTextOps(left, rest)];
}

/** Removes a storyline, character or location. References to it stay, so that undo brings all back. */
export const removeElementOps = (state: HoldsDocument, card: Paragraph): Operations => [
  ...removeOps(state, cardPath(card), [card.id]),
  ...detachNoteOps(state, card),
];
