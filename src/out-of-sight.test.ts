// An action changes what it shows. Each row names all that changes in a project where other work hangs on the same words.
import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById, equal, keys, lookup, setOf, values } from "@model/data";
import { type NewFields, newParagraphOfKind } from "@model/document/new-paragraph";
import type { Document, Paragraph } from "@model/document/paragraph";
import { layMarks, type ParagraphId } from "@model/document/rich-text";
import { expect, test } from "vitest";
import "./features";
import "./late";

const id = (name: string) => name as ParagraphId;

/** A paragraph whose id tells what it is. */
const made = (name: string, kind: Paragraph["kind"], fields: NewFields = {}): Paragraph => ({
  ...newParagraphOfKind(kind, fields),
  id: id(name),
});

const highlighted = layMarks({ t: "One. Two. Three." }, [0, 3], { highlight: "red" });

const project: readonly Paragraph[] = [
  made("scene", ":scene", { content: { t: "INT. HALL - DAY" }, "beat-id": id("card") }),
  made("card", ":outline/beat", { title: { t: "Calm" } }),
  made("parked card", ":outline/beat", { title: { t: "Storm" } }),
  made("parked scene", ":scene", { content: { t: "EXT. SEA - NIGHT" }, "beat-id": id("parked card") }),
  made("stashed", ":stash-item", {
    "beat-ids": setOf([id("parked card")]),
    "paragraph-order": [id("parked scene")],
  }),
  made("note", ":document/note", {
    "note-type": ":source",
    "paragraph-order": [id("quotation"), id("thought"), id("last line")],
  }),
  made("quotation", ":citation", {
    "prompt-key": ":highlights",
    "source-content-id": id("source"),
    "source-paragraph-ids": [id("page")],
    "paragraph-order": [id("quoted")],
  }),
  made("quoted", ":general", { content: { t: "One." } }),
  made("thought", ":general", { content: { t: "Why one?" } }),
  made("last line", ":general", { content: { t: "" } }),
  made("source", ":document/note", {
    "note-type": ":source-content",
    "source-id": id("note"),
    "paragraph-order": [id("page")],
  }),
  made("page", ":general", { content: layMarks(highlighted, [10, 15], { highlight: "red" }) }),
];

const document: Document = {
  paragraphs: dictById(project),
  "paragraph-order": [id("scene")],
  stash: [id("stashed")],
  notes: [id("note"), id("source")],
  outline: { beats: [id("card"), id("parked card")] },
};

/** "name: field" for what is different, "+ kind" for what is new and "- name" for what has gone. */
function changes(before: Document, after: Document): readonly string[] {
  const changed = Array.from(values(after.paragraphs)).flatMap((paragraph) => {
    const old = lookup(before.paragraphs, paragraph.id);
    if (!old) return [`+ ${paragraph.kind}`];
    const fields = new Set([...Object.keys(old), ...Object.keys(paragraph)]) as Set<keyof Paragraph>;
    return [...fields]
      .filter((field) => !equal(old[field] ?? null, paragraph[field] ?? null))
      .map((field) => `${paragraph.id}: ${field}`);
  });
  const gone = Array.from(keys(before.paragraphs)).filter((each) => !lookup(after.paragraphs, each));
  return [...changed, ...gone.map((each) => `- ${each}`)].sort();
}

test.each<readonly [action: string, events: readonly AppEvent[], changed: readonly string[]]>([
  [
    "deleting a parked scene from the stash asks first",
    [event(":stash/ask-to-delete", { id: id("stashed") })],
    ["? Delete the text of Storm?"],
  ],
  [
    "importing highlights again adds the new one",
    [event(":sources/import-highlights", { "source-content-id": id("source") })],
    ["+ :citation", "+ :general", "note: paragraph-order"],
  ],
])("%s", (_, events, changed) => {
  const state = { topic: [":drafts", "d"], document, "env-info": { app: "kestranepro" } } as unknown as State;
  const window = testSystem({ state });
  for (const each of events) window.dispatch(each);
  const asked = window.events().flatMap(([name, prompt]) => (name === ":ui.prompt/open" ? [prompt] : []));
  const questions = (asked as { readonly message: string }[]).map(({ message }) => `? ${message}`);
  expect([...questions, ...changes(document, window.state.document!)]).toEqual(changed);
});
