import { randomUUID } from "node:crypto";
import { type CommentRecord, commentedStretch, copiesOf, highlightCopy } from "@model/comments/records";
import { dict, encode } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Notification } from "@model/notifications/kinds";
import type { DocumentOperation } from "@model/operations/types";
import { assistantAccountId } from "@model/product/assistant";
import { mailsTo, newScript, share, signedUp, TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test, vi } from "vitest";

const SENTENCE = "She opens the red door and waits.";

let service: Awaited<ReturnType<typeof testService>>;
let [ada, bob, cat, visitor] = [] as unknown as [TestClient, TestClient, TestClient, TestClient];

beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  service = await testService();
  [ada, bob, cat] = [
    await signedUp(service, "Ada"),
    await signedUp(service, "Bob"),
    await signedUp(service, "Cat"),
  ];
  visitor = new TestClient(service.url);
  await Promise.all([ada.connected(), bob.connected(), cat.connected(), visitor.hello()]);
});

afterAll(async () => {
  for (const client of [ada, bob, cat]) client.close();
  await service.close();
});

/** Ada's draft: the sentence under a beat's heading, and words that no review of it is to show. */
async function written() {
  const { script, draft } = await newScript(ada, { title: "Pilot" });
  const topic = [":drafts", draft];
  const edit = async (...operations: DocumentOperation[]) => {
    const base = (await ada.ask(topic))["change-id"];
    ada.send(":editor/opss", { topic, "envelope-id": randomUUID(), "base-id": base, opss: [operations] });
    await ada.next(":backend/ack");
  };
  const text = (t: string, fields = {}) => newParagraph(":general", { content: { t }, ...fields });
  const beat = newParagraph(":outline/beat", { title: { t: "Outlined" } });
  const sentence = text(SENTENCE, {
    "beat-id": beat.id,
    translations: dict([["fr", { t: "Unshown" }]]),
    "ai-edit-sessions": dict([
      ["s", { id: "s", "inserted-at": new Date(), label: "Unshown", "initial-richtext": { t: "Unshown" } }],
    ]),
  });
  const insert = (paragraph: typeof beat, ...path: string[]): DocumentOperation => [
    ":insert-paragraphs-after",
    { paragraphs: [paragraph], "after-paragraph-id": null, path: [":document", ...path] },
  ];
  await edit(
    insert(beat, ":outline", ":beats"),
    insert(sentence, ":paragraph-order"),
    insert(text("Elsewhere"), ":paragraph-order"),
    insert(text("Alternate"), ":paragraphs", sentence.id, ":alts"),
    insert(text("Stashed"), ":stash"),
  );
  const create = (fields: object) => ada.mutate(":reviews/create", { "draft-id": draft, ...fields });
  const link = async (fields: object = { "full?": true }) => {
    const id = thenOf(await create(fields))["review-id"];
    return { id, token: (await ada.ask([":review-info", id]))["token"] };
  };
  const comments = async (client: TestClient, reviewId?: unknown) => {
    const asked = [":comments/for-draft", { "draft-id": draft, "review-id": reviewId }];
    return (await client.ask(asked, [":comments/for-draft", draft]))["comments"] as CommentRecord[];
  };
  const comment = (client: TestClient, reviewId: unknown, t: string, fields: object = {}) =>
    client.send(":editor/comment-new", {
      id: randomUUID(),
      topic: reviewId ? [":reviews", reviewId, draft] : topic,
      content: { t },
      info: { paragraphs: [highlightCopy(sentence.id, SENTENCE, [14, 22])] },
      ...fields,
    });
  return { script, draft, sentence, edit, create, link, comments, comment };
}

const start = async (client: TestClient, token: unknown) =>
  thenOf(await client.mutate(":reviews/start", { token }))["review-id"];

