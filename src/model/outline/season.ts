import { type Dict, placeByPosition } from "@model/data";
import type { DraftId, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { Ids } from "./outline";

/** An episode that has a script of its own, as its season outline sees it. */
export type Episode = {
  readonly "script-id": string;
  readonly "draft-id": DraftId;
  readonly title: string;
  /** Its place in the season, from 1. */
  readonly number: number;
  /** In the order of its script. */
  readonly beats: readonly Paragraph[];
  readonly elements: readonly Paragraph[];
  /**
   * It has no column, but keeps its place: closed to who asks, or archived. One that has gone does so until somebody
   * orders the season again.
   */
  readonly hidden?: ":kept" | ":gone";
  /** What moves along with each beat, since no card shows it. */
  readonly "headings-within"?: Dict<ParagraphId, readonly string[]>;
};

/** A column of the board: an act of the open draft by its first beat, or an episode by its draft. */
export type BoardColumn = {
  readonly id: ParagraphId;
  readonly "beat-ids": Ids;
  readonly episode?: Omit<Episode, "beats" | "elements" | "headings-within">;
};

export const actColumn = (beatIds: Ids, index: number): BoardColumn => ({
  id: beatIds[0] ?? `beat-${index}`,
  "beat-ids": beatIds,
});

/** The number that belongs to the first place. Some name the episodes of a second season 201, 202 and so on. */
export const firstNumber = (numbers: readonly number[]): number =>
  numbers.length > 0 ? Math.trunc((Math.min(...numbers) - 1) / 100) * 100 + 1 : 1;

/** Episodes stand at their numbers, and the outline's own columns fill the places between them. */
export function seasonColumns(acts: readonly Ids[], episodes: readonly Episode[]): readonly BoardColumn[] {
  const first = firstNumber(episodes.map(({ number }) => number));
  return placeByPosition<BoardColumn>(
    ({ episode }) => (episode ? episode.number - first + 1 : 0),
    episodes.map(({ beats, elements: _, "headings-within": __, ...episode }) => {
      const id: string = episode["draft-id"];
      return { id, "beat-ids": beats.map((beat) => beat.id), episode };
    }),
    acts.map(actColumn),
  );
}

export const shownColumns = (columns: readonly BoardColumn[]): readonly BoardColumn[] =>
  columns.filter(({ episode }) => !episode?.hidden);

/**
 * The same order after an edit of the outline's own columns. One that was split has its parts side by side, and a new
 * one at the outline's end comes last.
 */
export function columnsAfterEdit(
  columns: readonly BoardColumn[],
  acts: readonly Ids[],
): readonly BoardColumn[] {
  const own = acts.map(actColumn);
  const continues = (column: BoardColumn, act: BoardColumn) =>
    column["beat-ids"].some((id) => act["beat-ids"].includes(id));
  const order: BoardColumn[] = [];
  for (const column of columns) {
    const now = column.episode ? column : own.find((act) => !order.includes(act) && continues(column, act));
    if (now) order.push(now);
  }
  for (const [index, act] of own.entries()) {
    if (order.includes(act)) continue;
    const isNew = !columns.some((column) => continues(column, act));
    const previous = own[index - 1];
    const place =
      isNew && index === own.length - 1 ? order.length : previous ? order.indexOf(previous) + 1 : 0;
    order.splice(place, 0, act);
  }
  return order;
}

/** The columns with one of them after another, or first; nothing when that changes nothing. */
export function reorderedColumns(
  columns: readonly BoardColumn[],
  id: ParagraphId,
  toId: ParagraphId | null,
): readonly BoardColumn[] | undefined {
  const from = columns.findIndex((column) => column.id === id);
  const others = columns.filter((column) => column.id !== id);
  const to = others.findIndex((column) => column.id === toId) + 1;
  const moved = columns[from];
  return !moved || (toId !== null && to === 0) || to === from ? undefined : others.toSpliced(to, 0, moved);
}

/** The new number of each episode script that doesn't stand at its own. */
export function changedNumbers(columns: readonly BoardColumn[]): readonly (readonly [string, number])[] {
  const first = firstNumber(columns.flatMap(({ episode }) => episode?.number ?? []));
  return columns.flatMap(({ episode }, index) =>
    episode && episode.number !== first + index ? [[episode["script-id"], first + index] as const] : [],
  );
}
