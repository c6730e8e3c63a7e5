import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { type Dict, encode, type Keyword, lookup } from "@model/data";
import {
  field,
  mailsTo,
  newScript,
  share,
  signedUp,
  TestClient,
  testService,
  thenOf,
} from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

const readFileAs = (content: object) =>
  writeFileSync(join(service.dataDir, "deployment.json"), JSON.stringify(content));

const deployment = {
  staff: ["head@example.com", "late@example.com"],
  organizations: [{ id: "school", name: "The School", school: true, admins: ["head@example.com"] }],
  teams: [
    { id: "class", name: "Class 1", classroom: true, capacity: 2, admins: ["Tess@example.com"] },
    { id: "crew", name: "Crew", admins: ["late@example.com", "sam@example.com"] },
  ],
};
const ofClass = { "team-id": "class" };

let service: Awaited<ReturnType<typeof testService>>;
let head: TestClient;
let tess: TestClient;
let sam: TestClient;
beforeAll(async () => {
  service = await testService({}, deployment);
  [head, tess, sam] = await Promise.all([
    signedUp(service, "Head"),
    signedUp(service, "Tess"),
    signedUp(service, "Sam"),
  ]);
});
afterAll(() => service.close());

async function teamOf(client: TestClient, id: unknown = "class") {
  const teams = (await client.ask([":teams"])) as unknown as Dict<
    unknown,
    { name: string; members: object[] }
  >;
  return lookup(teams, id);
}
const add = async (...emails: string[]) =>
  thenOf(await tess.mutate(":team/add-member", { ...ofClass, emails }));
const templateIdsOf = async (client: TestClient) => (await client.ask([":desk"]))["template-ids"] as string[];
const statusOf = async (client: TestClient, id: Keyword, params: object) =>
  (await client.mutate(id, params)).status;

test("an address counts once it is confirmed", async () => {
  expect(await head.ask([":current-account"])).toMatchObject({
    "admin?": true,
    "teacher?": true,
    "organization-admin?": true,
  });
  const stranger = new TestClient(service.url);
  await stranger.hello();
  const { body } = await stranger.post("/signup", { email: "late@example.com" });
  stranger.authToken = field(body, "token") as string;
  expect(field(body, "account")).toMatchObject({ "admin?": false, "team-admin?": false });
  expect(await teamOf(stranger, "crew")).toBeUndefined();
  const owner = await signedUp(service, "Late");
  expect(await owner.ask([":current-account"])).toMatchObject({
    "admin?": true,
    "team-admin?": true,
    "teacher?": false,
  });
});

test("adding sorts the addresses, invites the new ones, and revives who was removed", async () => {
  expect(
    await add("Sam@example.com", "new@example.com", "sam@example.com", "", "nonsense", "tess@example.com"),
  ).toMatchObject({
    "valid-emails": ["sam@example.com", "new@example.com"],
    "invalid-emails": ["nonsense"],
    "duplicate-emails": ["tess@example.com"],
    "over-capacity?": false,
  });
  expect((await teamOf(tess))?.members[1]).not.toHaveProperty("name");
  await sam.ask([":current-account"]);
  expect(mailsTo(service.dataDir, "new@example.com")[0]).toContain("/signup?email=new%40example.com");
  await tess.mutate(":team/remove-member", { ...ofClass, email: "new@example.com" });
  expect(await tess.ask([":teams/stats", "class"])).toMatchObject({
    "non-admin-members": 1,
    "active-recently-members": 2,
  });
  expect(await add("third@example.com", "new@example.com")).toMatchObject({ "over-capacity?": true });
  expect((await teamOf(tess))?.members).toMatchObject([
    { name: "Tess", admin: true },
    { name: "Sam", "confirmed-at": expect.any(Date) },
    { email: "new@example.com" },
    { email: "third@example.com" },
  ]);
  const tooMany = Array.from({ length: 501 }, (_, index) => `s${index}@example.com`);
  expect(await statusOf(tess, ":team/add-member", { ...ofClass, emails: tooMany })).toBe(422);
});

