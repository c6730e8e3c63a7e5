import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { extname, join } from "node:path";
import { setTimeout } from "node:timers/promises";
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
  type Response,
} from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, inject, type RunnerTestSuite, TestRunner } from "vitest";
import { chromium as findChromium } from "../scripts/chromium.js";
import type { Flavour } from "../scripts/flavours.js";
import { patient } from "./gestures";
import { type PageOptions, type Product, runProduct } from "./product";

export type { Product };

async function make(what: string): Promise<string> {
  const response = await fetch(`${inject("workshop")}/${what}`);
  const text = await response.text();
  if (!response.ok) throw new Error(text);
  return text;
}

const cleanups: (() => unknown)[] = [];
afterAll(async () => {
  for (const clean of cleanups.splice(0).reverse()) await clean();
});

/** What went wrong in a page during the current test, and what of it the test brings about itself. */
const pageErrors: string[] = [];
let expected: RegExp[] = [];

const CRASH = "The crash screen has shown";
const NO_RIGHTS = "You don't have the rights to do this.";

/** Lets the current test go on past the crash screen, or past a refusal for want of rights. */
export const expectFailure = (what: "crash" | "no rights") =>
  void expected.push(new RegExp(what === "crash" ? CRASH : NO_RIGHTS));

/** Runs in the page. The test may go on to another page before it could look. */
function watchForCrash(message: string) {
  const shown = (nodes: NodeList) =>
    Array.from(nodes).some(
      (node) =>
        node instanceof Element && (node.matches(".crash-screen") || node.querySelector(".crash-screen")),
    );
  new MutationObserver((changes) => {
    if (changes.some(({ addedNodes }) => shown(addedNodes))) console.error(message);
  }).observe(document, { childList: true, subtree: true });
}

/** Answers that are still being read when a test ends. */
const readings = new Set<Promise<void>>();

async function noteRefusal(response: Response): Promise<void> {
  if (response.status() !== 422) return;
  // A page that has gone takes its answers along.
  const body = await response.text().catch(() => "");
  if (body.includes(NO_RIGHTS))
    pageErrors.push(`${NO_RIGHTS} ${response.url()} ${response.request().postData()}`);
}

/** Once in some thousand times Chromium never answers that it has closed a page. Nothing may wait for it then. */
const endsInTime = (closing: Promise<unknown>): Promise<boolean> =>
  Promise.race([closing.then(() => true), setTimeout(30_000, false, { ref: false })]);

/**
 * Sets up what tests share once more. The try before may have left it in any state, with accounts that can't be made
 * twice, and the browser hanging.
 */
async function setUpAgain(suite: RunnerTestSuite): Promise<void> {
  const outer = suite.suite ?? suite.file;
  if (outer !== suite) await setUpAgain(outer);
  for (const setUp of TestRunner.getSuiteHooks(suite).beforeAll) await setUp(suite);
}

/** What a test opens goes with it; pages that were opened before all tests stay. */
let contextsOfTest: BrowserContext[] = [];
beforeEach(async ({ task }) => {
  if (task.result?.retryCount || task.result?.repeatCount) {
    browser = undefined;
    await setUpAgain(task.suite ?? task.file);
  }
  contextsOfTest = [];
  expected = [];
});
afterEach(async () => {
  await Promise.all(readings);
  if (!(await endsInTime(Promise.all(contextsOfTest.map((context) => context.close()))))) browser = undefined;
  const errors = pageErrors.splice(0).filter((error) => !expected.some((known) => known.test(error)));
  expect(errors, "errors in the page").toEqual([]);
});

const featuresOff = [
  // Each context would draw an address bar of its own, in two more processes.
  ..."WebUIOmniboxPopup WebUIOmniboxAimPopup WebUIOmniboxFullPopup InitialWebUI WebUIReloadButton".split(" "),
  "PreloadTopChromeWebUI",
  // This list takes the place of Playwright's, which has these.
  ..."AvoidUnnecessaryBeforeUnloadCheckSync DestroyProfileOnBrowserClose HttpsUpgrades LensOverlay".split(
    " ",
  ),
  ..."HttpsFirstBalancedModeAutoEnable MediaRouter PaintHolding ThirdPartyStoragePartitioning AimEnabled".split(
    " ",
  ),
  ..."AvoidCorsURLLoaderRestartOnRedirect OptimizationHints NetworkTimeServiceQuerying PreconnectToSearch".split(
    " ",
  ),
  "SuppressFullscreenFromUnfocusedView",
];

