import { randomUUID } from "node:crypto";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { bodyOf, firstDraftInfo, newNoteOps, notesPath } from "@model/notes/note-ops";
import { quotationText } from "@model/notes/quotations";
import { insertOp } from "@model/outline/beat-ops";
import { setFieldOps } from "@model/outline/cards";
import { type Scripted, testModel } from "@service/ai/test-model";
import { openedDraft } from "@service/notes/test-draft";
import { testService } from "@service/test-client";
import { afterAll, expect, test, vi } from "vitest";

let answer: Scripted | (() => Promise<Scripted>) = "";
const model = await testModel(() => (typeof answer === "function" ? answer() : answer));
const service = await testService({ model: model.settings });
const { client, writer, topic, settled, state, note, texts } = await openedDraft(service, "Ada");
afterAll(async () => {
  client.close();
  await Promise.all([service.close(), model.close()]);
});

async function noteWith(fields: NewFields, ...lines: readonly string[]) {
  const made = newNoteOps(
    fields,
    lines.map((t) => newParagraph(":general", { content: { t } })),
  );
  writer.write(...made.ops);
  await settled();
  return made.note.id;
}

function ask(scripted: Scripted, fields: object) {
  answer = scripted;
  client.send(":ai.research/question", { topic, ...fields });
  return client.next(":research.backend/done");
}

function draft(scripted: typeof answer, fields: object) {
  answer = scripted;
  client.send(":ai.first-draft/question", { topic, ...fields });
  return client.next(":ai.first-draft.backend/done");
}

test("an answer follows its question, without pictures or unsafe links; a failure writes nothing", async () => {
  const id = await noteWith({}, "Mine");
  expect(await ask(400, { "note-id": id, question: "Why?" })).toMatchObject({ "error?": true });
  expect(texts(id)).toEqual(["Mine"]);
  await ask("Silt **builds** up.\n\n![Map](http://example.com/a.png)\n- See [this](javascript:alert)", {
    "note-id": id,
    question: "Why?",
  });
  const body = bodyOf(state(), id);
  expect(texts(id).filter((text) => text !== "Map")).toEqual([
    "Mine",
    "Why?",
    "Silt builds up.",
    "See this",
    "",
  ]);
  expect(body[2]?.["ai-answer?"]).toBe(true);
  expect(JSON.stringify(body)).not.toMatch(/javascript|example\.com/);
});

test("a question about a note of hundreds of pages is answered", async () => {
  const id = await noteWith({}, "Mine");
  const context = [{ role: "user", content: "All that I know. ".repeat(20_000) }];
  const done = await ask("Silt.", { "note-id": id, question: "Why?", context });
  expect(done["error?"]).toBeUndefined();
  expect(texts(id)).toContain("Silt.");
});

test("only quotes that stand in the source become citations", async () => {
  const content = await noteWith(
    { "note-type": ":source-content" },
    "It wasn’t one flood. It was sixty years.",
  );
  const id = await noteWith({ "note-type": ":source", source: { "content-id": content } }, "");
  await ask('1. "It wasn\'t one flood."\nIt was the moon.', {
    "note-id": id,
    "prompt-key": ":quotes",
    question: "Quotes",
  });
  const citations = bodyOf(state(), id).filter(({ kind }) => kind === ":citation");
  expect(citations.map((citation) => quotationText(state(), citation.id))).toEqual([
    "“It wasn’t one flood.”",
  ]);
});

test("an answer ends with the sources that the model lists beside it", async () => {
  const id = await noteWith({}, "");
  const url = "https://example.com/silt";
  await ask({ text: "It builds up [1].", citations: [url] }, { "note-id": id, question: "Why?" });
  expect(texts(id)).toEqual(["Why?", "It builds up [1].", `[1] ${url}`, ""]);
  expect(bodyOf(state(), id)[2]?.content?.ms).toMatchObject([{ marks: { link: url } }]);
});

test("an answer about a part of a source says so", async () => {
  const lines = Array.from({ length: 400 }, (_, index) => `${index} ${"The river rose. ".repeat(10)}`);
  const content = await noteWith({ "note-type": ":source-content" }, ...lines);
  const id = await noteWith({ "note-type": ":source", source: { "content-id": content } }, "");
  await ask("It rose.", { "note-id": id, "prompt-key": ":summarize", question: "Summarize" });
  expect(texts(id)).toEqual([expect.stringContaining("read only parts"), "It rose.", ""]);
});

test("a first draft names its facts, follows the style note, and outlives a failed request for changes", async () => {
  await noteWith({ title: { t: "STYLE" } }, "Short sentences.");
  const parent = await noteWith({}, "Silt", "Sheep");
  const id = randomUUID();
  await draft("Sheep graze there. [facts: 2]", { "draft-note-id": id, "parent-note-id": parent });
  expect(model.asked.at(-1)?.messages[0]?.content).toContain("Short sentences.");
  expect(bodyOf(state(), id)[0]).toMatchObject({
    content: { t: "Sheep graze there." },
    "fact-ids": [bodyOf(state(), parent)[1]?.id],
  });
  await draft(400, { "draft-note-id": id, question: "Shorter" });
  expect([texts(id), firstDraftInfo(note(id)).status]).toEqual([["Sheep graze there.", ""], ":done"]);
  const half = "Sheep.\nThey graze wherever the river has left its silt.\nAnd";
  await draft({ cut: half }, { "draft-note-id": id, question: "Shorter" });
  expect(texts(id)).toEqual(["Sheep graze there.", ""]);
  // The window takes the old draft away, where undo reaches it.
  const done = await draft("Sheep.", { "draft-note-id": id, question: "Shorter" });
  expect(texts(id)).toEqual(["Sheep graze there.", "Sheep.", ""]);
  expect(done).toMatchObject({ replaced: [{ id: bodyOf(state(), id)[0]?.id }] });

  const failing = randomUUID();
  expect(await draft(400, { "draft-note-id": failing, "parent-note-id": parent })).toMatchObject({
    "parent-note-id": parent,
  });
  expect(firstDraftInfo(note(failing)).status).toBe(":error");
});

test("changes that fail, or are never finished, leave an accepted draft as good as it was", async () => {
  const parent = await noteWith({}, "Silt");
  const id = randomUUID();
  await draft("Sheep graze there.", { "draft-note-id": id, "parent-note-id": parent });
  const accepted = { status: ":done", "accepted-at": new Date(0) };
  writer.write(...setFieldOps(note(id), [":info", ":draft-info"], accepted));
  await settled();
  let unfinished: Paragraph | undefined;
  const failure = async () => {
    await vi.waitUntil(() => firstDraftInfo(note(id)).status === ":loading");
    unfinished = note(id);
    return 400;
  };
  await draft(failure, { "draft-note-id": id, question: "Shorter" });
  expect(firstDraftInfo(note(id))).toEqual(accepted);
  // As undo brings back a draft that was deleted meanwhile.
  const back = { ...unfinished!, id: randomUUID(), "paragraph-order": [] };
  writer.write(insertOp(notesPath, null, [back]));
  await expect.poll(() => firstDraftInfo(note(back.id))).toEqual(accepted);
});
