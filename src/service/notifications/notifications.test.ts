import { randomUUID } from "node:crypto";
import type { Notification } from "@model/notifications/kinds";
import { plainSentence } from "@model/notifications/sentence";
import { textIn } from "@model/texts/texts";
import { openStore } from "@service/storage/store";
import { mailsTo, newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test, vi } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let readers = 0;

beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  service = await testService();
  ada = await signedUp(service, "Ada");
  await ada.connected();
});

afterAll(async () => {
  vi.useRealTimers();
  ada.close();
  await service.close();
});

const listOf = async (client: TestClient) =>
  (await client.ask([":notifications/current"]))["notifications"] as Notification[];
const told = async (client: TestClient) =>
  (await listOf(client)).map(({ action }) => plainSentence(action, textIn()));

const set = (client: TestClient, p: readonly string[], v: unknown) =>
  client.mutate(":account/update-settings", { changes: [{ p: [":notifications", ...p], v }] });

/** Ada's script "Pilot", shared with somebody new. */
async function pilot() {
  const { script, draft } = await newScript(ada, { title: "Pilot" });
  const name = `Reader${++readers}`;
  const reader = await signedUp(service, name);
  await share(ada, reader, { "script-id": script });
  const readerId = (await reader.ask([":current-account"]))["id"];
  async function comment(t: string, fields: object = {}): Promise<string> {
    const ms = t.startsWith(" ") ? [{ start: 0, end: 1, marks: { mention: readerId } }] : [];
    ada.send(":editor/comment-new", {
      id: randomUUID(),
      topic: [":drafts", draft],
      content: { t, ms },
      ...fields,
    });
    return ((await ada.next(":backend/comments"))["comments"] as { id: string }[])[0]!.id;
  }
  return { script, draft, name, reader, comment };
}

test("a comment is told once to each of the others, and only for as long as they can see it", async () => {
  const { name, reader, comment } = await pilot();
  expect((await told(ada))[0]).toBe(`${name} joined Pilot`);
  const plain = await comment("Plain");
  const mention = await comment("  look");
  await comment("Mine", { visibility: ":private" });
  expect((await told(reader)).sort()).toEqual([
    'Ada commented "Plain" on Pilot',
    `Ada mentioned you in a comment "@${name} look" on Pilot`,
  ]);
  for (const isOn of [true, false, true])
    await reader.mutate(":comments/toggle-reaction", { "comment-id": plain, emoji: "💯", "on?": isOn });
  expect(await told(ada)).toEqual([
    `${name} reacted 💯 to your comment "Plain" on Pilot`,
    `${name} joined Pilot`,
  ]);
  await ada.mutate(":comments/delete", { "comment-id": plain });
  await ada.mutate(":comments/set-visibility", { "comment-id": mention, visibility: ":private" });
  expect(await told(reader)).toEqual([]);
});

test("the script's choice comes before the account's, and a chat waits until its first message is seen", async () => {
  const { script, reader, comment } = await pilot();
  await set(reader, [":disabled"], ":all");
  await set(reader, [":scripts", script, ":disabled"], ":all-but-mentions");
  await comment("Plain");
  await comment("  look");
  expect(await told(reader)).toHaveLength(1);
  await set(reader, [":scripts", script, ":disabled"], ":none");
  const chat = await comment("", { info: { "chat?": true } });
  for (const message of ["One", "Two"]) await comment(message, { "reply-to": chat });
  const ids = (await listOf(reader)).map(({ id }) => id);
  expect(ids).toHaveLength(2);
  await ada.mutate(":notifications/archive", { "notification-ids": ids });
  await reader.mutate(":notifications/mark-seen", { "notification-ids": ids });
  await comment("Three", { "reply-to": chat });
  expect((await listOf(reader)).map((each) => Boolean(each["seen-at"]))).toEqual([false, true, true]);
  // Whoever reads the chat itself needs no list that tells of it.
  await reader.mutate(":comments/mark-read", { "comment-id": chat, serial: Date.now() });
  await comment("Four", { "reply-to": chat });
  expect((await listOf(reader)).map((each) => Boolean(each["seen-at"]))).toEqual([false, true, true]);
});

test("who deletes a chat message and writes another one is heard", async () => {
  const { reader, comment } = await pilot();
  const chat = await comment("", { info: { "chat?": true } });
  const wrong = await comment("Wrong", { "reply-to": chat });
  await ada.mutate(":comments/delete", { "comment-id": wrong });
  await comment("Right", { "reply-to": chat });
  expect(await told(reader)).toEqual(['Ada replied "Right" to a comment on Pilot']);
});

test("a private comment calls those whom it mentions once it is public, and only the first time", async () => {
  const { name, reader, comment } = await pilot();
  const id = await comment("  look", { visibility: ":private" });
  for (const visibility of [":public", ":private", ":public"])
    await ada.mutate(":comments/set-visibility", { "comment-id": id, visibility });
  expect(await told(reader)).toEqual([`Ada mentioned you in a comment "@${name} look" on Pilot`]);
});

test("who is named in a comment afterwards hears so once", async () => {
  const { reader, name, comment } = await pilot();
  const id = await comment("Check this", { visibility: ":public" });
  await reader.mutate(":notifications/archive", {
    "notification-ids": (await listOf(reader)).map((each) => each.id),
  });
  const readerId = (await reader.ask([":current-account"]))["id"];
  const ms = [{ start: 0, end: 1, marks: { mention: readerId } }];
  for (const t of ["  Check", "  Check this"])
    await ada.mutate(":comments/edit", { "comment-id": id, content: { t, ms } });
  expect(await told(reader)).toEqual([`Ada mentioned you in a comment "@${name} Check this" on Pilot`]);
});

