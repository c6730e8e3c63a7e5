/*
 * Takes two operations that were made on the same state and works out what each must become to
 * apply after the other. `transformPair` settles pairs of the same kind first, then tries the
 * rules of `eitherOrder` with the operations in both positions, and leaves the rest to the rules
 * for arrangements or lets both stand. Each rule returns two lists: its first operation as it
 * follows the second, and its second as it follows the first. An empty list means that nothing is
 * left to do, and undefined that the rule doesn't apply. Applying either operation and then the
 * other's list is meant to lead to one state.
 */
import { dict, entries, equal, getIn, type Path, removeIn, setIn } from "../data";
import { mainOrder, type OrderPath, type Paragraph } from "../document/paragraph";
import {
  emptyRichText,
  type Field,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "../document/rich-text";
import {
  type ArrangingOperation,
  isArranging,
  rearrangementOf,
  type TransformedPair,
  transformArrangements,
} from "./arrange-paragraphs";
import { fieldKeys, toPathOperations } from "./document-operations";
import { inverse } from "./inverse";
import { type Place, samePath } from "./known-orders";
import { applyPathOperation } from "./path-operations";
import {
  applyTextChange,
  deletionOf,
  insertionOf,
  invertTextChange,
  isDelete,
  isInsert,
} from "./text-change";
import { cutTextChange, type TransformOptions, transformTextChanges } from "./transform-text";
import type { DocumentOperation, OperationKind, TextChange, TextEdit } from "./types";

type Of<Kind extends OperationKind> = Extract<DocumentOperation, readonly [Kind, unknown]>;
type TextOperation = Of<":change-content">;
type FieldsOperation = Of<":set-fields">;
type Split = Of<":split">;
type Merge = Of<":merge">;
type Removal = Of<":remove-paragraphs-after"> | Of<":cards/remove"> | Merge;
type Insertion = Of<":insert-paragraphs-after">;

const isKind = <Kind extends OperationKind>(
  operation: DocumentOperation,
  kind: Kind,
): operation is Of<Kind> => operation[0] === kind;

const isContent = (field: Field | undefined): boolean => {
  const keys = fieldKeys(field);
  return keys.length === 1 && keys[0] === ":content";
};

/**
 * A field may be a single key or a path of keys, so the key lists are compared.
 */
const sameField = (a: Field | undefined, b: Field | undefined): boolean =>
  a === b || equal(fieldKeys(a), fieldKeys(b));

/**
 * A change with no edits left gives no operation at all. Passing an id sends the change to another
 * paragraph.
 */
const textOperation = (
  original: TextOperation,
  change: TextChange,
  id = original[1]["paragraph-id"],
): readonly TextOperation[] =>
  change.length > 0 ? [[":change-content", { ...original[1], "paragraph-id": id, change }]] : [];

const shifted = (change: TextChange, by: number): TextChange =>
  by === 0 ? change : change.map((edit) => ({ ...edit, p: edit.p + by }));

/**
 * A missing or empty path stands for the main order.
 */
const orderOf = (operation: Split | Merge): OrderPath => {
  const path = operation[1]["order-path"];
  return path?.length ? path : mainOrder;
};

/* Text against text, fields against fields */

function textAndText(
  a: TextOperation,
  b: TextOperation,
  options: TransformOptions | undefined,
): TransformedPair {
  const [changeA, changeB] = transformTextChanges(a[1].change, b[1].change, options);
  return [textOperation(a, changeA), textOperation(b, changeB)];
}

/**
 * A path counts as a prefix of itself, so equal places meet too.
 */
const isPrefix = (start: Path, path: Path): boolean =>
  start.length <= path.length && start.every((segment, k) => segment === path[k]);

/** A value that is set and removed at once only makes the maps around it. */
type Write = { readonly path: Path; readonly value: unknown; readonly isRemoval: boolean };

/** What is left at each field once the operation is applied. */
const writesOf = ([, { to, unset }]: FieldsOperation): readonly Write[] => {
  const removed = (unset ?? []).map(fieldKeys);
  const isRemoved = (path: Path) => removed.some((other) => equal(other, path));
  const set = Array.from(entries(to), ([field, value]): Write => {
    const path = fieldKeys(field);
    return { path, value, isRemoval: isRemoved(path) };
  });
  // Fields that are both set and unset are in `set` already, with their value; adding them here
  // would write them twice.
  const onlyRemoved = removed.filter((path) => !set.some((write) => equal(write.path, path)));
  return [...set, ...onlyRemoved.map((path) => ({ path, value: undefined, isRemoval: true }))];
};

/**
 * Carries out a write inside a value that stands at `path`, which must be a prefix of the write's
 * own path. For `path` [":format"] and a write of 3 to [":format", ":top"], the rest is [":top"],
 * and the map gets top 3. Setting comes before removing, so that the maps on the way exist even if
 * the key goes again.
 */
const written = (value: unknown, path: Path, write: Write): unknown => {
  const rest = write.path.slice(path.length);
  const set = write.value === undefined ? value : setIn(value, rest, write.value);
  return write.isRemoval ? removeIn(set, rest) : set;
};

const fieldOf = (path: Path): Field => (path.length === 1 ? path[0] : path) as Field;

/**
 * Rebuilds the operation from the writes that are left; without any there is no operation. Old
 * values are kept just for fields that are still written, so that undoing doesn't touch the
 * others.
 */
function fieldsOperation(original: FieldsOperation, writes: readonly Write[]): readonly FieldsOperation[] {
  if (writes.length === 0) return [];
  const kept = (field: Field) => writes.some(({ path }) => equal(path, fieldKeys(field)));
  const removed = writes.filter(({ isRemoval }) => isRemoval).map(({ path }) => fieldOf(path));
  // `unset` is taken out here, or the original list would survive when no removal is left.
  const { unset: _, from, ...params } = original[1];
  return [
    [
      ":set-fields",
      {
        ...params,
        to: dict(writes.map(({ path, value }) => [fieldOf(path), value])),
        ...(from ? { from: dict(Array.from(entries(from)).filter(([field]) => kept(field))) } : {}),
        ...(removed.length > 0 ? { unset: removed } : {}),
      },
    ],
  ];
}

/** The later operation wins each place that both write; its old values become those that the first one set. */
function fieldsAndFields(a: FieldsOperation, b: FieldsOperation): TransformedPair {
  const [writesA, writesB] = [writesOf(a), writesOf(b)];
  const meets = (x: Write, y: Write) => isPrefix(x.path, y.path) || isPrefix(y.path, x.path);
  // Writes to separate places, such as `:kind` and `:color`, don't disturb each other.
  if (!writesA.some((x) => writesB.some((y) => meets(x, y)))) return [[a], [b]];
  // Removing one key of a map leaves the map that the first operation made for it.
  const wins = ({ path, isRemoval }: Write, write: Write) =>
    isPrefix(path, write.path) &&
    !(isRemoval && path.length > 1 && path.length === write.path.length && write.value !== undefined);
  // What `a` still has to write once `b` stands: whatever `b` covers is dropped, and the rest is
  // adapted to it.
  const left = writesA
    .filter((write) => !writesB.some((other) => wins(other, write)))
    .map((write): Write => {
      // The same place, set by `a` and removed by `b`: setting and removing it again leaves the
      // map around it, just as `b` does after `a`.
      if (writesB.some(({ path }) => equal(path, write.path))) return { ...write, isRemoval: true };
      // `a` writes a whole map and `b` something inside it. If `a` sets the format to top 1 and
      // align left, and `b` sets top to 5, then `a` now writes top 5 and align left.
      const inside = writesB.filter(({ path }) => isPrefix(write.path, path));
      if (inside.length === 0) return write;
      const value = inside.reduce((current, inner) => written(current, write.path, inner), write.value);
      return { path: write.path, value, isRemoval: value === undefined };
    });
  const { from } = b[1];
  if (!from) return [fieldsOperation(a, left), [b]];
  // Undoing `b` must lead back to what `a` left, not to the state before both. If a colour was 1
  // and `a` made it 2, the old value in `b` turns from 1 into 2.
  const before = dict(
    Array.from(entries(from), ([field, old]) => {
      const path = fieldKeys(field);
      const value = writesA.reduce((current: unknown, write) => {
        // `a` wrote this place or a map around it, so the old value is found inside what `a`
        // wrote.
        if (isPrefix(write.path, path)) return getIn(write.value, path.slice(write.path.length));
        return isPrefix(path, write.path) ? written(current, path, write) : current;
      }, old);
      return [field, value ?? null] as const;
    }),
  );
  return [fieldsOperation(a, left), [[":set-fields", { ...b[1], from: before }]]];
}

/* Paragraphs cut in two and joined */

type Cut = { readonly at: number; readonly tail: RichText };

/** Where a split cuts and what it cuts off. Without a deletion nothing stands after the cut, nor ever will. */
function cutOf([, { deletion }]: Split): Cut {
  const deletes = deletion.filter(isDelete);
  if (deletes.length === 0) return { at: Number.POSITIVE_INFINITY, tail: emptyRichText };
  // The lowest position is the cut. Deleting "lo" at 3 gives `at` 3 and, once the inverted
  // deletion is moved to 0 and applied to an empty text, the tail "lo".
  const at = Math.min(...deletes.map(({ p }) => p));
  return { at, tail: applyTextChange(emptyRichText, shifted(invertTextChange(deletion), -at)) };
}

/**
 * Writes a cut back into a split, so that `cutOf` reads the same cut from it. With an empty tail,
 * a deletion of no letters keeps the position; an empty list would be read as a cut at infinity.
 */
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

/**
 * The place in the base paragraph where the joined text begins, and that text.
 */
type Joint = { readonly at: number; readonly text: RichText };

/** Where a merge puts the text of the removed paragraph; unknown when it had none and the place isn't named. */
function jointOf([, { insertion }]: Merge): Joint | undefined {
  if (!insertion?.length) return undefined;
  const at = Math.min(...insertion.map(({ p }) => p));
  return { at, text: applyTextChange(emptyRichText, shifted(insertion, -at)) };
}

/**
 * Writes a joint back into a merge. As in `splitAt`, an edit without letters keeps the place when
 * the text is empty, since `jointOf` can't find it in an empty insertion.
 */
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

/**
 * By how much an edit lengthens the text: inserting "ab" gives 2, deleting "abc" gives -3, and
 * setting marks 0.
 */
const growthOf = (edit: TextEdit): number =>
  isInsert(edit) ? edit.i.length : isDelete(edit) ? -edit.d.length : 0;

/** The change follows the text that it changes: its first part stays, its second goes to the new paragraph. */
function splitAndText(split: Split, text: TextOperation): TransformedPair | undefined {
  const { "paragraph-id": id, paragraph } = split[1];
  if (text[1]["paragraph-id"] !== id || !isContent(text[1].field)) return undefined;
  const cut = cutOf(split);
  // Nothing is cut off, so the whole text stays in the old paragraph and neither operation
  // changes.
  if (cut.at === Number.POSITIVE_INFINITY) return [[split], [text]];
  const { before, after, at } = cutTextChange(text[1].change, cut.at);
  // The second part goes into both the new paragraph's content and the tail that the split
  // deletes, or typed letters would be left behind in the old paragraph. An insertion at 4 of a
  // text cut at 3 lands at 1 of the new one.
  const content = applyTextChange(paragraph.content ?? emptyRichText, after);
  return [
    [splitAt(split, id, { at, tail: applyTextChange(cut.tail, after) }, content)],
    [...textOperation(text, before), ...textOperation(text, after, paragraph.id)],
  ];
}

/**
 * Both splits cut the same paragraph, which ends as three pieces in the order of the cuts. With
 * "abcdef" cut by `a` at 2 and by `b` at 4, `a` after `b` finds "abcd" and cuts off "cd" alone;
 * `b` after `a` cuts the new paragraph "cdef" at 4 - 2 = 2.
 */
function splitAndSplit(a: Split, b: Split): TransformedPair {
  const id = a[1]["paragraph-id"];
  const [cutA, cutB] = [cutOf(a), cutOf(b)];
  const [newA, newB] = [a[1].paragraph, b[1].paragraph];
  const shorter = (cut: Cut, other: Cut): Cut => ({
    at: cut.at,
    tail: splitRichText(cut.tail, other.at - cut.at)[0],
  });
  const further = (cut: Cut, by: number): Cut => ({ at: cut.at - by, tail: cut.tail });
  const head = ({ content = emptyRichText }: Paragraph, length: number) => splitRichText(content, length)[0];
  if (cutA.at < cutB.at) {
    return [
      [splitAt(a, id, shorter(cutA, cutB), head(newA, cutB.at - cutA.at))],
      [splitAt(b, newA.id, further(cutB, cutA.at), newB.content)],
    ];
  }
  // The mirror image: `a` cuts further back, so it now cuts the paragraph that `b` made.
  if (cutA.at > cutB.at) {
    return [
      [splitAt(a, newB.id, further(cutA, cutB.at), newA.content)],
      [splitAt(b, id, shorter(cutB, cutA), head(newB, cutA.at - cutB.at))],
    ];
  }
  // One new paragraph is enough. The text moves over, so that what was typed into the other one since goes along.
  const emptied: Paragraph = { ...newB, content: emptyRichText };
  // After `b`, `a` cuts that paragraph at 0 into its own and then takes the empty one away. After
  // `a`, nothing is left for `b` to do.
  return [
    [
      splitAt(a, newB.id, { at: 0, tail: newB.content ?? emptyRichText }, newA.content),
      [":remove-paragraphs-after", { path: orderOf(b), "after-paragraph-id": id, paragraphs: [emptied] }],
    ],
    [],
  ];
}

function mergeAndText(merge: Merge, text: TextOperation): TransformedPair | undefined {
  const { "base-id": base, paragraph } = merge[1];
  const { "paragraph-id": id, change, field } = text[1];
  if ((id !== base && id !== paragraph.id) || !isContent(field)) return undefined;
  const joint = jointOf(merge);
  // The text was changed in the paragraph that stays: the text operation still fits, and the merge
  // has to find its new place.
  if (id === base) {
    if (!joint) return undefined;
    // The whole growth counts, wherever the edits are, which holds because the text is joined on
    // at the end of the base. With the joint at 5, two letters more and one less give 6.
    const at = change.reduce((sum, edit) => sum + growthOf(edit), joint.at);
    return [[mergeAt(merge, base, { at, text: joint.text })], [text]];
  }
  // Without a known place the change can't be carried into the base, so the merge is undone and
  // the text changed in its own paragraph.
  if (!joint) return undoneBy(text, merge);
  // The merge also carries the removed paragraph as changed, so that undoing it brings the change
  // back.
  const changed: Paragraph = {
    ...paragraph,
    content: applyTextChange(paragraph.content ?? emptyRichText, change),
  };
  // After the merge the same edit belongs to the base, moved by the joint: position 2 with a joint
  // at 5 becomes 7.
  return [
    [mergeAt(merge, base, { at: joint.at, text: applyTextChange(joint.text, change) }, changed)],
    textOperation(text, shifted(change, joint.at), base),
  ];
}

/** `first` stands and `second` is taken back. */
const undoneBy = (first: DocumentOperation, second: DocumentOperation): TransformedPair => [
  [],
  [inverse(second), first],
];

function mergeAndSplit(merge: Merge, split: Split): TransformedPair | undefined {
  const { "base-id": base, paragraph } = merge[1];
  const { "paragraph-id": id, paragraph: added } = split[1];
  const [joint, cut] = [jointOf(merge), cutOf(split)];
  // The base itself was split. Its end is now in the added paragraph, so the merge joins on there.
  if (id === base) {
    if (!joint) return [[[":merge", { ...merge[1], "base-id": added.id }]], [split]];
    // A split that cuts nothing off has its cut at infinity; the smaller number then puts it at
    // the joint, right before the merged text. A base of "hello" cut at 2 has its joint at 5, so
    // the merged text lands at 5 - 2 = 3 of "llo".
    const at = Math.min(cut.at, joint.at);
    const own = joint.at - at;
    const insertion = shifted(insertionOf(joint.text, 0), own);
    // Seen after the merge, the split cuts off the merged text as well, so the insertion is added
    // to both its tail and the new paragraph.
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
  // From here on it is the removed paragraph that was split, and only its first part is merged;
  // the second stays a paragraph of its own.
  if (id !== paragraph.id) return undefined;
  if (!joint) return [[merge], [[":split", { ...split[1], "paragraph-id": base }]]];
  const content = splitRichText(paragraph.content ?? emptyRichText, cut.at)[0];
  const text = splitRichText(joint.text, cut.at)[0];
  // After the merge the cut lies in the base: a joint at 5 and a cut at 2 give 7.
  return [
    [mergeAt(merge, base, { at: joint.at, text }, { ...paragraph, content })],
    [splitAt(split, base, { at: joint.at + cut.at, tail: cut.tail }, added.content)],
  ];
}

/** Three paragraphs become one, whichever pair is joined first. */
function mergeAndMerge(upper: Merge, lower: Merge): TransformedPair | undefined {
  const middle = upper[1].paragraph;
  // The rule needs the paragraph that `upper` removes to be the one that `lower` joins onto.
  // `transformPair` also tries the two the other way round.
  if (middle.id !== lower[1]["base-id"]) return undefined;
  const base = upper[1]["base-id"];
  const [joint, lowerJoint] = [jointOf(upper), jointOf(lower)];
  if (!joint || !lowerJoint) return undefined;
  // The middle paragraph grows by the lower text before it goes up, both in what is inserted and
  // in what undoing brings back.
  const insertion = shifted(insertionOf(lowerJoint.text, 0), lowerJoint.at);
  const grown: Paragraph = {
    ...middle,
    content: applyTextChange(middle.content ?? emptyRichText, insertion),
  };
  // With the middle joined on at 5 and the lower text at 3 of it, `lower` after `upper` inserts at
  // 8 of the base.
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
    // A move names ids alone, so they are wrapped as bare paragraphs for the callback, and just
    // the ids are taken out again.
    const moved = ids(operation[1]["paragraph-ids"].map((id) => ({ id, kind: ":general" }))).map(
      ({ id }) => id,
    );
    const [source, target] = [place(from!), place(to!)];
    const isStill = source.after === target.after && samePath(source.path, target.path);
    // The adapted move may have nothing to move, end where it began or aim behind one of its own
    // paragraphs; then no operation is left.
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
  // A removal has just the place it takes from, an insertion just the one it puts into.
  const { path, after } = place((from ?? to)!);
  const paragraphs = ids(operation[1].paragraphs);
  return [
    [operation[0], { ...operation[1], paragraphs, path, "after-paragraph-id": after }] as ArrangingOperation,
  ];
};

/** The new paragraph always follows the one that it was cut from. */
function splitAndArranging(split: Split, arranging: ArrangingOperation): TransformedPair | undefined {
  const { "paragraph-id": id, paragraph } = split[1];
  const path = orderOf(split);
  const { ids, from, to } = rearrangementOf(arranging);
  // The place directly behind the split paragraph, where the new one now stands.
  const isHere = (place: Place | undefined) => place?.after === id && samePath(place.path, path);
  const isTaken = from !== undefined && samePath(from.path, path) && ids.includes(id);
  // An arrangement that neither takes the split paragraph nor works right behind it isn't
  // affected.
  if (!isTaken && !isHere(from) && !isHere(to)) return undefined;
  // A removal of references alone is met by taking the split back first, so the new paragraph
  // doesn't stay behind.
  if (isTaken && !to && arranging[0] === ":remove-paragraphs-after" && arranging[1]["only-refs?"]) {
    return [[], [inverse(split), arranging]];
  }
  const cut = cutOf(split);
  // A taken paragraph goes along in its two parts: the shortened one, and right behind it the new
  // one.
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
  // With p split into p and n, what was to come after p now comes after n.
  const afterTail = (place: Place) => (isHere(place) ? { ...place, after: paragraph.id } : place);
  const moved = withPlaces(arranging, withTail, afterTail);
  if (!isTaken) return [[split], moved];
  // If the paragraph was moved, it is split in its new order. If it was removed, the split has
  // nothing left to cut.
  return [to ? [[":split", { ...split[1], "order-path": to.path }]] : [], moved];
}

/** Joined paragraphs stay joined: what was put between them comes after both. */
function mergeAndArranging(merge: Merge, arranging: ArrangingOperation): TransformedPair | undefined {
  const { "base-id": base, paragraph } = merge[1];
  const path = orderOf(merge);
  const { ids, from, to } = rearrangementOf(arranging);
  const isAfter = (place: Place | undefined, id: ParagraphId) =>
    place?.after === id && samePath(place.path, path);
  const takes = (id: ParagraphId) => from !== undefined && samePath(from.path, path) && ids.includes(id);
  const [takesBase, takesPart] = [takes(base), takes(paragraph.id)];
  if (!to) {
    // Removing either of the two undoes the merge first, so that just the paragraph that was meant
    // goes.
    if (takesBase || takesPart) return [[], [inverse(merge), arranging]];
    if (!isAfter(from, paragraph.id)) return undefined;
  } else if (
    !takesBase &&
    !takesPart &&
    ![from, to].some((p) => isAfter(p, base) || isAfter(p, paragraph.id))
  ) {
    return undefined;
  }
  // The merged paragraph can't serve as a place any more; the base, which holds its text, takes
  // over.
  const joined = (place: Place) => (isAfter(place, paragraph.id) ? { path, after: base } : place);
  // It also leaves the list of what is moved, as it no longer stands in any order.
  const moved = withPlaces(arranging, (items) => items.filter(({ id }) => id !== paragraph.id), joined);
  if (!to) return [[merge], moved];

  // Where the two paragraphs stand once the other operation has taken place.
  const last = ids.at(-1)!;
  const isStill = from !== undefined && from.after === to.after && samePath(from.path, to.path);
  // Where the second paragraph has to stand to be joined: right after the base, in whichever order
  // the base is now.
  const home: Place = { path: takesBase ? to.path : path, after: base };
  let apart: Place | undefined;
  // Unset means that the two still stand together. Otherwise the second went to the target alone,
  // stayed behind where the base was taken, or follows the last of what came between.
  if (isStill || (takesBase && takesPart)) apart = undefined;
  else if (takesPart) apart = to;
  else if (takesBase) apart = from;
  else if (isAfter(to, base)) apart = { path, after: last };
  // When the other move was itself a restoring one, the merge gives way instead of answering with
  // a further move.
  if (apart && isKind(arranging, ":paragraphs/move") && arranging[1]["restoring?"]) {
    return [[], [inverse(merge), arranging]];
  }
  const rejoined: Merge = [":merge", { ...merge[1], "order-path": home.path }];
  if (!apart) return [[takesBase ? rejoined : merge], moved];
  // With a and b to be joined and x put after a, the order is a, x, b: first b moves back behind
  // a, then the merge follows.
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

/* Removed paragraphs against what happened to them meanwhile */

const removedParagraphs = (operation: DocumentOperation): readonly Paragraph[] => {
  // Paragraphs that go with their contents; a removal of references alone counts for nothing here.
  if (operation[0] === ":cards/remove" || operation[0] === ":merge") return [operation[1].paragraph];
  return operation[0] === ":remove-paragraphs-after" && !operation[1]["only-refs?"]
    ? operation[1].paragraphs
    : [];
};

/** The operation with the paragraph as the other one left it, so that undoing a removal brings everything back. */
function withChanges<Operation extends Removal | Insertion>(
  operation: Operation,
  id: ParagraphId,
  change: DocumentOperation,
): Operation {
  const update = (paragraph: Paragraph): Paragraph => {
    if (paragraph.id !== id) return paragraph;
    // A path runs through the document, its paragraphs and the id before it reaches a field.
    // Without these three segments it applies to the paragraph itself; changes to other paragraphs
    // are left out.
    return toPathOperations(change)
      .filter(({ p }) => p[2] === id && p.length > 2)
      .reduce(
        (current, operation) => applyPathOperation(current, { ...operation, p: operation.p.slice(3) }),
        paragraph,
      );
  };
  const [kind, params] = operation;
  // Safe: only paragraphs are replaced, by paragraphs.
  return ("paragraphs" in params
    ? [kind, { ...params, paragraphs: params.paragraphs.map(update) }]
    : [kind, { ...params, paragraph: update(params.paragraph) }]) as unknown as Operation;
}

/**
 * The orders that an operation changes: source and target for an arrangement, one for a split or
 * merge, none for the rest.
 */
const ordersOf = (operation: DocumentOperation): readonly (OrderPath | undefined)[] => {
  if (isArranging(operation)) {
    const { from, to } = rearrangementOf(operation);
    return [from?.path, to?.path];
  }
  return operation[0] === ":split" || operation[0] === ":merge" ? [orderOf(operation)] : [];
};

function removalAndOther(removal: Removal, other: DocumentOperation): TransformedPair | undefined {
  const removed = removedParagraphs(removal);
  if (removed.length === 0) return undefined;
  if (other[0] === ":change-content" || other[0] === ":set-fields") {
    const id = other[1]["paragraph-id"];
    // The edit lives on in the removed copy, where undoing finds it; after the removal there is
    // nothing left to edit.
    return id && removed.some((paragraph) => paragraph.id === id)
      ? [[withChanges(removal, id, other)], []]
      : undefined;
  }
  const [source, target] = ordersOf(other).map((path) => containerOf(path, removed));
  if (!source && !target) return undefined;
  // This holds for a move from outside into a removed container. A move already marked as
  // restoring is left to the last step.
  if (isKind(other, ":paragraphs/move") && !source && !other[1]["restoring?"]) {
    // What was put into the removed container goes back where it came from.
    const [kind, params] = inverse(other) as typeof other;
    return [[[kind, { ...params, "restoring?": true }], removal], []];
  }
  // The removal takes the container along with its order as the other operation left it.
  return [[inContainers(removal, [source, target], other)], [other]];
}

/**
 * The id stands third in a path such as [":document", ":paragraphs", id, ":paragraph-order"].
 * Shorter paths, like that of the main order, belong to no paragraph.
 */
const containerOf = (
  path: OrderPath | undefined,
  paragraphs: readonly Paragraph[],
): ParagraphId | undefined =>
  path && path.length > 3 && path[1] === ":paragraphs"
    ? paragraphs.find(({ id }) => id === path[2])?.id
    : undefined;

const inContainers = <Operation extends Removal | Insertion>(
  operation: Operation,
  containers: readonly (ParagraphId | undefined)[],
  change: DocumentOperation,
): Operation =>
  Array.from(new Set(containers)).reduce(
    (current, id) => (id ? withChanges(current, id, change) : current),
    operation,
  );

/** A container comes back while something happened to what it held. */
function insertionAndOther(insertion: Insertion, other: DocumentOperation): TransformedPair | undefined {
  const containers = ordersOf(other).map((path) => containerOf(path, insertion[1].paragraphs));
  // An insertion of references alone carries no contents to bring up to date.
  if (insertion[1]["only-refs?"] || !containers.some(Boolean)) return undefined;
  return [[inContainers(insertion, containers, other)], [other]];
}

/** A value put in place of a whole text. */
function fieldsAndContent(fields: FieldsOperation, other: DocumentOperation): TransformedPair | undefined {
  const id = fields[1]["paragraph-id"];
  if (other[0] !== ":change-content" || other[1]["paragraph-id"] !== id) return undefined;
  const path = fieldKeys(other[1].field);
  // Just a write to the text or to something around it replaces it; then the edit is dropped,
  // whichever came first.
  if (!writesOf(fields).some((write) => isPrefix(write.path, path))) return undefined;
  return [[fields], []];
}

/** The pairs for which it doesn't matter which operation came first. */
function eitherOrder(x: DocumentOperation, y: DocumentOperation): TransformedPair | undefined {
  // Removals are tried before the rules for merges below, which get their turn when this one
  // doesn't apply.
  if (isKind(x, ":remove-paragraphs-after") || isKind(x, ":cards/remove") || isKind(x, ":merge")) {
    // The text of a merged paragraph lives on, all else about it goes.
    const isMergedText = isKind(x, ":merge") && isKind(y, ":change-content") && isContent(y[1].field);
    const result = isMergedText ? undefined : removalAndOther(x, y);
    if (result) return result;
  }
  if (isKind(x, ":insert-paragraphs-after")) {
    const result = insertionAndOther(x, y);
    if (result) return result;
  }
  if (isKind(x, ":split")) {
    if (isKind(y, ":change-content")) return splitAndText(x, y);
    if (isArranging(y)) return splitAndArranging(x, y);
  }
  if (isKind(x, ":merge")) {
    if (isKind(y, ":change-content")) return mergeAndText(x, y);
    if (isKind(y, ":split")) return mergeAndSplit(x, y);
    if (isKind(y, ":merge")) return mergeAndMerge(x, y);
    if (isArranging(y)) return mergeAndArranging(x, y);
  }
  return isKind(x, ":set-fields") ? fieldsAndContent(x, y) : undefined;
}

/** Each operation as it applies after the other; `a` came first. */
export function transformPair(
  a: DocumentOperation,
  b: DocumentOperation,
  options?: TransformOptions,
): TransformedPair {
  if (isKind(a, ":change-content") && isKind(b, ":change-content")) {
    const isSame = a[1]["paragraph-id"] === b[1]["paragraph-id"] && sameField(a[1].field, b[1].field);
    return isSame ? textAndText(a, b, options) : [[a], [b]];
  }
  // The operation that starts afresh makes the other one void. If both do, this line comes first
  // and the later one stands.
  if (isKind(b, ":start-with")) return [[], [b]];
  if (isKind(a, ":start-with")) return [[a], []];
  if (isKind(a, ":set-fields") && isKind(b, ":set-fields")) {
    // A missing id and null count as the same target.
    return (a[1]["paragraph-id"] ?? null) === (b[1]["paragraph-id"] ?? null)
      ? fieldsAndFields(a, b)
      : [[a], [b]];
  }
  if (isKind(a, ":split") && isKind(b, ":split") && a[1]["paragraph-id"] === b[1]["paragraph-id"]) {
    return splitAndSplit(a, b);
  }
  // Both did away with the same paragraph, so neither has anything left to do.
  if (isKind(a, ":merge") && isKind(b, ":merge") && a[1].paragraph.id === b[1].paragraph.id) return [[], []];
  if (isKind(a, ":cards/remove") && isKind(b, ":cards/remove") && a[1].paragraph.id === b[1].paragraph.id) {
    return [[], []];
  }
  const result = eitherOrder(a, b);
  if (result) return result;
  const swapped = eitherOrder(b, a);
  // The rule saw the operations the other way round, so its two lists change places.
  if (swapped) return [swapped[1], swapped[0]];
  // Two arrangements have their own rules; other pairs that come this far apply unchanged.
  return isArranging(a) && isArranging(b) ? transformArrangements(a, b) : [[a], [b]];
}
