/*
 * Turns the page breaks of the printed script into stored locks, and takes such locks away again.
 * Locking clears leftovers, analyses the result, cuts the paragraphs that run over a break and
 * labels the paragraphs with their pages. Unlocking joins the parts before it drops labels and
 * level. Both return operations that build on one another, so a caller has to apply them in the
 * order given.
 */
import { dict, lookup, values } from "@model/data";
import { pageBreaks, pageEntriesOf } from "@model/document/analysis/analysis-readers";
import { effectiveFormat, type HoldsFormat, paragraphFormat } from "@model/document/document-format";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import { gapOfCut, partsOfParagraphs } from "@model/document/page-cuts";
import {
  type HoldsDocument,
  mainOrder,
  type NumberRecord,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { joinOps, splitLockedParagraphs } from "@model/operations/making/paragraph-ops";
import type { DocumentOperation } from "@model/operations/types";
import { printAnalysis } from "./print-analysis";
import { changeFields } from "./set-fields";

type Operations = readonly DocumentOperation[];

type Locking =
  | {
      readonly status: ":locked";
      readonly operations: Operations;
      /**
       * Paragraphs that still held a page although the level was 0; empty whenever the pages were
       * already locked.
       */
      readonly "stale-ids": readonly ParagraphId[];
    }
  /** A paragraph can't be cut so that each part lies on one page. */
  | { readonly status: ":refused"; readonly "paragraph-id": ParagraphId };

const lockLevel = (state: HoldsDocument): number => state.document?.production?.["page-lock-level"] ?? 0;

/**
 * Level 0 is written as null: a first lock goes from null to 1, a second from 1 to 2, and
 * unlocking from 2 back to null.
 */
function levelOp(state: HoldsDocument, level: number | null): DocumentOperation {
  const at = (value: number | null) => dict<Field, unknown>([[[":production", ":page-lock-level"], value]]);
  return [":set-fields", { from: at(lockLevel(state) || null), to: at(level) }];
}

/** Which pages are missing after it is worked out anew for every pagination. */
const storedLabel = ({ base, sub }: NumberRecord): NumberRecord => ({
  base: base ?? null,
  ...(sub?.length && { sub }),
});

const unlockOps = (paragraph: Paragraph) => changeFields(paragraph, { "locked-page": null });

function canBeCut(state: HoldsFormat, id: ParagraphId, breaks: readonly PageEntry[]): boolean {
  // With two breaks a paragraph runs over three pages, and one cut isn't enough. One with columns
  // passes only if its break has no offset, so that nothing has to be cut.
  if (breaks.length > 1) return false;
  const paragraph = paragraphById(state, id)!;
  const hasColumns =
    paragraph.kind === ":dual" || paragraphFormat(effectiveFormat(state), paragraph)["columns?"];
  return !hasColumns || !breaks[0]?.offset;
}

/** Writes on every paragraph the page that it begins on, after cutting those that run over a break. */
export function lockPages(given: HoldsFormat): Locking {
  const level = lockLevel(given);
  // At level 0 a stored page is a leftover, and has to go before the analysis is made. Above 0 the
  // stored pages are kept and built upon.
  const stale = level === 0 ? orderParagraphs(given).filter((paragraph) => paragraph["locked-page"]) : [];
  const clearing = stale.flatMap(unlockOps);
  const state = applyDocumentOperations(
    { document: given.document, "env-info": given["env-info"] },
    clearing,
  );
  const analysis = printAnalysis(state);
  const broken = [...new Set(pageBreaks(analysis))].map((id) => [id, pageEntriesOf(analysis, id)] as const);
  const uncuttable = broken.find(([id, breaks]) => !canBeCut(state, id, breaks));
  if (uncuttable) return { status: ":refused", "paragraph-id": uncuttable[0] };

  const all = broken
    .flatMap(([, breaks]) => breaks)
    .map((entry) => ({ ...entry, "page*": storedLabel(entry["page*"]) }));
  const [entries, splits] = splitLockedParagraphs(state, mainOrder, all);
  const paragraphs = orderParagraphs(state);
  // The page of whatever stands before the first break. Bases count from 0, so a script without
  // breaks or locks gets base 0 throughout.
  let page = storedLabel(analysis["first-page-lock"] ?? all[0]?.["prev-page*"] ?? { base: 0 });
  const locks = paragraphs.flatMap((paragraph) => {
    const entry = lookup(entries, paragraph.id);
    // An entry with a split-id belongs to a paragraph that runs over the break and still begins on
    // the page before. Going from base 3 to 4, it stores 3 and the paragraph after it 4.
    const begins = entry && !entry["split-id"] ? entry["page*"] : page;
    page = entry?.["page*"] ?? page;
    return changeFields(paragraph, { "locked-page": begins });
  });
  const cuts = splits.map(
    ([kind, params]): DocumentOperation => [kind, { ...params, "skip-changemarks?": true }],
  );
  return {
    status: ":locked",
    operations: [...clearing, ...cuts, ...locks, levelOp(state, level + 1)],
    "stale-ids": stale.map(({ id }) => id),
  };
}

/**
 * Puts the gap back at the end of the upper part: after a text of 12 characters, it goes in at 12.
 */
function spaceOps({ id, content }: Paragraph, next: Paragraph): Operations {
  const gap = gapOfCut(content, next.content);
  const change = [{ p: content?.t.length ?? 0, i: gap }];
  return gap ? [[":change-content", { "paragraph-id": id, change }]] : [];
}

/** Joins again what locking has cut, or some of it, as long as the parts follow each other. */
export function joinCutOps(state: HoldsDocument, isJoined = (_: Paragraph): boolean => true): Operations {
  // Moves on with each join, so that the next one is made for the text as it then stands.
  let current = state;
  return partsOfParagraphs(orderParagraphs(state)).flatMap((parts) =>
    parts
      .slice(1)
      .toReversed()
      .flatMap((part, index) => {
        if (!isJoined(part)) return [];
        // From the bottom up: of three parts, the last goes into the second first (3 - 0 - 2 = 1),
        // and then the second, now longer, into the first.
        const above = parts[parts.length - index - 2]!;
        const second = paragraphById(current, part.id)!;
        const spacing = spaceOps(above, second);
        current = applyDocumentOperations(current, spacing);
        const joining = joinOps(current, mainOrder, paragraphById(current, above.id)!, second);
        current = applyDocumentOperations(current, joining);
        return [...spacing, ...joining];
      }),
  );
}

/** Also in notes and the stash. */
export function unlockPagesOps(state: HoldsDocument): Operations {
  const joining = joinCutOps(state);
  const { document } = applyDocumentOperations(state, joining);
  // Taken from the joined document, so that parts which are gone get no operation.
  const unlocking = [...values(document?.paragraphs)].flatMap((paragraph) =>
    paragraph?.id ? unlockOps(paragraph) : [],
  );
  // Others may write in the parts: only the locks are no reason for a line to stay.
  return [...joining, ...doneEverywhere([levelOp(state, null), ...unlocking])];
}