test("a link shows what was chosen as it was then, and nothing once it is archived", async () => {
  const { script, draft, sentence, edit, create, link } = await written();
  await ada.mutate(":comments/create-tag", { "draft-id": draft, label: "Unshown" });
  const links = [
    await link({ "paragraph-ids": [sentence.id, "unknown"] }),
    await link(),
    await link({ outline: true }),
  ];
  await edit([":change-content", { "paragraph-id": sentence.id, change: [{ p: 0, i: "Later " }] }]);
  const words = async ({ token }: { token: unknown }) =>
    encode((await visitor.query(":reviews/by-token", token)).body)
      .match(/red door|Elsewhere|Outlined|Alternate|Stashed|Unshown|Later|@example/g)
      ?.sort();
  expect(await Promise.all(links.map(words))).toEqual([
    ["red door"],
    ["Elsewhere", "red door"],
    ["Outlined"],
  ]);
  const snapshot = {
    "full?": true,
    "snapshot-id": (await ada.ask([":review-info", links[0]!.id]))["snapshot-id"],
  };
  expect(await words(await link(snapshot))).toEqual(["Elsewhere", "red door"]);
  expect((await (await written()).create(snapshot)).status).toBe(404);
  expect((await create({ "paragraph-ids": ["unknown"] })).status).toBe(422);

  const started = await start(bob, links[0]!.token);
  expect(await start(bob, links[0]!.token)).toBe(started);
  expect((await bob.query(":reviews/data", started, "another-draft")).status).toBe(404);
  expect((await bob.mutate(":reviews/archive", { "review-id": started })).status).toBe(422);
  await ada.mutate(":reviews/archive", { "review-id": links[0]!.id });
  expect(await words(links[0]!)).toBeUndefined();
  expect((await bob.query(":reviews/data", started)).status).toBe(404);
  expect(await bob.next(":reviews/closed")).toEqual({ "review-id": started });
  const other = await start(bob, links[1]!.token);
  await ada.mutate(":scripts/delete", { "script-id": script });
  const closed = [await bob.next(":reviews/closed"), await bob.next(":reviews/closed")];
  expect(closed).toContainEqual({ "review-id": other });
});

test("comments are their reviewer's alone until the conclusion, and then lie on the words where they are now", async () => {
  const { script, sentence, edit, link, comments, comment } = await written();
  const { token } = await link();
  const [bobs, cats] = [await start(bob, token), await start(cat, token)];
  const tail = newParagraph(":general", { content: { t: SENTENCE.slice(10) } });
  await edit([
    ":split",
    { "paragraph-id": sentence.id, paragraph: tail, deletion: [{ p: 10, d: SENTENCE.slice(10) }] },
  ]);
  const calling = { t: "  Why red?", ms: [{ start: 0, end: 1, marks: { mention: assistantAccountId } }] };
  comment(bob, bobs, "", { content: calling });
  comment(cat, cats, "Too long");
  comment(ada, undefined, "Among us");
  await Promise.all([bob, cat, ada].map((client) => client.next(":comments/stored")));

  const texts = async (client: TestClient, id?: unknown) =>
    (await comments(client, id)).map(({ content }) => content);
  expect(await texts(bob, bobs)).toEqual([{ t: "  Why red?" }]);
  expect([await texts(ada), await texts(ada, bobs)]).toEqual([[{ t: "Among us" }], []]);
  expect((await ada.ask([":scripts", script]))["comments-count"]).toBe(1);
  expect(encode((await ada.query(":notifications/current")).body)).not.toContain("Why red");
  expect((await cat.query(":review-info", bobs)).status).toBe(404);

  const conclude = () => bob.mutate(":reviews/conclude", { "review-id": bobs, conclusion: "Good." });
  expect([(await conclude()).status, (await conclude()).status]).toEqual([200, 422]);
  expect(await ada.next(":reviews/concluded")).toEqual({ "review-id": bobs });
  const published = (await comments(ada)).filter((each) => each["review-id"]);
  const [copy] = published.flatMap(copiesOf);
  expect([published.length, copy!.id, copy!.content.t.slice(...commentedStretch(copy!))]).toEqual([
    1,
    tail.id,
    "red door",
  ]);
  const mail = mailsTo(service.dataDir, "ada@example.com").at(-1);
  expect(mail).toContain("Good.");
  // He came by a link.
  expect(mail).not.toContain("bob@example.com");

  comment(ada, undefined, "For the blood", { "reply-to": published[0]!.id });
  await ada.next(":comments/stored");
  expect(await texts(bob, bobs)).toContainEqual({ t: "For the blood" });
  expect(await texts(bob, bobs)).toHaveLength(2);
  expect((await bob.ask([":notifications/current"]))["notifications"]).toMatchObject([
    { action: { info: { "review-id": bobs, "comment-content": "For the blood" } } },
  ]);
  comment(bob, bobs, "One more");
  await bob.next(":comments/refused");
});

