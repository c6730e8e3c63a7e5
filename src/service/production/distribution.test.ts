import { randomUUID } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Dict, dict, lookup, type Path } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Distribution, DistributionLink } from "@model/production/distribution";
import { pagesOfPdf } from "@service/imports/test-files";
import {
  field,
  mailsTo,
  newScript,
  share,
  signedUp,
  type TestClient,
  testService,
  thenOf,
} from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { StoredDistribution } from "./distribution-records";

const dataDir = mkdtempSync(join(tmpdir(), "service-"));
/** Takes its time over each mail, refuses whose address stands in a file, and fails after mails to "late...". */
const mailProgram = `
mail=$(cat); to=$(echo "$mail" | sed -n 's/^To: //p'); sleep 0.02
grep -qx "$to" ${dataDir}/refused && exit 1
echo "$mail" > "${dataDir}/mails/$(date +%s%N)-$to.eml"
case "$to" in late*) exit 1;; esac`;
const refuse = (...addresses: readonly string[]) =>
  writeFileSync(join(dataDir, "refused"), addresses.join("\n"));

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let ben: TestClient;
let [script, draft] = ["", ""];

beforeAll(async () => {
  mkdirSync(join(dataDir, "mails"));
  refuse();
  writeFileSync(join(dataDir, "mail.sh"), mailProgram);
  service = await testService({ dataDir, mailCommand: `sh ${dataDir}/mail.sh` });
  [ada, ben] = [await signedUp(service, "Ada"), await signedUp(service, "Ben")];
  ({ script, draft } = await newScript(ada));
  await share(ada, ben, { "script-id": script });
});
afterAll(() => service.close());

const prepare = async (client: TestClient, title = "sheet") => {
  const report = { "script-id": script, kind: ":sides", date: "2027-03-04", title, filename: title };
  const answer = await client.mutate(":production.distro/prepare", report);
  return String(thenOf(answer)["distro-id"]);
};
const infoOf = async (id: string) => (await ada.ask([":distros/info", id])) as unknown as StoredDistribution;
const listed = async () => field(await ada.ask([":distros/for-script", script]), "distro-ids") as string[];
const send = (client: TestClient, id: string, emails?: readonly string[], description = "Hello") =>
  client.mutate(":production.distro/send", {
    "distro-id": id,
    ...(emails && { description, recipients: emails.map((email) => ({ email })) }),
  });
const missed = async (id: string) => {
  const links = field(await ada.ask([":distros/links", id]), "links") as readonly DistributionLink[];
  return links.flatMap((link) => (link["missed?"] ? [link.email] : []));
};
async function write(
  to: string,
  t: string,
  after: string | null = null,
  kind: ":action" | ":scene" = ":action",
): Promise<string> {
  const topic = [":drafts", to];
  await ada.connected();
  ada.send(":editor/open", { topic, "open-id": "open" });
  const { data } = await ada.next(":backend/opened");
  const paragraphs = [newParagraph(kind, { content: { t } })];
  ada.send(":editor/opss", {
    topic,
    "envelope-id": randomUUID(),
    "base-id": field(lookup(data as Dict<Path, unknown>, [":drafts", to]), "change-id"),
    opss: [[[":insert-paragraphs-after", { paragraphs, "after-paragraph-id": after }]]],
  });
  await ada.next(":backend/ack");
  ada.close();
  return paragraphs[0]!.id;
}
const linkIn = (email: string) => /http\S+\/distro\/\S+/.exec(mailsTo(dataDir, email)[0]!)![0];
const crew = (name: string, count: number) =>
  Array.from({ length: count }, (_, k) => `${name}${k}@example.com`);

test("a distribution that is stopped among its mails reaches each of thirty people once", async () => {
  const [id, people] = [await prepare(ada), crew("crew", 30)];
  const first = send(ada, id, people).catch(() => undefined);
  const sent = () => people.filter((email) => mailsTo(dataDir, email).length > 0).length;
  await expect.poll(sent).toBeGreaterThan(3);
  expect((await send(ada, id, people)).status).not.toBe(200);
  await service.restart();
  await first;
  expect(sent()).toBeLessThan(30);
  expect(await missed(id)).toHaveLength(30 - sent());
  expect((await send(ada, id, people)).status).toBe(200);
  expect(people.map((email) => mailsTo(dataDir, email).length)).toEqual(people.map(() => 1));
  expect(await missed(id)).toEqual([]);
});

