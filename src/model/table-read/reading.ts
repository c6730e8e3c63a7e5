// What is read, and in whose voice. Window and service must come to the same request, or no clip ever matches.
import { type Dict, indexOfId, type Keyword, lookup, values } from "@model/data";
import { distinctNames } from "@model/document/letter-case";
import {
  type HoldsDocument,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { characterParts } from "@model/document/paragraph-parts";
import { cardOfSpeaker } from "@model/document/paragraph-text";
import { type Scene, scenesIn } from "@model/document/passages";
import { markSegments, type ParagraphId, type RichText } from "@model/document/rich-text";
import { dualSpeeches, isDialoguePart } from "@model/document/screenplay/dual-dialogue";
import { parseSceneHeading } from "@model/document/screenplay/scene-heading";
import { listPath } from "@model/outline/cards";
import { type CardVoices, type Narrator, narratorKey, type VoiceProvider, voiceKey } from "./voices";

export type AudioRequest = CardVoices & {
  readonly text: string;
  readonly parens: string | null;
  /** Of the second speaker in a dual dialogue. */
  readonly "right-voice-id"?: string;
};

export type AudioRecord = AudioRequest & {
  readonly "audio-id": string;
  readonly "made-at"?: Date;
  readonly "usage-policy-error?"?: boolean;
  readonly error?: { readonly message: string | null; readonly at: Date } | null;
};

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** A character card's voices; of any other paragraph its clips by audio id. */
    readonly tts?: CardVoices | Dict<string, AudioRecord> | null;
  }
}

export type Reading = HoldsDocument & {
  readonly provider: VoiceProvider;
  readonly narrator: Narrator | undefined;
};

export type Vocalized = ":all" | ":scene" | ":dialogues";

// Safe, both: the kind decides which of the two a paragraph holds.
export const voicesOfCard = (card: Paragraph | undefined) =>
  (card?.tts ?? undefined) as CardVoices | undefined;
export const audioRecordsOf = (paragraph: Paragraph | undefined) =>
  (paragraph?.tts ?? undefined) as Dict<string, AudioRecord> | undefined;

function spokenHeading(heading: string): string {
  const parts = parseSceneHeading(heading);
  const kind = parts["scene/ie-kind"];
  const place = { "": "", int: "interior", ext: "exterior", "i/e": "interior and exterior" }[kind];
  const before = [place, parts["scene/location"], parts["scene/sub-location"]].map((part) => part.trim());
  return [...before.filter(Boolean), parts["scene/time-of-day"].trim()].join(", ");
}

/** The sign of a footnote would be read out as a word. */
const withoutFootnotes = (value: RichText | undefined): string =>
  value ? markSegments((text, marks) => (marks.footnote ? "" : text), value).join("") : "";

/** A dual dialogue has a line for each speech. */
export function spokenText(paragraph: Paragraph): string {
  if (paragraph.kind === ":scene") return spokenHeading(paragraph.content?.t ?? "");
  if (paragraph.kind !== ":dual") return withoutFootnotes(paragraph.content);
  return dualSpeeches(paragraph)
    .map(({ spoken }) => spoken.join(" "))
    .join("\n");
}

export const hasWordsToRead = (paragraph: Paragraph): boolean => spokenText(paragraph).trim() !== "";

const speeches: readonly Keyword[] = [":dialogue", ":dual"];
const readKinds: Readonly<Record<Vocalized, readonly Keyword[]>> = {
  ":all": [":scene", ":action", ":shot", ":transition", ...speeches],
  ":scene": [":scene", ":action", ...speeches],
  ":dialogues": speeches,
};

export function readableParagraphs(state: HoldsDocument, vocalized: Vocalized = ":all"): ParagraphId[] {
  const kinds = readKinds[vocalized] ?? speeches;
  return orderParagraphs(state)
    .filter((paragraph) => kinds.includes(paragraph.kind) && hasWordsToRead(paragraph))
    .map(({ id }) => id);
}

/** The paragraphs above this one in the text, the nearest first. */
function* above(state: HoldsDocument, id: ParagraphId): Generator<Paragraph> {
  const order = orderIds(state);
  for (let index = indexOfId(order, id) - 1; index >= 0; index--) {
    const paragraph = paragraphById(state, order[index]);
    if (paragraph) yield paragraph;
  }
}

const sceneWith = (state: HoldsDocument, id: ParagraphId | undefined): Scene | undefined =>
  scenesIn(orderParagraphs(state)).find(({ paragraphs }) => paragraphs.some((each) => each.id === id));

export const sceneOf = (state: HoldsDocument, id: ParagraphId): ParagraphId | undefined =>
  sceneWith(state, id)?.heading.id;

