import { type Dict, dict, entries, has, type Keyword, lookup } from "@model/data";
import { effectiveFormat } from "@model/document/document-format";
import { headingKinds } from "@model/document/element-kinds";
import { paragraphHeightLines } from "@model/document/lines/page-geometry";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type ChangeKind, type DiffInfo, type HunkDecisions, hunkKind } from "./diff-info";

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
  return runs.map(({ kind, ids }) => ({
    kind: kind ?? null,
    "change-id": lookup(info.touched, ids[0]!)?.["change-id"] ?? null,
    "first-paragraph-id": ids[0]!,
    "last-paragraph-id": ids.at(-1)!,
    "paragraph-ids": ids,
  }));
}

export type SnapshotHunks = {
  readonly hunks: readonly Hunk[];
  readonly "hunk-by-first-pid": Dict<ParagraphId, Hunk>;
};

/** The hunks of a comparison of snapshots, where a move alone is none. */
export function snapshotHunks(document: Document, info: Partial<DiffInfo>): SnapshotHunks {
  const hunks = documentHunks(document, { ...info, moved: undefined });
  return { hunks, "hunk-by-first-pid": dict(hunks.map((hunk) => [hunk["first-paragraph-id"], hunk])) };
}
