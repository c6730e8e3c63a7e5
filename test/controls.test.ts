import { devices, type Locator, type Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { openAlone } from "./browser";
import { keyboardOverPage } from "./gestures";

let page: Page;
beforeAll(async () => {
  page = await openAlone("controls.html", {
    viewport: { width: 1440, height: 900 },
    timezoneId: "America/Los_Angeles",
    permissions: ["clipboard-read", "clipboard-write"],
  });
});
beforeEach(async () => {
  await page.mouse.move(0, 0);
  await page.reload();
  await page.getByRole("heading", { name: "Icons" }).waitFor();
});
afterAll(() => page?.close());

const eventually = <Value>(read: () => Promise<Value>) => expect.poll(read);
const button = (name: string, within: Page | Locator = page) =>
  within.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("combobox", { name, exact: true });
const sample = (name: string) => page.getByRole("figure", { name, exact: true });
const overlays = () => page.locator("#portal-container");
const dialog = () => page.locator("dialog[open]");
const gone = (locator: Locator) => locator.waitFor({ state: "detached" });
const focused = (locator: Locator) => locator.and(page.locator(":focus")).waitFor();
/** What the controls have done so far. */
const done = () => eventually(() => page.locator("#done").innerText());
const value = (setting: string) =>
  eventually(() =>
    page.evaluate(`controls.system.ask(controls.question(":ui/setting-value", "${setting}")) ?? null`),
  );

async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key);
}

/** True when the page kept the browser from opening the files. */
const drop = (zone: Locator, files: readonly (readonly [name: string, type: string, text?: string])[]) =>
  zone.evaluate((element, dropped) => {
    const dataTransfer = new DataTransfer();
    for (const [name, type, text = ""] of dropped) dataTransfer.items.add(new File([text], name, { type }));
    return ["dragover", "drop"].every(
      (type) =>
        !element.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true })),
    );
  }, files);

describe("menus", () => {
  test("the keyboard goes into a submenu and gets its place back", async () => {
    await button("More").focus();
    await press("Enter");
    await focused(overlays().getByRole("menuitem", { name: "Rename" }));
    await press("ArrowDown", "ArrowDown", "ArrowDown", "ArrowRight");
    await focused(overlays().getByRole("menuitem", { name: "White", exact: true }));
    await press("ArrowUp", "Enter");
    await done().toBe("Pink");
    await focused(button("More"));
  });

  test("a switch keeps the menu open, a disabled entry runs nothing, a submenu follows the pointer", async () => {
    await button("More").click();
    await overlays().getByRole("menuitemcheckbox").click();
    await overlays().getByRole("menuitemcheckbox", { checked: false }).waitFor();
    await overlays().getByText("Duplicate").click({ force: true });
    await gone(overlays().getByRole("menu"));
    await page.getByText("Right click").click({ button: "right" });
    await overlays().getByText("Revision colour").hover();
    await overlays().getByText("Blue").click();
    await done().toBe("Blue");
    await eventually(() => overlays().getByRole("menu").count()).toBe(0);
  });

  test("a second right click opens the menu of its own place", async () => {
    const opener = page.getByText("Right click");
    const { x, y, height } = (await opener.boundingBox())!;
    const menuAt = async (left: number) => {
      await page.mouse.click(x + left, y + height / 2, { button: "right" });
      const menu = overlays().getByRole("menu");
      await menu.waitFor();
      return (await menu.boundingBox())!.x;
    };
    const first = await menuAt(2);
    await expect.poll(async () => (await menuAt(1)) - first).toBe(-1);
    await press("Escape");
    await gone(overlays().getByRole("menu"));
  });

  test("a submenu that a finger opened waits for it, wherever a mouse lies", async () => {
    const touched = await openAlone("controls.html", devices["Pixel 7"]);
    await touched.mouse.click(1, 1);
    await button("More", touched).tap();
    const menus = touched.locator("#portal-container");
    await menus.getByText("Revision colour").tap();
    const choice = menus.getByText("Blue");
    await choice.waitFor();
    await touched.waitForTimeout(500);
    expect(await choice.isVisible()).toBe(true);
    await touched.touchscreen.tap(5, 5);
    await gone(menus.getByRole("menu", { name: "More" }));
    await button("Go to scene", touched).tap();
    await menus.getByText("Scene 64").waitFor();
    await touched.touchscreen.tap(5, 5);
    await gone(menus.getByText("Scene 64"));
  });

  test("a click on what opens a submenu leaves the keys to its filter", async () => {
    await button("More").click();
    await overlays().getByText("Set", { exact: true }).click();
    await focused(overlays().getByRole("searchbox"));
    await page.keyboard.type("pier");
    await press("Enter");
    await done().toBe("Pier");
    await gone(overlays().getByRole("menu"));
  });

  test("a right click in a dialog opens its menu above it, and Escape closes one after the other", async () => {
    await button("Modal").click();
    await dialog().getByRole("heading").click({ button: "right" });
    await dialog().getByText("Rename").click();
    await done().toBe("Rename");
    await button("Actions").click();
    await dialog().getByRole("menu").waitFor();
    await press("Escape");
    await gone(dialog().getByRole("menu"));
    await press("Escape");
    await gone(dialog());
  });

  test("a filter drops the separators, and the arrows wrap around its matches", async () => {
    await button("Find an action").click();
    await focused(overlays().getByRole("searchbox"));
    await page.keyboard.type("dupl");
    await press("Enter");
    await overlays().getByRole("searchbox").fill("e");
    await gone(overlays().getByRole("separator"));
    const last = await overlays().locator('[role^="menuitem"]').last().getAttribute("title");
    await press("ArrowUp");
    expect(await overlays().locator(".is-selected").getAttribute("title")).toBe(last);
    await overlays().getByRole("searchbox").fill("del");
    await press("Enter");
    await done().toBe("Delete");
    await gone(overlays().getByRole("menu"));
  });
});

