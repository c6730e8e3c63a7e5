import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { PrintOptions } from "@desktop-host/shell/shell";
import { startBrowser } from "./browser";
import type { Connection } from "./connection";

const PAGE = "http://document.invalid/";

/** The document holds what co-writers wrote: it may show things, but run nothing. */
const headers = [
  { name: "content-type", value: "text/html; charset=utf-8" },
  { name: "content-security-policy", value: "script-src 'none'; object-src 'none'; form-action 'none'" },
];

/** Shows a document in a browser's page and waits until it is whole, with its pictures. */
export async function showDocument(browser: Connection, sessionId: string, html: string): Promise<void> {
  const loaded = new Promise<void>((resolve) => {
    browser.on("Page.loadEventFired", (_, session) => {
      if (session === sessionId) resolve();
    });
  });
  browser.on<{ requestId: string }>("Fetch.requestPaused", ({ requestId }, session) => {
    if (session !== sessionId) return;
    const body = Buffer.from(html).toString("base64");
    const answer = { requestId, responseCode: 200, responseHeaders: headers, body };
    browser.ask("Fetch.fulfillRequest", answer, sessionId).catch(() => {});
  });
  await browser.ask("Page.enable", {}, sessionId);
  await browser.ask("Fetch.enable", { patterns: [{ urlPattern: PAGE }] }, sessionId);
  await browser.ask("Runtime.runIfWaitingForDebugger", {}, sessionId);
  await browser.ask("Page.navigate", { url: PAGE }, sessionId);
  await loaded;
}

/**
 * A browser of its own makes it: it needs no window on the screen, and what is printed comes near no login. The
 * pages are Letter paper.
 */
export async function printToPdf({ html, isLandscape }: PrintOptions, program: string): Promise<Uint8Array> {
  const profile = await mkdtemp(join(tmpdir(), "print-"));
  const browser = startBrowser({ program, profile, windowClass: "print", isHeadless: true }, "about:blank");
  try {
    const { targetId } = await browser.ask<{ targetId: string }>("Target.createTarget", {
      url: "about:blank",
    });
    const attach = { targetId, flatten: true };
    const { sessionId } = await browser.ask<{ sessionId: string }>("Target.attachToTarget", attach);
    await showDocument(browser, sessionId, html);
    const paper = { paperWidth: 8.5, paperHeight: 11, landscape: isLandscape, printBackground: true };
    const { data } = await browser.ask<{ data: string }>("Page.printToPDF", paper, sessionId);
    return Buffer.from(data, "base64");
  } finally {
    await browser.ask("Browser.close").catch(() => {});
    await browser.ended;
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Shows the document with the system's print dialog, and closes it once that is done with. */
export async function printInWindow(
  { html, isLandscape }: PrintOptions,
  browser: Connection,
  { sessionId, targetId }: { readonly sessionId: string; readonly targetId: string },
): Promise<void> {
  try {
    const turned = isLandscape ? "<style>@page { size: landscape; }</style>" : "";
    await showDocument(browser, sessionId, html + turned);
    // Answers when the dialog is closed.
    await browser.ask("Runtime.evaluate", { expression: "print()", userGesture: true }, sessionId);
  } finally {
    await browser.ask("Target.closeTarget", { targetId }).catch(() => {});
  }
}
