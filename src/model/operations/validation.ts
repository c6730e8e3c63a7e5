import {
  type Dict,
  dict,
  entries,
  has,
  InvariantError,
  isMap,
  isUuid,
  type Keyword,
  lookup,
  setIn,
} from "@model/data";
import type { HoldsFormat } from "@model/document/document-format";
import { templateOf } from "@model/document/kinds-by-template";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type HoldsDocument,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { allRichTextKeys, richTextKeys } from "@model/document/paragraph-parts";
import {
  emptyRichText,
  type Field,
  isValidMarkRange,
  type MarkRange,
  normaliseRichText,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { samePath } from "./pairs/known-orders";
import type { DocumentOperation } from "./types";

type ParagraphProblemKind = ":nested-title" | ":nil-beat" | ":invalid-ranges" | ":nil-content";

/** Damage in a document. The checks take nothing for granted that the types promise. */
export type Problem =
  | { readonly problem: ":nil-p-in-map"; readonly paragraph: unknown }
  | ({ readonly "order-path": OrderPath } & (
      | { readonly problem: ":nil-pids"; readonly "paragraph-ids": readonly ParagraphId[] }
      | { readonly problem: ":order-uuids"; readonly ids: readonly ParagraphId[] }
      | {
          readonly problem: ":duplicate-beat-ids";
          readonly "beat-id-map": Dict<ParagraphId, readonly Paragraph[]>;
        }
      | { readonly problem: ":empty-main-order" }
      | { readonly problem: ":duplicate-uuids"; readonly "extra-occurrences": Dict<ParagraphId, number> }
      | { readonly problem: ParagraphProblemKind; readonly paragraph: Paragraph }
    ));

/** Told of the paragraphs whose beat is missing, for the log. */
type MissingBeatsLog = (ids: readonly ParagraphId[]) => void;

/** Nothing for a text without marks. */
const invalidMarkRanges = (value: RichText | null | undefined): readonly MarkRange[] | undefined =>
  value?.ms?.filter((range) => !isValidMarkRange(range, value.t?.length ?? 0));

const invalidRangeFields = (paragraph: Paragraph) =>
  allRichTextKeys.filter((field) => invalidMarkRanges(paragraph[field])?.length);

function missingFields(paragraph: Paragraph) {
  const needsContent = [":scene", ":character", ":outline/beat"].includes(paragraph.kind);
  const required =
    paragraph.kind === ":dual" ? richTextKeys(paragraph) : needsContent ? (["content"] as const) : [];
  return required.filter((field) => (paragraph[field]?.t ?? null) === null);
}

/** The keys that several items share, each with its items. */
function shared<Item, Key>(
  items: readonly Item[],
  keyOf: (item: Item) => Key,
): readonly (readonly [Key, Item[]])[] {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return [...groups].filter(([, group]) => group.length > 1);
}

/** How many times too often each repeated id occurs. */
const extraOccurrences = (ids: readonly ParagraphId[]): Dict<ParagraphId, number> =>
  dict(shared(ids, (id) => id).map(([id, group]) => [id, group.length - 1]));

/** Every order that holds text, in any flavour. */
function textOrderPaths(state: HoldsDocument): readonly OrderPath[] {
  const { notes = [], stash = [] } = state.document ?? {};
  const withAlternates = orderParagraphs(state).filter(({ alts }) => alts?.length);
  return [
    mainOrder,
    ...[...new Set([...notes, ...stash])].map((id) => childOrder(id)),
    ...[...new Set(withAlternates)].map(({ id }) => childOrder(id, ":alts")),
    [":document", ":footnotes"],
    ...[":beats", ":plots", ":characters", ":locations"].map((list) => [":document", ":outline", list]),
  ];
}

const exists = (state: HoldsDocument, id: ParagraphId): boolean => Boolean(paragraphById(state, id)?.id);

function orderProblems(
  state: HoldsDocument,
  path: OrderPath,
  paragraphs: readonly Paragraph[],
): readonly Problem[] {
  const ids = orderIds(state, path);
  const isMain = samePath(path, mainOrder);
  const all: Dict<ParagraphId | null, Paragraph> | undefined = state.document?.paragraphs;
  const isWhole = paragraphs.length === ids.length && paragraphs.every(({ id }, k) => id && id === ids[k]);
  const missing = isWhole ? [] : ids.filter((id) => !exists(state, id));
  const malformed = ids.filter((id) => !isUuid(id));
  // A paragraph that stands twice doesn't share its beat with another one.
  const linked = [...new Set(paragraphs.filter((paragraph) => paragraph["beat-id"]))];
  const sharedBeats = shared(linked, (paragraph) => paragraph["beat-id"]!);
  const at = { "order-path": path };
  const problems: readonly (Problem | false)[] = [
    isMain && has(all, null) && { problem: ":nil-p-in-map", paragraph: lookup(all, null) },
    missing.length > 0 && { ...at, problem: ":nil-pids", "paragraph-ids": missing },
    malformed.length > 0 && { ...at, problem: ":order-uuids", ids: malformed },
    sharedBeats.length > 0 && { ...at, problem: ":duplicate-beat-ids", "beat-id-map": dict(sharedBeats) },
    isMain && ids.length === 0 && { ...at, problem: ":empty-main-order" },
    new Set(ids).size < ids.length && {
      ...at,
      problem: ":duplicate-uuids",
      "extra-occurrences": extraOccurrences(ids),
    },
  ];
  return problems.filter((problem) => problem !== false);
}

function paragraphProblems(
  state: HoldsDocument,
  path: OrderPath,
  paragraphs: readonly Paragraph[],
  log?: MissingBeatsLog,
): readonly Problem[] {
  const withoutBeat = paragraphs.filter(({ "beat-id": beat }) => beat && !exists(state, beat));
  if (withoutBeat.length > 0) log?.(withoutBeat.map(({ id }) => id));
  const found: readonly (readonly [ParagraphProblemKind, readonly Paragraph[]])[] = [
    [":nested-title", paragraphs.filter(({ title }) => isMap(title?.t))],
    [":nil-beat", withoutBeat],
    [":invalid-ranges", paragraphs.filter((paragraph) => invalidRangeFields(paragraph).length > 0)],
    [":nil-content", paragraphs.filter((paragraph) => missingFields(paragraph).length > 0)],
  ];
  return found.flatMap(([problem, damaged]) =>
    damaged.map((paragraph) => ({ problem, "order-path": path, paragraph })),
  );
}

/** The problems of the last order come first. */
export const documentProblems = (state: HoldsDocument, log?: MissingBeatsLog): readonly Problem[] =>
  textOrderPaths(state)
    .toReversed()
    .flatMap((path) => {
      const paragraphs = orderParagraphs(state, path);
      return [...orderProblems(state, path, paragraphs), ...paragraphProblems(state, path, paragraphs, log)];
    });

const setFields = (
  id: ParagraphId,
  changes: readonly (readonly [field: Keyword, from: unknown, to: unknown])[],
  flags?: { readonly "beat-dedupe?": true },
): DocumentOperation => [
  ":set-fields",
  {
    "paragraph-id": id,
    from: dict<Field, unknown>(changes.map(([field, from]) => [field, from])),
    to: dict<Field, unknown>(changes.map(([field, , to]) => [field, to])),
    ...flags,
  },
];

const withValidRanges = (paragraph: Paragraph): Paragraph =>
  invalidRangeFields(paragraph).reduce((repaired, field) => {
    const { t, ms } = paragraph[field]!;
    return setIn(repaired, [`:${field}`], normaliseRichText(t ?? "", ms));
  }, paragraph);

/** Safe: a removal looks at nothing but the id, and for these there is no more. */
const reference = (id: ParagraphId | null) => ({ id }) as Paragraph;

/** The operations that repair the problem. */
function problemFixOps(state: HoldsFormat, problem: Problem): readonly DocumentOperation[] {
  const kind = problem.problem;
  if (kind === ":nil-p-in-map") {
    // What stands under the missing key may carry the id of a sound paragraph, which must stay.
    return [
      [":remove-paragraphs-after", { "auto-fix": kind, paragraphs: [reference(null)], "nil-pid-fix?": true }],
    ];
  }
  const path = problem["order-path"];
  const fix = { "auto-fix": kind, path };
  const inPlace = (paragraph: Paragraph) => {
    const ids = orderIds(state, path);
    return {
      ...fix,
      paragraphs: [paragraph],
      "after-paragraph-id": ids[ids.indexOf(paragraph.id) - 1] ?? null,
    };
  };
  switch (kind) {
    case ":empty-main-order": {
      const isProse = templateOf(state.document?.format, state["env-info"]?.app) === ":general";
      return [
        [
          ":insert-paragraphs-after",
          { ...fix, paragraphs: [newParagraph(isProse ? ":general" : ":action")] },
        ],
      ];
    }
    case ":nil-pids":
      return [[":remove-paragraphs-after", { ...fix, paragraphs: problem["paragraph-ids"].map(reference) }]];
    case ":order-uuids":
      return [[":remove-paragraphs-after", { ...fix, paragraphs: problem.ids.map(reference) }]];
    case ":duplicate-beat-ids":
      return [...entries(problem["beat-id-map"])].flatMap(([beat, paragraphs]) =>
        paragraphs
          .slice(1)
          .map(({ id }) => setFields(id, [[":beat-id", beat, null]], { "beat-dedupe?": true })),
      );
    case ":nil-beat":
      return [setFields(problem.paragraph.id, [[":beat-id", problem.paragraph["beat-id"], null]])];
    case ":duplicate-uuids":
      return [...entries(problem["extra-occurrences"])].flatMap(([id, extra]): DocumentOperation[] => {
        const paragraph = paragraphById(state, id);
        // An id without a paragraph is another problem, whose repair takes it out everywhere.
        if (!paragraph?.id) return [];
        const removal: DocumentOperation = [":remove-paragraphs-after", inPlace(paragraph)];
        return [
          ...Array.from({ length: extra + 1 }, () => removal),
          [":insert-paragraphs-after", inPlace(paragraph)],
        ];
      });
    case ":nested-title":
      return [setFields(problem.paragraph.id, [[":title", null, problem.paragraph.title?.t]])];
    case ":invalid-ranges":
      return [
        [":remove-paragraphs-after", inPlace(problem.paragraph)],
        [":insert-paragraphs-after", inPlace(withValidRanges(problem.paragraph))],
      ];
    case ":nil-content":
      return [
        setFields(
          problem.paragraph.id,
          missingFields(problem.paragraph).map((field) => [`:${field}`, null, emptyRichText]),
        ),
      ];
    default:
      throw new InvariantError(`No matching clause: ${kind satisfies never}`);
  }
}

/** The repairs of all problems, each worked out for the document as it is now. */
export const documentFixOps = (state: HoldsFormat, log?: MissingBeatsLog): readonly DocumentOperation[] =>
  documentProblems(state, log).flatMap((problem) => problemFixOps(state, problem));