test("a tooltip goes at a press and stays away until the pointer has left", async () => {
  await button("Focus mode").hover();
  await overlays().getByRole("tooltip").waitFor();
  await page.mouse.down();
  await page.mouse.up();
  await gone(overlays().getByRole("tooltip"));
  await button("Bold").hover();
  await overlays().getByRole("tooltip", { name: "Bold" }).waitFor();

  // Here the text is all there is, and a finger can only press.
  await button("About pages").click();
  await overlays().getByRole("tooltip", { name: "A page is about a minute" }).waitFor();
});

test("a list in a popover takes the focus, says that it is cut, and gives the focus back", async () => {
  await button("Go to scene").focus();
  await press("Enter");
  await overlays().getByText("Search to show more results.").waitFor();
  expect(await overlays().getByRole("option").count()).toBe(64);
  await page.keyboard.type("scene 87");
  await gone(overlays().getByText("Search to show more results."));
  await press("Enter");
  await done().toBe("Scene 87");
  await focused(button("Go to scene"));
});

test("selects are worked by arrows or by their filter", async () => {
  await field("Font").focus();
  await press("ArrowDown");
  await overlays().getByRole("listbox").waitFor();
  await press("ArrowDown", "ArrowDown", "Enter");
  await eventually(() => field("Font").innerText()).toBe("Inter");
  await focused(field("Font"));
  await field("Font").click();
  await page.keyboard.type("cou");
  await press("Enter");
  await eventually(() => field("Font").innerText()).toBe("Courier Prime");
  await focused(field("Font"));
  await field("Script").click();
  await page.keyboard.type("holl");
  await press("Enter");
  await eventually(() => field("Script").innerText()).toBe("The Hollow Year");
  await gone(overlays().getByRole("listbox"));
  await focused(field("Script"));
  await press("Enter");
  await focused(overlays().getByRole("combobox"));
  await press("ArrowUp", "Enter");
  await eventually(() => field("Script").innerText()).toBe("No script");
});

