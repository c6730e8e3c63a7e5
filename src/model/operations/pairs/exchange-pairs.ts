// A dual dialogue takes the place of its speeches, or they take its place. Both have the same letters, so what is typed
// in the one side is typed in the other, and taking an exchange back costs no words. That happens when somebody makes
// another one of the same speech, or removes or moves a part of it.
import { entries, equal, getIn, type Keyword } from "@model/data";
import { derivedId } from "@model/document/new-paragraph";
import { childIds } from "@model/document/orders";
import { childOrder, type Paragraph } from "@model/document/paragraph";
import { fieldValue, isSameField } from "@model/document/paragraph-text";
import { isRichText, type ParagraphId } from "@model/document/rich-text";
import { spokenOf } from "@model/document/screenplay/dual-dialogue";
import { SameLetters } from "../making/same-letters";
import { isInsert, replacementOf, respellingOf } from "../text/text-change";
import type { DocumentOperation } from "../types";
import { inverse } from "../undoing/inverse";
import {
  type ArrangingOperation,
  isArranging,
  operationsFor,
  rearrangementOf,
  type TransformedPair,
} from "./arrange-paragraphs";
import { carried, type Exchange, isSpeech, sharedFieldsOf, withBoth, withParts } from "./exchanged-texts";
import { KnownOrders, type Place, samePath } from "./known-orders";
import { asRemoved, withoutOrigin, withTrueOrigins } from "./origins";
import {
  addedParagraphs,
  changedBy,
  type FieldsOperation,
  type Insertion,
  isKind,
  type Merge,
  type Of,
  orderOf,
  type Split,
  type TextOperation,
} from "./pair-basics";
import { containerOf, fieldsAndOrder, insertionAndOther, removalAndOther } from "./removal-pairs";
import { patch } from "./restored-pairs";

type Paragraphs = readonly Paragraph[];
type Removal = Of<":remove-paragraphs-after">;

const idsOf = (paragraphs: Paragraphs): readonly ParagraphId[] => paragraphs.map(({ id }) => id);

/** Takes the exchange back for the sake of another operation, which needs that. */
const takenBack = (exchange: Exchange): Exchange =>
  withParts(exchange, { old: exchange[1].fresh, fresh: exchange[1].old, "restoring?": true });

/** The other operation isn't done, and where it has been it is taken back. Never what brings words. */
function without(exchange: Exchange, other: DocumentOperation): TransformedPair {
  const [kind, params] = inverse(other);
  // Safe: only a move knows the flag, and has it so that nothing takes it back again.
  return [[[kind, { ...params, "restoring?": true }] as DocumentOperation, exchange], []];
}

/** The paragraphs change their places or go, so the exchange gives way if it may. */
const apart = (
  exchange: Exchange,
  other: DocumentOperation,
  isNeeded = exchange[1]["restoring?"],
): TransformedPair => (isNeeded ? without(exchange, other) : [[], [takenBack(exchange), other]]);

/* Words */

/** An edit of an alternate names the line that the alternate is in. */
function exchangeAndAlternate(exchange: Exchange, writing: TextOperation): TransformedPair | undefined {
  const holder = exchange[1].fresh.find(({ alts }) => alts?.includes(writing[1]["paragraph-id"]));
  return holder && [[exchange], [[writing[0], { ...writing[1], "parent-id": holder.id }]]];
}

