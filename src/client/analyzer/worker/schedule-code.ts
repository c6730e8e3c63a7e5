// What only schedules need comes in a script of its own, so that no text waits for it.

type ScheduleCode = typeof import("@model/schedule/derivation/derive");

/** By then the page has fetched it with its late code, and it comes from the browser's cache. */
const AHEAD_MS = 10_000;

let code: ScheduleCode | undefined;

export const scheduleCode = (): ScheduleCode | undefined => code;

async function load(): Promise<void> {
  code ??= await import("@model/schedule/derivation/derive");
}

/** When a schedule is opened, the build may have been replaced, or the line be gone. */
export const loadScheduleCodeAhead = (): void => void setTimeout(() => load().catch(() => {}), AHEAD_MS);

export async function loadScheduleCode(): Promise<void> {
  try {
    await load();
  } catch (error) {
    // Told as when the analyzer itself doesn't come.
    setTimeout(() => {
      throw new Error("worker--not-loaded", { cause: error });
    });
    await new Promise(() => {});
  }
}
