// In a document a block and its heading have one name, wherever it is typed and whatever becomes of the two.

import { beatHoldersOf } from "@model/document/beat-links";
import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import { type Field, markSegments, type ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations, opsParagraphIds } from "@model/operations/applying/document-operations";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { exactOperations } from "@model/operations/making/exact-operations";
import { mergedText, mergingChange } from "@model/operations/text/merged-text";
import { isDelete, isInsert, respellingOf, stretchesBeside } from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { isTyping } from "@model/operations/undoing/squash";
import { leavingOut, type Undoing } from "@model/operations/undoing/undo";
import { type HoldsOutline, hasBlockColumns, isHeadingKind, type Operations } from "./beat-ops";
import { isBeat, setFieldOps } from "./cards";
import { linkedParagraph } from "./outline";

/** The heading of a block. It may lie in the stash, also while another line of the text stands for the block. */
export function headingOf(state: HoldsDocument, beatId: ParagraphId): Paragraph | undefined {
  const isHeading = (each: Paragraph | undefined) => isHeadingKind(each?.kind) && !each?.del;
  const linked = linkedParagraph(state, beatId);
  if (isHeading(linked) || !state.document) return linked;
  return beatHoldersOf(state.document, beatId)
    .map((id) => paragraphById(state, id))
    .find(isHeading);
}

/** Without the signs of its footnotes. */
export const wordsOf = (heading: Paragraph | undefined): string =>
  heading?.content
    ? markSegments((text, marks) => (marks.footnote ? "" : text), heading.content).join("")
    : "";

/** What the heading of a block says; nothing where it has none. */
export function headingName(state: HoldsDocument, beatId: ParagraphId): string | undefined {
  const heading = headingOf(state, beatId);
  return heading && wordsOf(heading);
}

const lettersOf = ([kind, params]: DocumentOperation): string =>
  kind === ":change-content"
    ? params.change.map((edit) => (isInsert(edit) ? edit.i : isDelete(edit) ? edit.d : "")).join("")
    : "";

/** The block whose name is typed on its card. */
export const cardTypedIn = ([kind, params]: DocumentOperation): ParagraphId | undefined =>
  kind === ":change-content" && params.field === ":title" && !params["everywhere?"]
    ? params["paragraph-id"]
    : undefined;

const rewording = (id: ParagraphId, field: Field, change: TextChange): Operations =>
  change.length > 0 ? [[":change-content", { "paragraph-id": id, field, change }]] : [];

/** Whether somebody types in the block's title, and not the same letters in a heading beside it. */
export const isTypedAlone = (state: HoldsDocument, operations: Operations, beatId: ParagraphId): boolean =>
  operations.some((operation, k) => {
    if (cardTypedIn(operation) !== beatId) return false;
    const typed = lettersOf(operation);
    // A co-writer may have taken some of them away in one of the two places.
    const isInText = (beside: DocumentOperation | undefined) => {
      if (beside?.[0] !== ":change-content" || beside[1].field !== ":content") return false;
      if (isBeat(paragraphById(state, beside[1]["paragraph-id"]))) return false;
      const letters = lettersOf(beside);
      return letters && (letters.includes(typed) || typed.includes(letters));
    };
    return !isInText(operations[k - 1]) && !isInText(operations[k + 1]);
  });

/**
 * The words of the heading are the name, and the title of its block follows them. Only what somebody has called the block
 * alone goes into the heading: on its card, or while that heading was away. So the block remembers its last one.
 */