function exchangeAndWriting(
  exchange: Exchange,
  writing: TextOperation | FieldsOperation,
): TransformedPair | undefined {
  const id = writing[1]["paragraph-id"];
  const paragraph = exchange[1].old.find((each) => each.id === id);
  if (!paragraph)
    return isKind(writing, ":change-content") ? exchangeAndAlternate(exchange, writing) : undefined;
  const after = changedBy(paragraph, writing);
  const fields = sharedFieldsOf(paragraph, after);
  const changes = isKind(writing, ":change-content")
    ? fields
        .filter((field) => isSameField(field, writing[1].field))
        .map((field) => [field, writing[1].change] as const)
    : fields.map((field) => {
        const [old, wanted] = [fieldValue(paragraph, field), fieldValue(after, field)];
        return [field, equal(old, wanted) ? [] : replacementOf(old, wanted)] as const;
      });
  // Nobody sees a translation in a dual dialogue. So it only goes there when it would be lost otherwise.
  const isShown =
    exchange[1].fresh[0]?.kind !== ":dual" || changes.some(([field]) => typeof field === "string");
  if (
    !isShown &&
    !exchange[1]["restoring?"] &&
    isKind(writing, ":change-content") &&
    writing[1].change.some(isInsert)
  )
    return apart(exchange, writing);
  const { "merged-from": _, ...common } = writing[1] as FieldsOperation[1] & TextOperation[1];
  const { "paragraph-id": __, field: ___, change, to, from, unset, ...flags } = common;
  const operations: DocumentOperation[] = [];
  let current = exchange;
  for (const [field, change] of changes) {
    const [next, others] = carried(current, paragraph.id, field, change, flags);
    current = next;
    operations.push(...others);
  }
  // Other fields stay with the paragraph that goes.
  const old = exchange[1].old.map((each) => (each === paragraph ? after : each));
  return [[withParts(current, { old })], operations];
}

/* Paragraphs that come, go or move */

/** What is done to an order that one of the old paragraphs has, such as its alternates. */
function exchangeAndHeld(exchange: Exchange, other: ArrangingOperation): TransformedPair | undefined {
  const { old, fresh } = exchange[1];
  const { ids, from, to } = rearrangementOf(other);
  const [source, target] = [from, to].map((place) => place && containerOf(place.path, old) && place);
  const place = source ?? target;
  if (!place) return undefined;
  // Two speeches become one dual dialogue.
  if (source && target) return [[withBoth(exchange, [other], [])], []];
  // Safe: a path into a container ends with the name of its order.
  const field = place.path.at(-1) as Keyword;
  let orders = fresh.map((heir) => ({ path: childOrder(heir.id, field), held: childIds(heir, field) ?? [] }));
  const beside = orders.find(({ held }) => place.after && held.includes(place.after));
  const heir = beside
    ? { path: beside.path, after: place.after }
    : { path: childOrder(spokenOf(fresh)!.id, field), after: null };
  // There they may stand apart, and in another order.
  const leaving = ids.flatMap((id, k) => {
    const at = orders.findIndex(({ held }) => held.includes(id));
    if (at < 0) return [];
    const { path, held } = orders[at]!;
    orders = orders.with(at, { path, held: held.filter((each) => each !== id) });
    const from = { path, after: held[held.indexOf(id) - 1] ?? null };
    return [{ ids: [id], from, ...(to && { to: { ...to, after: ids[k - 1] ?? to.after } }) }];
  });
  const steps = source ? leaving : [{ ids, ...(from && { from }), to: heir }];
  const paragraphs = isKind(other, ":paragraphs/move") ? [] : other[1].paragraphs;
  const moved = operationsFor(steps, other, new Map(paragraphs.map((each) => [each.id, each])));
  return [[withBoth(exchange, [other], moved)], moved.length > 0 ? moved : [other]];
}

/** Only what the exchange needs comes back. What was removed beside it may be elsewhere by now. */
function exchangeAndPart(
  exchange: Exchange,
  removal: Removal,
  taken: readonly ParagraphId[],
): TransformedPair {
  const { paragraphs, "after-paragraph-id": after } = removal[1];
  const [needed, others] = [true, false].map((is) =>
    paragraphs.filter(({ id }) => taken.includes(id) === is),
  );
  const insertion = inverse([removal[0], { ...removal[1], paragraphs: needed! }]);
  // Safe: every kind of operation may carry the flag.
  const back = asRemoved(insertion, removal).map(
    ([kind, params]) => [kind, { ...params, "restoring?": true }] as DocumentOperation,
  );
  if (others!.length === 0) return [[...back, exchange], []];
  const isBelow = paragraphs[0] === needed![0];
  const place = { "after-paragraph-id": isBelow ? taken.at(-1)! : after, paragraphs: others! };
  const left = withoutOrigin([removal[0], { ...removal[1], ...place }], taken);
  const [exchanges, removals] = exchangeAndRemoval(exchange, left);
  return [[...back, ...exchanges], removals];
}

