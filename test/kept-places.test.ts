import { randomUUID } from "node:crypto";
import { highlightCopy } from "@model/comments/records";
import type { Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import { beatsPath, cardPath } from "@model/outline/cards";
import { shotListsOrder, shotOrder, taggingsOrder } from "@model/production/types";
import { newScript, thenOf } from "@service/test-client";
import type { Locator, Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button, choose, fromProductionMenu, patient, writable } from "./gestures";
import type { PageOptions } from "./product";
import { publishedSchedule } from "./published-schedule";
import { Writer } from "./writer";

let product: Product;
let writer: Writer;
let draft: string;

const many = (count: number, make: (index: number) => Paragraph) =>
  Array.from({ length: count }, (_, k) => make(k));
const titled = (kind: Keyword, t: string, fields: Partial<Paragraph> = {}) =>
  newParagraph(kind, { title: { t }, ...fields });
const inserting = (path: OrderPath, paragraphs: readonly Paragraph[]) =>
  [":insert-paragraphs-after", { path, "after-paragraph-id": null, paragraphs }] as const;

beforeAll(async () => {
  product = await startProduct({ flavour: "kestrane" });
  writer = await Writer.signUp(product);
  const beats = many(120, (k) =>
    titled(":outline/beat", `Beat ${k}`, {
      content: { t: "It goes on. ".repeat((k * 7) % 23) },
      ...(k % 30 === 0 && { "act-name": `Act ${k / 30}` }),
    }),
  );
  const scenes = beats.map(({ id }, k) =>
    newParagraph(":scene", { content: { t: `INT. ROOM ${k}` }, "beat-id": id }),
  );
  draft = await writer.newDraft(scenes);
  const notes = many(80, (k) => titled(":document/note", `Note ${k}`, { "paragraph-order": [] }));
  const items = many(40, (k) =>
    newParagraph(":stash-item", { "stash-title": `Cut ${k}`, "paragraph-order": [] }),
  );
  const lines = many(300, (k) =>
    newParagraph(":general", { content: { t: `${k}. ${"Long ago. ".repeat((k * 7) % 50)}` } }),
  );
  await writer.edit(draft, inserting(beatsPath, beats));
  await writer.edit(draft, inserting([":document", ":notes"], notes));
  await writer.edit(draft, inserting([":document", ":stash"], items));
  await writer.edit(
    draft,
    ...items.map(({ id }, k) =>
      inserting(childOrder(id), [newParagraph(":action", { content: { t: `Cut ${k}` } })]),
    ),
  );
  await writer.edit(draft, inserting(childOrder(notes[50]!.id), lines));
  const characters = many(60, (k) => titled(":outline/character", `Person ${k}`));
  await writer.edit(draft, inserting(cardPath(characters[0]!), characters));
  await writer.client.connected();
  for (let k = 0; k < 40; k++) {
    const comment = { id: randomUUID(), topic: [":drafts", draft], content: { t: `Remark ${k}` } };
    writer.client.send(":editor/comment-new", comment);
    await writer.client.next(":comments/stored");
  }
  writer.client.close();
});

/** Scrolls to a row and gives its distance from the top of what scrolls, now and whenever it is asked for. */
async function readTo(page: Page, scroller: string, row: string) {
  const place = () =>
    page.evaluate(
      ([selector, text]) => {
        for (const element of document.querySelectorAll(selector!)) {
          const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
          while (walker.nextNode())
            if (walker.currentNode.nodeValue?.trim().startsWith(text!)) {
              const found = walker.currentNode.parentElement!.getBoundingClientRect();
              const frame = element.getBoundingClientRect();
              return [Math.round((found.top - frame.top) / 8), Math.round(found.left / 8)];
            }
        }
        return undefined;
      },
      [scroller, row],
    );
  const scroll = (by: number) =>
    page.evaluate(
      ([selector, distance]) => {
        for (const element of document.querySelectorAll(selector as string))
          element.scrollTop += distance as number;
      },
      [scroller, by] as const,
    );
  await page.locator(scroller).first().waitFor(patient);
  for (let step = 0; step < 200; step++) {
    const found = await place();
    if (found && found[0]! < 30) break;
    await scroll(found ? 100 : 400);
    await page.waitForTimeout(50);
  }
  await page.waitForTimeout(500);
  const before = await place();
  expect(before).toBeDefined();
  return () => expect.poll(place, patient).toEqual(before);
}

test("the board and the outline stand where they were left", async () => {
  const page = await writer.open(`/drafts/${draft}?view=board`);
  await page.locator(".beat-view").first().waitFor(patient);
  await page.evaluate(() => document.querySelector(".board-columns")!.scrollTo({ left: 500 }));
  await page.locator(".beat-view", { hasText: "Beat 62" }).getByText("Beat 62").click();
  const card = page.locator(".beat-view", { hasText: "Beat 80" });
  await card.getByText("Beat 80").click();
  const isBack = await readTo(page, ".column-beats", "Beat 80");
  await button(card, "Open beat in script").click();
  await page.locator(".page-loaded").waitFor(patient);
  await page.goBack();
  await page.locator(".board-columns").waitFor(patient);
  await page.waitForTimeout(1000);
  await isBack();
  await page.locator("header, nav").getByText("Outline", { exact: true }).first().click();
  const isOutlineBack = await readTo(page, ".treatment", "Beat 50");
  await page.locator("header, nav").getByText("Script", { exact: true }).first().click();
  await page.locator(".page-loaded").waitFor(patient);
  await page.goBack();
  await page.locator(".treatment").waitFor(patient);
  await page.waitForTimeout(1000);
  await isOutlineBack();
});

test("a card that is opened from the contents shows, however far down its column it stands", async () => {
  const cards = many(60, (k) => titled(":outline/beat", `Card ${k}`, k === 0 ? { "act-name": "All" } : {}));
  const long = await writer.newDraft(
    cards.map(({ id }, k) => newParagraph(":scene", { content: { t: `INT. ROOM ${k}` }, "beat-id": id })),
  );
  await writer.edit(long, inserting(beatsPath, cards));
  const page = await writer.open(`/drafts/${long}`);
  const row = page.locator(".contents-row", { hasText: "Card 45" });
  const contents = page.locator("#nav-outline .windowed-list");
  await contents.waitFor(patient);
  await expect
    .poll(async () => {
      if ((await row.count()) === 0) await contents.evaluate((list) => list.scrollBy(0, 300));
      return row.count();
    }, patient)
    .toBe(1);
  await row.click({ button: "right" });
  await page.getByRole("menuitem", { name: "Open beat in board" }).click(patient);
  const card = page.locator(`#b-${cards[45]!.id}`);
  const isInSight = () =>
    card.evaluate((element) => {
      const { top, bottom } = element.getBoundingClientRect();
      return top < innerHeight && bottom > 0;
    });
  await expect.poll(isInSight, patient).toBe(true);
});

test("a schedule's tables stand where they were left, and go to what was selected since", async () => {
  const { schedule } = await publishedSchedule(
    writer,
    many(90, () => newParagraph(":scene")).map((_, k) => [`INT. ROOM ${k} - DAY`, `PERSON ${k}`] as const),
  );
  const page = await writer.open(`/drafts/${schedule}`);
  const show = (name: string) =>
    page.locator(".schedule-entry").getByText(name, { exact: true }).click(patient);
  const table = (name: string) => page.getByRole("grid", { name });
  const placeOf = (name: string) =>
    table(name).evaluate((element) => Math.round(element.parentElement!.scrollTop));
  const scroll = async (name: string, top: number) => {
    await table(name).evaluate((element, to) => element.parentElement!.scrollTo({ top: to }), top);
    await page.waitForTimeout(500);
    return placeOf(name);
  };
  const strips = "Unscheduled";
  await table(strips).locator(".strip-row").first().click(patient);
  const day = page.locator(".schedule-inspector").getByLabel("Script Day");
  await day.fill("7", patient);
  await day.press("Enter");
  const left = await scroll(strips, 1200);
  expect(left).toBeGreaterThan(1000);
  await show("All Resources");
  const resources = await scroll("Resources", 900);
  expect(resources).toBeGreaterThan(700);
  await show("Board");
  await expect.poll(() => placeOf(strips), patient).toBe(left);
  await show("All Resources");
  await expect.poll(() => placeOf("Resources"), patient).toBe(resources);

  // An undo from there selects the strip anew.
  await page.keyboard.press("ControlOrMeta+z");
  await expect.poll(() => day.inputValue(), patient).not.toBe("7");
  await show("Board");
  await expect.poll(() => placeOf(strips), patient).toBeLessThan(100);
});

test("who closes the window goes on at the caret, unless they or somebody else have been elsewhere since", async () => {
  const reader = await Writer.signUp(product);
  const lines = many(200, (k) => newParagraph(":action", { content: { t: `Line ${k}.` } }));
  const text = await writer.newDraft(lines);
  await writer.share(text, reader);
  const first = await writer.open("/img/logo.svg");
  const context = first.context();
  // A new tab has nothing of the old one.
  const open = async () => {
    const page = await context.newPage();
    await page.goto(`/drafts/${text}`);
    await page.locator(".page-loaded").waitFor(patient);
    return page;
  };
  const focused = (page: Page) => page.locator("[data-text-of]:focus");
  const close = async (page: Page) => {
    await page.goto("/img/logo.svg");
    await page.close();
  };
  const writing = await open();
  const line = writing.locator("[data-text-of]", { hasText: "Line 12." });
  await line.click(patient);
  await writing.keyboard.press("End");
  await writing.keyboard.type(" Rain");
  await expect.poll(() => writer.texts(text), patient).toContainEqual([":action", "Line 12. Rain"]);
  // By then the account knows where they read.
  await writing.waitForTimeout(3000);
  await close(writing);

  const back = await open();
  await expect.poll(() => focused(back).textContent(), patient).toBe("Line 12. Rain");
  await back.keyboard.type("s");
  await expect.poll(() => writer.texts(text), patient).toContainEqual([":action", "Line 12. Rains"]);
  await back.waitForTimeout(3000);
  // Many look at the desk before they close it.
  await back.locator("[data-text-of]", { hasText: "Line 9." }).click(patient);
  await button(back, "Go to Desk").click(patient);
  await back.waitForURL("**/desk", patient);
  await back.locator(".page-loaded").waitFor({ ...patient, state: "detached" });
  await close(back);
  const fromDesk = await open();
  await expect.poll(() => focused(fromDesk).textContent(), patient).toBe("Line 9.");
  // What this window tells the account must not come behind what another device does.
  await fromDesk.waitForTimeout(3000);
  await close(fromDesk);

  const place = { "paragraph-id": lines[120]!.id, "board?": false };
  await writer.client.mutate(":account/update-settings", {
    changes: [{ p: [":drafts", text, ":focus"], v: place }],
  });
  const elsewhere = await open();
  await expect.poll(() => focused(elsewhere).textContent(), patient).toBe("Line 120.");
  await elsewhere.locator("[data-text-of]", { hasText: "Line 122." }).click(patient);
  await elsewhere.waitForTimeout(3000);
  await close(elsewhere);

  const stored = await reader.signedInStorage();
  await first.evaluate((items) => {
    for (const { name, value } of items) localStorage.setItem(name, value);
  }, stored);
  const other = await open();
  await expect.poll(() => focused(other).textContent(), patient).toBe("Line 0.");
});

test("the comments, the notes, a long one of them and the stash stand where they were left", async () => {
  const page = await writer.open(`/drafts/${draft}`);
  await page.locator("header, nav").getByText("Script", { exact: true }).first().click(patient);
  const tab = (name: string) => page.getByRole("tab", { name }).click(patient);
  await tab("Comments");
  const areCommentsBack = await readTo(page, ".comments-list .windowed-list", "Remark 15");
  await tab("Contents");
  await tab("Comments");
  await areCommentsBack();

  await tab("Notes");
  const isListBack = await readTo(page, ".notes-list .windowed-list", "Note 50");
  await tab("Contents");
  await tab("Notes");
  await isListBack();

  const open = async (name: string) => {
    await page.locator(".notes-list").getByText(name, { exact: true }).click();
    await page.locator("#note-contents").getByText(name, { exact: true }).waitFor(patient);
  };
  await open("Note 50");
  const isNoteBack = await readTo(page, "#note-contents", "120.");
  await open("Note 51");
  await open("Note 50");
  await page.waitForTimeout(1500);
  await isNoteBack();

  await page.locator("#sidebar-right-btn").click();
  await button(page, "OK").click();
  await tab("Stash");
  const isStashBack = await readTo(page, "#sidebar-stash .windowed-list", "Cut 25");
  await tab("Elements");
  const areElementsBack = await readTo(page, "#sidebar-right-panel", "Person 40");
  await tab("Stash");
  await isStashBack();
  await tab("Elements");
  await areElementsBack();
});

describe("the text stands as it was read after", () => {
  const phone = { viewport: { width: 390, height: 760 }, hasTouch: true, isMobile: true };
  const tab = (page: Page, name: string) => page.getByRole("tab", { name }).click(patient);

  test.each<[string, PageOptions, (page: Page) => Promise<void>]>([
    [
      "a comment",
      {},
      async (page) => {
        await tab(page, "Comments");
        await page.locator(".comments-list").getByText("Remark 39").click(patient);
        await button(page.locator(".comment-card"), "Close").click(patient);
      },
    ],
    [
      "a note that was developed",
      {},
      async (page) => {
        await tab(page, "Notes");
        const row = page.locator(".note-row", { hasText: "Note 3" }).first();
        await row.hover(patient);
        await button(row, "Open fullscreen").click(patient);
        await button(page, "Close fullscreen").click(patient);
      },
    ],
    [
      "focus mode",
      {},
      async (page) => {
        await button(page, "Focus mode").click(patient);
        await button(page, "Exit focus mode").click(patient);
      },
    ],
    ...["Contents", "Comments", "Notes"].map(
      (name) =>
        [
          `${name} on a phone`,
          phone,
          async (page: Page) => {
            for (let times = 0; times < 3; times++) {
              await button(page, name).click(patient);
              await page.waitForTimeout(300);
              await button(page, "Document").click(patient);
              await page.waitForTimeout(300);
            }
          },
        ] as [string, PageOptions, (page: Page) => Promise<void>],
    ),
  ])("%s", async (_, options, lookElsewhere) => {
    const page = await writer.open(`/drafts/${draft}`, options);
    await writable(page);
    // Small moves are not noted, and it may have opened near there.
    for (const top of [0, 2000]) {
      await page.locator("#page-container").evaluate((text, top) => text.scrollTo({ top }), top);
      await page.waitForTimeout(500);
    }
    const read = () =>
      page.locator("#page-container [data-text-of]").evaluateAll((lines) => {
        const line = lines.find((each) => each.getBoundingClientRect().top > 200);
        return { line: line?.textContent, top: Number(line?.getBoundingClientRect().top) };
      });
    const before = await read();
    await lookElsewhere(page);
    await expect.poll(read, patient).toEqual({ line: before.line, top: expect.closeTo(before.top, -1) });
  });
});

describe("an item far down is opened, and after the way back the list stands as before:", () => {
  let [ben, script, review] = [] as unknown as [Writer, string, string];
  beforeAll(async () => {
    ben = await Writer.signUp(product);
    const project = thenOf(await writer.client.mutate(":projects/create", { name: "Harbor" }));
    const made = await newScript(writer.client, { ...project, title: "Low Tide" });
    script = made.draft;
    await writer.share(script, ben);
    for (let k = 0; k < 60; k++)
      await writer.client.mutate(":contacts/create", { ...project, attributes: { name: `Contact ${k}` } });
    const hats = { "tag-id": randomUUID() };
    const changes = { "info-changes": { label: "Hats" } };
    await writer.client.mutate(":production/add-tag", { "script-id": made.script, ...hats, ...changes });
    const scene = newParagraph(":scene", { content: { t: "INT. PIER" } });
    const ofScene = { "scene-id": scene.id };
    const cues = many(60, (k) => newParagraph(":character", { content: { t: `SAILOR ${k + 10}` } }));
    const list = newParagraph(":production/shot-list", { "shot-order": [] });
    const shots = many(60, (k) =>
      newParagraph(":production/shot", { title: { t: `Take ${k}` }, ...ofScene }),
    );
    const elements = many(60, (k) =>
      newParagraph(":production/tagging", { content: { t: `Hat ${k + 10}` }, ...hats }),
    );
    await writer.edit(
      script,
      [":insert-paragraphs-after", { paragraphs: [scene, ...cues], "after-paragraph-id": null }],
      inserting(shotListsOrder, [list]),
      inserting(shotOrder(list.id), shots),
      inserting(taggingsOrder, elements),
    );
    const request = { "full?": true, delivery: ":email", email: `${ben.name}@example.com`, name: ben.name };
    const asked = await writer.client.mutate(":reviews/create", { ...request, "draft-id": script });
    review = String(thenOf(asked)["review-id"]);
    const info = { paragraphs: [highlightCopy(scene.id, scene.content!, [0, 3])] };
    await ben.client.connected();
    for (let k = 0; k < 80; k++) {
      const topic = k % 2 ? [":drafts", script] : [":reviews", review, script];
      const content = { t: `Remark ${Math.floor(k / 2)}` };
      ben.client.send(":editor/comment-new", { id: randomUUID(), topic, content, info });
      await ben.client.next(":comments/stored");
    }
    ben.client.close();
  });

  const open = () => writer.open(`/drafts/${script}`);
  const openShots = async (view: string) => {
    const page = await open();
    await fromProductionMenu(page, "Shot List Mode");
    await button(page, "View shot list").click(patient);
    await button(page.locator(".shot-modal"), view).click();
    return page;
  };
  const openHats = async () => {
    const page = await open();
    await fromProductionMenu(page, "Manage breakdown");
    await page.getByRole("navigation", { name: "Categories" }).getByText("Hats").click(patient);
    // The table must not go on to what was clicked last.
    await page.getByText("Hat 11").click();
    return page;
  };
  const openHat = async (page: Page, name: string) => {
    const row = page.getByRole("row", { name });
    await row.hover();
    await button(row, "Open").click();
  };
  const openContacts = async () => {
    const page = await open();
    await button(page, "Settings").click(patient);
    await button(page, "All Settings").click(patient);
    await page.getByRole("tab", { name: "Project" }).click(patient);
    await button(page.locator("#settings-modal"), "Contacts").click(patient);
    return page;
  };
  const openBell = async () => {
    const page = await open();
    await button(page, "Notifications").click(patient);
    return page;
  };
  const openCharacters = async () => {
    const page = await open();
    await button(page, "Reports").click(patient);
    await button(page.getByRole("dialog"), "Characters").click(patient);
    return page;
  };
  const openReview = () => ben.open(`/drafts/${script}/reviews/${review}`);

  type Visit = (page: Page, row: Locator) => Promise<void>;
  const andBack =
    (way: string): Visit =>
    async (page, row) => {
      await row.click();
      await button(page, way).click();
    };
  const hatAndBack: Visit = async (page) => {
    await openHat(page, "Hat 45");
    await button(page.locator(".modal-bar"), "Hats").click();
  };
  const withoutHat: Visit = async (page) => {
    await openHat(page, "Hat 46");
    await button(page.locator(".modal-bar"), "Tagging Actions").click();
    await choose(page, "Remove tagging");
    await button(page.getByRole("dialog"), "Delete").click();
  };
  const otherReportAndBack: Visit = async (page) => {
    await button(page, "Cast report").click();
    await button(page.getByRole("dialog"), "Characters").click();
  };
  const commentAndBack: Visit = async (page, row) => {
    await row.click();
    await page.locator(".comment-card").waitFor(patient);
    await button(page.locator(".comment-card"), "Close").click();
  };
  const commentAndBell: Visit = async (page, row) => {
    await commentAndBack(page, row);
    await button(page, "Notifications").click();
  };
  test.each([
    ["shots as a table", () => openShots("Shot List"), ".windowed-table", "Take 40", andBack("All Shots")],
    ["a storyboard", () => openShots("Storyboard"), ".storyboard", "1.41 - Take 40", andBack("All Shots")],
    ["elements", openHats, ".windowed-table", "Hat 44", hatAndBack],
    ["elements, one of which is deleted", openHats, ".windowed-table", "Hat 44", withoutHat],
    ["characters in the reports", openCharacters, ".modal-side", "sailor 50", otherReportAndBack],
    ["notifications", openBell, ".notification-rows", "Remark 15", commentAndBell],
    ["a review's comments", openReview, ".review-panel-body", "Remark 15", commentAndBack],
    ["a project's contacts", openContacts, ".settings-panel", "Contact 40", andBack("Back to contacts")],
  ])("%s", async (_, openList, list, row, visit) => {
    const page = await openList();
    const isBack = await readTo(page, list, row);
    await visit(page, page.locator(list).getByText(row));
    await isBack();
  });
});
