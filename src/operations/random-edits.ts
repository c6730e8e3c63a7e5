/*
 * Makes small random documents and random edits that fit them, with ids, letters and chances drawn
 * from what the caller passes in. `randomOperation` picks an order of the document, then a place
 * in it, and then the kind of edit, falling through to a later kind where the drawn one doesn't
 * apply. It only describes the edit: the state stays as it was, and the caller has to apply the
 * operation before asking for one that builds on it.
 */
import { dict, dictById, getIn, type Keyword } from "../data";
import {
  type Document,
  mainOrder,
  type OrderPath,
  type Paragraph,
  paragraphById,
} from "../document/paragraph";
import {
  emptyRichText,
  type Marks,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "../document/rich-text";
import type { Random } from "./random";
import { deletionOf, insertionOf } from "./text-change";
import type { DocumentOperation, TextEdit } from "./types";

export type Holder = { readonly document: Document };

/** Where new ids and letters come from; letters that occur once show whether a text is whole. */
export type Source = { readonly newId: () => ParagraphId; readonly newLetters: (count: number) => string };

const notes: OrderPath = [":document", ":notes"];
const childrenOf = (id: ParagraphId): OrderPath => [":document", ":paragraphs", id, ":paragraph-order"];

/**
 * The main order stands here twice, so it is drawn twice as often as the list of notes or the
 * inside of any one note.
 */
const ordersOf = (state: Holder): readonly OrderPath[] => [
  mainOrder,
  mainOrder,
  notes,
  ...(state.document.notes ?? []).map(childrenOf),
];
const idsAt = (state: Holder, path: OrderPath) => (getIn(state, path) ?? []) as readonly ParagraphId[];

export function randomDocument(random: Random, source: Source): Holder {
  const paragraph = (content: boolean): Paragraph => ({
    id: source.newId(),
    kind: ":action",
    content: { t: content ? source.newLetters(random.below(6)) : "" },
  });
  const many = (limit: number) => Array.from({ length: random.below(limit) }, () => paragraph(true));
  const main = many(7);
  const children = many(4);
  // One note holds the children and the other none, so that edits also meet an empty container.
  const containers = [children, []].map(
    (items): Paragraph => ({
      id: source.newId(),
      kind: ":document/note",
      title: { t: source.newLetters(2) },
      "paragraph-order": items.map(({ id }) => id),
    }),
  );
  return {
    document: {
      paragraphs: dictById([...main, ...children, ...containers]),
      "paragraph-order": main.map(({ id }) => id),
      notes: containers.map(({ id }) => id),
    },
  };
}

const marks: readonly Marks[] = [
  { b: true },
  { i: true },
  { b: null },
  { color: "red" },
  { color: "blue", b: null },
];

function randomEdit(random: Random, { t }: RichText, source: Source): TextEdit {
  const p = random.below(t.length + 1);
  // The length stays within the text: with five letters and `p` at 3 it is 1 or 2. At the end of
  // the text nothing is left, and `|| 1` keeps the limit from being zero.
  const length = 1 + random.below(t.length - p || 1);
  // At the end there is nothing to delete or mark, so an insertion is forced; elsewhere 0 to 2
  // insert, 3 deletes and 4 marks.
  const choice = p === t.length ? 0 : random.below(5);
  if (choice === 4) return { p, l: length, m: random.pick(marks) };
  if (choice === 3) return { p, d: t.slice(p, p + length) };
  const i = source.newLetters(1 + random.below(3));
  return random.once(4) ? { p, i, m: random.pick(marks) } : { p, i };
}

/** One edit as the application's handlers make them, of any kind; undefined when there is nothing to edit so. */
export function randomOperation(
  random: Random,
  state: Holder,
  source: Source,
): DocumentOperation | undefined {
  const path = random.pick(ordersOf(state));
  const ids = idsAt(state, path);
  const at = random.below(ids.length);
  const id = ids[at];
  const paragraph = paragraphById(state, id);
  const place = random.below(ids.length + 1);
  // Up to three neighbours from `at` on; the slice ends early at the end of the order.
  const block = ids.slice(at, at + 1 + random.below(3));
  const isContainers = path === notes;
  const newParagraph = (content: RichText): Paragraph => ({ id: source.newId(), kind: ":action", content });
  // Out of twenty: below 3 inserts, below 5 removes, below 9 moves, below 11 sets a field, below
  // 13 splits, below 15 merges, and the rest edits text. Among the notes 0 to 2 fall through to a
  // removal, and 11 to 14 to an edit of the title.
  const choice = random.below(20);
  if (choice < 3 && !isContainers) {
    const paragraphs = Array.from({ length: 1 + random.below(2) }, () =>
      newParagraph({ t: source.newLetters(random.below(4)) }),
    );
    return [":insert-paragraphs-after", { path, "after-paragraph-id": ids[place - 1] ?? null, paragraphs }];
  }
  // In an empty order nothing but the insertion above is possible.
  if (!paragraph || !id) return undefined;
  if (choice < 5) {
    const paragraphs = block.map((item) => paragraphById(state, item)!);
    return [":remove-paragraphs-after", { path, "after-paragraph-id": ids[at - 1] ?? null, paragraphs }];
  }
  if (choice < 9) {
    // Notes stay in the list of notes, and other paragraphs stay out of it.
    const target = isContainers ? notes : random.pick(ordersOf(state).filter((order) => order !== notes));
    // The target is counted without the moved block, which can't be placed after one of its own.
    // With a, b, c and b moving, a and c are left; a draw of 0 gives null, the front.
    const left = idsAt(state, target).filter((item) => !block.includes(item));
    return [
      ":paragraphs/move",
      {
        "paragraph-ids": block,
        "from-path": path,
        "from-id": ids[at - 1] ?? null,
        "to-path": target,
        "to-id": left[random.below(left.length + 1) - 1] ?? null,
      },
    ];
  }
  if (choice < 11) {
    // Both the whole format and one key inside it occur, so that edits overlap at different
    // depths.
    const field = random.pick<Keyword | readonly Keyword[]>([
      ":kind",
      ":color",
      [":format", ":top"],
      ":format",
    ]);
    const value = field === ":format" ? { top: random.below(9), align: ":left" } : random.below(9);
    return random.once(4)
      ? [":set-fields", { "paragraph-id": id, unset: [field === ":kind" ? ":color" : field] }]
      : [":set-fields", { "paragraph-id": id, to: dict([[field, value]]) }];
  }
  const field = isContainers ? ":title" : ":content";
  const content = (isContainers ? paragraph.title : paragraph.content) ?? emptyRichText;
  const previous = paragraphById(state, ids[at - 1]);
  if (choice < 13 && !isContainers) {
    // Cutting at either end is allowed. "abcd" cut at 1 puts "bcd" into the new paragraph, and the
    // deletion takes the same letters from the old one.
    const cut = random.below(content.t.length + 1);
    return [
      ":split",
      {
        "paragraph-id": id,
        "order-path": path,
        paragraph: newParagraph(splitRichText(content, cut)[1]),
        deletion: deletionOf(content, cut),
      },
    ];
  }
  // The first paragraph of an order has none before it to join, so it goes on to the text edit.
  if (choice < 15 && !isContainers && previous) {
    const insertion = insertionOf(content, previous.content?.t.length ?? 0);
    return [":merge", { "base-id": previous.id, "order-path": path, paragraph, insertion }];
  }
  return [":change-content", { "paragraph-id": id, field, change: [randomEdit(random, content, source)] }];
}
