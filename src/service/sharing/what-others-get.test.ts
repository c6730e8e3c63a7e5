// What isn't for everybody, against each way on which a script goes to others.
import { randomUUID } from "node:crypto";
import { highlightCopy } from "@model/comments/records";
import { encode, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type Document, type OrderPath } from "@model/document/paragraph";
import { branchExcerptConfig, type ExcerptChoices } from "@model/merge/excerpt";
import { notesPath } from "@model/notes/note-ops";
import type { DocumentOperation } from "@model/operations/types";
import { exported, pagesOfPdf } from "@service/imports/test-files";
import { newScript, share, signedUp, TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let [ada, bea] = [] as unknown as [TestClient, TestClient];

beforeAll(async () => {
  service = await testService();
  [ada, bea] = [await signedUp(service, "Ada"), await signedUp(service, "Bea")];
  await ada.connected();
});
afterAll(async () => {
  ada.close();
  await service.close();
});

async function comment(draft: string, paragraph: string, t: string, more = {}) {
  const info = { paragraphs: [highlightCopy(paragraph, "Waves.", [0, 5])] };
  ada.send(":editor/comment-new", {
    id: randomUUID(),
    topic: [":drafts", draft],
    content: { t },
    info,
    ...more,
  });
  await ada.next(":comments/stored");
}

/** Shared with Bea. "Secret" stands in all that Ada has kept to herself, "Shown" in the rest. */
async function written() {
  const { script, draft } = await newScript(ada);
  await share(ada, bea, { "script-id": script });
  const [placed, unplaced] = ["Shown card", "Secret card"].map((t) =>
    newParagraph(":outline/beat", { title: { t } }),
  );
  const line = newParagraph(":general", { content: { t: "Waves." }, "beat-id": placed!.id });
  const insert = (paragraphs: readonly (typeof line)[], ...path: string[]): DocumentOperation => [
    ":insert-paragraphs-after",
    { paragraphs, "after-paragraph-id": null, path: [":document", ...path] },
  ];
  ada.send(":editor/opss", {
    topic: [":drafts", draft],
    "envelope-id": randomUUID(),
    "base-id": (await ada.ask([":drafts", draft]))["change-id"],
    opss: [[insert([placed!, unplaced!], ":outline", ":beats"), insert([line], ":paragraph-order")]],
  });
  await ada.next(":backend/ack");
  await comment(draft, line.id, "Shown remark");
  await comment(draft, line.id, "Secret remark", { visibility: ":private" });
  return { script, draft, line: line.id };
}

type Written = Awaited<ReturnType<typeof written>>;

const pdf = async (draft: string, params: object) =>
  (await pagesOfPdf(await exported(ada, draft, { format: ":pdf", ...params }))).join(" ");

async function mergedCopy(
  { draft, line }: Written,
  fields: object,
  meanwhile?: (copy: string) => Promise<void>,
): Promise<string> {
  const copy = String(thenOf(await ada.mutate(":drafts/fork", { "draft-id": draft, ...fields }))["copy-id"]);
  await comment(copy, line, "Remark in the copy");
  await meanwhile?.(copy);
  const headOf = async (id: string) => (await ada.ask([":drafts", id]))["change-id"];
  ada.send(":merge/run", {
    topic: [":drafts", draft],
    "branch-id": copy,
    "change-ids": { master: await headOf(draft), branch: await headOf(copy) },
    strategy: { conflicts: ":keep", changes: ":accept" },
  });
  await ada.next(":backend/merge-done");
  return encode((await bea.query(":comments/for-draft", { "draft-id": draft })).body);
}

async function reviewed({ draft }: Written, scope: object): Promise<string> {
  const id = thenOf(await ada.mutate(":reviews/create", { "draft-id": draft, ...scope }))["review-id"];
  const { token } = await ada.ask([":review-info", id]);
  const visitor = new TestClient(service.url);
  await visitor.hello();
  return encode((await visitor.query(":reviews/by-token", token)).body);
}

test.each<[string, (of: Written) => Promise<string>, readonly string[]]>([
  ["a PDF with comments", ({ draft }) => pdf(draft, { "comments?": true }), ["Shown remark"]],
  ["the comments as a PDF", ({ draft }) => pdf(draft, { "export-area": "comments" }), ["Shown remark"]],
  ["the merge of a private copy", (of) => mergedCopy(of, {}), ["Shown remark"]],
  [
    "the merge of a copy that all see",
    (of) => mergedCopy(of, { "keep-collaborators?": true }),
    ["Remark in the copy", "Shown remark"],
  ],
  ["a review of the outline", (of) => reviewed(of, { outline: true }), ["Shown card"]],
])("%s holds only what all could see before", async (_, give, known) => {
  const words = (await give(await written())).match(/(Shown|Secret) (card|remark)|Remark in the copy/g);
  expect([...new Set(words)].sort()).toEqual(known);
});

test.each([
  ["a private copy its maker alone", undefined, { Ada: true, Bea: false, Cat: false }],
  ["a copy that Cat has, too, nobody", "Cat", { Ada: false, Bea: false, Cat: false }],
])("after the merge of %s reads the remark in the main draft", async (_, reader, known) => {
  const of = await written();
  const cat = await signedUp(service, `Cat${randomUUID().slice(0, 8)}`);
  await share(ada, cat, { "script-id": of.script });
  await mergedCopy(of, {}, async (copy) => {
    if (reader) await share(ada, cat, { "draft-id": copy });
  });
  for (const [name, client] of Object.entries({ Ada: ada, Bea: bea, Cat: cat })) {
    const read = encode((await client.query(":comments/for-draft", { "draft-id": of.draft })).body);
    expect([name, read.includes("Remark in the copy")]).toEqual([name, known[name as keyof typeof known]]);
  }
  // One that has stayed in the merged copy isn't counted as open.
  expect((await ada.ask([":scripts", of.script]))["comments-count"]).toBe(known.Ada ? 3 : 2);
});

test("a private copy that is shared later shows the main draft's remarks to its members alone", async () => {
  const { draft } = await written();
  const fields = { "draft-id": draft, "include-comments?": ":members" };
  const copy = String(thenOf(await ada.mutate(":drafts/fork", fields))["copy-id"]);
  const dan = await signedUp(service, "Dan");
  for (const client of [bea, dan]) await share(ada, client, { "draft-id": copy });
  const read = [ada, bea, dan].map(async (client) => {
    const { body } = await client.query(":comments/for-draft", { "draft-id": copy });
    return [...(encode(body).match(/(Shown|Secret) remark/g) ?? [])].sort();
  });
  expect(await Promise.all(read)).toEqual([["Secret remark", "Shown remark"], ["Shown remark"], []]);
});

test.each<[string, object, object, readonly string[]]>([
  ["script", { "script?": false }, {}, []],
  ["script", { "script?": false }, { "outline?": true }, ["Shown card"]],
  ["script", { "script?": false }, { "export-area": "comments" }, []],
  ["outline", { "outline?": false }, { "outline?": true }, []],
  ["outline", { "outline?": false }, {}, ["Waves"]],
])("a copy that hides the %s (%o) exports %o without it", async (_, excerpt, params, known) => {
  const { draft } = await written();
  const parts = { "keep-history?": true, ...excerpt };
  const fields = { "draft-id": draft, "include-comments?": true, "excerpt-config": parts };
  const copy = String(thenOf(await ada.mutate(":drafts/fork", fields))["copy-id"]);
  // Nothing is left to print in three of them.
  const text = await pdf(copy, params).catch(() => "");
  expect(text.match(/Shown card|Waves/g) ?? []).toEqual(known);
});

test.each([
  ["script", { "script?": false }, { "full?": true }, 422],
  ["script", { "script?": false }, { outline: true }, 200],
  ["outline", { "outline?": false }, { "full?": true }, 200],
  ["outline", { "outline?": false }, { outline: true }, 422],
])(
  "a copy that hides the %s (%o) can't be copied, and a review of %o gives %i",
  async (_, excerpt, scope, status) => {
    const { draft } = await written();
    const fields = { "draft-id": draft, "excerpt-config": { "keep-history?": true, ...excerpt } };
    const copy = thenOf(await ada.mutate(":drafts/fork", fields))["copy-id"];
    expect((await ada.mutate(":reviews/create", { "draft-id": copy, ...scope })).status).toBe(status);
    const toCopy = { "draft-id": copy, "link?": true, "copy?": true };
    expect((await ada.mutate(":invitations/create", toCopy)).status).toBe(422);
  },
);

test("a copy without a source lacks its text", async () => {
  const { draft } = await newScript(ada);
  const text = newParagraph(":general", { content: { t: "Secret text" } });
  const source = newParagraph(":document/note", { title: { t: "Secret source" }, "note-type": ":source" });
  const content = newParagraph(":document/note", {
    title: { t: "Secret source" },
    "note-type": ":source-content",
    "source-id": source.id,
  });
  const note = newParagraph(":document/note", { title: { t: "Shown note" } });
  const insert = (paragraphs: readonly (typeof note)[], path: OrderPath): DocumentOperation => [
    ":insert-paragraphs-after",
    { paragraphs, "after-paragraph-id": null, path },
  ];
  ada.send(":editor/opss", {
    topic: [":drafts", draft],
    "envelope-id": randomUUID(),
    "base-id": (await ada.ask([":drafts", draft]))["change-id"],
    opss: [[insert([source, content, note], notesPath), insert([text], childOrder(content.id))]],
  });
  await ada.next(":backend/ack");

  const documentOf = async (client: TestClient, id: string) =>
    (await client.ask([":drafts", id]))["document"] as Document;
  const copied = async (choices: ExcerptChoices) => {
    const excerpt = branchExcerptConfig({ document: await documentOf(ada, draft) }, choices);
    const fields = { "draft-id": draft, "excerpt-config": excerpt };
    const copy = String(thenOf(await ada.mutate(":drafts/fork", fields))["copy-id"]);
    const words = encode(await documentOf(ada, copy)).match(/(Secret|Shown) \w+/g);
    return [...new Set(words)].sort();
  };
  const choices = { "script-content": ":custom", "note-inclusion": ":custom" } as const;
  expect(await copied({ ...choices, "excluded-notes": setOf([source.id]) })).toEqual(["Shown note"]);
  expect(await copied({ ...choices, "excluded-notes": setOf([note.id]) })).toEqual([
    "Secret source",
    "Secret text",
  ]);
});

test.each([
  [{}, ["Shown remark"]],
  [{ "script?": false }, []],
])("who has only a copy with %o reads of the main draft's remarks %j", async (excerpt, known) => {
  const { draft } = await written();
  const parts = { "keep-history?": true, ...excerpt };
  const fields = { "draft-id": draft, "include-comments?": true, "excerpt-config": parts };
  const copy = thenOf(await ada.mutate(":drafts/fork", fields))["copy-id"];
  const cat = await signedUp(service, `Cat${known.length}`);
  await share(ada, cat, { "draft-id": copy });
  const read = encode((await cat.query(":comments/for-draft", { "draft-id": copy })).body);
  expect(read.match(/(Shown|Secret) remark/g) ?? []).toEqual(known);
});

test("a template that somebody else takes has no contact on its title page", async () => {
  const titlePage = { contact: { t: "Secret 555 0100" }, "contact-left": { t: "Secret Street" } };
  const info = { "title-page": { ...titlePage, title: { t: "Shown title" } } };
  const given = { description: "Ours", format: {}, info };
  const { "template-id": id } = thenOf(await ada.mutate(":templates/new-format", given));
  const listed = async (client: TestClient) => encode((await client.query(":templates")).body);
  const shareId = /"share-id",?:?"([^"]+)"|~:share-id","([^"]+)"/.exec(await listed(ada));
  await bea.mutate(":templates/accept", { "share-id": shareId?.[1] ?? shareId?.[2] });
  expect([id, await listed(bea)]).toEqual([expect.any(String), expect.stringContaining("Shown title")]);
  expect(await listed(bea)).not.toContain("Secret");
  expect(await listed(ada)).toContain("Secret");
});
