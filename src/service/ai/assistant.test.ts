import { randomUUID } from "node:crypto";
import { cpSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { aiTaskMessages, asTask } from "@model/ai/sessions";
import { values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type Document, mainOrder, orderParagraphs } from "@model/document/paragraph";
import type { Notification } from "@model/notifications/kinds";
import type { DocumentOperation } from "@model/operations/types";
import { insertOp } from "@model/outline/beat-ops";
import type { Settings } from "@service/settings";
import { newScript, share, signedUp, TestClient, testService } from "@service/test-client";
import { expect, onTestFinished, test } from "vitest";
import { type Asked, type Scripted, testModel } from "./test-model";

type Answering = (system: string, said: string) => Scripted | Promise<Scripted>;

const never = new Promise<Scripted>(() => {});
const bold = { start: 11, end: 14, marks: { b: true } } as const;

/** The kind of a command is its first word. No address gets more than ten mails in an hour, which all tests share. */
async function writing(answer: Answering, settings: Partial<Settings> = {}, name = "Ada") {
  const model = await testModel(({ messages }: Asked) => {
    const [system, said] = [messages[0]!.content, messages.at(-1)!.content];
    return system.includes("Choose the kind") && said !== "refused"
      ? JSON.stringify({ kind: said.split("\n\n").at(-1)!.split(" ")[0] })
      : answer(system, said);
  });
  const service = await testService({ model: model.settings, ...settings });
  const ada = await signedUp(service, name);
  onTestFinished(async () => {
    ada.close();
    await service.close();
    model.close();
  });
  await ada.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  await ada.connected();
  const { script, draft } = await newScript(ada);
  const topic = [":drafts", draft];
  const read = async (id: unknown = draft, client = ada) =>
    (await client.ask([":drafts", id])) as { document: Document; "change-id": number; info: object };
  async function edit(...ops: DocumentOperation[]) {
    const base = (await read())["change-id"];
    ada.send(":editor/opss", { topic, "envelope-id": randomUUID(), "base-id": base, opss: [ops] });
    await ada.next(":backend/ack");
  }
  const lines = [{ t: "Their is a big dog.", ms: [bold] }, { t: "It barks." }].map((content) =>
    newParagraph(":general", { content }),
  );
  await edit(insertOp(mainOrder, null, lines));
  const send = (t: string, session?: unknown) =>
    ada.send(":ai.tasks/run", { topic, command: { t }, "session-id": session });
  const ask = (t: string, session?: unknown) => {
    send(t, session);
    return ada.next(":ai.tasks.backend/command-finished");
  };
  const actions = async (client = ada) =>
    [...values((await read(draft, client)).document.paragraphs)]
      .filter(({ kind }) => kind === ":tasks/action")
      .map(asTask);
  const texts = async (id?: unknown) =>
    orderParagraphs(await read(id))
      .slice(0, 2)
      .map(({ content }) => content);
  return { model, service, script, ada, topic, lines, read, edit, send, ask, actions, texts };
}

const proofread: Answering = (_, said) =>
  said.includes("Their") ? said.replace("Their", "There") : "__OK__.";

test("a question is answered from the text, a follow-up carries the history, and a whole text is no question", async () => {
  const { model, ada, topic, ask, read } = await writing(() => "A **dog**.\n\n![](http://a.example/x.png)");
  await ask("question one");
  const [session] = (await read()).document["ai-sessions"]!;
  await ask("question two", session);
  expect(model.asked.at(-1)!.messages.slice(1)).toMatchObject([
    { role: "user", content: "question one" },
    { role: "assistant", content: "A **dog**." },
    { role: "user", content: expect.stringMatching(/^question two\n\n.*Their is a big dog/s) },
  ]);
  expect(aiTaskMessages(await read(), session)).toHaveLength(4);

  const pasted = "Their is a big dog. ".repeat(20_000);
  expect((await ask(pasted))["error"]).toContain("too long for a command");
  ada.send(":ai.outlining/run", { topic, "idea-rt": { t: pasted }, length: "" });
  await ada.next(":ai.outlining.backend/error");
  ada.send(":ai.outlining.question/run", { topic, "question-rt": { t: pasted } });
  await ada.next(":ai.outlining.session.backend/error");
});

test.each([
  ["refused", {}, "The AI model refused the request.", 1],
  [" ", {}, "Please type what you would like done.", 0],
  ["question", { model: undefined }, "No AI model is set up on this service.", 0],
])("the command %j that can't be taken leaves the draft alone", async (command, settings, error, calls) => {
  const { model, ask, read } = await writing(() => 401, settings);
  const before = await read();
  expect(await ask(command)).toMatchObject({ error });
  expect((await read())["change-id"]).toBe(before["change-id"]);
  expect(model.asked).toHaveLength(calls);
});

test("an answer that breaks off fails its action, and one that is stopped doesn't", async () => {
  const { model, ada, topic, ask, actions } = await writing((_, said) =>
    said.includes("slow") ? never : { cut: "Hal" },
  );
  await ask("question");
  const stopped = ask("question slow");
  await expect.poll(() => model.asked.length).toBe(4);
  ada.send(":ai.tasks/stop", { topic });
  await stopped;
  const reasons = (await actions()).map((action) => action?.["failed?"] && action.info);
  expect(reasons.filter(Boolean)).toEqual(["The AI model's answer was cut off."]);
});

test("feedback becomes comments only where its quotation stands in the text", async () => {
  const { model, service, ada, topic, ask, read, actions, script } = await writing(
    () => '"big dog" |||| How big?\n=====\nbarks |||| Loudly?\n=====\nsmall cat |||| Which cat?',
  );
  const ben = await signedUp(service, "Ben");
  onTestFinished(() => ben.close());
  await share(ada, ben, { "script-id": script }, "author");
  const news = async (client = ada) =>
    ((await client.ask([":notifications/current"]))["notifications"] as Notification[]).filter(
      ({ action }) => action.kind === "comment-new",
    );
  await ask("comments please");
  expect([await news(), await news(ben)]).toMatchObject([[], [{}]]);
  const found = await ada.query(":comments/for-draft", { "draft-id": topic[1] });
  expect(JSON.stringify(found)).toContain("How big?");
  expect(JSON.stringify(found)).not.toContain("Which cat?");
  expect((await actions()).find((action) => action?.["warned?"])?.info).toContain("Which cat?");
  const comments = async () => {
    const id = String(topic[1]);
    const answer = await ada.ask([":comments/for-draft", { "draft-id": id }], [":comments/for-draft", id]);
    return (answer["comments"] as { id: string }[]).map((comment) => comment.id);
  };
  const [first, second] = await comments();
  await ben.mutate(":comments/delete", { "comment-id": first });
  expect(await comments()).toEqual([second]);

  // It had no answer in words, so it is in one turn with the next command, and must not be done again.
  await ask("question", (await read()).document["ai-sessions"]![0]);
  expect(model.asked.at(-1)!.messages.slice(1)).toEqual([
    { role: "user", content: expect.stringMatching(/^\(.*closed: comments please\)\n\nquestion\n/) },
  ]);
});

test("research becomes a note, and gets none of the text", async () => {
  const { model, ask, read } = await writing((system) =>
    system.includes("title") ? '"Dogs"' : "# Dogs\nThey bark.",
  );
  await ask("research dogs");
  const state = await read();
  const [note] = orderParagraphs(state, [":document", ":notes"]);
  expect(note?.title?.t).toBe("Dogs");
  const body = orderParagraphs(state, childOrder(note!.id)).map(({ content }) => content?.t);
  expect(body).toEqual([expect.stringContaining("not looked up"), "Dogs", "They bark.", ""]);
  expect(JSON.stringify(model.asked)).not.toContain("big dog");
});

test("edits, asked for in a task or chosen, change a copy and never the main draft", async () => {
  // One answer is empty, and the provider refuses the other text.
  const failures = ["", 400];
  const { model, ada, topic, send, texts, lines } = await writing((system, said) =>
    /engineer|label/.test(system)
      ? "Fix it"
      : said === "It barks."
        ? failures.shift()!
        : proofread(system, said),
  );
  let copy: unknown;
  for (const start of [
    () => send("edits"),
    () => ada.send(":ai.edits/start", { topic, "prompt-ids": [":typos"] }),
  ]) {
    start();
    const finished = await ada.next(":ai.edits/finished");
    expect(finished["message"]).toMatch(/^1 paragraph edited. 1 paragraph could not be edited.$/);
    copy = finished["draft-id"];
    expect(await texts(copy)).toEqual([{ t: "There is a big dog.", ms: [bold] }, { t: "It barks." }]);
  }
  expect(await texts()).toEqual(lines.map(({ content }) => content));

  // In a copy it says so before it does any work.
  const asked = model.asked.length;
  const inCopy = [":drafts", copy];
  ada.send(":ai.tasks/run", { topic: inCopy, command: { t: "edits" } });
  await expect
    .poll(() => ada.next(":ai.tasks.backend/command-finished"))
    .toMatchObject({ topic: inCopy, error: "AI edits start from the main draft." });
  expect(model.asked).toHaveLength(asked + 1);
});

test("what the assistant has edited in a copy isn't merged in the name of a co-writer who corrected a word there", async () => {
  const { service, script, ada, topic, lines, read, texts } = await writing(proofread, {}, "Cleo");
  const bea = await signedUp(service, "Bea");
  onTestFinished(() => bea.close());
  await bea.connected();
  await share(ada, bea, { "script-id": script });
  ada.send(":ai.edits/start", { topic });
  const { "draft-id": copy } = await ada.next(":ai.edits/finished");
  await share(ada, bea, { "draft-id": copy });
  bea.send(":editor/opss", {
    topic: [":drafts", copy],
    "envelope-id": randomUUID(),
    "base-id": (await read(copy))["change-id"],
    opss: [[[":change-content", { "paragraph-id": lines[1]!.id, change: [{ p: 0, i: "Oh! " }] }]]],
  });
  await bea.next(":backend/ack");
  ada.send(":merge/run", {
    topic,
    "branch-id": copy,
    "change-ids": { master: (await read())["change-id"], branch: (await read(copy))["change-id"] },
    strategy: { conflicts: ":keep", changes: ":accept" },
  });
  await ada.next(":backend/merge-done");
  expect((await texts()).map((content) => content?.t)).toEqual(["There is a big dog.", "Oh! It barks."]);
  const { changes } = await ada.ask([":history/paragraphs", topic[1], lines[0]!.id]);
  const { id: merger } = await ada.ask([":current-account"]);
  expect((changes as readonly object[]).at(-1)).toMatchObject({ "created-by": merger });
});

test("live edits keep only the results whose text still stands", async () => {
  const { model, ada, topic, edit, lines, texts } = await writing(proofread);
  const change = (
    index: number,
    step: { p: number; i: string } | { p: number; d: string },
  ): DocumentOperation => [":change-content", { "paragraph-id": lines[index]!.id, change: [step] }];
  ada.send(":ai.edits/start", { topic, mode: ":ai.edits.mode/live" });
  await ada.next(":ai.edits/live-status");
  await edit(change(0, { p: 19, i: " Yes." }), change(1, { p: 0, i: "Their " }));
  await expect.poll(() => model.asked.length).toBe(2);
  await edit(change(1, { p: 0, d: "Their " }));
  ada.send(":ai.edits/finish-live", { topic });
  const copy = await texts((await ada.next(":ai.edits/finished"))["draft-id"]);
  expect(copy.map((content) => content?.t)).toEqual(["There is a big dog. Yes.", "It barks."]);
});

test("after a crash nothing is still thinking or in progress", async () => {
  const { model, service, ada, topic, send, actions, read } = await writing((_, said) =>
    said === "It barks." || said.includes("question") ? never : "A dog.",
  );
  send("question");
  await ada.next(":ai.tasks.backend/session-started");
  ada.send(":ai.edits/start", { topic });
  const { "draft-id": copy } = await ada.next(":ai.edits/progress");
  const dataDir = mkdtempSync(join(tmpdir(), "crashed-"));
  cpSync(service.dataDir, dataDir, { recursive: true });
  const next = await testService({ dataDir, model: model.settings });
  onTestFinished(next.close);
  const again = new TestClient(next.url);
  await again.hello();
  again.authToken = ada.authToken;
  expect(await actions(again)).toMatchObject([{ "failed?": true }]);
  expect(await read(copy, again)).toMatchObject({
    description: "Proofread (unfinished)",
    info: { "ai.edits/status": ":done" },
  });
});
