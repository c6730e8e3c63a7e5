// In a document a block and its heading have one name, wherever it is typed and whatever becomes of the two.

import { indexOfId } from "@model/data";
import { beatHoldersOf } from "@model/document/beat-links";
import { type HoldsDocument, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { type Field, markSegments, type ParagraphId, type RichText } from "@model/document/rich-text";
import { applyDocumentOperations, opsParagraphIds } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { mergedText } from "@model/operations/text/merged-text";
import { isDelete, isInsert, respellingOf, stretchesBeside } from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import type { Undoing } from "@model/operations/undoing/undo";
import { type HoldsOutline, hasBlockColumns, isHeadingKind, type Operations } from "./beat-ops";
import { isBeat, nameOfBeat } from "./cards";
import { linkedParagraph } from "./outline";

type Name = { readonly "paragraph-id": ParagraphId; readonly field: Field };

/** The heading of a block. That of one in the inbox may lie in the stash. */
function headingOf(state: HoldsDocument, beatId: ParagraphId): Paragraph | undefined {
  const stashed = () =>
    Array.from(state.document ? beatHoldersOf(state.document) : [], (id) => paragraphById(state, id)).find(
      (paragraph) => paragraph?.["beat-id"] === beatId,
    );
  const heading = linkedParagraph(state, beatId) ?? stashed();
  return isHeadingKind(heading?.kind) && !heading?.del ? heading : undefined;
}

/** Without the signs of its footnotes. */
const wordsOf = (value: RichText | undefined): string =>
  value ? markSegments((text, marks) => (marks.footnote ? "" : text), value).join("") : "";

/** Where else this name stands. */
function namesakeOf(state: HoldsOutline, id: ParagraphId, field: Field | undefined): Name | undefined {
  const paragraph = paragraphById(state, id);
  const isTitle = field === ":title" && isBeat(paragraph);
  const beatId = isTitle ? id : paragraph?.["beat-id"];
  if (!beatId || !(isTitle || (field === ":content" && isHeadingKind(paragraph?.kind)))) return undefined;
  const [beat, heading] = [paragraphById(state, beatId), headingOf(state, beatId)];
  const isSame = isBeat(beat) && heading && (beat.title?.t ?? "") === (heading.content?.t ?? "");
  if (!isSame || (!isTitle && heading.id !== id)) return undefined;
  return isTitle
    ? { "paragraph-id": heading.id, field: ":content" }
    : { "paragraph-id": beatId, field: ":title" };
}

/** The text that an operation changes where it stands; a split takes from it, a join adds to it. */
function changedText([kind, params]: DocumentOperation) {
  switch (kind) {
    case ":change-content":
      return {
        id: params["paragraph-id"],
        field: params.field ?? ":content",
        change: params.change,
      } as const;
    case ":split":
      return { id: params["paragraph-id"], field: ":content", change: params.deletion } as const;
    case ":merge":
      return { id: params["base-id"], field: ":content", change: params.insertion ?? [] } as const;
    default:
      return undefined;
  }
}

/** The letters that an edit of a heading changes in its block, and the other way round: the words, not their look. */
function mirroredOps(state: HoldsOutline, operations: Operations): Operations {
  const changed = opsParagraphIds(operations);
  return operations.flatMap((operation): Operations => {
    const { id, field, change: edits = [] } = changedText(operation) ?? {};
    const other = id && namesakeOf(state, id, field);
    // Whoever replaces a word everywhere changes both. And a footnote belongs to one place of the text.
    if (!other || changed.has(other["paragraph-id"]) || edits.some(({ m }) => m?.footnote)) return [];
    const change = edits.flatMap(
      (edit): TextChange =>
        isInsert(edit) ? [{ p: edit.p, i: edit.i }] : isDelete(edit) ? [{ p: edit.p, d: edit.d }] : [],
    );
    // Nobody writes there: when a co-writer removes it at this moment, only what is written in stays.
    return change.length > 0 ? [[":change-content", { ...other, change, "everywhere?": true }]] : [];
  });
}

/** A block and its heading with two names, and the one that both are to have. */
export type Parted = {
  readonly beat: Paragraph;
  readonly heading: Paragraph;
  readonly name: string;
};

/** Two forms of a name that had one. Where all letters of one stand in the other, one has only missed the rest. */
function joinedName(old: string, title: string, words: string): string {
  const inWords = stretchesBeside(title, words);
  if (!inWords && !stretchesBeside(words, title)) return mergedText(old, title, words);
  const [short, long] = inWords ? [title, words] : [words, title];
  // Of what was taken out, such as by an undo, and not of what was typed.
  return stretchesBeside(long, old) ? short : long;
}

/** The name that somebody has given holds; what was there before tells which that is. */
function nameAfter(before: HoldsDocument, beat: Paragraph, heading: Paragraph): string | undefined {
  const [title, words] = [beat.title?.t ?? "", wordsOf(heading.content)];
  const [oldBeat, oldHeading] = [beat, heading].map(({ id }) => paragraphById(before, id));
  const [oldTitle, oldWords] = [oldBeat?.title?.t ?? "", wordsOf(oldHeading?.content)];
  const [isRenamed, isRewritten] = [oldBeat && oldTitle !== title, oldHeading && oldWords !== words];
  if (isRenamed && isRewritten) return oldTitle === oldWords ? joinedName(oldTitle, title, words) : words;
  if (isRenamed || isRewritten) return isRenamed ? title : words;
  const holder = linkedParagraph(before, beat.id);
  const hadHeading = isHeadingKind(holder?.kind);
  // Only an older version of the application has left them so. Nobody can tell which one is meant.
  if (hadHeading && holder?.id === heading.id) return undefined;
  const wasInText = oldHeading && indexOfId(orderIds(before), heading.id) >= 0;
  // While a heading is cut, its block has the name of the next one.
  return wasInText || hadHeading ? words || title : title || words;
}

/** Letters anywhere else leave all names as they are. */
const mayRename = (state: HoldsDocument, operations: Operations): boolean =>
  operations.some(([kind, params]) => {
    const paragraph = kind === ":change-content" ? paragraphById(state, params["paragraph-id"]) : undefined;
    return kind !== ":change-content" || isBeat(paragraph) || Boolean(paragraph?.["beat-id"]);
  });

/** The block if it has another name than its heading, and what was there before tells which one is meant. */
export function partedName(before: HoldsDocument, state: HoldsOutline, id: ParagraphId): Parted | undefined {
  const [beat, heading] = [paragraphById(state, id), headingOf(state, id)];
  if (!isBeat(beat) || !heading || (beat.title?.t ?? "") === wordsOf(heading.content)) return undefined;
  const name = nameAfter(before, beat, heading);
  return name === undefined ? undefined : { beat, heading, name };
}

/** The blocks that an edit has left with another name than their heading, by whatever it did to them. */
export function partedNames(
  before: HoldsDocument,
  state: HoldsOutline,
  operations: Operations,
): readonly Parted[] {
  if (!hasBlockColumns(state)) return [];
  const beatIds = [...opsParagraphIds(operations)].flatMap((id) => {
    const paragraph = paragraphById(state, id);
    return isBeat(paragraph) ? paragraph.id : (paragraph?.["beat-id"] ?? []);
  });
  return [...new Set(beatIds)].flatMap((id) => partedName(before, state, id) ?? []);
}

/** Gives both the name. Footnotes stay in the heading. Nobody writes there, as in `mirroredOps`. */
export function renamingOps({ beat, heading, name }: Parted): Operations {
  const content = heading.content ?? { t: "" };
  const wanted = mergedText(wordsOf(content), content.t, name);
  return (
    [
      [beat, ":title", respellingOf(beat.title ?? { t: "" }, { t: name })],
      [heading, ":content", respellingOf(content, { t: wanted })],
    ] as const
  ).flatMap(
    ([{ id }, field, change]): Operations =>
      change.length > 0
        ? [[":change-content", { "paragraph-id": id, field, change, "everywhere?": true }]]
        : [],
  );
}

/** What an edit has to do besides, so that no block gets another name than its heading. It follows the edit. */
export function namesakeOps(state: HoldsOutline, operations: Operations): Operations {
  if (!hasBlockColumns(state) || !mayRename(state, operations)) return [];
  const mirrored = mirroredOps(state, operations);
  const all = [...operations, ...mirrored];
  return [...mirrored, ...partedNames(state, applyDocumentOperations(state, all), all).flatMap(renamingOps)];
}

/** The same for a step that is undone: since it was made, co-writers may have brought back one of the two as it was. */
export function undoneWithNames(state: HoldsOutline, undoing: Undoing): Undoing {
  const { operations, remote } = undoing;
  const names = namesakeOps(state, operations);
  if (names.length === 0) return undoing;
  const exact = exactOperations(applyDocumentOperations(state, operations), names);
  return { operations: [...operations, ...exact], remote: [...remote, ...exact] };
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