test("a student and another group's admin can do nothing to a team or a school", async () => {
  await add("sam@example.com");
  const teamActions =
    "add-member reinvite-members reinvite-member set-admin reset-member-password remove-member add-template remove-template";
  const ids = [...teamActions.split(" ").map((name) => `:team/${name}` as const), ":teams/rename"] as const;
  const params = {
    ...ofClass,
    "organization-id": "school",
    email: "sam@example.com",
    emails: ["x@example.com"],
    name: "x",
  };
  for (const client of [sam, head]) {
    for (const id of ids) expect(await statusOf(client, id, params), id).toBe(404);
    expect((await client.query(":teams/stats", "class")).status).toBe(404);
    expect(await teamOf(client)).toBeUndefined();
  }
  for (const name of ["create-team", "add-admin", "remove-admin"])
    expect(await statusOf(tess, `:organization/${name}`, params)).toBe(404);
});

test("admins neither remove nor demote themselves, and a new teacher's windows are told", async () => {
  await add("sam@example.com");
  const own = { ...ofClass, email: "tess@example.com" };
  expect(await statusOf(tess, ":team/remove-member", own)).toBe(422);
  expect(await statusOf(tess, ":team/set-admin", { ...own, "admin?": false })).toBe(422);
  expect(
    await statusOf(head, ":organization/remove-admin", {
      "organization-id": "school",
      email: "head@example.com",
    }),
  ).toBe(422);

  await sam.connected();
  await tess.mutate(":team/set-admin", { ...ofClass, email: "sam@example.com", "admin?": true });
  await sam.next(":desk/refresh-current-account");
  await tess.mutate(":team/add-member", { ...ofClass, emails: ["una@example.com"] });
  await sam.next(":teams/changed");
  sam.close();
  expect(await sam.ask([":current-account"])).toMatchObject({ "teacher?": true });
  await tess.mutate(":team/set-admin", { ...ofClass, email: "sam@example.com", "admin?": false });
});

test("the reset mail goes to the student alone", async () => {
  await add("sam@example.com");
  const answer = await tess.mutate(":team/reset-member-password", { ...ofClass, email: "sam@example.com" });
  expect(mailsTo(service.dataDir, "sam@example.com").at(-1)).toContain("/password-reset/");
  expect(encode(answer)).not.toContain("password-reset/");
});

test("a template reaches the members while it is shared, and only its owner can share it", async () => {
  await add("sam@example.com");
  const newTemplate = async (client: TestClient) => {
    await client.mutate(":templates/new-outline", { description: "Three acts", template: { beats: [] } });
    return { ...ofClass, "template-id": (await templateIdsOf(client))[0] };
  };
  const [own, foreign] = [await newTemplate(tess), await newTemplate(head)];
  expect(await statusOf(tess, ":team/add-template", foreign)).toBe(422);
  await tess.mutate(":team/add-template", own);
  expect(await templateIdsOf(sam)).toEqual([own["template-id"]]);
  await tess.mutate(":team/remove-member", { ...ofClass, email: "sam@example.com" });
  expect(await templateIdsOf(sam)).toEqual([]);
});

test("a group of the file is made once, and a school's admin manages its classrooms", async () => {
  const made = thenOf(
    await head.mutate(":organization/create-team", { "organization-id": "school", name: "Class 2" }),
  );
  await tess.mutate(":teams/rename", { ...ofClass, name: "Owls" });
  await service.restart();
  expect(await teamOf(head, made["team-id"])).toMatchObject({ name: "Class 2", "student-team?": true });
  expect((await teamOf(tess))?.name).toBe("Owls");
});

test("a group whose last admin has closed their account goes back to those of the file", async () => {
  const late = new TestClient(service.url);
  await late.hello();
  const login = await late.post("/login", { email: "late@example.com", password: "Late-secret" });
  late.authToken = field(login.body, "token") as string;
  const demotion = { "team-id": "crew", email: "sam@example.com", "admin?": false };
  expect(await statusOf(late, ":team/set-admin", demotion)).toBe(200);
  expect(await teamOf(sam, "crew")).toBeUndefined();
  await late.mutate(":accounts/delete", {});
  await service.restart();
  for (const admin of [sam, await signedUp(service, "Late")])
    expect(await teamOf(admin, "crew")).toBeDefined();
});

