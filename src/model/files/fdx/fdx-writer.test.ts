import { dict } from "@model/data";
import { expect, test } from "vitest";
import { documentOf, line } from "../test-script";
import { fdxXml } from "./fdx-writer";

test("a name says that its character speaks on, as on the page, and only once", () => {
  const speech = (cue: string) => [line(":character", cue), line(":dialogue", "Well.")];
  const paragraphs = [
    line(":scene", "INT. HALL"),
    ...speech("ANN"),
    line(":action", "She waits."),
    ...speech("ANN"),
    line(":action", "She waits."),
    ...speech("ANN (CONT'D)"),
  ];
  const cuesOf = (marksContinued: boolean) => {
    const elements = dict([[":character", { "auto-contd?": marksContinued }] as const]);
    const text = fdxXml(documentOf(paragraphs, { format: { elements } }), {});
    return Array.from(text.matchAll(/>\s*(ANN[^<]*)<\/Text>/g), ([, cue]) => cue);
  };
  expect(cuesOf(true)).toEqual(["ANN", "ANN (CONT'D)", "ANN (CONT'D)"]);
  expect(cuesOf(false)).toEqual(["ANN", "ANN", "ANN (CONT'D)"]);
});
