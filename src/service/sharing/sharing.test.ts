import { randomUUID } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { type Dict, dict, entries, getIn, lookup, type Path } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type Document, orderParagraphs } from "@model/document/paragraph";
import { newFootnoteOps, webpageReference } from "@model/notes/footnotes";
import { newNoteOps } from "@model/notes/note-ops";
import { openStore } from "@service/storage/store";
import { typing } from "@service/test-belongings";
import {
  type Answer,
  field,
  mailsTo,
  newScript,
  signedUp,
  TestClient,
  testService,
  thenOf,
} from "@service/test-client";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type { Collaborator, Invitation } from "./records";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let bea: TestClient;
let cleo: TestClient;
let dan: TestClient;
beforeAll(async () => {
  service = await testService();
  ada = await signedUp(service, "Ada");
  bea = await signedUp(service, "Bea");
  cleo = await signedUp(service, "Cleo");
  dan = await signedUp(service, "Dan");
});
afterAll(async () => {
  for (const client of [ada, bea]) client.close();
  await service.close();
});

const recordsIn = <Record_>(body: unknown, kind: string): Record_[] =>
  [...entries(body as Dict<Path, Record_>)].flatMap(([path, record]) => (path[0] === kind ? [record] : []));
const given = ({ body }: Answer, key: string) => field(field(body, "then-params"), key) as string;
const lastToken = (email: string) => /collaborate\/(\S+)/.exec(mailsTo(service.dataDir, email).at(-1)!)![1]!;

async function link(request: object, admin = ada): Promise<Invitation> {
  const answer = await admin.mutate(":invitations/create", { "link?": true, ...request });
  const updates = field(answer.body, "state-updates") as Dict<Path, Invitation>;
  return lookup(updates, [":invitations", given(answer, "invitation-id")])!;
}

const accept = async (client: TestClient, { token }: Pick<Invitation, "token">) =>
  (await client.mutate(":invitations/accept", { token })).status;
const roleIn = async (client: TestClient, script: string) => (await client.ask([":scripts", script]))["role"];

async function grantOf(client: TestClient, script: string) {
  const { id } = await client.ask([":current-account"]);
  const grants = recordsIn<Collaborator>((await ada.query(":scripts", script)).body, ":collaborators");
  return { "collaborator-id": grants.find((grant) => grant["account-id"] === id)!.id };
}

test("only admins hand out or take access, and nobody touches the owner", async () => {
  const { script } = await newScript(ada);
  const level = { "script-id": script };
  const open = await link(level);
  await accept(bea, open);
  await accept(cleo, await link({ ...level, role: "admin" }));
  const [owner, author, admin] = [
    await grantOf(ada, script),
    await grantOf(bea, script),
    await grantOf(cleo, script),
  ];
  for (const [client, ...mutation] of [
    [bea, ":invitations/create", { ...level, "link?": true }],
    [bea, ":invitations/revoke", { id: open.id }],
    [bea, ":collaborators/set-role", { ...author, role: "admin" }],
    [bea, ":collaborators/set-color", { ...author, color: "red" }],
    [bea, ":collaborators/remove", admin],
    [bea, ":collaborators/leave", admin],
    [cleo, ":invitations/create", { ...level, "link?": true, role: "owner" }],
    [cleo, ":collaborators/set-role", { ...admin, role: "owner" }],
    [cleo, ":collaborators/set-role", { ...owner, role: "readonly" }],
    [cleo, ":collaborators/set-color", { ...author, color: "red; display: none" }],
    [cleo, ":collaborators/remove", owner],
    [ada, ":collaborators/leave", owner],
  ] as const)
    expect([404, 422], JSON.stringify(mutation)).toContain((await client.mutate(...mutation)).status);
  expect(recordsIn((await bea.query(":scripts", script)).body, ":invitations")).toEqual([]);
  expect(recordsIn((await cleo.query(":scripts", script)).body, ":invitations")).toHaveLength(2);
});

test("a project's members and those who share one of its scripts are told apart by their colors", async () => {
  const { script } = await newScript(ada);
  const project = {
    "project-id": given(await ada.mutate(":projects/create", { name: "Birds" }), "project-id"),
  };
  await ada.mutate(":scripts/move-to-project", { "script-id": script, ...project });
  await accept(bea, await link({ "script-id": script, role: "readonly" }));
  const ofProject = await link(project);
  await accept(cleo, ofProject);
  await accept(bea, ofProject);
  const { body } = await ada.query(":projects/collabs", project["project-id"]);
  const colors = new Map<string, Set<unknown>>();
  for (const { "account-id": id, info } of recordsIn<Collaborator>(body, ":collaborators"))
    colors.set(id, new Set([...(colors.get(id) ?? []), info["color"]]));
  expect([...colors.values()].map((own) => own.size)).toEqual([1, 1, 1]);
  expect(new Set([...colors.values()].flatMap((own) => [...own])).size).toBe(3);
});

