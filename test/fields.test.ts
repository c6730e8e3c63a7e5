import { expect, test } from "vitest";
import { openAlone } from "./browser";

async function openSamples() {
  const page = await openAlone("test/pages/fields.tsx", { viewport: { width: 800, height: 1100 } });
  await page.locator("main .paragraph-text").first().waitFor();
  await page.evaluate(() => document.fonts.ready);
  return page;
}

test("an editor takes the place of static text without moving a pixel", async () => {
  const page = await openSamples();
  const before = await page.locator("main").screenshot();
  await page.getByRole("button", { name: "Edit" }).click();
  await page.locator("main [contenteditable=true]").first().waitFor();
  expect((await page.locator("main").screenshot()).equals(before)).toBe(true);
});

test("the place of each caret leads back to its offset, past references, deleted text and page breaks", async () => {
  const page = await openSamples();
  const astray = () =>
    page.evaluate(() =>
      Object.entries({
        plain: 104,
        empty: 0,
        marks: 104,
        references: 10,
        decorations: 104,
        signs: 30,
        hover: 11,
        split: 104,
      }).flatMap(([name, length]) =>
        Array.from({ length: length + 1 }, (_, offset) => {
          const { offsets } = window;
          const id = `${name} Inter`;
          const [x, y] = offsets.caretCoordsAtOffset(id, offset);
          const { left, top } = offsets.caretRect(offsets.textBoxOf(id)!, offset);
          const found = [
            offsets.fieldOffsetAtPoint(x, y + 8, id),
            offsets.offsetAtPoint(left + 1, top + 8, id),
          ];
          return found.every((each) => each === offset) ? [] : `${name} ${offset}: ${found}`;
        }).flat(),
      ),
    );
  expect(await astray()).toEqual([]);
  await page.getByRole("button", { name: "Edit" }).click();
  await page.locator("main [contenteditable=true]").first().waitFor();
  expect(await astray()).toEqual([]);
});

test("a footnote shows its citation, and a marker the text that was deleted at its place", async () => {
  const page = await openSamples();
  const text = page.locator('[data-text-of="hover Inter"]');
  expect(await text.textContent()).toBe("Cited (Reed, 1999) ▲text");
  await text.getByRole("img").hover();
  expect(await page.getByRole("tooltip").textContent()).toBe("old words");
});

test("an input outside the document takes line breaks and pasted HTML, and has an undo of its own", async () => {
  const page = await openSamples();
  const input = page.locator('[data-text-of="note"]');
  const value = async () => JSON.parse((await page.locator("output").textContent()) ?? "");
  await input.click();
  await page.keyboard.type("a  b\nc");
  await expect.poll(value).toEqual({ t: "a  b\nc" });
  await page.keyboard.press("Control+z");
  await expect.poll(async () => (await value()).t).not.toContain("c");
  await page.keyboard.press("Control+a");
  await input.evaluate((element) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", "xy");
    clipboardData.setData(
      "text/html",
      '<p><a href="javascript:alert(1)">x</a><b>y</b><img src=0 onerror="throw 1"></p>',
    );
    element.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  });
  await expect.poll(value).toEqual({ t: "xy", ms: [{ start: 1, end: 2, marks: { b: true } }] });
});

test("a field that opens under a dialog has the keyboard once that has closed", async () => {
  const page = await openSamples();
  for (const name of ["Ask", "Write", "OK"]) await page.getByRole("button", { name }).click();
  await page.keyboard.type("Yes");
  expect(await page.locator("[data-text-of=answer]").textContent()).toBe("Yes");
});
