/*
 * Starts real services in the test process and talks to them over HTTP, to check the help
 * articles, the pages that show them, the requests for support and the way to the board of ideas.
 * The first tests need no service: they read the articles' HTML as text and compare it with itself
 * and with the program's sources. The others get a service of their own from one helper, which
 * also closes it, and differ in the settings they pass. Two of them share one request for help,
 * built to be awkward in a mail.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { inFlavourTerms } from "@model/product/flavour-terms";
import { log } from "@service/log";
import { signedUp, testService, thenOf } from "@service/test-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { articlesFor } from "./articles";

/**
 * The closing is registered before the service is handed out, so a failed expectation leaves no
 * server running. A test may start several, and each is closed.
 */
async function start(settings: Parameters<typeof testService>[0] = {}) {
  const service = await testService(settings);
  onTestFinished(service.close);
  return service;
}

test.each(["Kestrane", "Plumetta"])(
  "the articles of %s are whole, and their links lead somewhere",
  (name) => {
    const articles = articlesFor(name);
    // A link has to match a whole entry: the page of an article, or that page with the id of an
    // element in it. So a link to an outside site fails here, as does one to a heading that was
    // renamed.
    const anchors = new Set(
      articles.flatMap((article) => [
        `/help/${article.name}`,
        ...Array.from(article.html.matchAll(/ id="([^"]+)"/g), ([, id]) => `/help/${article.name}#${id}`),
      ]),
    );
    for (const { title, icon, description, html } of articles) {
      // The message is the start of the HTML, since the title may be the very thing that is blank.
      for (const each of [title, icon, description]) expect(each, html.slice(0, 200)).toMatch(/\S/);
      // A ":::" would be markup that was left over, and "undefined" a missing value that was put
      // into a string.
      expect(html, title).not.toMatch(/:::|undefined/);
      for (const [, link = ""] of html.matchAll(/href="([^"]+)"/g)) expect(anchors, title).toContain(link);
    }
  },
);

/** Of other programs. */
const elsewhere = ["About This Mac", "Apple Silicon", "Intel", "Save as PDF"];

test.each([
  ["Kestrane", "kestranepro"],
  ["Plumetta", "plumetta"],
] as const)("what the articles of %s print in bold stands in its interface", (name, flavour) => {
  const root = join(import.meta.dirname, "../..");
  // The paths are relative to the folder two levels up. What is quoted only in tests or under
  // features/help and features/showcase doesn't count as interface.
  const sources = readdirSync(root, { recursive: true, encoding: "utf8" }).filter((file) =>
    /^(?!features\/(?:help|showcase)\/)(?:client|features|model)\/.*(?<!\.test)\.tsx?$/.test(file),
  );
  // Only text in double quotes on one line is found. A label written in another way, say in a
  // template string, would be reported as unknown.
  const quoted = sources.flatMap((file) => readFileSync(join(root, file), "utf8").match(/"[^"\n]+"/g) ?? []);
  const asShown = (text: string) => inFlavourTerms(text, flavour).replace("%1", "…");
  const known = new Set(["⋯", ...elsewhere, ...quoted.map((each) => asShown(each.slice(1, -1)))]);
  for (const { title, html } of articlesFor(name)) {
    // The HTML is brought to the spelling of the sources: "&amp;" becomes "&", and "…" at the end
    // becomes "...", so "Open…" is looked up as "Open...". A "…" further inside stays, as it
    // stands for "%1".
    const bold = Array.from(html.matchAll(/<strong>(.*?)<\/strong>/g), ([, words = ""]) =>
      words.replaceAll("&amp;", "&").replace(/…$/, "..."),
    );
    // Comparing the leftovers with an empty list makes a failure print the words that weren't
    // found.
    expect(
      bold.filter((words) => !known.has(words)),
      title,
    ).toEqual([]);
  }
});

test("articles are pages for anybody, and an outside site takes their place", async () => {
  const own = await start();
  const page = async (path: string) => (await fetch(own.url + path)).text();
  expect(await page("/help")).toContain('href="/help/offline"');
  expect(await page("/help/offline")).toContain("Without a connection");
  // The slash is encoded because fetch would resolve a plain ".." by itself and ask for another
  // path.
  for (const path of ["/help/none", "/help/..%2Fdata"])
    expect((await fetch(own.url + path)).status, path).toBe(404);

  const led = await start({ helpUrl: "https://help.example.org" });
  // Without "manual", fetch would follow the redirect to the outside site and the header couldn't
  // be read.
  const { headers } = await fetch(`${led.url}/help/offline`, { redirect: "manual" });
  expect(headers.get("location")).toBe("https://help.example.org/offline");
  const { articles } = thenOf(await (await signedUp(led, "Ada")).mutate(":support/knowledge-base"));
  expect(articles).toContainEqual(expect.objectContaining({ href: "https://help.example.org/offline" }));
});

/**
 * The title has a line break followed by what looks like a header of a mail, and the environment
 * has a token among harmless facts. The mail has to keep the words of the one and leave out the
 * other.
 */
const request = {
  title: "Lost\r\nBcc: eve@example.com",
  body: "Where is it?",
  topic: [":drafts", "d1"],
  "env-info": { "app-version": "0.225.0", "auth-token": "secret" },
};

test("a request is mailed to support, with what is known and without secrets", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "service-"));
  // The folder has to be there before the mail is sent, since tee creates a file but no folder.
  mkdirSync(join(dataDir, "mails"));
  const file = join(dataDir, "mails", "ada@example.com.eml");
  // With tee as the mail program, whatever the service writes to its input can be read from the
  // file afterwards.
  const service = await start({ dataDir, mailCommand: `tee ${file}`, supportEmail: "help@example.org" });
  const ada = await signedUp(service, "Ada");
  expect(thenOf(await ada.mutate(":support/send-message", request))).toEqual({ "mailed?": true });
  const mail = readFileSync(file, "utf8");
  // The headers end at the blank line before the body, so the first part is the head and the
  // second is what the service added below the request.
  const [head = "", text] = mail.split("\n\nWhere is it?");
  // The line break in the title has become a single space, and the would-be header is still part
  // of the subject line, which ends with it.
  expect(head).toMatch(
    /^To: help@example.org\nReply-To: ada@example.com\nSubject: .*Lost Bcc: eve@example.com$/m,
  );
  expect(text).toMatch(/Ada <ada@example.com>[\s\S]*"d1"[\s\S]*0\.225\.0/);
  expect(mail).not.toContain("secret");
});

