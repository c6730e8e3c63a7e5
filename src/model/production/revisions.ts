import { type Dict, dictById, newId } from "@model/data";
import { revisionColors } from "@model/document/colors";
import { capitalised } from "@model/document/text-patterns";

export type Revision = {
  readonly id: string;
  readonly label?: string;
  readonly color?: string;
  readonly "base?"?: boolean;
};

/** What a script's info holds under `production`. */
export type ScriptProduction = {
  /** With the base revision, which stands in no order. */
  readonly revisions?: Dict<string, Revision | null>;
  readonly "revision-order"?: readonly string[];
  readonly "base-revision-id"?: string;
  /** The breakdown or the shot list was opened on it. */
  readonly "production-used?"?: boolean;
};

const [, ...laterColors] = revisionColors;

/** The revision at a place of the order: "Blue" to "Cherry", then "Blue 2" and so on. */
function revisionAt(index: number, id: string): Revision {
  const color = laterColors[index % laterColors.length]!;
  const cycle = Math.floor(index / laterColors.length) + 1;
  return { id, color, label: capitalised(color) + (cycle > 1 ? ` ${cycle}` : "") };
}

/** The next one of the sequence whose name is free, since some may have been removed. */
export function nextRevision(revisions: readonly (Revision | null | undefined)[], id: string): Revision {
  const labels = new Set(revisions.map((revision) => revision?.label));
  for (let index = revisions.length; ; index++) {
    const revision = revisionAt(index, id);
    if (!labels.has(revision.label)) return revision;
  }
}

export const revisionColourDefaults = (): {
  readonly white: Revision;
  readonly order: readonly Revision[];
} => ({
  white: { id: newId(), label: "White", color: "white", "base?": true },
  order: Array.from({ length: 3 * laterColors.length }, (_, index) => revisionAt(index, newId())),
});

export const storedRevisions = (white: Revision, order: readonly Revision[]): ScriptProduction => ({
  revisions: dictById([white, ...order]),
  "revision-order": order.map(({ id }) => id),
  "base-revision-id": white.id,
});

/** For snapshots, the oldest first, the first revision of their colour that no earlier one took. */
export function revisionsOfColors(
  revisions: readonly Revision[],
  colors: readonly (string | undefined)[],
): readonly (Revision | undefined)[] {
  const free = [...revisions];
  return colors.map((color) => {
    const at = free.findIndex((revision) => revision.color === color?.replace(":", ""));
    return at < 0 ? undefined : free.splice(at, 1)[0];
  });
}
