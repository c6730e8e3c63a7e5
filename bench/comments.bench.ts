/*
 * Measures what comments cost a long script, by taking the same figures before and after thousands
 * of them are stored. A raw client times the service's acknowledgements, and a browser page shows
 * the CPU time of typing and scrolling. Both work on one draft, so the order matters: the figures
 * without comments come first, then the threads and the chat are posted, then the figures are
 * taken again. The last part needs no service and times the rebuilding of the comments index
 * alone.
 */
import { randomUUID } from "node:crypto";
import { buildCommentsIndex } from "@features/comments/index/build-index";
import { type CommentRecord, highlightCopy } from "@model/comments/records";
import { dictById, put } from "@model/data";
import { makeScript } from "@model/document/fixtures";
import type { Page } from "playwright-core";
import { paragraphsOf, Writer } from "../test/writer";
import { withProduct } from "./browser";
import { measure, report } from "./measure";

const { document } = makeScript({ paragraphs: 2500 });
const paragraphs = paragraphsOf(document);
/**
 * The highlights below cover letters 2 to 10, which text longer than 12 has room for. Testing the
 * kind first keeps `content!` from being read on a ":dual" paragraph.
 */
const texts = paragraphs.filter(({ kind, content }) => kind !== ":dual" && content!.t.length > 12);

/** What the page's thread does for each of the steps, in the mean. */
async function cpuOf(page: Page, name: string, steps: number, step: () => Promise<unknown>): Promise<void> {
  const session = await page.context().newCDPSession(page);
  // With thread ticks the metric counts time on the CPU, so the pauses between the steps add next
  // to nothing.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const used = async () =>
    (await session.send("Performance.getMetrics")).metrics.find((each) => each.name === "TaskDuration")!
      .value;
  const before = await used();
  for (let count = 0; count < steps; count++) {
    await step();
    await page.waitForTimeout(40);
  }
  // TaskDuration is in seconds: 0.3 s more after 60 steps is reported as 5 ms a step.
  report(`CPU for ${name}`, [(((await used()) - before) * 1000) / steps]);
  await session.detach();
}

await withProduct("kestrane", async (product) => {
  const writer = await Writer.signUp(product);
  const { client } = writer;
  const draft = await writer.newDraft(paragraphs);
  const topic = [":drafts", draft];

  async function acknowledgements(name: string): Promise<void> {
    let base = (await client.ask([":draft-infos", draft]))["change-id"];
    const times: number[] = [];
    for (let count = 0; count < 300; count++) {
      // Even rounds insert an "x" and odd ones delete it, so after 300 rounds the text is as it
      // was and no round works on a longer one.
      const edit = count % 2 === 0 ? { p: 0, i: "x" } : { p: 0, d: "x" };
      const opss = [[[":change-content", { "paragraph-id": texts[1]!.id, change: [edit] }]]];
      const start = performance.now();
      client.send(":editor/opss", { topic, "envelope-id": randomUUID(), "base-id": base, opss });
      // Each edit names the change that the one before it produced, so just one is under way at a
      // time and the time is a full round trip.
      base = (await client.next(":backend/ack"))["change-id"];
      times.push(performance.now() - start);
    }
    report(`acknowledgement of a letter ${name}`, times);
  }

  async function typing(name: string): Promise<Page> {
    const page = await writer.open(`/drafts/${draft}`);
    await page.getByRole("tab", { name: "Comments" }).click();
    // Either a comment or the empty message shows that the list is there, so the same steps serve
    // a draft with and without comments.
    await page.locator(".comment-list-item").or(page.getByText("No comments so far.")).first().waitFor();
    const chat = page.getByRole("button", { name: "Open chat" }).first();
    if (await chat.isVisible()) await chat.click();
    await page.locator(`#p${texts[1]!.id} .paragraph-text`).click();
    await page.waitForTimeout(3000);
    await cpuOf(page, `a letter ${name}`, 60, () => page.keyboard.press("a"));
    return page;
  }

  async function post(all: readonly object[]): Promise<CommentRecord[]> {
    for (const fields of all)
      client.send(":editor/comment-new", {
        id: randomUUID(),
        topic,
        content: { t: "Could this be shorter?" },
        ...fields,
      });
    for (const _ of all) await client.next(":comments/stored");
    // The answer holds the draft's comments, not just those posted now. The second call therefore
    // gives roots and replies together, and the chat has to be searched for by its mark.
    const answer = await client.ask(
      [":comments/for-draft", { "draft-id": draft }],
      [":comments/for-draft", draft],
    );
    return answer["comments"] as CommentRecord[];
  }

  await client.connected();
  await acknowledgements("while warming up");
  await acknowledgements("without comments");
  await (await typing("without comments")).close();

  const copies = texts.slice(0, 1000).map(({ id, content }) => highlightCopy(id, content!.t, [2, 10]));
  const roots = await post(copies.map((copy) => ({ info: { paragraphs: [copy] } })));
  // `fill` repeats one object, but `post` spreads it into a new message with an id of its own. A
  // thousand roots get three replies each.
  const threads = await post(roots.flatMap(({ id }) => Array(3).fill({ "reply-to": id })));
  const chat = (await post([{ info: { "chat?": true } }])).find(({ info }) => info["chat?"])!;
  await post(Array(5000).fill({ "reply-to": chat.id }));
  await acknowledgements("with comments");

  const page = await typing("with comments and chat");
  for (const list of [".comments-list", ".chat-messages"]) {
    await page.locator(list).hover();
    await cpuOf(page, `200 px of ${list}`, 40, () =>
      page.mouse.wheel(0, list === ".chat-messages" ? -200 : 200),
    );
  }
  client.close();

  const comments = dictById(threads);
  // The index of the threads serves as the starting point of each run, which then adds one reply
  // under a key not used before.
  const edit = { "comments-index": buildCommentsIndex({ document, comments }) };
  measure("the index after a reply", (index) =>
    buildCommentsIndex({
      document,
      edit,
      comments: put(
        comments,
        `new ${index}`,
        threads.find((each) => each["reply-to"]),
      ),
    }),
  );
});
