import type { Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId, type RichText, splitRichText } from "@model/document/rich-text";
import {
  applyTextChange,
  deletionOf,
  insertionOf,
  invertTextChange,
  isDelete,
  isInsert,
} from "../text/text-change";
import { erasedBefore, splitTextChangeAt, type TransformOptions } from "../text/transform-text";
import type { DocumentOperation, Erased, TextEdit } from "../types";
import { inverse } from "../undoing/inverse";
import { type ArrangingOperation, rearrangementOf, type TransformedPair } from "./arrange-paragraphs";
import { type Place, samePath } from "./known-orders";
import { withStep } from "./origins";
import {
  isContent,
  isKind,
  type Merge,
  orderOf,
  type Split,
  shifted,
  type TextOperation,
  textOperation,
  undoneBy,
} from "./pair-basics";

type Cut = { readonly at: number; readonly tail: RichText };

/** Where a split cuts and what it cuts off. Without a deletion nothing stands after the cut, nor ever will. */
export function cutOf([, { deletion }]: Split): Cut {
  const deletes = deletion.filter(isDelete);
  if (deletes.length === 0) return { at: Number.POSITIVE_INFINITY, tail: emptyRichText };
  const at = Math.min(...deletes.map(({ p }) => p));
  return { at, tail: applyTextChange(emptyRichText, shifted(invertTextChange(deletion), -at)) };
}

const splitAt = (split: Split, id: ParagraphId, { at, tail }: Cut, content: RichText | undefined): Split => [
  ":split",
  {
    ...split[1],
    "paragraph-id": id,
    paragraph: { ...split[1].paragraph, content: content ?? emptyRichText },
    deletion:
      at === Number.POSITIVE_INFINITY ? [] : tail.t ? shifted(deletionOf(tail, 0), at) : [{ p: at, d: "" }],
  },
];

/** The split that moves all the text of a paragraph, and whatever is typed there meanwhile, to its new one. */
export const handingOver = (split: Split, from: Paragraph, content: RichText | undefined): Split => {
  const { "keeps-seam?": _, ...params } = split[1];
  return splitAt([":split", params], from.id, { at: 0, tail: from.content ?? emptyRichText }, content);
};

type Joint = { readonly at: number; readonly text: RichText };

/** Where a merge puts the text of the removed paragraph; unknown when it had none and the place isn't named. */
function jointOf([, { insertion }]: Merge): Joint | undefined {
  if (!insertion?.length) return undefined;
  const at = Math.min(...insertion.map(({ p }) => p));
  return { at, text: applyTextChange(emptyRichText, shifted(insertion, -at)) };
}

const mergeAt = (
  merge: Merge,
  id: ParagraphId,
  { at, text }: Joint,
  paragraph = merge[1].paragraph,
): Merge => [
  ":merge",
  {
    ...merge[1],
    "base-id": id,
    paragraph,
    insertion: text.t ? shifted(insertionOf(text, 0), at) : [{ p: at, i: "" }],
  },
];

const growthOf = (edit: TextEdit): number =>
  isInsert(edit) ? edit.i.length : isDelete(edit) ? -edit.d.length : 0;

/** The change follows the text that it changes: its first part stays, its second goes to the new paragraph. */
export function splitAndText(
  split: Split,
  text: TextOperation,
  options?: TransformOptions,
): TransformedPair | undefined {
  const { "paragraph-id": id, paragraph } = split[1];
  if (text[1]["paragraph-id"] !== id || !isContent(text[1].field)) return undefined;
  const cut = cutOf(split);
  if (cut.at === Number.POSITIVE_INFINITY) return [[split], [text]];
  const { "keeps-seam?": keepsSeam, erased = [] } = split[1];
  const isUndone = options?.["undoes?"] || text[1]["undo?"];
  const keeps = (typed: string): number => {
    const known = isUndone ? erasedBefore(typed, erased) : undefined;
    return known ?? (keepsSeam && !text[1]["merged-from"]?.includes(paragraph.id) ? typed.length : 0);
  };
  const { before, after, at } = splitTextChangeAt(text[1].change, cut.at, keeps);
  const gone: Erased = [
    ...before.filter(isDelete).map(({ d }) => [d, ""] as const),
    ...after.filter(isDelete).map(({ d }) => ["", d] as const),
  ];
  const next: Split = gone.length > 0 ? [split[0], { ...split[1], erased: [...erased, ...gone] }] : split;
  const content = applyTextChange(paragraph.content ?? emptyRichText, after);
  return [
    [splitAt(next, id, { at, tail: applyTextChange(cut.tail, after) }, content)],
    [...textOperation(text, before), ...textOperation(text, after, paragraph.id)],
  ];
}

