/*
 * Plays scripts aloud through the browser and checks what is heard, what is stored with the draft,
 * and where the table read is offered. Gestures go through the page, while `Writer` changes
 * settings and reads the saved draft back, so screen and storage are checked apart. `listen`
 * patches the page before the first play whose clips are wanted, and `heardBy` then empties the
 * list it fills, which lets two reads in a row be compared. The setting for table reads is
 * switched on before a draft is opened.
 */
import { dict } from "@model/data";
import { audioRecordsOf } from "@model/table-read/reading";
import { mailsTo, thenOf } from "@service/test-client";
import type { Page, Route } from "playwright-core";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, sees, typeAtEndOf } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

/** Notes each clip that has played to its end. */
const listen = (page: Page) =>
  page.evaluate(() => {
    // The browser's own `play` is kept, because the replacement has to call it with the same
    // element; calling `this.play()` there would call the replacement again without end.
    const { play } = HTMLMediaElement.prototype;
    const heard: string[] = [];
    Object.assign(window, { heard });
    HTMLMediaElement.prototype.play = function () {
      const { src } = this;
      // The address is taken when playing starts, so an element that is later given another `src`
      // still reports the clip that ended. A clip that fails or is left before its end adds
      // nothing.
      this.addEventListener("ended", () => heard.push(src), { once: true });
      return play.call(this);
    };
  });
/**
 * `splice(0)` hands over the addresses and empties the list in one step, so the next call returns
 * what ended since this one.
 */
const heardBy = (page: Page) =>
  page.evaluate(() => (window as unknown as { heard: string[] }).heard.splice(0));

/** Seconds and greatest amplitude. */
const measure = (page: Page, url: string) =>
  page.evaluate(async (address) => {
    // The clip is fetched and decoded inside the page, where Web Audio exists. The peak is the
    // largest sample of the first channel, so a silent clip gives 0 and fails the bound of 0.05
    // below.
    const sound = await new AudioContext().decodeAudioData(await (await fetch(address)).arrayBuffer());
    return [sound.duration, sound.getChannelData(0).reduce((most, each) => Math.max(most, each))] as const;
  }, url);

test("a fresh install reads a script in several voices, once more from its clips, and mails it", async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const ada = await Writer.signUp(product, "Ada");
  await ada.client.mutate(":account/update-settings", { changes: [{ p: [":table-reads?"], v: true }] });
  const draft = await ada.newDraft([
    [":scene", "INT. KITCHEN - DAY"],
    [":character", "ANNA"],
    [":dialogue", "Tea?"],
    [":scene", "EXT. ROAD"],
    [":character", "BO"],
    [":dialogue", "Later."],
  ]);
  const page = await ada.open(`/drafts/${draft}`);
  await button(page, "Table Read").click(patient);
  await sees(page, '"Robert (Default)"');
  // What is typed at an open list chooses there, and is not for the text beside it.
  const before = await ada.texts(draft);
  await page.getByRole("combobox", { name: "Playback speed:" }).click();
  await page.keyboard.type("2");
  await page.keyboard.press("Enter");
  await page.getByRole("combobox", { name: "Playback speed:" }).getByText("2.0x").waitFor(patient);
  expect(await ada.texts(draft)).toEqual(before);
  await listen(page);
  const readAll = async () => {
    // The last line must be seen before the wait for "Play": that button may still be there just
    // after the click, and the wait would then pass before anything was read.
    await button(page, "Play").click();
    await sees(page, "P.1 - Later.");
    await button(page, "Play").waitFor(patient);
    return heardBy(page);
  };

  // Leaves one undone step behind, so that Redo after the read can show that the read didn't
  // discard it.
  await typeAtEndOf(page, "Later.", " Or never.");
  await button(page, "Undo").click();
  const clips = await readAll();
  // Six paragraphs lead to four different addresses, so not every paragraph has a clip of its own.
  expect(new Set(clips).size).toBe(4);
  // The characters that a read adds are no step of the writer's.
  const lastWords = async () => (await ada.texts(draft)).at(-1)![1];
  await button(page, "Redo").click();
  await expect.poll(lastWords).toBe("Later. Or never.");
  await button(page, "Undo").click();
  await expect.poll(lastWords).toBe("Later.");
  const sounds = await Promise.all(clips.map((url) => measure(page, url)));
  for (const [, amplitude] of sounds) expect(amplitude).toBeGreaterThan(0.05);
  // An empty dict stands in for a paragraph without records, so the list keeps one entry for each
  // paragraph and two lists can be compared by position.
  const records = async () =>
    paragraphsOf(await ada.document(draft)).map((each) => audioRecordsOf(each) ?? dict());
  const made = await records();
  // The matches come in document order: one voice for the first speaker, another for the second.
  expect(JSON.stringify(made).match(/"voice-id":"\w+"/g)).toEqual(['"voice-id":"slt"', '"voice-id":"awb"']);

  // The same addresses in the same order, and unchanged records, show that the second read used
  // the clips of the first.
  await button(page, "Previous scene").click();
  expect(await readAll()).toEqual(clips);
  expect(await records()).toEqual(made);

  await page.getByRole("button", { name: /Anna/ }).click();
  await button(page, "Choose Sally, higher").click();
  await button(page, "Back").click();
  await sees(page, '"Sally, higher"');

  await button(page, "Export").click();
  await sees(page, "Exports 1");
  // Gives undefined until a mail with the link has arrived, which is what the poll waits on.
  const link = () => /http\S+table_reads\/\w+/.exec(mailsTo(product.dataDir, "ada@example.com").join())?.[0];
  await expect.poll(link, patient).toBeDefined();
  const [length] = await measure(page, link()!);
  // The export may outlast its clips by less than 2.5 seconds. Clips of 1, 0.5, 1.5 and 1 seconds
  // sum to 4, so a file of 5 seconds passes, and one of 4 or 6.5 fails.
  const together = sounds.reduce((sum, [seconds]) => sum + seconds, 0);
  expect(length - together).toBeGreaterThan(0);
  expect(length - together).toBeLessThan(2.5);
  // Both ends of a byte range count, so 10-19 is ten bytes.
  expect((await fetch(link()!, { headers: { range: "bytes=10-19" } })).headers.get("content-length")).toBe(
    "10",
  );

  const { "script-id": script } = await ada.client.ask([":draft-infos", draft]);
  await ada.client.mutate(":scripts/delete", { "script-id": script });
  expect((await fetch(link()!)).status).toBe(404);
});

