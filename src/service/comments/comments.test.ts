import { randomUUID } from "node:crypto";
import { cpSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CommentRecord } from "@model/comments/records";
import { highlightCopy, reactorsOf } from "@model/comments/records";
import type { Keyword } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { Notification } from "@model/notifications/kinds";
import type { DocumentOperation } from "@model/operations/types";
import { inverse } from "@model/operations/undoing/inverse";
import { assistantAccountId } from "@model/product/assistant";
import { testModel } from "@service/ai/test-model";
import { field, newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";

let model: Awaited<ReturnType<typeof testModel>>;
let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let bob: TestClient;

beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  model = await testModel(({ messages }) =>
    messages.at(-1)!.content.includes("fail") ? 400 : "Make it **blue**.",
  );
  service = await testService({ model: model.settings });
  [ada, bob] = [await signedUp(service, "Ada"), await signedUp(service, "Bob")];
  await Promise.all([ada.connected(), bob.connected()]);
});

afterAll(async () => {
  ada.close();
  bob.close();
  await service.close();
  model.close();
});

const SENTENCE = "She opens the red door and waits.";

/** Ada's draft with the sentence in it, shared with Bob. */
async function sharedDraft(role = "author") {
  const { script, draft } = await newScript(ada);
  await share(ada, bob, { "script-id": script }, role);
  const topic = [":drafts", draft];
  const head = () => ada.ask(topic);
  const paragraphId = ((await head())["document"] as Document)["paragraph-order"][0]!;
  const edit = async (...operations: DocumentOperation[]) => {
    ada.send(":editor/opss", {
      topic,
      "envelope-id": randomUUID(),
      "base-id": (await head())["change-id"],
      opss: [operations],
    });
    return (await ada.next(":backend/ack"))["change-id"];
  };
  const changeId = await edit([
    ":change-content",
    { "paragraph-id": paragraphId, change: [{ p: 0, i: SENTENCE }] },
  ]);
  const fetch = async (client: TestClient, since?: unknown) => {
    const answer = await client.ask(
      [":comments/for-draft", { "draft-id": draft, since }],
      [":comments/for-draft", draft],
    );
    return answer as { comments: CommentRecord[]; mark: number };
  };
  const send = (client: TestClient, fields: object = {}, id = randomUUID()) => {
    client.send(":editor/comment-new", { id, topic, content: { t: "Why red?" }, ...fields });
    return id;
  };
  const post = async (client: TestClient, fields: object = {}) => {
    const id = send(client, fields);
    await client.next(":comments/stored");
    return (await fetch(client)).comments.find(({ info }) => info["temp-id"] === id)!;
  };
  const onRedDoor = {
    "change-id": changeId,
    info: { paragraphs: [highlightCopy(paragraphId, SENTENCE, [14, 22])] },
  };
  return { script, topic, paragraphId, edit, fetch, send, post, onRedDoor };
}

test("a comment follows what happened to its words while it was written, and afterwards", async () => {
  const { topic, paragraphId, edit, fetch, post, onRedDoor } = await sharedDraft();
  const tail = { id: randomUUID(), kind: ":general", content: { t: SENTENCE.slice(10) } } as const;
  const split: DocumentOperation = [
    ":split",
    { "paragraph-id": paragraphId, paragraph: tail, deletion: [{ p: 10, d: tail.content.t }] },
  ];
  const baseId = await edit(split);
  const comment = await post(bob, onRedDoor);
  expect(comment.info.paragraphs).toEqual([
    { ...highlightCopy(tail.id, tail.content.t, [4, 12]), "origin-ids": [paragraphId] },
  ]);
  expect(comment["paragraph-contexts"]).toEqual([{ id: paragraphId, context: "red door" }]);

  const { mark } = await fetch(bob);
  await edit([":change-content", { "paragraph-id": tail.id, change: [{ p: 0, i: "x" }] }]);
  await edit([":change-content", { "paragraph-id": tail.id, change: [{ p: 0, d: "x" }] }]);
  expect((await fetch(bob, mark)).comments).toEqual([]);

  bob.send(":editor/join", { topic, "base-id": baseId });
  await bob.next(":backend/subscribed");
  await edit(inverse(split));
  const back = [{ id: comment.id, "paragraph-id": paragraphId, info: onRedDoor.info }];
  expect((await bob.next(":backend/comments"))["comments"]).toMatchObject(back);
  expect((await fetch(bob, mark)).comments).toMatchObject(back);
});

