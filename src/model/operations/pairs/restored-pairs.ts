import { dict, entries, equal, getIn, merge, setIn } from "@model/data";
import { derivedId } from "@model/document/new-paragraph";
import { isChildOrderField } from "@model/document/orders";
import { childOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import {
  emptyRichText,
  type Field,
  isRichText,
  type ParagraphId,
  splitRichText,
} from "@model/document/rich-text";
import { insertAfterElement } from "../applying/path-operations";
import { applyTextChange, deletionOf, insertionOf, isDelete } from "../text/text-change";
import type { TransformOptions } from "../text/transform-text";
import type { DocumentOperation, TextChange } from "../types";
import { inverse } from "../undoing/inverse";
import {
  isArranging,
  rearrangementOf,
  type TransformedPair,
  transformArrangements,
} from "./arrange-paragraphs";
import { bothTexts, rewordingOf } from "./both-texts";
import { haveCommon, KnownOrders, samePath } from "./known-orders";
import {
  addedParagraphs,
  type Insertion,
  isKind,
  orderOf,
  type PairTransform,
  type Split,
  shifted,
  type TextOperation,
} from "./pair-basics";
import { heldPlaces, withChanges } from "./removal-pairs";
import { cutOf, handingOver } from "./split-merge-pairs";

type Ids = readonly ParagraphId[];

const isRevival = (operation: DocumentOperation): boolean =>
  addedParagraphs(operation).length > 0 && Boolean(operation[1]["revived?"]);

/** Whoever has paragraphs back keeps them, also when a revival of the same removes what it isn't for. */
const claims = (
  paragraphs: readonly Paragraph[],
  own: DocumentOperation,
  other: DocumentOperation,
): readonly DocumentOperation[] => {
  const flags = own[1]["undo?"] && { "undo?": true };
  return isRevival(other) ? paragraphs.map(({ id }) => [":no-op", { "restored-id": id, ...flags }]) : [];
};

/** Deleted letter by letter, a stretch leaves what was typed inside it meanwhile. */
const letterByLetter = (change: TextChange): TextChange =>
  change.flatMap(
    (edit): TextChange => (isDelete(edit) ? Array.from(edit.d, (d) => ({ ...edit, d })) : [edit]),
  );

/** The first order, with each id that only the second one has after its neighbour there. */
const bothOrders = (first: Ids, second: Ids): Ids =>
  second.reduce(
    (ids, id, k) => (ids.includes(id) ? ids : insertAfterElement(ids, second[k - 1], [id])),
    first,
  );

/** Its fields by their names, and each translation by itself. */
const fieldsOf = (paragraph: Paragraph): readonly (readonly [Field, unknown])[] => {
  const { translations, ...others } = paragraph;
  return [
    ...entries(others),
    ...Array.from(entries(translations), ([id, text]) => [[":translations", id], text] as const),
  ];
};

/** The first copy of a paragraph, with the words and the children that only the second one has. */
const bothCopies = (first: Paragraph, second: Paragraph): Paragraph =>
  fieldsOf(second).reduce((copy, [field, value]) => {
    const path = fieldPath(field);
    const own = getIn(first, path);
    if (isChildOrderField(field) && Array.isArray(value))
      return setIn(copy, path, Array.isArray(own) ? bothOrders(own, value) : value);
    return isRichText(value) ? setIn(copy, path, isRichText(own) ? bothTexts(own, value) : value) : copy;
  }, first);

/** The paragraph after each one, where the others don't have it: it may have been cut off there, or joined here. */
function followers(own: readonly Paragraph[], others: readonly Paragraph[]) {
  const known = new Set(others.map(({ id }) => id));
  return new Map(own.flatMap((next, k) => (k > 0 && !known.has(next.id) ? [[own[k - 1]!.id, next]] : [])));
}

/** The copy without the end of each text that comes back as that of a paragraph of its own, after the other copy. */
function withoutTail(copy: Paragraph, other: Paragraph, follower: Paragraph | undefined): Paragraph {
  if (!follower) return copy;
  return fieldsOf(follower).reduce((rest, [field, tail]) => {
    const path = fieldPath(field);
    const [own, others] = [copy, other].map((each) => getIn(each, path));
    if (!isRichText(tail) || !tail.t || !isRichText(own) || !own.t.endsWith(tail.t)) return rest;
    if (isRichText(others) && others.t.endsWith(tail.t)) return rest;
    return setIn(rest, path, splitRichText(own, own.t.length - tail.t.length)[0]);
  }, copy);
}

/** Adds and moves the ids: setting the order as a whole would pass over what happened in it since. */
function reordering(path: OrderPath, old: Ids, wanted: Ids): readonly DocumentOperation[] {
  const known = (ids: Ids) => KnownOrders.before({ ids, from: { path, after: null } });
  return known(old)
    .stepsTo(known(wanted), new Set())
    .map(({ ids, from, to }): DocumentOperation => {
      if (from) {
        const places = { "from-path": path, "from-id": from.after, "to-path": path, "to-id": to!.after };
        return [":paragraphs/move", { "paragraph-ids": ids, ...places }];
      }
      // Safe: of a reference only the id counts.
      const paragraphs = ids.map((id) => ({ id }) as Paragraph);
      return [
        ":insert-paragraphs-after",
        { path, "after-paragraph-id": to!.after, paragraphs, "only-refs?": true },
      ];
    });
}

/** What turns one state of a paragraph into another. */
export function patch(old: Paragraph, wanted: Paragraph): readonly DocumentOperation[] {
  const target = { "paragraph-id": wanted.id };
  const fields = { ...old, ...wanted, translations: merge(old.translations, wanted.translations) };
  return fieldsOf(fields).flatMap(([field]): readonly DocumentOperation[] => {
    const [from, to] = [old, wanted].map((each) => getIn(each, fieldPath(field)));
    if (equal(from, to)) return [];
    if (isChildOrderField(field)) {
      const [old, ids] = [from, to].map((order) => (Array.isArray(order) ? order : []));
      // An empty order is as good as none, and others may put something into it meanwhile.
      if (ids!.length > 0 || old!.length === 0) return reordering(childOrder(wanted.id, field), old!, ids!);
    }
    if (isRichText(to)) {
      const typing = (change: TextChange): TextOperation => [
        ":change-content",
        { ...target, field, change, "revived?": true },
      ];
      if (isRichText(from)) return [typing(letterByLetter(rewordingOf(from, to)))];
      // Setting a missing text would replace what was typed there since. Only a letter makes it, even an empty one.
      return to.t ? [typing(insertionOf(to, 0))] : [typing([{ p: 0, i: " " }]), typing([{ p: 0, d: " " }])];
    }
    const [before, after] = [from, to].map((value) => dict<Field, unknown>([[field, value ?? null]]));
    return [[":set-fields", { ...target, from: before, to: after, unset: to === undefined ? [field] : [] }]];
  });
}

/** What turns the outcome of one split into that of another with the same two paragraphs. */
function recut(made: Split, wanted: Split): readonly DocumentOperation[] {
  const { "paragraph-id": id, paragraph } = wanted[1];
  const [old, cut] = [cutOf(made), cutOf(wanted)];
  const gained = cut.tail.t.length - old.tail.t.length;
  const [between] = splitRichText(gained > 0 ? cut.tail : old.tail, Math.abs(gained));
  const changes: readonly (readonly [ParagraphId, TextChange])[] = [
    [id, gained > 0 ? shifted(deletionOf(between, 0), cut.at) : insertionOf(between, old.at)],
    [paragraph.id, gained > 0 ? insertionOf(between, 0) : deletionOf(between, 0)],
  ];
  const moved = applyTextChange(made[1].paragraph.content ?? emptyRichText, changes[1]![1]);
  const outcome: Paragraph = { ...made[1].paragraph, content: moved };
  return [
    ...changes
      .filter(([, change]) => change.length > 0)
      .map(
        ([changed, change]): TextOperation => [
          ":change-content",
          { "paragraph-id": changed, change: letterByLetter(change) },
        ],
      ),
    ...patch(outcome, paragraph),
  ];
}

/** The split with another id for its new paragraph, which every side works out alike. */
function withOtherId([kind, params]: Split): Split {
  const { "paragraph-id": id, paragraph } = params;
  const other = derivedId(paragraph.id, id, paragraph.content?.t ?? "");
  return [kind, { ...params, paragraph: { ...paragraph, id: other } }];
}

/** Its texts may all stand in another one: should it come back, they would be there twice. */
const withoutWords = (paragraph: Paragraph): Paragraph =>
  fieldsOf(paragraph).reduce(
    (rest, [field, value]) => (isRichText(value) ? setIn(rest, fieldPath(field), emptyRichText) : rest),
    { ...paragraph, content: emptyRichText },
  );

/**
 * Two splits of different paragraphs can't both make the same new one: the later one's gets another id. What came
 * to stand in it since moves over.
 */
function renaming(split: Split): readonly [steps: readonly DocumentOperation[], renamed: Split] {
  const { "paragraph-id": id, paragraph } = split[1];
  const renamed = withOtherId(split);
  const emptied = withoutWords(paragraph);
  return [
    [
      handingOver([":split", { ...renamed[1], "leaves-nothing?": true }], paragraph, paragraph.content),
      ...patch({ ...paragraph, content: emptyRichText }, emptied),
      [":remove-paragraphs-after", { path: orderOf(split), "after-paragraph-id": id, paragraphs: [emptied] }],
    ],
    renamed,
  ];
}

/**
 * The inserted copy takes the place of the split's new paragraph. The tail is cut off all the same, erased and
 * joined to the copy, so that what was typed since into either of them stays.
 */
function splitAndCopy(
  split: Split,
  insertion: Insertion,
  copy: Paragraph,
  transform: PairTransform,
): TransformedPair {
  const { "paragraph-id": id, paragraph } = split[1];
  const { paragraphs } = insertion[1];
  const at = paragraphs.indexOf(copy);
  const cut = withOtherId(split);
  const tail = cut[1].paragraph;
  // Safe: a split only changes the place of an insertion.
  const { path, after } = rearrangementOf(transform(cut, insertion)[1][0] as Insertion).to!;
  const emptied = withoutWords(tail);
  const both = bothCopies(paragraph, copy);
  const others: Insertion = [insertion[0], { ...insertion[1], paragraphs: paragraphs.toSpliced(at, 1) }];
  return [
    [
      cut,
      ...patch(tail, emptied),
      [
        ":paragraphs/move",
        {
          "paragraph-ids": [copy.id],
          "from-path": path,
          "from-id": paragraphs[at - 1]?.id ?? after,
          "to-path": orderOf(split),
          "to-id": id,
          "restoring?": true,
        },
      ],
      [
        ":merge",
        {
          "base-id": copy.id,
          "order-path": orderOf(split),
          paragraph: emptied,
          insertion: [{ p: copy.content?.t.length ?? 0, i: "" }],
        },
      ],
      ...patch(copy, both),
      ...claims([copy], split, insertion),
    ],
    [
      ...(paragraphs.length > 1 ? transform(split, others)[1] : []),
      ...patch(paragraph, both),
      ...claims([paragraph], insertion, split),
    ],
  ];
}

/** Two paragraphs that come back both hold the same one: it stands in the first. */
function heldTwice(a: Insertion, b: Insertion, transform: PairTransform): TransformedPair | undefined {
  const [few, many] = [a, b].map(addedParagraphs).sort((x, y) => x.length - y.length);
  // Most lines hold nothing, and the other one may be a whole text.
  if (heldPlaces(few!).length === 0 || heldPlaces(many!).length === 0) return undefined;
  const first = new Map(heldPlaces(addedParagraphs(a)));
  for (const [id, from] of heldPlaces(addedParagraphs(b))) {
    const to = first.get(id);
    if (!to || samePath(from.path, to.path)) continue;
    const places = { "from-path": from.path, "from-id": from.after, "to-path": to.path, "to-id": to.after };
    const move: DocumentOperation = [":paragraphs/move", { "paragraph-ids": [id], ...places }];
    // Safe: the orders are those of paragraphs.
    const [source, target] = [from, to].map(({ path }) => path[2] as ParagraphId);
    const [others, own] = transform(withChanges(a, target!, inverse(move)), withChanges(b, source!, move));
    return [[...others, move], own];
  }
  return undefined;
}

/**
 * A paragraph that was gone on both sides comes back on both, mostly by undoing. The first one's stands, with the
 * words of both. The second is never just taken out: what was typed into it since would go with it.
 */
export function restoredTwice(
  a: DocumentOperation,
  b: DocumentOperation,
  transform: PairTransform,
  options?: TransformOptions,
): TransformedPair | undefined {
  const [addedByA, addedByB] = [addedParagraphs(a), addedParagraphs(b)];
  const areInsertions = isKind(a, ":insert-paragraphs-after") && isKind(b, ":insert-paragraphs-after");
  const held = areInsertions && heldTwice(a, b, transform);
  if (held) return held;
  if (!haveCommon(addedByA, addedByB)) return undefined;
  const byId = new Map(addedByA.map((paragraph) => [paragraph.id, paragraph]));
  const shared = addedByB.filter(({ id }) => byId.has(id));
  if (isKind(b, ":split")) {
    if (isKind(a, ":split") && a[1]["paragraph-id"] === b[1]["paragraph-id"]) {
      const { paragraph } = a[1];
      // What has come to the new one beside its main text has left the other one, or will.
      const both: Paragraph = { ...bothCopies(paragraph, b[1].paragraph), content: paragraph.content };
      return [recut(b, [a[0], { ...a[1], paragraph: both }]), patch(paragraph, both)];
    }
    const copy = byId.get(b[1].paragraph.id)!;
    if (isKind(a, ":insert-paragraphs-after") && copy.content?.t === b[1].paragraph.content?.t) {
      const [cut, inserted] = splitAndCopy(b, a, copy, transform);
      return [inserted, cut];
    }
    const [steps, renamed] = renaming(b);
    const [afterB, afterA] = transform(a, renamed);
    return [[...steps, ...afterB], afterA];
  }
  if (isKind(a, ":split") && isKind(b, ":insert-paragraphs-after"))
    return splitAndCopy(a, b, shared[0]!, transform);
  // A card has no place in an order, so it can't be one with anything but a card.
  if (a[0] !== b[0]) return [[inverse(b), a], []];
  const [afterB, afterA] = isArranging(a) && isArranging(b) ? transformArrangements(a, b, options) : [[], []];
  const [nextInA, nextInB] = [followers(addedByA, addedByB), followers(addedByB, addedByA)];
  const patches = shared.map((second) => {
    const first = byId.get(second.id)!;
    // What comes back for somebody's sake has no words of its own, and the first copy is the newer one.
    if (isRevival(b) && !b[1]["undo?"]) return [patch(second, first), []] as const;
    const both = bothCopies(
      withoutTail(first, second, nextInB.get(first.id)),
      withoutTail(second, first, nextInA.get(first.id)),
    );
    return [patch(second, both), patch(first, both)] as const;
  });
  return [
    [...afterB, ...patches.flatMap(([ofSecond]) => ofSecond), ...claims(shared, a, b)],
    [...afterA, ...patches.flatMap(([, ofFirst]) => ofFirst), ...claims(shared, b, a)],
  ];
}