export function splitAndSplit(a: Split, b: Split): TransformedPair {
  const id = a[1]["paragraph-id"];
  const [cutA, cutB] = [cutOf(a), cutOf(b)];
  const [newA, newB] = [a[1].paragraph, b[1].paragraph];
  const shorter = (cut: Cut, other: Cut): Cut => ({
    at: cut.at,
    tail: splitRichText(cut.tail, other.at - cut.at)[0],
  });
  const further = (cut: Cut, by: number): Cut => ({ at: cut.at - by, tail: cut.tail });
  const head = ({ content = emptyRichText }: Paragraph, length: number) => splitRichText(content, length)[0];
  if (cutA.at < cutB.at || (a[1]["leaves-nothing?"] && cutA.at === cutB.at && Number.isFinite(cutA.at))) {
    return [
      [splitAt(a, id, shorter(cutA, cutB), head(newA, cutB.at - cutA.at))],
      [splitAt(b, newA.id, further(cutB, cutA.at), newB.content)],
    ];
  }
  if (cutA.at > cutB.at) {
    return [
      [splitAt(a, newB.id, further(cutA, cutB.at), newA.content)],
      [splitAt(b, id, shorter(cutB, cutA), head(newB, cutA.at - cutB.at))],
    ];
  }
  // One new paragraph is enough. The text moves over, so that what was typed into the other one since goes along.
  // That one goes by a merge that names no place, which gives way when there is text in it after all.
  const emptied: Paragraph = { ...newB, content: emptyRichText };
  return [
    [
      handingOver(a, newB, newA.content),
      [":merge", { "order-path": orderOf(b), "base-id": id, paragraph: emptied }],
    ],
    [],
  ];
}

export function mergeAndText(merge: Merge, text: TextOperation): TransformedPair | undefined {
  const { "base-id": base, paragraph } = merge[1];
  const { "paragraph-id": id, change, field } = text[1];
  if ((id !== base && id !== paragraph.id) || !isContent(field)) return undefined;
  const joint = jointOf(merge);
  if (id === base) {
    if (!joint) return undefined;
    const at = change.reduce((sum, edit) => sum + growthOf(edit), joint.at);
    return [[mergeAt(merge, base, { at, text: joint.text })], [text]];
  }
  if (!joint) return undoneBy(text, merge);
  const changed: Paragraph = {
    ...paragraph,
    content: applyTextChange(paragraph.content ?? emptyRichText, change),
  };
  const origins = [...(text[1]["merged-from"] ?? []), id];
  return [
    [mergeAt(merge, base, { at: joint.at, text: applyTextChange(joint.text, change) }, changed)],
    textOperation([text[0], { ...text[1], "merged-from": origins }], shifted(change, joint.at), base),
  ];
}

export function mergeAndSplit(merge: Merge, split: Split): TransformedPair | undefined {
  const { "base-id": base, paragraph } = merge[1];
  const { "paragraph-id": id, paragraph: added } = split[1];
  const [joint, cut] = [jointOf(merge), cutOf(split)];
  if (id === base) {
    if (!joint) return [[[":merge", { ...merge[1], "base-id": added.id }]], [split]];
    const at = Math.min(cut.at, joint.at);
    const own = joint.at - at;
    const insertion = shifted(insertionOf(joint.text, 0), own);
    return [
      [mergeAt(merge, added.id, { at: own, text: joint.text })],
      [
        splitAt(
          split,
          base,
          { at, tail: applyTextChange(cut.tail, insertion) },
          applyTextChange(added.content ?? emptyRichText, insertion),
        ),
      ],
    ];
  }
  if (id !== paragraph.id) return undefined;
  if (!joint) return [[merge], [[":split", { ...split[1], "paragraph-id": base, deletion: [] }]]];
  const content = splitRichText(paragraph.content ?? emptyRichText, cut.at)[0];
  const text = splitRichText(joint.text, cut.at)[0];
  // A cut before the first letter comes to lie on the seam. What is typed at the end of the base stays there.
  const moved: Split = cut.at === 0 ? [":split", { ...split[1], "keeps-seam?": true }] : split;
  return [
    [mergeAt(merge, base, { at: joint.at, text }, { ...paragraph, content })],
    [splitAt(moved, base, { at: joint.at + cut.at, tail: cut.tail }, added.content)],
  ];
}