test("a chat message reaches who has the draft open elsewhere, until the chat is read", async () => {
  const { draft, reader, comment } = await pilot();
  await reader.connected();
  reader.send(":editor/open", { topic: [":drafts", draft], "open-id": "open" });
  await reader.next(":backend/opened");
  const chat = await comment("", { info: { "chat?": true } });
  await comment("Call me?", { "reply-to": chat });
  const unseen = async () => (await listOf(reader)).filter((each) => !each["seen-at"]).length;
  expect(await unseen()).toBe(1);
  await reader.mutate(":comments/mark-read", { "comment-id": chat, serial: Date.now() });
  expect(await listOf(reader)).toEqual([]);
  reader.close();
});

test("whoever gets a copy reads of which script it is, and answers the one who sent it", async () => {
  const { script, draft, name, reader } = await pilot();
  const outsider = await signedUp(service, "Olga");
  const invitees = [{ email: "olga@example.com" }, { email: `${name.toLowerCase()}@example.com` }];
  await ada.mutate(":drafts/fork", { "draft-id": draft, "script-id": script, description: "Cut", invitees });
  expect([await told(outsider), await told(reader)]).toEqual([
    ["Ada invited you to join Cut - Pilot"],
    ["Ada shared Cut (Pilot) with you"],
  ]);
  const mail = mailsTo(service.dataDir, "olga@example.com").at(-1);
  expect(mail).toContain("Reply-To: ada@example.com");
  expect(mail).toContain("Pilot");
});

test("a hidden copy is published to those who couldn't see it, and who is removed is told of what", async () => {
  const { script, draft, reader } = await pilot();
  ada.send(":editor/fork", { topic: [":drafts", draft], outbox: { "base-id": 1 } });
  const copy = (await ada.next(":backend/forked"))["draft-id"];
  const hidden = async () => (await ada.ask([":draft-infos", copy]))["hidden-collab-ids"] as string[];
  const [grant] = await hidden();
  expect((await reader.mutate(":drafts/publish", { "draft-id": copy })).status).toBe(404);
  await ada.mutate(":drafts/publish", { "draft-id": copy });
  expect(await hidden()).toEqual([]);
  await ada.mutate(":collaborators/remove", { "collaborator-id": grant });
  await ada.mutate(":scripts/update", { "script-id": script, fields: { title: "Secret" } });
  expect(await told(reader)).toEqual([
    "Ada revoked your access to Pilot",
    expect.stringMatching(/\(Pilot\) is now visible to all collaborators$/),
  ]);
});

test("an invitation is told, and the unarchiving of a script that was archived", async () => {
  const { script, name, reader } = await pilot();
  const other = await newScript(ada, { title: "Sequel" });
  const invitees = [{ email: `${name.toLowerCase()}@example.com` }];
  await ada.mutate(":invitations/create", { "script-id": other.script, role: "author", invitees });
  for (const step of [":scripts/unarchive", ":scripts/archive", ":scripts/unarchive"] as const)
    await ada.mutate(step, { "script-id": script });
  expect(await told(reader)).toEqual([
    "Pilot has been unarchived and is ready to use",
    "Ada invited you to join Sequel",
  ]);
  const [id] = (await reader.ask([":desk"]))["invitation-ids"] as string[];
  await reader.mutate(":invitations/accept", { id });
  expect((await listOf(reader)).at(-1)?.["seen-at"]).toBeTruthy();
});

test("what stays unseen over a restart comes as one mail, once", async () => {
  const { name, reader, comment } = await pilot();
  await set(reader, [":emails", ":unseen"], true);
  // It is closed.
  await set(reader, [":mute"], { until: ":close-app" });
  for (const t of ["One", "Two", "  three"]) await comment(t);
  await ada.mutate(":comments/delete", { "comment-id": await comment("Regretted") });
  const mails = () => mailsTo(service.dataDir, `${name.toLowerCase()}@example.com`).slice(1);
  await service.restart(() => vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] }));
  vi.advanceTimersByTime(9 * 60_000);
  await listOf(reader);
  expect(mails()).toEqual([]);
  vi.advanceTimersByTime(2 * 60_000);
  await service.restart();
  vi.advanceTimersByTime(20 * 60_000);
  await service.restart(() => vi.useRealTimers());
  expect(mails().map((mail) => mail.match(/\?comment-id=/g)?.length)).toEqual([3]);
  expect(mails()[0]).not.toContain("Regretted");
});

test("beyond a thousand notifications only the bookmarked ones stay", async () => {
  const { reader } = await pilot();
  const owner = { "account-id": String((await reader.ask([":current-account"]))["id"]) };
  const inStore = (use: (store: ReturnType<typeof openStore>) => void) =>
    service.restart(() => {
      const store = openStore(service.dataDir);
      use(store);
      store.close();
    });
  await inStore((store) => {
    for (let day = 0; day < 1010; day++) {
      const action = {
        kind: "collab-joined",
        "performer-id": "x",
        "inserted-at": new Date(day),
        info: {},
      } as const;
      const marks = day === 3 && { "bookmarked-at": new Date() };
      store.put(":notifications", `old${day}`, { id: `old${day}`, ...owner, action, ...marks });
    }
  });
  expect(await listOf(reader)).toHaveLength(1001);
  await inStore((store) => {
    const left = store.find(":notifications", "account-id", owner["account-id"]).map(({ id }) => id);
    expect(left).toHaveLength(1001);
    expect(left).toContain("old3");
  });
});
