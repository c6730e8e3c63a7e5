import { dict, dictById } from "@model/data";
import { expect, test } from "vitest";
import { containerKind, containerLabel, descendantParagraphIds } from "./containers";
import { newParagraph } from "./new-paragraph";
import { childOrder, mainOrder, paragraphById } from "./paragraph";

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
  const context = {
    text: (_: string, english: string) => english,
    lookUp: (id: string) => paragraphById(state, id),
  };
  const label = (id: string, rest = {}) =>
    containerLabel(context, { paragraph: paragraphById(state, id), ...rest });
  expect(label("note")).toBe("The flood");
  expect(label("stash", { kind: ":document-section" })).toBe("Cut - script section");
  expect(label("a", { "order-path": mainOrder })).toBe("Script");
});
