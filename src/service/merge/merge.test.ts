import { randomUUID } from "node:crypto";
import { type CommentRecord, highlightCopy, isOpenRoot } from "@model/comments/records";
import { type Dict, dict, lookup, type Path, size, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type Document, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { emptyRichText } from "@model/document/rich-text";
import { deletionOf } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import type { Snapshot } from "@model/snapshots/snapshots";
import { newScript, share, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

type Opss = readonly (readonly DocumentOperation[])[];

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let bea: TestClient;
beforeAll(async () => {
  service = await testService();
  [ada, bea] = [await signedUp(service, "Ada"), await signedUp(service, "Bea")];
  await Promise.all([ada.connected(), bea.connected()]);
});
afterAll(async () => {
  for (const each of [ada, bea]) each.close();
  await service.close();
});

async function head(id: string, client = ada) {
  client.send(":editor/open", { topic: [":drafts", id], "open-id": randomUUID() });
  const { data } = await client.next(":backend/opened");
  return lookup(data as Dict<Path, unknown>, [":drafts", id]) as { document: Document; "change-id": number };
}

const typing = (id: string, i: string): Opss => [
  [[":change-content", { "paragraph-id": id, change: [{ p: 0, i }] }]],
];

async function edit(draftId: string, opss: Opss, client = ada) {
  const base = { topic: [":drafts", draftId], "base-id": (await head(draftId, client))["change-id"] };
  client.send(":editor/opss", { ...base, "envelope-id": randomUUID(), opss });
  await client.next(":backend/ack");
}

const write = (draftId: string, id: string, i: string, client = ada) => edit(draftId, typing(id, i), client);

async function sharedScript() {
  const { draft: main, script } = await newScript(ada);
  await share(ada, bea, { "script-id": script }, "author");
  const [first = "", second = ""] = (await head(main)).document["paragraph-order"];
  const heads = async (copy: string) => ({
    master: (await head(main))["change-id"],
    branch: (await head(copy))["change-id"],
  });
  return {
    script,
    main,
    first,
    second,
    heads,
    fork: async (more = {}) =>
      String(thenOf(await ada.mutate(":drafts/fork", { "draft-id": main, ...more }))["copy-id"]),
    texts: async () =>
      orderParagraphs(await head(main), null, [first, second]).map(({ content }) => content?.t),
    async run(copy: string, answer: string, more = {}) {
      const strategy = { conflicts: ":keep", changes: ":accept" };
      ada.send(":merge/run", {
        topic: [":drafts", main],
        "branch-id": copy,
        "change-ids": await heads(copy),
        strategy,
        ...more,
      });
      return ada.next(`:backend/merge-${answer}`);
    },
  };
}

test("a copy is seen by its maker, by those invited, or by everyone", async () => {
  const { fork, main } = await sharedScript();
  const sees = async (id: string) => [Boolean(await head(id)), Boolean(await head(id, bea))];
  const invitees = [{ email: "bea@example.com" }];
  expect(await sees(await fork())).toEqual([true, false]);
  expect(await sees(await fork({ "keep-collaborators?": true }))).toEqual([true, true]);
  expect(await sees(await fork({ invitees, "revoke-self?": true }))).toEqual([false, true]);
  const stranger = { "draft-id": main, invitees: [{ email: "new@example.com" }] };
  expect((await bea.mutate(":drafts/fork", stranger)).status).toBe(422);
});

test("who has sent a copy away without themselves is back when it is shown to all", async () => {
  const { fork } = await sharedScript();
  const copy = await fork({ invitees: [{ email: "bea@example.com" }], role: "admin", "revoke-self?": true });
  const sees = async () => (await ada.query(":drafts", copy)).status === 200;
  expect(await sees()).toBe(false);
  await bea.mutate(":drafts/publish", { "draft-id": copy });
  expect(await sees()).toBe(true);
});

test("a copy for everyone is for those, too, who share the main draft alone", async () => {
  const { draft } = await newScript(ada);
  await share(ada, bea, { "draft-id": draft }, "author");
  const fork = async (more: object) =>
    String(thenOf(await ada.mutate(":drafts/fork", { "draft-id": draft, ...more }))["copy-id"]);
  const [shown, hidden] = [await fork({ "keep-collaborators?": true }), await fork({})];
  const sees = async (id: string) => (await bea.query(":drafts", id)).status === 200;
  const listed = async (id: string, key: string) =>
    ((await ada.ask([":draft-infos", id]))[key] as readonly string[]).length;
  expect([await sees(shown), await sees(hidden)]).toEqual([true, false]);
  expect([await listed(shown, "collab-ids"), await listed(shown, "hidden-collab-ids")]).toEqual([2, 0]);
  expect(await listed(hidden, "hidden-collab-ids")).toBe(1);
  const nameOf = async (id: string) => (await ada.ask([":draft-infos", id]))["description"];
  expect([await nameOf(shown), await nameOf(hidden)]).toEqual(["Branch copy", "Branch copy 2"]);
  await ada.mutate(":drafts/rename", { "draft-id": hidden, description: " " });
  expect(await nameOf(hidden)).toBe("Branch copy 2");
  await ada.mutate(":drafts/publish", { "draft-id": hidden });
  expect(await sees(hidden)).toBe(true);
});

const lines = Array.from({ length: 8 }, (_, k) => newParagraph(":action", { content: { t: `Line ${k}.` } }));
const lineAfter = (k: number, paragraph = newParagraph(":action")): DocumentOperation => [
  ":insert-paragraphs-after",
  { "after-paragraph-id": lines[k]!.id, paragraphs: [paragraph] },
];

// The copy has reworded line 3, and has a new one behind line 5.
test.each<[string, DocumentOperation, string]>([
  ["writes in another line", typing(lines[1]!.id, "m")[0]![0]!, "done"],
  ["removes another line", [":remove-paragraphs-after", { paragraphs: [lines[1]!] }], "done"],
  ["adds a line elsewhere", lineAfter(1), "done"],
  ["adds a line behind the copy's", lineAfter(3), "blocked"],
  ["writes in that", typing(lines[3]!.id, "m")[0]![0]!, "blocked"],
  ["removes it", [":remove-paragraphs-after", { paragraphs: [lines[3]!] }], "blocked"],
  ["moves it", [":paragraphs/move", { "paragraph-ids": [lines[3]!.id], "to-id": lines[7]!.id }], "blocked"],
  ["writes on where the copy does", lineAfter(5), "blocked"],
])("who %s while a merge is reviewed has it done or blocked", async (_, operation, answer) => {
  const { main, first, fork, heads, run } = await sharedScript();
  await edit(main, [[[":insert-paragraphs-after", { "after-paragraph-id": first, paragraphs: lines }]]]);
  const copy = await fork();
  const added = newParagraph(":action", { content: { t: "New." } });
  await edit(copy, [...typing(lines[3]!.id, "c"), [lineAfter(5, added)]]);
  const reviewed = await heads(copy);
  await edit(main, [[operation]]);
  const before = await head(main);
  await run(copy, answer, { "change-ids": reviewed });
  const { document } = await head(main);
  if (answer === "blocked") expect(document).toEqual(before.document);
  else expect(document["paragraph-order"].length).toBe(before.document["paragraph-order"].length + 1);
});

test("two copies are merged one after the other, each once, and never over unseen words", async () => {
  const { script, main, first, second, fork, heads, run, texts } = await sharedScript();
  const [one, two] = [await fork(), await fork({ description: "Two" })];
  const [a, b] = await texts();
  await write(one, first, "1");
  await write(two, second, "2");
  const reviewed = await heads(two);
  await run(one, "done");
  await run(one, "done");
  expect((await ada.ask([":scripts", script]))["copy-count"]).toBe(1);
  await write(main, second, "n");
  await run(two, "blocked", { "change-ids": reviewed });
  await run(two, "failed", { decisions: dict([[[second, ":change"], { action: ":other" }]]) });
  await run(two, "failed", { topic: [":drafts", one] });
  await write(main, first, "m");
  await run(two, "done");
  expect(await texts()).toEqual([`m1${a}`, `2${b}`]);
  const index = await ada.ask([":snapshots/for-draft", main], [":snapshots", ":drafts", main]);
  const taken = [...values(index["by-id"] as Dict<string, Snapshot>)];
  const names = taken.flatMap(({ description }) => description ?? []);
  expect(names.toSorted()).toEqual(["Pre-merge of “Branch copy”", "Pre-merge of “Two”"]);
});

test("a merge bears the name of who wrote in the copy, and those who have the main draft open hear of it", async () => {
  const { main, first, second, fork, run } = await sharedScript();
  const { id: writer } = await bea.ask([":current-account"]);
  const copy = await fork({ "keep-collaborators?": true });
  await write(main, first, "Ada's ");
  const { "change-id": base } = await head(copy, bea);
  const topic = [":drafts", copy];
  bea.send(":editor/opss", {
    topic,
    "base-id": base,
    "envelope-id": randomUUID(),
    opss: typing(second, "Bea's "),
  });
  await bea.next(":backend/ack");
  const join = async (client: TestClient) => {
    client.send(":editor/join", { topic: [":drafts", main], "base-id": (await head(main))["change-id"] });
    await client.next(":backend/subscribed");
  };
  for (const client of [ada, bea]) await join(client);
  await run(copy, "done");
  expect((await bea.next(":notifications/show"))["message"]).toBe(
    "Ada has merged a branch copy into this draft.",
  );
  // What was on its way to her would have come before this answer.
  await join(ada);
  expect(ada.received.map(([id]) => id)).not.toContain(":notifications/show");

  const writersOf = async (id: string) => {
    const { changes } = await ada.ask([":history/paragraphs", main, id]);
    return (changes as readonly { "created-by": string }[]).map((change) => change["created-by"]);
  };
  const { id: owner } = await ada.ask([":current-account"]);
  expect([(await writersOf(first)).at(-1), (await writersOf(second)).at(-1)]).toEqual([owner, writer]);
  const analyses = await ada.ask([":snapshots/analyses", main], [":snapshot-analyses", main]);
  const editors = [...values(analyses["by-id"] as Dict<string, NonNullable<Snapshot["analysis"]>>)].map(
    (analysis) => [...analysis.editors],
  );
  expect(editors).toContainEqual([writer]);
});

test("each line of a merge bears the name of who wrote it in the copy, and nobody's whose words it discards", async () => {
  const { main, first, second, fork, run } = await sharedScript();
  const [owner, writer] = await Promise.all(
    [ada, bea].map(async (client) => (await client.ask([":current-account"]))["id"]),
  );
  const added = [0, 1].map(() => newParagraph(":action", { content: { t: "A line." } }));
  const merged = async (action: string) => {
    const copy = await fork({ "keep-collaborators?": true });
    const paragraphs = added.map((each) => ({ ...each, id: randomUUID() }));
    const insertion = { "after-paragraph-id": second, paragraphs };
    await edit(copy, [[[":insert-paragraphs-after", insertion]]], bea);
    await write(copy, first, "Now, ");
    const decisions = dict(paragraphs.map(({ id }) => [[id, ":insert"], { action }] as const));
    await run(copy, "done", { decisions });
    const analyses = await ada.ask([":snapshots/analyses", main], [":snapshot-analyses", main]);
    const index = await ada.ask([":snapshots/for-draft", main], [":snapshots", ":drafts", main]);
    const taken = [...values(index["by-id"] as Dict<string, Snapshot>)];
    const { id } = taken.toSorted((a, b) => b["change-id"] - a["change-id"])[0]!;
    const { editors } = lookup(analyses["by-id"] as Dict<string, NonNullable<Snapshot["analysis"]>>, id)!;
    return { editors: [...editors].sort(), ids: [first, paragraphs[0]!.id] };
  };
  const writerOf = async (id: string) => {
    const { changes } = await ada.ask([":history/paragraphs", main, id]);
    return (changes as readonly { "created-by": string }[]).at(-1)?.["created-by"];
  };
  const { editors, ids } = await merged(":keep");
  expect(await Promise.all(ids.map(writerOf))).toEqual([owner, writer]);
  expect(editors).toEqual([owner, writer].sort());
  expect((await merged(":drop")).editors).toEqual([owner]);
});

test("a merge knows what an earlier one has cut, though that has been written on in", async () => {
  const { main, first, fork, run, texts } = await sharedScript();
  await write(main, first, "Ada sails home.");
  const [one, two] = [await fork(), await fork()];
  const { content = emptyRichText } = paragraphById(await head(one), first)!;
  const half = newParagraph(":action", { content: { t: content.t.slice(4) } });
  const deletion = deletionOf(content, 4, content.t.length);
  await edit(one, [
    [[":split", { "paragraph-id": first, paragraph: half, deletion }]],
    [[":change-content", { "paragraph-id": half.id, change: [{ p: 6, i: "back " }] }]],
  ]);
  await write(two, first, "Now ");
  await run(one, "done");
  expect(paragraphById(await head(main), half.id)?.content?.t).toMatch(/^sails back home/);
  await run(two, "done");
  expect((await texts())[0]).toBe(`Now ${content.t}`);
  expect((await head(main)).document["paragraph-order"]).not.toContain(half.id);
});

test("words that come while a long copy is merged stay, and the merge is whole or refused", async () => {
  const { main, first, fork, heads, run, texts } = await sharedScript();
  const copy = await fork();
  const [a] = await texts();
  const paragraphs = Array.from({ length: 4000 }, (_, k) =>
    newParagraph(":action", { content: { t: `Line ${k}, which only the copy has.` } }),
  );
  const insertion = [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": first }];
  const sent = { topic: [":drafts", copy], "base-id": (await heads(copy)).branch, opss: [[insertion]] };
  ada.send(":editor/opss", { ...sent, "envelope-id": randomUUID() });
  await ada.next(":backend/ack");

  const topic = [":drafts", main];
  const base = (await head(main, bea))["change-id"];
  ada.received.length = 0;
  const strategy = { conflicts: ":keep", changes: ":accept" };
  ada.send(":merge/run", { topic, "branch-id": copy, "change-ids": await heads(copy), strategy });
  const answered = () => ada.received.find(([id]) => /^:backend.merge-(done|blocked)$/.test(id))?.[0];
  let typed = 0;
  for (; !answered(); typed++) {
    await new Promise((resolve) => setTimeout(resolve, 30));
    const letter = { topic, "base-id": base, "envelope-id": randomUUID(), opss: typing(first, "x") };
    bea.send(":editor/opss", letter);
    await bea.next(":backend/ack");
  }
  if (answered() === ":backend/merge-blocked") {
    expect((await head(main)).document["paragraph-order"]).not.toContain(paragraphs[0]!.id);
    await run(copy, "done");
  }
  expect((await texts())[0]).toBe("x".repeat(typed) + a);
  const order = (await head(main)).document["paragraph-order"];
  expect(order.slice(1, 4001)).toEqual(paragraphs.map(({ id }) => id));
});

test("a decision lapses when the main draft changes its paragraph, and a writer in the copy interrupts", async () => {
  const { main, first, second, fork, heads } = await sharedScript();
  const copy = await fork({ "keep-collaborators?": true });
  const topic = [":merge", copy];
  const decisions = dict([first, second].map((id) => [[id, ":change"], { action: ":keep" }]));
  bea.send(":merge/join", { topic });
  bea.send(":merge/decide", { topic, decisions, "main-change-id": (await heads(copy)).master });
  await head(copy, bea);
  await write(main, first, "m");
  bea.send(":merge/load-review", { topic });
  const standing = (await bea.next(":backend/merge-review"))["decisions"] as typeof decisions;
  expect([size(standing), lookup(standing, [second, ":change"])?.action]).toEqual([1, ":keep"]);
  await write(copy, first, "c");
  await bea.next(":backend/merge-someone-writing");
});

test("a wording that was discarded and then written anew in the copy has to be decided on again", async () => {
  const { first, second, fork, heads } = await sharedScript();
  const copy = await fork({ "keep-collaborators?": true });
  for (const id of [first, second]) await write(copy, id, "c");
  const { master, branch } = await heads(copy);
  const discard = { action: ":drop", "change-id": branch };
  const decisions = dict([first, second].map((id) => [[id, ":change"], discard]));
  const topic = [":merge", copy];
  bea.send(":merge/decide", { topic, decisions, "main-change-id": master });
  await head(copy, bea);
  await write(copy, first, "d");
  bea.send(":merge/load-review", { topic });
  const standing = (await bea.next(":backend/merge-review"))["decisions"] as typeof decisions;
  expect([size(standing), lookup(standing, [second, ":change"])?.action]).toEqual([1, ":drop"]);
});

test("what one reviewer discards, all others see discarded, and their merge leaves it out", async () => {
  const { first, second, fork, heads, run, texts } = await sharedScript();
  const copy = await fork({ "keep-collaborators?": true });
  const before = await texts();
  for (const id of [first, second]) await write(copy, id, "new ");
  const topic = [":merge", copy];
  ada.send(":merge/join", { topic });
  const decisions = dict([[[second, ":change"], { action: ":drop", "change-id": null }]]);
  bea.send(":merge/decide", { topic, decisions, "main-change-id": (await heads(copy)).master });
  expect(await ada.next(":backend/merge-decided")).toEqual({ topic, decisions });
  // As from a window that had asked before it heard of it.
  await run(copy, "done");
  expect(await texts()).toEqual([`new ${before[0]}`, before[1]]);
});

test("who loses a copy while reviewing its merge hears of it, and keeps only what hadn't arrived", async () => {
  const { main, first, fork } = await sharedScript();
  const copy = await fork({ "keep-collaborators?": true });
  const topic = [":drafts", copy];
  bea.send(":merge/join", { topic: [":merge", copy] });
  const { "change-id": base } = await head(copy, bea);
  const change = { topic, opss: typing(first, "In time. "), "merge.ops/paragraph-id": first };
  bea.send(":merge.ops/change-content", change);
  await bea.next(":backend/merge-paragraph-changed");
  const [, grant] = (await ada.ask([":draft-infos", main]))["collab-ids"] as string[];
  await ada.mutate(":collaborators/remove", { "collaborator-id": grant });
  expect(await bea.next(":backend/merge-access-changed")).toMatchObject({ "may-read?": false });
  expect((await bea.query(":drafts", copy)).status).toBe(404);
  const keptOf = async (i: string) => {
    const outbox = { "base-id": base, buffer: typing(first, i) };
    bea.send(":editor/left-work", { topic, "work-id": randomUUID(), outbox });
    return (await bea.next(":backend/left-work-taken"))["kept-in"];
  };
  expect(await keptOf("In time. ")).toBeNull();
  expect(await keptOf("In time. Late. ")).toEqual(expect.any(String));
});

test("edits that missed a merged copy become a copy that can be merged too", async () => {
  const { first, second, fork, run, texts } = await sharedScript();
  const copy = await fork();
  const [a, b] = await texts();
  await write(copy, first, "1");
  await run(copy, "done");
  const outbox = { "base-id": (await head(copy))["change-id"], buffer: typing(second, "late ") };
  ada.send(":editor/fork", { topic: [":drafts", copy], outbox });
  await run(String((await ada.next(":backend/forked"))["draft-id"]), "done");
  expect(await texts()).toEqual([`1${a}`, `late ${b}`]);
});

test.each([
  [":editor/fork", ":backend/forked"],
  [":editor/left-work", ":backend/left-work-taken"],
] as const)("who shares a copy alone finds what missed its merge, sent by %s", async (id, answer) => {
  const { draft: main } = await newScript(ada);
  const copy = String(thenOf(await ada.mutate(":drafts/fork", { "draft-id": main }))["copy-id"]);
  await share(ada, bea, { "draft-id": copy }, "author");
  const { document, "change-id": base } = await head(copy, bea);
  const topic = [":drafts", main];
  const heads = { master: (await head(main))["change-id"], branch: base };
  const strategy = { conflicts: ":keep", changes: ":accept" };
  ada.send(":merge/run", { topic, "branch-id": copy, "change-ids": heads, strategy });
  await ada.next(":backend/merge-done");
  const first = document["paragraph-order"][0]!;
  const outbox = { "base-id": base, buffer: typing(first, "late ") };
  bea.send(id, { topic: [":drafts", copy], "work-id": randomUUID(), outbox });
  const late = (await bea.next(answer))["draft-id"] as string;
  expect(lookup((await head(late, bea)).document.paragraphs, first)?.content?.t).toMatch(/^late /);
  expect((await bea.query(":drafts", main)).status).toBe(404);
});

test("a merge takes a decision on each of thousands of paragraphs", async () => {
  const { main, first, fork, run } = await sharedScript();
  const copy = await fork();
  const paragraphs = Array.from({ length: 5000 }, (_, k) =>
    newParagraph(":action", { content: { t: `Line ${k}.` } }),
  );
  await edit(copy, [[[":insert-paragraphs-after", { paragraphs, "after-paragraph-id": first }]]]);
  const decisions = dict(
    paragraphs.map(({ id }) => [[id, ":insert"], { action: ":drop", "change-id": null }] as const),
  );
  const before = (await head(main)).document["paragraph-order"];
  await run(copy, "done", { decisions });
  expect((await head(main)).document["paragraph-order"]).toEqual(before);
});

test("late edits of a merged copy bring back nothing that was discarded, but what they are about", async () => {
  const { main, first, second, fork, run } = await sharedScript();
  const copy = await fork();
  const wording = async () => orderParagraphs(await head(main)).map(({ content }) => content?.t);
  const [a, b, ...rest] = await wording();
  const paragraphs = ["Discarded.", "Taken up."].map((t) => newParagraph(":action", { content: { t } }));
  await write(copy, first, "discarded ");
  ada.send(":editor/opss", {
    topic: [":drafts", copy],
    "base-id": (await head(copy))["change-id"],
    "envelope-id": randomUUID(),
    opss: [[[":insert-paragraphs-after", { paragraphs, "after-paragraph-id": second }]]],
  });
  await ada.next(":backend/ack");
  await run(copy, "done", { strategy: { conflicts: ":drop", changes: ":drop" } });
  const buffer = [...typing(second, "late "), ...typing(paragraphs[1]!.id, "Late. ")];
  ada.send(":editor/fork", {
    topic: [":drafts", copy],
    outbox: { "base-id": (await head(copy))["change-id"], buffer },
  });
  await run(String((await ada.next(":backend/forked"))["draft-id"]), "done");
  expect(await wording()).toEqual([a, `late ${b}`, "Late. Taken up.", ...rest]);
});

test("a copy's comments pass to the main draft, and its brief doesn't", async () => {
  const { main, first, fork, run } = await sharedScript();
  const copy = await fork({ invitees: [{ email: "bea@example.com" }], "welcome-notes": "Be brief." });
  const { document } = await head(copy);
  const [line] = orderParagraphs({ document }, childOrder(document.notes![0]!));
  expect(line?.content?.t).toBe("Be brief.");
  await write(copy, line!.id, "Do ");
  await write(copy, first, "Red door");
  const info = { paragraphs: [highlightCopy(first, "Red door", [0, 3])] };
  const ask = async (client: TestClient, t: string, visibility = ":public") => {
    client.send(":editor/comment-new", {
      id: randomUUID(),
      topic: [":drafts", copy],
      content: { t },
      info,
      visibility,
    });
    await client.next(":comments/stored");
  };
  await ask(ada, "Why?");
  await ask(bea, "Look it up", ":private");
  await run(copy, "done", { "resolve-comments?": true });
  // What her list tells of them leads to the main draft from now on.
  await bea.next(":notifications/fetch-current");
  // She hadn't heard of the merge yet.
  await ask(bea, "Who?");

  expect((await head(main)).document.notes ?? []).toEqual(document.notes!.slice(1));
  const answer = await bea.ask([":comments/for-draft", { "draft-id": main }], [":comments/for-draft", main]);
  // They are kept by their ids, in no order.
  const comments = answer["comments"] as readonly CommentRecord[];
  expect(comments).toHaveLength(3);
  expect(comments.filter(isOpenRoot).map(({ content }) => content.t)).toContain("Look it up");
  expect(comments).toEqual(
    expect.arrayContaining([
      expect.objectContaining({
        content: { t: "Why?" },
        "paragraph-id": first,
        "resolved-at": expect.any(Date),
      }),
      expect.objectContaining({ content: { t: "Who?" }, "paragraph-id": first, "draft-id": main }),
    ]),
  );
});
