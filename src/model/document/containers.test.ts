import { dict, dictById } from "@model/data";
import { expect, test } from "vitest";
import { containerKind, descendantParagraphIds } from "./containers";
import { newParagraph } from "./new-paragraph";
import { childOrder, mainOrder, paragraphById } from "./paragraph";
import { itemDisplayText } from "./paragraph-text";

const paragraphs = [
  newParagraph(":document/note", { "force-id": "note", "paragraph-order": ["a", "b"], "card-id": "card" }),
  newParagraph(":general", { "force-id": "a", "paragraph-order": ["c", "a"] }),
  newParagraph(":general", { "force-id": "b" }),
  newParagraph(":general", { "force-id": "c" }),
  newParagraph(":stash-item", { "force-id": "stash", title: { t: "Cut" } }),
  newParagraph(":document/note", { "force-id": "page", "note-type": ":source-content" }),
  newParagraph(":outline/beat", { "force-id": "card", title: { t: "The flood" } }),
];
const state = {
  document: { paragraphs: dictById(paragraphs), "paragraph-order": ["a"] },
  "doc-infos": dict([]) as never,
};

test.each([
  [childOrder("page"), ":source-content"],
  [childOrder("note"), ":note"],
  [childOrder("stash"), ":stash"],
  [[":document", ":stash"], ":stash"],
  [[":document", ":notes"], ":note"],
  [[":document", ":outline", ":beats"], ":board-beats"],
  [[":comments", "1"], ":comment"],
  [mainOrder, ":document"],
])("%j lies in %s", (path, kind) => {
  expect(containerKind(state, path)).toBe(kind);
});

test("what a note holds, at any depth and in a circle", () => {
  expect([...descendantParagraphIds(state, "note")].sort()).toEqual(["a", "b", "c"]);
});

test("a note is called after its card", () => {
  const nameOf = (id: string) => itemDisplayText((other) => paragraphById(state, other), id);
  expect(["note", "stash", "page"].map(nameOf)).toEqual(["The flood", "Cut", "Untitled"]);
});
