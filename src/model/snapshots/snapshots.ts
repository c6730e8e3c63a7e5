// A draft's snapshots as a list. Every list here is newest first.
import { type Dict, lookup, values } from "@model/data";
import type { SnapshotAnalysis } from "@model/diff/snapshot-analysis";
import type { CollatedRevision } from "@model/document/analysis/analysis";
import { revisionColors } from "@model/document/colors";
import type { NamedRevision } from "@model/document/lines/headers-footers";

/** A state of a draft that was kept; its document is the one at its change. Without a name it is an autosave. */
export type Snapshot = {
  readonly id: string;
  readonly "draft-id": string;
  readonly "change-id": number;
  readonly "prev-id"?: string | null;
  readonly description?: string;
  readonly "revision-color"?: string;
  readonly "taken-at": Date;
  readonly "created-by": string;
  readonly info: { readonly "revision-id"?: string };
  /** In an index only: the colour in which work went on after it. */
  readonly "next-color"?: string;
  /** What led to it, for those who have asked. */
  readonly analysis?: Omit<SnapshotAnalysis, "edits">;
};

type Snapshots = readonly Snapshot[];

export const newestFirst = (byId: Dict<string, Snapshot> | null | undefined): Snapshots =>
  [...values(byId)].sort((a, b) => b["change-id"] - a["change-id"]);

export const isNamed = (snapshot: Snapshot | undefined): boolean =>
  Boolean(snapshot?.description || snapshot?.["revision-color"]);

/** A draft's first snapshot is only its beginning. */
export const namedSnapshots = (all: Snapshots): Snapshots => all.slice(0, -1).filter(isNamed);

export const snapshotAtChange = (all: Snapshots, changeId: number | undefined): Snapshot | undefined =>
  all.find((snapshot) => snapshot["change-id"] === changeId);

function startingAt(all: Snapshots, id: string | undefined): Snapshots {
  const start = all.findIndex((snapshot) => snapshot.id === id);
  return start < 0 ? [] : all.slice(start);
}

function until(all: Snapshots, isEnd: (snapshot: Snapshot) => boolean): Snapshots {
  const end = all.findIndex(isEnd);
  return end < 0 ? all : all.slice(0, end);
}

/** From one back to, but without, the other; to the oldest when that isn't met. */
export const snapshotsBetween = (
  all: Snapshots,
  fromId: string | undefined,
  toId: string | null | undefined,
): Snapshots => until(startingAt(all, fromId), ({ id }) => id === toId);

/** The snapshots of one revision, ending with the one that it began from. */
export function revisionRange(all: Snapshots, id: string): Snapshots {
  const older = startingAt(all, id);
  const color = older[0]?.["revision-color"];
  const base = older.findIndex((each) => each["revision-color"] && each["revision-color"] !== color);
  return base < 0 ? older : older.slice(0, base + 1);
}

/** What a revision's pages are compared with. White ones are the text that revisions begin from, and so have no changes. */
export function revisionBase(all: Snapshots, id: string): Snapshot | undefined {
  const range = revisionRange(all, id);
  return range[0]?.["revision-color"] === "white" ? range[0] : range.at(-1);
}

/**
 * The last one before it that has a name, where a colour alone is none. The first with a name holds all since the draft's
 * beginning, and an autosave what came after the one before.
 */
export function previousSnapshot(all: Snapshots, id: string): Snapshot | undefined {
  const [snapshot, ...older] = startingAt(all, id);
  return older.find(({ description }) => description) ?? older.at(isNamed(snapshot) ? -1 : 0);
}

/** The first colour that no snapshot has and that isn't to be skipped. */
export function nextRevisionColor(all: Snapshots, skipped: readonly (string | undefined)[] = []) {
  const used = new Set([...all.map((snapshot) => snapshot["revision-color"]), ...skipped]);
  return revisionColors.find((color) => !used.has(color));
}

export type ProductionRevision = { readonly id: string; readonly label: string; readonly color: string };

/** What a script's info says under `production`. */
export type ProductionRevisions = {
  readonly revisions?: Dict<string, unknown>;
  readonly "revision-order"?: readonly string[] | null;
  readonly "base-revision-id"?: string | null;
};

export const productionRevision = (
  production: ProductionRevisions | undefined,
  id: string | null | undefined,
) =>
  // Safe: the settings of the revision order write nothing else there.
  (id ? lookup(production?.revisions, id) : undefined) as ProductionRevision | undefined;

/** In the order of their use, the base first. */
export const productionRevisions = (
  production: ProductionRevisions | undefined,
): readonly ProductionRevision[] =>
  [production?.["base-revision-id"], ...(production?.["revision-order"] ?? [])].flatMap(
    (id) => productionRevision(production, id) ?? [],
  );

/** The one after the given revision, or else after the newest that a snapshot is filed as. */
export function nextProductionRevision(
  production: ProductionRevisions | undefined,
  all: Snapshots,
  afterId = all.find(({ info }) => info["revision-id"])?.info["revision-id"],
): ProductionRevision | undefined {
  const revisions = productionRevisions(production);
  if (!afterId) return revisions[0];
  const at = revisions.findIndex(({ id }) => id === afterId);
  return at < 0 ? undefined : revisions[at + 1];
}

/** The revision that is being written. Changes are never white. */
export function currentRevision(production: ProductionRevisions | undefined, all: Snapshots) {
  const next = nextProductionRevision(production, all);
  if (next && next.color !== "white") return { color: next.color, label: next.label };
  return { color: nextRevisionColor(all, ["white"]) ?? "blue", label: undefined };
}

/** What a shown or printed version belongs to: the first revision that was filed since, or else the one being written. */
export function revisionOf(
  production: ProductionRevisions | undefined,
  all: Snapshots,
  shown: Snapshot | undefined,
): { readonly color: string; readonly label: string | undefined } {
  const since = all.slice(0, all.findIndex(({ id }) => id === shown?.id) + 1);
  const filed = since.findLast((snapshot) => snapshot["revision-color"]);
  if (!filed?.["revision-color"]) return currentRevision(production, all);
  const revision = productionRevision(production, filed.info["revision-id"]);
  return { color: revision?.color ?? filed["revision-color"], label: revision?.label };
}

/** The revision that colours a page, with the time when it was filed; the one that is being written has none yet. */
export function pageRevision(
  production: ProductionRevisions | undefined,
  collated: CollatedRevision,
  current: NamedRevision,
): NamedRevision & { readonly "filed-at"?: Date | undefined } {
  if (collated === true) return current;
  const named = productionRevision(production, collated["revision-id"]);
  return { ...(named ?? { color: collated["revision-color"] }), "filed-at": collated["taken-at"] };
}

export type FoldedSnapshot = Snapshot & { readonly autosaves: Snapshots };

/** The named snapshots, each with the autosaves before it. Unnamed ones at the top come as one entry, too. */
export function foldAutosaves(all: Snapshots): readonly FoldedSnapshot[] {
  const entries: (Snapshot & { autosaves: Snapshot[] })[] = [];
  for (const snapshot of all.slice(0, -1)) {
    const last = entries.at(-1);
    if (last && !isNamed(snapshot)) last.autosaves.push(snapshot);
    else entries.push({ ...snapshot, autosaves: [] });
  }
  return entries;
}
