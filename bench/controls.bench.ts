/*
 * Times two things about long lists: the fuzzy filter over 10,000 titles, called directly, and the
 * scrolling of a windowed list in a real browser. For the second it builds the page of controls
 * into a temporary folder, serves that folder and scrolls from inside the page, so no messages
 * between the processes fall into a frame.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import { chromium } from "playwright-core";
import { build, preview } from "vite";
import { chromium as findChromium } from "../scripts/chromium.js";
import { measure } from "./measure";

const words = "tide house marsh night causeway clock marker flood harbour café lantern bellows".split(" ");
/**
 * The steps make the four words change at different rates, and the number at the end keeps the
 * titles distinct. Index 10 takes words 10, 1, 11 and 3: "lantern house bellows night 10".
 */
const titles = Array.from(
  { length: 10_000 },
  (_, index) =>
    [1, 5, 7, 11]
      .map((step, place) => words[Math.floor((index * step) / (place + 1)) % words.length])
      .join(" ") + ` ${index}`,
);

// From a single letter, through a whole word, one with letters left out and several words, to
// letters that no title contains.
for (const query of ["e", "marsh", "mrshclk", "clock tide 42", "zzz"]) {
  measure(`filter 10,000 titles by "${query}"`, () => fuzzySearch(query, titles, (title) => title));
}

// Runs in the page: 300 frames, each with a new screenful of rows.
const scrolling = `(async () => {
  const list = document.querySelector(".windowed-list");
  list.scrollIntoView();
  const frames = [];
  let last = await new Promise(requestAnimationFrame);
  while (frames.length < 300) {
    list.scrollTop += 320;
    const now = await new Promise(requestAnimationFrame);
    frames.push(now - last);
    last = now;
  }
  return frames.sort((a, b) => a - b);
})()`;

const outDir = mkdtempSync(".cache/bench-controls-");
const config = {
  configFile: false,
  logLevel: "error",
  build: { outDir, rolldownOptions: { input: "controls.html" } },
} as const;
await build(config);
/**
 * Port 0 takes any free port, so the address has to be read from the server afterwards.
 */
const server = await preview({ ...config, preview: { port: 0 } });
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage();
  await page.goto(`${server.resolvedUrls?.local[0]}controls.html`);
  await page.waitForSelector(".windowed-list .list-row");
  // Painting the other controls and their hundreds of icons would be most of what is measured.
  await page.addStyleTag({ content: '.controls-grid > :not([aria-label="Rows"]) { display: none }' });
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const frames = await page.evaluate<number[]>(scrolling);
  const { metrics } = await devtools.send("Performance.getMetrics");
  const work = ((metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0) * 1000) / frames.length;
  // At 60 frames a second one lasts about 16.7 ms and a missed one makes it 33, so 25 lies between
  // the two.
  const dropped = frames.filter((ms) => ms > 25).length;
  // The page returns the frames sorted, which makes number 150 of 300 the median.
  console.log(`  scroll 10,000 rows: a frame in ${frames[150]?.toFixed(1)} ms, ${dropped} of 300 dropped`);
  console.log(`  the page's own work for a frame: ${work.toFixed(1)} ms`);
} finally {
  await browser.close();
  await server.close();
  rmSync(outDir, { recursive: true, force: true });
}
