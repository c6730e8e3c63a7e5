// One account sends whatever the service takes, as large as it takes it, again and again. Meanwhile somebody else writes.
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import { Worker } from "node:worker_threads";
import { dict, encode, type Keyword } from "@model/data";
import { makeScript } from "@model/document/fixtures";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { socketPath } from "@model/product/realtime-protocol";
import { servedIds } from "@service/requests/registry";
import "@service/features";
import { typing } from "@service/test-belongings";
import { type Answer, newScript, type TestClient } from "@service/test-client";
import type { Product } from "../../product";
import { type Payload, payloadFor, twoWriters, type World, worldOf } from "./requests";

type LongWorld = World & { readonly paragraphs: readonly Paragraph[] };

/** Of the draft that everything is about. */
const PARAGRAPHS = 60_000;
export const AT_ONCE = 20;
export const LONGEST_MS = 1000;
const PATIENCE_MS = 60_000;

const many = <Item>(count: number, item: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => item(index));
const words = (letters: number) => "word ".repeat(letters / 5);
const idsOf = ({ paragraphs }: LongWorld) => paragraphs.map(({ id }) => id);
const newLines = (count: number) =>
  many(count, () => newParagraph(":action", { content: { t: words(100) } }));
const inserted = (paragraphs: readonly Paragraph[], ...order: readonly Keyword[]) => [
  ":insert-paragraphs-after",
  { path: order.length > 0 ? [":document", ...order] : mainOrder, paragraphs },
];
const outbox = () => ({ outbox: { "base-id": 1, buffer: [[inserted(newLines(5000))]] } });
const template = () => ({ description: randomUUID(), template: { "main-order": newLines(20_000) } });
const notifications = () => ({ "notification-ids": many(6000, () => randomUUID()) });

/** What an action or message brings besides the ids of the account's things and long texts. */
const heaviest: Readonly<Record<Keyword, (world: LongWorld) => Payload>> = {
  ":account/update-settings": () => ({ changes: many(60_000, (k) => ({ p: [`:k${k}`], v: 1 })) }),
  ":scripts/update": () => ({ "info-changes": dict(many(9000, (k) => [`:key-${k}`, 1] as const)) }),
  ":scripts/set-status": () => ({
    assigned: many(30_000, () => "a"),
    "assigned-from": many(30_000, () => "b"),
  }),
  ":notifications/mark-seen": notifications,
  ":notifications/archive": notifications,
  ":reviews/create": (world) => ({
    "paragraph-ids": idsOf(world),
    "based-on": undefined,
    "snapshot-id": undefined,
    "full?": false,
    context: words(1000),
  }),
  ":templates/new-outline": template,
  ":templates/new-notes": template,
  ":table-read/read-through": (world) => ({ "paragraph-ids": idsOf(world) }),
  ":table-read/generate": (world) => ({ "paragraph-ids": idsOf(world).slice(0, 100) }),
  ":editor/comment-new": ({ paragraphs }) => ({
    id: randomUUID(),
    content: { t: words(20_000) },
    info: { paragraphs: many(100, (k) => ({ id: paragraphs[k]!.id, content: { t: words(9000) } })) },
    "change-id": 1,
  }),
  ":merge/decide": (world) => ({
    "main-change-id": 1,
    decisions: dict(idsOf(world).map((id) => [[id, ":content"], { kind: ":main" }] as const)),
  }),
  ":merge/mark-seen": (world) => ({ seen: dict(idsOf(world).map((id) => [id, 1] as const)) }),
  ":editor/opss": () => ({ opss: [[inserted(newLines(5000))]] }),
  ":editor/fork": outbox,
  ":editor/left-work": outbox,
  ":editor/upload-remote-images": () => ({ paragraphs: newLines(5000) }),
};

/** These would end the flood, or take away what it is about. */
export const isLast = (id: Keyword): boolean =>
  /^:accounts?\/(delete|edit|change-email|login-token)|crash|(delete|archived?|remove|revoke|leave)$/.test(
    id,
  );

const longPayload = (id: Keyword, world: LongWorld): Payload => ({
  ...payloadFor(id, world),
  ...(heaviest[id]?.(world) ?? { content: { t: words(20_000) }, text: words(100_000) }),
});

/** The draft with these lines behind very long ones, thousands of people in its outline, and a long history. */
async function withLines(
  world: World,
  client: TestClient,
  paragraphs: readonly Paragraph[],
): Promise<LongWorld> {
  const envelope = await typing(client, String(world.ids["draft-id"]), "x");
  let base: unknown = envelope["base-id"];
  const edit = async (...operations: unknown[]) => {
    client.send(":editor/opss", {
      ...envelope,
      "envelope-id": randomUUID(),
      "base-id": base,
      opss: [operations],
    });
    base = (await client.next(":backend/ack", PATIENCE_MS))["change-id"];
  };
  client.received.length = 0;
  const texts = [words(100_000), ...["-", " ", "a", "("].map((sign) => `é${sign.repeat(100_000)}`)];
  const long = texts.map((t) => newParagraph(":action", { content: { t } }));
  const people = many(5000, (k) => newParagraph(":outline/character", { title: { t: `Person ${k}` } }));
  const lines = paragraphs.map((paragraph) => ({ ...paragraph, "beat-id": undefined }));
  await edit(inserted([...long, ...lines]), inserted(people, ":outline", ":characters"));
  for (let k = 0; k < 100; k++) {
    const pasted = newLines(500);
    await edit(inserted(pasted));
    await edit([":remove-paragraphs-after", { path: mainOrder, paragraphs: pasted }]);
  }
  return { ...world, paragraphs };
}

