import { type Dict, encode, values } from "@model/data";
import { newScript, share, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let bob: TestClient;
beforeAll(async () => {
  service = await testService({ flavour: "kestranepro" });
  [ada, bob] = await Promise.all([signedUp(service, "Ada"), signedUp(service, "Bob")]);
});
afterAll(() => service.close());

async function projectWithKey() {
  const project = thenOf(await ada.mutate(":projects/create", { name: "Saltmarsh" }))["project-id"];
  const of = { "project-id": project };
  const { script } = await newScript(ada, { ...of, title: "Low Water", level: ":first-script" });
  const { secret, "api-key-id": id } = thenOf(await ada.mutate(":api-keys/create", of));
  const get = (path: string, inProject = project) =>
    fetch(`${service.url}/api/projects/project_${inProject}${path}`, {
      headers: { authorization: `Bearer ${secret}` },
    });
  return { of, script, secret: String(secret), key: { "api-key-id": id }, get };
}

test("a key reads a snapshot until it is revoked, and its secret is told once", async () => {
  const { of, script, secret, key, get } = await projectWithKey();
  expect(await (await get("/scripts")).json()).toEqual({ scripts: [{ id: script, title: "Low Water" }] });
  const { snapshots } = await (await get(`/scripts/${script}/snapshots`)).json();
  const { paragraphs } = await (await get(`/scripts/${script}/snapshots/${snapshots[0].id}`)).json();
  expect(paragraphs).toContainEqual({ kind: "scene", text: expect.stringMatching(/\w/) });

  const listed = encode((await ada.query(":api-keys/for-project-id", of)).body);
  expect(listed).toContain("last-used-at");
  expect(listed).not.toMatch(/secret/);
  expect((await ada.post("/data", { query: [":desk"] }, { authorization: `Bearer ${secret}` })).status).toBe(
    401,
  );
  await ada.mutate(":api-keys/revoke", key);
  expect((await get("/scripts")).status).toBe(401);
});

test("a key opens nothing of another project, and nothing once its own is deleted", async () => {
  const [one, other] = [await projectWithKey(), await projectWithKey()];
  const { snapshots } = await (await other.get(`/scripts/${other.script}/snapshots`)).json();
  const answers = await Promise.all([
    one.get(`/scripts/${other.script}/snapshots`),
    one.get(`/scripts/${one.script}/snapshots/${snapshots[0].id}`),
    one.get("/scripts", other.of["project-id"]),
  ]);
  expect(answers.map(({ status }) => status)).toEqual([404, 404, 404]);
  await ada.mutate(":projects/delete", one.of);
  expect((await one.get("/scripts")).status).toBe(401);
});

test("a key holds while its maker is an admin of the project", async () => {
  const { of } = await projectWithKey();
  await share(ada, bob, of, "admin");
  const { secret, "api-key-id": id } = thenOf(await bob.mutate(":api-keys/create", of));
  const answer = async () => {
    const headers = { authorization: `Bearer ${secret}` };
    const { status } = await fetch(`${service.url}/api/projects/project_${of["project-id"]}/scripts`, {
      headers,
    });
    const listed = await ada.ask([":api-keys/for-project-id", of], [":api-keys/by-id", String(id)]);
    return [status, listed["holds?"]];
  };
  expect(await answer()).toEqual([200, true]);
  const { id: bobsId } = await bob.ask([":current-account"]);
  const { body } = await ada.query(":projects/collabs", of["project-id"]);
  const grants = Array.from(values(body as Dict<string, Record<string, unknown>>));
  const grant = grants.find((each) => each["account-id"] === bobsId);
  await ada.mutate(":collaborators/remove", { "collaborator-id": grant?.["id"] });
  expect(await answer()).toEqual([401, false]);
});

test("an author manages neither keys nor the project's settings, also by naming a project of their own", async () => {
  const { of, key } = await projectWithKey();
  await share(ada, bob, of, "author");
  const own = thenOf(await bob.mutate(":projects/create", { name: "Own" }));
  const answers = await Promise.all([
    bob.query(":api-keys/for-project-id", of),
    bob.mutate(":api-keys/create", of),
    bob.mutate(":api-keys/set-label", { ...key, ...own, label: "x" }),
    bob.mutate(":api-keys/revoke", { ...key, ...own }),
    bob.mutate(":projects/enable-audit-log", of),
    bob.mutate(":projects/set-default-template", of),
  ]);
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([422]));
});
