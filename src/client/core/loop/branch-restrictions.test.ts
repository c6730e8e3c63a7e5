import { dict, dictById, getIn } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import type { ExcerptConfig } from "@model/merge/excerpt";
import type { DocumentOperation } from "@model/operations/types";
import { expect, test } from "vitest";
import type { State } from "../state/state";
import { event } from "./events";
import { guardEffects } from "./guards";

const paragraphs: readonly Paragraph[] = [
  { id: "above", kind: ":action" },
  { id: "first", kind: ":scene", "beat-id": "beat" },
  { id: "below", kind: ":action" },
  { id: "beat", kind: ":outline/beat" },
];
const document = {
  paragraphs: dictById(paragraphs),
  "paragraph-order": ["above", "first", "below"],
  outline: { beats: ["beat"] },
};
const focused: ExcerptConfig = { "focus-beat-id": "beat", "focus-paragraph-id": "first" };
const noOutline: ExcerptConfig = { "outline?": false };
const typed = (id: string, isRemote = false): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, change: [{ p: 0, i: "x" }], "remote?": isRemote },
];
const unlinked: DocumentOperation = [
  ":set-fields",
  { "paragraph-id": "first", to: dict([[":beat-id", null]]) },
];
const beatRemoved: DocumentOperation = [
  ":remove-paragraphs-after",
  { path: [":document", ":outline", ":beats"], paragraphs: paragraphs.slice(3) },
];
const returned: DocumentOperation = [
  ":change-content",
  { "paragraph-id": "beat", change: [{ p: 0, i: "x" }], "undo?": true },
];
const forbidden = "Action forbidden in beat-focused branch";

test.each([
  ["typing in the beat", focused, typed("first"), undefined],
  ["typing above the beat", focused, typed("above"), forbidden],
  ["a co-writer's typing above the beat", focused, typed("above", true), undefined],
  ["unlinking the beat", focused, unlinked, forbidden],
  ["typing without the outline", noOutline, typed("above"), undefined],
  ["changing a beat without the outline", noOutline, typed("beat"), "Can't change beats in this branch"],
  [
    "removing a beat",
    noOutline,
    beatRemoved,
    "You can't add, remove, or rearrange beats or acts in this branch.",
  ],
  ["removing a beat in a whole branch", { "outline?": true }, beatRemoved, undefined],
  ["undoing what a heading has changed on its hidden card", noOutline, typed("beat"), undefined, ":undo"],
  ["pasting a heading with its hidden card where it was cut", noOutline, returned, undefined],
])("%s", (_, config, operation, message, cause = ":table-read/stop") => {
  const state = { document, edit: { draft: { info: { "excerpt-config": config } } } } as State;
  const effects = guardEffects(
    {
      state,
      asked: state,
      event: cause === ":undo" ? event(cause) : event(":table-read/stop", {}),
      now: 0,
      newId: () => "",
      text: (_, english) => english,
    },
    { "document-ops": [operation] },
  );
  expect(getIn(effects.dispatch, [0, 1, ":message"])).toBe(message);
  expect(Boolean(effects["document-ops"])).toBe(message === undefined);
});
