/*
 * Walks the guided tours in the browser and checks which skills a writer gains from tours,
 * articles and videos. The tours come from the product's own skill table, so a new one is walked
 * without a change here unless a step needs more than a click. `walk` goes through a tour card by
 * card: `shows` waits for the card and its guide, then the card's own button is clicked or the
 * given `Step` acts. The product is started once with a folder for videos that is empty until the
 * last test fills it.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Card, isVideo, type Tour } from "@features/help/tours/skill";
import { skillTable } from "@features/help/tours/skills";
import { type Dict, getIn, lookup, type Path, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { beatsPath } from "@model/outline/cards";
import { inFlavourTerms } from "@model/product/flavour-terms";
import { field, thenOf } from "@service/test-client";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startProduct } from "./browser";
import { button, lateCode, patient, press } from "./gestures";
import type { Product } from "./product";
import { Writer } from "./writer";

let product: Product;
/**
 * The folder is made before the product starts, because its path is handed over in the
 * environment.
 */
const videos = mkdtempSync(join(tmpdir(), "videos-"));
beforeAll(async () => {
  product = await startProduct({ environment: { HELP_VIDEO_DIR: videos } });
});
afterAll(() => rmSync(videos, { recursive: true }));

/**
 * The Set drops a tour that the table lists more than once, which would otherwise be walked twice.
 */
const tours = [...new Set(skillTable)].filter((skill): skill is Tour => !isVideo(skill));
/**
 * Takes the last tour out of `tours`, so the walk through all the others skips it and the
 * challenge test has it to itself. This relies on the order of the skill table.
 */
const challenge = tours.pop()!;
const card = (page: Page) => page.locator(".step-card.is-shown");

/** Where a step is more than a click on what the guide points at. */
const doings: Readonly<Record<string, (page: Page) => Promise<void>>> = {
  ":cmd-k 0": (page) => press(page, "Control+k"),
  ":cmd-k 1": async (page) => {
    await page.keyboard.type("theme dark");
    await press(page, "Enter");
  },
  ":cmd-k 2": async (page) => {
    await press(page, "Control+k");
    await page.keyboard.type("follow system");
    await press(page, "Enter");
  },
  ":getting-started-1/visit-desk 1": (page) => press(page, "Control+g"),
  ":getting-started-1/customize 1": (page) => button(page.locator("#settings-themes"), "Light").click(),
  ":getting-started-1/customize 2": (page) => page.locator("#settings-zoom-level input").press("ArrowRight"),
  ":getting-started-1/customize 3": async (page) => {
    await page.locator("#settings-fonts button").click();
    await page.getByText("PT Serif").click();
  },
  ":sprint-timer-word-counts 0": (page) => page.locator("#sprint-button button").click(),
  ":sprint-timer-word-counts 1": (page) => button(page.locator("#target-goals"), "25").click(),
  ":sprint-timer-word-counts 2": (page) => page.locator("#sprint-button button").click(),
  ":notes/readme 3": (page) => page.getByRole("menuitem", { name: "Add a README note" }).click(),
};

async function startFromSkillCenter(page: Page, { label }: Tour): Promise<void> {
  // The last step may have left a menu open.
  await press(page, "Escape", "Control+Alt+?");
  const center = page.locator(".skill-center");
  // All skills are listed first, so the tour's button is there whichever group was open.
  await button(center.locator("header"), "All").click();
  await center.getByRole("button", { name: label }).first().click();
}

async function shows(page: Page, { "card-items": items, cursor }: Card): Promise<void> {
  // Only the first piece of information is looked for, and of it only what stands before the first
  // asterisk: "Press *Enter* now" is searched as "Press". Marked words are probably shown in
  // elements of their own, so the full text might not be found in one piece.
  const words = items.flatMap(([kind, value]) => (kind === ":info" ? [value] : []));
  await card(page)
    .getByText(inFlavourTerms(words[0]!.split("*")[0]!.trim()))
    .first()
    .waitFor(patient);
  const id = cursor?.["element-id"];
  // A card that points at nothing is done once its words are seen.
  if (!id) return;
  await page.locator(".cursor-guide svg").waitFor(patient);
  // Nothing of the guide may lie over what it asks for.
  const target = page.locator(`#${id}, [id^="${id}-"]`).first();
  const isFree = () =>
    target.evaluate((element) => {
      // Asks which element lies on top at the middle of the target: at left 100, top 20, width 40
      // and height 10 that is the point (120, 25). The target is free if the element there belongs
      // neither to the card nor to the guide. A point outside the window finds nothing and counts
      // as not free.
      const { left, top, width, height } = element.getBoundingClientRect();
      const found = document.elementFromPoint(left + width / 2, top + height / 2);
      return Boolean(found && !found.closest(".step-card, .cursor-guide"));
    });
  // Polled, because the card and the guide may still be moving into place.
  await expect.poll(isFree, patient).toBe(true);
}

