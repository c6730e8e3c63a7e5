/** The days for which a writer can ask for a report, in the order of the week. */
export const weekdays = [":mon", ":tue", ":wed", ":thu", ":fri", ":sat", ":sun"] as const;
export type Weekday = (typeof weekdays)[number];
