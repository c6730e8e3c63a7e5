import type { State } from "@client/core/state/state";
import { dict } from "@model/data";
import { expect, test } from "vitest";
import { productionExportTitle } from "./export-title";

test.each([
  ["2027-03-16", "Harbor_Call_Sheet_Day_2_of_3_2027-03-16"],
  [undefined, "Harbor_Call_Sheet_Day_2_of_3_2027-03-15"],
])("the papers for %s are named %s", (date, title) => {
  const edit = { draft: { id: "d", "script-id": "s" } };
  const state = { edit, scripts: dict([["s", { id: "s", title: "Harbor" }]]) } as unknown as State;
  const now = new Date(2027, 2, 15, 12).getTime();
  expect(productionExportTitle(state, now, "Call Sheet", "Day 2 of 3", date)).toBe(title);
});