test("a role for a whole project holds in a script that was shared for reading before, but not over an admin", async () => {
  const { script } = await newScript(ada);
  const project = {
    "project-id": given(await ada.mutate(":projects/create", { name: "Birds" }), "project-id"),
  };
  await ada.mutate(":scripts/move-to-project", { "script-id": script, ...project });
  const [toRead, toEdit] = [await link({ "script-id": script, role: "readonly" }), await link(project)];
  await accept(bea, toRead);
  await accept(bea, toEdit);
  await accept(cleo, await link({ "script-id": script }));
  await ada.mutate(":collaborators/set-role", { ...(await grantOf(cleo, script)), role: "readonly" });
  await accept(cleo, toEdit);
  expect([await roleIn(bea, script), await roleIn(cleo, script)]).toEqual(["author", "readonly"]);
});

test("a role in a branch copy and one in its script don't change each other", async () => {
  const { script, draft } = await newScript(ada);
  const copyWith = async (role: string) => {
    const copy = given(await ada.mutate(":drafts/fork", { "draft-id": draft }), "copy-id");
    await accept(bea, await link({ "draft-id": copy, role }));
  };
  const { id } = await bea.ask([":current-account"]);
  const roles = async () =>
    recordsIn<Collaborator>((await ada.query(":scripts", script)).body, ":collaborators")
      .filter((grant) => grant["account-id"] === id)
      .map((grant) => `${grant["script-id"] ? "script" : "copy"}: ${grant.role}`)
      .sort();
  await accept(bea, await link({ "script-id": script, role: "readonly" }));
  await copyWith("comment");
  await copyWith("author");
  expect(await roles()).toEqual(["copy: author", "copy: comment", "script: readonly"]);
  await accept(bea, await link({ "script-id": script }));
  expect(await roles()).toEqual(["copy: author", "copy: comment", "script: author"]);
});

test("an old link neither takes rights away nor brings back those that were taken", async () => {
  const { script, draft } = await newScript(ada);
  await accept(ada, await link({ "draft-id": draft, role: "readonly" }));
  expect((await ada.mutate(":invitations/create", { "link?": true, "draft-id": draft })).status).toBe(200);

  const old = await link({ "script-id": script });
  await accept(bea, old);
  const grant = await grantOf(bea, script);
  await ada.mutate(":collaborators/set-role", { ...grant, role: "readonly" });
  await accept(bea, old);
  expect(await roleIn(bea, script)).toBe("readonly");
  await ada.mutate(":collaborators/remove", grant);
  expect(await accept(bea, old)).toBe(422);
  expect(await accept(cleo, old)).toBe(200);

  const fresh = await link({ "script-id": script });
  await accept(bea, fresh);
  expect(await roleIn(bea, script)).toBe("author");
  await ada.mutate(":invitations/revoke", { id: fresh.id });
  expect(await cleo.ask([":invitations/by-token", fresh.token])).toEqual({});
});

test("an old link to a script or its draft doesn't bring back who was removed from what is around it", async () => {
  const { "project-id": project } = thenOf(await ada.mutate(":projects/create", { name: "Show" }));
  const { script, draft } = await newScript(ada, { "project-id": project });
  const toProject = await link({ "project-id": project });
  const further = [await link({ "script-id": script }), await link({ "draft-id": draft })];
  const [eve, finn] = [await signedUp(service, "Eve"), await signedUp(service, "Finn")];
  for (const client of [bea, dan, eve, finn]) await accept(client, toProject);
  for (const client of [bea, eve]) await ada.mutate(":collaborators/remove", await grantOf(client, script));
  await ada.mutate(":collaborators/set-role", { ...(await grantOf(finn, script)), role: "readonly" });
  for (const old of further) expect(await accept(bea, old)).toBe(422);
  expect(await accept(cleo, further[0]!)).toBe(200);
  expect(await accept(bea, await link({ "script-id": script }))).toBe(200);
  // With the project everybody loses it, but nobody is sent away.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  await ada.mutate(":projects/delete", { "project-id": project });
  expect(await accept(dan, further[0]!)).toBe(200);
  for (const client of [eve, finn]) for (const old of further) expect(await accept(client, old)).toBe(422);
});

test("nor was anybody sent away from a project that an older version has deleted", async () => {
  const { "project-id": project } = thenOf(await ada.mutate(":projects/create", { name: "Show" }));
  const { script } = await newScript(ada, { "project-id": project });
  const toScript = await link({ "script-id": script });
  await accept(dan, await link({ "project-id": project }));
  await ada.mutate(":projects/delete", { "project-id": project });
  await service.restart(() => {
    const store = openStore(service.dataDir);
    for (const grant of store.find(":collaborators", "project-id", String(project)))
      if (grant.role !== "owner")
        store.put(":collaborators", grant.id, { ...grant, "reduced-at": grant["revoked-at"] });
    store.close();
  });
  expect(await accept(dan, toScript)).toBe(200);
});

test("a mailed invitation is for its address or its token, once", async () => {
  const { script, draft } = await newScript(ada);
  const request = { "script-id": script, invitees: [{ email: "Bea@example.com" }] };
  await ada.mutate(":invitations/create", request);
  const token = lastToken("bea@example.com");
  await ada.mutate(":invitations/create", { ...request, role: "readonly" });
  const ids = (await bea.ask([":desk"]))["invitation-ids"] as string[];
  expect(ids).toHaveLength(1);
  expect(JSON.stringify(await cleo.ask([":invitations/by-token", token]))).not.toContain("@");
  expect((await cleo.mutate(":invitations/accept", { id: ids[0] })).status).toBe(422);
  expect(await accept(ada, { token })).toBe(422);
  expect(given(await bea.mutate(":invitations/accept", { id: ids[0] }), "draft-id")).toBe(draft);
  expect(await roleIn(bea, script)).toBe("readonly");
  expect(await accept(cleo, { token })).toBe(422);
  expect((await ada.ask([":scripts", script]))["invite-ids"]).toEqual([]);
});

