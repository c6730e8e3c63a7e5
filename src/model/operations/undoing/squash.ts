import { entries, equal, isKeyword, isRecord, keys, lookup, type Path, setIn, setOf } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldPath, isSameField } from "@model/document/paragraph-text";
import { type Field, isRichText } from "@model/document/rich-text";
import { opOrderPath, opsParagraphIds } from "../applying/document-operations";
import { applyPathOperation } from "../applying/path-operations";
import { isDelete, isInsert, isMarkChange, squashEdits } from "../text/text-change";
import type { DocumentOperation, OperationKind, OperationParams, TextChange, TextEdit } from "../types";

export type OperationList = readonly DocumentOperation[];

export const isTyping = (operations: OperationList): boolean =>
  operations.every(([kind]) => kind === ":change-content");

type Params<Kind extends keyof OperationParams> = Extract<DocumentOperation, readonly [Kind, unknown]>[1];
type Insertion = Params<":insert-paragraphs-after">;

/** The inserted paragraph when the insertion brings exactly this one along. */
function onlyParagraph(insertion: Insertion, id: unknown): Paragraph | undefined {
  // References bring no paragraph that could take the change in.
  if (insertion["only-refs?"] || insertion.paragraphs.length !== 1) return undefined;
  // A co-writer may bring the same paragraph back, and then their copy stands: what is new must stay apart from it.
  if (insertion["undo?"] || insertion["paste?"]) return undefined;
  const [paragraph] = insertion.paragraphs;
  return paragraph?.id === id ? paragraph : undefined;
}

const withParagraph = (insertion: Insertion, paragraph: Paragraph): readonly OperationList[] => [
  [[":insert-paragraphs-after", { ...insertion, paragraphs: [paragraph], "squashed?": true }]],
];

/** Whether a key press makes the one text of the other: a letter more or less, or the next form of a composed one. */
function isStroke(before: string, after: string): boolean {
  const [old, now] = [Array.from(before), Array.from(after)];
  const most = Math.min(old.length, now.length);
  let [start, end] = [0, 0];
  while (start < most && old[start] === now[start]) start++;
  while (start + end < most && old.at(-1 - end) === now.at(-1 - end)) end++;
  const [gone, added] = [old.length - start - end, now.length - start - end];
  return gone + added === 1 || (gone === 1 && added === 1 && now[start]! > "~");
}

/** The text that a value is, or the only thing that it holds. Nothing stands for an empty one. */
function textOf(value: unknown): string | undefined {
  if (typeof value === "string") return isKeyword(value) ? undefined : value;
  if (value === null || value === undefined) return "";
  if (isRichText(value)) return value.t;
  const held = isRecord(value) ? Object.values(value) : [];
  return held.length === 1 ? textOf(held[0]) : undefined;
}

/** The one field that the operation sets, and its text. */
function writtenText({ to, unset = [] }: Params<":set-fields">): readonly [Field, string] | undefined {
  const fields = setOf([...keys(to), ...unset]);
  const [field] = fields;
  if (!field || fields.size > 1) return undefined;
  const text = unset.length > 0 ? "" : textOf(lookup(to, field));
  return text === undefined ? undefined : [field, text];
}

/** Typing in a text that is stored as a whole. */
function squashFields(
  a: Params<":set-fields">,
  b: Params<":set-fields">,
): readonly OperationList[] | undefined {
  const [earlier, later] = [writtenText(a), writtenText(b)];
  if (!earlier || !later || (a["paragraph-id"] ?? null) !== (b["paragraph-id"] ?? null)) return undefined;
  if (!equal(earlier[0], later[0]) || !isStroke(earlier[1], later[1])) return undefined;
  // A text on its way from another paragraph takes along what others type there.
  if (a["other-id"] || b["other-id"]) return undefined;
  return [[[":set-fields", { ...b, from: a.from, "squashed?": true }]]];
}

