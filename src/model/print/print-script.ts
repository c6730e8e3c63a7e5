import { lookup } from "@model/data";
import { pageNumbersAt } from "@model/document/analysis/page-label";
import type { Document } from "@model/document/paragraph";
import { nameAmong } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import type { ExportRequest } from "@model/files/export-form";
import { numberThreads, type PrintedThread, threadNumberItems, threadSheets } from "./comment-pages";
import { withEndnotes } from "./endnotes";
import { hasForcedMark, type LaidPage, type Layout, layOutPages, type PlacedRow } from "./lay-out-pages";
import { framedSheet, pageLabel } from "./page-frame";
import { printedDocument, withoutChangeMarks } from "./printed-document";
import { NoPagesError, type Print, type Sheet } from "./sheets";
import type { PrintFacts } from "./templates";
import { titleSheets } from "./title-page";

export type ScriptToPrint = PrintFacts & {
  readonly app: string;
  readonly document: Document;
  /** What the document was before the changes that are marked. */
  readonly base?: Document | undefined;
  /** The document with those changes marked. */
  readonly marked?: Document | undefined;
  readonly threads?: readonly PrintedThread[];
};

/** What a reader sees on each page, by its label. Of header and footer only the number counts: a date is new on all. */
function looksOfPages(document: Document, { app, settings, now, script }: ScriptToPrint) {
  const plain: ExportRequest = { "scene-numbers?": settings["scene-numbers?"] };
  const layout = layOutPages(withoutChangeMarks(printedDocument(document, settings)), app, plain);
  const margins = { "first-header-page": 0, "show-continued?": script.info?.page?.["show-continued?"] };
  const facts = { script: { info: { page: margins } }, settings: plain, now, "revision-name": {} };
  const lookOf = (page: LaidPage) => JSON.stringify(framedSheet(layout, page, facts, () => true));
  return layout.pages.map((page) => [pageLabel(layout, page), lookOf(page)] as const);
}

const isChanged = ({ paragraph }: PlacedRow): boolean =>
  Boolean(paragraph["edited?"] || paragraph.ins || paragraph.mov || paragraph["del-after?"]);

function revisedPages({ pages }: Layout, script: ScriptToPrint): readonly LaidPage[] {
  if (!script.base)
    return pages.filter(({ rows }) => rows.some((row) => hasForcedMark(row) || isChanged(row)));
  const before = new Map(looksOfPages(script.base, script));
  const differs = looksOfPages(script.document, script).map(([label, look]) => before.get(label) !== look);
  return pages.filter(
    // Of a last page that was emptied only the marks are left.
    ({ index, rows }) => (differs[index] ?? rows.some(isChanged)) || rows.some(hasForcedMark),
  );
}

const LACKS_SCENES = "these scenes are not in the script.";

type Area = {
  readonly pages: readonly LaidPage[];
  readonly isShown?: (row: PlacedRow) => boolean;
  /** Why it may have no pages. */
  readonly lack: string;
};

function sides({ pages }: Layout, sceneIds: Iterable<string> | undefined, lack: string): Required<Area> {
  const wanted = new Set(sceneIds);
  const isShown = (row: PlacedRow) => wanted.has(row["scene-id"] ?? "");
  // Nobody needs a page for the way out of a scene, which may stand behind the end of the act.
  const isNeeded = (row: PlacedRow) => isShown(row) && row.paragraph.kind !== ":transition";
  return { pages: pages.filter(({ rows }) => rows.some(isNeeded)), isShown, lack };
}

function areaOf(layout: Layout, script: ScriptToPrint): Area {
  const { settings } = script;
  switch (settings["export-area"]) {
    case "pages": {
      const { "pages-from": from, "pages-to": to } = settings;
      const pages = layout.pages.filter(({ index }) => {
        const numbers = pageNumbersAt(layout.analysis, index, script.script.info?.page);
        return numbers && numbers[0] <= (to ?? Infinity) && numbers[1] >= (from ?? 1);
      });
      return { pages, lack: "the script ends before this range." };
    }
    case "sides": {
      const { characters } = layout.analysis;
      const report = lookup(
        characters,
        nameAmong(characters, settings.character?.trim().toLowerCase() ?? ""),
      );
      return sides(layout, report?.["scene-ids"], "this character speaks in no scene.");
    }
    case "schedule-scenes-sides":
      return sides(layout, settings["scene-ids"], LACKS_SCENES);
    case "revisions":
      return { pages: revisedPages(layout, script), lack: "no page has been revised." };
    default:
      return { pages: layout.pages, lack: "the script is empty." };
  }
}

/** Throws a `NoPagesError` when the area that the settings name is empty. */
export function printScript(script: ScriptToPrint): Print {
  const { app } = script;
  const settings = { ...script.settings, "revision-color": script["revision-name"].color };
  const printedThreads = settings["comments?"] ? (script.threads ?? []) : [];
  const commentedIds = new Set(printedThreads.map((thread) => thread["paragraph-id"]));
  const document = printedDocument(script.marked ?? script.document, settings, commentedIds);
  const layout = layOutPages(
    app === "plumetta" ? withEndnotes(document, settings.words) : document,
    app,
    settings,
  );
  const { pages, isShown = () => true, lack } = areaOf(layout, script);
  if (pages.length === 0) throw new NoPagesError(lack);
  const threads = numberThreads(pages, printedThreads).filter(({ anchor }) => anchor && isShown(anchor.row));
  const numbered = threads.map((thread, index) => ({ ...thread, number: index + 1 }));
  const body = pages.map(
    (page): Sheet => [
      ...framedSheet(layout, page, script, isShown),
      ...threadNumberItems(layout, page, numbered),
    ],
  );
  return {
    title: script.script.title ?? "",
    paper: layout.paper,
    sheets: [
      ...(settings["title-page?"] ? titleSheets(layout.paper, script, layout.format.language) : []),
      ...body,
      ...threadSheets(layout, numbered, script),
    ],
  };
}

/** Scene after scene in the given order, each from its own version of its own script. */
export function printSceneSides(
  title: string,
  scenes: readonly (readonly [ScriptToPrint, ParagraphId])[],
): Print {
  const layouts = new Map<ScriptToPrint, Layout>();
  const sheets = scenes.flatMap(([script, id]) => {
    const layout = layouts.get(script) ?? layOutPages(script.document, script.app, script.settings);
    layouts.set(script, layout);
    const { pages, isShown } = sides(layout, [id], LACKS_SCENES);
    return pages.map((page) => framedSheet(layout, page, script, isShown));
  });
  const [paper] = Array.from(layouts.values(), (layout) => layout.paper).sort((a, b) => b.height - a.height);
  if (!paper || sheets.length === 0) throw new NoPagesError(LACKS_SCENES);
  return { title, paper, sheets };
}
