// What the model gets to see of a draft.
import type { Message } from "@model/ai/chat";
import { isRecord } from "@model/data";
import { orderIds, orderParagraphs } from "@model/document/paragraph";
import { passageIds } from "@model/document/passages";
import { markSegments, type ParagraphId, type RichText } from "@model/document/rich-text";
import type { HoldsOutline } from "@model/outline/beat-ops";
import { headingIds } from "@model/outline/contents-drops";
import { wholeSectionIds } from "@model/outline/outline";
import { referenced, textOf } from "@service/outline/prompts";
import { askForJson, WrongAnswer } from "../ask-for-json";
import type { Model } from "../model";

type Fitted = { readonly text: string; readonly isCut: boolean };

export const CUT_WARNING = "The text is too long for the AI model, which has read only its beginning.";

/** Cut at a paragraph, unless the first one is too long by itself. */
export function fitted(text: string, room: number): Fitted {
  if (text.length <= room) return { text, isCut: false };
  const end = text.lastIndexOf("\n", room);
  return { text: text.slice(0, end > 0 ? end : room), isCut: true };
}

/** Half an emoji would not survive being stored. */
export const shortened = (title: string, length: number): string => [...title].slice(0, length).join("");

/** The newest messages that fit, beginning with one of the writer's. */
export function recentHistory(history: readonly Message[], room: number): readonly Message[] {
  const short = history.map((message) => ({ ...message, content: message.content.slice(0, room / 2) }));
  let left = room;
  const tooOld = short.findLastIndex(({ content }) => {
    left -= content.length;
    return left < 0;
  });
  const first = short.findIndex(({ role }, index) => index > tooOld && role === "user");
  return first < 0 ? [] : short.slice(first);
}

const MOST_REFERENCES = 20;

const referencesOf = ({ ms = [] }: RichText) => ms.flatMap(({ marks }) => marks["container-ref"] ?? []);

/** The command with each reference as its name. */
export const commandText = (state: HoldsOutline, command: RichText): string =>
  markSegments(
    (text, { "container-ref": target }) => (target ? `[${referenced(state, target, 0).name}]` : text),
    command,
  ).join("");

/** What the command refers to. Without a reference the text itself, if `hasText`. */
export function contextOf(state: HoldsOutline, command: RichText, room: number, hasText: boolean): Fitted {
  const named = referencesOf(command).slice(0, MOST_REFERENCES);
  const targets = named.length === 0 && hasText ? [{ kind: ":document" } as const] : named;
  const parts = targets.map((target) => {
    const { name, text } = referenced(state, target, room / targets.length);
    return fitted(`[${name}]:\n${text}`, room / targets.length);
  });
  return { text: parts.map(({ text }) => text).join("\n\n"), isCut: parts.some(({ isCut }) => isCut) };
}

export type Section = { readonly name: string; readonly ids: readonly ParagraphId[] };

/** A scene, or a heading with all below it. */
const sectionsOf = (state: HoldsOutline): Section[] =>
  orderParagraphs(state, null, headingIds(state)).map(({ id, content }) => ({
    name: content?.t || "Untitled",
    ids: passageIds(state, id),
  }));

const sectionsShape = {
  type: "object",
  properties: { sections: { type: "array", items: { type: "integer" } } },
  required: ["sections"],
};

const joined = (sections: readonly Section[]): Section => ({
  name: sections.map(({ name }) => `"${name}"`).join(", "),
  ids: [...new Set(sections.flatMap(({ ids }) => ids))],
});

/** The sections that the command refers to; else the model chooses from the headings. */
export async function identifySection(
  state: HoldsOutline,
  command: RichText,
  history: readonly Message[],
  model: Model,
  signal: AbortSignal,
): Promise<Section> {
  const referred = referencesOf(command)
    .filter(({ kind }) => kind === ":document-section")
    .map((target) => ({
      name: referenced(state, target, 0).name,
      ids: target["paragraph-id"] ? wholeSectionIds(state, target["paragraph-id"]) : [],
    }));
  if (referred.length > 0) return joined(referred);
  const whole = { name: "the whole text", ids: orderIds(state) };
  const sections = sectionsOf(state);
  if (sections.length < 2) return whole;
  const each = Math.max(20, model.contextCharacters / 2 / sections.length - 8);
  const lines = sections.map(
    ({ ids }, index) =>
      `${index + 1}: ${textOf(state, ids.slice(0, 6)).replaceAll("\n", " / ").slice(0, each)}`,
  );
  const content = `${commandText(state, command)}\n\n<outline>\n${fitted(lines.join("\n"), model.contextCharacters / 2).text}\n</outline>`;
  const system =
    "Find the sections of the outline that the user's request is about, and give their numbers. Give an empty list when it is about the whole document or names no part of it.";
  const messages = [...history, { role: "user", content } as const];
  const chosen = await askForJson(
    model,
    { use: "default", system, messages, shape: sectionsShape, signal },
    (json) => {
      const numbers = isRecord(json) && json["sections"];
      if (
        !Array.isArray(numbers) ||
        !numbers.every((number) => Number.isInteger(number) && sections[number - 1])
      )
        throw new WrongAnswer('"sections" must list numbers of the outline.');
      return sections.filter((_, index) => numbers.includes(index + 1));
    },
  );
  return chosen.length > 0 ? joined(chosen) : whole;
}
