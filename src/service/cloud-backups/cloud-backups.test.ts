import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { dict, setOf } from "@model/data";
import {
  mailsTo,
  newScript,
  share,
  signedUp,
  type TestClient,
  testService,
  thenOf,
} from "@service/test-client";
import { afterAll, expect, test } from "vitest";
import { TEST_GRANT, testDrive } from "./test-drive";

const drive = await testDrive();
const service = await testService({ drive: drive.settings, cloudBackupSeconds: 0.3 });
afterAll(() => Promise.all([service.close(), drive.close()]));

const isConnected = async (client: TestClient) =>
  (await client.ask([":current-account"]))["gdrive-connected?"] === true;

/** As a browser that nobody is signed in to: from a window's settings over the question whose scripts these are. */
async function setOut(client: TestClient) {
  const { token } = thenOf(await client.mutate(":account/login-token"));
  const address = `${service.url}/auth/google?login-token=${token}&once=true`;
  const answer = await fetch(address, { redirect: "manual" });
  const question = await answer.text();
  expect(question).toMatch(/The documents of \w+@example\.com will be copied/);
  const consent = new URL(/href="(https?:[^"]*)"/.exec(question)![1]!.replaceAll("&#38;", "&"));
  return { address, consent, cookie: answer.headers.get("set-cookie")?.split(";")[0] ?? "" };
}

const comeBack = ({ consent, cookie }: { consent: URL; cookie: string }, code = "allowed") =>
  fetch(
    `${consent.searchParams.get("redirect_uri")}?state=${consent.searchParams.get("state")}&code=${code}`,
    {
      headers: { cookie },
    },
  );

test("a stranger's link doesn't fill the drive of whoever is signed in", async () => {
  const [eve, abe] = [await signedUp(service, "Eve"), await signedUp(service, "Abe")];
  const { token } = thenOf(await eve.mutate(":account/login-token"));
  const headers = { cookie: `session=${abe.authToken}` };
  const address = `${service.url}/auth/google?login-token=${token}`;
  expect((await fetch(address, { redirect: "manual", headers })).status).toBe(400);
});

test("only the browser that set out connects a drive, once, and the grant is nowhere to be read", async () => {
  const bea = await signedUp(service, "Bea");
  const way = await setOut(bea);
  expect(way.consent.searchParams.get("scope")).toMatch(/drive\.file$/);
  expect((await fetch(way.address, { redirect: "manual" })).status).toBe(400);
  expect((await comeBack({ ...way, cookie: "" })).status).toBe(400);
  expect((await comeBack(way, "denied")).status).toBe(400);
  expect(await isConnected(bea)).toBe(false);
  const second = await setOut(bea);
  expect([(await comeBack(second)).status, (await comeBack(second)).status]).toEqual([200, 400]);
  expect(await isConnected(bea)).toBe(true);
  expect(JSON.stringify(await bea.ask([":current-account"]))).not.toContain(TEST_GRANT);
  for (const name of readdirSync(service.dataDir).filter((file) => file.startsWith("service.db")))
    expect(readFileSync(join(service.dataDir, name)).includes(TEST_GRANT)).toBe(false);
});

test("an owner's scripts are copied in the chosen formats, replaced in place, until the grant is refused", async () => {
  const [ada, tom] = [await signedUp(service, "Ada"), await signedUp(service, "Tom")];
  const { script } = await newScript(ada, { title: "Héron" });
  await newScript(tom, { title: "Heard" }).then((heard) => share(tom, ada, { "script-id": heard.script }));
  const exclude = (...formats: string[]) =>
    ada.mutate(":account/update-settings", {
      changes: [{ p: [":excluded-backup-formats"], v: setOf(formats) }],
    });
  const paths = () => drive.listed().map(({ path }) => path);
  await exclude(":fdx");
  await comeBack(await setOut(ada));
  await expect.poll(paths).toEqual(["Kestrane Pro/Backups/Héron.fountain"]);
  await exclude();
  await expect.poll(paths).toHaveLength(2);
  expect(drive.listed()[1]?.text).toContain("<Paragraph");

  await ada.mutate(":scripts/update", {
    "script-id": script,
    fields: { title: "Reiher" },
    "info-changes": dict(),
  });
  const renamed = ["Kestrane Pro/Backups/Reiher.fountain", "Kestrane Pro/Backups/Reiher.fdx"];
  await expect.poll(paths).toEqual(renamed);

  drive.state.isFull = true;
  await newScript(ada, { title: "More" });
  const mails = (subject: string) =>
    mailsTo(service.dataDir, "ada@example.com").filter((mail) => mail.includes(subject));
  await expect.poll(() => mails("has no room")).toHaveLength(1);
  drive.state.isFull = false;
  await expect.poll(paths).toHaveLength(4);

  drive.state.grant = "another";
  await newScript(ada, { title: "Last" });
  await expect.poll(() => mails("have stopped")).toHaveLength(1);
  expect(await isConnected(ada)).toBe(false);
  expect(mails("has no room")).toHaveLength(1);
});
