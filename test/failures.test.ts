import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { encode } from "@model/data";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { expectFailure, type Product, startProduct } from "./browser";
import { button, lateCode, patient, typeAtEndOf } from "./gestures";
import { Writer } from "./writer";

let product: Product;

beforeAll(async () => {
  product = await startProduct();
});

/** The reports of one kind that the service keeps, as one text. */
function reports(kind: string): string {
  const folder = join(product.dataDir, "reports");
  const names = existsSync(folder) ? readdirSync(folder).filter((name) => name.includes(` ${kind} `)) : [];
  return names.map((name) => readFileSync(join(folder, name), "utf8")).join("\n");
}

/** Loads the address with a line to the service on which the test can speak too, and that it can mute. */
async function tapLine(page: Page, path: string) {
  let toPage: ((frame: string) => void) | undefined;
  const line = {
    isMute: false,
    /** Lets a handler fail: this event needs a flag. */
    async crash(payload: object = {}) {
      await expect.poll(() => toPage, patient).toBeDefined();
      toPage?.(`42${JSON.stringify(["message", encode([":ui/toggle", payload])])}`);
    },
  };
  await page.routeWebSocket(/socket/, (socket) => {
    toPage = undefined;
    const service = socket.connectToServer();
    socket.onMessage((frame) => line.isMute || service.send(frame));
    service.onMessage((frame) => {
      socket.send(frame);
      if (String(frame).startsWith("40")) toPage = (own) => socket.send(own);
    });
  });
  await page.goto(path);
  return line;
}

test("a crash shows its screen, leaves reports without secrets, and the writer goes on", async () => {
  expectFailure("crash");
  const ada = await Writer.signUp(product, "Ada");
  const page = await product.open("/login");
  const line = await tapLine(page, "/login");
  await page.locator("input[type=email]").fill("ada@example.com");
  await page.locator("input[type=password]").pressSequentially("Ada-secret");
  await page.keyboard.press("Enter");
  await page.waitForURL(/desk/);
  const draft = await ada.newDraft([[":general", "Start"]]);
  await expect
    .poll(async () => {
      await line.crash();
      return page.getByText("An error occurred.").isVisible();
    }, patient)
    .toBe(true);

  await button(page, "Error").click();
  await button(page, "Upload State").click();
  await page.getByText("Report sent.").click({ trial: true });
  await button(page, "I require assistance").click();
  await page.getByRole("textbox").fill("It happened at the desk");
  await button(page, "Send").click();
  await page.getByText("Thank you! Your message has been saved.").waitFor();
  await expect.poll(() => reports("error"), patient).toContain("Assert failed: flag");
  await expect.poll(() => reports("state"), patient).toContain("backend/connected");
  expect(reports("error")).toContain("backend/connected");
  expect(reports("request")).toContain("It happened at the desk");
  const tokens = await page.evaluate(() => [
    JSON.parse(localStorage.getItem("auth-token") ?? sessionStorage.getItem("auth-token") ?? "")[1],
    document.querySelector("meta[name=csrf-token]")?.getAttribute("content"),
  ]);
  for (const secret of ["Ada-sec", ...tokens])
    expect(["error", "state", "request"].filter((kind) => reports(kind).includes(secret))).toEqual([]);

  await button(page, "Back to Desk").click();
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
  await page.goto(`/drafts/${draft}`);
  await page.getByText("Start").waitFor();
});

test.each([
  ["the writer's", {}],
  ["a co-writer's", { "remote?": true }],
])("words that weren't sent yet survive a crash in %s event", async (_, payload) => {
  expectFailure("crash");
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":general", "Start"]]);
  const page = await writer.open("/desk");
  const line = await tapLine(page, `/drafts/${draft}`);
  const saved = () => expect.poll(() => writer.texts(draft), patient);
  await typeAtEndOf(page, "Start", " of");
  await saved().toEqual([[":general", "Start of"]]);
  line.isMute = true;
  await page.keyboard.type(" it all");
  await line.crash(payload);
  await button(page, "Back to Desk").click();
  line.isMute = false;
  await page.goto(`/drafts/${draft}`);
  await page.getByText("Start of it all").waitFor();
  await saved().toEqual([[":general", "Start of it all"]]);
});

test("without a browser database a draft opens and saves, and the writer is told", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":general", "Start"]]);
  const page = await writer.open("/desk");
  await page.addInitScript(() => {
    IDBFactory.prototype.open = () => {
      throw new DOMException("Not allowed", "SecurityError");
    };
  });
  await page.goto(`/drafts/${draft}`);
  await page.getByText("No offline support").waitFor();
  await typeAtEndOf(page, "Start", " anyway");
  await expect.poll(() => writer.texts(draft), patient).toEqual([[":general", "Start anyway"]]);
});

test("a component that can't start leaves one line and a report", async () => {
  const page = await product.open("/");
  await page.addInitScript(() => {
    Object.defineProperty(window, "innerWidth", {
      get() {
        throw new Error("No width here");
      },
    });
  });
  await page.reload();
  await page.getByText("could not start. Reload the page to try again.").waitFor();
  await expect.poll(() => reports("error"), patient).toContain("No width here");
});

test("the browser's back and forward buttons walk through the screens", async () => {
  const writer = await Writer.signUp(product);
  const draft = await writer.newDraft([[":general", "Start"]]);
  const page = await writer.open(`/drafts/${draft}`);
  await page.getByText("Start").waitFor();
  await button(page, "Go to Desk").click();
  await page.waitForURL(/desk/);
  await page.goBack();
  await page.locator(".editor-transition:not(.is-leaving)").getByText("Start").waitFor();
  await page.goForward();
  await page.waitForURL(/desk/);
});

test("a draft that the device doesn't keep says why it stays away, and comes with the connection", async () => {
  const ada = await Writer.signUp(product);
  await ada.newDraft([[":general", "Far away"]]);
  const page = await ada.open("/desk");
  const script = page.getByText("Untitled", { exact: true }).first();
  await script.waitFor(patient);
  await lateCode(page);
  await product.kill();
  await script.click();
  await page.getByText("There is no connection right now").click({ trial: true, ...patient });
  await product.restart();
  await typeAtEndOf(page, "Far away", " and back");
  await page.getByText("There is no connection right now").waitFor({ state: "detached" });
});