test("whoever signed up with an invited person's address before them doesn't get in with them", async () => {
  const { script } = await newScript(ada);
  const email = "victor@example.com";
  const signUp = async () => {
    const client = new TestClient(service.url);
    await client.hello();
    client.authToken = field((await client.post("/signup", { email })).body, "token") as string;
    return client;
  };
  const stranger = await signUp();
  await ada.mutate(":invitations/create", { "script-id": script, invitees: [{ email }] });
  const token = lastToken(email);
  const victor = await signUp();
  expect(await accept(victor, { token })).toBe(200);
  expect((await stranger.query(":scripts", script)).status).toBe(401);
  expect(await roleIn(victor, script)).toBe("author");
});

test("nobody's mailbox is filled with invitations", async () => {
  const { script } = await newScript(ada);
  const invitees = [{ email: "ivy@example.com" }];
  let sent = 0;
  while (
    sent < 100 &&
    (await ada.mutate(":invitations/create", { "script-id": script, invitees })).status === 200
  )
    sent++;
  expect(sent).toBeLessThan(40);
});

test("a mailed token is neither stored nor shown to admins, and an earlier mail's still works", async () => {
  const { script } = await newScript(ada);
  const mail = async () => {
    await ada.mutate(":invitations/create", {
      "script-id": script,
      invitees: [{ email: "hal@example.com" }],
    });
    return lastToken("hal@example.com");
  };
  const [first, second] = [await mail(), await mail()];
  const { token: ofLink } = await link({ "script-id": script });
  const stored = readdirSync(service.dataDir)
    .filter((name) => name.startsWith("service.db"))
    .map((name) => readFileSync(join(service.dataDir, name), "latin1"))
    .join("");
  const shown = JSON.stringify(recordsIn((await ada.query(":scripts", script)).body, ":invitations"));
  for (const text of [stored, shown])
    expect([first, second, ofLink!].filter((token) => text.includes(token))).toEqual([ofLink]);
  expect([await accept(bea, { token: first }), await accept(cleo, { token: second })]).toEqual([200, 422]);
});

test("who is also invited to copy a script can still accept to write in it", async () => {
  const { script } = await newScript(ada);
  const mail = async (kind: object) => {
    const invitees = [{ email: "ida@example.com" }];
    await ada.mutate(":invitations/create", { "script-id": script, invitees, ...kind });
    return { token: lastToken("ida@example.com") };
  };
  const [toWrite, toCopy] = [await mail({}), await mail({ "copy?": true })];
  expect([await accept(bea, toWrite), await accept(bea, toCopy)]).toEqual([200, 200]);
  expect(await roleIn(bea, script)).toBe("author");
});

test("a branch copy that its maker sends away without themselves opens to all who were invited by mail", async () => {
  const { draft } = await newScript(ada);
  const people = [
    [bea, "bea@example.com"],
    [cleo, "cleo@example.com"],
  ] as const;
  const invitees = people.map(([, email]) => ({ email }));
  const request = { "draft-id": draft, invitees, "revoke-self?": true };
  const copy = given(await ada.mutate(":drafts/fork", request), "copy-id");
  for (const [client, email] of people) expect(await accept(client, { token: lastToken(email) })).toBe(200);
  const answers = await Promise.all([ada, bea, cleo].map((client) => client.query(":drafts", copy)));
  expect(answers.map(({ status }) => status)).toEqual([404, 200, 200]);
  // The owner's for the script, and one of each for the copy.
  expect((await bea.ask([":draft-infos", copy]))["collab-ids"]).toHaveLength(4);
});

test("who has sent a branch copy away lets nobody in any more once they have lost the script", async () => {
  const { script, draft } = await newScript(ada);
  await accept(bea, await link({ "script-id": script, role: "admin" }));
  const beasGrant = await grantOf(bea, script);
  const invitees = [{ email: "cleo@example.com" }];
  await bea.mutate(":drafts/fork", { "draft-id": draft, invitees, "revoke-self?": true });
  await ada.mutate(":collaborators/remove", beasGrant);
  expect(await accept(cleo, { token: lastToken("cleo@example.com") })).toBe(422);
});

test("who has sent a copy away stays out when they are removed there, and without the script when it is shown", async () => {
  const { script, draft } = await newScript(ada);
  for (const client of [bea, cleo]) await accept(client, await link({ "script-id": script, role: "admin" }));
  const beasGrant = await grantOf(bea, script);
  const invitees = [{ email: "cleo@example.com" }];
  const request = { "draft-id": draft, invitees, role: "admin", "revoke-self?": true };
  const copy = given(await bea.mutate(":drafts/fork", request), "copy-id");
  const sees = async () => (await bea.query(":drafts", copy)).status;
  await accept(bea, await link({ "draft-id": copy, role: "readonly" }, cleo));
  await cleo.mutate(":collaborators/remove", await grantIn(bea, script, copy));
  expect(await sees()).toBe(404);
  await ada.mutate(":collaborators/remove", beasGrant);
  await cleo.mutate(":drafts/publish", { "draft-id": copy });
  expect(await sees()).toBe(404);
});