/** After all messages that the client has sent. */
export async function allHandled(client: TestClient): Promise<void> {
  client.send(":authorization/invalidate-topic-cache", { "request-id": randomUUID() });
  await client.next(":backend/authorization-cache-invalidated", PATIENCE_MS);
}

/** Somebody else who types. Gives how long each letter has waited for its acknowledgement. */
export async function typist(client: TestClient, { url, pid }: Product) {
  const { "base-id": base, ...letter } = await typing(client, (await newScript(client)).draft, "x");
  const workerData = {
    url,
    pid,
    path: socketPath,
    auth: { "csrf-token": client.csrfToken, "auth-token": client.authToken },
    base,
    letter: encode([":editor/opss", { ...letter, "envelope-id": "ENVELOPE", "base-id": "BASE" }]),
  };
  // A benchmark runs in the project's folder.
  const thread = new Worker("./test/monkey/tables/typist.js", { workerData });
  const waits: number[] = [];
  thread.on("message", (wait: number) => waits.push(wait));
  const next = () => once(thread, "message");
  await next();
  return {
    /** The longest wait until the work is done, and of the letters after it. */
    async longestWait(work: () => Promise<unknown>): Promise<number> {
      waits.length = 0;
      await work();
      for (let k = 0; k < 3; k++) await next();
      return Math.max(...waits);
    },
    end: () => thread.terminate(),
  };
}

/** Queries take an id of one kind or another, or several; the most comes for this. */
async function longestArgument(client: TestClient, id: Keyword, world: LongWorld): Promise<unknown> {
  const tried = [...new Set(Object.values(world.ids)), longPayload(id, world)].map(async (argument) => {
    const { status, body } = await client.query(id, argument);
    return { argument, length: status === 200 ? encode(body).length : 0 };
  });
  const answered = await Promise.all(tried);
  return answered.reduce((best, next) => (next.length > best.length ? next : best)).argument;
}

/** One that is kept may be closed while a long payload is made. */
export const NEW_LINE = { connection: "close" };

/** What sends one of them once, by its name. */
type Row = readonly [id: Keyword, send: () => Promise<Answer | undefined>];

function rowsOf(eve: TestClient, world: LongWorld): readonly Row[] {
  const { queries, actions, messages } = servedIds();
  return [
    ...queries.map((id): Row => {
      let longest: Promise<unknown> | undefined;
      return [
        id,
        async () => {
          longest ??= longestArgument(eve, id, world);
          return eve.query(id, await longest);
        },
      ];
    }),
    ...actions
      .filter((id) => !isLast(id))
      .map((id): Row => {
        const ask = () => ({ mutation: [id, longPayload(id, world)] });
        return [id, () => eve.post("/data", ask(), NEW_LINE)];
      }),
    ...messages.map((id): Row => [id, async () => void eve.send(id, longPayload(id, world))]),
  ];
}

/** Tells how long each keeps others waiting, and gives how many do so for more than a second. */
export async function floods(product: Product, only: string): Promise<number> {
  // First, since it takes long, and idle lines would be closed meanwhile.
  const paragraphs = orderParagraphs(makeScript({ paragraphs: PARAGRAPHS }));
  const [ada, eve] = await twoWriters(product);
  const world = await withLines(await worldOf(ada, eve), eve, paragraphs);
  // Whole documents come back, of which nobody reads more than the last.
  eve.onMessage = () => eve.received.splice(0, eve.received.length - 1);
  const { longestWait, end } = await typist(ada, product);
  const rows = rowsOf(eve, world).filter(([id]) => new RegExp(only).test(id));
  const refused: Keyword[] = [];
  const slow: Keyword[] = [];
  for (const [id, send] of rows) {
    const flood = async () => {
      const first = await send();
      if (first && first.status !== 200) refused.push(id);
      await Promise.all(many(AT_ONCE, send));
      await allHandled(eve);
    };
    const measure = () =>
      longestWait(() =>
        // Wrong codes are answered late on purpose.
        Promise.race([flood(), sleep(PATIENCE_MS)]).catch((error: unknown) =>
          console.log(`${id}: ${String(error).slice(0, 100)} ${String((error as Error).cause)}`),
        ),
      );
    let wait = await measure();
    // What is slow only once was another's work, such as that of the row before.
    if (wait > LONGEST_MS) wait = Math.min(wait, await measure());
    if (wait > LONGEST_MS) slow.push(id);
    console.log(`${id}: ${Math.round(wait)} ms`);
  }
  await end();
  eve.close();
  console.log(`Refused, so not tried at length: ${[...new Set(refused)].join(" ") || "none"}`);
  console.log(`Keep others waiting: ${slow.join(" ") || "none"} (of ${rows.length})`);
  return slow.length;
}
