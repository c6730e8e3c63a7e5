import { type Dict, dict, entries, has, indexByPosition, type Keyword, lookup } from "@model/data";
import { effectiveFormat } from "@model/document/document-format";
import { headingKinds } from "@model/document/element-kinds";
import { paragraphHeightLines } from "@model/document/lines/page-geometry";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type ChangeKind, type DiffInfo, type HunkDecisions, hunkKind, type TextPair } from "./diff-info";

type Order = readonly ParagraphId[];

/** Neighbouring paragraphs with one kind of change: what is stepped through and decided on. */
export type Hunk = {
  /** Null for a conflict that has no change of its own. */
  readonly kind: ChangeKind | null;
  readonly "change-id": number | null;
  readonly "first-paragraph-id": ParagraphId;
  readonly "last-paragraph-id": ParagraphId;
  readonly "paragraph-ids": readonly ParagraphId[];
};

type HunkOptions = {
  readonly "paragraph-order"?: readonly ParagraphId[] | null;
  readonly conflicts?: Dict<ParagraphId, unknown>;
  readonly decisions?: HunkDecisions;
};

const MOST_LINES_BETWEEN = 6;

/** Each paragraph's decided actions as one text. */
function actionsByParagraph(decisions: HunkDecisions | undefined): ReadonlyMap<ParagraphId, string> {
  const actions = new Map<ParagraphId, Set<Keyword>>();
  for (const [[id], { action }] of entries(decisions))
    if (action) actions.set(id, (actions.get(id) ?? new Set<Keyword>()).add(action));
  return new Map(Array.from(actions, ([id, own]) => [id, [...own].sort().join()]));
}

const hunkOf = (info: Partial<DiffInfo>, ids: Order, kind: Hunk["kind"]): Hunk => ({
  kind,
  "change-id": lookup(info.touched, ids[0]!)?.["change-id"] ?? null,
  "first-paragraph-id": ids[0]!,
  "last-paragraph-id": ids.at(-1)!,
  "paragraph-ids": ids,
});

type Run = { readonly kind?: ChangeKind; readonly actions?: string; readonly ids: ParagraphId[] };

/** A heading starts a hunk, a conflict is one of its own, and an unchanged paragraph ends one. */
export function documentHunks(
  document: Document,
  info: Partial<DiffInfo>,
  options: HunkOptions = {},
): readonly Hunk[] {
  const order = "paragraph-order" in options ? options["paragraph-order"] : document["paragraph-order"];
  const decided = actionsByParagraph(options.decisions);
  const format = effectiveFormat({ document });
  const runs: Run[] = [];
  let open: Run | undefined;
  let lines = 0;
  for (const id of order ?? []) {
    const [paragraph, kind, actions] = [lookup(document.paragraphs, id), hunkKind(info, id), decided.get(id)];
    const isHeading = paragraph && (paragraph.kind === ":scene" || headingKinds.has(paragraph.kind));
    if (isHeading || kind !== open?.kind || actions !== open?.actions || lines > MOST_LINES_BETWEEN)
      open = undefined;
    if (has(options.conflicts, id)) {
      runs.push({ kind, ids: [id] });
      open = undefined;
    } else if (kind && has(info.touched, id)) {
      if (!open) {
        open = { kind, actions, ids: [] };
        runs.push(open);
      }
      open.ids.push(id);
      lines = 0;
    } else if (open && paragraph) lines += paragraphHeightLines(paragraph, format);
  }
  return runs.map(({ kind, ids }) => hunkOf(info, ids, kind ?? null));
}

/** Changed paragraphs between which text went, by each of them. They are shown, decided and reverted as one. */
export type TextGroups = ReadonlyMap<ParagraphId, Order>;

export function textGroups(
  pairs: Iterable<TextPair> = [],
  isChanged: (id: ParagraphId) => boolean,
): TextGroups {
  const joined = new Map<ParagraphId, ParagraphId[]>();
  for (const [first, second] of pairs) {
    const [a, b] = [joined.get(first) ?? [first], joined.get(second) ?? [second]];
    if (a === b || first === second) continue;
    // The smaller one goes into the other: a text that was cut a thousand times is one group.
    const [group, added] = a.length < b.length ? [b, a] : [a, b];
    for (const id of [first, second, ...added]) joined.set(id, group);
    if (group === a) a.push(...b);
    else b.unshift(...a);
  }
  const groups = [...new Set(joined.values())].map((all) => all.filter(isChanged));
  return new Map(groups.filter(({ length }) => length > 1).flatMap((all) => all.map((id) => [id, all])));
}

/** The runs of single paragraphs and the groups, whatever stands between their members, in the order of the text. */
export function withTextGroups(order: Order, runs: readonly Order[], groups: TextGroups): readonly Order[] {
  const places = indexByPosition(order);
  const inOrder = (a: ParagraphId, b: ParagraphId) =>
    (places.get(a) ?? order.length) - (places.get(b) ?? order.length);
  const joined = new Set(order.flatMap((id) => (groups.has(id) ? [groups.get(id)!] : [])));
  const sorted = [...joined].map((ids) => ids.toSorted(inOrder));
  return [...runs, ...sorted].sort((a, b) => inOrder(a[0]!, b[0]!));
}

export type SnapshotHunks = {
  readonly hunks: readonly Hunk[];
  readonly "hunk-by-first-pid": Dict<ParagraphId, Hunk>;
};

/** The hunks of a comparison of snapshots, where a move alone is none. */
export function snapshotHunks(document: Document, info: Partial<DiffInfo>): SnapshotHunks {
  const order = document["paragraph-order"];
  const groups = textGroups(info.pairs, (id) => hunkKind({ ...info, moved: undefined }, id) !== undefined);
  const grouped = [...groups.keys()];
  const single = {
    ...info,
    moved: undefined,
    inserted: info.inserted?.without(grouped),
    removed: info.removed?.without(grouped),
    edited: info.edited?.without(grouped),
  };
  const runs = documentHunks(document, single);
  const byFirst = new Map(runs.map((hunk) => [hunk["first-paragraph-id"], hunk]));
  const hunks = withTextGroups(
    order,
    runs.map((hunk) => hunk["paragraph-ids"]),
    groups,
  ).map((ids): Hunk => byFirst.get(ids[0]!) ?? hunkOf(info, ids, ":change"));
  return { hunks, "hunk-by-first-pid": dict(hunks.map((hunk) => [hunk["first-paragraph-id"], hunk])) };
}