/**
 * What to do at a card without a button of its own; the name is a key as in `doings`.
 */
type Step = (card: Card, name: string) => Promise<void>;

async function walk(page: Page, { id, intro, steps }: Tour, step: Step, hasIntro = false): Promise<void> {
  // With the intro in front, the first real step has index 1, and taking off `hasIntro` as 1 names
  // it 0 again, so the names agree with or without an intro. Pass `hasIntro` only for a tour that
  // has one, or the names are off by one.
  for (const [index, each] of [...(hasIntro && intro ? [intro] : []), ...steps].entries()) {
    await shows(page, each);
    // The label of the card's own button, or undefined if it has none. Such a button is clicked
    // however the tour is being walked, so a `Step` doesn't see those cards.
    const label = each["card-items"].flatMap(([kind, value]) => (kind === ":cta" ? [value.label] : []))[0];
    if (label) await button(card(page), label).click();
    else await step(each, `${id} ${index - Number(hasIntro)}`);
  }
  // The tour counts as walked only when its last card is gone.
  await card(page).waitFor({ state: "detached", ...patient });
}

const byControls =
  (page: Page): Step =>
  ({ cursor }, name) => {
    // An entry in `doings` goes first; otherwise the element that the guide points at is clicked.
    // A step therefore needs one or the other. The element is found by its exact id or by an id
    // that continues with a hyphen.
    const [doing, id] = [doings[name], cursor?.["element-id"]];
    return doing ? doing(page) : page.locator(`#${id}, [id^="${id}-"]`).first().click();
  };

const acquiredBy = async (writer: Writer) =>
  getIn(await writer.client.ask([":current-account"]), [":settings", ":skills", ":acquired"]) as Set<string>;

/**
 * Paths in this mutation start inside the settings, so the set emptied here is the one that
 * `acquiredBy` reads under ":settings".
 */
const forget = (writer: Writer) =>
  writer.client.mutate(":account/update-settings", {
    changes: [{ p: [":skills", ":acquired"], v: setOf() }],
  });

const given = [
  [":heading-1", "One"],
  [":general", "Words"],
] as const;

// Each row is a name and a function from the page to a `Step`. The second ignores the card and its
// name, and skips whatever is asked.
test.each([
  ["the controls that it points at", byControls],
  ["skipping its steps", (page: Page) => () => button(card(page), "Skip Step").click()],
])(
  "every tour can be walked by %s",
  async (_, stepsOf) => {
    const writer = await Writer.signUp(product);
    const page = await writer.open(`/drafts/${await writer.newDraft(given)}`);
    await lateCode(page);
    for (const tour of tours) {
      await startFromSkillCenter(page, tour);
      await walk(page, tour, stepsOf(page));
    }
    const ids = tours.map(({ id }) => id);
    // The acquired set may hold more than the tours and in any order; what matters is that no
    // tour's id is missing.
    await expect
      .poll(async () => [...(await acquiredBy(writer))], patient)
      .toEqual(expect.arrayContaining(ids));
  },
  300_000,
);

test("a new writer is shown to the Skill Center, once, and what they read unlocks more", async () => {
  const writer = await Writer.signUp(product);
  await forget(writer);
  const page = await writer.open(`/drafts/${await writer.newDraft(given)}`);
  // This tour isn't started from the Skill Center: with the acquired skills cleared, it has to
  // appear by itself when the draft opens, intro included.
  await walk(page, tours[0]!, byControls(page), true);
  await page.reload();
  await lateCode(page);
  await press(page, "Control+Alt+?");
  const center = page.locator(".skill-center");
  const locked = center.getByRole("button", { name: "Changing paragraph type" });
  // The count is taken before the article is read, so that the button's appearance afterwards is
  // the effect of reading.
  expect(await locked.count()).toBe(0);
  // The article opens in a page of its own, so the wait for that page has to start before the
  // click.
  const opened = page.context().waitForEvent("page");
  await center.getByRole("button", { name: "Understanding Document Basics" }).click();
  expect((await opened).url()).toContain("/help/first-steps");
  await locked.waitFor(patient);
  // After the reload no card may be showing, which is the "once" of the test's name.
  expect(await card(page).count()).toBe(0);
});

