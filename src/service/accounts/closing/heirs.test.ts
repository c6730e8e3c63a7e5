import { randomUUID } from "node:crypto";
import { type Dict, entries, type Path } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import { documentTaggings } from "@model/production/taggings";
import { sortProductionTags } from "@model/production/tags";
import { taggingsOrder } from "@model/production/types";
import { typing } from "@service/test-belongings";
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

let service: Awaited<ReturnType<typeof testService>>;
/** Ada owns the project, Bea and Cleo are authors in it, and Cleo never writes a word. */
let [ada, bea, cleo] = [] as unknown as [TestClient, TestClient, TestClient];

beforeAll(async () => {
  service = await testService();
  [ada, bea, cleo] = [
    await signedUp(service, "Ada"),
    await signedUp(service, "Bea"),
    await signedUp(service, "Cleo"),
  ];
  await Promise.all([ada.connected(), bea.connected()]);
});

afterAll(async () => {
  for (const client of [ada, bea]) client.close();
  await service.close();
});

async function write(client: TestClient, draft: string): Promise<void> {
  client.send(":editor/opss", await typing(client, draft, "words "));
  await client.next(":backend/ack");
}

/** What each of them finds on their desk. */
const onDesks = (script: string) =>
  Promise.all(
    [ada, bea, cleo].map(async (client) => {
      if (!((await client.ask([":desk"]))["script-ids"] as string[]).includes(script)) return "-";
      const { role, "archived?": isArchived } = await client.ask([":scripts", script]);
      return `${String(role)}${isArchived ? ", archived" : ""}`;
    }),
  );

type Ids = Readonly<Record<"script-id" | "project-id", string>>;

const deleteProject = (ids: Ids) => ada.mutate(":projects/delete", ids);
const moveAway = async (ids: Ids) => {
  const elsewhere = thenOf(await ada.mutate(":projects/create", { name: "Elsewhere" }));
  await ada.mutate(":scripts/move-to-project", { ...ids, ...elsewhere });
  return elsewhere;
};
const moveBack = (ids: Ids) => ada.mutate(":scripts/move-to-project", ids);
const changeBea = async (ids: Ids, level: keyof Ids, action: "remove" | "set-role") => {
  const { id } = await bea.ask([":current-account"]);
  const { body } = await ada.query(level === "script-id" ? ":scripts" : ":projects/collabs", ids[level]);
  const records = Array.from(entries(body as Dict<Path, Record<string, unknown>>), ([, each]) => each);
  const grant = records.find((each) => each["account-id"] === id && each[level]);
  return ada.mutate(`:collaborators/${action}`, { "collaborator-id": grant?.["id"], role: "readonly" });
};

test.each<[string, readonly [string, string, string], (ids: Ids) => Promise<unknown>, string?, string?]>([
  ["Ada deletes what she alone wrote", ["-", "-", "-"], (ids) => ada.mutate(":scripts/delete", ids)],
  [
    "Ada deletes what Bea wrote with her",
    ["owner, archived", "author", "author"],
    (ids) => ada.mutate(":scripts/delete", ids),
    "ada",
    "bea",
  ],
  [
    "Ada deletes what Bea made",
    ["owner, archived", "owner", "author"],
    (ids) => ada.mutate(":scripts/delete", ids),
    "bea",
  ],
  [
    "Bea deletes what she made",
    ["owner", "owner, archived", "author"],
    (ids) => bea.mutate(":scripts/delete", ids),
    "bea",
  ],
  [
    "Ada deletes what Bea wrote with her, and brings it back",
    ["owner", "author", "author"],
    async (ids) => {
      await ada.mutate(":scripts/delete", ids);
      return ada.mutate(":scripts/unarchive", ids);
    },
    "ada",
    "bea",
  ],
  ["Ada's project goes, with her own script", ["owner, archived", "-", "-"], deleteProject],
  ["Ada's project goes, with Bea's words", ["owner, archived", "author", "-"], deleteProject, "ada", "bea"],
  ["Ada's project goes, with Bea's script", ["admin, archived", "owner", "-"], deleteProject, "bea"],
  ["Ada moves it away", ["owner", "-", "-"], moveAway],
  ["Ada moves it away, with Bea's words", ["owner", "author", "-"], moveAway, "ada", "bea"],
  [
    "It was elsewhere for a while, and Ada removes Bea",
    ["owner", "-", "author"],
    async (ids) => {
      await moveAway(ids);
      await moveBack(ids);
      return changeBea(ids, "project-id", "remove");
    },
    "ada",
    "bea",
  ],
  [
    "Ada removes Bea while it is elsewhere, and it returns",
    ["owner", "-", "author"],
    async (ids) => {
      await moveAway(ids);
      await changeBea(ids, "project-id", "remove");
      return moveBack(ids);
    },
    "ada",
    "bea",
  ],
  [
    "Ada lets Bea into the other project, removes her from the first, and it returns",
    ["owner", "author", "author"],
    async (ids) => {
      const elsewhere = await moveAway(ids);
      await share(ada, bea, elsewhere);
      await changeBea(ids, "project-id", "remove");
      return moveBack(ids);
    },
    "ada",
    "bea",
  ],
  [
    "Ada lets Bea only read it elsewhere, and it returns",
    ["owner", "readonly", "author"],
    async (ids) => {
      await moveAway(ids);
      await changeBea(ids, "script-id", "set-role");
      return moveBack(ids);
    },
    "ada",
    "bea",
  ],
  [
    "Ada archives it, and Bea brings it back",
    ["owner", "author", "author"],
    async (ids) => {
      await ada.mutate(":scripts/archive", ids);
      expect(await onDesks(ids["script-id"])).toEqual([
        "owner, archived",
        "author, archived",
        "author, archived",
      ]);
      await bea.mutate(":scripts/unarchive", ids);
    },
  ],
  [
    "Bea archives it, and brings it back",
    ["owner", "author", "author"],
    async (ids) => {
      await bea.mutate(":scripts/archive", ids);
      expect(await onDesks(ids["script-id"])).toEqual(["owner", "author, archived", "author"]);
      await bea.mutate(":scripts/unarchive", ids);
    },
  ],
  [
    "Bea may only read it, and Ada archives it",
    ["owner, archived", "readonly, archived", "author, archived"],
    async (ids) => {
      await changeBea(ids, "project-id", "set-role");
      expect((await bea.mutate(":scripts/archive", ids)).status).toBe(422);
      await ada.mutate(":scripts/archive", ids);
      const { "master-id": draft } = await bea.ask([":scripts", ids["script-id"]]);
      expect((await bea.query(":drafts", draft)).status).toBe(200);
    },
  ],
])("%s: on the desks there is then %j", async (_, left, tidyUp, maker = "ada", writer) => {
  const { "project-id": project } = thenOf(await ada.mutate(":projects/create", { name: "Show" }));
  for (const client of [bea, cleo]) await share(ada, client, { "project-id": project });
  const { script, draft } = await newScript(maker === "ada" ? ada : bea, { "project-id": project });
  await write(maker === "ada" ? ada : bea, draft);
  if (writer) await write(bea, draft);
  expect(field(await tidyUp({ "script-id": script, "project-id": project as string }), "status") ?? 200).toBe(
    200,
  );
  expect(await onDesks(script)).toEqual(left);
});