describe("prompts", () => {
  test("the field starts selected, and Enter is OK", async () => {
    await button("Rename").click();
    await focused(dialog().getByLabel("Name"));
    await page.keyboard.type("Third");
    await value(":sample/name").toBe("Third");
    await press("Enter");
    await done().toBe("OK");
    await gone(dialog());
    await focused(button("Rename"));
  });

  test("a question that follows at once starts with an empty field", async () => {
    await button("Twice").click();
    await dialog().getByLabel("Name").fill("Drafts");
    await press("Enter");
    await dialog().getByText("And its first script").waitFor();
    await focused(dialog().getByLabel("Name"));
    expect(await dialog().getByLabel("Name").inputValue()).toBe("");
    await press("Escape");
    await gone(dialog());
  });

  test("a field that shows nothing holds nothing from an earlier question", async () => {
    await page.evaluate(
      `controls.system.dispatch(controls.event(":ui/set-value", { setting: ":sample/pass", value: "old" }))`,
    );
    await value(":sample/pass").toBe("old");
    await button("Transfer").click();
    await value(":sample/pass").toBe(null);
  });

  test("lists and notices work above it, Enter skips no requirement, and a password is forgotten", async () => {
    await button("Failure").click();
    await page.locator(".notices").getByRole("alert").hover();
    await button("Transfer").click();
    await button("Retry", dialog()).click();
    await dialog().getByRole("combobox").click();
    await press("Escape");
    await gone(dialog().getByRole("listbox"));
    await dialog().getByRole("combobox").click();
    await dialog().getByRole("option", { name: "Wen" }).click();
    await dialog().getByLabel("Password").fill("tide");
    await press("Enter");
    await value(":sample/pass").toBe("tide");
    await dialog().getByRole("switch").click();
    expect(await button("OK", dialog()).isEnabled()).toBe(true);

    // Selecting text to beyond the edge is no click beside it.
    await dialog().getByRole("heading").hover();
    await page.mouse.down();
    await page.mouse.move(5, 5);
    await page.mouse.up();
    expect(await dialog().count()).toBe(1);
    await page.mouse.click(5, 5);
    await gone(dialog());
    await value(":sample/pass").toBe(null);
    await done().toBe("Retried");
  });
});

describe("pickers", () => {
  const people = () => page.locator("#contact-select-input");
  const chips = (name: string) => eventually(() => sample(name).locator(".pill").allInnerTexts());

  test("a wrong address is marked until it changes, and comes back from its chip to be corrected", async () => {
    await button("Remove ann@").click();
    await focused(people());
    expect(await people().inputValue()).toBe("ann@");
    await press("Enter");
    await overlays().getByText("Invalid email address").waitFor();
    await page.keyboard.type("x");
    await gone(overlays().getByText("Invalid email address"));
    await page.keyboard.type(".org");
    await press("Enter");
    await chips("People").toEqual(["Mara Lindqvist", "ann@x.org"]);
  });

  test("the arrows go from the first person that a name has found to the next", async () => {
    await people().fill("example");
    const found = overlays().locator("[role=option]:not(:first-child)");
    const isChosen = (index: number) => eventually(() => found.nth(index).getAttribute("aria-selected"));
    await isChosen(0).toBe("true");
    await press("ArrowDown");
    await isChosen(1).toBe("true");
    await press("ArrowUp");
    await isChosen(0).toBe("true");
    await people().fill("");
  });

  test("nobody is added by a Tab that leaves, or by the text that found the clicked person", async () => {
    await people().focus();
    await press("Backspace");
    await page.keyboard.type("tomas@example.co");
    await eventually(() => people().inputValue()).toBe("tomas@example.co");
    await overlays().getByText("Tomas Brandt").click();
    await page.keyboard.type("camera");
    await overlays().getByText("ines@example.com tomas@example.com, +1 more").waitFor();
    await press("ArrowDown", "Enter", "Tab");
    await focused(button("Remove Tide tables"));
    await chips("People").toEqual(["Mara Lindqvist", "Tomas Brandt", "Camera crew (3 people)"]);
    // A name is nobody's address, so Enter takes whom it has found.
    await button("Remove Tomas Brandt").click();
    await people().fill("tomas");
    await overlays().getByText("Tomas Brandt").waitFor();
    await press("Enter");
    await chips("People").toContain("Tomas Brandt");
    await people().fill("bo@example.com");
    await page.getByRole("heading", { name: "Pickers" }).click();
    await chips("People").toContain("bo@example.com");
  });

  test("after typing no note is active until an arrow is pressed; one beat closes its picker", async () => {
    await page.locator("#notes-select-input").fill("clock");
    await overlays().getByText("Clock makers").waitFor();
    await press("Enter");
    await chips("Notes").toEqual(["Tide tables"]);
    await press("ArrowDown", "Enter");
    await chips("Notes").toEqual(["Tide tables", "Clock makers"]);

    await page.locator("#beat-select-input").click();
    await overlays().getByText("Low water").click();
    await eventually(() => page.locator("#beat-select-input").isDisabled()).toBe(true);
    await button("Remove Low water").click();
    await focused(page.locator("#beat-select-input"));
  });

  test("a suggestion is taken by Tab only while the list shows", async () => {
    await field("Series").fill("salt");
    await overlays().getByText("Saltmarsh").waitFor();
    await press("Tab");
    expect(await field("Series").inputValue()).toBe("Saltmarsh");
    await press("Tab");
    await focused(page.getByLabel("Logline"));
  });

  test("all of the filtered contacts are selected, and only they", async () => {
    await page.getByLabel("Search contacts...").fill("gaffer");
    await button("Select all").click();
    await button("Unselect all").waitFor();
    await page.getByLabel("Search contacts...").fill("");
    await eventually(() => sample("Contacts").getByRole("option", { selected: true }).count()).toBe(2);
  });

  test("a tag is ticked or made by Enter, and typing in the middle keeps the caret", async () => {
    await page.locator("#autocompleter-input").focus();
    await page.keyboard.type("Fg");
    await press("ArrowLeft");
    await page.keyboard.type("oo");
    await sample("Tags").getByText("Create tag 'Foog'").waitFor();
    await press("Enter", "ArrowUp", "Enter");
    await sample("Tags").getByRole("option", { name: "Foog", selected: true }).waitFor();
  });

  test("a date is picked by keys across the end of a month, or by the pointer, in one calendar", async () => {
    await field("Deadline").focus();
    await eventually(() => overlays().getByRole("dialog").count()).toBe(1);
    await press("ArrowDown", "ArrowRight", "ArrowDown", "Enter");
    await eventually(() => field("Deadline").inputValue()).toBe("Feb 08, 2031");
    await gone(overlays().getByRole("dialog"));
    await focused(field("Deadline"));
    await field("Deadline").click();
    await button("Next month", overlays()).click();
    await button("March 1, 2031").click();
    await eventually(() => field("Deadline").inputValue()).toBe("Mar 01, 2031");
    await gone(overlays().getByRole("dialog"));
  });
});

