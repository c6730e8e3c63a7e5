import { encode } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, type Paragraph } from "@model/document/paragraph";
import { afterAll, beforeAll, expect, test } from "vitest";
import { servedIds } from "./requests/registry";
import { belongings, typing } from "./test-belongings";
import { signedUp, type TestClient, testService, thenOf } from "./test-client";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
beforeAll(async () => {
  service = await testService();
  ada = await signedUp(service, "Ada");
  await ada.connected();
});
afterAll(async () => {
  ada.close();
  await service.close();
});

/** Turkish capitals, accents and a template's placeholder are each looked for in a way of their own. */
const linesOf = (row: string): readonly Paragraph[] => [
  newParagraph(":action", { content: { t: "ışık ılık ısı" } }),
  newParagraph(":scene", { content: { t: `INT. ${row} - DAY` } }),
  newParagraph(":character", { content: { t: row } }),
  newParagraph(":dialogue", { content: { t: `é${row}` } }),
  newParagraph(":action", { content: { t: `{{x${row}}` } }),
];

test("a row of 100,000 equal signs in a text keeps nobody waiting", async () => {
  const rows = ["-", " ", "a", "("].map((sign) => sign.repeat(100_000));
  const { ids } = await belongings(ada, "word");
  const slow: [name: string, seconds: number][] = [];
  const timed = async <Result>(name: string, work: () => Promise<Result>): Promise<Result> => {
    const start = process.cpuUsage();
    const result = await work();
    const seconds = process.cpuUsage(start).user / 1e6;
    if (seconds > 2) slow.push([name, seconds]);
    return result;
  };

  const envelope = await typing(ada, ids["draft-id"] as string, "x");
  const paragraphs = rows.flatMap(linesOf);
  await timed("an edit", async () => {
    ada.send(":editor/opss", {
      ...envelope,
      opss: [[[":insert-paragraphs-after", { path: mainOrder, paragraphs }]]],
    });
    await ada.next(":backend/ack");
  });
  await timed(":drafts/fork", () => ada.mutate(":drafts/fork", { ...ids, name: "x", description: "x" }));
  await timed(":drafts/start-merge", async () => {
    ada.send(":drafts/start-merge", { topic: ids.topic });
    await ada.next(":snapshots/added");
  });
  // Reports are made in a thread of their own.
  for (const id of servedIds().queries.filter((each) => !/\/by-token$|^:reports/.test(each)))
    for (const argument of [ids["draft-id"], ids["script-id"], ids["project-id"], ids])
      await timed(id, () => ada.query(id, argument));

  const { document } = await ada.ask([":drafts", ids["draft-id"]]);
  await timed(":backups/recover", () =>
    ada.mutate(":backups/recover", { data: encode(document), title: "x" }),
  );
  const template = { description: "x", template: { "main-order": paragraphs } };
  const id = thenOf(await ada.mutate(":templates/new-outline", template))["template-id"];
  await timed("a script from a template", () => ada.post("/scripts", { template: { id }, title: "x" }));
  expect(slow).toEqual([]);
});
