import type { Keyword } from "@model/data";
import { field, mailsTo, share, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let reader: TestClient;
let eve: TestClient;

beforeAll(async () => {
  service = await testService();
  [ada, reader, eve] = [
    await signedUp(service, "Ada"),
    await signedUp(service, "Rea"),
    await signedUp(service, "Eve"),
  ];
});
afterAll(() => service.close());

/** The id of what the action made, under its name. */
async function made<Name extends string>(client: TestClient, id: Keyword, params: object, name: Name) {
  const value = field(field((await client.mutate(id, params)).body, "then-params"), name);
  return { [name]: value } as Record<Name, string | undefined>;
}

async function addressBook() {
  const project = await made(ada, ":projects/create", { name: "Harbor" }, "project-id");
  const attributes = { name: "Mara", email: "mara@example.com" };
  const contact = await made(ada, ":contacts/create", { ...project, attributes }, "contact-id");
  const group = await made(ada, ":contact-groups/create", { ...project, name: "Crew" }, "group-id");
  for (const email of ["jon@example.com", "JON@example.com", "no address"])
    await ada.mutate(":contact-groups/add-member", { ...group, name: "Jon", email });
  return { project, contact, group };
}

test("a change keeps the other fields, a group holds an address once, and what is deleted leaves the list", async () => {
  const { project, contact, group } = await addressBook();
  await ada.mutate(":contacts/update", {
    ...contact,
    attributes: { "phone-number": " 555 ", "project-id": "other" },
  });
  expect(await ada.ask([":contacts/info", contact["contact-id"]])).toMatchObject({
    ...project,
    name: "Mara",
    "phone-number": "555",
  });
  expect(await ada.ask([":contact-groups/info", group["group-id"]])).toMatchObject({
    members: [{ email: "jon@example.com" }],
  });
  await ada.mutate(":contacts/delete", contact);
  expect(await ada.ask([":contacts/index", project["project-id"]])).toEqual({ "contact-ids": [] });
});

test("a group follows its contact's address, unless somebody else has the same", async () => {
  const { project, contact, group } = await addressBook();
  const change = (email: string) => ada.mutate(":contacts/update", { ...contact, attributes: { email } });
  const members = async () => {
    const { members: all } = await ada.ask([":contact-groups/info", group["group-id"]]);
    return (all as { readonly email: string }[]).map(({ email }) => email);
  };
  await ada.mutate(":contact-groups/add-member", { ...group, name: "Mara", email: "Mara@example.com" });
  await change(" M@example.com");
  expect(await members()).toEqual(["jon@example.com", "m@example.com"]);
  for (const email of ["", "none"]) await change(email);
  expect(await members()).toEqual(["jon@example.com", "m@example.com"]);
  await change("m@example.com");
  const attributes = { name: "Max", email: "M@example.com" };
  const second = await made(ada, ":contacts/create", { ...project, attributes }, "contact-id");
  await ada.mutate(":contacts/delete", second);
  expect(await members()).toEqual(["jon@example.com", "m@example.com"]);
  await change("jon@example.com");
  expect(await members()).toEqual(["jon@example.com"]);
  await ada.mutate(":contacts/delete", contact);
  expect(await members()).toEqual([]);
});

test("a reader of the project only reads, and a stranger doesn't", async () => {
  const { project, contact, group } = await addressBook();
  await share(ada, reader, project, "readonly");
  for (const client of [reader, eve]) {
    await client.mutate(":contacts/create", project);
    await client.mutate(":contacts/update", { ...contact, attributes: { name: "Nobody" } });
    await client.mutate(":contact-groups/delete", group);
  }
  expect(await reader.ask([":contacts/index", project["project-id"]])).toEqual({
    "contact-ids": [contact["contact-id"]],
  });
  expect(await reader.ask([":contacts/info", contact["contact-id"]])).toMatchObject({ name: "Mara" });
  expect(await reader.ask([":contact-groups/info", group["group-id"]])).toMatchObject({ name: "Crew" });
  await expect(eve.ask([":contacts/info", contact["contact-id"]])).rejects.toThrow();
  await expect(eve.ask([":contact-groups/index", project["project-id"]])).rejects.toThrow();
});

test("contacts and groups can be invited, by those who may see them", async () => {
  const { project, contact, group } = await addressBook();
  const invitation = { role: "author", invitees: [contact, group] };
  const other = await made(eve, ":projects/create", { name: "Bait" }, "project-id");
  await eve.mutate(":invitations/create", { ...other, ...invitation });
  await ada.mutate(":invitations/create", { ...project, ...invitation });
  for (const email of ["mara@example.com", "jon@example.com"])
    expect(mailsTo(service.dataDir, email)).toEqual([expect.stringContaining("Harbor")]);
});