test("a copy made for the challenge begins with its tour", async () => {
  const [host, guest] = [await Writer.signUp(product), await Writer.signUp(product)];
  const block = newParagraph(":outline/beat", { title: { t: "One" } });
  // The heading names the beat by its id, so the beat is made first, though it is inserted into
  // the outline only after the draft exists.
  const heading = newParagraph(":heading-1", { content: { t: "One" }, "beat-id": block.id });
  const draft = await host.newDraft([heading, [":general", "Words"]]);
  await host.edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: [block] }]);
  const invitation = { "draft-id": draft, "link?": true, "copy?": true, "kest-month?": true };
  const { body } = await host.client.mutate(":invitations/create", invitation);
  // The answer's state updates are keyed by path. The new invitation's id, taken from the same
  // answer, completes the path to its record, and that record holds the token the guest needs.
  const made = lookup(field(body, "state-updates") as Dict<Path, unknown>, [
    ":invitations",
    thenOf({ status: 200, body })["invitation-id"] as string,
  ]);
  const accepted = await guest.client.mutate(":invitations/accept", { token: field(made, "token") });
  const page = await guest.open(`/drafts/${thenOf(accepted)["draft-id"]}`);
  await walk(page, challenge, byControls(page), true);
  await page.locator(".skill-center").getByText("Finish the Story").waitFor(patient);
});

/** A moment of a grey canvas, as the browser itself records it. */
async function recordVideo(page: Page): Promise<Buffer> {
  const bytes = await page.evaluate(async () => {
    const canvas = document.createElement("canvas");
    const paint = canvas.getContext("2d")!;
    const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: "video/webm" });
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => chunks.push(data);
    // The handler is set before recording starts. The recorder delivers its last data before it
    // reports the stop, so once this settles `chunks` is complete.
    const stopped = new Promise((resolve) => {
      recorder.onstop = resolve;
    });
    recorder.start();
    for (let frame = 0; frame < 30; frame++) {
      // Two greys take turns so that the canvas changes in each of the 30 frames; a captured
      // canvas gives a new frame when it is painted.
      paint.fillStyle = frame % 2 ? "#888" : "#777";
      paint.fillRect(0, 0, canvas.width, canvas.height);
      await new Promise(requestAnimationFrame);
    }
    recorder.stop();
    await stopped;
    // What `evaluate` returns is serialised on its way out of the page, so the bytes travel as a
    // plain array of numbers and become a Buffer again outside.
    return [...new Uint8Array(await new Blob(chunks).arrayBuffer())];
  });
  return Buffer.from(bytes);
}

test("a video in the folder plays, asks before it is closed, and teaches at its end", async () => {
  const writer = await Writer.signUp(product);
  const page = await writer.open(`/drafts/${await writer.newDraft(given)}`);
  const video = await recordVideo(page);
  // Written while the product is already running; the page is reloaded below before the videos are
  // looked for.
  for (const name of ["document-basics", "creative-outline"])
    writeFileSync(join(videos, `${name}.webm`), video);
  const settings = [{ p: [":onboarding", ":vertical"], v: ":creative" }];
  await writer.client.mutate(":account/update-settings", { changes: settings });
  await page.reload();
  await lateCode(page);
  await press(page, "Control+Alt+?");
  // It is there for a moment only.
  const player = page.waitForFunction(() => document.querySelector("video"), undefined, patient);
  await page.locator(".skill-center").getByRole("button", { name: "Understanding Document Basics" }).click();
  await player;
  await expect
    .poll(async () => [...(await acquiredBy(writer))], patient)
    .toContain(":videos.getting-started/basics");
  await page.locator("video").waitFor({ state: "detached", ...patient });

  // It would close by itself at its end, so it never begins.
  await page.route("**/help-videos/creative-outline", () => {});
  await button(page.locator(".view-switch"), "Outline").click();
  await page.locator("video").waitFor(patient);
  // A click in the corner, away from the video, brings up the question that "Close video" then
  // answers.
  await page.mouse.click(5, 5);
  await button(page, "Close video").click();
  await page.locator("video").waitFor({ state: "detached", ...patient });
  // Closing the video by hand still has to mark it as watched in the account, although it didn't
  // play.
  const watched = async () =>
    getIn(await writer.client.ask([":current-account"]), [
      ":settings",
      ":videos",
      ":watched",
      ":creative-outline",
    ]);
  await expect.poll(watched, patient).toBe(true);
});