test("who is left a script doesn't see what its former owner kept to themselves", async () => {
  const { script, draft } = await newScript(ada);
  await share(ada, bea, { "script-id": script });
  await write(bea, draft);
  const { "copy-id": copy } = thenOf(await ada.mutate(":drafts/fork", { "draft-id": draft }));
  await write(ada, String(copy));
  expect((await ada.ask([":scripts/keepers", script]))["names"]).toEqual(["Bea"]);
  const { "change-id": base } = await ada.ask([":draft-infos", copy]);
  ada.send(":editor/join", { topic: [":drafts", copy], "base-id": base });
  await ada.next(":backend/subscribed");
  await ada.mutate(":scripts/delete", { "script-id": script });
  // Her window isn't told that the service had lost the copy.
  expect((await ada.next(":backend/access-refused"))["own?"]).toBe(true);
  expect((await bea.query(":drafts", draft)).status).toBe(200);
  expect((await bea.query(":drafts", copy)).status).toBe(404);
});

test("who wrote on in the copy of a former co-writer keeps it when that one closes their account", async () => {
  const finn = await signedUp(service, "Finn");
  const { script, draft } = await newScript(ada);
  await share(ada, finn, { "script-id": script });
  const { "copy-id": copy } = thenOf(await finn.mutate(":drafts/fork", { "draft-id": draft }));
  const { body } = await finn.query(":scripts", script);
  const records = Array.from(entries(body as Dict<Path, Record<string, unknown>>), ([, each]) => each);
  const { id } = await finn.ask([":current-account"]);
  const grant = records.find((each) => each["account-id"] === id && each["script-id"]);
  await finn.mutate(":collaborators/leave", { "collaborator-id": grant?.["id"] });
  await write(ada, String(copy));
  await finn.mutate(":accounts/delete", {});
  expect((await ada.query(":drafts", copy)).status).toBe(200);
});

test("who wrote as a guest and has an account since keeps a script that its owner deletes", async () => {
  const { script, draft } = await newScript(ada);
  const invitees = [{ email: "gus@example.com" }];
  await ada.mutate(":invitations/create", { "script-id": script, "guests?": true, invitees });
  const token = /collaborate\/([\w-]+)/.exec(mailsTo(service.dataDir, "gus@example.com").at(-1)!)![1];
  const guest = new TestClient(service.url);
  await guest.hello();
  guest.authToken = field((await guest.post("/login", { token })).body, "token") as string;
  await guest.connected();
  await write(guest, draft);
  guest.close();
  await bea.mutate(":invitations/accept", { token });
  await ada.mutate(":scripts/delete", { "script-id": script });
  expect(await onDesks(script)).toEqual(["-", "owner", "-"]);
});