test("comments outlive the archiving of their link, and reach the writers", async () => {
  const { link, comments, comment } = await written();
  const { id, token } = await link();
  const [bobs, cats] = [await start(bob, token), await start(cat, token)];
  comment(bob, bobs, "Why red?");
  await bob.next(":comments/stored");
  await ada.mutate(":reviews/archive", { "review-id": id });
  expect((await cat.query(":reviews/data", cats)).status).toBe(404);
  expect((await bob.query(":reviews/data", bobs)).status).toBe(200);
  comment(bob, bobs, "And why a door?");
  await bob.next(":comments/stored");
  expect((await bob.mutate(":reviews/conclude", { "review-id": bobs, conclusion: "" })).status).toBe(200);
  const texts = (await comments(ada)).map(({ content }) => content.t);
  expect(texts.sort()).toEqual(["And why a door?", "Why red?"]);
  expect((await ada.ask([":review-info", bobs]))["archived-at"]).toBeUndefined();
});

test("what is written about a copy that was merged meanwhile reaches the main draft, and isn't resolved there", async () => {
  const { draft, sentence, edit, comments, comment } = await written();
  const copy = thenOf(await ada.mutate(":drafts/fork", { "draft-id": draft, "keep-collaborators?": true }))[
    "copy-id"
  ];
  const asked = await ada.mutate(":reviews/create", { "draft-id": copy, "full?": true });
  const { token } = await ada.ask([":review-info", thenOf(asked)["review-id"]]);
  const bobs = await start(bob, token);
  const write = async (t: string, fields = {}) => {
    comment(bob, bobs, t, { topic: [":reviews", bobs, copy], ...fields });
    await bob.next(":comments/stored");
  };
  await write("Why red?");
  const headOf = async (id: unknown) => (await ada.ask([":drafts", id]))["change-id"];
  ada.send(":merge/run", {
    topic: [":drafts", draft],
    "branch-id": copy,
    "change-ids": { master: await headOf(draft), branch: await headOf(copy) },
    strategy: { conflicts: ":keep", changes: ":accept" },
    "resolve-comments?": true,
  });
  await ada.next(":backend/merge-done");
  expect(await comments(ada)).toEqual([]);
  await write("And why a door?");
  const below = newParagraph(":general", { content: { t: SENTENCE.slice(10) } });
  const deletion = [{ p: 10, d: SENTENCE.slice(10) }];
  await edit([":split", { "paragraph-id": sentence.id, paragraph: below, deletion }]);
  await bob.mutate(":reviews/conclude", { "review-id": bobs, conclusion: "" });
  const [first] = await comments(ada);
  await write("Or a gate?", { "reply-to": first!.id });
  const arrived = await comments(ada);
  expect(new Set(arrived.map(({ content }) => content.t))).toEqual(
    new Set(["Why red?", "And why a door?", "Or a gate?"]),
  );
  expect(arrived.filter((each) => each["resolved-at"])).toEqual([]);
  expect(arrived.find(({ content }) => content.t === "Why red?")?.["paragraph-id"]).toBe(below.id);
  const [told] = (await ada.ask([":notifications/current"]))["notifications"] as Notification[];
  expect(told?.action["draft-id"]).toBe(draft);

  comment(ada, undefined, "A gate.", { "reply-to": first!.id });
  await ada.next(":comments/stored");
  const [answer] = (await bob.ask([":notifications/current"]))["notifications"] as Notification[];
  expect(answer?.action).toMatchObject({ "draft-id": copy, info: { "comment-content": "A gate." } });
  expect((await bob.query(":reviews/data", bobs, answer?.action["draft-id"])).status).toBe(200);
});

