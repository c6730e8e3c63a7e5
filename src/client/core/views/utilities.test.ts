/*
 * Checks small helpers from several modules: padded numbers, cleaned texts, addresses, markup and
 * lookups in desk records. Each test builds its own input and compares the result, so none relies
 * on another. The desk tests cast partial objects to State, which works while the functions read
 * only the fields given.
 */
import { dict, dictById } from "@model/data";
import { inFlavourTerms } from "@model/product/flavour-terms";
import { expect, test } from "vitest";
import { hasSubFolders, tagPathPrefixes, topicProjectId, topicTargetExists } from "../records/desk-records";
import { continueAt, urlWithQuery } from "../routes/addresses";
import { receivedTopic } from "../routes/topics";
import type { State } from "../state/state";
import { zeroPad } from "./numbers";
import { ampersandItems, capitalizeWords, cleanText } from "./texts";
import { collapseMarkup } from "./view-utilities";

test("numbers", () => {
  // The width is a minimum: a longer number keeps all its digits, and null counts as zero.
  expect([zeroPad(12345, 4), zeroPad(7, 2), zeroPad(null, 2)]).toEqual(["12345", "07", "00"]);
});

test("texts", () => {
  expect(capitalizeWords("ANNA von berg")).toBe("Anna Von Berg");
  // Once the leading signs are gone, the split gives "one", a lone space and "two"; the blank
  // piece is dropped.
  expect(ampersandItems("&&one&& &&two")).toEqual(["one", "two"]);
  // NUL and the line separator vanish, the no-break space becomes a plain one, and e with its
  // combining accent becomes a single character.
  expect(cleanText("a\0\u2028\u00a0e\u0301")).toBe("a \u00e9");
  expect(inFlavourTerms("Kestrane: 2 scripts, Scriptwriting", "plumetta")).toBe(
    "Plumetta: 2 documents, Scriptwriting",
  );
  expect(inFlavourTerms("2 scripts", "kestranepro")).toBe("2 scripts");
});

test("parameters join those that an address has", () => {
  // New parameters go before the fragment, and a space is written as a plus.
  expect(urlWithQuery("/a?b=1#c", [["d", "e f"]])).toBe("/a?b=1&d=e+f#c");
  expect(urlWithQuery("/a", [])).toBe("/a");
});

// A bare path is completed with the host. Another host, also when written after two slashes, or a
// different scheme that merely contains the host's name gives undefined.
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

test("texts with markup join what stands side by side", () => {
  expect(collapseMarkup([":span", "a", "b"])).toBe("ab");
  expect(collapseMarkup([":p", "a", [":b", "c", 1], "d"])).toEqual([":p", "a", [":b", "c1"], "d"]);
  // Text from a nested span stays a piece of its own here, while the number above joins its
  // neighbour as text.
  expect(collapseMarkup([":p", "a", [":span", "b"], "c"])).toEqual([":p", "a", "b", "c"]);
});

test("what a desk topic names", () => {
  const state = { projects: { p: { id: "p1" } } } as unknown as State;
  expect(topicProjectId(receivedTopic(":desk", "projects", "p1"))).toBe("p1");
  expect(topicProjectId(receivedTopic(":desk", ":scripts", "p1"))).toBeUndefined();
  // The project is filed under "p", so its id "p1" finds no target.
  expect(topicTargetExists(state, receivedTopic(":desk", ":projects", "p1"))).toBe(false);
  expect(tagPathPrefixes("a/b/c")).toEqual(["a", "a/b", "a/b/c"]);
});

test("folders at a project's root and in a folder", () => {
  const folders = dictById([
    { id: "a", "parent-id": null },
    { id: "b", "parent-id": "a" },
  ]);
  const projects = dict([
    ["p", { "folder-ids": ["a", "b"] }],
    ["empty", {}],
  ] as const);
  const state = { projects, folders } as unknown as State;
  // Null stands for the root, where "a" lies; "a" holds "b", and "b" holds nothing.
  expect([null, "a", "b"].map((id) => hasSubFolders(state, "p", id))).toEqual([true, true, false]);
  expect(hasSubFolders(state, "empty", null)).toBe(false);
});