test("a comment that is sent twice is stored once, of known keys only", async () => {
  const { fetch, send } = await sharedDraft("comment");
  const content = {
    t: "Hi  ",
    ms: [
      { start: 0, end: 2, marks: { b: true, del: true } },
      { start: 2, end: 3, marks: { mention: "stranger" } },
    ],
  };
  const forged = { content, "account-id": "other", "resolved-at": new Date(), info: { reactions: { x: 1 } } };
  send(bob, forged, send(bob, forged));
  await bob.next(":comments/stored");
  await bob.next(":comments/stored");
  const { comments } = await fetch(ada);
  expect(comments).toMatchObject([
    { "account-id": (await bob.ask([":current-account"]))["id"], unread: true },
  ]);
  const [{ content: stored, info, "resolved-at": resolvedAt }] = comments as [CommentRecord];
  expect([stored.ms?.[0]?.marks, info.mentions?.size, info.reactions, resolvedAt]).toEqual([
    { b: true },
    0,
    undefined,
    undefined,
  ]);
});

test("what can't be stored is refused with a reason", async () => {
  const { fetch, send, post, onRedDoor } = await sharedDraft("readonly");
  const root = await post(ada);
  const reply = await post(ada, { "reply-to": root.id });
  const deleted = await post(ada);
  await ada.mutate(":comments/delete", { "comment-id": deleted.id });
  const elsewhere = await (await sharedDraft()).post(ada);
  const cases: [TestClient, object][] = [
    [bob, {}],
    [ada, { content: { t: " " } }],
    [ada, { content: { t: "x".repeat(20_001) } }],
    [ada, { content: { t: "x".repeat(1_100_000) } }],
    [ada, { content: { t: "x", ms: [{ start: 0, end: 5, marks: { b: true } }] } }],
    [ada, { info: { paragraphs: Array(129).fill(onRedDoor.info.paragraphs[0]) } }],
    ...[reply, deleted, elsewhere].map(({ id }): [TestClient, object] => [ada, { "reply-to": id }]),
  ];
  for (const [client, fields] of cases) {
    const id = send(client, fields);
    expect(await client.next(":comments/refused")).toEqual({ "temp-id": id, reason: expect.any(String) });
  }
  expect((await fetch(bob)).comments).toHaveLength(2);
});

test("who deletes a comment takes away only their own words", async () => {
  const { fetch, post } = await sharedDraft();
  const [root, lonely] = [await post(ada), await post(ada)];
  await post(ada, { "reply-to": lonely.id });
  const reply = await post(bob, { "reply-to": root.id });
  for (const { id } of [root, lonely]) await ada.mutate(":comments/delete", { "comment-id": id });
  const left = (await fetch(bob)).comments.filter((each) => !each["deleted-at"]);
  expect(new Map(left.map(({ id, content }) => [id, content.t]))).toEqual(
    new Map([
      [root.id, ""],
      [reply.id, reply.content.t],
    ]),
  );
});

test("a private comment is its writer's alone, with its replies, and takes nobody else's words along", async () => {
  const { script, fetch, post } = await sharedDraft();
  const [answered, root] = [await post(ada), await post(ada)];
  await post(bob, { "reply-to": answered.id });
  const hide = async ({ id }: CommentRecord) =>
    (await ada.mutate(":comments/set-visibility", { "comment-id": id, visibility: ":private" })).status;
  expect(await hide(answered)).toBe(422);
  await ada.mutate(":comments/delete", { "comment-id": answered.id });
  const left = (await fetch(bob)).comments.find((each) => each["reply-to"] === answered.id)!;
  await bob.mutate(":comments/delete", { "comment-id": left.id });

  const reply = await post(ada, { "reply-to": root.id });
  const { comments, mark } = await fetch(bob);
  const shown = comments.filter((each) => !each["deleted-at"]).map(({ id }) => id);
  expect(new Set(shown)).toEqual(new Set([root.id, reply.id]));
  await post(ada, { visibility: ":private" });
  expect(await hide(root)).toBe(200);
  const gone = [root, reply].map(({ id }) => ({ id, mark: expect.any(Number), "gone?": true }));
  expect(new Set((await fetch(bob, mark)).comments)).toEqual(new Set(gone));
  expect((await fetch(bob)).comments).toEqual([]);
  const count = async (client: TestClient) => (await client.ask([":scripts", script]))["comments-count"];
  expect([await count(ada), await count(bob)]).toEqual([2, 0]);
  expect((await bob.mutate(":comments/complete", { "comment-id": root.id, "resolved?": true })).status).toBe(
    404,
  );
});

