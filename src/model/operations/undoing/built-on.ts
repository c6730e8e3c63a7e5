import { entries, equal, getIn, isMap, lookup, type Path, ValueSet } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { emptyRichText, type Field } from "@model/document/rich-text";
import { opOrderPath, paragraphPath } from "../applying/document-operations";
import { rearrangementOf } from "../pairs/arrange-paragraphs";
import { addedParagraphs, isKind, type Of, orderOf } from "../pairs/pair-basics";
import { removedParagraphs } from "../pairs/removal-pairs";
import { deletionOf, isInsert } from "../text/text-change";
import type { DocumentOperation } from "../types";
import { isRow } from "./squash";

type Operations = readonly DocumentOperation[];

type Made = {
  readonly paragraph: Paragraph;
  readonly holder: unknown;
  readonly isLine: boolean;
  /** The step has only brought it back, with words that aren't its own. */
  readonly isBack: boolean;
};

const holderIn = (path: Path): unknown => (path[1] === ":paragraphs" ? path[2] : undefined);

/** What the step has made, and undoing it would remove. Speeches and their dual dialogue are one, in either form. */
function madeParagraphs(undoing: Operations): ReadonlyMap<unknown, Made> {
  const made = new Map<unknown, Made>();
  for (const operation of undoing) {
    const isRemoval = isKind(operation, ":remove-paragraphs-after");
    if (isKind(operation, ":merge") || (isRemoval && operation[1]["dual-texts"])) continue;
    const holder = isRemoval && holderIn(opOrderPath(operation[1]));
    const isBack = isRemoval && Boolean(operation[1]["undo?"]);
    const isLine = isRemoval && !isRow(operation) && !isBack;
    for (const paragraph of removedParagraphs(operation))
      made.set(paragraph.id, { paragraph, holder, isLine, isBack });
  }
  return made;
}

/**
 * The paragraph to which a co-writer has given a value or others to hold, and that has them still, or in which they write
 * on since it is back.
 */
function builtOnBy(operation: DocumentOperation, made: ReadonlyMap<unknown, Made>, state: unknown): unknown {
  if (operation[1]["everywhere?"]) return undefined;
  if (isKind(operation, ":change-content")) {
    const { "paragraph-id": id, change } = operation[1];
    return made.get(id)?.isBack && change.some(isInsert) ? id : undefined;
  }
  if (isKind(operation, ":set-fields")) {
    const { "paragraph-id": id, to } = operation[1];
    const paragraph = id && made.get(id)?.paragraph;
    const now = id && getIn(state, paragraphPath(id));
    if (!paragraph || !now) return undefined;
    const isTheirs = ([field, value]: readonly [Field, unknown]) => {
      const [old, current] = [paragraph, now].map((each) => getIn(each, fieldPath(field)) ?? null);
      return !equal(value ?? null, old) && equal(value ?? null, current);
    };
    return Array.from(entries(to)).some(isTheirs) ? id : undefined;
  }
  if (!isKind(operation, ":insert-paragraphs-after") && !isKind(operation, ":paragraphs/move"))
    return undefined;
  const { ids, to } = rearrangementOf(operation);
  const holder = holderIn(to!.path);
  const held = made.has(holder) ? getIn(state, to!.path) : undefined;
  return Array.isArray(held) && ids.some((id) => held.includes(id)) ? holder : undefined;
}

const textsIn = (value: unknown): readonly unknown[] => {
  if (typeof value === "string") return [value];
  if (Array.isArray(value) || value instanceof ValueSet) return Array.from(value).flatMap(textsIn);
  // Safe: any map has entries.
  return isMap(value) ? Array.from(entries(value as Record<string, unknown>)).flatMap(textsIn) : [];
};

const namesIn = (value: unknown): readonly unknown[] =>
  Array.isArray(value) || value instanceof ValueSet ? Array.from(value) : [value];

/**
 * What a field names because of a co-writer, also when the writer has put the same there at that moment. Records in it,
 * such as where the words of a breakdown element stand, only follow the text.
 */
function namedBy(operation: DocumentOperation, state: unknown): readonly unknown[] {
  if (!isKind(operation, ":set-fields") || operation[1]["everywhere?"]) return [];
  const { "paragraph-id": id, from, to } = operation[1];
  const paragraph = id && getIn(state, paragraphPath(id));
  if (!paragraph) return [];
  return Array.from(entries(to)).flatMap(([field, value]) => {
    const old = lookup(from, field);
    const before = equal(old, value) ? [] : namesIn(old);
    const held = getIn(paragraph, fieldPath(field));
    const now = namesIn(held);
    // A call time stands under the id of whom it is for, and a card under its own on a beat.
    const keys = value && equal(held, value) ? fieldPath(field) : [];
    return [...keys, ...namesIn(value).filter((each) => now.includes(each) && !before.includes(each))];
  });
}

