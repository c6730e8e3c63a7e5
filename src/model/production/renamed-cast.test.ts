import { lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { missingTaggingsOps } from "@model/schedule/publishing/missing-taggings";
import { after, taggedScript, testTags } from "@model/schedule/test-schedule";
import { expect, test } from "vitest";
import { taggingsByScene } from "./breakdown";
import { renamedCastOps } from "./renamed-cast";
import { documentTaggings, taggingTitle } from "./taggings";

const script = taggedScript([
  ["", "OLE", "MARY"],
  ["", "OLE"],
  ["", "OLE", "MARY", "MARY"],
]);

/** "OLE MARY OLE …": the cues in their order; "-" removes one. */
function retyped(document: Document, names: string): { readonly document: Document } {
  const cues = document["paragraph-order"].filter(
    (id) => lookup(document.paragraphs, id)?.kind === ":character",
  );
  return names.split(" ").reduce(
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
  ["but for one cue", "ANDERS MARY OLE ANDERS MARY MARY", "Anders Mary Ole"],
  ["into somebody who was there already", "MARY MARY MARY MARY MARY MARY", "Mary Ole"],
  ["into two", "ANDERS MARY BO ANDERS MARY MARY", "Anders Bo Mary Ole"],
  ["together with somebody else, into one", "ANDERS ANDERS ANDERS ANDERS ANDERS ANDERS", "Anders Mary Ole"],
  ["and nearly all cues were cut", "ANDERS MARY - - MARY MARY", "Anders Mary Ole"],
])("a character renamed %s", (_, names, cast) => {
  const now = retyped(script, names);
  for (const state of [now, after(now, missingTaggingsOps(taggingsByScene(testTags, now)))]) {
    const renamed = after(state, renamedCastOps({ document: script }, state, testTags));
    const all = after(renamed, missingTaggingsOps(taggingsByScene(testTags, renamed)));
    expect(documentTaggings(all).map(taggingTitle).sort().join(" ")).toBe(cast);
  }
});
