import { mkdtempSync, rmSync } from "node:fs";
import { chromium } from "playwright-core";
import { chromium as findChromium } from "../scripts/chromium.js";
import type { Flavour } from "../scripts/flavours.js";
import { buildProduct, type Product, runProduct } from "../test/product";

const launch = () => chromium.launch({ executablePath: findChromium() });

/** Builds and starts the product as writers get it, with a Chromium, for as long as `work` takes. */
export async function withProduct(
  flavour: Flavour,
  work: (product: Product) => Promise<void>,
): Promise<void> {
  // Inside the project, where the built service finds its packages.
  const folder = await buildProduct(flavour, mkdtempSync(".cache/bench-product-"));
  const browser = await launch();
  const product = await runProduct(folder, async (options) => (await browser.newContext(options)).newPage());
  try {
    await work(product);
  } finally {
    await browser.close();
    await product.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** The same service with a further Chromium, whose pages have a clipboard of their own. */
export async function withBrowser(
  product: Product,
  work: (product: Product) => Promise<void>,
): Promise<void> {
  const browser = await launch();
  const open: Product["open"] = async (path = "/", options = {}) => {
    const page = await (await browser.newContext({ baseURL: product.url, ...options })).newPage();
    await page.goto(path);
    return page;
  };
  try {
    await work({ ...product, open });
  } finally {
    await browser.close();
  }
}
