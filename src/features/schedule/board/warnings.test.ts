import type { Derived } from "@model/schedule/derivation/result";
import { expect, test } from "vitest";
import { dayWarning, stripWarning } from "./warnings";

const text = (_: string, english: string) => english;
const strip = (derived: Derived) =>
  stripWarning(text, { derived, sheet: undefined, sheetDerived: {}, episode: undefined });

test.each<readonly [what: string, flag: Derived, warn: (derived: Derived) => ReturnType<typeof dayWarning>]>([
  ["a day with room", {}, (derived) => dayWarning(text, derived)],
  ["a full day", { "overscheduled?": true }, (derived) => dayWarning(text, derived)],
  ["a strip past the day's end", { "wont-fit?": true }, strip],
  ["a strip that fits no day", { "too-large?": true }, strip],
])("%s says who can't come", (_, flag, warn) => {
  const warning = warn({ ...flag, "unavailable-resource-ids": ["mary"] });
  expect(warning?.ids).toEqual(["mary"]);
  expect(warning?.message).toContain("One resource is unavailable.");
});