/** Three paragraphs become one, whichever pair is joined first. */
export function mergeAndMerge(upper: Merge, lower: Merge): TransformedPair | undefined {
  const middle = upper[1].paragraph;
  if (middle.id !== lower[1]["base-id"]) return undefined;
  const base = upper[1]["base-id"];
  const [joint, lowerJoint] = [jointOf(upper), jointOf(lower)];
  if (!lowerJoint) return [[upper], [[":merge", { ...lower[1], "base-id": base }]]];
  if (!joint) return undoneBy(lower, upper);
  const insertion = shifted(insertionOf(lowerJoint.text, 0), lowerJoint.at);
  const grown: Paragraph = {
    ...middle,
    content: applyTextChange(middle.content ?? emptyRichText, insertion),
  };
  return [
    [mergeAt(upper, base, { at: joint.at, text: applyTextChange(joint.text, insertion) }, grown)],
    [mergeAt(lower, base, { at: joint.at + lowerJoint.at, text: lowerJoint.text })],
  ];
}

/* Splits and merges against paragraphs that come, go or move */

const withPlaces = (
  operation: ArrangingOperation,
  ids: (ids: readonly Paragraph[]) => readonly Paragraph[],
  place: (place: Place) => Place,
): readonly ArrangingOperation[] => {
  const { from, to } = rearrangementOf(operation);
  if (operation[0] === ":paragraphs/move") {
    const moved = ids(operation[1]["paragraph-ids"].map((id) => ({ id, kind: ":general" }))).map(
      ({ id }) => id,
    );
    const [source, target] = [place(from!), place(to!)];
    const isStill = source.after === target.after && samePath(source.path, target.path);
    if (moved.length === 0 || isStill || (target.after !== null && moved.includes(target.after))) return [];
    return [
      [
        operation[0],
        {
          ...operation[1],
          "paragraph-ids": moved,
          "from-path": source.path,
          "from-id": source.after,
          "to-path": target.path,
          "to-id": target.after,
        },
      ],
    ];
  }
  const { path, after } = place((from ?? to)!);
  const paragraphs = ids(operation[1].paragraphs);
  return [
    [operation[0], { ...operation[1], paragraphs, path, "after-paragraph-id": after }] as ArrangingOperation,
  ];
};

/** The new paragraph always follows the one that it was cut from. */
export function splitAndArranging(split: Split, arranging: ArrangingOperation): TransformedPair | undefined {
  const { "paragraph-id": id, paragraph } = split[1];
  const path = orderOf(split);
  const { ids, from, to } = rearrangementOf(arranging);
  const isHere = (place: Place | undefined) => place?.after === id && samePath(place.path, path);
  const isTaken = from !== undefined && samePath(from.path, path) && ids.includes(id);
  if (!isTaken && !isHere(from) && !isHere(to)) return undefined;
  if (isTaken && !to && arranging[0] === ":remove-paragraphs-after" && arranging[1]["only-refs?"]) {
    return [[], [inverse(split), arranging]];
  }
  const cut = cutOf(split);
  const withTail = (paragraphs: readonly Paragraph[]) =>
    isTaken
      ? paragraphs.flatMap((item) =>
          item.id === id
            ? [
                { ...item, ...(item.content && { content: splitRichText(item.content, cut.at)[0] }) },
                paragraph,
              ]
            : [item],
        )
      : paragraphs;
  const afterTail = (place: Place) => (isHere(place) ? { ...place, after: paragraph.id } : place);
  const moved = withPlaces(arranging, withTail, afterTail).map((each) => {
    if (!isKind(each, ":remove-paragraphs-after") || !isKind(arranging, ":remove-paragraphs-after"))
      return each;
    const whole = arranging[1].paragraphs.find((item) => item.id === id);
    return whole ? withStep(each, whole, split) : each;
  });
  if (!isTaken) return [[split], moved];
  return [to ? [[":split", { ...split[1], "order-path": to.path }]] : [], moved];
}

