// The title page of a screenplay in its text form.
import type { PrintFacts } from "@model/print/templates";
import { escapedInScreenplay } from "./markdown-inline";

type Entry = readonly [key: string, ...values: readonly string[]];

const plain = (text: string | null | undefined): string => escapedInScreenplay(text?.trim() ?? "");

function styled(text: string | null | undefined, isBold: unknown, isUnderlined: unknown): string {
  const words = plain(text);
  const bold = isBold && words ? `**${words}**` : words;
  return isUnderlined && words ? `_${bold}_` : bold;
}

/** Ends with the empty line that parts it from the text. Nothing for a script without any of it. */
export function fountainTitlePage({ title, subtitle, "written-by": authors, info }: PrintFacts["script"]) {
  const page = info?.["title-page"];
  const entries: readonly Entry[] = [
    [
      "Title",
      styled(title, page?.["title/bold?"], page?.["title/underline?"]),
      styled(subtitle, page?.["subtitle/bold?"], page?.["subtitle/underline?"]),
    ],
    ["Credit", plain(authors) && plain(info?.["written-by"] ?? "Written by")],
    ["Author", plain(authors)],
    ["Source", plain(page?.source?.t)],
    ["Notes", plain(page?.["contact-left"]?.t)],
    ["Contact", plain(page?.contact?.t)],
  ];
  const lines = entries.flatMap(([key, ...values]) => {
    const given = values.flatMap((value) => value.split("\n").flatMap((line) => line.trim() || []));
    return given.length > 1
      ? [`${key}:`, ...given.map((line) => `    ${line}`)]
      : given.map((line) => `${key}: ${line}`);
  });
  return lines.length > 0 ? `${lines.join("\n")}\n\n` : "";
}