test("a copy link gives a script of one's own and nothing of the original", async () => {
  const { script, draft } = await newScript(ada);
  const { token } = await link({ "script-id": script, "copy?": true });
  const copy = given(await bea.mutate(":invitations/accept", { token }), "draft-id");
  expect((await bea.query(":drafts", copy)).status).toBe(200);
  expect((await bea.query(":drafts", draft)).status).toBe(404);
});

test("a guest's token signs the same guest in until their access is taken, and no other token does", async () => {
  const { script } = await newScript(ada);
  const email = "gus@example.com";
  const request = { "script-id": script, "guests?": true, invitees: [{ email }] };
  expect((await ada.mutate(":invitations/create", { ...request, role: "admin" })).status).toBe(422);
  await ada.mutate(":invitations/create", { ...request, "guest-names": dict([[email, "Gus Grey"]]) });
  const guest = new TestClient(service.url);
  await guest.hello();
  const token = lastToken(email);
  const [first, second] = [await guest.post("/login", { token }), await guest.post("/login", { token })];
  expect(field(first.body, "account")).toMatchObject({ name: "Gus Grey", info: { "guest?": true } });
  expect(field(second.body, "account")).toEqual(field(first.body, "account"));
  guest.authToken = field(second.body, "token") as string;
  expect(await roleIn(guest, script)).toBe("author");
  expect((await guest.mutate(":account/change-email", { "new-email": "gil@example.com" })).status).toBe(422);
  expect([
    ...entries(
      lookup((await guest.query(":desk/all-sessions")).body as Dict<Path, Dict<string, unknown>>, [
        ":desk/all-sessions",
      ]),
    ),
  ]).toEqual([]);

  const other = await link({ "script-id": (await newScript(ada)).script, "guests?": true });
  expect((await guest.post("/login", { token: other.token })).status).toBe(401);
  expect(await accept(guest, other)).toBe(422);
  await ada.mutate(":collaborators/remove", await grantOf(guest, script));
  expect((await guest.post("/login", { token })).status).toBe(401);
});

async function grantIn(client: TestClient, script: string, draft?: string) {
  const { id } = await client.ask([":current-account"]);
  const grants = recordsIn<Collaborator>((await client.query(":scripts", script)).body, ":collaborators");
  const own = grants.find((grant) => grant["draft-id"] === draft && grant["account-id"] === id);
  return { "collaborator-id": own!.id };
}

test("a branch copy that the script's owner has sent away is theirs again once nobody is left there", async () => {
  const { script, draft } = await newScript(ada);
  const zoe = await signedUp(service, "Zoe");
  for (const client of [bea, zoe]) await accept(client, await link({ "script-id": script }));
  const send = async (email: string) => {
    const request = { "draft-id": draft, invitees: [{ email }], "revoke-self?": true };
    return given(await ada.mutate(":drafts/fork", request), "copy-id");
  };
  const copies = [await send("bea@example.com"), await send("zoe@example.com")];
  const sees = () => Promise.all(copies.map(async (id) => (await ada.query(":drafts", id)).status === 200));
  expect(await sees()).toEqual([false, false]);
  await bea.mutate(":collaborators/leave", await grantIn(bea, script, copies[0]!));
  await zoe.mutate(":accounts/delete", {});
  expect(await sees()).toEqual([true, true]);
});

test("who is removed from a copy that was sent to them keeps what they wrote there, as its maker does", async () => {
  const { script, draft } = await newScript(ada);
  const zoe = await signedUp(service, "Zoe");
  await zoe.connected();
  await accept(zoe, await link({ "script-id": script }));
  const request = { "draft-id": draft, invitees: [{ email: "zoe@example.com" }], "revoke-self?": true };
  const copy = given(await ada.mutate(":drafts/fork", request), "copy-id");
  zoe.send(":editor/opss", await typing(zoe, copy, "On my own"));
  await zoe.next(":backend/ack");
  await ada.mutate(":collaborators/remove", await grantIn(zoe, script, copy));
  const { "draft-id": kept } = await zoe.next(":sharing/words-kept");
  const texts = await Promise.all([zoe.ask([":drafts", kept as string]), ada.ask([":drafts", copy])]);
  for (const text of texts) expect(JSON.stringify(text)).toContain("On my own");
  zoe.close();
});

test("a copy that an admin has sent away falls to the script's owner, and to them only once they are that", async () => {
  const zoe = await signedUp(service, "Zoe");
  const { script, draft } = await newScript(zoe);
  for (const client of [bea, cleo])
    await accept(client, await link({ "script-id": script, role: "admin" }, zoe));
  const request = { "draft-id": draft, invitees: [{ email: "cleo@example.com" }], "revoke-self?": true };
  const copy = given(await bea.mutate(":drafts/fork", request), "copy-id");
  await cleo.mutate(":collaborators/leave", await grantIn(cleo, script, copy));
  const sees = (clients: TestClient[]) =>
    Promise.all(clients.map(async (client) => (await client.query(":drafts", copy)).status === 200));
  expect(await sees([zoe, bea, cleo])).toEqual([true, false, false]);
  await zoe.mutate(":accounts/delete", {});
  expect(await sees([bea, cleo])).toEqual([true, false]);
});