function exchangeAndRemoval(exchange: Exchange, removal: Removal): TransformedPair {
  const { old, fresh, "after-paragraph-id": after } = exchange[1];
  const { from, ids } = rearrangementOf(removal);
  const oldIds = idsOf(old);
  const taken = ids.filter((id) => oldIds.includes(id));
  if (taken.length > 0) {
    const isWhole = taken.length === old.length && !removal[1]["only-refs?"];
    if (!exchange[1]["restoring?"]) return apart(exchange, removal);
    if (!isWhole) return exchangeAndPart(exchange, removal, taken);
    const paragraphs = removal[1].paragraphs.flatMap((each) =>
      each.id === taken[0] ? fresh : taken.includes(each.id) ? [] : [each],
    );
    const left = withTrueOrigins([removal[0], { ...removal[1], paragraphs }]);
    return [[withParts(exchange, { "absent?": true })], [left]];
  }
  const isBehind = from!.after === oldIds.at(-1);
  return [
    [after && ids.includes(after) ? withParts(exchange, { "after-paragraph-id": from!.after }) : exchange],
    [isBehind ? [removal[0], { ...removal[1], "after-paragraph-id": fresh.at(-1)!.id }] : removal],
  ];
}

const isAt = (place: Place | undefined, { path, "after-paragraph-id": after }: Exchange[1]): boolean =>
  place !== undefined && place.after === after && samePath(place.path, path);

function exchangeAndInsertion(exchange: Exchange, insertion: Insertion): TransformedPair {
  const { old, fresh, path } = exchange[1];
  const { ids, to } = rearrangementOf(insertion);
  const last = old.at(-1)!.id;
  if (isAt(to, exchange[1]))
    return [[withParts(exchange, { "after-paragraph-id": ids.at(-1)! })], [insertion]];
  if (!old.some(({ id }) => id === to!.after)) return [[exchange], [insertion]];
  if (to!.after !== last && !exchange[1]["restoring?"]) return apart(exchange, insertion);
  const places = { "from-path": path, "from-id": to!.after, "to-path": path, "to-id": last };
  const moving: DocumentOperation = [
    ":paragraphs/move",
    { "paragraph-ids": ids, ...places, "restoring?": true },
  ];
  return [
    to!.after === last ? [exchange] : [moving, exchange],
    [[insertion[0], { ...insertion[1], "after-paragraph-id": fresh.at(-1)!.id }]],
  ];
}

/** The speech moves as a whole. */
function exchangeAndMove(
  exchange: Exchange,
  move: Of<":paragraphs/move">,
  isLater: boolean,
): TransformedPair {
  const { old, fresh, path, "after-paragraph-id": after } = exchange[1];
  const change = rearrangementOf(move);
  const [oldIds, freshIds] = [idsOf(old), idsOf(fresh)];
  const taken = change.ids.filter((id) => oldIds.includes(id));
  const isInside = oldIds.slice(0, -1).includes(change.to!.after!);
  if (isInside || (taken.length > 0 && taken.length < old.length)) {
    // Where both are needed, the later one gives way.
    const isNeeded = exchange[1]["restoring?"] && !(isLater && move[1]["restoring?"]);
    return apart(exchange, move, isNeeded);
  }
  const before = KnownOrders.before({ ids: oldIds, from: { path, after } }, change);
  const placeIn = (orders: KnownOrders): Place => {
    const own = orders.pathOf(oldIds[0]!)!;
    return { path: own, after: orders.before(own, oldIds[0]!, () => true) };
  };
  const exchanged = (orders: KnownOrders) => orders.without(oldIds).withAfter(placeIn(orders), freshIds);
  const goal = before.after(change);
  const moved = change.ids.flatMap((id) => (id === oldIds[0] ? freshIds : [id]));
  const place = placeIn(goal);
  return [
    [withParts(exchange, { path: place.path, "after-paragraph-id": place.after })],
    operationsFor(exchanged(before).stepsTo(exchanged(goal), new Set(moved)), move, new Map()),
  ];
}