export function nameOps(
  before: HoldsDocument,
  state: HoldsDocument,
  beatId: ParagraphId,
  isTitleTyped: boolean,
): Operations {
  const beat = paragraphById(state, beatId);
  if (!isBeat(beat)) return [];
  const [old, heading] = [before, state].map((each) => headingOf(each, beatId));
  const [oldWords, words] = [old, heading].map(wordsOf) as [string, string];
  const title = beat.title ?? { t: "" };
  const name = title.t;
  // An undo may bring the heading back and forget what that was called.
  const known = paragraphById(before, beatId);
  const remembering = (last: Paragraph, called: string) => [
    ...setFieldOps(beat, ":heading-id", last.id),
    ...setFieldOps(beat, ":heading-name", called),
  ];
  if (!heading) return old ? doneEverywhere(remembering(old, known?.title?.t ?? "")) : [];
  const isSame = old?.id === heading.id;
  // Older versions of the application have left many headings empty, where the page shows the block's title.
  if (name === words || (isSame && !isTitleTyped && !words && !oldWords)) return [];
  const isCalledAlone = isSame ? isTitleTyped && oldWords === words : !words;
  const isBack = !old && known?.["heading-id"] === heading.id && name !== "";
  const lastName = known?.["heading-name"] ?? "";
  // The title may have got some of the letters, too, that were written in the line meanwhile. What the same edit makes of it
  // is nobody's name.
  const isRenamed =
    isBack && known?.title?.t === name && !(stretchesBeside(lastName, name) && stretchesBeside(name, words));
  /** What both were called before the block alone got its name. */
  const common = isCalledAlone ? words : isRenamed ? lastName : name;
  const both = mergedText(common, words, name);
  return [
    ...rewording(heading.id, ":content", mergingChange(common, heading.content?.t ?? "", name)),
    // Nobody writes there: when a co-writer removes it at this moment, only what is written in stays.
    ...doneEverywhere([
      ...rewording(beatId, ":title", respellingOf(title, { t: both })),
      // A co-writer may be removing this heading and the one before it.
      ...(old && !isSame ? remembering(heading, both) : []),
    ]),
  ];
}

/** The blocks that an edit may have left with another name than their heading. */
export function blocksTouched(state: HoldsDocument, operations: Operations): ReadonlySet<ParagraphId> {
  const ids = [...opsParagraphIds(operations)].flatMap((id) => {
    const paragraph = paragraphById(state, id);
    return isBeat(paragraph) ? paragraph.id : (paragraph?.["beat-id"] ?? []);
  });
  return new Set(ids);
}

/** What an edit has to do besides, so that no block gets another name than its heading. It follows the edit. */
export function namesakeOps(state: HoldsOutline, operations: Operations, names = true): Operations {
  if (!hasBlockColumns(state)) return [];
  const touched = blocksTouched(state, operations);
  // Letters anywhere else leave all names as they are.
  if (touched.size === 0 && operations.every(([kind]) => kind === ":change-content")) return [];
  const after = applyDocumentOperations(state, operations);
  const ids = new Set([...touched, ...blocksTouched(after, operations)]);
  return [...ids].flatMap((id) => nameOps(state, after, id, names && isTypedAlone(state, operations, id)));
}

/**
 * What co-writers have done since a step that is undone: whoever writes a heading has named the block, too, and both stay.
 */
export const withWrittenTitles = (state: HoldsDocument, remote: Operations): Operations =>
  remote.map((operation) => {
    const [kind, params] = operation;
    if (kind !== ":change-content" || params.field !== ":title" || !params["everywhere?"]) return operation;
    return isBeat(paragraphById(state, params["paragraph-id"]))
      ? [kind, { ...params, "everywhere?": false }]
      : operation;
  });

/** The same for a step that is undone: since it was made, co-writers may have brought back one of the two as it was. */
export function undoneWithNames(state: HoldsOutline, undoing: Undoing, step: Operations): Undoing {
  // Of a block that stays for a co-writer only their letters are left, which is no name that somebody has given it.
  const namesAfter = (operations: Operations) => namesakeOps(state, operations, isTyping(step));
  if (namesAfter(undoing.operations).length === 0) return undoing;
  // While a heading was away it got none of what was typed on the card. It follows that as a whole.
  const cards = new Set(undoing.operations.map(cardTypedIn));
  const beside = undoing.operations.filter(([kind, params]) => {
    const block = kind === ":change-content" && paragraphById(state, params["paragraph-id"])?.["beat-id"];
    return block && cards.has(block);
  });
  const { operations, remote } = leavingOut(undoing.operations, new Set(beside));
  const exact = exactOperations(applyDocumentOperations(state, operations), namesAfter(operations));
  return { operations: [...operations, ...exact], remote: [...undoing.remote, ...remote, ...exact] };
}

/** An empty heading with the name of its block, which the page shows there. Older documents have many. */
export const withShownNames = (
  state: HoldsDocument,
  paragraphs: readonly Paragraph[],
): readonly Paragraph[] =>
  paragraphs.map((paragraph) => {
    const { kind, content, del } = paragraph;
    if (content?.t || del || !(isHeadingKind(kind) || kind === ":general")) return paragraph;
    const beat = paragraphById(state, paragraph["beat-id"]);
    const name = beat && nameOfBeat(beat);
    return name ? { ...paragraph, content: { t: name } } : paragraph;
  });