test.each([":scripts/delete", ":accounts/delete"])(
  "who is left a script by %s, or was given a copy, has its breakdown again in a project of their own",
  async (action) => {
    const dora = await signedUp(service, `Dora${action.length}`);
    const { script, draft } = await newScript(
      dora,
      thenOf(await dora.mutate(":projects/create", { name: "Show" })),
    );
    await share(dora, bea, { "script-id": script });
    const id = randomUUID();
    const ofScript = { "script-id": script };
    await bea.mutate(":production/add-tag", {
      ...ofScript,
      "tag-id": id,
      "info-changes": { label: "Dragons" },
    });
    const element = { ...newParagraph(":production/tagging", { content: { t: "Old Grey" } }), "tag-id": id };
    bea.send(":editor/opss", {
      ...(await typing(bea, draft, "words ")),
      opss: [[[":insert-paragraphs-after", { path: taggingsOrder, paragraphs: [element] }]]],
    });
    await bea.next(":backend/ack");

    const copyFor = async (client: TestClient, email: string, owner: TestClient) => {
      await owner.mutate(":invitations/create", { ...ofScript, "copy?": true, invitees: [{ email }] });
      const [, token] = /collaborate\/([\w-]+)/.exec(mailsTo(service.dataDir, email).at(-1)!)!;
      return thenOf(await client.mutate(":invitations/accept", { token }))["draft-id"] as string;
    };
    const copy = await copyFor(cleo, "cleo@example.com", dora);

    await dora.mutate(action, ofScript);
    const eve = await signedUp(service, `Eve${action.length}`);
    const copyOfHeir = await copyFor(eve, `eve${action.length}@example.com`, bea);
    for (const [client, draftId] of [
      [bea, draft],
      [cleo, copy],
      [eve, copyOfHeir],
    ] as const) {
      const own = thenOf(await client.mutate(":projects/create", { name: "Mine" }));
      const ofCopy = { "script-id": (await client.ask([":drafts", draftId]))["script-id"] };
      await client.mutate(":scripts/move-to-project", { ...own, ...ofCopy });
      const moved = await client.ask([":scripts", ofCopy["script-id"]]);
      const head = (await client.ask([":drafts", draftId])) as { readonly document?: Document };
      const used = documentTaggings(head).map((tagging) => tagging["tag-id"]);
      const tags = sortProductionTags(moved["project-production"] ?? {});
      expect(tags.filter((tag) => used.includes(tag.id))).toMatchObject([{ label: "Dragons" }]);
    }
  },
);

test("who is the owner of the project that a script goes to is the owner of the script", async () => {
  const [from, to] = [
    thenOf(await ada.mutate(":projects/create", { name: "Show" })),
    thenOf(await bea.mutate(":projects/create", { name: "Next" })),
  ];
  await share(ada, bea, from);
  await share(bea, ada, to);
  const { script, draft } = await newScript(ada, from);
  await write(bea, draft);
  await ada.mutate(":scripts/move-to-project", { ...to, "script-id": script });
  expect(await onDesks(script)).toEqual(["owner", "owner", "-"]);
});

test("who is left a script doesn't see what another member of its former project writes on their own", async () => {
  const project = thenOf(await ada.mutate(":projects/create", { name: "Show" }));
  for (const client of [bea, cleo]) await share(ada, client, project);
  const { script, draft } = await newScript(ada, project);
  await write(bea, draft);
  const { "copy-id": copy } = thenOf(await cleo.mutate(":drafts/fork", { "draft-id": draft }));
  await ada.mutate(":scripts/delete", { "script-id": script });
  const statuses = [ada, bea, cleo].map(async (client) => (await client.query(":drafts", copy)).status);
  expect(await Promise.all(statuses)).toEqual([404, 404, 200]);
});

test("a deleted script passes to who keeps it, and not to an admin who never wrote in it", async () => {
  const { script, draft } = await newScript(ada);
  await share(ada, cleo, { "script-id": script }, "admin");
  await share(ada, bea, { "script-id": script });
  await write(bea, draft);
  await ada.mutate(":scripts/delete", { "script-id": script });
  expect(await onDesks(script)).toEqual(["-", "owner", "admin"]);
});

test("who shares only a published copy of a deleted script keeps what they wrote there", async () => {
  const { script, draft } = await newScript(ada, { title: "Low Tide" });
  const { "copy-id": copy } = thenOf(
    await ada.mutate(":drafts/fork", { "draft-id": draft, description: "Night" }),
  );
  await ada.mutate(":drafts/publish", { "draft-id": copy });
  for (const client of [bea, cleo]) await share(ada, client, { "draft-id": copy });
  await write(bea, String(copy));
  await ada.mutate(":scripts/delete", { "script-id": script });
  const titles = async (client: TestClient) => {
    const { "script-ids": ids } = await client.ask([":desk"]);
    return Promise.all((ids as string[]).map(async (id) => (await client.ask([":scripts", id]))["title"]));
  };
  expect(await titles(bea)).toContain("Low Tide (Night)");
  expect(await titles(cleo)).not.toContain("Low Tide (Night)");
});
