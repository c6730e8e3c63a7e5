import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { travellingBeats } from "./travelling-beats";

test("a scene leaves what production has noted on it behind, as it does its tags", () => {
  const beat = newParagraph(":outline/beat", { title: { t: "Storm" } });
  const heading = newParagraph(":scene", { content: { t: "EXT. SEA" }, "beat-id": beat.id });
  const dual = newParagraph(":dual", { content: { t: "A knife." }, "right-content": { t: "A gun." } });
  const tagged = { t: "A gun.", ms: [{ start: 2, end: 5, marks: { "production-tagging": "gun" } }] };
  const noted = { "scene-number": { base: 4 }, "breakdown-status": ":tagged" } as const;
  const document = {
    paragraphs: dictById([beat, { ...heading, ...noted }, { ...dual, "right-content": tagged }]),
    "paragraph-order": [heading.id, dual.id],
    outline: { beats: [beat.id] },
  } as unknown as Document; // only what an outline needs
  expect(travellingBeats({ document }, [beat.id]).text).toEqual([heading, dual]);
});