test("without a mail program the operator is told of the file", async () => {
  // The spy keeps the message from being printed and remembers it, as the path of the file is told
  // nowhere else in this test.
  const told = vi.spyOn(log, "info").mockReturnValue();
  const service = await start({ supportEmail: "help@example.org" });
  const ada = await signedUp(service, "Ada");
  expect(thenOf(await ada.mutate(":support/send-message", request))).toEqual({ "mailed?": false });
  const file = /\/\S.*json$/.exec(String(told.mock.lastCall?.[0]))![0];
  expect(readFileSync(file, "utf8")).toContain("Where is it?");
  const tooLong = await ada.mutate(":support/send-message", { ...request, body: "x".repeat(100_001) });
  expect([tooLong.status, JSON.stringify(tooLong.body)]).toEqual([422, expect.stringContaining("too long")]);
  // The request that was too long was refused before a file was written, so only the first one is
  // there.
  expect(readdirSync(join(service.dataDir, "reports"))).toHaveLength(1);
});

test("a client that has to upgrade can still ask for help, and for nothing else", async () => {
  const service = await start({ oldestClient: "0.9.0" });
  const ada = await signedUp(service, "Ada");
  const old = { "x-app-version": "0.8.9" };
  // This posts to the same address as other calls but with the header of a version just below the
  // oldest one allowed, 0.8.9 against 0.9.0.
  const ask = (...mutation: readonly unknown[]) => ada.post("/data", { mutation }, old);
  expect((await ask(":support/create-request", request)).status).toBe(200);
  expect((await ask(":projects/create", { name: "P" })).status).toBe(400);
  expect((await ada.post("/data", { query: [":current-account"] }, old)).status).toBe(400);
});

test("the board of ideas gets no login token, which is spent on the way", async () => {
  const service = await start({ featureRequestsUrl: "https://ideas.example.org/board" });
  const ada = await signedUp(service, "Ada");
  const { token } = thenOf(await ada.mutate(":account/login-token"));
  const visit = async () =>
    (await fetch(`${service.url}/feature_requests?login-token=${token}`, { redirect: "manual" })).headers.get(
      "location",
    );
  // The visits run one after the other, as each is awaited in its place. The first spends the
  // token and reaches the board, at an address without the token; the second is sent to the start
  // page.
  expect([await visit(), await visit()]).toEqual(["https://ideas.example.org/board", "/"]);
});
