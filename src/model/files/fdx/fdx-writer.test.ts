import { dict, setIn } from "@model/data";
import { mainOrder } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { omitScene } from "@model/production/numbers";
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

test("the scene that begins behind the last transition isn't in the file", () => {
  const scene = line(":scene", "INT. HALL");
  const document = documentOf([scene, line(":transition", "FADE OUT."), line(":scene", "")]);
  expect(fdxXml(document, {}).match(/<Paragraph [^>]*Type="Scene Heading"/g)).toHaveLength(1);
});

test("an omitted scene at the end is in the file, also when its heading has lost its word", () => {
  const [scene, action] = [line(":scene", "INT. CELLAR"), line(":action", "The light goes.")];
  const state = { document: documentOf([line(":action", "Rain."), scene, action]) };
  const { operations, placeholder } = omitScene(state, scene.id, mainOrder, new Date())!;
  const { document } = applyDocumentOperations(state, operations);
  const emptied = setIn(document, [":paragraphs", placeholder.id, ":content"], { t: "" });
  expect(fdxXml(emptied, {})).toContain("The light goes.");
});
