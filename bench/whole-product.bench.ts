import { randomUUID } from "node:crypto";
import { highlightCopy } from "@model/comments/records";
import { makeScript, phrase, SeededRandom } from "@model/document/fixtures";
import { newParagraph } from "@model/document/new-paragraph";
import { newNoteOps } from "@model/notes/note-ops";
import { beatsPath } from "@model/outline/cards";
import type { Page } from "playwright-core";
import { paragraphsOf, Writer } from "../test/writer";
import { withProduct } from "./browser";
import { report } from "./measure";

const random = new SeededRandom(5);

const made = paragraphsOf(makeScript({ paragraphs: 2500 }).document).map(({ "beat-id": _, ...rest }) => rest);

/** 120 pages with 150 beats, 100 notes and 200 comments: what a writer has after a year's work. */
async function fullDraft(writer: Writer): Promise<string> {
  const beats = Array.from({ length: 150 }, () =>
    newParagraph(":outline/beat", {
      title: { t: phrase(random, "subject") },
      content: { t: phrase(random, "prose") },
    }),
  );
  const step = Math.floor(made.length / beats.length);
  const heads = new Map(beats.map((beat, index) => [made[index * step]!.id, beat.id]));
  const draft = await writer.newDraft();
  await writer.edit(draft, [
    ":insert-paragraphs-after",
    { path: beatsPath, paragraphs: beats, "after-paragraph-id": null },
  ]);
  const first = paragraphsOf(await writer.document(draft));
  const script = made.map((each) => {
    const beat = heads.get(each.id);
    return beat ? { ...each, "beat-id": beat } : each;
  });
  for (let start = 0; start < script.length; start += 1000) {
    const after = script[start - 1] ?? first.at(-1)!;
    const paragraphs = script.slice(start, start + 1000);
    await writer.edit(draft, [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": after.id }]);
  }
  await writer.edit(draft, [":remove-paragraphs-after", { paragraphs: first, "after-paragraph-id": null }]);
  const notes = Array.from({ length: 100 }, () =>
    newNoteOps({ title: { t: phrase(random, "subject") } }, [
      newParagraph(":general", { content: { t: phrase(random, "prose") } }),
    ]),
  );
  await writer.edit(draft, ...notes.flatMap(({ ops }) => ops));

  const { client } = writer;
  client.received.length = 0;
  await client.connected();
  const spoken = made.filter(({ kind, content }) => kind !== ":dual" && content!.t.length > 12);
  for (const { id, content } of spoken.slice(0, 200)) {
    client.send(":editor/comment-new", {
      id: randomUUID(),
      topic: [":drafts", draft],
      content: { t: "Could this be shorter?" },
      info: { paragraphs: [highlightCopy(id, content!.t, [2, 10])] },
    });
    await client.next(":comments/stored");
  }
  client.close();
  return draft;
}

/** From each key to the end of the frame that shows it. */
async function typed(page: Page, name: string, runs: number, act: (run: number) => Promise<void>) {
  // The thread's own time suffers least from a busy machine.
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const busyMs = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find((each) => each.name === "TaskDuration")!.value * 1000;
  };
  const recorder = await page.evaluateHandle(() => {
    const times: number[] = [];
    const stop = new AbortController();
    addEventListener(
      "keydown",
      (event) => {
        if (event.key === "ArrowRight") return;
        const start = performance.now();
        requestAnimationFrame(() => {
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => times.push(performance.now() - start);
          port2.postMessage(null);
        });
      },
      { capture: true, signal: stop.signal },
    );
    return { times, stop };
  });
  const before = await busyMs();
  for (let run = 0; run < runs; run++) {
    await act(run);
    await page.waitForTimeout(60);
  }
  const cpu = ((await busyMs()) - before) / runs;
  const times = await recorder.evaluate(({ times, stop }) => {
    stop.abort();
    return times;
  });
  report(`${name} (CPU ${cpu.toFixed(1)} ms)`, times);
  await session.detach();
}

async function measureIn(writer: Writer, draft: string) {
  const opened: number[] = [];
  for (let run = 0; run < 5; run++) {
    const start = performance.now();
    const page = await writer.open(`/drafts/${draft}`);
    await page.locator(".paragraph-text").first().waitFor({ timeout: 60_000 });
    opened.push(performance.now() - start);
    await page.close();
  }
  report("a new browser to the script's text", opened);
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator(".is-settled [contenteditable=true]").waitFor({ timeout: 120_000 });
  const line = made.find(({ kind, content }) => kind === ":action" && content!.t.length > 60)!;
  await page.locator(`#p${line.id} .paragraph-text`).click();
  await page.waitForTimeout(8000);
  const words = " and the rain goes on";
  const { keyboard } = page;
  await keyboard.press("End");
  await typed(page, "letter to paint", 126, (run) => keyboard.type(words[run % words.length]!));
  await keyboard.type("x".repeat(42));
  for (let step = 0; step < 41; step++) await keyboard.press("ArrowLeft");
  await typed(page, "Enter to paint", 40, async () => {
    await keyboard.press("Enter");
    await page.waitForTimeout(60);
    await keyboard.press("ArrowRight");
  });
  await page.close();
}

await withProduct("kestrane", async (product) => {
  const writer = await Writer.signUp(product);
  console.log("120 pages of text alone");
  await measureIn(writer, await writer.newDraft(made));
  console.log("with 150 beats, 100 notes, 200 comments, spelling, and the contents open");
  await measureIn(writer, await fullDraft(writer));
});
