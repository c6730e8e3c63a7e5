// What only schedules need comes in a script of its own, so that no text waits for it.

type ScheduleCode = typeof import("@model/schedule/derivation/derive");

let code: ScheduleCode | undefined;

export const scheduleCode = (): ScheduleCode | undefined => code;

/** Only once the page has fetched its files: a browser remembers an import that failed. */
export async function loadScheduleCode(): Promise<void> {
  code = await import("@model/schedule/derivation/derive");
}
