// A text that goes from one paragraph to another takes along what others write in it. Where a paragraph goes that it
// comes from or goes to, it is taken back, as the joining of the two is.
import { fieldPath, isSameField } from "@model/document/paragraph-text";
import { splitRichText } from "@model/document/rich-text";
import { startOfChange, textOf, transferSteps, withTransfers } from "../making/transfer-ops";
import { applyTextChange, deletionOf, insertionOf, invertTextChange, isInsert } from "../text/text-change";
import { splitTextChangeAt, type TransformOptions } from "../text/transform-text";
import type { DocumentOperation } from "../types";
import { inverseOf } from "../undoing/inverse";
import type { TransformedPair } from "./arrange-paragraphs";
import { fieldOf, withoutField } from "./field-pairs";
import {
  type FieldsOperation,
  isKind,
  type Of,
  type Removal,
  shifted,
  type TextOperation,
  textOperation,
  undoneBy,
} from "./pair-basics";
import { removalAndOther, removedParagraphs } from "./removal-pairs";
import { cutOf } from "./split-merge-pairs";
import { typingOf } from "./undo-pairs";

type Transfer = Of<":transfer">;
type Operations = readonly DocumentOperation[];

const all = (typed: string): number => typed.length;

type Place = Transfer[1]["to"];

const isSameText = (a: Omit<Place, "p">, b: Omit<Place, "p">): boolean =>
  a["paragraph-id"] === b["paragraph-id"] && isSameField(a.field, b.field);

const isShift = ([, { from, to }]: Transfer): boolean => isSameText(from, to);

/** Where the text stands before it goes: by then it has come to its new place already. */
const startOf = (transfer: Transfer): number => {
  const { from, to, text } = transfer[1];
  return isShift(transfer) && from.p > to.p ? from.p - text.t.length : from.p;
};

const endOf = (transfer: Transfer): number => startOf(transfer) + transfer[1].text.t.length;

/** A text that goes to another place in its paragraph takes along what others write in it, too. */
function shiftAndText(shift: Transfer, text: TextOperation): TransformedPair {
  const [kind, { from, to, text: moved, ...params }] = shift;
  const places = [startOf(shift), endOf(shift), to.p].sort((a, b) => a - b) as [number, number, number]; // safe: three
  const above = splitTextChangeAt(text[1].change, places[0], all);
  const upper = splitTextChangeAt(above.after, places[1] - places[0], all);
  const lower = splitTextChangeAt(upper.after, places[2] - places[1], all);
  const end = above.at + upper.at + lower.at;
  const goesDown = to.p > startOf(shift);
  const next = applyTextChange(moved, (goesDown ? upper : lower).before);
  const [source, target] = goesDown ? [above.at, end] : [end, above.at];
  return [
    next.t ? [[kind, { ...params, from: { ...from, p: source }, to: { ...to, p: target }, text: next }]] : [],
    textOperation(text, [
      ...above.before,
      ...shifted(lower.before, above.at),
      ...shifted(upper.before, above.at + lower.at),
      ...shifted(lower.after, end),
    ]),
  ];
}

function transferAndText(
  transfer: Transfer,
  text: TextOperation,
  options?: TransformOptions,
): TransformedPair {
  const { from, to, text: moved } = transfer[1];
  const { "paragraph-id": id, change, "merged-from": origins = [] } = text[1];
  if (isShift(transfer) && isSameText(from, text[1])) return shiftAndText(transfer, text);
  if (isSameText(to, text[1])) {
    const { before, after, at } = splitTextChangeAt(change, to.p, to["goes-on?"] ? undefined : all);
    return [
      [[transfer[0], { ...transfer[1], to: { ...to, p: at } }]],
      textOperation(text, [...before, ...shifted(after, at + moved.t.length)]),
    ];
  }
  if (!isSameText(from, text[1])) return [[transfer], [text]];
  // What is typed right before a part that goes back ends the text that stays, unless it came from there or begins the line.
  const goesBack = options?.["undoes?"] || transfer[1]["undo?"] || transfer[1]["returning?"];
  const isFromThere = origins.includes(to["paragraph-id"]);
  const upper = splitTextChangeAt(
    change,
    from.p,
    (from.p === 0 && (!goesBack || from["goes-on?"])) || isFromThere ? undefined : all,
  );
  // Where two texts change places, what begins the other one stays with that.
  const staysBehind = (from["goes-on?"] || isFromThere) && !goesBack;
  const lower = splitTextChangeAt(upper.after, moved.t.length, staysBehind ? undefined : all);
  const next = applyTextChange(moved, lower.before);
  const { "parent-id": _, ...typed } = text[1];
  const parent = to["parent-id"] && { "parent-id": to["parent-id"] };
  const along: TextOperation = [
    text[0],
    { ...typed, ...parent, field: to.field, "merged-from": [...origins, id] },
  ];
  return [
    next.t ? [[transfer[0], { ...transfer[1], from: { ...from, p: upper.at }, text: next }]] : [],
    [
      ...textOperation(text, [...upper.before, ...shifted(lower.after, upper.at)]),
      ...textOperation(along, shifted(lower.before, to.p), to["paragraph-id"]),
    ],
  ];
}

