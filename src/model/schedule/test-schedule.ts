// Schedules for tests, simulations and benchmarks, made the way the product makes them.
import { dictById, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document, Paragraph } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { taggingsByScene } from "@model/production/breakdown";
import { defaultTags } from "@model/production/tags";
import type { ProductionTag } from "@model/production/types";
import type { Ops } from "./operations/basics";
import { appendBoardOps } from "./operations/versions";
import { missingTaggingsOps } from "./publishing/missing-taggings";
import { emptySchedule, type Publication, publishOps } from "./publishing/publish";
import type { ScheduleSettings } from "./types";

export type Held = { readonly document: Document };

/**
 * Ids made from the label can be predicted. Tagging a script and publishing it both use these
 * tags, so the ids match.
 */
export const testTags: readonly ProductionTag[] = defaultTags.map((tag) => ({
  ...tag,
  id: `tag-${tag.label}`,
}));

/**
 * Undefined counts as no operations, so a caller can pass on the result of a step that had nothing
 * to do.
 */
export const after = (state: Held, ops: Ops | undefined): Held =>
  applyDocumentOperations(state, exactOperations(state, ops ?? []));

/** A heading, then the names of those who speak. */
export type SceneSketch = readonly [heading: string, ...cast: string[]];

/**
 * A heading with two names makes five paragraphs: the heading, then a name and a line of dialogue
 * for each speaker.
 */
export const sceneParagraphs = ([heading, ...cast]: SceneSketch): readonly Paragraph[] => [
  newParagraph(":scene", { content: { t: heading } }),
  ...cast.flatMap((t) => [
    newParagraph(":character", { content: { t } }),
    newParagraph(":dialogue", { content: { t: "Yes." } }),
  ]),
];

/** A script whose sets and speakers are tagged. */
export function taggedScript(scenes: readonly SceneSketch[]): Document {
  const paragraphs = scenes.flatMap(sceneParagraphs);
  // The order is read from the same paragraphs as the dict, so both hold the same ids.
  const state = {
    document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
  };
  // Tagging is a second step, since the taggings are worked out from a state that already has its
  // paragraphs.
  return after(state, missingTaggingsOps(taggingsByScene(testTags, state))).document;
}

/**
 * Shared by all schedules made in one process and never reset, so the numbers depend on what was
 * published before.
 */
let changes = 0;

/**
 * Publishing again under the same script id gives new snapshot and change ids but keeps the draft
 * id. Another script id makes a second script.
 */
export function published(
  state: Held,
  script: Document,
  more: Partial<Publication> = {},
  scriptId = "pilot",
): Held {
  // The counter rises in "snapshot-id", before the two later fields read it: the first call gives
  // "snapshot-1", change 1 and a time of one millisecond, and each later call a later time.
  const version = {
    "script-id": scriptId,
    "draft-id": `${scriptId}-draft`,
    "snapshot-id": `snapshot-${++changes}`,
    "change-id": changes,
    description: "Production draft",
    "pushed-at": new Date(changes),
  };
  // `more` comes last, so a test can replace any of these, even the whole version.
  const publication = { script, tags: testTags, version, episode: undefined, today: "2027-01-05", ...more };
  return after(state, publishOps(state.document, publication));
}

/** From Saturday 13 March 2027, Monday to Friday, ten hours a day. */
export const testSettings: ScheduleSettings = {
  "shooting-date": "2027-03-13",
  "working-days": setOf([1, 2, 3, 4, 5]),
  "day-length": 600,
};

/** The script published, and a main board with one day and all strips in its inbox. */
export function scheduleOf(script: Document, settings = testSettings) {
  // The board's operations are worked out from the published state and applied to that same state,
  // so publishing has to come first. The fixed date keeps the clock out of it.
  const first = published({ document: emptySchedule() }, script);
  const { ops, "board-id": boardId } = appendBoardOps(first, { settings }, new Date(0));
  return { state: after(first, ops), boardId };
}
