// A text that goes from one paragraph to another takes along what others write in it. Where a paragraph goes that it
// comes from or goes to, it is taken back, as the joining of the two is.
import { equal } from "@model/data";
import { isSameField } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { applyTextChange } from "../text/text-change";
import { cutTextChange, type TransformOptions } from "../text/transform-text";
import { transferSteps, withTransfers } from "../transfer-ops";
import type { DocumentOperation } from "../types";
import type { TransformedPair } from "./arrange-paragraphs";
import {
  isKind,
  type Of,
  type Removal,
  shifted,
  type TextOperation,
  textOperation,
  undoneBy,
} from "./pair-basics";
import { removalAndOther, removedParagraphs } from "./removal-pairs";

type Transfer = Of<":transfer">;
type Operations = readonly DocumentOperation[];

const all = (typed: string): number => typed.length;

function transferAndText(
  transfer: Transfer,
  text: TextOperation,
  options?: TransformOptions,
): TransformedPair {
  const { field, from, to, text: moved } = transfer[1];
  const { "paragraph-id": id, change, "merged-from": origins = [] } = text[1];
  if (!isSameField(text[1].field, field)) return [[transfer], [text]];
  if (id === to["paragraph-id"]) {
    const { before, after, at } = cutTextChange(change, to.p, all);
    return [
      [[transfer[0], { ...transfer[1], to: { ...to, p: at } }]],
      textOperation(text, [...before, ...shifted(after, at + moved.t.length)]),
    ];
  }
  if (id !== from["paragraph-id"]) return [[transfer], [text]];
  // What is typed right before a part that goes back ends the text that stays, unless it came from there.
  const goesBack = options?.["undoes?"] || transfer[1]["undo?"] || transfer[1]["returning?"];
  const isFirst = (from.p === 0 && !goesBack) || origins.includes(to["paragraph-id"]);
  const upper = cutTextChange(change, from.p, isFirst ? undefined : all);
  const lower = cutTextChange(upper.after, moved.t.length, all);
  const next = applyTextChange(moved, lower.before);
  const along: TextOperation = [text[0], { ...text[1], "merged-from": [...origins, id] }];
  return [
    next.t ? [[transfer[0], { ...transfer[1], from: { ...from, p: upper.at }, text: next }]] : [],
    [
      ...textOperation(text, [...upper.before, ...shifted(lower.after, upper.at)]),
      ...textOperation(along, shifted(lower.before, to.p), to["paragraph-id"]),
    ],
  ];
}

const isWithin = ([, inner]: Transfer, [, outer]: Transfer): boolean =>
  inner.from["paragraph-id"] === outer.from["paragraph-id"] &&
  inner.from.p >= outer.from.p &&
  inner.from.p + inner.text.t.length <= outer.from.p + outer.text.t.length;

/** Two halves of a transfer after another one, as one again where they still are. */
function rejoined(arriving: Operations, leaving: Operations): Operations {
  // Safe: what is carried stays text.
  const [first, second, ...more] = [...arriving, ...leaving] as readonly TextOperation[];
  const named = ([kind, params]: TextOperation, other?: ParagraphId): TextOperation => {
    const { "other-id": _, "other-p": __, ...own } = params;
    return [kind, other ? { ...own, "other-id": other } : own];
  };
  const [to, from] = [first, second].map((each) => each?.[1]["paragraph-id"]);
  return arriving.length === 1 && more.length === 0 && first && second && to !== from
    ? withTransfers([named(first, from), named(second, to)])
    : [...arriving, ...leaving].map((each) => named(each as TextOperation)); // safe: the same
}

/** The first one carries the other one's text where it touches that. */
function transferAndTransfer(carrier: Transfer, other: Transfer): TransformedPair {
  const [arriving, leaving] = transferSteps(other[1]);
  const [between, arrived] = transferAndText(carrier, arriving);
  const [left] = between;
  const [after, gone] =
    left && isKind(left, ":transfer") ? transferAndText(left, leaving) : [between, [leaving]];
  return [after, rejoined(arrived, gone)];
}

/** What has come back to a paragraph goes with that. */
function returningAndRemoval(transfer: Transfer, removal: Removal): TransformedPair {
  let changed: DocumentOperation = removal;
  const left = transferSteps(transfer[1]).filter((step) => {
    const [next] = removalAndOther(changed as Removal, step)?.[0] ?? []; // safe: it stays a removal
    changed = next ?? changed;
    return !next;
  });
  return [left, [changed]];
}

/** Nothing when the two pass each other, or when the text has to go in two steps. */
export function transferAndOther(
  transfer: Transfer,
  other: DocumentOperation,
  options?: TransformOptions,
): TransformedPair | undefined {
  const { from, to } = transfer[1];
  if (isKind(other, ":change-content")) return transferAndText(transfer, other, options);
  const gone = removedParagraphs(other).map(({ id }) => id);
  const isMerge = isKind(other, ":merge");
  // The text can't go to a paragraph that has been joined to another one.
  if (isMerge && gone.includes(to["paragraph-id"])) {
    const [undone, standing] = undoneBy(transfer, other);
    return [standing, undone];
  }
  const isGone = [from, to].some((place) => gone.includes(place["paragraph-id"]));
  if (isMerge || !isGone) return undefined;
  if (transfer[1]["returning?"]) return returningAndRemoval(transfer, other as Removal); // safe: it removes paragraphs
  return [[], [[transfer[0], { ...transfer[1], from: to, to: from, "returning?": true }], other]];
}

export function bothTransfers(a: Transfer, b: Transfer): TransformedPair {
  if (equal(a[1].from, b[1].from) && equal(a[1].to, b[1].to) && a[1].text.t === b[1].text.t) return [[], []];
  const flowsInto = (x: Transfer, y: Transfer) =>
    isWithin(x, y) || x[1].to["paragraph-id"] === y[1].from["paragraph-id"];
  if (flowsInto(b, a) || !flowsInto(a, b)) return transferAndTransfer(a, b);
  const [afterA, afterB] = transferAndTransfer(b, a);
  return [afterB, afterA];
}