test("each student of an assignment gets a script of their own, and nobody else's", async () => {
  const { draft } = await newScript(tess, { title: "Act one" });
  const request = {
    "draft-id": draft,
    "main-order?": true,
    emails: ["sam@example.com", "head@example.com", "no"],
  };
  expect(
    await statusOf(sam, ":projects/create-assignment", {
      ...request,
      "draft-id": (await newScript(sam)).draft,
    }),
  ).toBe(422);
  const refusal = await tess.mutate(":projects/create-assignment", { ...request, emails: ["no"] });
  expect(field(refusal.body, "backend.mutations/error")).toBe(":no-valid-emails");
  const own = await tess.mutate(":projects/create-assignment", { ...request, emails: ["tess@example.com"] });
  expect(field(own.body, "backend.mutations/error")).toContain("your own email address");

  const created = thenOf(await tess.mutate(":projects/create-assignment", request));
  expect(created["invalid-emails"]).toEqual(["no"]);
  const [id] = (await sam.ask([":desk"]))["invitation-ids"] as string[];
  expect(encode(await sam.ask([":notifications/current"]))).toMatch(/script-title","Act one"/);
  await sam.mutate(":invitations/accept", { id });
  const copies = (await tess.ask([":projects", created["project-id"]]))["scripts"] as string[];
  const seen = await Promise.all(copies.map((copy) => sam.ask([":scripts", copy]).catch(() => undefined)));
  expect(seen.filter(Boolean)).toMatchObject([
    { title: "Act one", info: { "assigned-to": "sam@example.com" }, role: "author" },
  ]);
  expect(copies).toHaveLength(2);
  expect((await sam.query(":projects", created["project-id"])).status).toBe(404);

  // A copy that is deleted stays with the student who has taken it up.
  for (const copy of copies) expect(await statusOf(tess, ":scripts/delete", { "script-id": copy })).toBe(200);
  const left = await Promise.all(
    [sam, tess].map(async (client) => (await client.ask([":desk"]))["script-ids"]),
  );
  const [taken] = copies.filter((_, index) => seen[index]);
  expect(left[0]).toContain(taken);
  expect(copies.filter((copy) => (left[1] as string[]).includes(copy))).toEqual([]);
  expect(await sam.ask([":scripts", taken])).toMatchObject({ role: "owner", "project-id": null });
});

const handOut = async (teacher: TestClient, draft: string, emails: readonly string[], more: object = {}) =>
  thenOf(
    await teacher.mutate(":projects/create-assignment", {
      "draft-id": draft,
      "main-order?": true,
      emails,
      ...more,
    }),
  );
const copiesIn = async (teacher: TestClient, project: unknown) => {
  const ids = (await teacher.ask([":projects", project]))["scripts"] as string[];
  const copies = await Promise.all(ids.map((id) => teacher.ask([":scripts", id])));
  return new Map(copies.map((copy) => [String(field(copy["info"], "assigned-to")), copy]));
};
const takeUp = async (student: TestClient) => {
  for (const id of (await student.ask([":desk"]))["invitation-ids"] as string[])
    await student.mutate(":invitations/accept", { id });
};

test("the same assignment again reaches only who lacks it, and changed words are a new one", async () => {
  const ida = await signedUp(service, "Ida");
  const { draft } = await newScript(tess, { title: "Act two" });
  const first = await handOut(tess, draft, ["ida@example.com", "slow@example.com", "tess@example.com"]);
  const before = await copiesIn(tess, first["project-id"]);
  expect([...before.keys()].sort()).toEqual(["ida@example.com", "slow@example.com"]);
  await takeUp(ida);

  const everybody = ["ida@example.com", "slow@example.com", "new@example.com"];
  const again = await handOut(tess, draft, everybody);
  expect(again["project-id"]).toBe(first["project-id"]);
  const after = await copiesIn(tess, first["project-id"]);
  expect(after.size).toBe(3);
  for (const [email, { id }] of before) expect(after.get(email)?.["id"]).toBe(id);
  const mails = (email: string) =>
    mailsTo(service.dataDir, email).filter(
      (mail) => mail.includes("Act two") && mail.includes("/collaborate/"),
    );
  expect(everybody.map((email) => mails(email).length)).toEqual([1, 2, 1]);

  const other = await handOut(tess, draft, everybody, { "notes?": true });
  expect(other["project-id"]).not.toBe(first["project-id"]);

  // Vic may write in Tess's project, but invites nobody to her copies.
  const vic = await signedUp(service, "Vic");
  await tess.mutate(":team/add-member", { ...ofClass, emails: ["vic@example.com"] });
  await vic.ask([":current-account"]);
  await tess.mutate(":team/set-admin", { ...ofClass, email: "vic@example.com", "admin?": true });
  await share(tess, vic, { "project-id": first["project-id"] });
  await share(tess, vic, { "draft-id": draft }, "admin");
  expect((await handOut(vic, draft, ["slow@example.com"]))["project-id"]).not.toBe(first["project-id"]);
  const slow = await signedUp(service, "Slow");
  await takeUp(slow);
  expect((await slow.ask([":desk"]))["script-ids"]).toContain(before.get("slow@example.com")?.["id"]);
});

test("an assignment that is handed out twice at once makes one project", async () => {
  const { draft } = await newScript(tess, { title: "Act three" });
  const emails = ["ida@example.com", "new@example.com"];
  const made = await Promise.all([handOut(tess, draft, emails), handOut(tess, draft, emails)]);
  expect(made[0]["project-id"]).toBe(made[1]["project-id"]);
  expect((await tess.ask([":projects", made[0]["project-id"]]))["scripts"]).toHaveLength(2);
});

test("each class has a project of its own, which a late student and a corrected list complete", async () => {
  const both = "both@example.com"; // attends two classes
  const classOf = async (name: string) => {
    const emails = [...[1, 2, 3].map((index) => `${name}-${index}@example.com`), both];
    const made = await head.mutate(":organization/create-team", { "organization-id": "school", name });
    const of = { "team-id": thenOf(made)["team-id"] as string };
    const enter = (...more: string[]) => head.mutate(":team/add-member", { ...of, emails: more });
    await enter(...emails);
    return { emails, enter };
  };
  const [first, second] = [await classOf("2b"), await classOf("2c")];
  const { draft } = await newScript(head, { title: "Essay" });
  const projectFor = async (...emails: string[]) => (await handOut(head, draft, emails))["project-id"];
  const projects = [await projectFor(...first.emails), await projectFor(...second.emails)];
  expect(new Set(projects).size).toBe(2);
  const names = await Promise.all(projects.map((id) => head.ask([":projects", id])));
  expect(names.map((project) => project["name"])).toEqual(["Essay – 2b", "Essay – 2c"]);

  await first.enter("2b-late@example.com");
  await second.enter("2c-late@example.com");
  expect([await projectFor("2c-late@example.com"), await projectFor("2b-late@example.com")]).toEqual(
    projects.toReversed(),
  );
  expect(await projectFor(...second.emails.slice(1), "corrected@example.com")).toBe(projects[1]);
  expect([...(await copiesIn(head, projects[0])).keys()].sort()).toEqual(
    [...first.emails, "2b-late@example.com"].sort(),
  );

  const inOrder = [first, second].map(({ emails }) => [both, ...emails.slice(0, -1)]);
  const atOnce = await Promise.all(inOrder.map((emails) => handOut(head, draft, emails, { "notes?": true })));
  expect(new Set(atOnce.map((made) => made["project-id"])).size).toBe(2);
});

test("whoever manages a class without being in it takes out what a removed teacher has shared", async () => {
  const made = await head.mutate(":organization/create-team", { "organization-id": "school", name: "2a" });
  const of = { "team-id": thenOf(made)["team-id"] as string };
  const zoe = await signedUp(service, "Zoe");
  await head.mutate(":team/add-member", { ...of, emails: ["zoe@example.com"] });
  await zoe.ask([":current-account"]);
  await head.mutate(":team/set-admin", { ...of, email: "zoe@example.com", "admin?": true });
  const template = await zoe.mutate(":templates/new-format", { description: "Sonnet", format: {}, info: {} });
  const id = thenOf(template)["template-id"];
  await zoe.mutate(":team/add-template", { ...of, "template-id": id });
  await head.mutate(":team/remove-member", { ...of, email: "zoe@example.com" });
  expect(await teamOf(head, of["team-id"])).toMatchObject({ templates: [{ id, description: "Sonnet" }] });
  await head.mutate(":team/remove-template", { ...of, "template-id": id });
  expect(await teamOf(head, of["team-id"])).toMatchObject({ templates: [] });
});

test("a student's copy that a teacher archives stays on the student's desk", async () => {
  const ole = await signedUp(service, "Ole");
  const { draft } = await newScript(tess, { title: "Act three" });
  const { "project-id": project } = await handOut(tess, draft, ["ole@example.com"]);
  await takeUp(ole);
  const { id } = (await copiesIn(tess, project)).get("ole@example.com")!;
  await tess.mutate(":scripts/archive", { "script-id": id });
  const isArchived = async (client: TestClient) => Boolean((await client.ask([":scripts", id]))["archived?"]);
  expect([await isArchived(tess), await isArchived(ole)]).toEqual([true, false]);
  await tess.mutate(":scripts/unarchive", { "script-id": id });
  expect(await isArchived(tess)).toBe(false);
});

test("a new teacher invites three classes and hands out two assignments on the first day", async () => {
  const nora = await signedUp(service, "Nora");
  await head.mutate(":organization/add-admin", { "organization-id": "school", emails: ["nora@example.com"] });
  const { draft } = await newScript(nora, { title: "Welcome" });
  for (const name of ["1a", "1b", "1c"]) {
    const emails = Array.from({ length: 25 }, (_, index) => `${name}-${index}@example.com`);
    const made = thenOf(
      await nora.mutate(":organization/create-team", { "organization-id": "school", name }),
    );
    const added = await nora.mutate(":team/add-member", { "team-id": made["team-id"], emails });
    expect(thenOf(added)["not-mailed"]).toEqual([]);
    if (name !== "1c") expect(await handOut(nora, draft, emails)).toMatchObject({ "not-mailed": [] });
  }
});

async function changeAddress(client: TestClient, from: string, to: string): Promise<void> {
  await client.mutate(":account/change-email", { "new-email": to });
  const phraseTo = (email: string) =>
    /of this address:\s+(\S[^\r\n]*)/.exec(mailsTo(service.dataDir, email).at(-1) ?? "")?.[1];
  const codes = { "old-code": phraseTo(from), "new-code": phraseTo(to) };
  expect(await statusOf(client, ":account/confirm-email-change", { "new-email": to, ...codes })).toBe(200);
}

test("a wrong address and a capacity are corrected in the file, and who was removed stays so", async () => {
  const group = { id: "lab", name: "Lab", classroom: true, capacity: 5 };
  const start = (admins: readonly string[], capacity = 5) =>
    service.restart(() =>
      readFileAs({ ...deployment, teams: [...deployment.teams, { ...group, admins, capacity }] }),
    );
  await start(["paul@exmaple.com"]);
  const paul = await signedUp(service, "Paul");
  expect(await teamOf(paul, "lab")).toBeUndefined();
  await start(["paul@example.com"], 30);
  expect(await teamOf(paul, "lab")).toMatchObject({ info: { capacity: 30 } });

  await start(["paul@example.com", "rita@example.com"]);
  const rita = await signedUp(service, "Rita");
  expect(await teamOf(rita, "lab")).toBeDefined();
  await changeAddress(paul, "paul@example.com", "paul@example.org");
  await rita.mutate(":team/remove-member", { "team-id": "lab", email: "paul@example.org" });
  await start(["paul@example.com", "rita@example.com"]);
  expect(await teamOf(paul, "lab")).toBeUndefined();
  await start(["rita@example.com"]);
  await start(["paul@example.org", "rita@example.com"]);
  expect(await teamOf(paul, "lab")).toBeDefined();
});