test("an answer to a resolved thread opens it again, so that somebody sees it", async () => {
  const { fetch, post } = await sharedDraft("comment");
  const root = await post(ada);
  await ada.mutate(":comments/complete", { "comment-id": root.id, "resolved?": true });
  const isOpen = async () => !(await fetch(ada)).comments.find(({ id }) => id === root.id)?.["resolved-at"];
  // What was answered before one resolves it may come later.
  await post(ada, { "reply-to": root.id, "to-open?": true });
  expect(await isOpen()).toBe(false);
  await post(bob, { "reply-to": root.id, "to-open?": true, content: { t: "Not yet" } });
  expect(await isOpen()).toBe(true);
});

test("who has only a copy works through the main draft's comments in it, and is led there", async () => {
  const { topic, fetch, post, onRedDoor } = await sharedDraft();
  const root = await post(ada, onRedDoor);
  const made = await ada.mutate(":drafts/fork", { "draft-id": topic[1], "include-comments?": true });
  const copy = field(field(made.body, "then-params"), "copy-id") as string;
  const cat = await signedUp(service, "Cat");
  await cat.connected();
  await share(ada, cat, { "draft-id": copy }, "comment");
  cat.send(":editor/comment-new", {
    id: randomUUID(),
    topic: [":drafts", copy],
    "reply-to": root.id,
    content: { t: "Blood" },
  });
  await cat.next(":comments/stored");
  expect((await fetch(ada)).comments.map(({ content }) => content.t)).toContain("Blood");
  await post(ada, { "reply-to": root.id, content: { t: "Whose?" } });
  const { notifications } = await cat.ask([":notifications/current"]);
  expect((notifications as Notification[])[0]?.action).toMatchObject({
    "draft-id": copy,
    info: { "comment-content": "Whose?" },
  });
  const resolved = { "comment-id": root.id, "resolved?": true };
  expect((await cat.mutate(":comments/complete", resolved)).status).toBe(200);
  cat.close();
});

test("changes name the state that they want, and words belong to their writer", async () => {
  const { topic, fetch, post } = await sharedDraft("comment");
  const { id, serial } = await post(ada);
  const chat = await post(ada, { info: { "chat?": true } });
  const does = async (client: TestClient, name: Keyword, fields: object = {}) =>
    (await client.mutate(name, { "comment-id": id, ...fields })).status === 200;
  const newTag = async (label: string) =>
    field(
      field((await bob.mutate(":comments/create-tag", { "draft-id": topic[1], label })).body, "then-params"),
      "tag-id",
    );
  const tag = { "tag-id": await newTag("Props") };
  expect(await newTag(" props")).toBe(tag["tag-id"]);
  for (const client of [ada, bob]) {
    await does(client, ":comments/complete", { "resolved?": true });
    await does(client, ":comments/toggle-comment-tag", { ...tag, "on?": true });
    await does(client, ":comments/toggle-reaction", { emoji: "👍", "on?": true });
  }
  await does(bob, ":comments/mark-read", { serial });
  const comment = (await fetch(bob)).comments.find((each) => each.id === id)!;
  expect([
    comment["resolved-at"],
    comment["tag-ids"]?.size,
    reactorsOf(comment, "👍").length,
    comment.unread,
  ]).toEqual([expect.any(Date), 1, 2, undefined]);
  expect([
    await does(bob, ":comments/edit", { content: { t: "Mine" } }),
    await does(bob, ":comments/delete"),
    await does(bob, ":comments/delete", { "comment-id": chat.id }),
    await does(bob, ":comments/set-visibility", { visibility: ":private" }),
    await does(bob, ":comments/toggle-reaction", { emoji: "💥", "on?": true }),
    await does(bob, ":comments/delete-custom-tag", tag),
    await does(ada, ":comments/update-tag", { ...tag, changes: { color: "url(x)" } }),
  ]).not.toContain(true);
});