test("who is removed from a script doesn't inherit it for having sent a copy away", async () => {
  const zoe = await signedUp(service, "Zoe");
  const { script, draft } = await newScript(zoe);
  for (const client of [bea, cleo])
    await accept(client, await link({ "script-id": script, role: "admin" }, zoe));
  const request = { "draft-id": draft, invitees: [{ email: "cleo@example.com" }], "revoke-self?": true };
  await bea.mutate(":drafts/fork", { ...request, role: "readonly" });
  for (const client of [bea, cleo]) await zoe.mutate(":collaborators/remove", await grantIn(client, script));
  await zoe.mutate(":accounts/delete", {});
  expect((await bea.query(":scripts", script)).status).toBe(404);
  expect(await roleIn(cleo, script)).toBe("owner");
});

async function invitedGuest(script: string, email = `${randomUUID()}@example.com`) {
  await ada.mutate(":invitations/create", { "script-id": script, "guests?": true, invitees: [{ email }] });
  const token = lastToken(email);
  const guest = new TestClient(service.url);
  await guest.hello();
  guest.authToken = field((await guest.post("/login", { token })).body, "token") as string;
  return { guest, token };
}

test("who accepts a guest's invitation takes their place, with their role, private copies and comments", async () => {
  const { script, draft } = await newScript(ada);
  const { guest, token } = await invitedGuest(script);
  const copy = given(await guest.mutate(":drafts/fork", { "draft-id": draft }), "copy-id");
  expect((await ada.query(":drafts", copy)).status).toBe(404);
  await guest.connected();
  const id = randomUUID();
  const topic = [":drafts", draft];
  guest.send(":editor/comment-new", { id, topic, content: { t: "Mine" }, visibility: ":private" });
  await guest.next(":comments/stored");
  guest.send(":editor/comment-new", { id: randomUUID(), topic, content: { t: "For all" } });
  await guest.next(":comments/stored");
  guest.close();
  await ada.mutate(":collaborators/set-role", { ...(await grantOf(guest, script)), role: "comment" });

  expect(await accept(bea, { token })).toBe(200);
  expect(await roleIn(bea, script)).toBe("comment");
  expect((await bea.query(":drafts", copy)).status).toBe(200);
  expect((await ada.query(":drafts", copy)).status).toBe(404);
  const commentsOf = async (client: TestClient) =>
    (await client.ask([":comments/for-draft", { "draft-id": draft }], [":comments/for-draft", draft]))[
      "comments"
    ];
  const { id: accountId } = await bea.ask([":current-account"]);
  const own = { "account-id": accountId };
  expect(await commentsOf(bea)).toMatchObject([own, own]);
  expect(await commentsOf(ada)).toMatchObject([{ ...own, content: { t: "For all" } }]);
  expect((await bea.mutate(":drafts/publish", { "draft-id": copy })).status).toBe(200);
  expect(recordsIn<Collaborator>((await ada.query(":scripts", script)).body, ":collaborators")).toHaveLength(
    2,
  );
  expect((await guest.query(":drafts", draft)).status).toBe(401);
});

test("a guest's invitation gives back nothing that an admin has taken since, also not in a published copy", async () => {
  const { script, draft } = await newScript(ada);
  await accept(bea, await link({ "script-id": script }));
  const { token } = await invitedGuest(script);
  const copy = given(await ada.mutate(":drafts/fork", { "draft-id": draft }), "copy-id");
  expect((await ada.mutate(":drafts/publish", { "draft-id": copy })).status).toBe(200);
  await ada.mutate(":collaborators/set-role", { ...(await grantOf(bea, script)), role: "readonly" });
  expect(await accept(bea, { token })).toBe(200);
  expect(await roleIn(bea, script)).toBe("readonly");
  expect(await bea.ask([":drafts", copy])).toMatchObject({ role: "readonly" });
});

test("what a guest had to leave behind waits for the account that they make after their removal", async () => {
  const { script, draft } = await newScript(ada);
  const { guest, token } = await invitedGuest(script, "cleo@example.com");
  const copy = given(await guest.mutate(":drafts/fork", { "draft-id": draft }), "copy-id");
  await guest.connected();
  guest.send(":editor/opss", await typing(guest, copy, "Mine"));
  await guest.next(":backend/ack");
  const invited = async () => (await cleo.ask([":desk"]))["invitation-ids"] as string[];
  expect(await invited()).toHaveLength(1);
  await ada.mutate(":collaborators/remove", await grantOf(guest, script));
  const { "draft-id": kept } = await guest.next(":sharing/words-kept");
  guest.close();
  expect(await invited()).toEqual([]);

  expect((await cleo.query(":drafts", kept)).status).toBe(404);
  await cleo.connected();
  cleo.send(":sharing/bring-guest", { "guest-token": token });
  // News of the removal may still be on its way, so none says that the work is there.
  await expect.poll(() => cleo.ask([":drafts", kept])).toMatchObject({ role: "owner" });
  cleo.close();
  expect((await cleo.query(":drafts", draft)).status).toBe(404);
});