describe("panels", () => {
  test("Tab leads into a panel and round in it, and closes one that has nothing to stop at", async () => {
    for (const name of ["Beside", "In the corner"]) {
      await button(name).focus();
      await press("Enter");
      await button("Write on").waitFor();
      await press("Tab", "Tab", "Tab");
      await focused(button("Write on"));
      await press("Enter");
      await gone(overlays().getByText("Write on"));
      await focused(button(name));
    }
    await button("Color: Violet").focus();
    await press("Enter");
    await button("Red", overlays()).waitFor();
    await press("Tab", "Tab", "Enter");
    await focused(button("Color: Orange"));
    await field("Font").click();
    await overlays().getByRole("listbox").waitFor();
    await press("Tab");
    await gone(overlays().getByRole("listbox"));
  });

  test.each([
    ["a menu", "bottom", () => button("More"), "menu"],
    ["a select", "bottom", () => field("Colour"), "listbox"],
    ["a picker", "bottom", () => page.locator("#beat-select-input"), "listbox"],
    ["a calendar", "bottom", () => field("Deadline"), "dialog"],
    ["a tooltip", "top", () => button("Bold"), "tooltip"],
  ] as const)("%s at the %s of the window turns away from it", async (_, edge, opener, role) => {
    await opener().evaluate(
      (element, block) => element.scrollIntoView({ block }),
      edge === "top" ? ("start" as const) : ("end" as const),
    );
    const anchor = (await opener().boundingBox())!;
    await (role === "tooltip" ? opener().hover() : opener().click());
    await eventually(async () => {
      const { y, height } = (await overlays().getByRole(role).boundingBox())!;
      return edge === "top" ? y >= anchor.y + anchor.height : y >= 0 && y + height <= anchor.y + 4;
    }).toBe(true);
  });

  test("a list that scrolls in any case stays below its field while it fits there", async () => {
    await page.addStyleTag({ content: "[role=listbox] { max-height: 6rem !important }" });
    await field("Series").evaluate((element) =>
      Object.assign(element.closest("figure")!.style, { position: "fixed", bottom: "150px" }),
    );
    await field("Series").click();
    const { y, height } = (await field("Series").boundingBox())!;
    const list = overlays().getByRole("listbox");
    await eventually(async () => (await list.boundingBox())!.y).toBeGreaterThan(y + height);
  });

  test("on a phone a menu leaves its button free, or a second tap would choose an entry", async () => {
    const touched = await openAlone("controls.html", devices["Pixel 7"]);
    const more = button("More", touched);
    await more.evaluate((element) => element.scrollIntoView({ block: "end" }));
    await more.tap();
    const menu = touched.locator("#portal-container").getByRole("menu");
    const { y: top } = (await more.boundingBox())!;
    await eventually(async () => {
      const { y, height } = (await menu.boundingBox())!;
      return y >= 0 && y + height <= top;
    }).toBe(true);
  });

  test("on a phone a second tap on what opens a submenu chooses nothing", async () => {
    const touched = await openAlone("controls.html", devices["iPhone SE"]);
    await button("The same by a button", touched).tap();
    // What keeps the submenu from a second tap lasts until the test says so.
    const pause = await touched.addStyleTag({ content: ".menu { animation-play-state: paused !important }" });
    const opener = touched.getByRole("menuitem", { name: "Move to" });
    await opener.scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await opener.boundingBox())!;
    const tap = () => touched.touchscreen.tap(x + width / 2, y + height / 2);
    await tap();
    const scenes = touched.getByRole("menuitem", { name: /^Scene/ });
    await scenes.first().waitFor();
    await tap();
    expect(await touched.locator("#done").innerText()).toBe("");
    await pause.evaluate((style: HTMLElement) => style.remove());
    await scenes.first().tap();
    await eventually(() => touched.locator("#done").innerText()).toBe("Scene 1");
  });

  const openers = {
    "a right click": (opener: Locator) => opener.click({ button: "right" }),
    "a button": (opener: Locator) => opener.click(),
    "a submenu of 40 entries": async (opener: Locator) => {
      await opener.click();
      await overlays().getByText("Move to").click();
    },
  };
  test.each(
    Object.entries(openers).flatMap(([name, open]) => [
      [name, "", 0, open] as const,
      [name, " above a keyboard", 400, open] as const,
    ]),
  )("every entry of %s low in the window%s is in reach", async (name, _, covered, open) => {
    await page.evaluate(keyboardOverPage);
    const opener = name === "a right click" ? page.getByText("Right click") : button("The same by a button");
    await sample("Menus").evaluate((element, bottom) => {
      const place = { position: "fixed", bottom: `${bottom}px`, zIndex: 1 };
      Object.assign(element.style, place);
    }, covered + 60);
    const showKeyboard = () => page.evaluate(`cover(${covered}); scrollTo(0, 0)`);
    // A submenu closes when its entry moves away from the mouse; any other menu may be open already.
    const isSubmenu = name === "a submenu of 40 entries";
    if (isSubmenu) await showKeyboard();
    await open(opener);
    if (!isSubmenu) await showKeyboard();
    const menu = overlays().getByRole("menu").last();
    await eventually(() =>
      menu.evaluate(
        (element, [bottom, least]) => {
          const entries = [...element.querySelectorAll('[role^="menuitem"]')];
          const isSeen = (entry: Element) => {
            // The page would scroll along with the menu.
            element.scrollTop += entry.getBoundingClientRect().top - element.getBoundingClientRect().top;
            const box = entry.getBoundingClientRect();
            const at = document.elementFromPoint(box.x + 20, box.y + box.height / 2);
            return box.top >= 0 && box.bottom <= bottom && entry.contains(at);
          };
          return entries.length >= least && entries.every(isSeen);
        },
        [900 - covered, isSubmenu ? 40 : 8] as const,
      ),
    ).toBe(true);
    // A second click on the button must not choose the last entry.
    const [{ y, height }, { y: top }] = [(await menu.boundingBox())!, (await opener.boundingBox())!];
    if (name === "a button") expect(y + height).toBeLessThanOrEqual(top);
  });

  test("a list goes along with a field that slides on while it opens", async () => {
    const left = async (element: Locator) => (await element.boundingBox())!.x;
    const list = overlays().getByRole("listbox");
    const start = await left(field("Colour"));
    await field("Colour").click();
    await list.waitFor();
    const gap = (await left(list)) - start;
    await field("Colour").evaluate((element) =>
      Object.assign(element.closest("figure")!.style, { transition: "translate 0.1s", translate: "40px" }),
    );
    await eventually(() => left(field("Colour"))).toBe(start + 40);
    await eventually(() => left(list)).toBe(start + 40 + gap);
  });

  test("a panel slides down from the edge and back", async () => {
    const panel = page.getByRole("dialog", { name: "Three scenes were changed" });
    await button("Sliding panel").click();
    await eventually(async () => (await panel.boundingBox())?.y).toBe(0);
    await button("Done", panel).click();
    await gone(page.getByText("Three scenes were changed"));
  });
});