test("a read goes on past a co-writer's edits and a lost clip, and on a phone one tap pauses it", async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const ada = await Writer.signUp(product, "Ada");
  await ada.client.mutate(":account/update-settings", { changes: [{ p: [":table-reads?"], v: true }] });
  const words = [
    "She walks slowly down the long road to the harbour.",
    "Two.",
    "Three.",
    "Four.",
    "Five.",
    "Six.",
    "Seven.",
  ];
  const draft = await ada.newDraft(words.map((word) => [":action", word]));
  const lines = paragraphsOf(await ada.document(draft));
  const page = await ada.open(`/drafts/${draft}`);
  // The fourth line's clip fails on its first request alone. Its index is still expected among the
  // clips heard, so the read has to ask for it again.
  await page.route(`**/${lines[3]!.id}/*`, (route) => route.abort(), { times: 1 });
  // The read waits at its second line until the co-writer is done.
  const held = new Promise<Route>(
    (resolve) => void page.route(`**/${lines[1]!.id}/*`, resolve, { times: 1 }),
  );
  await button(page, "Table Read").click(patient);
  await listen(page);
  await button(page, "Play").click();
  const second = await held;
  // Both edits land while the second line is held back: the fifth line goes, and the sixth turns
  // from "Six." into "Now Six.", before either is read.
  await ada.edit(
    draft,
    [":remove-paragraphs-after", { paragraphs: [lines[4]!], "after-paragraph-id": lines[3]!.id }],
    [":change-content", { "paragraph-id": lines[5]!.id, change: [{ p: 0, i: "Now " }] }],
  );
  await sees(page, "Now Six.");
  await second.continue();
  await sees(page, "P.1 - Seven.");
  await button(page, "Play").waitFor(patient);
  // Addresses are turned into positions in the draft as it was before the edits, because each
  // clip's address contains its paragraph's id. The removed line is therefore a gap at 4, and the
  // later lines keep 5 and 6.
  const heard = (await heardBy(page)).map((url) => lines.findIndex(({ id }) => url.includes(id)));
  expect(heard).toEqual([0, 1, 2, 3, 5, 6]);
  // In the edited draft index 4 is the former sixth line, as the fifth is gone. Its record must
  // hold the new words.
  expect(JSON.stringify(paragraphsOf(await ada.document(draft))[4]?.tts)).toContain("Now Six.");

  // Having come to its end, it begins again.
  await button(page, "Play").click();
  await sees(page, "P.1 - She walks");
  await button(page, "Pause").click();

  await page.setViewportSize({ width: 390, height: 844 });
  await page.locator(".page .paragraph-text", { hasText: "She walks" }).click({ position: { x: 4, y: 6 } });
  await button(page, "Read from here").first().click();
  await button(page, "Pause reading").click();
  await button(page, "Pause reading").waitFor({ state: "detached" });
});

test("in a narrow window a copy of the beats alone offers no table read", async () => {
  const product = await startProduct({ flavour: "kestrane" });
  const ada = await Writer.signUp(product, "Ada");
  await ada.client.mutate(":account/update-settings", { changes: [{ p: [":table-reads?"], v: true }] });
  const draft = await ada.newDraft([[":action", "It rains."]]);
  const asked = { "draft-id": draft, "excerpt-config": { "script?": false } };
  const copy = thenOf(await ada.client.mutate(":drafts/fork", asked))["copy-id"];
  // The setting is on for both drafts and the writer is the same, so the shorter menu can come
  // only from the copy having no script.
  for (const [id, offered] of [
    [draft, ["Export PDF", "Table Read", "Table Read exports"]],
    [copy, ["Export PDF"]],
  ] as const) {
    const page = await ada.open(`/drafts/${id}`, { viewport: { width: 390, height: 844 } });
    // By keyboard, since the bar for the text may lie over it.
    await button(page, "Export").press("Enter", patient);
    await expect.poll(() => page.getByRole("menuitem").allTextContents(), patient).toEqual(offered);
  }
});
