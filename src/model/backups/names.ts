// How the copies of a draft that stay on the writer's own disk are called.

const ENDING = ".kestsnapshot";

const two = (value: number): string => String(value).padStart(2, "0");

/** A local minute, as in "2024-03-07 09.05". */
export const minuteName = (date: Date): string =>
  `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())} ` +
  `${two(date.getHours())}.${two(date.getMinutes())}`;

/** The folder of a draft's copies; "" for a title without a letter that every disk takes. */
export const folderNameOf = (title: string): string =>
  title
    .replaceAll("–", "-")
    .replace(/[^\w\- ]/g, "_")
    .replace(/_+/g, "_")
    .replace(/^_|_$/g, "")
    .slice(0, 48);

/** Names of snapshots sort by their time. */
export const snapshotName = (milliseconds: number): string => `${milliseconds}${ENDING}`;

export const isSnapshotName = (name: string): boolean => /^\d{1,16}\.kestsnapshot$/.test(name);

export const timeOfSnapshot = (name: string): Date => new Date(Number(name.slice(0, -ENDING.length)));

export const newestSnapshotsFirst = (names: readonly string[]): readonly string[] =>
  [...names].sort((a, b) => +timeOfSnapshot(b) - +timeOfSnapshot(a));
