import { randomUUID } from "node:crypto";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { PrintOptions } from "@desktop-host/shell/shell";
import type { ClientFiles } from "@desktop-host/windows/client-files";
import { startBrowser } from "./browser";
import type { Attached } from "./chromium-window";
import type { Connection } from "./connection";
import { allowLocalNetwork, answer, type Paused, type PrintedDocuments } from "./serving";

/** Shows a document in a browser's page and waits until it is whole, with its pictures. */
async function showDocument(
  browser: Connection,
  sessionId: string,
  { html, origin, documents }: { html: string; origin: string; documents: PrintedDocuments },
): Promise<void> {
  const url = `${origin}/printed/${randomUUID()}`;
  documents.set(url, html);
  // Not just its load event: until the page has ended loading, "print" returns without doing anything.
  const loaded = new Promise<void>((resolve) => {
    let shown: string | undefined;
    browser.on<{ frame: { id: string; url: string } }>("Page.frameNavigated", ({ frame }) => {
      if (frame.url === url) shown = frame.id;
    });
    browser.on<{ frameId: string }>("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === shown) resolve();
    });
  });
  await browser.ask("Page.enable", {}, sessionId);
  await browser.ask("Runtime.runIfWaitingForDebugger", {}, sessionId);
  await browser.ask("Page.navigate", { url }, sessionId);
  await loaded;
  documents.delete(url);
}

/**
 * A browser of its own makes it: it needs no window on the screen, and what is printed comes near no login. The
 * pages are Letter paper.
 */
export async function printToPdf(
  { html, isLandscape }: PrintOptions,
  { program, origin, files }: { program: string; origin: string; files: ClientFiles },
): Promise<Uint8Array> {
  const profile = await mkdtemp(join(tmpdir(), "print-"));
  const browser = startBrowser({ program, profile, windowClass: "print", isHeadless: true }, "about:blank");
  const documents: PrintedDocuments = new Map();
  try {
    browser.on<Paused>(
      "Fetch.requestPaused",
      (paused) => void answer(browser, paused, files, documents).catch(() => {}),
    );
    await browser.ask("Fetch.enable", { patterns: [{ urlPattern: `${origin}/*` }] });
    await allowLocalNetwork(browser, origin);
    const { targetId } = await browser.ask<{ targetId: string }>("Target.createTarget", {
      url: "about:blank",
    });
    const attach = { targetId, flatten: true };
    const { sessionId } = await browser.ask<{ sessionId: string }>("Target.attachToTarget", attach);
    await showDocument(browser, sessionId, { html, origin, documents });
    const paper = { paperWidth: 8.5, paperHeight: 11, landscape: isLandscape, printBackground: true };
    const { data } = await browser.ask<{ data: string }>("Page.printToPDF", paper, sessionId);
    return Buffer.from(data, "base64");
  } finally {
    await browser.ask("Browser.close").catch(() => {});
    await browser.ended;
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Ends when the dialog is closed. */
const PRINT = "new Promise((done) => setTimeout(() => { print(); done(); }, 100))";

/** Shows the document with the system's print dialog, and closes it once that is done with. */
export async function printInWindow(
  { html, isLandscape }: PrintOptions,
  browser: Connection,
  page: { attached: Attached; origin: string; documents: PrintedDocuments },
): Promise<void> {
  const { sessionId, targetInfo } = page.attached;
  try {
    const turned = isLandscape ? "<style>@page { size: landscape; }</style>" : "";
    await showDocument(browser, sessionId, { ...page, html: html + turned });
    await browser.ask("Runtime.evaluate", { expression: PRINT, awaitPromise: true }, sessionId);
  } finally {
    await browser.ask("Target.closeTarget", { targetId: targetInfo.targetId }).catch(() => {});
  }
}