test.each([
  ["still writes", "draft"],
  ["may only read", "own script"],
  ["was removed", "own script"],
  ["has accepted with this account", "draft"],
  ["has accepted with this account when they may only read", "own script"],
  ["has accepted with another account", "support"],
])("the work of a guest who %s, brought by an account with their token, goes to: %s", async (now, place) => {
  const { script, draft } = await newScript(ada);
  const { guest, token } = await invitedGuest(script);
  const grant = await grantOf(guest, script);
  if (now.endsWith("may only read"))
    await ada.mutate(":collaborators/set-role", { ...grant, role: "readonly" });
  if (now === "was removed") await ada.mutate(":collaborators/remove", grant);
  if (now.startsWith("has accepted")) await accept(now.includes("this") ? bea : cleo, { token });

  const documentOf = async (client: TestClient, id: unknown) =>
    (await client.ask([":drafts", id]))["document"] as Document;
  const holdsWords = async (client: TestClient, id: unknown) =>
    [...entries((await documentOf(client, id)).paragraphs)].some(([, each]) => each.content?.t === "mine");
  const id = (await documentOf(ada, draft))["paragraph-order"][1]!;
  const buffer = [[[":change-content", { "paragraph-id": id, change: [{ p: 0, i: "mine" }] }]]];
  await bea.connected();
  bea.send(":editor/left-work", {
    topic: [":drafts", draft],
    "work-id": randomUUID(),
    "guest-token": token,
    outbox: { "base-id": 1, buffer },
  });
  const { "kept-in": kept, "refused?": isRefused } = await bea.next(":backend/left-work-taken");
  expect({
    draft: await holdsWords(ada, draft),
    "own script": Boolean(kept) && (await holdsWords(bea, kept)),
    support: Boolean(isRefused),
  }).toEqual({ draft: false, "own script": false, support: false, [place]: true });
});

test("words that come after the removal are kept once, without anything written since", async () => {
  const { script, draft } = await newScript(ada);
  await accept(bea, await link({ "script-id": script }));
  await Promise.all([ada.connected(), bea.connected()]);
  const topic = [":drafts", draft];
  const id = ((await ada.ask(topic))["document"] as Document)["paragraph-order"][1]!;
  const typed = (i: string) => [
    [
      [":change-content", { "paragraph-id": id, change: [{ p: 0, i }] }],
      [
        ":change-content",
        { "paragraph-id": id, field: [":translations", "fr"], change: [{ p: 0, i: `${i}, en` }] },
      ],
      [
        ":insert-paragraphs-after",
        { paragraphs: [{ ...newParagraph(":scene"), synopsis: `${i}, in short` }], "after-paragraph-id": id },
      ],
    ],
  ];
  await ada.mutate(":collaborators/remove", await grantOf(bea, script));
  ada.send(":editor/opss", { topic, "envelope-id": randomUUID(), "base-id": 1, opss: typed("secret") });
  await ada.next(":backend/ack");

  const handOver = (workId: string, base: number) => {
    bea.send(":editor/left-work", {
      topic,
      "work-id": workId,
      outbox: { "base-id": base, buffer: typed("mine") },
    });
    return bea.next(":backend/left-work-taken");
  };
  expect(await handOver(randomUUID(), 2)).toMatchObject({ "refused?": true });
  const workId = randomUUID();
  const kept = (await handOver(workId, 1))["kept-in"];
  expect((await handOver(workId, 1))["kept-in"]).toBe(kept);
  const document = (await bea.ask([":drafts", kept]))["document"] as Document;
  const texts = document["paragraph-order"].map((each) =>
    getIn(document, [":paragraphs", each, ":content", ":t"]),
  );
  expect(texts).toEqual(["mine", "mine, en", "mine, in short"]);
  expect((await ada.query(":drafts", kept)).status).toBe(404);
});

