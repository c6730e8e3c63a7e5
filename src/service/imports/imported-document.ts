// From what a reader has found to a document that every co-writer's window can draw.
import {
  dict,
  dictById,
  encode,
  entries,
  finishAtOnce,
  getIn,
  has,
  isKeyword,
  type Keyword,
  keywordOf,
  lookup,
  newId,
  read,
  setOf,
  size,
} from "@model/data";
import { headingLevel, screenplayElementTable } from "@model/document/element-kinds";
import { MOST_INDENT } from "@model/document/keys/paragraph-keys";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import { allOrderPaths } from "@model/document/orders";
import { type Document, orderIds, type Paragraph } from "@model/document/paragraph";
import { allRichTextKeys } from "@model/document/paragraph-parts";
import { normaliseRichText, type RichText } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import { breakDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { hasSoundSettings, isServiceField, isSoundParagraph } from "@model/document/sound-document";
import { comparableTitle, type ReadFile, UnreadableFile } from "@model/files/import/read-file";
import { withPaddedNumbers } from "@model/files/import/scene-numbers";
import type { FlavourId } from "@model/product/build";
import { firstDocument } from "@service/drafts/first-document";
import { isStorable, receive } from "@service/requests/request-checks";

const MOST_PARAGRAPHS = 200_000;

/** What joins the letter before it: accents, and the later parts of a Korean syllable. */
const JOINING = /[\p{M}\u1160-\u11ff]*/uy;

/** For each of these places in the text the one that it has once the accents are part of their letters. */
function typedPlaces(text: string, offsets: readonly number[]): ReadonlyMap<number, number> {
  const places = new Map<number, number>();
  let [end, length] = [0, 0];
  for (const offset of offsets.toSorted((a, b) => a - b)) {
    if (offset > end) {
      JOINING.lastIndex = offset;
      const next = offset + (JOINING.exec(text)?.[0].length ?? 0);
      length += text.slice(end, next).normalize("NFC").length;
      end = next;
    }
    places.set(offset, length);
  }
  return places;
}

export function checkedText({ t, ms = [] }: RichText, keepsLines: boolean): RichText {
  // One character for one, so that the marks stay in place.
  const text = t.replace(/[\p{Cc}\u2028\u2029]/gu, (sign) => (keepsLines && sign === "\n" ? sign : " "));
  const ranges = ms.map((range) =>
    range.marks.link
      ? { ...range, marks: { ...range.marks, link: safeLink(range.marks.link) ?? null } }
      : range,
  );
  // Macs write an accent behind its letter. Nobody's search would find that, and a name would be two.
  const typed = text.normalize("NFC");
  if (typed === text) return normaliseRichText(text, ranges);
  const places = typedPlaces(
    text,
    ranges.flatMap(({ start, end }) => [start, end]),
  );
  return normaliseRichText(
    typed,
    ranges.map(({ start, end, marks }) => ({ start: places.get(start)!, end: places.get(end)!, marks })),
  );
}

function checkedParagraph(paragraph: Paragraph): Paragraph {
  const keepsLines = paragraph.kind === ":dual" || Boolean(paragraph.kind?.startsWith(":outline/"));
  const texts = allRichTextKeys.flatMap((field) => {
    const value = paragraph[field];
    return value ? [[field, checkedText(value, keepsLines)] as const] : [];
  });
  const level = paragraph["indent-level"];
  return {
    ...paragraph,
    ...Object.fromEntries(texts),
    ...(level && { "indent-level": Math.min(MOST_INDENT, level) }),
  };
}

const headingsOfScreenplays = new Map<Keyword, Keyword>([
  [":start-act", ":heading-1"],
  [":scene", ":heading-2"],
]);

/** A screenplay as headings and text. */
function asProse(paragraph: Paragraph): readonly Paragraph[] {
  const { kind, content } = paragraph;
  if (kind === ":dual") return breakDualDialogue(paragraph).flatMap(asProse);
  if (kind === ":image" || !lookup(screenplayElementTable, kind)) return [paragraph];
  return [newParagraph(headingsOfScreenplays.get(kind) ?? ":general", { content })];
}

/** Lines that are typed as headings: "CHAPTER ONE", "Part II: The Mill". Any other word would make it a sentence. */
const CHAPTER =
  /^(?:(chapter|part|chapitre|partie|kapitel|teil|cap[ií]tulo|parte) [\p{L}\d-]+(?:(?::| ?[–—]| - ).*)?|prolog(?:ue)?|[eé]pilog(?:ue)?)$/iu;
const chapterIn = (paragraph: Paragraph | undefined) => CHAPTER.exec(paragraph?.content?.t.trim() ?? "");

function withTypedHeading(paragraph: Paragraph, index: number, all: readonly Paragraph[]): Paragraph {
  const chapter = paragraph.kind === ":general" && chapterIn(paragraph);
  if (!chapter) return paragraph;
  // In a typed table of contents the next line begins alike.
  const [word, next] = [chapter, chapterIn(all[index + 1])].map((found) => found?.[1]?.toLowerCase());
  return word && word === next ? paragraph : { ...paragraph, kind: ":heading-1" };
}

/** So many letters fit on a title page above the title. */
const MOST_ABOVE_TITLE = 500;

/** A document has no title page, so its words stand at the top. */
function proseOf({ paragraphs, fields, info, ...file }: ReadFile, name: string): Paragraph[] {
  const isCustom = ({ kind }: Paragraph) => has(file["custom-elements"], kind);
  const page = info?.["title-page"];
  const front = [
    fields?.subtitle,
    info?.["written-by"],
    fields?.["written-by"],
    page?.source?.t,
    page?.["contact-left"]?.t,
    page?.contact?.t,
  ];
  const lines = front.flatMap((text) => text?.split("\n") ?? []).filter(Boolean);
  const given = [
    ...lines.map((t) => newParagraph(":general", { content: { t } })),
    ...paragraphs.flatMap((each) => asProse(isCustom(each) ? { ...each, kind: ":action" } : each)),
  ];
  const hasHeadings = given.some(({ kind }) => headingLevel(kind));
  const found = hasHeadings ? given : given.map(withTypedHeading);
  // An author or a university may stand above it. Where there are several, or below a text, they are chapters.
  const [title, ...others] = found.filter(({ kind }) => kind === ":title");
  const above = title ? found.slice(0, found.indexOf(title)) : [];
  const isFront = above.reduce((size, { content }) => size + (content?.t.length ?? 0), 0) < MOST_ABOVE_TITLE;
  const isWhole = isFront && others.length === 0 && !above.some(({ kind }) => headingLevel(kind));
  const all = title && isWhole ? [title, ...found.filter((each) => each !== title)] : found;
  const [top] = all;
  const isTitled =
    top?.kind === ":title" ||
    (top?.kind === ":heading-1" && comparableTitle(top.content?.t ?? "") === comparableTitle(name));
  const [first, ...rest] = isTitled
    ? [{ ...top, kind: ":title" as const }, ...all.slice(1)]
    : [newParagraph(":title", { content: { t: name } }), ...all];
  const body = rest.map(
    (each): Paragraph => (each.kind === ":title" ? { ...each, kind: ":heading-1" } : each),
  );
  return [first!, ...(body.length > 0 ? body : [newParagraph(":general")])];
}

const idsOf = (paragraphs: readonly Paragraph[]) => paragraphs.map(({ id }) => id);

const stashItem = (paragraphs: readonly Paragraph[], accountId: string, fields: NewFields): Paragraph =>
  newParagraph(":stash-item", {
    "paragraph-order": idsOf(paragraphs),
    "stashed-at": new Date(),
    "stashed-by": accountId,
    "beat-ids": setOf(),
    ...fields,
  });

type Stash = { readonly items: readonly Paragraph[]; readonly paragraphs: readonly Paragraph[] };

/** The words that the file holds and doesn't print, as one item; nothing without any. */
function notesOf(unprinted: readonly string[], kind: Keyword, { accountId, notesTitle }: Importer): Stash {
  const lines = unprinted.flatMap((text) => text.split("\n")).filter((line) => line.trim());
  const notes = lines.map((line) => newParagraph(kind, { content: { t: line.trim() } }));
  const item = stashItem(notes, accountId, { "stash-title": notesTitle || "Notes from the import" });
  return notes.length > 0 ? { items: [item], paragraphs: notes } : { items: [], paragraphs: [] };
}

/** Cut scenes lie in the stash as if they had been omitted here, each linked with the heading in its place. */
function withOmittedScenes({ paragraphs, omitted }: ReadFile, accountId: string) {
  const items = new Map(
    Array.from(omitted ?? [], ([id, scene]) => {
      const item = stashItem(scene, accountId, { "omitted?": true, "placeholder-id": id });
      const links = { "omitted?": true, "omitted-scene-id": scene[0]!.id, "placeholder-for-stash": item.id };
      return [id, { item, links }] as const;
    }),
  );
  return {
    script: paragraphs.map((each) => ({ ...each, ...items.get(each.id)?.links })),
    items: Array.from(items.values(), ({ item }) => item),
    paragraphs: [...(omitted?.values() ?? [])].flat(),
  };
}

export type Importer = {
  readonly flavour: FlavourId;
  readonly accountId: string;
  readonly title: string;
  /** In the language of the writer. */
  readonly notesTitle?: string;
  readonly cutsTitle?: string;
};

export function documentOf(given: ReadFile, importer: Importer): Document {
  const { flavour, accountId, title } = importer;
  const isDocument = flavour === "plumetta";
  const file = isDocument ? given : { ...given, ...withPaddedNumbers(given) };
  const { beats = [], footnotes = [], unprinted = [], cuts = [] } = file;
  const suggested =
    cuts.length > 0 ? [importer.cutsTitle || "Suggested changes: [deleted], {added}", ...cuts] : [];
  const cut = withOmittedScenes(file, accountId);
  const cutWords = isDocument ? cut.paragraphs.map(({ content }) => content?.t ?? "") : [];
  const hasWords = file.paragraphs.some(
    (each) => each.kind === ":image" || allRichTextKeys.some((field) => each[field]?.t.trim()),
  );
  const notes = notesOf(
    [...suggested, ...unprinted, ...cutWords],
    isDocument ? ":general" : ":action",
    importer,
  );
  if (!hasWords && notes.items.length + beats.length === 0 && !file.fields?.title)
    throw new UnreadableFile("it has no text");
  const script = cut.script.length > 0 ? cut.script : [newParagraph(":scene")];
  const main = isDocument ? proseOf(file, file.fields?.title || title) : script;
  const stash = isDocument ? [notes] : [notes, cut];
  const empty = firstDocument(flavour);
  const hasActs = main.some(({ kind }) => kind === ":start-act" || kind === ":end-act");
  return {
    ...empty,
    paragraphs: dictById([
      ...[...main, ...beats, ...footnotes],
      ...stash.flatMap(({ items, paragraphs }) => [...items, ...paragraphs]),
    ]),
    "paragraph-order": idsOf(main),
    footnotes: idsOf(footnotes),
    stash: stash.flatMap(({ items }) => idsOf(items)),
    outline: { ...empty.outline, beats: idsOf(beats) },
    ...(!isDocument && file["custom-elements"] && { "custom-elements": file["custom-elements"] }),
    format: { ...empty.format, ...(!isDocument && file.format), ...(hasActs && { template: ":tv" }) },
  };
}

const UUID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi;

/**
 * A document as somebody wrote it down, without what is the service's own but for the `kept` fields. `soundDocument`
 * has yet to look at it.
 */
export function foreignDocument(value: unknown, flavour: FlavourId, kept: readonly Keyword[] = []): Document {
  const given = getIn(value, [":document"]) ?? value;
  if (!Array.isArray(getIn(given, [":paragraph-order"]))) throw new UnreadableFile("it holds no document");
  const isOurs = (field: Keyword) => isServiceField(field) && !kept.includes(field);
  const fields = Object.entries(given as object).filter(([key]) => !isOurs(keywordOf(key)));
  return { ...firstDocument(flavour), ...Object.fromEntries(fields) };
}

/** A document in its printed form, under fresh ids. */
export function printedDocument(text: string, flavour: FlavourId): Document {
  const ids = new Map<string, string>();
  const fresh = (id: string) => ids.get(id) ?? ids.set(id, newId()).get(id)!;
  return foreignDocument(receive(encode(read(text.replace(UUID, fresh)))), flavour);
}

function hasSoundOrders(document: Document): boolean {
  const ids = allOrderPaths(document).flatMap((path) => orderIds({ document }, path));
  const isThere = (id: Paragraph["id"]) => isKeyword(lookup(document.paragraphs, id)?.kind);
  const main = document["paragraph-order"];
  return main.length > 0 && new Set(main).size === main.length && ids.every(isThere);
}

/** With links and texts checked as pasted ones are. Each paragraph is a step. */
export function* soundInSteps(document: Document): Generator<undefined, Document> {
  const unsound = new UnreadableFile("it holds something that no page can show");
  if (size(document.paragraphs) > MOST_PARAGRAPHS) throw new UnreadableFile("it is too long");
  if (!hasSoundSettings(document)) throw unsound;
  const checked: [Paragraph["id"], Paragraph][] = [];
  for (const [id, each] of entries(document.paragraphs)) {
    if (!isSoundParagraph(each) || !isStorable(each) || (each.id ?? id) !== id) throw unsound;
    checked.push([id, checkedParagraph(each)]);
    yield;
  }
  if (!hasSoundOrders(document)) throw unsound;
  return { ...document, paragraphs: dict(checked) };
}

export const soundDocument = (document: Document): Document => finishAtOnce(soundInSteps(document));
