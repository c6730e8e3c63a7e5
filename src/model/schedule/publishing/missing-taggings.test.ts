import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { taggingsByScene } from "@model/production/breakdown";
import { removeTaggingOps } from "@model/production/tagging-ops";
import { documentTaggings, taggingTitle } from "@model/production/taggings";
import { after, type Held, testTags } from "@model/schedule/test-schedule";
import { expect, test } from "vitest";
import { missingTaggings } from "./missing-taggings";

test("who is only named in the action comes along, and stays out of a scene once they are taken out", () => {
  const script = (
    [
      [":scene", "INT. KITCHEN - DAY"],
      [":character", "MARA"],
      [":dialogue", "I didn't do it."],
      [":scene", "INT. BATHROOM - NIGHT"],
      [":action", "Mara washes the blood off her coat."],
      [":scene", "INT. BAR - NIGHT"],
      [":action", "A photo of Mara hangs there."],
    ] as const
  ).map(([kind, t]) => newParagraph(kind, { content: { t } }));
  let state: Held = {
    document: { paragraphs: dictById(script), "paragraph-order": script.map(({ id }) => id) },
  };
  const scenesOf = () => {
    const { taggings } = taggingsByScene(testTags, state);
    return documentTaggings(state)
      .filter((each) => each["tag-id"] !== testTags.find(({ kind }) => kind === ":tag/set")!.id)
      .map((each) => [
        taggingTitle(each),
        [...taggings.get(each.id)!["scene-ids"]].map((id) => script.findIndex((line) => line.id === id)),
      ]);
  };
  const publish = () => {
    const { count, operations } = missingTaggings(state, testTags);
    state = after(state, operations);
    return count;
  };
  expect([publish(), scenesOf()]).toEqual([6, [["Mara", [0, 3, 5]]]]);
  const mara = documentTaggings(state).find((each) => taggingTitle(each) === "Mara")!;
  const reach = { "paragraph-ids": [script[6]!.id], "scene-id": script[5]!.id };
  state = after(
    state,
    removeTaggingOps(state, mara.id, { ...reach, breakdown: taggingsByScene(testTags, state) }),
  );
  expect([publish(), scenesOf()]).toEqual([0, [["Mara", [0, 3]]]]);
});
