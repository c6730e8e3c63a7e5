type Nothing = null | undefined;

/** To the nearest whole number, halves up; always a number that counts exactly. */
export function safeRound(value: number): number {
  if (Number.isNaN(value)) return 0;
  return clampOrNil(-Number.MAX_SAFE_INTEGER, Math.round(value), Number.MAX_SAFE_INTEGER) + 0; // no "-0"
}

/** The larger one, a missing one counted as 0; nothing when both are missing. */
export const maxOfPresent = (a: number | Nothing, b: number | Nothing): number | undefined =>
  (a ?? b ?? undefined) === undefined ? undefined : Math.max(a ?? 0, b ?? 0);

export function clampOrNil(low: number, value: number, high: number): number;
export function clampOrNil(low: number, value: number | Nothing, high: number): number | undefined;
export function clampOrNil(low: number, value: number | Nothing, high: number): number | undefined {
  return value === undefined || value === null ? undefined : Math.max(low, Math.min(value, high));
}

/** The number that the text begins with. */
export function parseNumber(value: unknown): number | undefined {
  const number = Number.parseFloat(String(value ?? ""));
  return Number.isNaN(number) ? undefined : number;
}