/* Paragraphs that are cut and joined */

function exchangeAndSplit(exchange: Exchange, split: Split): TransformedPair | undefined {
  const { old, fresh } = exchange[1];
  const { "paragraph-id": id, paragraph: tail, deletion } = split[1];
  if (isAt({ path: orderOf(split), after: id }, exchange[1]))
    return [[withParts(exchange, { "after-paragraph-id": tail.id })], [split]];
  const paragraph = old.find((each) => each.id === id);
  if (!paragraph) return undefined;
  if (paragraph.kind === ":dual") return apart(exchange, split);
  const head = changedBy(paragraph, [":change-content", { "paragraph-id": id, change: deletion }]);
  const letters = new SameLetters(old, fresh);
  const place = letters.placeOf(letters.slotOf(id, ":content"), fieldValue(head).t.length);
  const { id: toId, field, t } = letters.to[place.slot]!;
  const hasLines = fresh.some((each) => each.id === toId && each.kind === ":dual") && isSpeech(field);
  const isInWord = /\S/.test(t[place.p - 1] ?? " ") && /\S/.test(t[place.p] ?? " ");
  const i = hasLines ? "\n" : isInWord ? " " : "";
  const breaks: readonly TextOperation[] = i
    ? [[":change-content", { "paragraph-id": toId, field, change: [{ p: place.p, i }] }]]
    : [];
  const cut = old.flatMap((each) => (each === paragraph ? [head, tail] : [each]));
  return [[withParts(withBoth(exchange, [], breaks), { old: cut })], breaks];
}

function exchangeAndMerge(exchange: Exchange, merge: Merge, isLater: boolean): TransformedPair | undefined {
  const { old, "after-paragraph-id": after } = exchange[1];
  const { "base-id": base, paragraph, insertion = [] } = merge[1];
  const [baseAt, partAt] = [base, paragraph.id].map((id) => old.findIndex((each) => each.id === id));
  if (baseAt! >= 0 && partAt === baseAt! + 1) {
    // Others have the lines apart. Joined for one writer, the words would come back in both.
    if (!isLater) return without(exchange, merge);
    const joining: TextOperation = [":change-content", { "paragraph-id": base, change: insertion }];
    const joined = old.filter(({ id }) => id !== paragraph.id).map((each) => changedBy(each, joining));
    return [[withParts(exchange, { old: joined })], []];
  }
  if (baseAt! >= 0 || partAt! >= 0) return apart(exchange, merge);
  return after === paragraph.id
    ? [[withParts(exchange, { "after-paragraph-id": base })], [merge]]
    : undefined;
}

/* Exchanges */

/** What turns the outcome of one exchange into that of another with the same words; nothing when they differ in more. */
function differencesOf([, made]: Exchange, [, wanted]: Exchange): readonly DocumentOperation[] | undefined {
  if (!equal(idsOf(made.old), idsOf(wanted.old)) || !equal(idsOf(made.fresh), idsOf(wanted.fresh)))
    return undefined;
  const holdsMore = (value: unknown) => isRichText(value) || Array.isArray(value);
  const hasSameTexts = wanted.fresh.every((own, index) => {
    const other = made.fresh[index]!;
    return Array.from(entries({ ...other, ...own })).every(([field]) => {
      const [old, value] = [getIn(other, [field]), getIn(own, [field])];
      return equal(old, value) || !(holdsMore(old) || holdsMore(value));
    });
  });
  return hasSameTexts ? wanted.fresh.flatMap((own, index) => patch(made.fresh[index]!, own)) : undefined;
}