test("a search outside the view keeps the keys after a click, and a row's button doesn't choose it", async () => {
  const list = sample("Search outside the view");
  await list.getByRole("combobox").fill("low");
  await button("Push pin", list.getByRole("option", { name: "Bellows" })).click();
  await done().toBe("Pinned Bellows");
  await list.getByRole("option", { name: "Hollow" }).click();
  await press("Enter");
  await done().toBe("Pinned Bellows · The Hollow Year · Low Water");
});

test("collaborators are listed once each; they and contacts are ticked by the keyboard", async () => {
  const list = sample("Collaborators");
  expect(await list.getByRole("option").count()).toBe(3);
  await list.getByRole("combobox").fill("mara");
  await press("Enter");
  await list.getByRole("option", { name: "Mara Lindqvist", selected: true }).waitFor();
  await button("Select all").focus();
  await press("Tab", "ArrowDown", "ArrowDown", "Space");
  await sample("Contacts").getByRole("option", { name: "Yusuf", selected: true }).waitFor();
});

test("the tools of a picture and the page's tooltip come for pointer and keyboard", async () => {
  await button("Remove picture").first().focus();
  await press("Tab", "Enter");
  await button("Remove picture").first().click();
  await done().toBe("Main posts.svg · Removed marsh.svg");
  const opacity = () =>
    eventually(() => page.locator("#tooltip").evaluate((tip) => getComputedStyle(tip).opacity));
  await button("Locked page").hover();
  await opacity().toBe("1");
  const mark = (await button("Locked page").boundingBox())!;
  expect((await page.locator("#tooltip").boundingBox())!.x).toBeCloseTo(mark.x + mark.width + 8, 0);
  await page.mouse.move(0, 0);
  await opacity().toBe("0");
  await press("Tab");
  await button("Locked page").focus();
  await opacity().toBe("1");
});

