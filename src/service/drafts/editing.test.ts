/*
 * Runs a service with two connected clients, Ada and Bea, and checks what it answers when they
 * edit the same drafts. Ada owns the scripts, and Bea gets in by invitation. The tests share the
 * service and both clients but start from a new script, so change ids can be predicted: a fresh
 * draft stands at 1. Edits travel as envelopes that name the change they are based on, and the
 * results are read from the acknowledgements, from what the other client hears, or by opening the
 * draft again.
 */
import { randomUUID } from "node:crypto";
import { type Dict, equal, lookup, type Path } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, mainOrder, type Paragraph } from "@model/document/paragraph";
import { makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { exchangeDualOps } from "@model/operations/making/dual-ops";
import type { DocumentOperation } from "@model/operations/types";
import { field, newScript, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let bea: TestClient;
// Both clients must be connected before the first test, since the tests send over their channels
// at once.
beforeAll(async () => {
  service = await testService();
  ada = await signedUp(service, "Ada");
  bea = await signedUp(service, "Bea");
  await ada.connected();
  await bea.connected();
});
// Messages that a test left unread are dropped, so they don't mix with those of the next one.
afterEach(() => {
  ada.received.length = 0;
  bea.received.length = 0;
});
// The clients close before the service they are connected to.
afterAll(async () => {
  ada.close();
  bea.close();
  await service.close();
});

type Opened = { readonly document: Document; readonly "change-id": number };

/**
 * Asks for the draft as a window would and picks its entry out of the answer. Undefined means that
 * the answer has no such entry, which the tests expect where the client has no right to read.
 */
async function open(client: TestClient, draft: string): Promise<Opened | undefined> {
  client.send(":editor/open", { topic: [":drafts", draft], "open-id": randomUUID() });
  const { data } = await client.next(":backend/opened");
  return lookup(data as Dict<Path, unknown>, [":drafts", draft]) as Opened | undefined;
}

/**
 * Lets Bea into Ada's draft through a link. The answer to the creation names the invitation's id
 * in one place and holds its token in another, under that id. Bea looks at the invitation before
 * she accepts it, so both requests are checked on the way.
 */
async function invite(draft: string, role: string): Promise<void> {
  const { body } = await ada.mutate(":invitations/create", { "link?": true, role, "draft-id": draft });
  const id = field(field(body, "then-params"), "invitation-id") as string;
  const token = (
    lookup(field(body, "state-updates") as Dict<Path, unknown>, [":invitations", id]) as { token: string }
  ).token;
  expect(await bea.ask([":invitations/by-token", token])).toMatchObject({ info: { inviter: "Ada", role } });
  expect((await bea.mutate(":invitations/accept", { token })).status).toBe(200);
}

/**
 * Makes the operation that inserts the text at position p of a paragraph; nothing is deleted.
 */
const typed = (paragraph: string, p: number, i: string): DocumentOperation => [
  ":change-content",
  { "paragraph-id": paragraph, change: [{ p, i }] },
];

/**
 * Each call draws a new envelope id. To send the same edit again, a test has to keep the object
 * and reuse it, as a second call would count as another edit. The operations go out as a single
 * list.
 */
const envelope = (draft: string, base: number, ...ops: readonly DocumentOperation[]) => ({
  topic: [":drafts", draft],
  "envelope-id": randomUUID(),
  "base-id": base,
  opss: [ops],
});

const textOf = (opened: Opened | undefined, paragraph: string): string | undefined =>
  lookup(opened?.document.paragraphs, paragraph)?.content?.t;

test("two writers see each other and each other's text; a repeated envelope is answered, not applied", async () => {
  const { draft } = await newScript(ada);
  // Bea hasn't been invited yet, so she gets no document.
  expect(await open(bea, draft)).toBeUndefined();
  await invite(draft, "author");
  const opened = (await open(ada, draft))!;
  const paragraph = opened.document["paragraph-order"][1]!;
  expect(opened["change-id"]).toBe(1);

  // Ada joins first, otherwise she wouldn't be there to hear that Bea has joined.
  ada.send(":editor/join", { topic: [":drafts", draft], "base-id": 1 });
  expect(await ada.next(":backend/subscribed")).toMatchObject({
    "change-id": 1,
    opss: [],
    "tracking-base-id": null,
  });
  bea.send(":editor/join", { topic: [":drafts", draft], "base-id": 1 });
  const { sessions } = await bea.next(":backend/subscribed");
  const joined = await ada.next(":backend/collab-joined");
  // Bea is told of the others only, so the one session is Ada's.
  expect([...(sessions as Iterable<unknown>)]).toHaveLength(1);

  const sent = envelope(draft, 1, typed(paragraph, 0, "Hello"));
  ada.send(":editor/opss", sent);
  expect(await ada.next(":backend/ack")).toMatchObject({
    "envelope-id": sent["envelope-id"],
    "change-id": 2,
    opss: [],
    "ordered-opss": sent.opss,
  });
  expect(await bea.next(":backend/remote-ops")).toMatchObject({
    "base-id": 1,
    "change-id": 2,
    opss: sent.opss,
  });

  // Based on change 2, in which "Hello" has its five letters, so position 5 is the end of the
  // text.
  const next = envelope(draft, 2, typed(paragraph, 5, "!"));
  bea.send(":editor/opss", next);
  await bea.next(":backend/ack");
  // The same envelope with its old base of 1. Ada is told only of Bea's "!" as missed, while the
  // ordered list also has her own edit. Had it been applied again, the head would be 4 instead of
  // 3.
  ada.send(":editor/opss", { ...sent, "join?": true });
  expect(await ada.next(":backend/ack")).toMatchObject({
    "change-id": 3,
    opss: next.opss,
    "ordered-opss": [...sent.opss, ...next.opss],
    "joined?": true,
  });
  expect(textOf(await open(bea, draft), paragraph)).toBe("Hello!");

  // Ada hears of the departure with the same data as of the arrival. Waiting for Bea's new
  // connection leaves her usable for the tests that follow.
  bea.channel!.disconnect();
  expect(await ada.next(":backend/collab-left")).toEqual(joined);
  await bea.connected();
});

// In parts, the answer to the second of two such edits takes half a minute for 50,000 texts, and nobody else gets one.
test("the answer to a letter comes in parts where a word was replaced everywhere, that to a like edit whole", async () => {
  const { draft } = await newScript(ada);
  await invite(draft, "author");
  const paragraphs = Array.from({ length: 6000 }, () => newParagraph(":action", { content: { t: "old" } }));
  const insertion = { path: mainOrder, "after-paragraph-id": null, paragraphs };
  // Every text gets its own operation, 6000 in one envelope. Base 2 is the draft after the
  // insertion, which was change 2.
  const replaced = (i: string) => envelope(draft, 2, ...paragraphs.map(({ id }) => typed(id, 0, i)));
  ada.send(":editor/opss", envelope(draft, 1, [":insert-paragraphs-after", insertion]));
  ada.send(":editor/opss", replaced("very "));
  await ada.next(":backend/ack");
  await ada.next(":backend/ack");
  // Gives the base that the acknowledgement builds on. It is later than the base sent if the
  // missed changes went ahead as messages of their own.
  const answerTo = async (sent: object) => {
    bea.send(":editor/opss", { ...sent, "in-parts?": true });
    return (await bea.next(":backend/ack"))["base-id"];
  };
  // The replacement was logged in parts of 500 operations, so 6000 make 12 changes, 3 to 14. One
  // letter against 12 changes is few pairs, so these go ahead one by one and the answer starts
  // from 2 + 12 = 14.
  expect(await answerTo(envelope(draft, 2, typed(paragraphs[0]!.id, 3, "er")))).toBe(14);
  // Now 13 changes came before, the 12 parts and the letter. Against 6000 operations that makes
  // 78,000 pairs, more than the 50,000 allowed in one turn, so the answer comes whole and keeps
  // base 2.
  expect(await answerTo(replaced("too "))).toBe(2);
});

test("a word that is replaced in 1200 texts comes to co-writers in parts, and once", async () => {
  const { draft } = await newScript(ada);
  await invite(draft, "author");
  const paragraphs = Array.from({ length: 1200 }, () => newParagraph(":action", { content: { t: "old" } }));
  const insertion = { path: mainOrder, "after-paragraph-id": null, paragraphs };
  ada.send(":editor/opss", envelope(draft, 1, [":insert-paragraphs-after", insertion]));
  await ada.next(":backend/ack");
  // Bea joins after the insertion, so what she hears from here on is the replacement alone.
  bea.send(":editor/join", { topic: [":drafts", draft], "base-id": 2 });
  await bea.next(":backend/subscribed");

  const replacement = envelope(draft, 2, ...paragraphs.map(({ id }) => typed(id, 0, "very ")));
  // The second round sends the envelope again, under the same id. Its answer has to be the same:
  // head 5 and 1200 operations, not 2400.
  for (const sent of [replacement, { ...replacement, "join?": true }]) {
    ada.send(":editor/opss", sent);
    const answer = await ada.next(":backend/ack");
    expect(answer).toMatchObject({ "change-id": 5, opss: [] });
    expect((answer["ordered-opss"] as unknown[]).flat()).toHaveLength(1200);
  }
  // 1200 operations make parts of 500, 500 and 200. Each part is based on the change before it, so
  // a client can apply them in turn from 2 to 5.
  for (const [base, count] of [
    [2, 500],
    [3, 500],
    [4, 200],
  ] as const) {
    const part = await bea.next(":backend/remote-ops");
    expect(part).toMatchObject({ "base-id": base, "change-id": base + 1 });
    expect((part["opss"] as unknown[]).flat()).toHaveLength(count);
  }
  // The last paragraph belongs to the last part, and a replacement applied twice would read "very
  // very old".
  expect(textOf(await open(bea, draft), paragraphs[1199]!.id)).toBe("very old");
});

test.each(["before", "after"])(
  "words typed in a speech %s the service hears of its dual dialogue stand in that",
  async (when) => {
    const { draft } = await newScript(ada);
    await invite(draft, "author");
    const paragraphs = [":character", ":dialogue"].map((kind) => ({
      id: randomUUID(),
      kind,
      content: { t: kind === ":character" ? "NORA" : "Late again." },
    })) as readonly Paragraph[];
    const [dual] = makeDualDialogue(paragraphs)!;
    const place = { path: mainOrder, "after-paragraph-id": null };
    ada.send(":editor/opss", envelope(draft, 1, [":insert-paragraphs-after", { ...place, paragraphs }]));
    await ada.next(":backend/ack");
    // Both edits are based on change 2, so whichever arrives second has to be rebased over the
    // other. Ada types into the single speech, and Bea exchanges the two paragraphs for one dual
    // dialogue.
    const edits = [
      () => ada.send(":editor/opss", envelope(draft, 2, typed(paragraphs[1]!.id, 4, "r"))),
      () => bea.send(":editor/opss", envelope(draft, 2, ...exchangeDualOps(place, paragraphs, [dual]))),
    ];
    const clients = [ada, bea];
    // Waiting for each acknowledgement fixes the order in which the service takes the edits: Ada's
    // first for "before", Bea's first for "after".
    for (const at of when === "before" ? [0, 1] : [1, 0]) {
      edits[at]!();
      await clients[at]!.next(":backend/ack");
    }
    // An "r" at position 4 of "Late again." gives "Later again.", read from the dual dialogue and
    // not from the speech it replaced.
    expect(textOf(await open(ada, draft), dual.id)).toBe("Later again.");
  },
);

test("who writes on in a draft while a co-writer pastes a novel finds both, also after a new start", async () => {
  const { draft } = await newScript(ada);
  await invite(draft, "author");
  const first = (await open(ada, draft))!.document["paragraph-order"][0]!;
  const paragraphs = Array.from({ length: 8000 }, (_, k) =>
    newParagraph(":action", { content: { t: `${k}` } }),
  );
  const insertion = { path: mainOrder, "after-paragraph-id": first, paragraphs };
  const pasted = envelope(draft, 1, [":insert-paragraphs-after", insertion]);
  // Sent without waiting for the answer, so that Bea's letters arrive while the service may still
  // be busy with the paste.
  ada.send(":editor/opss", pasted);
  for (let k = 0; k < 10; k++) {
    // Each letter is still based on change 1 and goes to the start of the text. As they are all
    // "x", the result doesn't depend on their order.
    bea.send(":editor/opss", envelope(draft, 1, typed(first, 0, "x")));
    await bea.next(":backend/ack");
    bea.received.length = 0;
  }
  await ada.next(":backend/ack");
  const now = (await open(bea, draft))!;
  expect(textOf(now, first)).toBe("x".repeat(10));
  // The paste was to follow the first paragraph, so its 8000 ids fill places 1 to 8000, unbroken
  // and in order.
  expect(now.document["paragraph-order"].slice(1, 8001)).toEqual(paragraphs.map(({ id }) => id));

  await service.restart();
  for (const client of [ada, bea]) await client.connected();
  // The envelope must be known even after the restart. The head stays at 12: the start at 1, ten
  // letters and the paste. A second application would add another change.
  ada.send(":editor/opss", pasted);
  expect(await ada.next(":backend/ack")).toMatchObject({ "change-id": 12 });
  expect(equal((await open(bea, draft))!.document, now.document)).toBe(true);
});

test("rights are looked up for every message", async () => {
  const { draft, script } = await newScript(ada);
  await invite(draft, "readonly");
  const opened = (await open(bea, draft))!;
  const paragraph = opened.document["paragraph-order"][0]!;
  // A reader's edit is refused, but the answer says that she may still read, and the draft stays
  // at change 1.
  bea.send(":editor/opss", envelope(draft, 1, typed(paragraph, 0, "x")));
  expect(await bea.next(":backend/access-refused")).toMatchObject({ "may-read?": true });
  expect((await open(ada, draft))!["change-id"]).toBe(1);

  expect(
    (await bea.mutate(":scripts/update", { "script-id": script, fields: { title: "Mine" } })).status,
  ).toBe(422);
  // Bea can see this script, so what she may not do to it gets 422. For a script she has no part
  // in, the requests below get 404, as if it didn't exist.
  expect((await bea.mutate(":scripts/delete", { "script-id": script })).status).toBe(422);
  const other = await newScript(ada);
  // Functions rather than promises, so that each request starts only after the one before has been
  // answered.
  for (const request of [
    () => bea.query(":scripts", other.script),
    () => bea.query(":drafts", other.draft),
    () => bea.query(":snapshots/for-draft", other.draft),
    () => bea.mutate(":scripts/update", { "script-id": other.script, fields: { title: "Mine" } }),
    () => bea.mutate(":invitations/create", { "link?": true, "script-id": other.script }),
    () => bea.post("/scripts", { "script-id": other.script, title: "Copy" }),
  ])
    expect((await request()).status).toBe(404);

  // Taken away while the draft is open.
  bea.send(":editor/join", { topic: [":drafts", draft], "base-id": 1 });
  // The subscription has to stand before the right is taken away, as the test is about a draft
  // that is already open.
  await bea.next(":backend/subscribed");
  const { collaborators } = await grantsOf(draft);
  await ada.mutate(":collaborators/remove", { "collaborator-id": collaborators.find((id) => id !== "")! });
  // This arrives without Bea sending anything: the removal itself reaches her open draft.
  expect(await bea.next(":backend/access-refused")).toMatchObject({ "may-read?": false });
  expect(await open(bea, draft)).toBeUndefined();
});

/**
 * Lists the draft's collaborators other than its owner. The draft's info has just the ids, so
 * their roles are looked up in the answer to a query for the draft.
 */
async function grantsOf(draft: string): Promise<{ readonly collaborators: readonly string[] }> {
  const info = await ada.ask([":draft-infos", draft]);
  const ids = info["collab-ids"] as readonly string[];
  const { body } = await ada.query(":drafts", draft);
  const own = ids.filter(
    (id) =>
      (lookup(body as Dict<Path, unknown>, [":collaborators", id]) as { role: string }).role !== "owner",
  );
  return { collaborators: own };
}

/**
 * These values are made before any draft exists. The test below exchanges the ids where an
 * operation has to refer to a paragraph that is really there.
 */
const id = randomUUID();
const action = { id, kind: ":action", content: { t: "" } };
/**
 * Has an id of its own, so the test can turn it into a paragraph that already stands in the draft,
 * while the one above stays new.
 */
const standing = { ...action, id: randomUUID() };
const change = [{ p: 0, i: "x" }];

test.each<[string, unknown]>([
  ["a whole new document", [":start-with", { document: {} }]],
  ["an unknown kind", [":delete-everything", {}]],
  [
    "a path into the account",
    [":insert-paragraphs-after", { paragraphs: [action], path: [":current-account", ":x"] }],
  ],
  [
    "a path to a paragraph",
    [":insert-paragraphs-after", { paragraphs: [action], path: [":document", ":paragraphs", id] }],
  ],
  ["a paragraph without a UUID", [":insert-paragraphs-after", { paragraphs: [{ ...action, id: "x" }] }]],
  [
    "a move out of the document",
    [":paragraphs/move", { "paragraph-ids": [id], "from-path": [":desk", ":script-ids"] }],
  ],
  ["a new id for a paragraph", [":set-fields", { "paragraph-id": id, to: { id: "other" } }]],
  ["all paragraphs at once", [":set-fields", { to: { paragraphs: {} } }]],
  ["a negative position", [":change-content", { "paragraph-id": id, change: [{ p: -1, i: "x" }] }]],
  ["text as a number", [":change-content", { "paragraph-id": id, change: [{ p: 0, i: 5 }] }]],
  ["no operation", "hello"],
  [
    "a number as a paragraph's text",
    [":insert-paragraphs-after", { paragraphs: [{ ...action, content: { t: 5 } }] }],
  ],
  [
    "marks beyond the text",
    [
      ":set-fields",
      { "paragraph-id": id, to: { content: { t: "a", ms: [{ start: 0, end: 9, marks: { b: true } }] } } },
    ],
  ],
  ["a text that is nothing", [":set-fields", { "paragraph-id": id, to: { content: null } }]],
  [
    "a map as a mark",
    [":change-content", { "paragraph-id": id, change: [{ p: 0, i: "x", m: { link: {} } }] }],
  ],
  ["a paragraph that loses its kind", [":set-fields", { "paragraph-id": id, unset: [":kind"] }]],
  ["a text that loses its letters", [":set-fields", { "paragraph-id": id, unset: [[":content", ":t"]] }]],
  ["typing into an order", [":change-content", { "paragraph-id": id, field: ":alts", change }]],
  ["pages without lines", [":set-fields", { to: { format: { page: { lines: 0 } } } }]],
  ["an outline that is none", [":set-fields", { to: { outline: { beats: "all" } } }]],
  ["text that isn't there", [":change-content", { "paragraph-id": id, change: [{ p: 3, d: "gone" }] }]],
  [
    "a missing place",
    [":insert-paragraphs-after", { paragraphs: [action], "after-paragraph-id": randomUUID() }],
  ],
  ["a paragraph that is there already", [":insert-paragraphs-after", { paragraphs: [standing] }]],
  [
    "a paragraph's second place in one order",
    [":insert-paragraphs-after", { paragraphs: [standing], "only-refs?": true }],
  ],
])("refuses %s", async (_, operation) => {
  const { draft } = await newScript(ada);
  const { document } = (await open(ada, draft))!;
  const own = document["paragraph-order"][0]!;
  // Only the exact key "paragraph-id" is matched, so the new paragraphs keep their id. Without the
  // exchange, many rows would be refused merely because their paragraph is missing, and not for
  // the reason they name. Going through JSON also means that a row can hold only what JSON can.
  const named = JSON.parse(
    JSON.stringify(operation)
      .replace(`"paragraph-id":"${id}"`, `"paragraph-id":"${own}"`)
      .replace(standing.id, own),
  );
  ada.send(":editor/opss", envelope(draft, 1, named));
  // A refused edit is answered with a request to fork, and the change id below shows that nothing
  // was written.
  await ada.next(":backend/request-fork");
  expect((await open(ada, draft))!["change-id"]).toBe(1);
});

test("what a co-writer's client would run is taken out of an operation", async () => {
  const { draft } = await newScript(ada);
  const paragraph = (await open(ada, draft))!.document["paragraph-order"][0]!;
  // What has to be left of the operation. "undo?" stays, while "remote?" and "then", added below,
  // must go.
  const sent = { "paragraph-id": paragraph, change, "undo?": true };
  ada.send(
    ":editor/opss",
    envelope(draft, 1, [":change-content", { ...sent, "remote?": true, then: [":logout"] } as never]),
  );
  // The whole list is compared, so a key that slipped through would fail the test.
  expect((await ada.next(":backend/ack"))["ordered-opss"]).toEqual([[[":change-content", sent]]]);
});

test("an outbox that fits nowhere becomes one copy of the draft, whatever happens to the answer", async () => {
  const { draft, script } = await newScript(ada);
  const paragraph = (await open(ada, draft))!.document["paragraph-order"][1]!;
  // The buffer follows the envelope in flight. Position 99 lies far beyond the text, so that step
  // can't be applied, but the one after it can: " words" at 4, right behind "Kept".
  const outbox = {
    "base-id": 1,
    "in-flight": envelope(draft, 1, typed(paragraph, 0, "Kept")),
    buffer: [[typed(paragraph, 99, "impossible")], [typed(paragraph, 4, " words")]],
  };
  const copies = [];
  // The same outbox twice, as from a client that never got the first answer. Both times it has to
  // be given the same copy.
  for (const _ of [1, 2]) {
    ada.send(":editor/fork", { topic: [":drafts", draft], outbox });
    copies.push((await ada.next(":backend/forked"))["draft-id"]);
  }
  expect(copies[0]).toBe(copies[1]);
  expect(textOf(await open(ada, copies[0] as string), paragraph)).toBe("Kept words");
  // The draft itself and one copy.
  expect((await ada.ask([":scripts", script]))["draft-ids"]).toHaveLength(2);
});
