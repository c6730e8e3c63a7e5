import { dict } from "@model/data";
import { audioRecordsOf } from "@model/table-read/reading";
import { mailsTo } from "@service/test-client";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, patient, sees } from "./gestures";
import { paragraphsOf, Writer } from "./writer";

/** Notes each clip that has played to its end. */
const listen = (page: Page) =>
  page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype;
    const heard: string[] = [];
    Object.assign(window, { heard });
    HTMLMediaElement.prototype.play = function () {
      const { src } = this;
      this.addEventListener("ended", () => heard.push(src), { once: true });
      return play.call(this);
    };
  });
const heardBy = (page: Page) =>
  page.evaluate(() => (window as unknown as { heard: string[] }).heard.splice(0));

/** Seconds and greatest amplitude. */
const measure = (page: Page, url: string) =>
  page.evaluate(async (address) => {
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
  await page.getByRole("combobox", { name: "Playback speed:" }).click();
  await page.getByRole("option", { name: "2.0x" }).click();
  await listen(page);
  const readAll = async () => {
    await button(page, "Play").click();
    await sees(page, "P.1 - Later.");
    await button(page, "Play").waitFor(patient);
    return heardBy(page);
  };

  const clips = await readAll();
  expect(new Set(clips).size).toBe(4);
  const sounds = await Promise.all(clips.map((url) => measure(page, url)));
  for (const [, amplitude] of sounds) expect(amplitude).toBeGreaterThan(0.05);
  const records = async () =>
    paragraphsOf(await ada.document(draft)).map((each) => audioRecordsOf(each) ?? dict());
  const made = await records();
  expect(JSON.stringify(made).match(/"voice-id":"\w+"/g)).toEqual(['"voice-id":"slt"', '"voice-id":"awb"']);

  await button(page, "Previous scene").click();
  expect(await readAll()).toEqual(clips);
  expect(await records()).toEqual(made);

  await page.getByRole("button", { name: /Anna/ }).click();
  await button(page, "Choose Sally, higher").click();
  await button(page, "Back").click();
  await sees(page, '"Sally, higher"');

  await button(page, "Export").click();
  await sees(page, "Exports 1");
  const link = () => /http\S+table_reads\/\w+/.exec(mailsTo(product.dataDir, "ada@example.com").join())?.[0];
  await expect.poll(link, patient).toBeDefined();
  const [length] = await measure(page, link()!);
  const together = sounds.reduce((sum, [seconds]) => sum + seconds, 0);
  expect(length - together).toBeGreaterThan(0);
  expect(length - together).toBeLessThan(2.5);
  expect((await fetch(link()!, { headers: { range: "bytes=10-19" } })).headers.get("content-length")).toBe(
    "10",
  );
});
