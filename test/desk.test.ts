/*
 * Drives the desk in a browser page through Playwright and checks what a writer sees after
 * creating, sorting, filing, deleting, losing the network and signing out. Tests usually seed data
 * through the writer's client, then act through the page with the small helpers at the top. The
 * tests in the describe block share one running product, started once, and stay apart because each
 * signs up writers of its own. Page and service settle at their own pace, so results are polled or
 * waited for, and a wait for a response or event is set up before the step that causes it.
 */
import { field } from "@service/test-client";
import type { Locator, Page } from "playwright-core";
import { beforeAll, describe, expect, test } from "vitest";
import { type Product, startProduct } from "./browser";
import { button } from "./gestures";
import { overNetwork } from "./slow-line";
import { Writer } from "./writer";

const dialog = (page: Page) => page.locator("dialog[open]");
/**
 * Reads the list once without waiting, and gives an empty array when nothing is drawn yet, so
 * callers usually wrap it in expect.poll.
 */
const titles = (page: Page) => page.locator("#desk-scripts-list .desk-title").allTextContents();
/**
 * hasText matches any part of the item's text and ignores case. A script can therefore be found by
 * its project's name as well as by its own title.
 */
const row = (page: Page, title: string) => page.locator("#desk-scripts-list > li").filter({ hasText: title });
const folder = (page: Page, label: string) => page.locator(".desk-folder").filter({ hasText: label });

/**
 * Clicks the menu button inside the given element, then looks for the item on the whole page, so
 * the menu needn't be drawn inside that element. The label is exact, which keeps "Archive" from
 * matching "Unarchive".
 */
async function choose(within: Locator, label: string, menu = "More"): Promise<void> {
  await button(within, menu).click();
  const page = within.page();
  // The menu before may still be fading.
  await page.getByRole("menuitem", { name: label, exact: true }).and(page.locator(":not([inert] *)")).click();
}

/**
 * fill replaces whatever the textbox already holds, so a rename doesn't add to the old name. It
 * also leaves the focus there, which is where Enter goes.
 */
async function answer(page: Page, typed: string): Promise<void> {
  await dialog(page).getByRole("textbox").first().fill(typed);
  await page.keyboard.press("Enter");
}

// The last column is the title the desk should list. In plumetta it comes from the first typed
// line, "1984"; in kestrane the form gives it, "Pilot" and "S1" becoming "Pilot – S1", whatever is
// typed later.
test.each([
  ["plumetta", "Start a new document", "1984"],
  ["kestrane", "Start a new script", "Pilot – S1"],
] as const)("from the empty desk to the first word and back in %s", async (flavour, start, title) => {
  const writer = await Writer.signUp(await startProduct({ flavour }), "Ann");
  const page = await writer.open("/desk");
  await button(page, start).click();
  if (flavour === "kestrane") {
    await expect.poll(() => page.getByLabel("Written by").inputValue()).toBe("Ann");
    // No field is clicked first, so the expected title is reached only if the form itself puts the
    // focus in its title field.
    await page.keyboard.type("Pilot");
    await page.getByLabel("Subtitle").fill("S1");
    // The form has to go through with this field left empty.
    await page.getByLabel("Page target").fill("");
    await page.keyboard.press("Enter");
  }
  await page.waitForURL("/drafts/*");
  const draft = page.url().split("/").at(-1)!;
  // Keys go to whatever has the focus, so typing before the editor has it would lose the letters.
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.type("1984");
  await page.keyboard.press("Enter");
  await page.keyboard.type("19");
  // Keeps the text of each pair and only the first two pairs, so further lines in the draft don't
  // matter.
  const typed = async () => (await writer.texts(draft)).slice(0, 2).map(([, text]) => text);
  await expect.poll(typed).toEqual(["1984", "19"]);

  await page.goBack();
  await expect.poll(() => titles(page)).toEqual([title]);
  await page.goForward();
  await page.locator("[contenteditable=true]:focus").waitFor();
  // Going forward must bring the caret back to the end of "19", which makes "1984". A caret at the
  // start of the draft would give "841984" and "19" instead.
  await page.keyboard.type("84");
  await expect.poll(typed).toEqual(["1984", "1984"]);
  await page.goBack();
  // A click needs exactly one match, so this also fails if the desk lists a second document.
  await page.locator("#desk-scripts-list > li").click();
  await page.waitForURL(`/drafts/${draft}`);
});

