/*
 * Times the work on document operations without a service or browser: applying them to 30,000
 * paragraphs, hashing and rebuilding the result, and transforming two sides' operations against
 * each other. The first group starts each run from the same `state`, through `after`. The second
 * applies nothing and just transforms lists that are made before the clock starts, or split up
 * within the run.
 */
import { dictById } from "@model/data";
import { mainOrder, type Paragraph } from "@model/document/paragraph";
import { documentHash } from "@model/operations/applying/document-hash";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { rebuildDocument } from "@model/operations/applying/rebuild-document";
import { exactOperations } from "@model/operations/making/exact-operations";
import { splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { randomOf } from "@model/operations/random";
import { transformOpLists } from "@model/operations/transform";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { measure } from "./measure";

const t = "the door opens and nobody is there except the rain on the old stone steps";
const paragraphs = Array.from(
  { length: 30_000 },
  (): Paragraph => ({ id: crypto.randomUUID(), kind: ":action", content: { t } }),
);
const state = {
  document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
};
/**
 * 7919 shares no factor with 30,000, so the index reaches each paragraph before one comes again,
 * and neighbouring runs lie far apart: index 1 gives 7919 and index 4 gives 1676.
 */
const paragraphAt = (index: number) => paragraphs[(index * 7919) % paragraphs.length]!;
const edit = (index: number, change: TextChange): DocumentOperation => [
  ":change-content",
  { "paragraph-id": paragraphAt(index).id, change },
];
const key = (index: number) => [edit(index, [{ p: 20, i: "x" }])];
/**
 * Making the operations exact against the state is part of each time that uses this.
 */
const after = (operations: readonly DocumentOperation[]) =>
  applyDocumentOperations(state, exactOperations(state, operations));

console.log(`  a document of ${paragraphs.length} paragraphs`);
measure("a keystroke (aim: 50 µs)", (index) => after(key(index)));
measure("Enter", (index) => after([splitParagraphOp(mainOrder, paragraphAt(index), 20)]));
measure("deleting all paragraphs", () =>
  after([[":remove-paragraphs-after", { path: mainOrder, paragraphs }]]),
);
// The dict and the order are new objects in each run, and making them is part of the time. The
// paragraphs themselves stay the same objects.
measure("the first hash", () =>
  documentHash({
    paragraphs: dictById(paragraphs),
    "paragraph-order": [...state.document["paragraph-order"]],
  }),
);
measure("a keystroke and the hash", (index) => documentHash(after(key(index)).document));
// Fifty runs in a row split the same paragraph: 0 to 49 the first, 50 to 99 number 7919.
measure("Enter and the hash", (index) =>
  documentHash(after([splitParagraphOp(mainOrder, paragraphAt(Math.floor(index / 50)), 20)]).document),
);
measure("a keystroke and the rebuilding", (index) =>
  rebuildDocument({
    base: state.document,
    ordered: key(index),
    unsent: [],
    shown: after(key(index)).document,
  }),
);

function typing(seed: number): TextChange {
  // The bound grows by one with each inserted letter, as the text would. The 5,000 has nothing to
  // do with the length of `t`, which doesn't matter since these edits are never applied.
  const random = randomOf(seed);
  return Array.from({ length: 1000 }, (_, count) => ({ p: random.below(5000 + count), i: "x" }));
}
const [ours, theirs] = [typing(1), typing(2)];
const oneByOne = (change: TextChange) => change.map((each) => edit(0, [each]));
measure("1,000 against 1,000 text edits (aim: 100 ms)", () =>
  transformOpLists([edit(0, theirs)], [edit(0, ours)]),
);
measure("the same, each an operation of its own", () => transformOpLists(oneByOne(theirs), oneByOne(ours)));
/**
 * One side takes the indexes 0 to 999 and the other 1000 to 1999, so no two edits meet in a
 * paragraph.
 */
const spread = (change: TextChange, from: number) => change.map((each, index) => edit(from + index, [each]));
measure("the same, all in different paragraphs", () =>
  transformOpLists(spread(theirs, 0), spread(ours, 1000)),
);

/** Keys as people type them, with Enter and Backspace, in new paragraphs after the given one. */
function writingOn(from: number, keys: number): readonly DocumentOperation[] {
  const random = randomOf(from);
  let { id } = paragraphAt(from);
  let length = t.length;
  return Array.from({ length: keys }, (): DocumentOperation => {
    if (random.once(60)) {
      // The id is made here, so the keys that follow can name the new paragraph.
      const paragraph: Paragraph = { id: crypto.randomUUID(), kind: ":action" };
      const split: DocumentOperation = [":split", { "paragraph-id": id, paragraph, deletion: [] }];
      // The cursor was at the end of the text, so the new paragraph starts empty and the length
      // goes back to 0.
      [id, length] = [paragraph.id, 0];
      return split;
    }
    // `length` is also the place of the cursor. From 3, Backspace deletes at 2 and leaves 2, while
    // a letter goes in at 3 and leaves 4. The test for 0 comes first, so an empty paragraph gets a
    // letter and no position falls below 0.
    const change = length > 0 && random.once(10) ? { p: --length, d: "x" } : { p: length++, i: "x" };
    return [":change-content", { "paragraph-id": id, change: [change] }];
  });
}
for (const keys of [4000, 21_000]) {
  // The sides begin in different paragraphs, 7919 and 15838, and the number given also seeds their
  // keys.
  const [online, offline] = [writingOn(1, keys), writingOn(2, keys)];
  measure(`back from offline, ${keys} keys on each side (aim: 1 s)`, () => transformOpLists(online, offline));
}
