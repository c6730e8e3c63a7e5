/*
 * Tries templates out on a running service with two accounts: Ada makes them, Eve tries to get at
 * them. All tests share this service, and what one leaves is there for the next, so they look for
 * a template by its id. The link test also counts Eve's whole list, so a test before it must not
 * leave her a template.
 */
import { type Dict, dict, getIn, newId, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import { allTemplates, type TemplateLists } from "@model/templates/template";
import { field, newScript, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let eve: TestClient;

beforeAll(async () => {
  service = await testService({ flavour: "kestranepro" });
  [ada, eve] = [await signedUp(service, "Ada"), await signedUp(service, "Eve")];
});
afterAll(() => service.close());

const listOf = async (client: TestClient) =>
  allTemplates((await client.ask([":templates"], [":desk/state", ":templates"])) as TemplateLists);

/**
 * Ada is the maker in every test; the answer carries the new id in its `then-params`, where `idOf`
 * finds it.
 */
const keep = (template: unknown) => ada.mutate(":templates/new-outline", { description: "Pilot", template });
const idOf = ({ body }: { readonly body: unknown }) => field(field(body, "then-params"), "template-id");

test("a script starts with its template's text, picture and format; the keys go to the account", async () => {
  const picture = newParagraph(":image", { "image-id": newId(), "source-image-id": "original" });
  const keys = dict([[":scene", "1"]]);
  const id = idOf(
    await keep({
      "main-order": [newParagraph(":action", { content: { t: "Dear {{ name }}" } }), picture],
      format: { page: { lines: 40 }, "user-settings": { "key-bindings": keys } },
    }),
  );
  // The `info` is there to be disregarded: the service takes the template's content from its own
  // store.
  const request = { template: { id, info: "ignored" }, "template-data": dict([["name", "Tom & Ann"]]) };
  const { script, draft } = await newScript(ada, request);
  const document = (await ada.ask([":drafts", draft]))["document"] as Document;
  // The placeholder is filled in with its "&" as it is, and the picture points to the source
  // image, not to the id it had in the template.
  expect(orderParagraphs({ document })).toMatchObject([
    { content: { t: "Dear Tom & Ann" } },
    { "image-id": "original" },
  ]);
  expect(document.format).toEqual({ page: { lines: 40 } });
  const project = thenOf(await ada.mutate(":projects/create", { name: "Tides" }))["project-id"];
  // Three copies of the script fill the project, so that duplicating it makes three scripts at
  // once.
  for (let count = 0; count < 3; count++)
    await newScript(ada, { "script-id": script, "project-id": project });
  await ada.connected();
  // Clears what came before, so that only messages since the duplication are counted.
  ada.received.length = 0;
  await ada.mutate(":projects/create", { name: "Tides (copy)", "duplicate-of": project });
  const account = await ada.ask([":current-account"]);
  const kept = [...values(getIn(account, [":settings", ":key-bindings"]) as Dict<string, unknown>)];
  // One script from the template, three copies in the project and three more in its duplicate:
  // seven entries with the same keys.
  expect(kept).toEqual(Array.from({ length: 1 + 3 + 3 }, () => ({ scene: "1" })));
  // Each makes a window ask for the whole account.
  const told = ada.received.filter(([message]) => message === ":desk/refresh-current-account");
  // One message for each of the three scripts would make three, so fewer shows that they were
  // stored together.
  expect(told.length).toBeLessThan(3);

  // Eve sends the very request that worked for Ada. Her empty desk shows that the refusal left no
  // script behind.
  expect((await eve.post("/scripts", request)).status).toBe(422);
  expect((await eve.ask([":desk"]))["script-ids"]).toEqual([]);
  expect((await eve.mutate(":templates/rename", { "template-id": id, description: "Mine" })).status).toBe(
    404,
  );
});

/**
 * `nested(21)` is a chain of 21 notes, one more than the 20 that the refusal speaks of.
 */
const nested = (levels: number): object => ({
  id: newId(),
  paragraphs: levels > 1 ? [nested(levels - 1)] : [],
});
const twice = newParagraph(":action");

// The first column names the case and is also what the error must contain. The long text has 11
// MB, just above the limit of 10.
test.each([
  ["unknown kind", { "main-order": [newParagraph(":limerick")] }],
  ["twice", { "main-order": [twice, twice] }],
  ["20 levels", { notes: [nested(21)] }],
  ["10 MB", { "main-order": [newParagraph(":action", { content: { t: "x".repeat(11 * 1024 * 1024) } })] }],
  ["damaged", { format: { page: { lines: "many" } } }],
  ["damaged", { beats: [{ id: newId(), title: 5 }] }],
])("a bad template is refused with a sentence: %s", async (words, template) => {
  expect(field((await keep(template)).body, "error")).toContain(words);
});

test("a link gives one copy, until its template is archived", async () => {
  const id = idOf(await keep({ beats: [{ id: newId(), role: "Midpoint" }] }));
  const original = (await listOf(ada)).find((template) => template.id === id);
  const link = { "share-id": original?.["share-id"] };
  // Accepted twice on purpose: the second time must not add another copy.
  await eve.mutate(":templates/accept", link);
  await eve.mutate(":templates/accept", link);
  expect(await listOf(eve)).toMatchObject([{ description: "Pilot", info: original?.info }]);

  await ada.mutate(":templates/archive", { "template-id": id });
  expect((await listOf(ada)).map((template) => template.id)).not.toContain(id);
  expect(field((await eve.mutate(":templates/accept", link)).body, "error")).toContain("no longer");
  // Eve's copy is a record of her own, so it outlives the archiving that ended the link.
  expect(await listOf(eve)).toHaveLength(1);
});

test("knowing a template's id is not enough to get it as the default of a project", async () => {
  const id = idOf(await keep({ "main-order": [newParagraph(":action", { content: { t: "Secret" } })] }));
  const makeDefault = async (client: TestClient) => {
    const { body } = await client.mutate(":projects/create", { name: "Own" });
    const of = { "project-id": field(field(body, "then-params"), "project-id"), "template-id": id };
    return (await client.mutate(":projects/set-default-template", of)).status;
  };
  // Ada's success shows that the id and the request are good, so Eve's 422 can only come from who
  // she is.
  expect([await makeDefault(ada), await makeDefault(eve)]).toEqual([200, 422]);
  expect((await listOf(eve)).map((template) => template.id)).not.toContain(id);
});
