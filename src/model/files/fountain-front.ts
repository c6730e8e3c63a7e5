// The title page of a screenplay in its text form.
import type { Marks } from "@model/document/rich-text";
import { type Front, frontAsTyped, type PrintFacts } from "@model/print/templates";
import { richTextToMarkdown } from "./inline-writer";

type Entry = readonly [key: string, ...values: readonly string[]];

const written = (text: string | null | undefined, marks: Marks = {}): string =>
  richTextToMarkdown({ t: text?.trim() ?? "" }, marks, String, { isScreenplay: true });

/** Ends with the empty line that parts it from the text. Nothing for a script without any of it. */
export function fountainTitlePage(
  { title, subtitle, "written-by": authors, info }: PrintFacts["script"],
  { words, fill }: Front = frontAsTyped,
): string {
  const page = info?.["title-page"];
  const looksOf = (line: "title" | "subtitle"): Marks => ({
    b: page?.[`${line}/bold?`] || null,
    u: page?.[`${line}/underline?`] || null,
  });
  const entries: readonly Entry[] = [
    ["Title", written(title, looksOf("title")), written(subtitle, looksOf("subtitle"))],
    ["Credit", written(authors) && written(info?.["written-by"] ?? words["written-by"])],
    ["Author", written(authors)],
    ["Source", written(fill(page?.source?.t))],
    ["Notes", written(fill(page?.["contact-left"]?.t))],
    ["Contact", written(fill(page?.contact?.t))],
  ];
  const lines = entries.flatMap(([key, ...values]) => {
    const given = values.flatMap((value) => value.split("\n").flatMap((line) => line.trim() || []));
    return given.length > 1
      ? [`${key}:`, ...given.map((line) => `    ${line}`)]
      : given.map((line) => `${key}: ${line}`);
  });
  return lines.length > 0 ? `${lines.join("\n")}\n\n` : "";
}