test("a length follows the arrows and is stored in minutes", async () => {
  await page.getByLabel("Hours").focus();
  await press("ArrowUp", "Tab", "9", "9");
  await value(":sample/length").toBe(2 * 60 + 59);
  for (const [typed, minutes] of [
    ["9:30", 9 * 60 + 30],
    ["830", 8 * 60 + 30],
    ["130", 60 + 30],
    ["1305", 13 * 60 + 5],
    ["13:5", 13 * 60 + 5],
    ["1.5", 90],
    ["10,5", 10 * 60 + 30],
    ["1.30", 90],
    ["1.75", 105],
    [".5", 30],
  ] as const) {
    await page.getByLabel("Hours").focus();
    await page.keyboard.type(typed);
    await value(":sample/length").toBe(minutes);
  }
});

test("the page stays where it is while one writes in the middle of a long text area", async () => {
  const area = page.locator("textarea.text-area").first();
  await area.fill(Array.from({ length: 200 }, (_, k) => `Line ${k}`).join("\n"));
  const place = () => area.evaluate((each) => Math.round(each.getBoundingClientRect().top));
  await area.evaluate((each: HTMLTextAreaElement) => {
    const middle = each.value.indexOf("Line 100");
    each.setSelectionRange(middle, middle);
    // The line stands in the middle of the window.
    each.scrollIntoView({ block: "center" });
  });
  const before = await place();
  await page.keyboard.type("A");
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await place()).toBe(before);
});

test("text areas grow; a list of addresses takes them from a dropped file and is sent by its keys", async () => {
  const area = page.getByLabel("Enter email");
  const height = async () => (await area.boundingBox())!.height;
  const before = await height();
  await area.fill("a@x.org");
  await drop(area, [["crew.csv", "text/csv", 'Name,Mail\n"Bo",b@x.org\nCy,c@x.org']]);
  await value(":sample/members").toBe("a@x.org\nb@x.org\nc@x.org");
  expect(await height()).toBe(3 * before);
  await press("Control+Shift+Enter");
  await done().toBe("Added");
  expect(await area.inputValue()).toBe("a@x.org\nb@x.org\nc@x.org");
});

test("of dropped files one image is uploaded; a disabled zone takes none and keeps the page", async () => {
  const files = [
    ["a.pdf", "application/pdf"],
    ["b.png", "image/png"],
    ["c.png", "image/png"],
  ] as const;
  expect(await drop(sample("No upload").locator("label"), files)).toBe(true);
  await drop(sample("Upload").locator("label"), files);
  await done().toBe("b.png");
});