/** Lines that only this one of two exchanges makes, each after the one above it. */
const addedLines = ([, { fresh, path, "after-paragraph-id": after }]: Exchange, lines: Paragraphs) =>
  lines.map((line): DocumentOperation => {
    const above = fresh[fresh.indexOf(line) - 1]?.id ?? after;
    return [":insert-paragraphs-after", { path, "after-paragraph-id": above, paragraphs: [line] }];
  });

/** A translation counts, too: the other side may have it in another line. */
const hasWords = (line: Paragraph): boolean =>
  sharedFieldsOf(line).some((field) => fieldValue(line, field).t.trim());

/** Broken up, a dual dialogue leaves empty lines beside the speeches that taking it back brings. */
function madeTwice(a: Exchange, b: Exchange): TransformedPair | undefined {
  const ownLines = ([, { fresh }]: Exchange, [, other]: Exchange) =>
    fresh.filter((line) => !other.fresh.some(({ id }) => id === line.id));
  const [linesOfA, linesOfB] = [ownLines(a, b), ownLines(b, a)];
  if (linesOfA.length > 0 && linesOfB.length > 0) return undefined;
  if ([...linesOfA, ...linesOfB].some(hasWords)) return undefined;
  const without = (exchange: Exchange, lines: Paragraphs) =>
    withParts(exchange, { fresh: exchange[1].fresh.filter((line) => !lines.includes(line)) });
  const differences = differencesOf(without(b, linesOfB), without(a, linesOfA));
  return differences && [[...differences, ...addedLines(a, linesOfA)], addedLines(b, linesOfB)];
}

/** Its new paragraphs may come otherwise: then an exchange that waits for its old ones has nothing left to bring. */
function whileAbsent(exchange: Exchange, other: DocumentOperation): readonly Exchange[] {
  const isMade = isKind(other, ":exchange") && !other[1]["absent?"];
  const brought = idsOf(isMade ? other[1].fresh : addedParagraphs(other));
  const isThere = exchange[1]["absent?"] && exchange[1].fresh.some(({ id }) => brought.includes(id));
  return isThere ? [] : [exchange];
}

/** Two who do the same do it once. */
export function exchangeAndExchange(a: Exchange, b: Exchange): TransformedPair {
  const namesOf = ([, { old, fresh }]: Exchange) => idsOf([...old, ...fresh]);
  if (a[1]["absent?"] || b[1]["absent?"]) return [whileAbsent(a, b), whileAbsent(b, a)];
  const names = new Set(namesOf(a));
  if (namesOf(b).some((id) => names.has(id))) {
    const once = madeTwice(a, b);
    if (once) return once;
    return b[1]["restoring?"] && !a[1]["restoring?"] ? [[], [takenBack(a), b]] : [[takenBack(b), a], []];
  }
  const behind = (exchange: Exchange, [, { old, fresh }]: Exchange) =>
    old.some(({ id }) => id === exchange[1]["after-paragraph-id"])
      ? withParts(exchange, { "after-paragraph-id": fresh.at(-1)!.id })
      : exchange;
  return [[behind(a, b)], [behind(b, a)]];
}

/** Somebody brings back a paragraph that the exchange makes too. If both must be, it gets another id. */
function exchangeAndReturn(exchange: Exchange, other: Insertion | Split): TransformedPair | undefined {
  const made = new Set(idsOf(exchange[1].fresh));
  const [paragraphs, place]: readonly [Paragraphs, Place] = isKind(other, ":split")
    ? [[other[1].paragraph], { path: orderOf(other), after: other[1]["paragraph-id"] }]
    : [other[1]["only-refs?"] ? [] : other[1].paragraphs, rearrangementOf(other).to!];
  if (!paragraphs.some(({ id }) => made.has(id))) return undefined;
  if (!exchange[1]["restoring?"]) return [[], [takenBack(exchange), other]];
  const others = paragraphs.map((each) => {
    const id = derivedId(each.id, exchange[1].old[0]!.id, fieldValue(each).t);
    return made.has(each.id) ? { ...each, id } : each;
  });
  const renamings = paragraphs.flatMap((each, k): Exchange[] => {
    const after = others[k - 1]?.id ?? place.after;
    const sides = { old: [each], fresh: [others[k]!], "restoring?": true };
    return others[k] === each
      ? []
      : [[":exchange", { path: place.path, "after-paragraph-id": after, ...sides }]];
  });
  const renamed: Insertion | Split = isKind(other, ":split")
    ? [other[0], { ...other[1], paragraph: others[0]! }]
    : [other[0], { ...other[1], paragraphs: others }];
  const [exchanges, result] = exchangeAndOther(exchange, renamed, false) ?? [[exchange], [renamed]];
  return [[...renamings, ...exchanges], result];
}