/** A text that is set as a whole counts as typed: it goes along, too. */
function transferAndFields(
  transfer: Transfer,
  fields: FieldsOperation,
  options?: TransformOptions,
): TransformedPair | undefined {
  const { from, to } = transfer[1];
  const typing = [from, to]
    .filter((place) => place["paragraph-id"] === fields[1]["paragraph-id"])
    .map((place) => typingOf(fields, place.field))
    .find((each) => each !== undefined);
  if (!typing) return undefined;
  const [next, typed] = transferAndText(transfer, typing, options);
  return [next, [...withoutField(fields, fieldOf(fieldPath(typing[1].field))), ...typed]];
}

const isWithin = (inner: Transfer, outer: Transfer): boolean =>
  isSameText(inner[1].from, outer[1].from) &&
  startOf(inner) >= startOf(outer) &&
  endOf(inner) <= endOf(outer);

/** The same in several steps, so that the other one takes the text of each as a whole or not at all. */
function inSteps(transfer: Transfer, other: Transfer): readonly Transfer[] {
  const [kind, { from, to, text, ...params }] = transfer;
  const start = startOf(transfer);
  const isHere = (place: Place) => isSameText(place, from);
  const cuts = [
    ...(isHere(other[1].from) ? [startOf(other), endOf(other)] : []),
    ...(isHere(other[1].to) ? [other[1].to.p] : []),
  ].filter((p) => p > start && p < endOf(transfer));
  const ends = [...new Set(cuts.sort((a, b) => a - b)), endOf(transfer)].map((p) => p - start);
  const goesDown = isShift(transfer) && to.p > start;
  const goesUp = isShift(transfer) && !goesDown;
  let [rest, done] = [text, 0];
  return ends.map((end) => {
    const [part, more] = splitRichText(rest, end - done);
    const source = { ...from, p: goesUp ? start + end : start };
    const target = { ...to, p: goesDown ? to.p : to.p + done };
    [rest, done] = [more, end];
    return [kind, { ...params, from: source, to: target, text: part }];
  });
}

/** A transfer for each of the texts that leave, when they are all that arrives. */
function inParts(arriving: TextOperation, leaving: readonly TextOperation[]): readonly TextOperation[] {
  const texts = leaving.map(([, { change }]) => textOf(invertTextChange(change).filter(isInsert)));
  const whole = textOf(arriving[1].change.filter(isInsert))?.t;
  if (leaving.length < 2 || whole !== texts.map((text) => text?.t).join("")) return [arriving, ...leaving];
  const start = startOfChange(arriving[1].change);
  let done = 0;
  return leaving.flatMap((half, k) => {
    const { change } = half[1];
    const insertion = insertionOf(texts[k]!, start + done);
    done += texts[k]!.t.length;
    // What comes to its own paragraph later isn't above it yet.
    const isBelow = isSameText(half[1], arriving[1]) && startOfChange(change) >= start;
    return [
      [arriving[0], { ...arriving[1], change: insertion }],
      [half[0], { ...half[1], change: shifted(change, isBelow ? done - whole.length : 0) }],
    ];
  });
}

/**
 * The halves of a transfer after another operation, as one again: either may be in another paragraph now, and what
 * leaves in several. Nothing when the text is in its place already.
 */
export function rejoined(halves: Operations): Operations {
  const texts = halves.filter((half) => isKind(half, ":change-content"));
  const [arriving, ...leaving] = texts;
  if (!arriving || leaving.length === 0 || texts.length < halves.length) return withTransfers(halves);
  const parts = inParts(arriving, leaving);
  const named = parts.map(([kind, params], k): TextOperation => {
    const other = parts[k % 2 === 0 ? k + 1 : k - 1];
    return [kind, { ...params, ...(other && { "other-id": other[1]["paragraph-id"] }) }];
  });
  const isThere = (each: Transfer) =>
    isShift(each) && each[1].to.p >= startOf(each) && each[1].to.p <= endOf(each);
  return withTransfers(named).filter((each) => !(isKind(each, ":transfer") && isThere(each)));
}