/**
 * What a paragraph names that a co-writer has made: a strip its scene, a heading its beat, a marker its footnote. What
 * only comes back named it before.
 */
function namedByNew(operation: DocumentOperation, state: unknown): readonly unknown[] {
  if (operation[1]["undo?"] || operation[1]["revived?"]) return [];
  if (isKind(operation, ":change-content")) {
    const { "paragraph-id": id, field = ":content", change } = operation[1];
    const names = change.flatMap((edit) => ("i" in edit && edit.m ? textsIn(edit.m) : []));
    const now = names.length > 0 ? textsIn(getIn(state, [...paragraphPath(id), ...fieldPath(field)])) : [];
    return names.filter((name) => now.includes(name));
  }
  if (!isKind(operation, ":insert-paragraphs-after")) return [];
  return operation[1].paragraphs.flatMap(({ id }) => textsIn(getIn(state, paragraphPath(id))));
}

/** The paragraph of which undoing the typing would take all the words, such as a name. */
function emptiedId([operation, ...others]: Operations, state: unknown): unknown {
  if (!operation || others.length > 0 || !isKind(operation, ":change-content")) return undefined;
  const { "paragraph-id": id, field = ":content", change } = operation[1];
  const words = change.map((edit) => ("d" in edit ? edit.d : "")).join("");
  return words && words === getIn(state, [...paragraphPath(id), ...fieldPath(field), ":t"]) ? id : undefined;
}

/** Words that were taken from a line, as into the stash, and can't return to it: a co-writer has deleted it since. */
function lastCopies(undoing: Operations, made: ReadonlyMap<unknown, Made>, state: unknown): readonly Made[] {
  const back = new Set(undoing.flatMap(addedParagraphs).map(({ id }) => id));
  const homeless = undoing.flatMap((operation) => {
    if (!isKind(operation, ":change-content")) return [];
    const { "paragraph-id": id, change } = operation[1];
    if (back.has(id) || getIn(state, paragraphPath(id))) return [];
    const words = change.map((edit) => (isInsert(edit) ? edit.i : "")).join("");
    return [words.trim()];
  });
  if (homeless.length === 0) return [];
  return [...made.values()].filter(
    ({ paragraph: { content } }) => content?.t && homeless.includes(content.t.trim()),
  );
}

/**
 * The paragraphs that stay. A line loses the step's words, and one that the step has only brought back loses what else it
 * did there, such as the kind that the line took where it was pasted.
 */
type Staying = ReadonlyMap<unknown, Partial<Made>>;

/**
 * With what co-writers have built on stays what holds it, what it holds, and what it names. What they name keeps its
 * words.
 */
function stayingIds(undoing: Operations, remote: Operations, state: unknown): Staying {
  const staying = new Map<unknown, Partial<Made>>();
  const made = madeParagraphs(undoing);
  const emptied = emptiedId(undoing, state);
  if (made.size === 0 && !emptied) return staying;
  const keep = (id: unknown) => {
    const kept = made.get(id);
    if (!kept || staying.has(id)) return;
    staying.set(id, kept);
    keep(kept.holder);
    for (const [other, { holder }] of made) if (holder === id) keep(other);
    for (const name of textsIn(kept.paragraph)) keep(name);
  };
  for (const { paragraph, holder } of remote.length > 0 ? lastCopies(undoing, made, state) : [])
    for (const id of [paragraph.id, holder])
      if (made.has(id)) staying.set(id, { ...made.get(id), isLine: false });
  for (const operation of remote) {
    keep(builtOnBy(operation, made, state));
    for (const id of [...namedBy(operation, state), ...namedByNew(operation, state)]) {
      keep(id);
      // What holds it or hangs on it, such as an item of the stash or an alternate, doesn't name it by its words.
      if ((id === emptied || made.has(id)) && !isKind(operation, ":insert-paragraphs-after"))
        staying.set(id, { ...made.get(id), isLine: false });
    }
  }
  return staying;
}

