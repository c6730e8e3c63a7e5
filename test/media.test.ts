import { expect, test } from "vitest";
import { openAlone } from "./browser";
import type { Core } from "./pages/core";

declare const core: Core;

async function openPage() {
  const page = await openAlone("test/pages/core.ts");
  await page.waitForFunction(() => "core" in window);
  return page;
}

test("pictures are made to fit the largest page before they are sent", async () => {
  const page = await openPage();
  const cases = [
    [[2736, 1000], [1367, 499], false],
    [[1368, 820], [1367, 819], false],
    [[1367, 820], [1367, 820], true],
    [[1000, 1642], [499, 820], false],
  ] as const;
  for (const [given, size, isUnchanged] of cases) {
    const fitted = await page.evaluate(([width, height]) => core.fitPicture(width, height), given);
    expect(fitted).toMatchObject({ size, isUnchanged });
  }
  // A phone writes into a photo where it was taken.
  const photo = await page.evaluate(() => core.fitPicture(600, 400, "image/jpeg"));
  expect(photo).toEqual({ size: [600, 400], isUnchanged: false, type: "image/jpeg" });
});

test("one sound plays at a time, and each address is fetched once", async () => {
  const page = await openPage();
  const result = await page.evaluate(() => {
    // A tenth of a second of silence, as 8-bit samples.
    const sound = (samples: number) => {
      const header = new DataView(new ArrayBuffer(44 + samples));
      const text = (at: number, value: string) =>
        new Uint8Array(header.buffer).set(new TextEncoder().encode(value), at);
      text(0, "RIFF");
      text(8, "WAVEfmt ");
      text(36, "data");
      header.setUint32(4, 36 + samples, true);
      header.setUint32(16, 16, true);
      header.setUint16(20, 1, true);
      header.setUint16(22, 1, true);
      header.setUint32(24, 8000, true);
      header.setUint32(28, 8000, true);
      header.setUint16(32, 1, true);
      header.setUint16(34, 8, true);
      header.setUint32(40, samples, true);
      new Uint8Array(header.buffer, 44).fill(128);
      return URL.createObjectURL(new Blob([header.buffer], { type: "audio/wav" }));
    };
    const [a, b] = [sound(800), sound(801)];
    const named = (id: string) => [id] as never;
    const play = (url: string) =>
      [":play", { url, "on-play": named(":playing"), "on-ended": named(":ended") }] as const;
    return core.playSounds([play(a), play(a), play(b)]);
  });
  const ids = (result.events as [string][]).map(([id]) => id);
  expect(ids).toEqual([":playing", ":playing", ":playing", ":ended"]);
  expect([result.made, result.sources]).toEqual([2, 1]);
});

test("a page element can be drawn as a picture of twice its size", async () => {
  const page = await openPage();
  const size = await page.evaluate(async () => {
    const element = document.createElement("p");
    element.style.cssText = "width:100px;height:40px;margin:0;background:red";
    element.textContent = "A & B";
    document.body.append(element);
    const bitmap = await createImageBitmap(await core.elementToPng(document, element));
    return [bitmap.width, bitmap.height];
  });
  expect(size).toEqual([200, 80]);
});