/** Without a graphics card its imitation takes more time than the page. */
const browserArguments = ["--disable-gpu", `--disable-features=${featuresOff.join(",")}`];

/** Each file has a browser of its own: the pages of one share its clipboard, and wait for each other to be drawn. */
let browser: Promise<Browser> | undefined;

const launchOptions = () => ({ executablePath: findChromium(), args: browserArguments });

/** A browser of its own with a profile on the disk, as a writer's is. */
async function contextOnDisk({ storageState, ...options }: BrowserContextOptions): Promise<BrowserContext> {
  const profile = mkdtempSync(join(tmpdir(), "profile-"));
  cleanups.push(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  const context = await chromium.launchPersistentContext(profile, { ...launchOptions(), ...options });
  if (storageState) await context.setStorageState(storageState);
  return context;
}

async function newContext(options: BrowserContextOptions): Promise<BrowserContext> {
  if (!browser) {
    const launched = chromium.launch(launchOptions());
    browser = launched;
    cleanups.push(async () => endsInTime((await launched).close()));
  }
  return (await browser).newContext(options);
}

async function newPage({ onDisk, ...options }: PageOptions): Promise<Page> {
  const context = await (onDisk ? contextOnDisk(options) : newContext(options));
  contextsOfTest.push(context);
  context.setDefaultTimeout(patient.timeout);
  context.on("weberror", (error) => pageErrors.push(String(error.error().stack ?? error.error())));
  context.on("console", (message) => {
    if (message.text() === CRASH) pageErrors.push(CRASH);
  });
  context.on("response", (response) => {
    const reading = noteRefusal(response).finally(() => readings.delete(reading));
    readings.add(reading);
  });
  await context.addInitScript(watchForCrash, CRASH);
  return context.newPage();
}

/** Starts the built product with data of its own; everything ends and goes with the test file. */
export async function startProduct({
  flavour = "plumetta",
  environment = {},
}: {
  readonly flavour?: Flavour;
  /** Further settings of the service. */
  readonly environment?: Readonly<Record<string, string>>;
} = {}): Promise<Product> {
  const product = await runProduct(await make(`product/${flavour}`), newPage, environment);
  cleanups.push(product.close);
  return product;
}

const types: Readonly<Record<string, string>> = {
  ".css": "text/css",
  ".html": "text/html",
  ".js": "text/javascript",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".woff2": "font/woff2",
};

const stylesIn = (folder: string): string =>
  readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((name) => name.endsWith(".css"))
    .map((name) => `<link rel="stylesheet" href="/${name}">`)
    .join("");

/**
 * Opens one page (`controls.html`) or one module (`test/pages/fields.tsx`) alone, without the service. A
 * module finds an element with the id "app".
 */
export async function openAlone(file: string, options: PageOptions = {}): Promise<Page> {
  const folder = await make(`page/${file}`);
  const page = await newPage({ baseURL: "http://localhost", ...options });
  await page.context().route("http://localhost/**", (route) => {
    const path = join(folder, decodeURIComponent(new URL(route.request().url()).pathname));
    if (extname(path) === "" || !existsSync(path)) return route.fulfill({ status: 404 });
    const contentType = types[extname(path)] ?? "application/octet-stream";
    return route.fulfill({ body: readFileSync(path), contentType });
  });
  if (file.endsWith(".html")) {
    await page.goto(`/${file}`);
    return page;
  }
  const body = `<!doctype html><html lang="en">${stylesIn(folder)}<div id="app"></div><script type="module" src="/page.js"></script>`;
  await page
    .context()
    .route("http://localhost/", (route) => route.fulfill({ body, contentType: "text/html" }));
  await page.goto("/");
  return page;
}

/** Loads a page of the product anew with a module in place of the client, which it imports and adds to. */
export async function reloadWith(page: Page, file: string): Promise<void> {
  const folder = await make(`page/${file}`);
  await page.context().route(/\.(js|css)$/, (route) => {
    const { pathname } = new URL(route.request().url());
    const contentType = types[extname(pathname)]!;
    if (/^\/assets\/client-.*\.js$/.test(pathname)) {
      // The features' styles come with their script, and here that is a part of the module.
      const styles = `document.head.insertAdjacentHTML("beforeend", ${JSON.stringify(stylesIn(folder))});`;
      return route.fulfill({ body: `import "/page.js"; ${styles}`, contentType });
    }
    const path = join(folder, pathname);
    return existsSync(path) ? route.fulfill({ body: readFileSync(path), contentType }) : route.fallback();
  });
  await page.reload();
}
