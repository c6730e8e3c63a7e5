import { mkdtempSync, rmSync } from "node:fs";
import { chromium } from "playwright-core";
import { chromium as findChromium } from "../scripts/chromium.js";
import type { Flavour } from "../scripts/flavours.js";
import { buildProduct, type Product, runProduct } from "../test/product";

/**
 * Builds the product as writers get it, and starts it for as long as `work` takes: so many times, each with data and a
 * Chromium of its own, whose pages share a clipboard.
 */
export async function withProduct(
  flavour: Flavour,
  work: (product: Product) => Promise<void>,
  times = 1,
): Promise<void> {
  // Inside the project, where the built service finds its packages.
  const folder = await buildProduct(flavour, mkdtempSync(".cache/bench-product-"));
  const runOne = async () => {
    const browser = await chromium.launch({ executablePath: findChromium() });
    const product = await runProduct(folder, async (options) =>
      (await browser.newContext(options)).newPage(),
    );
    try {
      await work(product);
    } finally {
      await browser.close();
      await product.close();
    }
  };
  try {
    await Promise.all(Array.from({ length: times }, runOne));
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
