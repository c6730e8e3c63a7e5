// What surrounds the rows of a page: header, footer, and the signs that a scene or a speech goes on.
import { lookup } from "@model/data";
import { firstPageLabel } from "@model/document/analysis/analysis-readers";
import { isRightToLeft } from "@model/document/direction";
import { marginSections, placeSections, sectionNames } from "@model/document/lines/headers-footers";
import { seamNumbers } from "@model/document/lines/page-seams";
import { type NumberRecord, paragraphById } from "@model/document/paragraph";
import { formatSceneNumber, sceneNumberIn } from "@model/document/screenplay/scene-number";
import { scriptLanguage } from "@model/document/script-language";
import { scriptWords } from "@model/document/script-words";
import { type LaidPage, type Layout, type PlacedRow, sceneNumberItems } from "./lay-out-pages";
import { CHAR, fullLine, LINE, type PrintedItem, type Sheet, templateStyle } from "./sheets";
import { fillTemplate, type PrintFacts } from "./templates";

const isSides = ({ settings }: PrintFacts): boolean => Boolean(settings["export-area"]?.endsWith("sides"));

function seamBefore({ document, analysis }: Layout, page: LaidPage, facts?: PrintFacts) {
  const isLocked = Boolean(document.production?.["page-lock-level"]);
  const seam = page.entry ?? { page: 0, "page*": firstPageLabel(analysis) };
  return seamNumbers(seam, facts?.script.info?.page, isLocked);
}

const numberText = ({ format }: Layout, number: NumberRecord): string =>
  formatSceneNumber({ ...number, "inc-base?": true }, lookup(format.elements, ":scene"));

/** Tells the same page in two versions of a draft. */
export const pageLabel = (layout: Layout, page: LaidPage): string =>
  numberText(layout, { ...seamBefore(layout, page).beginning, missing: 0 });

function marginItems(
  layout: Layout,
  page: LaidPage,
  facts: PrintFacts,
  kind: "header" | "footer",
  y: number,
) {
  const sections = marginSections(facts.script.info?.page, kind);
  const number = numberText(layout, seamBefore(layout, page, facts).beginning);
  // Pages that only moved are sent out with the revision too, and say so.
  const isRevised = facts.settings["export-area"] === "revisions" || undefined;
  const revision = facts["page-revisions"]?.get(page.index) ?? isRevised;
  const character = kind === "header" && isSides(facts) ? facts.settings.character?.toUpperCase() : undefined;
  const filled = sectionNames.map((name) => {
    const text = fillTemplate(sections[name]?.t, facts, { number, revision });
    return name === "right" && character ? `${character} ${text}` : text;
  });
  const [left = "", center = "", right = ""] = filled;
  const placed = placeSections(layout.format.page["max-chars"], left, center, right);
  return placed.flatMap(({ at, width, lines }, index) => {
    const name = sectionNames[index]!;
    // A header grows away from the script.
    const first = kind === "header" ? y - (lines.length - 1) * LINE : y;
    return lines.map(
      (text, row): PrintedItem => ({
        kind: "line",
        x: layout.paper.left + at * CHAR,
        y: first + row * LINE,
        width: width * CHAR,
        runs: [{ ...templateStyle(sections[name]), text }],
        align: `:${name}`,
      }),
    );
  });
}

/** The page with its frame. Rows that aren't shown keep their room. */
export function framedSheet(
  layout: Layout,
  page: LaidPage,
  facts: PrintFacts,
  isShown: (row: PlacedRow) => boolean,
): Sheet {
  const { paper, format, pages } = layout;
  const settings = facts.script.info?.page;
  const [first, last] = [page.rows[0], page.rows.at(-1)];
  const begins = first && isShown(first) ? page.entry : undefined;
  const ends = last && isShown(last) ? pages[page.index + 1]?.entry : undefined;
  const cue = lookup(format.elements, ":character");
  const { more, contd, continued } = scriptWords[scriptLanguage(layout)];
  const items: PrintedItem[] = [];
  const atCue = (y: number, text: string, speaker: string) => {
    const line = fullLine(paper, y, [{ text }]);
    const indent = (cue?.indent ?? 0) * CHAR;
    const isReversed = isRightToLeft(speaker);
    const x = isReversed ? line.x : line.x + indent;
    if (!cue?.["no-break-markers?"])
      items.push({ ...line, x, width: line.width - indent, isRightToLeft: isReversed });
  };

  if (seamBefore(layout, page, facts).hasHeader || isSides(facts))
    items.push(...marginItems(layout, page, facts, "header", paper.top - 3 * LINE));
  if (settings?.["show-continued?"] && begins?.["current-scene-number"]) {
    const y = paper.top - 2 * LINE;
    // As at its heading, a number that isn't assigned yet isn't printed.
    const number = paragraphById(layout, first?.["scene-id"])?.["scene-number"];
    if (number && facts.settings["scene-numbers?"])
      items.push(...sceneNumberItems(layout, sceneNumberIn(layout, number), y));
    items.push(fullLine(paper, y, [{ text: `${continued}:` }]));
  }
  const speaker = begins?.["character-name"];
  if (speaker) atCue(paper.top, `${speaker.trim().toUpperCase()} (${contd})`, speaker);

  items.push(...page.rows.filter(isShown).flatMap((row) => row.items));

  if (last && ends?.["character-name"]) atCue(last.y + LINE, `(${more})`, ends["character-name"]);
  if (settings?.["show-continued?"] && ends?.["current-scene-number"])
    items.push(fullLine(paper, paper.bottom + LINE, [{ text: `(${continued})` }], ":right"));
  const hasRoom = paper.bottom + 4 * LINE <= paper.height;
  if (hasRoom && seamNumbers({ page: page.index + 1 }, settings, false).hasFooter)
    items.push(...marginItems(layout, page, facts, "footer", paper.bottom + 2 * LINE));
  return items;
}
