import { awardSkill } from "@features/help/tours/earned-by-events";
import { dict, dictById, type Path, setOf } from "@model/data";
import { LONGEST_TEXT } from "@model/document/paragraph-text";
import type { DocumentOperation } from "@model/operations/types";
import "@features/merge/flow/allowed-edits";
import "@features/modes/translation/allowed-edits";
import "@features/table-read/stop-on-edit";
import { expect, test } from "vitest";
import type { Effects } from "./effects";
import { event, type HandlerContext } from "./events";
import { guardEffects } from "./guards";

const paragraph = { id: "p1", kind: ":action", content: { t: "ab" } } as const;
const document = { paragraphs: dictById([paragraph]), "paragraph-order": ["p1"] };
const typing = (more = {}): DocumentOperation => [
  ":change-content",
  { "paragraph-id": "p1", change: [{ p: 2, i: "c" }], ...more },
];
const added: DocumentOperation = [
  ":insert-paragraphs-after",
  { paragraphs: [{ ...paragraph, id: "p2" }], "after-paragraph-id": "p1" },
];

const text = (_: string, english: string) => english;
const guarded = (state: object, effects: Effects, handled = event(":no-op")): Effects =>
  guardEffects({ state: { document, ...state }, event: handled, text } as unknown as HandlerContext, effects);

const playing = { edit: { "table-read": { "play-status": ":playing" } } };
const merging = { topic: [":merge", "d1"], "env-info": { channel: { "connected?": true } } };

test.each([
  ["the writer's edit stops a table read", playing, typing(), [[":table-read/stop", { "soft?": true }]], 1],
  ["a co-writer's edit doesn't", playing, typing({ "remote?": true }), undefined, 1],
  ["texts change in the merge view", merging, typing(), undefined, 1],
  [
    "a text that the service would leave out isn't inserted",
    {},
    typing({ change: [{ p: 2, i: "c".repeat(LONGEST_TEXT) }] }),
    [[":notifications/show", { message: expect.stringContaining("too long") }]],
    undefined,
  ],
  ["their order doesn't", merging, added, [[":notifications/show", { kind: ":error" }]], undefined],
])("%s", (_, state, operation, dispatch, passed) => {
  const effects = guarded(state, { "document-ops": [operation] });
  expect({ dispatch: effects.dispatch }).toMatchObject({ dispatch });
  expect(effects["document-ops"]?.length).toBe(passed);
});

test.each([
  ["author", ":scripts/update", true],
  ["comment", ":scripts/update", false],
  [null, ":scripts/update", false],
  [undefined, ":scripts/update", true],
  ["author", ":scripts/archive", true],
  ["comment", ":scripts/archive", false],
  ["author", ":scripts/move-to-project", false],
] as const)("with the role %s in a script, %s is sent: %s", (role, id, isSent) => {
  const request = { action: [id, { "script-id": "s" }], queue: [":scripts", "s"] };
  const effects = { mutate: [request], "apply-ops": [{ p: [":scripts", "s", ":title"], set: "New" }] };
  const after = guarded({ scripts: dict([["s", { role }]]) }, effects as unknown as Effects);
  const told = [":mutate/error", { action: request.action, reply: { status: 422 } }];
  expect(after).toMatchObject(isSent ? effects : { dispatch: [told] });
  expect(Boolean(after["apply-ops"])).toBe(isSent);
});

test("a paragraph that is added in translation mode has its translation", () => {
  const edit = { "translation-mode": { "open?": true, "translation-id": ":fr" } };
  expect(guarded({ edit }, { "document-ops": [added] })["document-ops"]).toMatchObject([
    [added[0], { paragraphs: [{ translations: { fr: { t: "" } } }] }],
  ]);
});

test("an event without effects still ends a tour's step and earns the skills that are new", () => {
  const handled = event(":catch-up/dismiss");
  awardSkill(":catch-up/dismiss", ":old");
  awardSkill(":catch-up/dismiss", ":new");
  const state = {
    ui: { skills: { current: { step: { event: handled } } } },
    "current-account": { settings: { skills: { acquired: setOf([":old"]) } } },
  };
  expect(guarded(state, {}, handled).dispatch).toEqual([
    [":skills/next-step", { event: handled }],
    [":skills/acquire", { "skill-id": ":new" }],
  ]);
});

test.each<[Path[], number]>([
  [[[":document", ":format", ":page"], [":document"]], 1],
  [[[":document", ":paragraphs", "p1"]], 0],
])("changes of %j run a watcher of the format %i times", (paths, times) => {
  const watchers = dict([[[":document", ":format"], setOf([event(":no-op")])]]);
  const effects = guarded(
    { "env-info": { "path-watchers": watchers } },
    { "apply-ops": paths.map((p) => ({ p, set: null })) },
  );
  expect(effects["dispatch-after"] ?? []).toHaveLength(times);
});
