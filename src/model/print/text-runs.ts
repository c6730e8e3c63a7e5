import { lookup } from "@model/data";
import { type CaseLanguage, caseLanguageIn } from "@model/document/case-language";
import { colorToHex6, pdfRevisionPageColors } from "@model/document/colors";
import type { ElementFormat } from "@model/document/element-kinds";
import { inCapitals } from "@model/document/letter-case";
import type { Paragraph } from "@model/document/paragraph";
import { type Marks, markSegments, type RichText } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import type { ExportRequest } from "@model/files/export-form";
import type { Run, RunStyle } from "./sheets";

const authorColors = new Map([
  ["blue", "#0481FF"],
  ["red", "#F30A0A"],
  ["green", "#159700"],
  ["magenta", "#CC00AB"],
  ["purple", "#4F00D0"],
  ["brown", "#9B5D00"],
  ["teal", "#00A6A6"],
  ["taupe", "#968F84"],
]);
const revisionInks = new Map(Object.entries(pdfRevisionPageColors).map(([name, { text }]) => [name, text]));

const LINK = "#0000FF";
const DELETED = { color: "#BA5B62", background: "#FCDDDC", strike: true };

const nameOfColor = (color: unknown): string => String(color).replace(":", "");

/** What decides the look of a paragraph's text beside its marks. */
export type Look = {
  readonly paragraph: Paragraph;
  readonly format: ElementFormat;
  readonly language: CaseLanguage;
  readonly settings: ExportRequest;
  /** Of a highlighted character's speech. */
  readonly background?: string | undefined;
};

function changeColor(marks: Marks, { paragraph, settings }: Look): string | undefined {
  const inserted = marks.ins || paragraph.ins;
  const mode = settings["change-colors"] ?? ":by-revision";
  if (!(inserted || marks.forcemark) || marks["un-changemark"] || paragraph["un-marked?"]) return undefined;
  if (mode === ":hide" || mode === ":none") return undefined;
  if (mode === ":by-blue" || mode === ":by-type")
    return revisionInks.get(mode === ":by-blue" ? "blue" : "green");
  const revision = nameOfColor(
    typeof inserted === "string" ? inserted : (settings["revision-color"] ?? "blue"),
  );
  if (revision === "white" || revision === "no-show") return undefined;
  if (mode !== ":by-author") return revisionInks.get(revision) ?? revisionInks.get("blue");
  const author = [marks.by, marks.forcemark, marks["pasted-by"]].find((each) => typeof each === "string");
  const color = lookup(settings["collab-colors"], author ?? "owner") ?? "blue";
  return authorColors.get(nameOfColor(color)) ?? authorColors.get("teal");
}

function styleOf(marks: Marks, format: ElementFormat, look: Look): RunStyle {
  const link = safeLink(marks.link);
  const highlight = marks.highlight === true ? "yellow" : marks.highlight;
  return {
    bold: Boolean(format["bold?"] || marks.b),
    italic: Boolean(format["italic?"] || marks.i),
    underline: Boolean(format["underline?"] || marks.u || link),
    strike: Boolean(format["strike?"] || marks.s),
    color: link
      ? LINK
      : (changeColor(marks, look) ?? colorToHex6(marks["text-color"] ?? format["text-color"])),
    background: colorToHex6(highlight, 10) ?? look.background,
    link,
    ...((marks.del || look.paragraph.del) && DELETED),
  };
}

/** The runs of one line. Capitals are made after the cutting, since they may be longer: "ß" becomes "SS". */
export function textRuns(line: RichText, look: Look): Run[] {
  const format = look.paragraph["formatted?"] ? {} : look.format;
  const end = line.t.trimEnd().length;
  return markSegments((whole, marks, [start]) => {
    const text = whole.slice(0, Math.max(0, end - start));
    const isUpper = format["upper-case?"] || marks["upper-case"];
    const shown = isUpper ? inCapitals(text, caseLanguageIn(look.paragraph, look.language)) : text;
    return { ...styleOf(marks, format, look), text: shown };
  }, line).filter(({ text }) => text !== "");
}
