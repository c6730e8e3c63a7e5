// Finds breaches of screenplay form in the main order.
import { equal, type Keyword, setOf, type ValueSet, values } from "@model/data";
import { nameKey } from "@model/document/letter-case";
import { type HoldsDocument, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { allRichTextKeys } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";

export type IssueId =
  | ":blank-line"
  | ":starts-with-space"
  | ":same-subsequent-char"
  | ":contains-parens"
  | ":dialogue-without-char"
  | ":char-without-dialogue"
  | ":parens-not-followed-by-dialogue"
  | ":parens-invalid-previous"
  | ":parenthetical-not-in-parens"
  | ":empty-beat-scenes";

export type Issue = {
  readonly "issue-id": IssueId;
  /** Where the writer is taken, and what a fix acts on. */
  readonly "paragraph-id": ParagraphId;
  readonly "paragraph-ids": ValueSet<ParagraphId>;
  /** For the placeholders of the message. */
  readonly args?: readonly number[];
};

export const textOf = (paragraph: Paragraph): string => paragraph.content?.t ?? "";

const isSpeech = (kind: Keyword | undefined): boolean => kind === ":parens" || kind === ":dialogue";

const otherTexts = allRichTextKeys.filter((key) => key !== "content");

/** Deleting it would lose nothing. */
const isBlank = (paragraph: Paragraph): boolean =>
  textOf(paragraph).trim() === "" &&
  !otherTexts.some((field) => paragraph[field]?.t.trim()) &&
  ![...values(paragraph.translations)].some((translated) => translated?.t.trim()) &&
  ![":image", ":video", ":citation"].includes(paragraph.kind);

/** From the first "(" to the last ")" of its line. */
export function parentheticalSpan(text: string): readonly [start: number, end: number] | undefined {
  if (!text.includes("(")) return undefined;
  let offset = 0;
  for (const line of text.split("\n")) {
    const [start, last] = [line.indexOf("("), line.lastIndexOf(")")];
    if (start >= 0 && last > start) return [offset + start, offset + last + 1];
    offset += line.length + 1;
  }
  return undefined;
}

/** The cue that names the same speaker again, with nothing but their speech in between. */
export function repeatedCue(paragraphs: readonly Paragraph[], index: number): Paragraph | undefined {
  let next = index + 1;
  while (isSpeech(paragraphs[next]?.kind)) next++;
  const [cue, repeated] = [paragraphs[index]!, paragraphs[next]];
  if (next === index + 1 || repeated?.kind !== ":character") return undefined;
  return nameKey(textOf(cue)) === nameKey(textOf(repeated)) ? repeated : undefined;
}

export const issueAt = (issueId: IssueId, id: ParagraphId, ...others: readonly ParagraphId[]): Issue => ({
  "issue-id": issueId,
  "paragraph-id": id,
  "paragraph-ids": setOf([id, ...others]),
});

function addIssuesAt(paragraphs: readonly Paragraph[], index: number, issues: Issue[]): void {
  const paragraph = paragraphs[index]!;
  const { id, kind } = paragraph;
  const text = textOf(paragraph);
  const [previous, next] = [paragraphs[index - 1]?.kind, paragraphs[index + 1]?.kind];
  const add = (issueId: IssueId, ...others: readonly ParagraphId[]) =>
    issues.push(issueAt(issueId, id, ...others));

  // The only paragraph stays, so that there is one to type in.
  if (kind !== ":scene" && paragraphs.length > 1 && isBlank(paragraph)) add(":blank-line");
  if (text.startsWith(" ") && text.trim() !== "") add(":starts-with-space");
  if (kind === ":character") {
    const repeated = repeatedCue(paragraphs, index);
    if (repeated) add(":same-subsequent-char", repeated.id);
    if (!isSpeech(next)) add(":char-without-dialogue");
  } else if (kind === ":dialogue") {
    if (parentheticalSpan(text)) add(":contains-parens");
    if (!isSpeech(previous) && previous !== ":character") add(":dialogue-without-char");
  } else if (kind === ":parens") {
    if (next !== ":dialogue") add(":parens-not-followed-by-dialogue");
    if (previous !== ":dialogue" && previous !== ":character") add(":parens-invalid-previous");
    if (!text.startsWith("(") || !text.endsWith(")")) add(":parenthetical-not-in-parens");
  }
}

/** While changes are shown, the order also holds paragraphs that are gone. */
export const checkedParagraphs = (state: HoldsDocument): readonly Paragraph[] =>
  orderParagraphs(state).filter((paragraph) => !paragraph.del);

export function checkFormat(state: HoldsDocument): readonly Issue[] {
  const paragraphs = checkedParagraphs(state);
  const issues: Issue[] = [];
  for (let index = 0; index < paragraphs.length; index++) addIssuesAt(paragraphs, index, issues);
  const empty = paragraphs.filter((each) => each.kind === ":scene" && each["beat-id"] && isBlank(each));
  if (!empty[0]) return issues;
  const ids = setOf(empty.map(({ id }) => id));
  return [
    ...issues,
    { ...issueAt(":empty-beat-scenes", empty[0].id), "paragraph-ids": ids, args: [empty.length] },
  ];
}

const placeOf = (issue: Issue): string => issue["issue-id"] + issue["paragraph-id"];

export const indexOfIssue = (issues: readonly Issue[], issue: Issue | null | undefined): number =>
  issue
    ? issues.findIndex((each) => each["paragraph-id"] === issue["paragraph-id"] && equal(each, issue))
    : -1;

/** Keeps the writer's place: the first of the wanted issues that is still there, else the first of all. */
export function issueToShow(issues: readonly Issue[], wanted: readonly Issue[]): Issue | undefined {
  const byPlace = new Map(issues.map((issue) => [placeOf(issue), issue]));
  const kept = wanted.find((issue) => equal(byPlace.get(placeOf(issue)), issue));
  return kept ? byPlace.get(placeOf(kept)) : issues[0];
}