test.each<[string, (ids: Record<"script" | "project", string>, owner: TestClient) => Promise<unknown>]>([
  [
    "is removed from the project",
    async ({ project }, owner) => {
      const { id } = await bea.ask([":current-account"]);
      const { body } = await owner.query(":projects/collabs", project);
      const grants = recordsIn<Collaborator>(body, ":collaborators");
      const own = grants.find((grant) => grant["account-id"] === id && grant["project-id"]);
      return owner.mutate(":collaborators/remove", { "collaborator-id": own!.id });
    },
  ],
  [
    "stays behind when the script moves",
    async ({ script }, owner) => {
      const elsewhere = given(await owner.mutate(":projects/create", { name: "Fish" }), "project-id");
      return owner.mutate(":scripts/move-to-project", { "script-id": script, "project-id": elsewhere });
    },
  ],
  ["loses the project", ({ project }, owner) => owner.mutate(":projects/delete", { "project-id": project })],
  ["loses the script", ({ script }, owner) => owner.mutate(":scripts/delete", { "script-id": script })],
])("who %s hears of it at once, and finds what they had not sent", async (_, end) => {
  const owner = await signedUp(service, `Owner${randomUUID()}`);
  const project = given(await owner.mutate(":projects/create", { name: "Birds" }), "project-id");
  const { script, draft } = await newScript(owner, { "project-id": project });
  await accept(bea, await link({ "project-id": project }, owner));
  await bea.connected();
  const topic = [":drafts", draft];
  bea.send(":editor/join", { topic, "base-id": 1 });
  await bea.next(":backend/subscribed");
  const id = ((await bea.ask(topic))["document"] as Document)["paragraph-order"][1]!;

  await end({ project, script }, owner);
  expect(await bea.next(":backend/access-refused")).toMatchObject({ topic, "may-read?": false });
  const buffer = [[[":change-content", { "paragraph-id": id, change: [{ p: 0, i: "mine" }] }]]];
  const work = { topic, "work-id": randomUUID(), outbox: { "base-id": 1, buffer } };
  bea.send(":editor/left-work", work);
  const { "kept-in": kept } = await bea.next(":backend/left-work-taken");
  const document = (await bea.ask([":drafts", kept]))["document"] as Document;
  expect(getIn(document, [":paragraphs", document["paragraph-order"][0]!, ":content", ":t"])).toBe("mine");
});

test.each(["is removed", "leaves", "loses the script"])(
  "who %s keeps what they wrote in a private copy",
  async (how) => {
    const { script, draft } = await newScript(ada, { title: "Low Tide" });
    await accept(bea, await link({ "script-id": script }));
    const fork = { "draft-id": draft, description: "Night" };
    const copy = given(await bea.mutate(":drafts/fork", fork), "copy-id");
    await bea.mutate(":drafts/fork", fork); // nothing was written there
    const topic = [":drafts", copy];
    const base = await bea.ask(topic);
    const id = (base["document"] as Document)["paragraph-order"][1]!;
    await bea.connected();
    const bold = { t: "A long night", ms: [{ start: 2, end: 6, marks: { b: true } as const }] };
    const written = [
      newParagraph(":heading-2", { content: bold }),
      newParagraph(":image", { "image-id": "f".repeat(32), "dims-px": [4, 3] }),
    ];
    const lines = ["Spring", "Neap", "Ebb", "Flood", "Slack"].map((t) =>
      newParagraph(":general", { content: { t } }),
    );
    const { ops } = newNoteOps({ title: { t: "Tides" } }, lines);
    const opss = [[[":insert-paragraphs-after", { paragraphs: written, "after-paragraph-id": id }], ...ops]];
    bea.send(":editor/opss", { topic, "envelope-id": randomUUID(), "base-id": base["change-id"], opss });
    await bea.next(":backend/ack");

    const grant = await grantOf(bea, script);
    if (how === "is removed") await ada.mutate(":collaborators/remove", grant);
    else if (how === "leaves") await bea.mutate(":collaborators/leave", grant);
    else await ada.mutate(":scripts/delete", { "script-id": script });
    expect((await bea.query(...topic)).status).toBe(404);
    // Nobody else could go on with the copy.
    const isThere = how !== "loses the script";
    expect((await ada.query(...topic)).status).toBe(isThere ? 200 : 404);
    const { "draft-id": kept } = await bea.next(":sharing/words-kept");
    const { document, "script-id": own } = await bea.ask([":drafts", kept]);
    expect(orderParagraphs({ document: document as Document })).toEqual(
      [...written, newParagraph(":general", { content: { t: "Tides" } }), ...lines].map((paragraph) => ({
        ...paragraph,
        id: expect.any(String),
      })),
    );
    expect(await bea.ask([":scripts", own])).toMatchObject({ title: "Low Tide (Night)", role: "owner" });
    expect(bea.received.map(([message]) => message)).not.toContain(":sharing/words-kept");
    if (!isThere) return;
    await accept(bea, await link({ "script-id": script }));
    for (const client of [ada, bea]) expect((await client.query(...topic)).status).toBe(200);
  },
);

test("a citation is kept with the text that somebody wrote around it", async () => {
  const { script, draft } = await newScript(ada);
  await accept(bea, await link({ "script-id": script }));
  const topic = [":drafts", draft];
  const base = await bea.ask(topic);
  const id = (base["document"] as Document)["paragraph-order"][1]!;
  await ada.mutate(":collaborators/remove", await grantOf(bea, script));
  const cited = newFootnoteOps([webpageReference({ csljson: { id: "h", title: "Channel Change" } }, "2")]);
  const note = newFootnoteOps([], "Not all of them");
  const text = {
    t: "Maps fade*, they say*",
    ms: [
      { start: 9, end: 10, marks: { footnote: note.id } },
      { start: 20, end: 21, marks: { footnote: cited.id } },
    ],
  };
  const written = newParagraph(":general", { content: text });
  const insertion = [":insert-paragraphs-after", { paragraphs: [written], "after-paragraph-id": id }];
  const outbox = { "base-id": base["change-id"], buffer: [[...note.ops, ...cited.ops, insertion]] };
  await bea.connected();
  bea.send(":editor/left-work", { topic, "work-id": randomUUID(), outbox });
  const { "kept-in": kept } = await bea.next(":backend/left-work-taken");
  const document = (await bea.ask([":drafts", kept]))["document"] as Document;
  expect(orderParagraphs({ document })).toMatchObject([{ content: text }]);
  expect(orderParagraphs({ document }, [":document", ":footnotes"])).toMatchObject([
    { content: { t: "Not all of them" } },
    { id: cited.id },
  ]);
  expect(orderParagraphs({ document }, childOrder(cited.id))).toMatchObject([{ locator: { t: "2" } }]);
});

