import { setOf } from "@model/data";
import { expect, test } from "vitest";
import { wizardSettings } from "./settings-events";

test.each([
  ["on a Friday with that day", {}, "2027-01-01", "2027-01-01"],
  ["on a Sunday with the Monday after", {}, "2027-01-03", "2027-01-04"],
  ["on a Sunday that is worked", { "working-days": setOf([7]) }, "2027-01-03", "2027-01-03"],
  ["on the day that was chosen", { "shooting-date": "2027-02-07" }, "2027-01-03", "2027-02-07"],
])("a shoot begins %s", (_, settings, today, first) => {
  const state = { document: { format: { schedule: { settings } } } } as never;
  expect(wizardSettings(state, new Date(`${today}T12:00:00`).getTime())["shooting-date"]).toBe(first);
});