/** The operation lists that replace two operations in a row. */
export function squash(a: DocumentOperation, b: DocumentOperation): readonly OperationList[] {
  const apart = [[a], [b]];
  if (a[0] === ":change-content" && b[0] === ":change-content") {
    const [earlier, later] = [a[1], b[1]];
    const isOneField =
      earlier["paragraph-id"] === later["paragraph-id"] && isSameField(earlier.field, later.field);
    const [x, y] = [earlier.change[0], later.change[0]];
    // What undoing brings back stays apart from what is typed next: its writer may never have sent that it was gone. And
    // what is replaced everywhere, or has gone to another paragraph, is no writing.
    const isOneWay = (["undo?", "everywhere?", "other-id"] as const).every(
      (flag) => !earlier[flag] === !later[flag],
    );
    if (!isOneField || !isOneWay || !x || !y || earlier.change.length !== 1 || later.change.length !== 1)
      return apart;
    const edit = squashEdits(x, y);
    if (edit === null) return apart;
    if (!edit) return [];
    const [before, at = before] = [earlier["writer-at"], later["writer-at"]];
    // Whoever deletes past a co-writer's caret has deleted on both sides of it.
    if (before && at !== before) return [[a, b]];
    const beside = at && { "writer-at": at };
    return [[[":change-content", { ...earlier, ...beside, change: [edit], "squashed?": true }]]];
  }
  if (a[0] === ":set-fields" && b[0] === ":set-fields") {
    return squashFields(a[1], b[1]) ?? apart;
  }
  // What comes back has no words of its own: those that are typed then would go with it where it is back already.
  if (a[0] !== ":insert-paragraphs-after" || a[1]["revived?"]) return apart;
  const insertion = a[1];
  if (b[0] === ":remove-paragraphs-after") {
    const removal = b[1];
    const isSame =
      insertion.paragraphs.length === 1 &&
      !insertion["only-refs?"] === !removal["only-refs?"] &&
      equal(insertion.paragraphs, removal.paragraphs) &&
      equal(insertion.path, removal.path) &&
      insertion["paragraph-id"] === removal["paragraph-id"] &&
      equal(insertion.field, removal.field);
    return isSame ? [] : apart;
  }
  if (b[0] === ":change-content") {
    const { change, field } = b[1];
    const paragraph = onlyParagraph(insertion, b[1]["paragraph-id"]);
    if (!paragraph || change.length !== 1 || !isInsert(change[0]!)) return apart;
    const p: Path = fieldPath(field);
    return withParagraph(insertion, applyPathOperation(paragraph, { p, "change-text": change }));
  }
  if (b[0] === ":set-fields") {
    const { to, unset } = b[1];
    const paragraph = onlyParagraph(insertion, b[1]["paragraph-id"]);
    const fields = Array.from(keys(to));
    // What is taken away isn't in the inserted paragraph's map, so others would keep it.
    if (!paragraph || unset?.length || paragraph.content?.t || !fields.every(isKeyword)) return apart;
    const merged = Array.from(entries(to)).reduce((map, [key, value]) => setIn(map, [key], value), paragraph);
    return withParagraph(insertion, merged);
  }
  return apart;
}

/** The operation lists that replace the previous list and the new one. */
export function squashOpLists(
  previous: OperationList | null | undefined,
  next: OperationList,
): readonly OperationList[] {
  if (!previous) return [next];
  if (previous.length !== next.length) return [previous, next];
  if (next.length === 1) return squash(previous[0]!, next[0]!);
  // A letter that is typed into several texts at once: each of them grows by itself.
  const texts = setOf(next.map(([, params]) => ("paragraph-id" in params ? params["paragraph-id"] : null)));
  if (!isTyping(previous) || !isTyping(next) || texts.size < next.length) return [previous, next];
  const joined = previous.map((operation, index) => squash(operation, next[index]!));
  return joined.every((lists) => lists.length === 1) ? [joined.flat(2)] : [previous, next];
}

/** A row of a table or a card is no line that somebody writes: what is filled in there is a step of its own. */
export const isRow = ([kind, params]: DocumentOperation): boolean =>
  (kind === ":insert-paragraphs-after" || kind === ":remove-paragraphs-after") &&
  opOrderPath(params).at(-1) !== ":paragraph-order";

const writingKinds: ReadonlySet<OperationKind> = new Set([
  ":change-content",
  ":split",
  ":merge",
  ":insert-paragraphs-after",
  ":remove-paragraphs-after",
]);

/** Whether the step only wrote or removed text and lines. */
export const isWriting = (step: OperationList): boolean =>
  step.every((operation) => writingKinds.has(operation[0]) && !isRow(operation));