test("a document is called as its title line once the caret leaves that, until somebody gives it another name", async () => {
  const writer = await Writer.signUp(await startProduct());
  const page = await writer.open(`/drafts/${await writer.newDraft()}`);
  await page.locator("[contenteditable=true]:focus").waitFor();
  await page.keyboard.type("Low Wat");
  // ArrowLeft and End move the caret but keep it in the title line, so the word is finished there
  // as "Low Water".
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("End");
  await page.keyboard.type("er");
  // Set up before the caret leaves the line, or a quick answer could be over before anyone
  // listens. The request is recognised by its body.
  const named = page.waitForResponse(
    (response) => !!response.request().postData()?.includes("scripts/update"),
  );
  await page.keyboard.press("ArrowDown");
  await named;
  await page.locator(".crumb-title", { hasText: "Low Water" }).waitFor();
  const title = page.locator("[data-text-of]").first();
  // The exact match matters here: a search for part of the text would take "Low Waters" for "Low
  // Water".
  const titled = (name: string) => page.locator(".crumb-title").getByText(name, { exact: true }).waitFor();
  await title.click();
  await page.keyboard.press("End");
  await page.keyboard.type("s");
  await page.keyboard.press("ArrowDown");
  await titled("Low Waters");
  // An undo takes the caret back there, and on a slow machine only the last letter away.
  await page.keyboard.press("Control+z");
  // Selects from the caret back to the start of the line, so "Ebb" replaces whatever the undo
  // left, however much that is.
  await page.keyboard.press("Shift+Home");
  await page.keyboard.type("Ebb");
  await page.keyboard.press("ArrowDown");
  await titled("Ebb");
  await page.locator(".crumb-rename").click();
  await answer(page, "Flood");
  await titled("Flood");
  // Editing the title line and leaving it renamed the document before. After the rename by hand it
  // mustn't, so the desk still has to say "Flood".
  await title.click();
  await page.keyboard.press("End");
  await page.keyboard.type("mark");
  await page.keyboard.press("Enter");
  await page.goto("/desk");
  await expect.poll(() => titles(page)).toEqual(["Flood"]);
});

