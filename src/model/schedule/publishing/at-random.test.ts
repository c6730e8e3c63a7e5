import { mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type Random, randomOf } from "@model/operations/random";
import { scenesOf, taggingsByScene } from "@model/production/breakdown";
import { renamedElementsOps } from "@model/production/renamed-elements";
import { expect, test } from "vitest";
import { scheduleAnalysis } from "../derivation/derive";
import { derivedOf } from "../derivation/result";
import { boardStrips, itemsOf, mainBoard, plainLabel, resourceById, sheetById } from "../document";
import { editField } from "../operations/fields";
import {
  after,
  type Held,
  published,
  type SceneSketch,
  sceneParagraphs,
  scheduleOf,
  taggedScript,
  testTags,
} from "../test-schedule";
import { missingTaggingsOps } from "./missing-taggings";

const roles = ["MARA", "JON", "EVE"];
const headings = ["INT. PIER - DAY", "INT. BOAT - DAY", "INT. CHAPEL - DAY"];

const textOf = ({ content }: Paragraph) => content!.t;
const cuesIn = (paragraphs: readonly Paragraph[]) => paragraphs.filter(({ kind }) => kind === ":character");
const sketch = (random: Random): SceneSketch => [
  random.pick(headings),
  ...roles.filter(() => random.once(2)),
];

function retyped(state: Held, paragraphs: readonly Paragraph[], text: string): Held {
  const change = (old: string) => [
    { p: 0, i: text },
    { p: text.length, d: old },
  ];
  return after(
    state,
    paragraphs.map((each) => [":change-content", { "paragraph-id": each.id, change: change(textOf(each)) }]),
  );
}

function rewritten(random: Random, state: Held, newName: string): Held {
  const order = orderParagraphs(state);
  const [scenes, cues] = [scenesOf(order), cuesIn(order)];
  const [scene, other, cue, line] = [
    random.pick(scenes),
    random.pick(scenes),
    random.pick(cues),
    random.pick(order),
  ];
  const edits: readonly (() => Held)[] = [
    () => retyped(state, [scene.heading], random.pick(headings)),
    () => retyped(state, [cue], random.pick(roles)),
    () =>
      retyped(
        state,
        cues.filter((each) => textOf(each) === textOf(cue)),
        newName,
      ),
    () => after(state, [[":remove-paragraphs-after", { path: mainOrder, paragraphs: [cue] }]]),
    () => {
      const paragraphs = sceneParagraphs(sketch(random));
      return after(state, [[":insert-paragraphs-after", { "after-paragraph-id": line.id, paragraphs }]]);
    },
    () => {
      const ids = scene.paragraphs.map(({ id }) => id);
      const to = other.paragraphs.at(-1)!.id;
      return after(
        state,
        scene === other ? [] : [[":paragraphs/move", { "paragraph-ids": ids, "to-id": to }]],
      );
    },
  ];
  return cues.length > 1 ? random.pick(edits)() : state;
}

/** What the board says of a scene. */
function toldOf(state: Held, sceneId: ParagraphId) {
  const [strip, ...more] = boardStrips(state, mainBoard(state)!.id).filter(
    (each) => sheetById(state, each["sheet-id"])?.["scene-id"] === sceneId,
  );
  expect(more).toEqual([]);
  const derived = derivedOf(scheduleAnalysis(state), strip!.id);
  const resources = itemsOf(state, derived["resource-ids"], resourceById);
  const cast = resources.filter((each) => each["tag-kind"] === ":tag/cast");
  return {
    set: derived["set-name"]?.toUpperCase(),
    cast: cast.map((each) => plainLabel(each)!.toUpperCase()).sort(),
    minutes: strip!["shoot-duration"],
  };
}

test.each([1, 2])(
  "at random a scene has its set, its cast and the time that was typed for it (%i)",
  (run) => {
    for (let seed = run * 1000; seed < run * 1000 + 30; seed++) {
      const random = randomOf(seed);
      const typed = new Map<ParagraphId, number>();
      let script: Held = { document: taggedScript(Array.from({ length: 5 }, () => sketch(random))) };
      let [last, { state }] = [script, scheduleOf(script.document)];
      for (let version = 0; version < 4; version++) {
        const strip = random.pick(boardStrips(state, mainBoard(state)!.id));
        const minutes = 100 + random.below(300);
        const edit = editField(state, strip.id, ":shoot-duration", minutes);
        state = after(state, "ops" in edit ? edit.ops : []);
        typed.set(sheetById(state, strip["sheet-id"])!["scene-id"]!, minutes);

        for (let left = 1 + random.below(3); left > 0; left--)
          script = rewritten(random, script, `ROLE ${version}${left}`);
        script = after(script, missingTaggingsOps(taggingsByScene(testTags, script)));
        const sent = script;
        script = after(script, renamedElementsOps(last, script, testTags, new Set()));
        last = sent;
        // Publishing leaves the board alone unless somebody wants it updated.
        const isWaiting = version < 3 && random.once(2);
        const board = isWaiting
          ? ({ target: { kind: ":none" } } as const)
          : { "update-board-id": mainBoard(state)!.id };
        state = published(state, script.document, board);
        if (isWaiting) continue;
        for (const { heading, paragraphs } of scenesOf(orderParagraphs(script)))
          expect(toldOf(state, heading.id), `seed ${seed}, version ${version}`).toEqual({
            set: textOf(heading).split(/\. | - /)[1],
            cast: [...new Set(cuesIn(paragraphs).map(textOf))].sort(),
            minutes: typed.get(heading.id),
          });
      }
    }
  },
);
