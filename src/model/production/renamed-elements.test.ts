import { lookup } from "@model/data";
import { type Document, type HoldsDocument, mainOrder, orderParagraphs } from "@model/document/paragraph";
import { missingTaggingsOps } from "@model/schedule/publishing/missing-taggings";
import { after, taggedScript, testTags } from "@model/schedule/test-schedule";
import { expect, test } from "vitest";
import { taggingsByScene } from "./breakdown";
import { omitScene } from "./numbers";
import { renamedElementsOps } from "./renamed-elements";
import { documentTaggings, taggingTitle } from "./taggings";

const script = taggedScript([
  ["", "OLE", "MARY"],
  ["", "OLE"],
  ["", "OLE", "MARY", "MARY"],
]);

/** "OLE MARY OLE …": the cues, or other paragraphs, in their order; "-" removes one. */
function retyped(document: Document, names: string, kind = ":character"): { readonly document: Document } {
  const cues = document["paragraph-order"].filter((id) => lookup(document.paragraphs, id)?.kind === kind);
  return names.split(kind === ":character" ? " " : "|").reduce(
    (state, name, k) => {
      const paragraph = lookup(state.document.paragraphs, cues[k]!)!;
      return after(
        state,
        name === "-"
          ? [[":remove-paragraphs-after", { paragraphs: [paragraph] }]]
          : [
              [
                ":change-content",
                {
                  "paragraph-id": paragraph.id,
                  change: [
                    { p: 0, i: name },
                    { p: name.length, d: paragraph.content!.t },
                  ],
                },
              ],
            ],
      );
    },
    { document },
  );
}

test.each([
  ["everywhere", "ANDERS MARY ANDERS ANDERS MARY MARY", "Anders Mary"],
  ["while one cue was cut", "ANDERS MARY - ANDERS MARY MARY", "Anders Mary"],
  ["while another one took a cue", "ANDERS MARY MARY ANDERS MARY MARY", "Anders Mary"],
  ["but for one cue", "ANDERS MARY OLE ANDERS MARY MARY", "Anders Mary Ole"],
  ["into somebody who was there already", "MARY MARY MARY MARY MARY MARY", "Mary Ole"],
  ["into two", "ANDERS MARY BO ANDERS MARY MARY", "Anders Bo Mary Ole"],
  ["together with somebody else, into one", "ANDERS ANDERS ANDERS ANDERS ANDERS ANDERS", "Anders Mary Ole"],
  ["and nearly all cues were cut", "ANDERS MARY - - MARY MARY", "Anders Mary Ole"],
])("a character renamed %s", (_, names, cast) => {
  const now = retyped(script, names);
  for (const state of [now, after(now, missingTaggingsOps(taggingsByScene(testTags, now)))]) {
    const renamed = after(state, renamedElementsOps({ document: script }, state, testTags, new Set()));
    const all = after(renamed, missingTaggingsOps(taggingsByScene(testTags, renamed)));
    expect(documentTaggings(all).map(taggingTitle).sort().join(" ")).toBe(cast);
  }
});

test("whoever takes the name of somebody who was cut earlier doesn't become one with them", () => {
  const withoutOle = retyped(script, "- MARY - - MARY MARY");
  const now = retyped(withoutOle.document, "OLE OLE OLE");
  expect(renamedElementsOps(withoutOle, now, testTags, new Set())).toEqual([]);
});

test("a character is renamed in the scenes that are left when others are omitted", () => {
  const now = retyped(script, "ANDERS MARY ANDERS ANDERS MARY MARY");
  const headings = orderParagraphs(now).filter(({ kind }) => kind === ":scene");
  const state = headings
    .slice(1)
    .reduce((held, { id }) => after(held, omitScene(held, id, mainOrder, new Date(0))!.operations), now);
  const renamed = after(state, renamedElementsOps({ document: script }, state, testTags, new Set()));
  expect(documentTaggings(renamed).map(taggingTitle).sort()).toEqual(["Anders", "Mary"]);
});

test("a character who gets the old name back is still the same one", () => {
  const published = (before: Document, names: string) => {
    const now = retyped(before, names);
    const sent = after(now, missingTaggingsOps(taggingsByScene(testTags, now)));
    return {
      sent,
      renamed: (last: HoldsDocument) => after(sent, renamedElementsOps(last, sent, testTags, new Set())),
    };
  };
  const first = published(script, "ANDERS MARY ANDERS ANDERS MARY MARY");
  const second = published(first.renamed({ document: script }).document, "OLE MARY OLE OLE MARY MARY");
  const ids = (state: HoldsDocument) => documentTaggings(state).map(({ id }) => id);
  expect(ids(second.renamed(first.sent))).toEqual(ids({ document: script }));
});

test("a set that all headings call by another name is still the same one", () => {
  const before = taggedScript([["INT. ROOM - DAY"], ["INT. ROOM - NIGHT"], ["EXT. PIER - DAY"]]);
  const now = retyped(before, "INT. WARD SEVEN - DAY|INT. WARD SEVEN - NIGHT|EXT. PIER - DAY", ":scene");
  const renamed = after(now, renamedElementsOps({ document: before }, now, testTags, new Set()));
  const sets = (state: HoldsDocument) => documentTaggings(state).map(({ id }) => id);
  expect(documentTaggings(renamed).map(taggingTitle)).toEqual(["Ward Seven", "Pier"]);
  expect(sets(renamed)).toEqual(sets({ document: before }));
});