/** An operation for each paragraph of a block. Speeches and their dual dialogue stay one. */
export function eachApart<Operation extends Of<":insert-paragraphs-after"> | Of<":remove-paragraphs-after">>(
  operation: Operation,
): readonly Operation[] {
  const [kind, params] = operation;
  const { paragraphs, "after-paragraph-id": after } = params;
  if (params["dual-texts"]) return [operation];
  const parts = paragraphs.map((each, k) => {
    const place = { "after-paragraph-id": paragraphs[k - 1]?.id ?? after };
    // Safe: the same kind with fewer paragraphs.
    return [kind, { ...params, ...place, paragraphs: [each] }] as unknown as Operation;
  });
  return kind === ":insert-paragraphs-after" ? parts : parts.reverse();
}

/** The operations with a removal for each paragraph, where some of a block stay. A line that stays loses its words. */
const inParts = (operation: DocumentOperation, staying: Staying): Operations => {
  if (!isKind(operation, ":remove-paragraphs-after")) return [operation];
  const fates = new Set(operation[1].paragraphs.map(({ id }) => staying.get(id)?.isLine));
  if (fates.size < 2 && !fates.has(true)) return [operation];
  return eachApart(operation).flatMap((removal): Operations => {
    const [each] = removal[1].paragraphs;
    if (!each?.content?.t || !staying.get(each.id)?.isLine) return [removal];
    const words = { "paragraph-id": each.id, change: deletionOf(each.content, 0) };
    const emptied = { ...each, content: emptyRichText };
    return [
      [":change-content", words],
      [removal[0], { ...removal[1], paragraphs: [emptied] }],
    ];
  });
};

/** Whether the operation would take away a paragraph that stays, or what the step has done to or with it. */
function concerns(operation: DocumentOperation, staying: Staying): boolean {
  if (isKind(operation, ":set-fields") || isKind(operation, ":change-content")) {
    const { "paragraph-id": id, "other-id": other } = operation[1];
    // Half of what goes between two paragraphs isn't done without the other half.
    const kept = staying.get(id) ?? staying.get(other);
    if (kept?.isBack && !operation[1]["undo?"]) return false;
    if (isKind(operation, ":change-content")) return kept?.isLine === false;
    return Boolean(kept) || textsIn(operation[1].from).some((id) => staying.has(id));
  }
  return !isKind(operation, ":merge") && removedParagraphs(operation).some(({ id }) => staying.has(id));
}

export const idsIn = (
  operations: Operations,
  kind: ":insert-paragraphs-after" | ":remove-paragraphs-after",
): ReadonlySet<unknown> =>
  new Set(operations.flatMap((each) => (isKind(each, kind) ? each[1].paragraphs.map(({ id }) => id) : [])));

/** What would join the parts of a line again although a co-writer has written or parted one between them. */
function joiningOver(undoing: Operations, remote: Operations, state: unknown): Operations {
  if (remote.length === 0) return [];
  const between = (path: OrderPath | undefined, upper: unknown, lower: unknown): readonly unknown[] => {
    const order = path && getIn(state, path);
    const areThere = Array.isArray(order) && order.includes(upper) && order.includes(lower);
    return areThere ? order.slice(order.indexOf(upper) + 1, order.indexOf(lower)) : [];
  };
  const removal = undoing.find((each) => isKind(each, ":remove-paragraphs-after"));
  const place = removal && opOrderPath(removal[1]);
  const isFrontOver = ([kind, params]: DocumentOperation) =>
    kind === ":change-content" &&
    params["goes-on?"] &&
    between(place, params["other-id"], params["paragraph-id"]).length > 0;
  if (undoing.some(isFrontOver)) return undoing;
  // What else joins two lines, such as their translations, isn't done without this.
  if (!undoing.every((each) => isKind(each, ":merge"))) return [];
  const written = idsIn(remote, ":insert-paragraphs-after");
  return undoing.filter(
    (each) =>
      isKind(each, ":merge") &&
      between(orderOf(each), each[1]["base-id"], each[1].paragraph.id).some((id) => written.has(id)),
  );
}

/** What undoes a step, and the part of it that isn't done because co-writers have built on what the step has made. */
export function builtOn(undoing: Operations, remote: Operations, state: unknown) {
  const staying = stayingIds(undoing, remote, state);
  const operations = staying.size > 0 ? undoing.flatMap((each) => inParts(each, staying)) : undoing;
  const kept = staying.size > 0 ? operations.filter((each) => concerns(each, staying)) : [];
  return { operations, kept: new Set([...kept, ...joiningOver(operations, remote, state)]) };
}