/** The old paragraphs had gone. When they come back, it is as the new ones, with the words that they have now. */
function absentAndInsertion(exchange: Exchange, insertion: Insertion): TransformedPair | undefined {
  const { old } = exchange[1];
  const { paragraphs } = insertion[1];
  const { path, after } = rearrangementOf(insertion).to!;
  // Those without a word may stay away.
  const wanted = old.filter((each) => hasWords(each) || paragraphs.some(({ id }) => id === each.id));
  const start = paragraphs.findIndex(({ id }) => id === wanted[0]?.id);
  const back = paragraphs.slice(start, start + wanted.length);
  if (start < 0 || insertion[1]["only-refs?"] || !equal(idsOf(back), idsOf(wanted))) return undefined;
  const place = { path, "after-paragraph-id": paragraphs[start - 1]?.id ?? after };
  let current = withParts(exchange, { ...place, "absent?": false });
  for (const paragraph of back)
    for (const field of sharedFieldsOf(paragraph)) {
      const was = fieldValue(
        current[1].old.find(({ id }) => id === paragraph.id),
        field,
      );
      // What is replaced as a whole would all go to one place of the other side.
      const change = respellingOf(was, fieldValue(paragraph, field));
      [current] = carried(current, paragraph.id, field, change);
    }
  const returned = paragraphs.toSpliced(start, back.length, ...current[1].fresh);
  return [[withParts(current, { old: back })], [[insertion[0], { ...insertion[1], paragraphs: returned }]]];
}

/** Any other operation beside an exchange. Nothing when both stay as they are. */
export function exchangeAndOther(
  exchange: Exchange,
  other: DocumentOperation,
  isLater: boolean,
): TransformedPair | undefined {
  if (exchange[1]["absent?"]) {
    if (whileAbsent(exchange, other).length === 0) return [[], [other]];
    return isKind(other, ":insert-paragraphs-after") ? absentAndInsertion(exchange, other) : undefined;
  }
  const swapped = (result: TransformedPair | undefined): TransformedPair | undefined =>
    result && [result[1], result[0]];
  if (isKind(other, ":insert-paragraphs-after") || isKind(other, ":split")) {
    const renamed = exchangeAndReturn(exchange, other);
    if (renamed) return renamed;
    const result = swapped(insertionAndOther(other, exchange));
    if (result) return result;
  }
  if (
    isKind(other, ":remove-paragraphs-after") ||
    isKind(other, ":cards/remove") ||
    isKind(other, ":merge")
  ) {
    const result = swapped(removalAndOther(other, exchange));
    if (result) return result;
  }
  if (isKind(other, ":change-content")) return exchangeAndWriting(exchange, other);
  if (isKind(other, ":set-fields"))
    return swapped(fieldsAndOrder(other, exchange)) ?? exchangeAndWriting(exchange, other);
  if (isKind(other, ":split")) return exchangeAndSplit(exchange, other);
  if (isKind(other, ":merge")) return exchangeAndMerge(exchange, other, isLater);
  if (!isArranging(other)) return undefined;
  const held = exchangeAndHeld(exchange, other);
  if (held) return held;
  if (isKind(other, ":paragraphs/move")) return exchangeAndMove(exchange, other, isLater);
  return isKind(other, ":insert-paragraphs-after")
    ? exchangeAndInsertion(exchange, other)
    : exchangeAndRemoval(exchange, other);
}