test("whom the mail program refuses is named, and gets it with the next try alone", async () => {
  const [id, [one, two, three]] = [await prepare(ada), crew("cast", 3) as [string, string, string]];
  refuse(two);
  expect(thenOf(await send(ada, id, [one, two, three]))["failed"]).toEqual([two]);
  expect(await missed(id)).toEqual([two]);
  refuse();
  expect((await send(ben, id)).status).not.toBe(200);
  expect(thenOf(await send(ada, id))["failed"]).toEqual([]);
  expect([one, two, three].map((email) => mailsTo(dataDir, email).length)).toEqual([1, 1, 1]);
  expect((await fetch(linkIn(two))).status).toBe(200);
  expect(mailsTo(dataDir, two)[0]).toContain("Reply-To: ada@example.com");
});

test("a reader's PDF opens in any browser, again and again, until the script is no longer theirs to read", async () => {
  const cy = await signedUp(service, "Cy");
  await share(ada, cy, { "script-id": script }, "readonly");
  const id = await prepare(ada);
  const addressFor = async (reader: TestClient) => {
    const { info, "reader-token": token } = (await reader.ask([
      ":distros/info",
      id,
    ])) as unknown as Distribution;
    return `${service.url}/distro/${info.preview["export-id"]}?reader=${token}`;
  };
  const [own, cys] = [await addressFor(ada), await addressFor(cy)];
  const statuses = () =>
    Promise.all([own, cys, cys, `${cys}x`].map(async (each) => (await fetch(each)).status));
  expect(await statuses()).toEqual([200, 200, 200, 404]);
  const grants = (await ada.ask([":draft-infos", draft]))["collab-ids"] as readonly string[];
  await cy.mutate(":collaborators/leave", { "collaborator-id": grants.at(-1) });
  expect(await statuses()).toEqual([200, 404, 404, 404]);
});

test("who has fetched one of two files isn't mailed again", async () => {
  await write(draft, "");
  const id = await prepare(ada);
  expect((await infoOf(id)).info.preview.diffed).toBeTruthy();
  expect(thenOf(await send(ada, id, ["late@example.com", "usual@example.com"]))["failed"]).toHaveLength(1);
  expect((await fetch(linkIn("late@example.com"))).status).toBe(200);
  expect((await send(ada, id)).status).toBe(200);
  expect(mailsTo(dataDir, "late@example.com")).toHaveLength(1);
});

test("a program that checks a mail has got its file, which isn't opened before a browser asks for it", async () => {
  const id = await prepare(ada);
  await send(ada, id, ["late-checked@example.com", "usual@example.com"]);
  const opened = async () => {
    const links = field(await ada.ask([":distros/links", id]), "links") as readonly DistributionLink[];
    return links.some((link) => link.email.startsWith("late") && link["downloaded-at"]);
  };
  const link = linkIn("late-checked@example.com");
  expect((await fetch(link, { headers: { "accept-language": "" } })).status).toBe(200);
  expect(await opened()).toBe(false);
  await send(ada, id);
  expect(mailsTo(dataDir, "late-checked@example.com")).toHaveLength(1);
  await fetch(link, { headers: { "accept-language": "en" } });
  expect(await opened()).toBe(true);
});

test("what somebody else has sent is refused, and so is another text of one's own", async () => {
  const id = await prepare(ada);
  await send(ben, id, crew("ben", 1));
  expect((await send(ada, id, crew("ada", 1))).status).not.toBe(200);
  expect((await send(ben, id, crew("ben", 1), "Other words")).status).not.toBe(200);
  const another = { "distro-id": id, description: "Hello", recipients: [{ email: crew("ben", 1)[0] }] };
  expect((await ben.mutate(":production.distro/send", { ...another, subject: "Earlier" })).status).not.toBe(
    200,
  );
  expect((await send(ben, id, crew("ben", 1))).status).toBe(200);
  expect(mailsTo(dataDir, "ben0@example.com")).toHaveLength(1);
});

