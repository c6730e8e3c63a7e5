import { lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { taggingsByScene } from "@model/production/breakdown";
import { renamedElementsOps } from "@model/production/renamed-elements";
import { changeFields } from "@model/production/set-fields";
import {
  addToSceneOps,
  insertAutoTaggingsOps,
  mergeTaggingsOps,
  removeTaggingOps,
  splitTaggingOps,
  tagWordsOps,
} from "@model/production/tagging-ops";
import { documentTaggings, taggingTitle } from "@model/production/taggings";
import { expect, test } from "vitest";
import { latestScriptEntries, scheduleResources } from "../document";
import { type Ops, setFieldsOps } from "../operations/basics";
import { after, type Held, published, sceneParagraphs, taggedScript, testTags } from "../test-schedule";
import { missingTaggingsOps } from "./missing-taggings";
import { emptySchedule } from "./publish";
import { setsOfOtherScripts } from "./resources";

const line = newParagraph(":action", { content: { t: "JON watches from the door." } });
const scenes = [
  [...sceneParagraphs(["INT. KITCHEN", "JON"])],
  [...sceneParagraphs(["INT. KITCHEN - NIGHT", "JON", "ANN"])],
  [...sceneParagraphs(["EXT. PIER", "ANN"]), line],
] as const;

const breakdownOf = (state: Held) => taggingsByScene(testTags, state);
const cast = testTags.find(({ kind }) => kind === ":tag/cast")!.id;
const named = (state: Held, title: string) =>
  documentTaggings(state).findLast((each) => taggingTitle(each) === title)!;

/** Sets and cast were taken from each scene in turn; Jon has another name there, and a description. */
function brokenDown(): Held {
  const paragraphs = scenes.flat();
  let state = after({ document: emptySchedule() }, [[":insert-paragraphs-after", { paragraphs }]]);
  for (const [heading] of scenes)
    state = after(state, insertAutoTaggingsOps(breakdownOf(state), heading!.id));
  state = after(
    state,
    changeFields(named(state, "Jon"), { content: { t: "Jon Berg" }, description: { t: "Tall" } }),
  );
  const door = { "paragraph-id": line.id, field: ":content", offset: 21, length: 4, text: "door" } as const;
  state = after(state, tagWordsOps(state, "door", "tag-Props", door));
  return after(state, addToSceneOps(named(state, "door"), scenes[0]![0]!.id));
}

const jon = { "paragraph-id": line.id, field: ":content", offset: 0, length: 3, text: "JON" } as const;
const tagJon = (state: Held): Ops => tagWordsOps(state, "silent", cast, jon);
const one = (state: Held) => ({ "paragraph-ids": [line.id], breakdown: breakdownOf(state) });
const usual = { Kitchen: "1 2", Pier: "3", "Jon Berg": "1 2", Ann: "2 3", door: "1 3" };

test.each<[string, readonly ((state: Held) => Ops)[], object]>([
  ["leaves all as it is", [], usual],
  [
    "moves a scene to another set and cuts a speaker",
    [
      () => [
        [
          ":change-content",
          {
            "paragraph-id": scenes[1]![0]!.id,
            change: [
              { p: 5, d: "KITCHEN" },
              { p: 5, i: "HALL" },
            ],
          },
        ],
        [":remove-paragraphs-after", { paragraphs: scenes[1]!.slice(1, 3) }],
      ],
    ],
    { ...usual, Kitchen: "1", Hall: "2", "Jon Berg": "1" },
  ],
  ["tags who is silent", [tagJon], { ...usual, "Jon Berg": "1 2 3" }],
  [
    "untags that again",
    [tagJon, (state) => removeTaggingOps(state, named(state, "Jon Berg").id, one(state))],
    usual,
  ],
  [
    "gives those words to another",
    [
      tagJon,
      (state) => mergeTaggingsOps(state, [named(state, "Jon Berg").id], named(state, "Ann").id, one(state)),
    ],
    usual,
  ],
  [
    "makes another one of them",
    [
      tagJon,
      (state) => splitTaggingOps(state, breakdownOf(state), named(state, "Jon Berg").id, [line.id], "other"),
      (state) => changeFields(documentTaggings(state)[0]!, { content: { t: "Jon's double" } }),
    ],
    { ...usual, "Jon's double": "3" },
  ],
])("after the next publishing each element is where the text has it: a writer %s", (_, steps, expected) => {
  let script = brokenDown();
  const first = published({ document: emptySchedule() }, script.document);
  for (const step of [...steps, (now: Held) => missingTaggingsOps(breakdownOf(now))])
    script = after(script, step(script));
  const state = published(first, script.document);
  const entry = lookup(latestScriptEntries(state), "pilot");
  const order = scenes.map(([heading]) => heading!.id);
  const found = scheduleResources(state).flatMap((resource) => {
    const ids = lookup(resource.snapshots, entry!)?.["scene-ids"];
    return ids?.size
      ? [[resource.content?.t, order.flatMap((id, k) => (ids.has(id) ? [k + 1] : [])).join(" ")]]
      : [];
  });
  expect(Object.fromEntries(found)).toEqual(expected);
  expect(named(script, "Jon Berg").description?.t).toBe("Tall");
});

/** By what the schedule calls the elements of an episode. */
function calledIn(state: Held, scriptId: string): string {
  const entry = lookup(latestScriptEntries(state), scriptId)!;
  const resources = scheduleResources(state).filter(({ snapshots }) => lookup(snapshots, entry));
  return resources.map(({ content }) => content?.t).join(" ");
}

test("a scene that leaves a set for another place doesn't rename the set of another episode", () => {
  const script = taggedScript([["INT. BOAT - DAY"]]);
  const first = published(published({ document: emptySchedule() }, script), script, {}, "second");
  const heading = script["paragraph-order"][0]!;
  const change = [
    { p: 5, d: "BOAT" },
    { p: 5, i: "CHAPEL" },
  ];
  let state = after({ document: script }, [[":change-content", { "paragraph-id": heading, change }]]);
  state = after(state, missingTaggingsOps(breakdownOf(state)));
  const shared = setsOfOtherScripts(first, "second");
  state = after(state, renamedElementsOps({ document: script }, state, testTags, shared));
  const both = published(first, state.document, {}, "second");
  expect(["pilot", "second"].map((id) => calledIn(both, id))).toEqual(["Boat", "Chapel"]);
});

test("an element that gets the name of somebody in another episode is that one, and brings its actor", () => {
  const script = { document: taggedScript([["", "JON"]]) };
  let state = published({ document: emptySchedule() }, script.document);
  state = after(state, setFieldsOps(scheduleResources(state)[0], { "contact-id": "agent" }));
  state = published(state, taggedScript([["", "EVE"]]), {}, "second");
  const renamed = after(script, changeFields(named(script, "Jon"), { content: { t: "Eve" } }));
  state = published(state, renamed.document);
  expect(["pilot", "second"].map((id) => calledIn(state, id))).toEqual(["Eve", "Eve"]);
  expect(scheduleResources(state)).toMatchObject([{ "contact-id": "agent" }]);
});
