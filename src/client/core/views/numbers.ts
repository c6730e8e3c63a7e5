type Nothing = null | undefined;

/** Never cuts a longer text. */
export const zeroPad = (value: string | number | Nothing, width: number): string =>
  String(value ?? "").padStart(width, "0");

/** To the nearest whole number, halves up; always a number that counts exactly. */
export function safeRound(value: number): number {
  if (Number.isNaN(value)) return 0;
  return clamp(-Number.MAX_SAFE_INTEGER, Math.round(value), Number.MAX_SAFE_INTEGER) + 0; // no "-0"
}

export const clamp = (low: number, value: number, high: number) => Math.max(low, Math.min(high, value));

/** The larger one, a missing one counted as 0; nothing when both are missing. */
export const maxOfPresent = (a: number | Nothing, b: number | Nothing): number | undefined =>
  (a ?? b ?? undefined) === undefined ? undefined : Math.max(a ?? 0, b ?? 0);

export const clampOrNil = (low: number, value: number | Nothing, high: number): number | undefined =>
  value === undefined || value === null ? undefined : clamp(low, value, high);

/** The number that the text begins with. */
export function parseNumber(value: unknown): number | undefined {
  const number = Number.parseFloat(String(value ?? ""));
  return Number.isNaN(number) ? undefined : number;
}

/** In milliseconds. */
export const minutes = (count: number): number => count * 60_000;

export const numberText = (value: unknown): string | undefined =>
  typeof value === "number" ? String(value) : undefined;