describe("a desk with scripts", () => {
  let product: Product;
  beforeAll(async () => {
    product = await startProduct({ flavour: "kestrane" });
  });

  // Signs up a new writer on the shared product and creates the scripts one after another, in the
  // order given. Without titles the writer starts with an empty desk.
  async function withScripts(...all: readonly string[]): Promise<Writer> {
    const writer = await Writer.signUp(product);
    for (const title of all) await writer.client.post("/scripts", { title });
    return writer;
  }

  test("is searched, sorted and filtered", async () => {
    // These titles are in alphabetical order neither forwards nor backwards, so the sorted list
    // below can't come from the order of creation.
    const page = await (await withScripts("Bellows", "Anchor", "Causeway")).open("/desk/scripts");
    await page.waitForURL("/desk/documents");
    await button(page, "last edited").click();
    await page.getByText("title", { exact: true }).click();
    await expect.poll(() => titles(page)).toEqual(["Anchor", "Bellows", "Causeway"]);

    await choose(row(page, "Anchor"), "Archive");
    await expect.poll(() => titles(page)).toEqual(["Bellows", "Causeway"]);
    await page.getByPlaceholder("Search scripts...").pressSequentially("zzz");
    // Two and not three: the archived "Anchor" is already out of this list and isn't counted.
    await page.getByText("2 scripts have been filtered out.").waitFor();
    await button(page, "Remove all filters.").click();
    await expect.poll(() => page.getByPlaceholder("Search scripts...").inputValue()).toBe("");

    await button(page, "Archived").click();
    await choose(row(page, "Anchor"), "Unarchive");
    await button(page, "All Files").click();
    await expect.poll(() => titles(page)).toHaveLength(3);
  });

  test("a long list grows while it is scrolled, and an old script stays in it when it can't be loaded", async () => {
    // The full stop keeps titles apart in a search by part of the text: "Episode 3." doesn't match
    // "Episode 30.", while "Episode" matches every row.
    const all = Array.from({ length: 110 }, (_, index) => `Episode ${index}.`);
    const page = await (await withScripts(...all)).open("/desk/documents");
    const rows = row(page, "Episode");
    // Each round scrolls to the last row and waits for one more. nth counts from zero, so with 50
    // rows drawn, nth(50) is the 51st, the first new one. The loop ends once all 110 are there.
    for (let drawn = 0; drawn < all.length; drawn = await rows.count()) {
      await rows.last().scrollIntoViewIfNeeded();
      await rows.nth(drawn).waitFor();
    }
    // Both sides are sorted, so the order on the desk is left open, but a row lost or drawn twice
    // while scrolling would show.
    expect((await titles(page)).toSorted()).toEqual(all.toSorted());
    const old = row(page, "Episode 3.");
    await page.route("**/data", (route) => route.abort());
    // The wait starts together with the click, so the failed request can't slip by. The row must
    // keep its button afterwards, since the next attempt clicks it again.
    await Promise.all([page.waitForEvent("requestfailed"), button(old, "Load info").click()]);
    await page.unrouteAll();
    await button(old, "Load info").click();
    await button(old, "More").waitFor();

    await button(page, "dashboard").click();
    // The list was scrolled far down, and the dashboard must not open at that position.
    await expect.poll(() => page.locator("#desk-area").evaluate((area) => area.scrollTop)).toBe(0);
  });

  test("the notice of archived scripts leads to them, and can be dismissed", async () => {
    const writer = await withScripts("Pilot", "Anchor");
    await writer.client.mutate(":account/update-settings", {
      changes: [{ p: [":show-archive-info"], v: true }],
    });
    const page = await writer.open("/desk");
    await choose(row(page, "Pilot"), "Archive");
    await button(page, "Show Archive").click();
    await page.waitForURL("/desk/documents");
    // "Anchor" was never archived, so its absence shows that the link opens the list already
    // filtered to the archive.
    await expect.poll(() => titles(page)).toEqual(["Pilot"]);
    await button(page, "Dismiss this message").click();
    await button(page, "Show Archive").waitFor({ state: "detached" });
  });

  test("projects and folders are renamed; folders that come to stand side by side keep different names", async () => {
    const writer = await withScripts();
    // Sends an action and takes the id of what it created from the "then-params" of the answer.
    const idOf = async (action: `:${string}`, name: string, params: object) =>
      field(field((await writer.client.mutate(action, params)).body, "then-params"), name);
    const project = { "project-id": await idOf(":projects/create", "project-id", { name: "Saltmarsh" }) };
    const outer = await idOf(":folders/add", "folder-id", { ...project, label: "Old" });
    // This folder lies inside "Old", so its name clashes with nothing until "Old" is deleted.
    await idOf(":folders/add", "folder-id", { ...project, "parent-id": outer, label: "notes" });
    await idOf(":folders/add", "folder-id", { ...project, label: "Ideas" });
    const page = await writer.open(`/desk/projects/${project["project-id"]}`);
    await choose(folder(page, "Ideas"), "Rename");
    // The spaces must be trimmed, as the comparison below expects plain "Notes".
    await answer(page, " Notes ");
    await folder(page, "Notes").waitFor();
    await choose(folder(page, "Old"), "Delete");
    await button(dialog(page), "Delete").click();
    await choose(page.locator(".desk-header"), "Rename", "Project menu");
    await answer(page, "Tide House");
    // Deleting "Old" moves its inner "notes" up beside "Notes". The two differ only in case, which
    // counts as the same name, so the one moving up becomes "notes (2)". The project's own new
    // name comes first in the list.
    await expect
      .poll(() => page.locator(".desk-folder .desk-opener").allTextContents())
      .toEqual(["Tide House", "Notes", "notes (2)"]);

    await button(page, "projects").click();
    await choose(page.locator(".desk-row"), "Archive", "Project menu");
    await page.locator(".desk-archive-line").click();
    await choose(page.locator(".desk-row"), "Unarchive", "Project menu");
    // With its only project unarchived, the archive line has nothing to show and must go.
    await page.locator(".desk-archive-line").waitFor({ state: "detached" });
  });

  test("a script is renamed, pinned, copied and deleted for good", async () => {
    const page = await (await withScripts("Pilot")).open("/desk/documents");
    await choose(row(page, "Pilot"), "Rename");
    // The leading colon makes this title look like the action names sent to the service, such as
    // ":projects/create". It has to be kept and shown as plain text.
    await answer(page, ":low-water");
    await choose(row(page, ":low-water"), "Pin");
    await page.getByText("Pinned!").waitFor();
    await choose(row(page, ":low-water"), "Duplicate");
    // Both rows contain ":low-water", so only "(copy)" picks out a single one.
    await choose(row(page, "(copy)"), "Delete");
    // The phrase is compared with its case: a capital D isn't accepted, Enter deletes nothing and
    // the dialog stays open with its button disabled.
    await answer(page, "Delete :low-water (copy)");
    expect(await button(dialog(page), "Delete").isDisabled()).toBe(true);
    const deleted = page.waitForResponse(
      (response) => !!response.request().postData()?.includes("scripts/delete"),
    );
    await answer(page, "delete :low-water (copy)");
    await deleted;
    await expect.poll(() => titles(page)).toEqual([":low-water"]);
    await button(page.locator("#desk-sidebar"), ":low-water").click();
    await page.waitForURL("/drafts/*");
    await page.locator("[contenteditable=true]:focus").waitFor();
    await page.goto("/desk/documents");
    await expect.poll(() => titles(page)).toEqual([":low-water"]);
    await page.goto("/desk/starred");
    await choose(row(page, ":low-water"), "Delete");
    await answer(page, "delete :low-water");
    await page.getByText("You currently have no scripts pinned").waitFor();
  });

  test("scripts are kept in a project's folders and outlive both", async () => {
    const page = await (await withScripts("Pilot")).open("/desk/projects");
    await button(page.locator(".desk-panel"), "New Project").click();
    await answer(page, "Saltmarsh");
    await page.getByText("Empty project", { exact: true }).waitFor();
    const address = page.url();
    await button(page, "scripts").click();
    await choose(row(page, "Pilot"), "Move script to project");
    await page.getByRole("combobox").click();
    await page.getByRole("option", { name: "Saltmarsh" }).click();
    await button(page, "Move").click();
    // Finds the row of "Pilot" by the project name it now carries.
    await row(page, "Saltmarsh").waitFor();

    await page.goto(address);
    await button(page, "New Folder").click();
    await answer(page, " drafts ");
    await folder(page, "drafts").waitFor();
    await button(page, "New Folder").click();
    // Differs from "drafts" only in case, and the spaces around the first name were dropped, so it
    // is refused. The dialog stays open with the typed text, and the next answer goes into that
    // same dialog.
    await answer(page, "Drafts");
    await page.getByText("Folder name already exists").waitFor();
    expect(await dialog(page).getByRole("textbox").inputValue()).toBe("Drafts");
    await answer(page, "Notes");
    await folder(page, "Notes").dragTo(folder(page, "drafts"));
    await folder(page, "Notes").waitFor({ state: "detached" });
    // A menu does the same for whoever has no pointer.
    const moveByKeys = async (to: string) => {
      // choose clicks with the mouse, so this path presses keys instead: Enter opens the menu,
      // ArrowRight the submenu and Enter picks the target. The script then leaves the folder on
      // screen.
      await button(row(page, "Pilot"), "More").press("Enter");
      await page.getByRole("menuitem", { name: "Move to folder" }).press("ArrowRight");
      await page.getByRole("menuitem", { name: to, exact: true }).press("Enter");
      await row(page, "Pilot").waitFor({ state: "detached" });
    };
    await moveByKeys("drafts / Notes");
    await folder(page, "drafts").click();
    await folder(page, "Notes").click();
    await moveByKeys("No folder");
    // The project itself is also drawn as a folder element, which leads back to its top level.
    await folder(page, "Saltmarsh").click();
    await row(page, "Pilot").dragTo(folder(page, "drafts"));
    // textContent runs the label and two counts together: "drafts", then 1 and 1, for the folder
    // "Notes" and the script "Pilot" now inside.
    await expect.poll(() => folder(page, "drafts").textContent()).toBe("drafts11");
    // The reload below would otherwise race with a move still under way.
    await page.getByText("Moving...").waitFor({ state: "detached" });

    await folder(page, "drafts").click();
    await page.waitForURL("**/folders/*");
    await page.reload();
    await expect.poll(() => titles(page)).toEqual(["Pilot"]);
    await choose(folder(page, "drafts"), "Delete");
    await button(dialog(page), "Delete").click();
    // Deleting the folder that is open leads back to the project, where its inner folder and its
    // script have moved up.
    await page.waitForURL(address);
    await folder(page, "Notes").waitFor();
    await expect.poll(() => titles(page)).toEqual(["Pilot"]);

    await choose(page.locator(".desk-header"), "Delete", "Project menu");
    await answer(page, "delete Saltmarsh");
    await page.getByText("No projects yet").waitFor();
    // The address of a deleted project leads to the list of projects. Its script isn't deleted
    // with it but turns up in the archive.
    await page.goto(address);
    await page.waitForURL("/desk/projects");
    await button(page, "scripts").click();
    await button(page, "Archived").click();
    await expect.poll(() => titles(page)).toEqual(["Pilot"]);
  });

  test("a middle click and Ctrl open a script in a second page, and the desk stays", async () => {
    const page = await (await withScripts("Pilot")).open("/desk/documents");
    const pilot = row(page, "Pilot");
    for (const press of [
      () => pilot.click({ button: "middle" }),
      () => pilot.click({ modifiers: ["Control"] }),
    ]) {
      // Listens on the context, because the new page doesn't exist yet, and before the press, so
      // its opening isn't missed.
      const opened = page.context().waitForEvent("page");
      await press();
      await (await opened).waitForURL("/drafts/*");
      expect(page.url()).toMatch(/documents$/);
    }
  });

  test("a member leaves a project; what isn't theirs stays out of reach", async () => {
    const [owner, member] = [await withScripts(), await withScripts()];
    const made = await owner.client.mutate(":projects/create", { name: "Saltmarsh" });
    const project = { "project-id": field(field(made.body, "then-params"), "project-id") };
    const own = field((await member.client.post("/scripts", {})).body, "script-id");
    const move = () => member.client.mutate(":scripts/move-to-project", { ...project, "script-id": own });
    // To someone outside, the project answers as if it didn't exist, even when they try to move a
    // script of their own into it.
    expect((await member.client.query(":projects", project["project-id"])).status).toBe(404);
    expect((await move()).status).toBe(404);

    await owner.share(project, member, "readonly");
    // With read access the project is known, so the refusal changes from 404 to 422.
    expect((await move()).status).toBe(422);
    expect((await member.client.mutate(":projects/archive", project)).status).toBe(422);
    const page = await member.open("/desk/projects");
    await choose(page.locator(".desk-row"), "Leave this project", "Project menu");
    await button(page, "Leave").click();
    await page.getByText("No projects yet").waitFor();
  });

  test("without the service it shows what it had, or offers to try again", async () => {
    const writer = await withScripts("Pilot");
    const page = await writer.open("/desk/documents");
    // The list must have been loaded once before the requests are cut, or the reload would have
    // nothing kept to show.
    await row(page, "Pilot").waitFor();
    await page.route("**/data", (route) => route.abort());
    await page.reload();
    await button(row(page, "Pilot"), "More").waitFor();

    // Opened blank so that the requests are already blocked when the desk loads for the first
    // time.
    const fresh = await writer.open("about:blank");
    await fresh.route("**/data", (route) => route.abort());
    await fresh.goto("/desk");
    await fresh.getByText("Click to retry").waitFor();
    await fresh.unrouteAll();
    // One click may come too early or find the notice already gone, so each round tries again for
    // half a second, ignores a failed click and reads the list.
    await expect
      .poll(async () => {
        await fresh
          .getByText("Click to retry")
          .click({ timeout: 500 })
          .catch(() => "gone already");
        return titles(fresh);
      })
      .toEqual(["Pilot"]);
  });

  test("edits that the service hasn't got are pointed out, and hold up signing out", async () => {
    const writer = await withScripts("Pilot");
    const page = await writer.open("/desk");
    await row(page, "Pilot").click();
    await page.locator("[contenteditable=true]:focus").waitFor();
    await page.context().setOffline(true);
    await page.keyboard.type("1984");
    await page.goBack();
    await page
      .locator("section", { hasText: "Unsynced changes" })
      .getByRole("link", { name: "Pilot" })
      .waitFor();
    // An icon whose drawing can't be found has a box of zero width, so this checks that icons
    // still appear offline.
    const icon = row(page, "Pilot").locator("use").first();
    await expect.poll(() => icon.evaluate((use: SVGUseElement) => use.getBBox().width)).toBeGreaterThan(0);

    await page.locator(".desk-account").click();
    await page.getByRole("menuitem", { name: "Sign out" }).click();
    await page.getByText("You have unsynced changes.").waitFor();
    expect(await button(dialog(page), "Force logout").isDisabled()).toBe(true);
    await page.getByText("discard my data").click();
    await expect.poll(() => button(dialog(page), "Force logout").isDisabled()).toBe(false);
    // Cancelling must keep the unsent edit: it is still expected to reach the service once the
    // network is back.
    await button(dialog(page), "Cancel").click();
    await page.context().setOffline(false);
    await row(page, "Pilot").click();
    await page.waitForURL("/drafts/*");
    const draft = page.url().split("/").at(-1)!;
    await expect.poll(() => writer.texts(draft)).toEqual([[":scene", "1984"]]);
  });

  test("what another window has sent is no longer pointed out", async () => {
    const writer = await Writer.signUp(overNetwork(product));
    await writer.client.post("/scripts", { title: "Pilot" });
    const page = await writer.open("/desk");
    await row(page, "Pilot").click();
    await page.locator("[contenteditable=true]:focus").waitFor();
    // Setting the context offline would cut both windows. This session belongs to one page, so the
    // second window keeps its network. A throughput of -1 means no limit.
    const network = await page.context().newCDPSession(page);
    const setOffline = (offline: boolean) =>
      network.send("Network.emulateNetworkConditions", {
        offline,
        latency: 0,
        downloadThroughput: -1,
        uploadThroughput: -1,
      });
    await setOffline(true);
    await page.keyboard.type("1984");
    // The edit has to be stored locally before the second window opens, since that is where the
    // other window can learn of it.
    await button(page, "Offline. Saved locally.").waitFor();
    const desk = await page.context().newPage();
    await desk.goto("/desk");
    const unsent = desk
      .locator("section", { hasText: "Unsynced changes" })
      .getByRole("link", { name: "Pilot" });
    await unsent.waitFor();
    await setOffline(false);
    await unsent.waitFor({ state: "detached" });
  });

  test.each([1440, 390])("signing out at %i px asks first and leaves nothing on screen", async (width) => {
    const writer = await withScripts("Pilot");
    const page = await writer.open("/desk", { viewport: { width, height: 800 } });
    // The two widths lie on either side of 768: at 1440 signing out is in the account menu, at 390
    // it is behind an "Account" button.
    if (width > 768) {
      await page.locator(".desk-account").click();
      await page.getByRole("menuitem", { name: "Sign out" }).click();
    } else {
      await button(page, "Account").click();
      await button(page, "Sign out").click();
    }
    await dialog(page).locator(".primary-button").click();
    await page.waitForURL("/login");
    await page.goto("/desk");
    await page.waitForURL("/login");
    // count doesn't wait, so it is read only after the desk has led back to the login page.
    expect(await page.getByText("Pilot").count()).toBe(0);
  });
});