test("the last who writes in a private copy keeps what was written there", async () => {
  const { script, draft } = await newScript(ada);
  await accept(bea, await link({ "script-id": script, role: "admin" }));
  const copy = given(await bea.mutate(":drafts/fork", { "draft-id": draft }), "copy-id");
  for (const [client, role] of [[cleo, "author"] as const, [dan, "readonly"] as const])
    await accept(client, await link({ "draft-id": copy, role }, bea));
  await ada.mutate(":collaborators/remove", await grantOf(bea, script));
  await Promise.all([cleo.connected(), dan.connected()]);
  cleo.send(":editor/opss", await typing(cleo, copy, "On my own"));
  await cleo.next(":backend/ack");
  await ada.mutate(":scripts/delete", { "script-id": script });
  const { "draft-id": kept } = await cleo.next(":sharing/words-kept");
  expect(
    JSON.stringify([...entries(((await cleo.ask([":drafts", kept]))["document"] as Document).paragraphs)]),
  ).toContain("On my own");
  await dan.next(":desk/fetch");
  expect(dan.received.map(([message]) => message)).not.toContain(":sharing/words-kept");
  for (const client of [cleo, dan]) client.close();
});

test("the owner knows of all who share a copy that is hidden from them, and can end it", async () => {
  const { script, draft } = await newScript(ada);
  await accept(bea, await link({ "script-id": script, role: "admin" }));
  const copy = given(await bea.mutate(":drafts/fork", { "draft-id": draft }), "copy-id");
  const open = await link({ "draft-id": copy }, bea);
  await accept(cleo, open);
  await ada.mutate(":collaborators/remove", await grantOf(bea, script));
  expect((await ada.query(":drafts", copy)).status).toBe(404);
  expect((await ada.mutate(":invitations/create", { "draft-id": copy, "link?": true })).status).toBe(404);
  const shown = recordsIn<Invitation>((await ada.query(":scripts", script)).body, ":invitations");
  expect(shown.map(({ id, token }) => [id, token])).toContainEqual([open.id, undefined]);
  expect((await ada.mutate(":invitations/revoke", { id: open.id })).status).toBe(200);
  expect((await cleo.query(":drafts", copy)).status).toBe(200);
  expect((await ada.mutate(":collaborators/remove", await grantOf(cleo, script))).status).toBe(200);
  expect((await cleo.query(":drafts", copy)).status).toBe(404);
  // Now nobody else can open it.
  expect(await ada.ask([":draft-infos", copy])).toMatchObject({ role: "owner" });
});

test("an admin of the script can't give themselves more of a copy in which they may only read", async () => {
  const { script, draft } = await newScript(ada);
  for (const admin of [bea, cleo]) await accept(admin, await link({ "script-id": script, role: "admin" }));
  const copy = given(await bea.mutate(":drafts/fork", { "draft-id": draft }), "copy-id");
  await accept(cleo, await link({ "draft-id": copy, role: "readonly" }, bea));
  const grants = recordsIn<Collaborator>((await cleo.query(":scripts", script)).body, ":collaborators");
  const own = { "collaborator-id": grants.find((grant) => grant["draft-id"] === copy)!.id };
  expect((await cleo.mutate(":collaborators/set-role", { ...own, role: "author" })).status).toBe(422);
  expect((await bea.mutate(":collaborators/set-role", { ...own, role: "author" })).status).toBe(200);
  expect((await cleo.mutate(":collaborators/set-role", { ...own, role: "readonly" })).status).toBe(200);
});

test("the links of an admin end with their removal, also those for a draft", async () => {
  const { script, draft } = await newScript(ada);
  await accept(bea, await link({ "script-id": script, role: "admin" }));
  const forScript = await link({ "script-id": script, role: "admin" }, bea);
  const forDraft = await link({ "draft-id": draft, role: "author" }, bea);
  await ada.mutate(":collaborators/remove", await grantOf(bea, script));
  expect([await accept(bea, forDraft), await accept(cleo, forScript)]).toEqual([422, 422]);
});

test("a deleted project's scripts are their owners' alone", async () => {
  const project = given(await ada.mutate(":projects/create", { name: "Short-lived" }), "project-id");
  await accept(bea, await link({ "project-id": project, role: "author" }));
  const [adas, beas] = [
    await newScript(ada, { "project-id": project }),
    await newScript(bea, { "project-id": project }),
  ];
  expect((await bea.query(":scripts", adas.script)).status).toBe(200);
  expect((await ada.mutate(":projects/delete", { "project-id": project })).status).toBe(200);
  expect((await bea.query(":scripts", adas.script)).status).toBe(404);
  expect([await roleIn(ada, adas.script), await roleIn(bea, beas.script)]).toEqual(["owner", "owner"]);
});
