import { type CaseLanguage, caseLanguage } from "@model/document/case-language";
import { colorToHex6 } from "@model/document/colors";
import { inCapitals } from "@model/document/letter-case";
import type { Document } from "@model/document/paragraph";
import { filledSections, type OutlineEntry, outlineData, wholeOutline } from "@model/files/outline-data";
import { Flow } from "./flow";
import { printAnalysis, printFormat } from "./lay-out-pages";
import { CHAR, LINE, NoPagesError, type Print, paperOf } from "./sheets";
import type { PrintFacts } from "./templates";

const GREY = "#616973";
const SWATCH = 8;

function writeEntry(flow: Flow, entry: OutlineEntry, language: CaseLanguage): void {
  const { act, sequence, title, description, facts, colors } = entry;
  flow.skip(1);
  flow.keep(act || sequence ? 6 : 3);
  for (const heading of [act && inCapitals(act, language), sequence]) {
    if (!heading) continue;
    flow.text(heading, { underline: true });
    flow.skip(1);
  }
  if (title) flow.text(title, { bold: true });
  if (description) flow.text(description);
  for (const fact of facts) flow.text(fact, { color: GREY });
  for (const { name, color } of colors) {
    flow.keep(1);
    const swatch = { x: flow.paper.left, y: flow.y + (LINE - SWATCH) / 2, width: CHAR, height: SWATCH };
    flow.put({ kind: "box", ...swatch, color: colorToHex6(color, 50) ?? GREY });
    flow.text(name, { indent: 2, color: GREY });
  }
}

/** A season outline has no pages to name. */
export const outlineSource = (document: Document, app: string, info: PrintFacts["script"]["info"]) =>
  info?.["bible?"]
    ? { document }
    : { document, analysis: printAnalysis(document, app), "page-settings": info?.page };

export function printOutline(document: Document, app: string, { script, settings }: PrintFacts): Print {
  const source = outlineSource(document, app, script.info);
  const language = caseLanguage(source);
  const form = settings["export-settings"] ?? wholeOutline;
  const sections = filledSections(outlineData(source, form, Boolean(settings["export-inbox-beats?"])));
  if (sections.length === 0) throw new NoPagesError("the chosen parts of the outline are empty.");
  const flow = new Flow(paperOf(printFormat(document, app)));
  const title = script.title?.trim();
  flow.text(title ? inCapitals(title, language) : "UNTITLED", { bold: true, align: ":center" });
  for (const [name, entries] of sections) {
    flow.skip(2);
    flow.keep(8);
    flow.text(name.toUpperCase(), { bold: true, underline: true });
    for (const entry of entries) writeEntry(flow, entry, language);
  }
  return { title: script.title ?? "", paper: flow.paper, sheets: flow.sheets };
}
