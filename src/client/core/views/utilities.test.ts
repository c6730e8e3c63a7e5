import { setOf } from "@model/data";
import { inFlavourTerms } from "@model/product/flavour-terms";
import { expect, test } from "vitest";
import { entityKind, hasTopicTarget, tagPathPrefixes, topicProjectId } from "../records/desk-records";
import { continueAt, urlWithQuery } from "../routes/addresses";
import { receivedTopic } from "../routes/topics";
import { itemAfter, itemBefore, orderRange, placeByPosition } from "../state/lists";
import type { State } from "../state/state";
import { clampOrNil, maxOfPresent, parseNumber, safeRound, zeroPad } from "./numbers";
import {
  ampersandItems,
  capitalizeWords,
  cleanText,
  isVersionOlder,
  needsCleaning,
  splitAtPeriods,
} from "./texts";

const order = ["a", "b", "c", "d"];

test("neighbours and ranges in an order", () => {
  expect([itemBefore("a", order), itemBefore("c", order), itemBefore("x", order)]).toEqual([
    undefined,
    "b",
    "d",
  ]);
  expect([itemAfter("d", order), itemAfter("b", order), itemAfter("x", order)]).toEqual([
    undefined,
    "c",
    undefined,
  ]);
  expect(orderRange(order, "d", "b")).toEqual(setOf(["b", "c", "d"]));
  expect(orderRange(order, "b", "b")).toEqual(setOf(["b"]));
});

test.each([
  ["fills the places between", [3, 1], ["x", "y"], [1, "x", 3, "y"]],
  ["closes gaps that nothing fills", [5, 3], [], [3, 5]],
  ["keeps double numbers", [1, 1], ["x"], [1, "x", 1]],
  ["leaves out the number 0", [0, 1], [], [1]],
])("placing episodes %s", (_, placed, others, expected) => {
  const positionOf = (item: number | string) => Number(item);
  expect(placeByPosition<number | string>(positionOf, placed, others)).toEqual(expected);
});

test("numbers", () => {
  expect([2.5, -2.5, Number.NaN, Number.POSITIVE_INFINITY].map(safeRound)).toEqual([
    3,
    -2,
    0,
    Number.MAX_SAFE_INTEGER,
  ]);
  expect([zeroPad(12345, 4), zeroPad(7, 2), zeroPad(null, 2)]).toEqual(["12345", "07", "00"]);
  expect([maxOfPresent(null, undefined), maxOfPresent(null, -1)]).toEqual([undefined, 0]);
  expect([clampOrNil(0, null, 5), clampOrNil(0, 9, 5)]).toEqual([undefined, 5]);
  expect(["2.5 cm", "cm", null].map(parseNumber)).toEqual([2.5, undefined, undefined]);
});

test("texts", () => {
  expect(capitalizeWords("ANNA von berg")).toBe("Anna Von Berg");
  expect(cleanText("a\0\u2028\u00a0e\u0301")).toBe("a \u00e9");
  expect([needsCleaning("\u00a0"), needsCleaning(" ")]).toEqual([true, false]);
  expect(ampersandItems("&&one&& &&two")).toEqual(["one", "two"]);
  expect(inFlavourTerms("Kestrane: 2 scripts, Scriptwriting", "plumetta")).toBe(
    "Plumetta: 2 documents, Scriptwriting",
  );
  expect(inFlavourTerms("2 scripts", "kestranepro")).toBe("2 scripts");
});

test("cutting at periods keeps the marks", () => {
  const marks = { b: true } as const;
  expect(splitAtPeriods({ t: "One. Two.Three", ms: [{ start: 5, end: 9, marks }] })).toEqual([
    { t: "One." },
    { t: "Two.", ms: [{ start: 0, end: 4, marks }] },
    { t: "Three" },
  ]);
  expect(splitAtPeriods({ t: "One." })).toEqual([{ t: "One." }]);
});

test.each([
  ["0.224.3", "0.225.0", true],
  ["1.10.0", "1.9.0", false],
  ["v1.2", "1.2.0", false],
  ["none", "1", undefined],
])("version %s is older than %s: %s", (a, b, expected) => expect(isVersionOlder(a, b)).toBe(expected));

test("parameters join those that an address has", () => {
  expect(urlWithQuery("/a?b=1#c", [["d", "e f"]])).toBe("/a?b=1&d=e+f#c");
  expect(urlWithQuery("/a", [])).toBe("/a");
});

test.each([
  ["https://write.example/drafts/d1", "https://write.example/drafts/d1"],
  ["/drafts/d1", "https://write.example/drafts/d1"],
  ["https://evil.example/", undefined],
  ["//evil.example/", undefined],
  ["javascript:alert(1)//write.example", undefined],
])("after a login %s leads to %s", (wanted, expected) => {
  const href = `https://write.example/login?continue_at=${encodeURIComponent(wanted)}`;
  expect(continueAt({ href }, "write.example")).toBe(expected);
});

test("what a desk topic names", () => {
  const state = { projects: { p: { id: "p1" } } } as unknown as State;
  expect(topicProjectId(receivedTopic(":desk", "projects", "p1"))).toBe("p1");
  expect(topicProjectId(receivedTopic(":desk", ":scripts", "p1"))).toBeUndefined();
  expect(hasTopicTarget(state, receivedTopic(":desk", ":projects", "p1"))).toBe(false);
  expect(tagPathPrefixes("a/b/c")).toEqual(["a", "a/b", "a/b/c"]);
  expect(entityKind({ "draft-id": "d", "project-id": "p" })).toBe(":drafts");
});
