import type { State } from "@client/core/state/state";
import { setOf } from "@model/data";
import { autocompleteCompletionRest } from "@model/document/keys/autocompleter";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import { completionOps } from "./autocompleter";

test.each([
  ["mar", "A"],
  ["ALİ", " İSMET"],
  ["GRO", "ßMUTTER"],
])("a name that begins with %j goes on with %j", (typed, rest) => {
  const names = ["MARA", "ALİ İSMET", "Großmutter"].map((name) => name.toLowerCase());
  // Safe: completions read no more of the state.
  const state = { edit: { analysis: { parts: { "character/name": setOf(names) } } } } as State;
  const [list] = completionOps(state, newParagraph(":character", { content: { t: typed } }), typed);
  expect(autocompleteCompletionRest(list && "set" in list ? (list.set as object) : null)).toBe(rest);
});
