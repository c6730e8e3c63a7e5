// Something leads to a line of the text, from whatever view. The line has to be in sight, and the next word in it.
import { setTimeout as sleep } from "node:timers/promises";
import type { Keyword } from "@model/data";
import type { Page } from "playwright-core";
import type { Flavour } from "../../../scripts/flavours.js";
import { button, choose, lateCode, patient, press, writable } from "../../gestures";
import type { Product } from "../../product";
import { Writer } from "../../writer";
import type { Case } from "./run";

const TARGET = "HERON";
/** In milliseconds: somebody looks before they do the next thing. */
const LOOK = 500;

/**
 * Looks only inside the page itself, since the same words may also stand in the contents or in a
 * comment.
 */
const inText = (page: Page, text: string | RegExp) => page.locator("#page-container").getByText(text).first();
const comment = (page: Page) => page.locator(".comment-list-item").first();

/**
 * A tab that is already selected isn't clicked again, so callers needn't know which one is open.
 */
async function showTab(page: Page, name: string): Promise<void> {
  const tab = page.getByRole("tab", { name });
  if ((await tab.getAttribute("aria-selected")) !== "true") await tab.click();
}

/** A writer's window, and a co-writer who has asked something about the line and is in it. */
export class Room {
  /**
   * Numbers the words, so that `write` finds the latest one and none from before. The closing q
   * keeps them apart: zq1q is no part of zq11q.
   */
  private words = 0;

  private constructor(
    readonly page: Page,
    readonly other: Page,
    private readonly flavour: Flavour,
    /** To the comment, as in a mail. */
    readonly link: string,
  ) {}

  /**
   * Ben has to be done with his comment before Ada's window opens, because the link to it is
   * copied there. The ways rely on what is set up here: the comment, the mention of Ada and Ben's
   * place in the line.
   */
  static open = (flavour: Flavour) => async (product: Product) => {
    const [ada, ben] = [await Writer.signUp(product, "Ada"), await Writer.signUp(product, "Ben")];
    const [heading, line]: Keyword[] =
      flavour === "plumetta" ? [":heading-1", ":general"] : [":scene", ":action"];
    // Headings fall on 0, 40, 80 and 120, with 39 plain lines after each. The one at 120 reads
    // HERON and is thus the fourth, which is the number `goToTarget` types.
    const lines = Array.from({ length: 160 }, (_, index) =>
      index % 40 === 0
        ? ([heading!, index === 120 ? TARGET : `PART ${index}`] as const)
        : ([line!, `Line ${index}`] as const),
    );
    const draft = await ada.newDraft(lines);
    await ada.share(draft, ben);
    const other = await ben.open(`/drafts/${draft}`);
    await writable(other);
    await lateCode(other);
    await showTab(other, "Contents");
    await other.locator(".contents-row", { hasText: TARGET }).click();
    await sleep(LOOK);
    await press(other, "Control+Alt+m");
    // "Why" is what the way by a mention looks for among the notifications.
    await other.keyboard.type("Why @Ada", { delay: 30 });
    await sleep(LOOK);
    await press(other, "Enter", "Control+Enter");
    await sleep(LOOK);
    await press(other, "Escape");
    // Leaves Ben in the target line, where a click on his face has to lead.
    await inText(other, TARGET).click();
    const page = await ada.open(`/drafts/${draft}`);
    // A way that leads nowhere fails sooner like this. Calls that are given `patient` themselves
    // keep its longer wait.
    page.setDefaultTimeout(patient.timeout / 4);
    await writable(page);
    await lateCode(page);
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
    await showTab(page, "Comments");
    await comment(page).hover(patient);
    await button(comment(page), "More").click();
    await choose(page, "Copy link to comment");
    await sleep(LOOK);
    return new Room(page, other, flavour, await page.evaluate(() => navigator.clipboard.readText()));
  };

  /** As Back does. */
  async show(view: string): Promise<void> {
    // `pushState` fires no popstate by itself, so the event is sent by hand. The new history entry
    // is also what `goBack` leaves again in the ways by Back.
    await this.page.evaluate((name) => {
      const url = new URL(location.href);
      url.searchParams.set("view", name);
      history.pushState(history.state, "", url);
      dispatchEvent(new PopStateEvent("popstate", { state: history.state }));
    }, view);
    await sleep(LOOK);
  }

  async goToTarget(): Promise<void> {
    const asksForNumber = this.flavour === "kestrane";
    await press(this.page, "Control+g");
    await this.page.keyboard.type(asksForNumber ? "4" : TARGET);
    await sleep(LOOK);
    await press(this.page, asksForNumber ? "Shift+Enter" : "Enter");
  }

