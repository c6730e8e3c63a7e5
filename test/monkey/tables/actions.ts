// What creates or sends something. Whoever adds such an action adds a row.
import { once } from "node:events";
import { existsSync, readdirSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { entriesOf, isMap, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { riverPdf } from "@service/sources/test-pdf";
import { mailsTo, thenOf } from "@service/test-client";
import type { Locator, Page } from "playwright-core";
import type { Flavour } from "../../../scripts/flavours.js";
import { button, choose, drop, writable } from "../../gestures";
import type { Product } from "../../product";
import { publishedSchedule } from "../../published-schedule";
import type { Writer } from "../../writer";

/**
 * The place an action starts from: addresses are built from these, and the counting queries take
 * one of them as their argument.
 */
type Ids = { readonly project: string; readonly script: string; readonly draft: string };

export type Asked = Ids & {
  readonly product: Product;
  readonly writer: Writer;
  readonly page: Page;
};

/**
 * One row of the table. The count asks the service while shown and failed look at the window, so
 * that the two can be held against each other. Since lead stops before the last press, whoever
 * calls it decides when the action really happens.
 */
export type Action = {
  readonly name: string;
  readonly flavour?: Flavour;
  /** By whom, when not anybody may. */
  readonly by?: string;
  /** What it needs besides a script in a project. It may lead to another draft. */
  readonly given?: (writer: Writer) => Promise<{ readonly draft: string }>;
  /** The address at which the writer begins. */
  readonly from: (ids: Ids) => string;
  /** Up to the last press, which is given back. */
  readonly lead: (asked: Asked) => Promise<() => Promise<unknown>>;
  /** How often it has happened, as the service tells. */
  readonly count: (asked: Asked) => Promise<number> | number;
  /** What the window shows once it has happened, and not before. */
  readonly shown: (page: Page) => Locator;
  /** What tells that it hasn't happened, when no notice does. */
  readonly failed?: (page: Page) => Locator;
  /** The device keeps it until there is a line, and shows it at once. */
  readonly "kept?"?: boolean;
};

/** How many records in a value have a text among their own values. */
function withText(value: unknown, text: string): number {
  // A map is searched by its values, never by its keys. Nested records count too: a record named
  // "Room" that holds a list with another "Room" gives 2.
  const items = isMap(value) ? Array.from(entriesOf(value), ([, item]) => item) : value;
  // Ends the descent at texts, numbers and the like. A text counts through the map that holds it,
  // so one that merely stands in a list gives 0.
  if (!Array.isArray(items)) return 0;
  // A map adds 1 at most, even if several of its values are the text. The values must equal it
  // entirely; a longer text that contains it doesn't count.
  return items.reduce(
    (sum: number, item) => sum + withText(item, text),
    isMap(value) && items.includes(text) ? 1 : 0,
  );
}

/**
 * Makes a count for a row. The last argument names which id goes along with the query; without it
 * the query is sent bare.
 */
const records = (text: string, query: `:${string}`, of?: keyof Ids) => async (asked: Asked) =>
  withText((await asked.writer.client.query(query, ...(of ? [asked[of]] : []))).body, text);

const listed =
  (name: "script-ids" | "project-ids") =>
  async ({ writer }: Asked) => {
    const { [name]: ids } = await writer.client.ask([":desk"]);
    // Spread into an array first, because the answer is merely taken to be iterable, without a
    // length to rely on.
    return [...(ids as Iterable<unknown>)].length;
  };
const scripts = listed("script-ids");
const projects = listed("project-ids");

/** How many records of its project a query gives. */
const ofProject =
  (query: `:${string}`, argument: (project: string) => unknown = (project) => project) =>
  async ({ writer, project }: Asked) =>
    withText((await writer.client.query(query, argument(project))).body, project);

const desk = () => "/desk/documents";
const text = ({ draft }: Ids) => `/drafts/${draft}`;
const dialog = (page: Page) => page.locator("dialog[open]");
/**
 * Playwright finds the title anywhere in the row and whatever its case, so a part such as "(copy)"
 * is enough.
 */
const row = (page: Page, title: string) => page.locator("#desk-scripts-list > li").filter({ hasText: title });

/** Rules an organization. */
export const HEAD = "Head";

/**
 * Derived from the writer's name, so that writers of different names have different guests and
 * don't count each other's mails. The invitation and the distribution use the same guest: for one
 * writer, either count includes the mails of the other.
 */
const guestOf = ({ name }: Writer) => `eve-${name.toLowerCase()}@example.com`;

/**
 * Waits for the draft to be writable before it presses the button that the link and the invitation
 * both start from.
 */
const share = async (page: Page) => {
  await writable(page);
  await button(page, "Share").click();
};

/**
 * Written into the copy, then looked for in the main draft and in the window, so these places have
 * to use the very same text.
 */
const MERGED = "The tide turns.";

/** In the settings of the script's project. */
async function projectSettings(page: Page, tab: string): Promise<void> {
  // Expects the settings to be open already, which the rows achieve by the "settings=1" in their
  // address.
  await page.getByRole("tab", { name: "Project" }).click();
  await button(page, tab).click();
}

/** One that was to be filled has a sign beside its name when that has failed. */
const note = (page: Page, title: string) => page.locator("#sidebar-notes .note-row-main", { hasText: title });

/**
 * Sources are kept as paragraphs of the draft, so they are counted in its document and not by a
 * query of their own.
 */
const sources = async ({ writer, draft }: Asked) => {
  const { paragraphs } = await writer.document(draft);
  return [...values(paragraphs)].filter((each) => each["note-type"] === ":source-content").length;
};

/** The address of a page about tides. */
async function website(): Promise<string> {
  const page = `<title>Spring tides</title><article><h1>Spring tides</h1>${"<p>The moon pulls the sea, twice a day and a little later each time.</p>".repeat(9)}</article>`;
  // Answers each request with the same page, whatever its path. Port 0 lets the system choose a
  // free one, so several servers can run side by side.
  const server = createServer((_, response) =>
    response.setHeader("content-type", "text/html").end(page),
  ).listen(0, "127.0.0.1");
  // Before the server listens it has no address, and the port below couldn't be read.
  await once(server, "listening");
  // Nobody closes the server; without this it would keep the process from ending.
  server.unref();
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/tides`;
}

export const actions: readonly Action[] = [
  {
    name: "a new script",
    flavour: "kestrane",
    from: () => "/desk",
    lead: async ({ page }) => {
      await button(page, "New Script").click();
      await page.getByLabel("Written by").waitFor();
      return () => page.keyboard.press("Enter");
    },
    count: scripts,
    shown: (page) => page.locator("#page-container"),
  },
  {
    name: "a copy of a script",
    from: desk,
    lead: async ({ page }) => {
      // Looked for within the row, since other scripts in the list may have such a button too.
      await button(row(page, "Pilot"), "More").click();
      return () => choose(page, "Duplicate");
    },
    count: scripts,
    shown: (page) => row(page, "(copy)"),
  },
  {
    name: "an import",
    from: desk,
    // Nothing has to be prepared here: the drop is itself the last act, so lead gives it back at
    // once.
    lead:
      async ({ page }) =>
      () =>
        drop(page, { "harbour.fountain": "INT. HARBOUR - DAY\n\nGulls cry." }),
    count: scripts,
    // Either the imported script is opened or it appears in the list; both count as shown.
    shown: (page) => page.locator("#page-container").or(row(page, "harbour")),
  },
  {
    name: "the deletion of a script",
    from: desk,
    lead: async ({ page }) => {
      await button(row(page, "Pilot"), "More").click();
      await choose(page, "Delete");
      // The dialog is answered with the word "delete" and the script's title, so this text has to
      // change along with the title in the row above.
      await dialog(page).getByRole("textbox").fill("delete Pilot");
      return () => page.keyboard.press("Enter");
    },
    // Turned round so that it rises like the other counts: one script gives 0, none gives 1. This
    // holds for a writer who starts with exactly one script.
    count: async (asked) => 1 - (await scripts(asked)),
    shown: (page) => page.locator("#desk-area").getByText(/^Start a new/),
  },
  {
    name: "a project",
    from: () => "/desk/projects",
    lead: async ({ page }) => {
      await button(page, "New Project").click();
      await dialog(page).getByRole("textbox").first().fill("Tide House");
      return () => page.keyboard.press("Enter");
    },
    count: projects,
    shown: (page) => page.locator("#desk-area").getByText("Tide House"),
  },
  {
    name: "a folder",
    from: ({ project }) => `/desk/projects/${project}`,
    lead: async ({ page }) => {
      await button(page, "New Folder").click();
      await dialog(page).getByRole("textbox").first().fill("Research");
      return () => page.keyboard.press("Enter");
    },
    count: records("Research", ":projects", "project"),
    shown: (page) => page.locator(".desk-folder", { hasText: "Research" }),
  },
  {
    name: "a link",
    from: text,
    lead: async ({ page }) => {
      await share(page);
      await button(page, "Create new link").click();
      // Typed without choosing a field, so it relies on the button above having put the focus into
      // the one for the name.
      await page.keyboard.type("Room");
      return () => page.keyboard.press("Enter");
    },
    count: records("Room", ":scripts", "script"),
    shown: (page) => button(page, "Copy link"),
  },
  {
    name: "an invitation",
    from: text,
    lead: async ({ page, writer }) => {
      await share(page);
      await page.getByRole("combobox", { name: "Enter names or emails" }).fill(guestOf(writer));
      // This Enter belongs to the preparation and comes after the address. The invitation itself
      // goes out with the button that is given back.
      await page.keyboard.press("Enter");
      return () => button(page, "Send Invite").click();
    },
    // Counts the mails in the product's data folder instead of asking for records, so an
    // invitation that was stored but never mailed isn't counted.
    count: ({ product, writer }) => mailsTo(product.dataDir, guestOf(writer)).length,
    shown: (page) => dialog(page).getByText("Invited"),
  },
  {
    name: "a review request",
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      await page.getByRole("tab", { name: "Reviews" }).click();
      await button(page, "Request a review").click();
      await page.getByPlaceholder("Review name").fill("First act");
      return () => button(page, "Create review request").click();
    },
    count: records("First act", ":drafts", "draft"),
    shown: (page) => page.getByRole("textbox", { name: "Sharing link" }),
  },
  {
    name: "a branch copy",
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      await button(page.locator("#editor-bar"), "New Branch Copy").click();
      await choose(page, "Share Copy With Collaborators");
      await page.getByRole("textbox", { name: "Name of branch copy..." }).fill("Quieter");
      await button(page, "Select collaborators").click();
      return () => button(page, "Create").click();
    },
    count: records("Quieter", ":scripts", "script"),
    // The chip has to be the current one, so it isn't enough that the copy exists: the window must
    // have gone over to it.
    shown: (page) => page.locator(".draft-chip.is-current", { hasText: "Quieter" }),
  },
  {
    name: "a comment",
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      await page.getByRole("tab", { name: "Comments" }).click();
      // Puts the caret into the text, so that the shortcut has a place to attach the comment to.
      await page.locator("#page-container [data-text-of]").first().click();
      await page.keyboard.press("Control+Alt+m");
      // Without this wait the first letters could be typed into the script, where the caret still
      // stands.
      await page.locator(".comment-composer [contenteditable=true]:focus").waitFor();
      await page.keyboard.type("Why red?");
      return () => page.keyboard.press("Control+Enter");
    },
    // Not made by records, because this query takes a map with the draft's id and not the bare id.
    count: async ({ writer, draft }) =>
      withText((await writer.client.query(":comments/for-draft", { "draft-id": draft })).body, "Why red?"),
    shown: (page) => page.locator(".comment-list-item", { hasText: "Why red?" }),
    "kept?": true,
  },
  {
    name: "a snapshot",
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      await page.getByRole("tab", { name: "Drafts" }).click();
      return () => page.locator("#drafts--add-snapshot-btn").click();
    },
    count: async ({ writer, draft }) => {
      const index = await writer.client.ask(
        [":snapshots/for-draft", draft],
        [":snapshots", ":drafts", draft],
      );
      // Counts the entries by id and not by a text, as this row gives its snapshot no name.
      return [...entriesOf(index["by-id"])].length;
    },
    // Fits whichever dialog is open, so no other may be open before the last press.
    shown: (page) => dialog(page),
  },
  {
    name: "a template",
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      // Several buttons may have a name that starts like this, and Playwright refuses to click
      // when a locator finds more than one.
      await page
        .getByRole("button", { name: /^(More|Menu)/ })
        .first()
        .click();
      await choose(page, "Create Template...");
      await page.getByLabel("Choose a name").fill("Letter");
      return () => button(page, "Create").click();
    },
    count: records("Letter", ":templates"),
    shown: (page) => page.getByText("Template created"),
  },
  {
    name: "a source",
    flavour: "plumetta",
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      await page.getByRole("tab", { name: "Notes" }).click();
      await button(page, "Import").click();
      // The wait begins before the choice that opens the chooser, or the event could pass unheard.
      // It is awaited only in the last act, which hands over the file.
      const chooser = page.waitForEvent("filechooser");
      await choose(page, "File");
      const file = { name: "river.pdf", mimeType: "application/pdf", buffer: riverPdf };
      return async () => (await chooser).setFiles(file);
    },
    count: sources,
    shown: (page) => note(page, "Channel Change"),
    // A source that was read bears the title "Channel Change". A note that still goes by the
    // file's name, together with the sign for a failure, tells that the reading has failed.
    failed: (page) => note(page, "river"),
  },
  {
    name: "a source from a link",
    flavour: "plumetta",
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      await page.getByRole("tab", { name: "Notes" }).click();
      await button(page, "Import").click();
      await choose(page, "Website");
      // The server is started here, during the preparation, so that the page can already be
      // fetched when Enter is pressed.
      await page.getByPlaceholder("https://").fill(await website());
      return () => page.keyboard.press("Enter");
    },
    count: sources,
    shown: (page) => note(page, "Spring tides"),
    // The host stands in the note's name as long as the page's title hasn't replaced it.
    failed: (page) => note(page, "127.0.0.1"),
  },
  {
    name: "a contact",
    from: (ids) => `${text(ids)}?settings=1`,
    lead: async ({ page }) => {
      await projectSettings(page, "Contacts");
      return () => button(page, "Add new").click();
    },
    count: ofProject(":contacts/index"),
    // Adding may open the new contact, which offers the way back, or leave it in the list without
    // a name.
    shown: (page) => button(page, "Back to contacts").or(button(page, "Untitled contact")),
  },
  {
    name: "an API key",
    from: (ids) => `${text(ids)}?settings=1`,
    lead: async ({ page }) => {
      await projectSettings(page, "API");
      return () => button(page, "Enable API").click();
    },
    count: ofProject(":api-keys/for-project-id", (project) => ({ "project-id": project })),
    // Accepts the secret that has just been made as well as the new key's entry in the list.
    shown: (page) => page.locator(".created-secret").or(button(page, "Untitled key")),
  },
  {
    name: "a distribution",
    flavour: "kestrane",
    // Needs a draft of its own, because distributing has to be switched on in the script's info
    // first.
    given: async (writer) => {
      const draft = await writer.newDraft([[":scene", "INT. PIER - DAY"]]);
      await writer.setScriptInfo(draft, [[[":distro", ":enabled?"], true]]);
      return { draft };
    },
    from: text,
    lead: async ({ page, writer }) => {
      await writable(page);
      await page.locator("#nav-bar-more-button").click();
      await choose(page, "Distribute script...");
      await button(page, "New Distribution").click();
      await page.getByRole("combobox", { name: "Recipients" }).fill(guestOf(writer));
      // Filling the field only brings up an offer; the recipient is added by clicking it.
      await page.getByText(`Add recipient ${guestOf(writer)}`).click();
      return () => button(page, "Send Distribution").click();
    },
    count: ({ product, writer }) => mailsTo(product.dataDir, guestOf(writer)).length,
    shown: (page) => dialog(page).getByText("1 recipient"),
  },
  {
    name: "a merge",
    // Prepares a main draft and a fork that has one line more. The fork's id is given back, so the
    // page and the count both start from the copy, not from main.
    given: async (writer) => {
      const main = await writer.newDraft();
      const copy = String(
        thenOf(await writer.client.mutate(":drafts/fork", { "draft-id": main }))["copy-id"],
      );
      // The new line needs a paragraph to follow, so this relies on the copy having at least one.
      const [first] = (await writer.document(copy))["paragraph-order"];
      const paragraphs = [newParagraph(":general", { content: { t: MERGED } })];
      await writer.edit(copy, [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": first }]);
      return { draft: copy };
    },
    from: text,
    // Goes through the confirmation up to its final button. That press has two seconds, and its
    // failure is swallowed, so the count and the window have to tell whether the merge took place.
    lead: async ({ page }) => {
      await writable(page);
      await button(page, "Merge").click();
      await button(page, "Merge into Main").click();
      await page.locator(".merge-confirmation").getByText("Accept").click();
      // The question closes when the line goes, since others may write meanwhile.
      return () =>
        button(page, "Confirm Merge")
          .click({ timeout: 2000 })
          .catch(() => {});
    },
    // Goes from the copy's draft to its script and from there to the main draft. The line was
    // written in the copy alone, so it is found in main only after a merge: 0 before, 1 after.
    count: async ({ writer, draft }) => {
      const { "script-id": script } = await writer.client.ask([":drafts", draft]);
      const { "master-id": main } = await writer.client.ask([":scripts", script]);
      return (await writer.texts(String(main))).filter(([, line]) => line === MERGED).length;
    },
    shown: (page) => page.locator("#page-container:not(.is-read-only)").getByText(MERGED),
    failed: (page) => button(page, "Merge into Main"),
  },
  {
    name: "a team",
    by: HEAD,
    from: () => "/desk",
    lead: async ({ page }) => {
      await page.locator(".desk-account").click();
      await choose(page, "Dune Films management");
      await page.getByPlaceholder("Team name").fill("Second unit");
      return () => page.keyboard.press("Enter");
    },
    count: records("Second unit", ":organizations"),
    shown: (page) => button(page, "Second unit"),
  },
  {
    name: "an assignment",
    by: HEAD,
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      await page.locator("#nav-bar-more-button").click();
      await choose(page, "Create Assignment...");
      // Two addresses in one field, parted by a space. The check below looks for the second, so it
      // also proves that the text was split.
      await page.getByLabel("Student emails").fill("sam@example.com uma@example.com");
      return () => page.keyboard.press("Control+Enter");
    },
    count: projects,
    shown: (page) => page.locator("#desk-scripts-list").getByText("uma@example.com"),
  },
  {
    name: "a request for support",
    from: text,
    lead: async ({ page }) => {
      await writable(page);
      await page.keyboard.press("Control+/");
      await button(page, "Report a problem Contact support to resolve an issue").click();
      await page.getByLabel("More details").fill("It rains in.");
      return () => button(page, "Send").click();
    },
    // Requests are files in the reports folder, told from other reports by the word in their
    // names. The folder may not exist before the first report, which counts as 0.
    count: ({ product }) => {
      const folder = join(product.dataDir, "reports");
      return existsSync(folder) ? readdirSync(folder).filter((name) => name.includes(" request ")).length : 0;
    },
    shown: (page) => page.getByText("Saved for whoever runs this service."),
  },
  {
    name: "a call sheet's template",
    flavour: "kestrane",
    // A call sheet needs a published schedule, so one is made with a single scene and a single
    // character, and the schedule serves as the draft.
    given: async (writer) => {
      const { schedule } = await publishedSchedule(writer, [["INT. PIER - DAY", "MARA"]]);
      return { draft: schedule };
    },
    from: text,
    lead: async ({ page }) => {
      // The exact match keeps out entries whose text merely contains these words.
      await page.locator(".schedule-entry").getByText("Call Sheet", { exact: true }).click();
      await button(page, "Templates").click();
      await button(page, "Edit").click();
      await page.getByPlaceholder("Template title").fill("House style");
      return () => button(page, "Save").click();
    },
    // The script is asked for by the draft and not taken from the given ids, because this row's
    // preparation leads to another draft.
    count: async ({ writer, draft }) => {
      const { "script-id": script } = await writer.client.ask([":drafts", draft]);
      const { body } = await writer.client.query(":schedule.call-sheet/script-templates", script);
      return withText(body, "House style");
    },
    shown: (page) => page.getByText("Your edits are saved automatically"),
  },
];
