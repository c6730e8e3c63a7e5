import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { travellingBeats } from "./travelling-beats";

test("a scene leaves what production has noted on it behind, as it does its tags", () => {
  const beat = newParagraph(":outline/beat", { title: { t: "Storm" } });
  const heading = newParagraph(":scene", { content: { t: "EXT. SEA" }, "beat-id": beat.id });
  const noted = { "scene-number": { base: 4 }, "breakdown-status": ":tagged" } as const;
  const document = {
    paragraphs: dictById([beat, { ...heading, ...noted }]),
    "paragraph-order": [heading.id],
    outline: { beats: [beat.id] },
  } as unknown as Document; // only what an outline needs
  expect(travellingBeats({ document }, [beat.id]).text).toEqual([heading]);
});
