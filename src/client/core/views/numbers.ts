/**
 * Small conversions between numbers, their text and durations.
 */
type Nothing = null | undefined;

/** Never cuts a longer text. */
export const zeroPad = (value: string | number | Nothing, width: number): string =>
  String(value ?? "").padStart(width, "0");

/** In milliseconds. */
export const minutes = (count: number): number => count * 60_000;

/**
 * Zero gives "0" and `NaN` gives "NaN"; a numeric string gives undefined.
 */
export const numberText = (value: unknown): string | undefined =>
  typeof value === "number" ? String(value) : undefined;