/**
 * The change with the letters that were typed last at its end. Those that take the place of a selection come before it
 * goes, and a step that has moved past co-writers' edits brings letters with other marks back in reverse.
 */
function typedBehind(change: TextChange): TextChange {
  for (const [k, typed] of change.entries()) {
    if (!isInsert(typed)) continue;
    const { length } = typed.i;
    let { p } = typed;
    const others: TextEdit[] = [];
    // No further than needed: a word may have been replaced in thousands of places.
    for (let next = k + 1; next < change.length; next++) {
      const edit = change[next]!;
      if (isDelete(edit) && edit.p === p + length) others.push({ ...edit, p });
      else if (isInsert(edit) && edit.p === typed.p) {
        p += edit.i.length;
        others.push(edit);
      } else break;
    }
    if (k + 1 + others.length === change.length) return [...change.slice(0, k), ...others, { ...typed, p }];
  }
  return change;
}

/** The letters that the step has typed or deleted last, apart from all that it did before, such as removing a selection. */
function typedLast(
  step: OperationList,
): readonly [before: OperationList, typed: DocumentOperation] | undefined {
  const [last, before] = [step.at(-1), step.slice(0, -1)];
  if (last?.[0] === ":insert-paragraphs-after")
    return last[1].paragraphs.at(-1)?.content?.t ? [before, last] : undefined;
  if (last?.[0] !== ":change-content") return undefined;
  const [kind, params] = last;
  const change = typedBehind(params.change);
  const [typed, others] = [change.at(-1), change.slice(0, -1)];
  if (!typed || isMarkChange(typed)) return undefined;
  const removal: OperationList = others.length > 0 ? [[kind, { ...params, change: others }]] : [];
  return [
    [...before, ...removal],
    [kind, { ...params, change: [typed] }],
  ];
}

const meets = (edits: OperationList, others: OperationList): boolean => {
  const ids = opsParagraphIds(others);
  return [...opsParagraphIds(edits)].some((id) => ids.has(id));
};

/** Both together where they set the same fields: the later values hold. */
function setAgain([kind, a]: DocumentOperation, b: DocumentOperation): OperationList | undefined {
  if (kind !== ":set-fields" || b[0] !== kind || a.unset?.length || b[1].unset?.length) return undefined;
  const [earlier, later] = [a, b[1]].map(({ to }) => setOf(keys(to)));
  return equal(earlier, later) ? [[kind, { ...b[1], from: a.from }]] : undefined;
}

/** The step with an edit of another text than the one that is written: what a letter brings along there. */
function withCompanion(step: OperationList, edit: DocumentOperation): OperationList {
  const at = step.findLastIndex((each) => meets([each], [edit]));
  const grown = step[at] && (setAgain(step[at], edit) ?? grownStep([step[at]], [edit]));
  return grown ? step.toSpliced(at, 1, ...grown) : [...step, edit];
}

/** A letter goes along with those in other paragraphs, and so does a name with the one that is typed. */
const goesAlong = ([kind, params]: DocumentOperation, letter: DocumentOperation): boolean =>
  kind === ":change-content" ? !meets([[kind, params]], [letter]) : Boolean(params["everywhere?"]);

/**
 * The step together with the next edit, when that goes on with the same writing: the next letter there, or the first
 * ones of a new line. Otherwise it is another step. What a letter changes elsewhere comes before it, and may be another
 * thing with each: a co-writer can take that away or bring it back.
 */
export function grownStep(step: OperationList, next: OperationList): OperationList | undefined {
  if (step.some(isRow) && next[0]?.[0] !== ":remove-paragraphs-after") return undefined;
  const joined = squashOpLists(step, next);
  if (joined.length < 2) return joined.flat();
  const [before, typed] = typedLast(step) ?? [];
  const [letter, companions] = [next.at(-1), next.slice(0, -1)];
  if (!before || !typed || letter?.[0] !== ":change-content") return undefined;
  if (!companions.every((each) => goesAlong(each, letter))) return undefined;
  const lists = squash(typed, letter);
  return lists.length < 2 ? [...companions.reduce(withCompanion, before), ...lists.flat()] : undefined;
}
