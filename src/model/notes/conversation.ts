// A note is a conversation: what the writer wrote, and what the assistant answered.
import type { Message } from "@model/ai/chat";
import { newParagraph } from "@model/document/new-paragraph";
import type { HoldsDocument, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { paragraphsToMarkdown } from "@model/files/markdown-writer";
import { bodyOf, noteById } from "./note-ops";
import type { NoteOrigin } from "./types";

export const isAiAnswer = (paragraph: Paragraph): boolean =>
  Boolean(paragraph["ai-answer?"]) || paragraph.kind === ":research/answer";

const headingOf = (note: Paragraph): Paragraph[] =>
  note.title?.t.trim() ? [newParagraph(":heading-1", { content: note.title })] : [];

/** What led to a passage, the oldest note first. */
function originContext(
  state: HoldsDocument,
  origin: NoteOrigin | null | undefined,
  seen: readonly ParagraphId[],
): Paragraph[] {
  const note = noteById(state, origin?.["note-id"]);
  if (!note || seen.includes(note.id)) return [];
  const body = bodyOf(state, note.id);
  const passage = body.findIndex(({ id }) => id === origin?.["paragraph-id"]);
  const end =
    passage < 0 ? -1 : body.findIndex((paragraph, index) => index >= passage && !isAiAnswer(paragraph));
  return [
    ...originContext(state, note.origin, [...seen, note.id]),
    ...headingOf(note),
    ...(end < 0 ? body : body.slice(0, end)),
  ];
}

const asProse = (paragraph: Paragraph): Paragraph =>
  paragraph.kind.startsWith(":research/") ? { ...paragraph, kind: ":general" } : paragraph;

/** Each run of answers, and each run between them, is one message. */
function chatMessages(state: HoldsDocument, paragraphs: readonly Paragraph[]): Message[] {
  const runs: Paragraph[][] = [];
  for (const paragraph of paragraphs) {
    const run = runs.at(-1);
    if (run && isAiAnswer(run[0]!) === isAiAnswer(paragraph)) run.push(paragraph);
    else runs.push([paragraph]);
  }
  return runs.flatMap((run): Message[] => {
    const content = paragraphsToMarkdown({ document: state.document }, run.map(asProse)).trim();
    return content ? [{ role: isAiAnswer(run[0]!) ? "assistant" : "user", content }] : [];
  });
}

export const conversationOf = (state: HoldsDocument, note: Paragraph): Message[] =>
  chatMessages(state, [
    ...originContext(state, note.origin, [note.id]),
    ...headingOf(note),
    ...bodyOf(state, note.id),
  ]);
