import type { Keyword } from "@model/data";
import type { Paragraph } from "./paragraph";
import { parseSceneHeading, type SceneParts } from "./screenplay/scene-heading";

type CharacterParts = {
  readonly "character/name": string;
  /** With its opening bracket: "(v.o.)". */
  readonly "character/direction": string;
};

export type ParagraphParts = Partial<CharacterParts & SceneParts>;

export function characterParts(text: string): CharacterParts {
  const lower = text.toLowerCase();
  const bracket = lower.search(/[(（]/);
  return bracket < 0
    ? { "character/name": lower.trim(), "character/direction": "" }
    : { "character/name": lower.slice(0, bracket).trim(), "character/direction": lower.slice(bracket) };
}

/** Parts keep the spaces around them; readers trim. */
export function sceneParts(text: string, times?: readonly string[]): SceneParts {
  const parts = parseSceneHeading(text, times);
  const location = parts["scene/location"];
  if (parts["scene/sub-location"].trim() || !location.includes(" / ")) return parts;
  const slash = location.indexOf("/");
  return {
    ...parts,
    "scene/location": location.slice(0, slash),
    "scene/sub-location": location.slice(slash + 1),
  };
}

/** What a text of this kind says, by part: a cue's name and direction, a heading's place and time. */
export function partsForText(kind: Keyword, text: string, times?: readonly string[]): ParagraphParts {
  if (kind === ":character") return characterParts(text);
  if (kind === ":scene") return sceneParts(text, times);
  return {};
}

/** The rich-text fields of all kinds, as they are read: a name before its speech, and left before right. */
export const allRichTextKeys = ["title", "character", "content", "right-character", "right-content"] as const;

export type RichTextKey = (typeof allRichTextKeys)[number];

const CONTENT: readonly RichTextKey[] = ["content"];
const TITLE_AND_CONTENT: readonly RichTextKey[] = ["title", "content"];

const fieldsByKind: { readonly [kind: string]: readonly RichTextKey[] } = {
  ":dual": ["content", "character", "right-content", "right-character"],
  ":document/note": ["title"],
  ":outline/beat": TITLE_AND_CONTENT,
  ":outline/plot": TITLE_AND_CONTENT,
  ":outline/character": TITLE_AND_CONTENT,
  ":outline/location": TITLE_AND_CONTENT,
};

/** The rich-text fields of a paragraph, in order. */
export const richTextKeys = ({ kind }: Pick<Paragraph, "kind">): readonly RichTextKey[] =>
  Object.hasOwn(fieldsByKind, kind) ? fieldsByKind[kind]! : CONTENT;

/** Words or signs in all that the paragraph says: a dual dialogue has two speeches. */
export const countIn = (
  paragraph: Pick<Paragraph, "kind" | RichTextKey>,
  count: (text: string) => number,
): number => richTextKeys(paragraph).reduce((sum, key) => sum + count(paragraph[key]?.t ?? ""), 0);
