import { expect, test } from "vitest";
import { dataTableHeaders, dataTableRows, type TableSpec } from "./DataTable";

const name = (item: { name: string }) => item.name;
const spec: TableSpec = {
  "columns-descriptor": [
    { "column-header": "Who", "data-fn": name },
    { "column-header": "Lines", unit: () => "%", path: [":scenes"], "data-fn": name },
    { "column-header": "Line", level: 2, "data-fn": name },
  ],
};
const items = [
  { name: "A", scenes: [{ name: "a1", children: [{ name: "x" }, { name: "y" }] }, { name: "a2" }] },
  { name: "B" },
];

test.each([
  [false, ["A,,", ",a1,", ",,x", ",,y", ",a2,", "B,,"]],
  [true, ["A,a1,x", ",,y", ",a2,", "B,,"]],
])("an item is followed by its descendants, compact: %s", (isCompact, rows) => {
  expect(
    dataTableRows({ ...spec, "compact-rows?": isCompact }, items).map(({ cells }) => cells.join()),
  ).toEqual(rows);
});

test("headers for export are translated text with their unit", () => {
  expect(dataTableHeaders({ ...spec, "csv?": true }, null, (text) => text.toUpperCase())).toEqual([
    "WHO",
    "LINES (%)",
    "LINE",
  ]);
});