/** The first one carries the other one's text where it touches that. */
function transferAndTransfer(carrier: Transfer, other: Transfer): TransformedPair {
  let left: Operations = [carrier];
  const carried = (text: TextOperation): readonly TextOperation[] => {
    const [transfer] = left;
    if (!transfer || !isKind(transfer, ":transfer")) return [text];
    const [after, moved] = transferAndText(transfer, text);
    left = after;
    return moved as readonly TextOperation[]; // safe: what is carried stays text
  };
  const next = inSteps(other, carrier).flatMap((step) =>
    rejoined(transferSteps(step[1]).flatMap((half) => carried(half))),
  );
  return [left, next];
}

/** The text goes with the paragraph that it was in, also from where it has gone since. */
function leavingAndRemoval(transfer: Transfer, removal: Removal): TransformedPair {
  const { text, to } = transfer[1];
  let changed = removal;
  const isLeft = transferSteps(transfer[1]).map((step) => {
    const [next] = removalAndOther(changed, step)?.[0] ?? [];
    if (next) changed = next as Removal; // safe: what is done to a removed paragraph changes the removal
    return !next;
  });
  const place = { "paragraph-id": to["paragraph-id"], field: to.field };
  const change = shifted(deletionOf(text, 0), to.p);
  return [[], isLeft[0] ? [changed, [":change-content", { ...place, change }]] : [changed]];
}

/** Nothing when the two pass each other, or when the text has to go in two steps. */
export function transferAndOther(
  transfer: Transfer,
  other: DocumentOperation,
  options?: TransformOptions,
): TransformedPair | undefined {
  const { from, to } = transfer[1];
  if (isKind(other, ":change-content")) return transferAndText(transfer, other, options);
  if (isKind(other, ":set-fields")) return transferAndFields(transfer, other, options);
  const gone = removedParagraphs(other).map(({ id }) => id);
  const isMerge = isKind(other, ":merge");
  const isCut =
    isKind(other, ":split") &&
    other[1]["keeps-seam?"] === undefined &&
    [from, to].some((place) => isSameText(place, { "paragraph-id": other[1]["paragraph-id"] }));
  // The words between a line and the one above it meet only a cut in their middle.
  if (isCut && (from["goes-on?"] || to["goes-on?"])) {
    const { at } = cutOf(other);
    if (other[1]["paragraph-id"] !== from["paragraph-id"] || at <= from.p || at >= endOf(transfer))
      return undefined;
  }
  // The text can't go to a paragraph that has been joined to another one, and goes as a whole.
  if (isCut || (isMerge && gone.includes(to["paragraph-id"]))) {
    const [undone, standing] = undoneBy(transfer, other);
    return [standing, undone];
  }
  if (isMerge) return undefined;
  const [isFromGone, isToGone] = [from, to].map((place) => gone.includes(place["paragraph-id"]));
  if (!isFromGone && !isToGone) {
    // Back in the alternate of a line that is gone, nobody would see the text, nor what is typed in it by then.
    const isHomeless = gone.some((id) => id === from["parent-id"]);
    return isHomeless ? [[[transfer[0], { ...transfer[1], "returning?": true }]], [other]] : undefined;
  }
  const { "returning?": isReturning, "restoring?": isRestoring } = transfer[1];
  if (isRestoring || (isToGone && (isReturning || isShift(transfer))))
    return isFromGone ? leavingAndRemoval(transfer, other as Removal) : undefined; // safe: it removes paragraphs
  // The text is there again when others bring the paragraph back. What takes it there twice gives way no more.
  const flags = { "returning?": true, ...(isReturning && { "restoring?": true }) };
  return [[], [[transfer[0], { ...transfer[1], ...flags, from: to, to: from }], other]];
}

const isSamePlace = (a: Place, b: Place): boolean => isSameText(a, b) && a.p === b.p;

export function bothTransfers(a: Transfer, b: Transfer): TransformedPair {
  const isSame = isSamePlace(a[1].from, b[1].from) && isSamePlace(a[1].to, b[1].to);
  if (isSame && a[1].text.t === b[1].text.t) return [[], []];
  const flowsInto = (x: Transfer, y: Transfer) => isWithin(x, y) || isSameText(x[1].to, y[1].from);
  if (!flowsInto(b, a) && flowsInto(a, b)) {
    const [own, others] = transferAndTransfer(b, a);
    return [others, own];
  }
  const [others, own] = transferAndTransfer(a, b);
  // The text is in its paragraph already, and stays where the first one has put it.
  const isPlaced = own.every((each) => isKind(each, ":transfer") && isShift(each));
  return isPlaced ? [[...others, ...inverseOf(own)], []] : [others, own];
}
