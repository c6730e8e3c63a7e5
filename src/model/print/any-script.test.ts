/*
 * Puts random scripts through 40 steps of edits and page locks, and lays the pages out again after
 * each step. The seed decides the script and the edits, so a failing case can be repeated.
 * `makeParagraph` and `randomOperation` draw from the one generator, and a changed order of draws
 * changes what follows. `check` compares the laid pages with the analysis and with the document's
 * own text.
 */
import type { Keyword } from "@model/data";
import { pageBreaks } from "@model/document/analysis/analysis-readers";
import { SeededRandom } from "@model/document/fixtures";
import { mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { documentOf, line } from "@model/files/test-script";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { lockPages } from "@model/production/page-locks";
import { expect, test } from "vitest";
import { layOutPages } from "./lay-out-pages";
import { pageLabel } from "./page-frame";

const app = "kestranepro";
const kinds: readonly Keyword[] = [
  ":scene",
  ":action",
  ":character",
  ":dialogue",
  ":parens",
  ":shot",
  ":transition",
  ":dual",
];

/**
 * Numbers the words so that no two are alike: a word lost or printed twice then shows in the
 * comparison.
 */
let words = 0;

function makeParagraph(random: SeededRandom): Paragraph {
  const text = (most: number) =>
    Array.from(
      { length: random.between(1, most) },
      () => `word${words++}${random.chance(0.2) ? "." : ""}`,
    ).join(" ");
  const length = random.pick([12, 12, 60, 400]);
  // Drawn for every kind, though only a dual paragraph uses them. The gaps this leaves in the
  // numbering do no harm, as printed text is compared with written text.
  const columns = {
    character: { t: text(2) },
    "right-character": { t: text(2) },
    "right-content": { t: text(length) },
  };
  const kind = random.pick(kinds);
  return line(kind, text(length), { "force-id": random.id(), ...(kind === ":dual" && columns) });
}

function randomOperation(order: readonly Paragraph[], random: SeededRandom): DocumentOperation {
  // Stops short of the end so that `order[at]` exists. That needs two paragraphs, and a random
  // step removes one at most.
  const at = random.between(0, order.length - 2);
  // At 0 there is no paragraph before, and null stands for the start of the order.
  const before = order[at - 1]?.id ?? null;
  const some = order.slice(at, at + random.between(1, 5));
  const choice = random.between(0, 2);
  if (choice === 0)
    return [
      ":insert-paragraphs-after",
      { "after-paragraph-id": before, paragraphs: [makeParagraph(random)] },
    ];
  if (choice === 1)
    return [":remove-paragraphs-after", { "after-paragraph-id": before, paragraphs: [order[at]!] }];
  // A move cannot land behind a paragraph that is itself moving, and behind `before` it would
  // change nothing.
  const rest = order.filter((paragraph) => !some.includes(paragraph) && paragraph.id !== before);
  const paths = { "from-path": mainOrder, "to-path": mainOrder };
  const to = rest.length > 0 ? random.pick(rest).id : before;
  return [
    ":paragraphs/move",
    { ...paths, "paragraph-ids": some.map(({ id }) => id), "from-id": before, "to-id": to },
  ];
}

test.each([1, 2, 3, 4, 5, 6])(
  "all words print once, and no page number twice, whatever is done to a locked script (%i)",
  (seed) => {
    // The digits count in the length of a line, so a seed gives the same script only if numbering
    // starts again.
    words = 0;
    const random = new SeededRandom(seed);
    let state = { document: documentOf(Array.from({ length: 60 }, () => makeParagraph(random))) };
    const check = (step: string) => {
      const layout = layOutPages(state.document, app, {});
      const { pages, analysis } = layout;
      expect(
        pages.map(({ rows }) => rows[0]?.paragraph.id),
        step,
      ).toEqual(pageBreaks(analysis));
      const labels = pages.map((page) => pageLabel(layout, page));
      expect(new Set(labels).size, `${step}: ${labels}`).toBe(labels.length);
      const cells = pages.flatMap(({ rows }) => rows.flatMap((row) => row.cells));
      const printed = cells.map(({ text }) => text.t).join(" ");
      const written = orderParagraphs(state).flatMap((each) =>
        (["content", "character", "right-content", "right-character"] as const).map(
          (field) => each[field]?.t ?? "",
        ),
      );
      // Sorted, because the columns of a dual paragraph print side by side and not in the order of
      // the fields.
      const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean).sort();
      expect(wordsOf(printed), step).toEqual(wordsOf(written.join(" ")));
    };
    check("loose");
    for (let step = 0; step < 40; step++) {
      // Locks at steps 0, 15 and 30, with edits between. If the pages cannot be locked, the step
      // makes a random edit instead.
      const locking = step % 15 === 0 ? lockPages(state) : undefined;
      const operations =
        locking?.status === ":locked"
          ? locking.operations
          : [randomOperation(orderParagraphs(state), random)];
      state = applyDocumentOperations(state, operations);
      check(`step ${step}`);
    }
  },
);
