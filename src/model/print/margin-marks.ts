import type { Paragraph } from "@model/document/paragraph";
import { type RichText, revisionMarksInRange } from "@model/document/rich-text";
import type { ExportRequest } from "@model/files/export-form";

/** By the changes on a line: the sign without a mark for moves, with "~" and with "*". */
const signs: Readonly<Record<string, readonly [string, string, string]>> = {
  ins: ["+", "+", "+"],
  del: ["-", "-", "-"],
  "del ins": ["*", "*", "*"],
  "ins mov": ["+", "~*", "*"],
  "forcemark mov": ["*", "*", "*"],
  "forcemark ins mov": ["*", "*", "*"],
  forcemark: ["*", "*", "*"],
  mov: ["", "~", "*"],
};

function lineMark(texts: readonly RichText[], paragraph: Paragraph, settings: ExportRequest): string {
  const changes = new Set(texts.flatMap(({ t, ms }) => [...revisionMarksInRange(ms, 0, t.length)]));
  if (paragraph.mov) changes.add("mov");
  if (settings["simple-marks?"]) return changes.size > 0 ? "*" : "";
  const column = ["~", "*"].indexOf(settings["mov-mark"] ?? "") + 1;
  return signs[[...changes].sort().join(" ")]?.[column] ?? "";
}

/** The sign in the right margin for each row of a paragraph; a row has a text for each column. */
export function marginMarks(
  paragraph: Paragraph,
  rows: readonly (readonly RichText[])[],
  settings: ExportRequest,
): readonly string[] {
  if (!settings["revision-indicators?"] || settings["unmark-ins?"] || paragraph["un-marked?"]) return [];
  if (paragraph.ins || paragraph.del) {
    const sign = settings["simple-marks?"] ? "*" : paragraph.ins ? "+" : "-";
    return rows.map(() => sign);
  }
  const marks = rows.map((texts) => lineMark(texts, paragraph, settings));
  if (paragraph["edited?"] && !marks.some(Boolean)) marks[0] = "*";
  const last = marks.at(-1) ?? "";
  if (paragraph["del-after?"] && !last.includes("*")) marks[marks.length - 1] = `${last}*`;
  return marks;
}
