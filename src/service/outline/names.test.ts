// Two writers name the blocks of a document while they move, remove and bring them back. A longer run:
// SEEDS=200 npx vitest run src/service/outline/names.test.ts
import { event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import { oneWriter, storedDraft, TestBrowser, type TestWindow } from "@client/sync/test-window";
import { newParagraph } from "@model/document/new-paragraph";
import {
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { randomOf } from "@model/operations/random";
import { newBeatsForParagraphs } from "@model/outline/beat-ops";
import { beatsPath } from "@model/outline/cards";
import { linkedParagraph } from "@model/outline/outline";
import { newScript, testService } from "@service/test-client";
import { afterAll, expect, test, vi } from "vitest";
import "../../features";
import "../../late";

vi.setConfig({ testTimeout: 120_000 });

const { service, client } = await oneWriter(testService());
afterAll(() => service.close());

const chapters = ["Alpha", "Bravo", "Charlie", "Delta"];

async function start() {
  const { draft } = await newScript(client);
  const browsers = await Promise.all([1, 2].map(() => TestBrowser.of(client)));
  const windows = await Promise.all(browsers.map((browser) => browser.open(draft)));
  const [window] = windows as [TestWindow];
  for (const each of windows) applyToState(each.app.system, [{ p: [":env-info", ":app"], set: "plumetta" }]);
  const first = orderParagraphs(window.state);
  const paragraphs = chapters.flatMap((t) => [
    newParagraph(":heading-2", { content: { t } }),
    newParagraph(":general", { content: { t: `On ${t}` } }),
  ]);
  window.write(
    [":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": null, paragraphs }],
    [":remove-paragraphs-after", { path: mainOrder, paragraphs: first }],
  );
  window.write(
    ...newBeatsForParagraphs(
      window.state,
      paragraphs.filter((_, k) => k % 2 === 0).map(({ id }) => id),
    ),
  );
  for (const each of windows) {
    await each.settled();
    await each.until(() => orderIds(each.state, beatsPath).length === chapters.length);
  }
  return { draft, windows };
}

const seeds = Array.from({ length: Number(process.env["SEEDS"] ?? 4) }, (_, k) => k + 1);

test.each(seeds)("a block and its heading keep one name, whatever two do to them (%i)", async (seed) => {
  const { draft, windows } = await start();
  const random = randomOf(seed);
  const done: string[] = [];
  const named = (window: TestWindow, id: ParagraphId) => paragraphById(window.state, id)?.title?.t;
  const write = (window: TestWindow, id: ParagraphId, field: ":title" | ":content", length: number) => {
    const p = random.below(length + 1);
    const change = [{ p, i: random.pick([..."xyzuvw"]) }];
    window.write([":change-content", { "paragraph-id": id, field, change }]);
  };
  const deeds: Readonly<
    Record<string, (window: TestWindow, beat: Paragraph, other: ParagraphId | undefined) => void>
  > = {
    "types on the board": (window, { id, title }) => write(window, id, ":title", title?.t.length ?? 0),
    "types in the text": (window, { id }) => {
      const heading = linkedParagraph(window.state, id);
      if (heading) write(window, heading.id, ":content", heading.content?.t.length ?? 0);
    },
    "puts away": (window, { id }) =>
      window.app.dispatch(event(":board/drop-beat", { "from-id": id, "inbox?": true })),
    "moves or brings back": (window, { id }, other) =>
      window.app.dispatch(event(":board/drop-beat", { "from-id": id, "to-id": other })),
    removes: (window, { id }) => window.app.dispatch(event(":outline.beats/remove", { "beat-id": id })),
    undoes: (window) => window.app.dispatch(event(":undo")),
    redoes: (window) => window.app.dispatch(event(":redo")),
  };
  try {
    for (let turn = 0; turn < 50; turn++) {
      const at = random.below(2);
      const window = windows[at]!;
      const beats = orderIds(window.state, beatsPath);
      const beat = paragraphById(window.state, random.pick(beats));
      const name = random.pick([...Object.keys(deeds), "types on the board", "types in the text", "waits"]);
      if (name === "waits") await new Promise((resolve) => setTimeout(resolve, random.below(30)));
      else if (beat) {
        done.push(`${at}: ${name} ${named(window, beat.id)}`);
        deeds[name]!(window, beat, random.pick([...beats, undefined]));
      }
    }
    for (const window of windows) await window.settled();
    const parted = async () => {
      const state = await storedDraft(client, draft);
      return orderParagraphs(state, beatsPath).flatMap(({ id, title }) => {
        const heading = linkedParagraph(state, id);
        return heading && heading.content?.t !== title?.t
          ? [[title?.t, heading.content?.t, heading.kind]]
          : [];
      });
    };
    await expect.poll(parted, { timeout: 8000 }).toEqual([]);
    expect(windows.flatMap((window) => window.problems)).toEqual([]);
  } catch (error) {
    throw new Error([`Seed ${seed}`, ...done].join("\n"), { cause: error });
  } finally {
    for (const window of windows) window.crash();
  }
});