test("a mailed token lets in one person, who can be asked again; a reader of the script gets no link", async () => {
  const { script, create, link } = await written();
  await create({
    "full?": true,
    delivery: ":email",
    email: "New@example.com",
    name: "N",
    "watermark?": true,
  });
  const token = /reviews\/([\w-]+)/.exec(mailsTo(service.dataDir, "new@example.com")[0]!)![1];
  const first = await start(bob, token);
  expect([await start(cat, token), await start(bob, token)]).toEqual([undefined, first]);

  const again = thenOf(await create({ "full?": true, "based-on": first }))["review-id"];
  expect(await bob.ask([":review-info", again])).toMatchObject({ info: { name: "N", "watermark?": true } });
  expect(await bob.ask([":reviews/data", again], [":reviews/data", String(first)])).toHaveProperty(
    "document",
  );
  expect((await bob.ask([":desk"]))["review-ids"]).toContain(again);

  await share(ada, cat, { "script-id": script }, "readonly");
  expect(await cat.ask([":review-info", (await link()).id])).not.toHaveProperty("token");
});

test("who has reviewed a copy can be asked again in the main draft, and nobody else gets the copy by that", async () => {
  const { script, draft, create } = await written();
  const copy = thenOf(await ada.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"];
  const link = thenOf(await create({ "draft-id": copy, "full?": true }))["review-id"];
  const first = await start(bob, (await ada.ask([":review-info", link]))["token"]);
  const again = thenOf(await create({ "full?": true, "based-on": first }))["review-id"];
  await share(ada, cat, { "script-id": script }, "readonly");
  const earlierFor = (client: TestClient) =>
    client.ask([":reviews/data", again], [":reviews/data", String(first)]);
  expect([await earlierFor(bob), await earlierFor(cat)]).toEqual([expect.anything(), undefined]);
});

test("an answer to the mail of a finished review goes to the reviewer, if the writer knows their address", async () => {
  const { create, link } = await written();
  const asked = async (fields: object) => thenOf(await create({ "full?": true, ...fields }))["review-id"];
  const answersTo = async (id: unknown) => {
    await bob.mutate(":reviews/conclude", { "review-id": id, conclusion: "Good." });
    return /Reply-To: (\S+)/.exec(mailsTo(service.dataDir, "ada@example.com").at(-1)!)?.[1];
  };
  const byMail = await asked({ delivery: ":email", email: "Bob@example.com" });
  await asked({ delivery: ":email", email: "other@example.com" });
  const token = /reviews\/([\w-]+)/.exec(mailsTo(service.dataDir, "other@example.com")[0]!)![1];
  const reviews = [byMail, await start(bob, (await link()).token), await start(bob, token)];
  const again = await Promise.all(reviews.map((id) => asked({ "based-on": id })));
  const answers = [];
  for (const id of [...reviews, ...again]) answers.push(await answersTo(id));
  const known = ["bob@example.com", undefined, undefined];
  expect(answers).toEqual([...known, ...known]);
});

test("who is removed keeps no way in by their own requests, while their reviewers can finish", async () => {
  const { script, draft } = await written();
  await share(ada, bob, { "script-id": script }, "author");
  const ask = async (fields: object) =>
    thenOf(await bob.mutate(":reviews/create", { "draft-id": draft, "full?": true, ...fields }))["review-id"];
  const [link, own] = [await ask({}), await ask({ delivery: ":email", email: "bob@example.com" })];
  const { token } = await bob.ask([":review-info", link]);
  const cats = await start(cat, token);
  const grants = (await ada.ask([":draft-infos", draft]))["collab-ids"] as string[];
  expect((await ada.mutate(":collaborators/remove", { "collaborator-id": grants.at(-1) })).status).toBe(200);

  expect(encode((await visitor.query(":reviews/by-token", token)).body)).not.toContain("red door");
  expect(await start(cat, token)).toBeUndefined();
  for (const id of [link, own, cats]) expect((await bob.query(":reviews/data", id)).status).toBe(404);
  expect((await cat.mutate(":reviews/conclude", { "review-id": cats, conclusion: "Good." })).status).toBe(
    200,
  );
  expect(encode((await bob.query(":notifications/current")).body)).not.toContain(String(cats));
});