test("an item is dragged behind another, or to the front", async () => {
  const list = sample("Drag into order");
  const item = (name: string) => list.locator(".orderable-item", { hasText: name });
  await item("Cast").dragTo(item("Wardrobe"));
  await value(":sample/order").toEqual(["Props", "Wardrobe", "Cast", "Vehicles", "Animals"]);
  const top = (await item("Props").boundingBox())!;
  await item("Animals").hover();
  await page.mouse.down();
  await page.mouse.move(top.x + 40, top.y + 2, { steps: 8 });
  await page.mouse.move(top.x + 42, top.y + 2);
  await list.locator(".drop-line").waitFor();
  await page.mouse.up();
  await value(":sample/order").toEqual(["Animals", "Props", "Wardrobe", "Cast", "Vehicles"]);
  await gone(page.locator(".drop-line, .is-dragged, #drag-clone"));
  await item("Cast").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Move up" }).click();
  await value(":sample/order").toEqual(["Animals", "Props", "Cast", "Wardrobe", "Vehicles"]);

  // Taken by its edge, the first one stays under the pointer, without which some browsers end the drag.
  const first = (await item("Animals").boundingBox())!;
  const edge = { x: first.x + 40, y: first.y + 3 };
  await page.mouse.move(edge.x, edge.y);
  await page.mouse.down();
  await page.mouse.move(edge.x + 20, edge.y, { steps: 4 });
  await list.locator(".is-dragged").waitFor();
  const isUnderPointer = ({ x, y }: typeof edge) =>
    document.elementFromPoint(x, y)?.closest(".is-dragged") !== null;
  expect(await page.evaluate(isUnderPointer, edge)).toBe(true);
  await item("Props").hover();
  // An item that has left a long list by then isn't told of the end.
  await page.evaluate(() =>
    window.addEventListener("dragend", (end) => end.stopPropagation(), { capture: true, once: true }),
  );
  await page.mouse.up();
  await value(":sample/order").toEqual(["Props", "Animals", "Cast", "Wardrobe", "Vehicles"]);
  await gone(list.locator(".is-dragged, .is-open-head"));
});

test("a long list draws few rows and tells when it shows its end", async () => {
  const list = sample("Ten thousand");
  await list.locator(".windowed-list").hover();
  await page.mouse.wheel(0, 1_000_000);
  await list.getByText("10000").waitFor();
  await list.getByText("That is all of them.").waitFor();
  expect(await list.locator(".list-row").count()).toBeLessThan(30);
  await button("To the middle").click();
  await list.getByText("5000", { exact: true }).waitFor();
  await gone(list.getByText("That is all of them."));
});

test("one click turns a group once, opens a section, or copies", async () => {
  await sample("Group").getByText("Mail").click();
  await eventually(() => sample("Group").getByRole("checkbox", { checked: false }).count()).toBe(3);
  await sample("Group").getByRole("checkbox", { name: "Mentions" }).click();
  await sample("Group").getByRole("checkbox", { name: "Mentions", checked: true }).waitFor();
  await sample("Accordion").getByText("Page", { exact: true }).click({ force: true });
  await page.getByText("Margins and paper.").waitFor();
  await button("Copy link").click();
  await done().toBe("Copied");
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("https://example.com/low-water");
});

test("where the system brings its own colours, switches, what is chosen and the edges of menus stay", async () => {
  await page.emulateMedia({ forcedColors: "active" });
  const ground = await page.evaluate(() => getComputedStyle(document.body).backgroundColor);
  const styleOf = (selector: string, property: "backgroundColor" | "outlineStyle", part?: string) =>
    page
      .locator(selector)
      .first()
      .evaluate((element, [name, of]) => getComputedStyle(element, of)[name], [property, part] as const);
  for (const chosen of [".switch.is-on", ".segmented-grid [aria-pressed=true]", ".list-row.is-selected"])
    expect(await styleOf(chosen, "backgroundColor"), chosen).not.toBe(ground);
  expect(await styleOf(".switch:not(.is-on)", "backgroundColor", "::after")).not.toBe(ground);
  for (const raised of [".menu", ".panel", ".switch:not(.is-on)"])
    expect(await styleOf(raised, "outlineStyle"), raised).toBe("solid");
  await page.emulateMedia({ forcedColors: "none" });
});