test("the assistant answers its mention once, and a failure is a notice", async () => {
  const { fetch, post, onRedDoor } = await sharedDraft();
  await ada.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  const asking = (words: string) => ({
    t: ` ${words}`,
    ms: [{ start: 0, end: 1, marks: { mention: assistantAccountId } }],
  });
  const root = await post(ada, { ...onRedDoor, content: asking("which colour?") });
  const answers = async () =>
    (await fetch(bob)).comments.filter((each) => each["account-id"] === assistantAccountId);
  await expect.poll(answers).toMatchObject([{ "reply-to": root.id, content: { t: "Make it blue." } }]);
  expect(model.asked[0]!.messages[0]!.content).toContain(SENTENCE);

  const notices: Keyword[] = [];
  ada.onMessage = ([id]) => notices.push(id);
  await post(ada, { "reply-to": root.id, content: asking("fail") });
  await expect.poll(() => notices).toContain(":notifications/show");
  expect(await answers()).toHaveLength(1);
});

test("the assistant answers who has only a copy, from what that holds", async () => {
  const { topic, paragraphId, edit, fetch, post, onRedDoor } = await sharedDraft();
  const root = await post(ada, onRedDoor);
  const made = await ada.mutate(":drafts/fork", { "draft-id": topic[1], "include-comments?": true });
  const copy = field(field(made.body, "then-params"), "copy-id") as string;
  const dan = await signedUp(service, "Dan");
  onTestFinished(() => dan.close());
  await dan.connected();
  await share(ada, dan, { "draft-id": copy }, "comment");
  await dan.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  await edit([":change-content", { "paragraph-id": paragraphId, change: [{ p: 0, i: "Secretly, " }] }]);
  const mention = { start: 0, end: 1, marks: { mention: assistantAccountId } };
  dan.send(":editor/comment-new", {
    id: randomUUID(),
    topic: [":drafts", copy],
    "reply-to": root.id,
    content: { t: " which colour?", ms: [mention] },
  });
  const texts = async () => (await fetch(ada)).comments.map(({ content }) => content.t);
  await expect.poll(texts).toContain("Make it blue.");
  const told = model.asked.at(-1)!.messages[0]!.content;
  expect([told.includes(SENTENCE), told.includes("Secretly")]).toEqual([true, false]);
});

test("a writer's comments quote at most so much, which their co-writers load with the draft", async () => {
  const { send } = await sharedDraft("comment");
  const paragraphs = Array.from({ length: 5 }, () =>
    highlightCopy(randomUUID(), "word ".repeat(38_000), [0, 4]),
  );
  for (let k = 0; k < 4; k++) {
    send(bob, { info: { paragraphs } });
    await bob.next(":comments/stored");
  }
  send(bob, { info: { paragraphs } });
  expect((await bob.next(":comments/refused"))["reason"]).toContain("delete some");
  send(bob);
  await bob.next(":comments/stored");
});

test("a window that was open while a backup was restored hears of what others hide and comment later", async () => {
  const own = await testService();
  onTestFinished(own.close);
  const backup = mkdtempSync(join(tmpdir(), "backup-"));
  onTestFinished(() => rmSync(backup, { recursive: true }));
  const eve = await signedUp(own, "Eve");
  onTestFinished(() => eve.close());
  const bob = await signedUp(own, "Bob");
  onTestFinished(() => bob.close());
  const { draft } = await newScript(eve);
  await share(eve, bob, { "draft-id": draft });
  const comment = async (t: string) => {
    await eve.connected();
    eve.send(":editor/comment-new", { id: randomUUID(), topic: [":drafts", draft], content: { t } });
    await eve.next(":comments/stored");
  };
  const news = async (since?: number) =>
    (await bob.ask(
      [":comments/for-draft", { "draft-id": draft, since }],
      [":comments/for-draft", draft],
    )) as {
      comments: CommentRecord[];
      mark: number;
    };
  await comment("Kept");
  await own.restart(() => cpSync(own.dataDir, backup, { recursive: true }));
  for (const lost of ["One", "Two", "Three"]) await comment(lost);
  const { mark } = await news();
  await own.restart(() => {
    rmSync(own.dataDir, { recursive: true });
    cpSync(backup, own.dataDir, { recursive: true });
  });
  const [kept] = (await news()).comments;
  await eve.mutate(":comments/set-visibility", { "comment-id": kept!.id, visibility: ":private" });
  expect((await news(mark)).comments).toMatchObject([{ id: kept!.id, "gone?": true }]);
  await comment("Later");
  expect((await news(mark)).comments).toContainEqual(expect.objectContaining({ content: { t: "Later" } }));
});
