import type { CaseLanguage } from "@model/document/case-language";
import { inCapitals } from "@model/document/letter-case";
import { sectionWidth } from "@model/document/lines/headers-footers";
import { wrapByChars } from "@model/document/lines/wrap-lines";
import { fileWords } from "@model/files/export-form";
import { Flow } from "./flow";
import { CHAR, fullLine, LINE, type Paper, type RunStyle, type Sheet, templateStyle } from "./sheets";
import { fillTemplate, type PrintFacts } from "./templates";

const PICTURE = 96;

/** Side by side at the foot of the page, both ending on the same line. */
function writeContacts(flow: Flow, facts: PrintFacts): void {
  const page = facts.script.info?.["title-page"];
  const templates = [page?.["contact-left"], page?.contact];
  const texts = templates.map((template) => fillTemplate(template?.t, facts).trim());
  const [left = 0, right = 0] = texts.map(sectionWidth);
  const fits = left === 0 || right === 0 || left + right < flow.columns;
  const columns = texts.map((text) =>
    text ? wrapByChars(text, fits ? flow.columns : Math.floor(flow.columns / 2) - 1) : [],
  );
  const rows = Math.max(...columns.map(({ length }) => length));
  flow.y = Math.max(flow.y + LINE, flow.paper.bottom - rows * LINE);
  for (let row = 0; row < rows; row++) {
    flow.keep(1);
    for (const [side, lines] of columns.entries()) {
      const text = lines[row - rows + lines.length]?.trim();
      if (!text) continue;
      const runs = [{ ...templateStyle(templates[side]), text }];
      const line = fullLine(flow.paper, flow.y, runs, side === 0 ? ":left" : ":right");
      // As wide as its text, or what is read from the right would go over to the other one.
      flow.put(side === 0 ? { ...line, width: sectionWidth(text) * CHAR } : line);
    }
    flow.y += LINE;
  }
}

export function titleSheets(paper: Paper, facts: PrintFacts, language: CaseLanguage): readonly Sheet[] {
  const { title, subtitle, "written-by": authors, info } = facts.script;
  const page = info?.["title-page"] ?? {};
  const words = facts.settings.words ?? fileWords;
  const flow = new Flow(paper);
  const centred = (text: string, linesAbove: number, style: RunStyle = {}) => {
    flow.y += linesAbove * LINE;
    flow.text(text.trim(), { ...style, align: ":center" });
  };
  const styleOf = (name: "title" | "subtitle") =>
    templateStyle({ "bold?": page[`${name}/bold?`], "underline?": page[`${name}/underline?`] });

  const id = page["image-id"];
  const x = (paper.width - PICTURE) / 2;
  if (id) flow.put({ kind: "picture", id, x, y: 9 * LINE, width: PICTURE, height: PICTURE });
  const shown = title?.trim() ? inCapitals(title, language) : words.untitled.toUpperCase();
  centred(shown, 13, styleOf("title"));
  centred(subtitle ?? "", 2, styleOf("subtitle"));
  if (authors?.trim()) {
    const hasSubtitle = Boolean(subtitle?.trim());
    centred(info?.["written-by"] ?? words["written-by"], hasSubtitle ? 2 : 1);
    centred(authors, hasSubtitle ? 1 : 2);
  }
  centred(fillTemplate(page.source?.t, facts), 4, templateStyle(page.source));
  writeContacts(flow, facts);
  return flow.sheets;
}
