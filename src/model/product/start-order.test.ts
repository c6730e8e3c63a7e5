import { expect, test } from "vitest";
import { startOrder } from "./start-order";

const order = (links: Record<string, string[]>) => startOrder(new Map(Object.entries(links)));

test("components start after those that they use, else by the code units of their keys", () => {
  expect(order({ ":z": [], ":a": [":z"], ":x/b": [], ":x/!c": [], ":x/B": [] })).toEqual([
    ":z",
    ":a",
    ":x/!c",
    ":x/B",
    ":x/b",
  ]);
});

test("components that use each other can't start", () => {
  expect(() => order({ ":a": [":b"], ":b": [":a"] })).toThrow("circle");
});
