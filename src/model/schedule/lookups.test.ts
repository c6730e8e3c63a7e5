import { dict, setOf } from "@model/data";
import { expect, test } from "vitest";
import type { ScheduleAnalysis } from "./derivation/result";
import { boardDayIds, boardPath, inboxOrder } from "./document";
import { dayHoldsMore, previousShootDay, tagFilterResourceIds } from "./lookups";
import { moveOps } from "./operations/basics";
import { addBannerOps } from "./operations/rows";
import { columnSpec, type RowKind } from "./row-fields";
import { after, scheduleOf, taggedScript } from "./test-schedule";

test("chosen resources stand under their categories, without those that are off", () => {
  const tags = [{ id: "props" }, { id: "cast" }, { id: "sound", "disabled?": true }];
  const byTag = dict(
    Object.entries({ cast: ["ann", "ben"], props: ["lamp"], sound: ["bell"] }).map(
      ([id, ids]) => [id, { "resource-ids": ids }] as const,
    ),
  );
  const chosen = setOf(["ben", "bell", "lamp"]);
  // Only what the function reads.
  expect(tagFilterResourceIds(tags as never, byTag as ScheduleAnalysis["tags"], chosen)).toEqual([
    "lamp",
    "ben",
  ]);
});

test("the shooting day before one", () => {
  expect(["a", "c", "x"].map((id) => previousShootDay(["a", "b", "c"], id))).toEqual([undefined, "b", "c"]);
});

test("only rows of cells have columns", () => {
  expect(columnSpec(":banner", ":content")?.["main-col?"]).toBe(true);
  expect(() => columnSpec(":resource" as RowKind, ":set")).toThrow("No matching clause: :resource");
});

test("a day with a banner takes more along than its strips, which stay", () => {
  const { state, boardId } = scheduleOf(taggedScript([["INT. PIER - DAY"]]));
  const [[strip], [day]] = [inboxOrder(state, boardId), boardDayIds(state, boardId)];
  const [inbox, board] = [boardPath(boardId, ":inbox-order"), boardPath(boardId, ":board-order")];
  const planned = after(state, moveOps([strip!], inbox, board, day));
  expect(dayHoldsMore(planned, day)).toBe(false);
  expect(dayHoldsMore(after(planned, addBannerOps(planned, strip!)), day)).toBe(true);
});
