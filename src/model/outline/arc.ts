// The story arc is drawn 1200 × zoom wide and 400 high. Values run from 100 at the top to −100 at the bottom.

export type Point = readonly [x: number, y: number];

export const MIDDLE = 200;
const LEFT = 100;
/** Between two beats, so that their marks and titles stand apart. */
const CLEAR = 36;

export const heightOfValue = (value: number): number => MIDDLE - 2 * value;

/** The value of a point that was moved down by this distance. */
export const movedValue = (value: number, distance: number): number =>
  Math.max(-100, Math.min(100, Math.round(value - distance / 2)));

/** Beats stand evenly over the story's time. */
export const beatX = (index: number, count: number, zoom: number): number =>
  LEFT + (index / Math.max(1, count - 1)) * (1000 * zoom - LEFT);

/** The least zoom at which neighbours stand apart. */
export const clearZoom = (count: number): number => Math.max(1, (LEFT + CLEAR * (count - 1)) / 1000);

/** Zoomed out further, a beat of so many has its title written. */
export const beatsPerLabel = (count: number, zoom: number): number =>
  Math.max(1, Math.ceil((CLEAR * (count - 1)) / (1000 * zoom - LEFT) - 0.01));

/** About as wide is a letter of a title. */
const LETTER = 6.5;

/**
 * A beat's title and the middle of it, where labelled beats stand so far apart in an arc of this width. Longer ones
 * would lie on the next at the same height, or beyond the edge.
 */
export function labelText(title: string, x: number, distance: number, width: number) {
  const letters = [...title];
  const most = Math.floor((HEIGHTS * distance) / LETTER);
  const text =
    letters.length > most
      ? `${letters
          .slice(0, most - 1)
          .join("")
          .trimEnd()}…`
      : title;
  const half = (Math.min(letters.length, most) * LETTER) / 2;
  return { text, x: Math.max(half, Math.min(x, width - half)) };
}

const SMOOTHING = 0.15;
const BEYOND_THE_END: Point = [1000, MIDDLE];

const controlPoint = (from: Point, [x, y]: Point, to: Point): Point => [
  x + SMOOTHING * (to[0] - from[0]),
  y + SMOOTHING * (to[1] - from[1]),
];

/** A smooth path through two points or more. */
export function curvePath(points: readonly Point[]): string {
  const segments = points.slice(1).map((end, index) => {
    const start = points[index]!;
    const before = points[index - 1] ?? start;
    const after = points[index + 2] ?? BEYOND_THE_END;
    return [controlPoint(before, start, end), controlPoint(after, end, start), end].join(" ");
  });
  return `M ${points[0]} C ${segments.join(" C ")}`;
}

/** So many labels in a row never share one. */
const HEIGHTS = 8;

/** Neighbours take turns above and below the line. */
export function labelPlace(index: number, isAlwaysAbove: boolean) {
  const step = index % HEIGHTS;
  const distance = 12 * (HEIGHTS - step);
  return isAlwaysAbove || step % 2 === 0
    ? { y: distance, from: distance + 8, to: MIDDLE - 14 }
    : { y: 400 - distance, from: 380 - distance, to: MIDDLE + 14 };
}

/** Thickness and height of one of the bars between two beats. */
export function barPlace(index: number, count: number) {
  const thickness = 8 / count + (count - 1);
  return { thickness, y: MIDDLE + thickness * (index - (count - 1) / 2) };
}