/** What comes to a joined paragraph, such as an alternate, goes on to the one that it was joined to. */
export function mergeAndHeld(merge: Merge, arranging: ArrangingOperation): TransformedPair | undefined {
  const { "base-id": base, paragraph } = merge[1];
  const { ids, from, to } = rearrangementOf(arranging);
  if (to?.path[1] !== ":paragraphs" || to.path[2] !== paragraph.id) return undefined;
  // That goes back there because the other one has gone.
  if (arranging[0] === ":paragraphs/move" && arranging[1]["restoring?"]) return undefined;
  const place: Place = { path: to.path.with(2, base) as Place["path"], after: null };
  const move = (at: Place, flags: object): DocumentOperation => [
    ":paragraphs/move",
    {
      ...flags,
      "paragraph-ids": ids,
      "from-path": at.path,
      "from-id": at.after,
      "to-path": place.path,
      "to-id": place.after,
    },
  ];
  const isThere = from?.after === null && samePath(from.path, place.path);
  const passed: DocumentOperation =
    arranging[0] === ":insert-paragraphs-after"
      ? [arranging[0], { ...arranging[1], path: place.path, "after-paragraph-id": place.after }]
      : move(from!, arranging[1]);
  return [[move(to, {}), merge], isThere ? [] : [passed]];
}

/** Joined paragraphs stay joined: what was put between them comes after both. */
export function mergeAndArranging(merge: Merge, arranging: ArrangingOperation): TransformedPair | undefined {
  const { "base-id": base, paragraph } = merge[1];
  const path = orderOf(merge);
  const { ids, from, to } = rearrangementOf(arranging);
  const isAfter = (place: Place | undefined, id: ParagraphId) =>
    place?.after === id && samePath(place.path, path);
  const takes = (id: ParagraphId) => from !== undefined && samePath(from.path, path) && ids.includes(id);
  const [takesBase, takesPart] = [takes(base), takes(paragraph.id)];
  if (!to) {
    // Without a word in it, a joined paragraph is as good as removed.
    if (!takesBase && takesPart && !paragraph.content?.t && isKind(arranging, ":remove-paragraphs-after")) {
      const paragraphs = arranging[1].paragraphs.filter(({ id }) => id !== paragraph.id);
      return [[], paragraphs.length > 0 ? [[arranging[0], { ...arranging[1], paragraphs }]] : []];
    }
    if (takesBase || takesPart) {
      // Safe: the inverse of a merge is a split. What was typed at the seam goes to the part that stays.
      const [kind, params] = inverse(merge) as Split;
      return [[], [[kind, { ...params, "keeps-seam?": !takesBase }], arranging]];
    }
    if (!isAfter(from, paragraph.id)) return undefined;
  } else if (
    !takesBase &&
    !takesPart &&
    ![from, to].some((p) => isAfter(p, base) || isAfter(p, paragraph.id))
  ) {
    return undefined;
  }
  const joined = (place: Place) => (isAfter(place, paragraph.id) ? { path, after: base } : place);
  const moved = withPlaces(arranging, (items) => items.filter(({ id }) => id !== paragraph.id), joined);
  if (!to) return [[merge], moved];

  // Where the two paragraphs stand once the other operation has taken place.
  const last = ids.at(-1)!;
  const isStill = from !== undefined && from.after === to.after && samePath(from.path, to.path);
  const home: Place = { path: takesBase ? to.path : path, after: base };
  let apart: Place | undefined;
  if (isStill || (takesBase && takesPart)) apart = undefined;
  else if (takesPart) apart = to;
  else if (takesBase) apart = from;
  else if (isAfter(to, base)) apart = { path, after: last };
  // Joined in a container that has been removed, the words would go with it.
  const stays =
    isKind(arranging, ":paragraphs/move") && (arranging[1]["restoring?"] || arranging[1]["homeless?"]);
  if (apart && stays) {
    return [[], [inverse(merge), arranging]];
  }
  const rejoined: Merge = [":merge", { ...merge[1], "order-path": home.path }];
  if (!apart) return [[takesBase ? rejoined : merge], moved];
  return [
    [
      [
        ":paragraphs/move",
        {
          "paragraph-ids": [paragraph.id],
          "from-path": apart.path,
          "from-id": apart.after,
          "to-path": home.path,
          "to-id": home.after,
          "restoring?": true,
        },
      ],
      takesBase ? rejoined : merge,
    ],
    moved,
  ];
}
