import type { DraftId } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { changedNumbers, type Episode, reorderedColumns, seasonColumns } from "./season";
import { id } from "./test-outline";

const episode = (number: number): Episode => ({
  "script-id": `script-${number}`,
  "draft-id": `e${number}` as DraftId,
  title: "",
  number,
  beats: [],
  elements: [],
});

const columns = seasonColumns([[id("A")], [id("B")]], [episode(3), episode(1)]);

test("episodes stand at their numbers, with the outline's own columns between them", () => {
  expect(columns.map((column) => column.id)).toEqual(["e1", "A", "e3", "B"]);
});

test("moving a column renumbers the episodes that it passes", () => {
  expect(changedNumbers(reorderedColumns(columns, id("B"), id("A"))!)).toEqual([["script-3", 4]]);
});

test("a column that is dropped where it stands changes nothing", () => {
  expect(reorderedColumns(columns, id("A"), id("e1"))).toBeUndefined();
  expect(reorderedColumns(columns, id("e1"), null)).toBeUndefined();
});

test("a season that is numbered from 201 on keeps its numbers", () => {
  const second = seasonColumns([[id("A")]], [episode(202), episode(201)]);
  expect(second.map((column) => column.id)).toEqual(["e201", "e202", "A"]);
  expect(changedNumbers(second)).toEqual([]);
  expect(changedNumbers(reorderedColumns(second, id("A"), "e201")!)).toEqual([["script-202", 203]]);
});
