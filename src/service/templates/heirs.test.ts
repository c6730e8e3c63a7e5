/*
 * Checks who still holds a shared template, and how, once its maker has gone. Each case signs up a
 * new maker, who makes a template containing an address and hands it out through a class or a
 * project; then the maker goes in one of four ways. heldBy sums up what the teacher Tess, the
 * student Sam and the maker see afterwards. All cases share one service, one class and these two
 * clients, so they build on what earlier cases left there.
 */
import { type Dict, encode, entries, type Path } from "@model/data";
import { allTemplates, type TemplateLists } from "@model/templates/template";
import { share, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let tess: TestClient;
let sam: TestClient;
beforeAll(async () => {
  // Tess is named as admin by her address before she signs up, so she can add members right away.
  const team = { id: "class", name: "Owls", classroom: true, admins: ["tess@example.com"] };
  service = await testService({}, { teams: [team] });
  [tess, sam] = [await signedUp(service, "Tess"), await signedUp(service, "Sam")];
  await tess.mutate(":team/add-member", { "team-id": "class", emails: ["sam@example.com"] });
  await sam.ask([":current-account"]);
});
afterAll(() => service.close());

type Template = { readonly "template-id": unknown };
/** Gives the ways in which the maker can go. */
type HandOut = (
  maker: TestClient,
  email: string,
  template: Template,
) => Promise<{ readonly removed: () => Promise<unknown>; readonly demoted: () => Promise<unknown> }>;

const toClass: HandOut = async (maker, email, template) => {
  const member = { "team-id": "class", email };
  await tess.mutate(":team/add-member", { ...member, emails: [email] });
  await maker.ask([":current-account"]);
  // The maker adds the template in person, so the admin role has to come first. Taking it back
  // later leaves the membership in place.
  await tess.mutate(":team/set-admin", { ...member, "admin?": true });
  await maker.mutate(":team/add-template", { ...member, ...template });
  return {
    // Handed back as functions, so that nobody goes before the test has seen the template arrive.
    removed: () => tess.mutate(":team/remove-member", member),
    demoted: () => tess.mutate(":team/set-admin", { ...member, "admin?": false }),
  };
};

const toProject: HandOut = async (maker, _, template) => {
  const project = thenOf(await tess.mutate(":projects/create", { name: "Rosebud" }));
  await share(tess, sam, project);
  // Sam joins without a stated role, but the maker needs "admin" to set the project's default
  // template.
  await share(tess, maker, project, "admin");
  await maker.mutate(":projects/set-default-template", { ...project, ...template });
  const { id } = await maker.ask([":current-account"]);
  const { body } = await tess.query(":projects/collabs", project["project-id"]);
  const records = Array.from(entries(body as Dict<Path, Record<string, unknown>>), ([, each]) => each);
  // Removing and changing roles go by the collaborator's id, not the account's, so the maker's
  // record is found through the account id. The email isn't needed here.
  const grant = { "collaborator-id": records.find((each) => each["account-id"] === id)?.["id"] };
  return {
    removed: () => tess.mutate(":collaborators/remove", grant),
    demoted: () => tess.mutate(":collaborators/set-role", { ...grant, role: "readonly" }),
  };
};

/** Whether the client has the template, and may rename it and give it away. */
async function heldBy(client: TestClient, { "template-id": id }: Template): Promise<string> {
  const { status, body } = await client.query(":templates");
  // A client whose account is closed gets no lists, which reads the same as lists without the
  // template.
  if (status !== 200) return "-";
  const [lists] = Array.from(entries(body as Dict<Path, TemplateLists>), ([, value]) => value);
  const found = allTemplates(lists).find((template) => template.id === id);
  if (!found) return "-";
  // Searching the encoded template finds the address wherever it stands in it.
  const knowsContact = encode(found).includes("12 Elm Street");
  // Having a share-id is what counts as owning: with it and the address the result is "own with
  // contact", with neither it is "shared".
  return `${found["share-id"] ? "own" : "shared"}${knowsContact ? " with contact" : ""}`;
}

const handOuts = { "a class": toClass, "a project": toProject } as const;
type Way = "removed" | "demoted" | "archives it" | "closes the account";

// The last three columns are what heldBy gives for Tess, Sam and the maker, in this order. When
// the account is closed, Tess goes from "shared" to "own", yet without the maker's contact. When
// the template is archived, its maker still sees it, but only as "shared".
test.each<[keyof typeof handOuts, Way, teacher: string, student: string, maker: string]>([
  ["a class", "removed", "shared", "shared", "own with contact"],
  ["a class", "demoted", "shared", "shared", "own with contact"],
  ["a class", "archives it", "shared", "shared", "shared with contact"],
  ["a class", "closes the account", "own", "shared", "-"],
  ["a project", "removed", "shared", "shared", "own with contact"],
  ["a project", "demoted", "shared", "shared", "own with contact"],
  ["a project", "archives it", "shared", "shared", "shared with contact"],
  ["a project", "closes the account", "own", "shared", "-"],
])("the template of %s stays when its maker goes: %s", async (group, way, ...after) => {
  // Gives each of the eight cases its own account, such as "Maker-a-class-archives-it". The
  // address passed on below is this name in lower case.
  const name = `Maker-${group.replaceAll(" ", "-")}-${way.replaceAll(" ", "-")}`;
  const maker = await signedUp(service, name);
  const made = await maker.mutate(":templates/new-format", {
    description: "Ours",
    format: {},
    info: { "title-page": { contact: { t: "12 Elm Street" } } },
  });
  const template = { "template-id": thenOf(made)["template-id"] };
  const ways = await handOuts[group](maker, `${name.toLowerCase()}@example.com`, template);
  // Makes sure that the template arrived, and without the contact, so that a later "shared" means
  // it stayed.
  expect(await heldBy(sam, template)).toBe("shared");
  if (way === "archives it") await maker.mutate(":templates/archive", template);
  else if (way === "closes the account") await maker.mutate(":accounts/delete", {});
  else await ways[way]();
  // Promise.all keeps the order of the clients, which has to match the columns of the table.
  expect(await Promise.all([tess, sam, maker].map((client) => heldBy(client, template)))).toEqual(after);
});