/** In lower case; nobody for what the narrator reads. */
export function speakersOf(state: HoldsDocument, paragraph: Paragraph): readonly string[] {
  if (paragraph.kind === ":dual") return dualSpeeches(paragraph).map(({ name }) => name);
  if (paragraph.kind !== ":dialogue") return [];
  for (const earlier of above(state, paragraph.id)) {
    if (isDialoguePart(earlier)) continue;
    const name = earlier.kind === ":character" && characterParts(earlier.content?.t ?? "")["character/name"];
    return name ? [name] : [];
  }
  return [];
}

export const characterCards = (state: HoldsDocument): readonly Paragraph[] =>
  orderParagraphs(state, listPath("characters"));

const cardOf = (state: HoldsDocument, name: string): Paragraph | undefined =>
  cardOfSpeaker(characterCards(state), name);

const voiceOfCard = (card: Paragraph | undefined, provider: VoiceProvider) =>
  voicesOfCard(card)?.[voiceKey(provider)] ?? undefined;

/** One for each speaker, or the narrator's. */
function paragraphVoices(reading: Reading, paragraph: Paragraph): readonly (string | undefined)[] {
  if (!speeches.includes(paragraph.kind))
    return [reading.narrator?.[narratorKey(reading.provider)] ?? undefined];
  return speakersOf(reading, paragraph).map((name) => voiceOfCard(cardOf(reading, name), reading.provider));
}

const DEFAULT_MURF_VOICE = "en-US-terrell";

export function audioRequest(reading: Reading, paragraph: Paragraph): AudioRequest {
  const [own, right] = paragraphVoices(reading, paragraph);
  const voice = own ?? (reading.provider === ":murf" ? DEFAULT_MURF_VOICE : undefined);
  const [before] = paragraph.kind === ":dialogue" ? above(reading, paragraph.id) : [];
  return {
    text: spokenText(paragraph),
    parens: before?.kind === ":parens" ? (before.content?.t ?? "") : null,
    ...(voice && { [voiceKey(reading.provider)]: voice }),
    ...(right && { "right-voice-id": right }),
  };
}

function matches(record: AudioRecord | null, request: AudioRequest): boolean {
  if (!record || record.error || record.text !== request.text) return false;
  if ((record.parens ?? null) !== request.parens) return false;
  const keys = ["voice-id", "murf-voice-id", "right-voice-id"] as const;
  return record["usage-policy-error?"] || keys.every((key) => !request[key] || request[key] === record[key]);
}

export function existingAudioId(reading: Reading, paragraph: Paragraph): string | undefined {
  const request = audioRequest(reading, paragraph);
  return [...values(audioRecordsOf(paragraph))].find((record) => matches(record, request))?.["audio-id"];
}

export const REFUSED_CLIP_PATH = "/table-reads/static/usage_policy_error.mp3";

export const audioPath = (scriptId: string, paragraph: Paragraph, audioId: string): string =>
  lookup(audioRecordsOf(paragraph), audioId)?.["usage-policy-error?"]
    ? REFUSED_CLIP_PATH
    : `/table-reads/scripts/${scriptId}/${paragraph.id}/${encodeURIComponent(audioId)}.mp3`;

/** Who speaks in these paragraphs without a card, and whose card has no voice. */
export function voiceCheck(reading: Reading, ids: readonly ParagraphId[]) {
  const names = distinctNames(
    orderParagraphs(reading, null, ids).flatMap((each) => speakersOf(reading, each)),
  );
  const cards = names.flatMap((name) => cardOf(reading, name) ?? []);
  return {
    missing: names.filter((name) => !cardOf(reading, name)),
    voiceless: cards.filter((card) => !voiceOfCard(card, reading.provider)),
  };
}

type PlaylistOptions = {
  readonly start: ParagraphId;
  readonly vocalized?: Vocalized | undefined;
  readonly staysInScene?: boolean | undefined;
  readonly isOnce?: boolean | undefined;
};

/** The paragraphs of a read in their order. A single one may be of any kind but a cue or a parenthetical. */
export function playlist(state: HoldsDocument, options: PlaylistOptions): readonly ParagraphId[] {
  const order = orderIds(state);
  const index = indexOfId(order, options.start);
  const tail = index < 0 ? [options.start] : order.slice(index);
  if (options.isOnce) {
    const isRead = (each: Paragraph) =>
      each.kind !== ":parens" && each.kind !== ":character" && hasWordsToRead(each);
    const first = orderParagraphs(state, null, tail).find(isRead);
    return first ? [first.id] : [];
  }
  // What stands before a scene is read with that.
  const isScene = (id: ParagraphId) => paragraphById(state, id)?.kind === ":scene";
  const scene = options.staysInScene
    ? (sceneWith(state, options.start) ?? sceneWith(state, tail.find(isScene)))
    : undefined;
  const last = scene?.paragraphs.at(-1)?.id;
  const readable = new Set(readableParagraphs(state, options.vocalized));
  return tail.slice(0, last ? tail.indexOf(last) + 1 : undefined).filter((id) => readable.has(id));
}
