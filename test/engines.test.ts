import { setTimeout } from "node:timers/promises";
import { beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { engines, key, pageOf } from "./engines";
import { sees, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

/** Beside other tests a browser without a graphics card can take minutes. */
const patient = { timeout: 90_000 };

// Everything else is tried in Chromium only. This walk passes what browsers do each in their own way.
describe.each(engines)("$name", ({ isInstalled, open }) => {
  let product: Product;
  beforeAll(async () => {
    if (isInstalled) product = await startProduct({ flavour: "kestrane" });
  });

  test.skipIf(!isInstalled)(
    "a writer signs in, writes with another and loses nothing",
    { timeout: 400_000 },
    async () => {
      const [ada, bob] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Bob")];
      const draft = await ada.newDraft([[":action", ""]]);
      await ada.share(draft, bob);
      const engine = await open();
      onTestFinished(engine.close);
      const page = pageOf(engine);
      const isThere = (selector: string) =>
        expect
          .poll(() => page.evaluate("return !!document.querySelector(arguments[0])", selector), patient)
          .toBe(true);
      const shown = () =>
        page.evaluate(
          "return Array.from(document.querySelectorAll('.page [data-text-of]'), (box) => box.textContent)",
        );
      const expectEverywhere = async (...expected: readonly string[]) => {
        await expect.poll(shown, patient).toEqual(expected);
        await expect
          .poll(async () => (await ada.texts(draft)).map(([, text]) => text), patient)
          .toEqual(expected);
      };

      await page.goTo(`${product.url}/login`);
      await isThere("#email:focus");
      await page.press(`ada@example.com${key.tab}Ada-secret${key.enter}`);
      await isThere(".desk-drop-zone");
      // The page before is left while it still fills its cache.
      await page.goTo(`${product.url}/drafts/${draft}`);
      await isThere(".is-settled:not(.is-read-only) [contenteditable=true]:focus");

      await page.press("Où est-elle ?");
      // Accents are composed on many keyboards, and Enter may follow at once.
      await page.evaluate(`
        const events = [
          new CompositionEvent("compositionstart", { bubbles: true }),
          new CompositionEvent("compositionend", { bubbles: true }),
          new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
        ];
        for (const event of events) document.activeElement.dispatchEvent(event);
      `);
      await page.press(`The quick brown foxx${key.backspace} 😀`);
      await expectEverywhere("Où est-elle ?", "The quick brown fox 😀");
      await page.press(key.home, [key.shift]);
      await page.press(key.backspace);
      await expectEverywhere("Où est-elle ?", "");
      await page.press("z", [key.control]);
      await expectEverywhere("Où est-elle ?", "The quick brown fox 😀");
      // So a keyboard on a screen pastes several lines.
      await page.evaluate(
        "document.activeElement.dispatchEvent(new InputEvent('beforeinput', arguments[0]))",
        { inputType: "insertText", data: "Run.\nStay.", bubbles: true, cancelable: true },
      );
      await expectEverywhere("Où est-elle ?", "The quick brown fox 😀", "Run.", "Stay.");
      await page.press("z", [key.control]);
      await expectEverywhere("Où est-elle ?", "The quick brown fox 😀");
      // The caret passes a dash inside a word in one step.
      await page.press(`${key.enter}${key.tab}Ivo${key.enter}So—no${key.home}${key.right.repeat(5)}!`);
      await page.press(key.home, [key.shift]);
      await page.press("c", [key.control]);
      await page.press(`${key.end} `);
      await page.press("v", [key.control]);
      const texts = ["Où est-elle ?", "The quick brown fox 😀", "Ivo", "So—no! So—no!"];
      await expectEverywhere(...texts);
      expect((await ada.texts(draft)).map(([kind]) => kind).slice(2)).toEqual([":character", ":dialogue"]);

      // In a slow fade a menu that stays unseen is told from one that is still coming.
      await page.evaluate(`
      document.head.insertAdjacentHTML("beforeend", "<style>* { animation-duration: 20s !important }</style>");
      document.querySelector("[aria-label='Production menu']").click();
    `);
      const opacity = `
      let opacity = 1;
      for (let box = document.querySelector("[role=menuitem]"); box; box = box.parentElement)
        opacity *= getComputedStyle(box).opacity;
      return opacity;
    `;
      await isThere("[role=menuitem]");
      await expect.poll(() => page.evaluate(opacity), patient).toBeGreaterThan(0);
      await page.press(key.escape);

      const other = await bob.open(`/drafts/${draft}`);
      await typeAtEndOf(other, "quick brown", " jumps");
      texts[1] += " jumps";
      await expectEverywhere(...texts);
      await product.kill();
      await page.press(" Neverr");
      await product.restart();
      texts[3] += " Neverr";
      await sees(other, texts[3]!);
      await page.goTo(`${product.url}/drafts/${draft}`);
      await expectEverywhere(...texts);
      await isThere(".page .spelling");
      const line = "return getComputedStyle(document.querySelector('.page .spelling')).textDecorationLine";
      expect(await page.evaluate(line)).toBe("underline");

      // A page that flies past leaves out the caret's line, which takes the keyboard again when the page rests.
      const long = await ada.newDraft(Array.from({ length: 46 }, (_, line) => [":action", `Line ${line}`]));
      await page.goTo(`${product.url}/drafts/${long}`);
      await isThere(".is-settled [contenteditable=true]:focus");
      await page.press(key.end, [key.control]);
      const top = "return document.querySelector('#page-container').scrollTop";
      await expect.poll(() => page.evaluate(top), patient).toBeGreaterThan(400);
      // WebKit shows the caret once more a moment after it came there.
      await setTimeout(1500);
      await page.evaluate("document.querySelector('#page-container').scrollTop = 0");
      await setTimeout(1500);
      await isThere(".is-settled [contenteditable=true]:focus");
      expect(await page.evaluate(top)).toBe(0);
    },
  );
});
