// What is typed into the fields of a format, as the values to store.
import { equal } from "@model/data";

export const DEFAULT_PAGE_TARGET = 110;

/** A script's page target may be a number or what was typed. */
export function pageTarget(stored: unknown): number {
  const pages = typeof stored === "number" ? stored : Number.parseInt(String(stored), 10);
  return pages > 0 ? pages : DEFAULT_PAGE_TARGET;
}

/** Nothing for a text, a fraction or a negative number. */
export const wholeNumberIn = (typed: string): number | undefined =>
  /^\s*\d+\s*$/.test(typed) ? Number(typed) : undefined;

/** One for each line. Null stands for the usual ones. */
export function timesOfDayIn(typed: string, usual: readonly string[]): readonly string[] | null {
  const times = typed
    .replace(/[^\p{L}\p{M} \n-]/gu, "")
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  return equal(times, usual) ? null : times;
}