test("the pages name the revision that they are filed as", async () => {
  const header = { left: { t: "{{ revision.revision-color }}" } };
  const changes = dict<Path, unknown>([[[":page"], { "first-header-page": 0, header }]]);
  await ada.mutate(":scripts/update", { "script-id": script, "info-changes": changes });
  const pages = async (email: string) => {
    await send(ada, await prepare(ada), [email]);
    const file = await fetch(linkIn(email));
    return (await pagesOfPdf(new Uint8Array(await file.arrayBuffer()))).join(" ");
  };
  expect(await pages("blue@example.com")).toContain("Blue Rev.");
  const { "snapshot-id": snapshot } = await infoOf(await prepare(ada));
  await ada.mutate(":snapshots/update-info", {
    "draft-id": draft,
    "snapshot-id": snapshot,
    "revision-color": "pink",
  });
  expect(await pages("pink@example.com")).toContain("Pink Rev.");
});

test("revised pages are those with marks and those since the last distribution", async () => {
  const own = await newScript(ada);
  const ofScript = { "script-id": own.script };
  const distro = { "export-settings": { "export-area": "revisions" } };
  await ada.mutate(":scripts/update", { ...ofScript, "info-changes": { distro } });
  const markSince = (base: object) =>
    ada.mutate(":drafts/set-tracking-base", { "draft-id": own.draft, ...base });
  const prepared = async () =>
    String(thenOf(await ada.mutate(":production.distro/prepare", ofScript))["distro-id"]);
  const pages = async (email: string) => {
    const id = await prepared();
    expect((await infoOf(id)).info.preview.diffed).toBeUndefined();
    await send(ada, id, [email]);
    return pagesOfPdf(await (await fetch(linkIn(email))).bytes());
  };
  await markSince({ "from-fork?": true });
  const long = await write(own.draft, "Rain. ".repeat(2000));
  const trial = await pages("trial@example.com");
  expect(trial.length).toBeGreaterThan(3);
  await write(own.draft, "Wind.", long);
  expect(await pages("all@example.com")).toHaveLength(trial.length);
  await write(own.draft, "Snow.", long);
  await markSince({ "snapshot-id": (await infoOf(await prepared()))["snapshot-id"] });
  expect(await pages("next@example.com")).toEqual([expect.any(String), expect.stringContaining("Snow.")]);
});

test.each<readonly [string, sent: readonly (readonly string[])[], changed: readonly string[]]>([
  ["a copy for a newcomer", [crew("team", 2), ["new@example.com"]], ["ROOM 1", "ROOM 2"]],
  ["a trial to oneself", [crew("team", 2), ["ada@example.com"]], ["ROOM 1", "ROOM 2"]],
  ["what one of three gets each week", [crew("team", 3), crew("team", 1), crew("team", 1)], ["ROOM 3"]],
])("changes count since what the readers know: after %s", async (_, sent, changed) => {
  const own = await newScript(ada);
  const prepared = async () =>
    String(thenOf(await ada.mutate(":production.distro/prepare", { "script-id": own.script }))["distro-id"]);
  for (const [k, emails] of sent.entries()) {
    await write(own.draft, `INT. ROOM ${k} - DAY`, null, ":scene");
    await send(ada, await prepared(), emails);
  }
  await write(own.draft, `INT. ROOM ${sent.length} - DAY`, null, ":scene");
  const { changelog } = await infoOf(await prepared());
  expect(changelog?.match(/ROOM \d/g)?.sort()).toEqual(changed);
});

test("a schedule's paper is old once its schedule has changed", async () => {
  const id = await prepare(ada);
  const isOld = async () => ((await infoOf(id)) as { readonly "outdated?"?: boolean })["outdated?"];
  expect(await isOld()).toBeFalsy();
  await write(draft, "New.");
  expect(await isOld()).toBe(true);
});

test("newer pages take the place of one's own that weren't sent, with their files", async () => {
  const isKept = (info: StoredDistribution["info"]) =>
    readdirSync(join(dataDir, "distributions")).includes(info.preview["export-id"]);
  const bens = await prepare(ben);
  const id = await prepare(ada);
  const [before, all] = [await infoOf(id), await listed()];
  expect(isKept(before.info)).toBe(true);
  expect(await prepare(ada)).toBe(id);
  const now = await infoOf(id);
  expect(now["inserted-at"].getTime()).toBeGreaterThan(before["inserted-at"].getTime());
  expect(await listed()).toEqual(all);
  expect(all).toContain(bens);
  await expect.poll(() => isKept(before.info)).toBe(false);
  expect(isKept(now.info)).toBe(true);
  const old = {
    "distro-id": id,
    recipients: [{ email: "x@example.com" }],
    "export-id": before.info.preview["export-id"],
  };
  expect((await ada.mutate(":production.distro/send", old)).status).not.toBe(200);
});