  /** Tells where the next word goes, unless that is the line. */
  async write(): Promise<string | undefined> {
    // Goes to whatever has the focus, without a click first: where the way has left the cursor is
    // the very thing in question.
    const word = `zq${++this.words}q`;
    await sleep(LOOK);
    await this.page.keyboard.type(word, { delay: 20 });
    // Ignores case, so that the word is also found where a line has turned it into capitals.
    const line = this.page.locator("#page-container [data-text-of]", { hasText: new RegExp(word, "i") });
    const found = line.first();
    // If no line has the word in time, this ends as "no line" and not as an exception.
    const text = await found.textContent().catch(() => undefined);
    // The line must still begin with HERON. Words of earlier calls behind it do no harm, as in
    // HERONzq1qzq2q, but zq2qHERON counts as misplaced.
    if (!text?.startsWith(TARGET)) return `misplaced: ${word} is in ${text ?? "no line"}`;
    const { y } = (await found.boundingBox())!;
    return y > 0 && y < this.page.viewportSize()!.height ? undefined : "hidden: the line is out of sight";
  }

  async close(): Promise<void> {
    for (const each of [this.page, this.other]) await each.context().close();
  }
}

type Way = {
  /** While the text is still in front. */
  readonly before?: (room: Room) => Promise<unknown>;
  readonly go: (room: Room) => Promise<unknown>;
};

/**
 * End puts the cursor behind the hit, so that the next letters follow HERON.
 */
async function search({ page }: Room): Promise<void> {
  await press(page, "Control+f");
  await page.keyboard.type(TARGET);
  await sleep(2 * LOOK);
  await press(page, "Escape", "End");
}

const thenEscape = async (page: Page) => {
  await sleep(LOOK);
  await press(page, "Escape");
};

const GO_TO = '"Go to"';

const ways: Readonly<Record<string, Way>> = {
  "a search hit": { go: search },
  "a heading in the contents": {
    go: async ({ page }) => {
      await showTab(page, "Contents");
      await page.locator(".contents-row", { hasText: TARGET }).click();
    },
  },
  [GO_TO]: { go: (room) => room.goToTarget() },
  "a comment": {
    go: async ({ page }) => {
      await showTab(page, "Comments");
      await comment(page).click();
      await thenEscape(page);
    },
  },
  "a mention": {
    go: async ({ page }) => {
      await button(page, "Notifications").click();
      await page.locator("[class*=notification]").getByText("Why").first().click();
      await thenEscape(page);
    },
  },
  "a co-writer's face": { go: ({ page }) => page.locator(".collaborators button").click() },
  "an undo": {
    // The x is typed while the text is in front and taken back from the other view, so the undo
    // itself has to lead to the line.
    before: async (room) => {
      await search(room);
      await room.page.keyboard.type("x");
      await sleep(LOOK);
    },
    go: ({ page }) => press(page, "Control+z"),
  },
  Back: { before: search, go: ({ page }) => page.goBack() },
  "Back, after Escape in the text": {
    before: async (room) => {
      await search(room);
      await press(room.page, "Escape");
    },
    go: ({ page }) => page.goBack(),
  },
  "a link from a mail": {
    go: async ({ page, link }) => {
      await page.goto(link);
      await writable(page);
      await lateCode(page);
      await thenEscape(page);
    },
  },
};

const views = { text: "", board: "board", treatment: "outline", "story arc": "arc", note: "develop" };

/** A screenplay is asked for a page or a scene only where it has pages. */
const isOffered = (flavour: Flavour, view: string, way: string): boolean =>
  way !== GO_TO || flavour === "plumetta" || view === views.text || view === views.note;

/**
 * Ten ways from each of five views make 50 cases for plumetta. Elsewhere "Go to" is left out in
 * three views, which makes 47.
 */
export const waysToText = (flavour: Flavour): Case<Room>[] =>
  Object.entries(views).flatMap(([name, view]) =>
    Object.entries(ways)
      .filter(([way]) => isOffered(flavour, view, way))
      .map(([way, { before, go }]) => ({
        name: `${name} × ${way}`,
        run: async (room: Room) => {
          // Starts at the first heading, 120 lines above the target, so that a way that does
          // nothing can't pass by chance.
          await press(room.page, "Escape", "Escape");
          await showTab(room.page, "Contents");
          await room.page.locator(".contents-row", { hasText: "PART 0" }).click();
          await before?.(room);
          await room.show(view);
          await go(room);
          return room.write();
        },
      })),
  );
