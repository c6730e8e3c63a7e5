import { type Dict, equal, getIn, has, indexOfId, type Keyword, keys, remembered } from "@model/data";
import { nameKey } from "./letter-case";
import { type HoldsDocument, type OrderPath, orderIds, type Paragraph, paragraphById } from "./paragraph";
import { emptyRichText, type Field, type ParagraphId, type RichText } from "./rich-text";

/** More than a person writes in one paragraph. The service takes no longer ones, and a page could hardly draw them. */
export const LONGEST_TEXT = 6_000_000;

type WithFields = { readonly content?: RichText; readonly title?: RichText };

export const textToRichText = (text: string | null | undefined): RichText => ({ t: text ?? "" });

const paragraphText = (paragraph: WithFields | null | undefined): string | undefined => paragraph?.content?.t;

export const paragraphTextLength = (paragraph: WithFields | null | undefined): number =>
  paragraphText(paragraph)?.length ?? 0;

const CONTENT: readonly Keyword[] = [":content"];

/** In the text only a dual dialogue has lines. Odd edits have brought them elsewhere. */
export const inOneLine = (paragraph: Paragraph): Paragraph =>
  paragraph.kind !== ":dual" && paragraph.content?.t?.includes("\n")
    ? { ...paragraph, content: { ...paragraph.content, t: paragraph.content.t.replaceAll("\n", " ") } }
    : paragraph;

/** Where a field stands inside its paragraph; no field means the content. */
export const fieldPath = (field: Field | null | undefined): readonly string[] =>
  !field ? CONTENT : typeof field === "string" ? [field] : field;

export const isSameField = (a: Field | null | undefined, b: Field | null | undefined): boolean =>
  a === b || equal(fieldPath(a), fieldPath(b));

/** Empty where the paragraph has none. Safe for the fields that hold text. */
export const fieldValue = (paragraph: object | null | undefined, field?: Field | null): RichText =>
  (getIn(paragraph, fieldPath(field)) as RichText | null | undefined) ?? emptyRichText;

export function fieldTextLength(paragraph: object | null | undefined, field?: Field | null): number {
  const text = getIn(paragraph, [...fieldPath(field), ":t"]);
  return typeof text === "string" ? text.length : 0;
}

/** What lists call a paragraph: its title, or its text. */
export const paragraphTitleText = (paragraph: WithFields): string | undefined =>
  paragraph.title?.t ?? paragraph.content?.t;

export const paragraphIntId = (paragraph: Pick<Paragraph, "int-id">): string | undefined =>
  paragraph["int-id"]?.toString();

const namesByKey = remembered(
  (names: Dict<string, unknown>): ReadonlyMap<string, string> =>
    new Map(Array.from(keys(names), (name) => [nameKey(name), name])),
);

/** The name as the analysis spells it, if it has figures of it. */
export const nameAmong = (speakers: Dict<string, unknown> | undefined, name: string): string =>
  !speakers || has(speakers, name) ? name : (namesByKey(speakers).get(nameKey(name)) ?? name);

type CharacterCard = Pick<Paragraph, "script-name" | "title">;

/** What cues may call a character: its script name, else what its card is called. */
const cueNames = (card: CharacterCard | null | undefined): readonly string[] =>
  [card?.["script-name"], card?.title?.t].flatMap((name) => name?.trim().toLowerCase() || []);

/** The key of a character's figures in the analysis. */
export function characterLookupName(
  card: CharacterCard | null | undefined,
  speakers?: Dict<string, unknown>,
): string | undefined {
  const names = cueNames(card).map((name) => nameAmong(speakers, name));
  return names.find((name) => has(speakers, name)) ?? names[0];
}

/** What a character's card that is called otherwise now needs as its script name: "Jon Berg" is still JON in the script. */
export function keptCueName(
  before: CharacterCard,
  now: CharacterCard,
  speakers: Dict<string, unknown> | undefined,
): string | undefined {
  const speaks = ({ title }: CharacterCard) => has(speakers, characterLookupName({ title }, speakers) ?? "");
  return !now["script-name"] && speaks(before) && !speaks(now) ? before.title?.t : undefined;
}

/** The card of whoever speaks under this name. */
export function cardOfSpeaker<Card extends CharacterCard>(
  cards: readonly Card[],
  speaker: string,
): Card | undefined {
  const isCalled = (name: string | undefined) => nameKey(name ?? "") === nameKey(speaker);
  return (
    cards.find((card) => isCalled(cueNames(card)[0])) ?? cards.find((card) => isCalled(cueNames(card)[1]))
  );
}

/** A note, a card or another entry of a list, as opposed to a line of text: its kind tells what it is. */
export const isRecordKind = ({ kind }: Pick<Paragraph, "kind">): boolean =>
  /^:(document|outline|production|schedule|tasks)\/|^:(footnote|note|reference|stash-item)$/.test(kind);

export const isOutlineKind = ({ kind }: Pick<Paragraph, "kind">): boolean => kind.startsWith(":outline/");

/** Its title, or else the part that it plays in the structure. */
export const nameOfBeat = ({ title, role }: Pick<Paragraph, "title" | "role">): string =>
  title?.t.trim() || role || "";

/** What a note or board item is called. A note that is attached to a card has the card's title. */
export function itemDisplayText(
  lookUp: (id: ParagraphId) => Paragraph | undefined,
  itemOrId: Paragraph | ParagraphId | null | undefined,
  { "return-blank?": returnsBlank }: { readonly "return-blank?"?: boolean } = {},
): string {
  const item = typeof itemOrId === "string" ? lookUp(itemOrId) : itemOrId;
  const card = item?.["card-id"] ? lookUp(item["card-id"]) : undefined;
  return nameOfBeat(card ?? item ?? {}) || (returnsBlank ? "" : "Untitled");
}

/** The footnotes that the paragraphs refer to, in the order of the text. A marker that was copied leads to the same one. */
export const footnoteIds = (paragraphs: readonly Pick<Paragraph, "content">[]): readonly ParagraphId[] => [
  ...new Set(
    paragraphs.flatMap(({ content }) =>
      (content?.ms ?? []).flatMap(({ marks }) => (marks.footnote ? [marks.footnote] : [])),
    ),
  ),
];

/** Copies carry no page lock. */
export function withoutLockedPage(paragraph: Paragraph): Paragraph {
  if (paragraph["locked-page"] === undefined) return paragraph;
  const { "locked-page": _, ...rest } = paragraph;
  return rest;
}

/** The last cue before the paragraph in the order that holds it. */
export function previousCharacterParagraph(
  state: HoldsDocument,
  paragraph: Pick<Paragraph, "id">,
  path?: OrderPath,
): Paragraph | undefined {
  const ids = orderIds(state, path);
  for (let index = indexOfId(ids, paragraph.id) - 1; index >= 0; index--) {
    const before = paragraphById(state, ids[index]);
    if (before?.kind === ":character") return before;
  }
  return undefined;
}

/** Whether this speech goes on with a sentence that a parenthetical has interrupted: "I never (beat) said that". */
export function goesOnFromAbove(state: HoldsDocument, id: ParagraphId): boolean {
  if (paragraphById(state, id)?.kind !== ":dialogue") return false;
  const order = orderIds(state);
  const at = indexOfId(order, id);
  const [speech, parens] = [at - 2, at - 1].map((index) => paragraphById(state, order[index]));
  const isOpen = /[\p{L}\p{N},]\s*$/u.test(speech?.content?.t ?? "");
  return parens?.kind === ":parens" && speech?.kind === ":dialogue" && isOpen;
}
