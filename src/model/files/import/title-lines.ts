import type { Alignment } from "@model/document/element-kinds";
import type { ReadFile } from "./read-file";

export type TitleLine = {
  readonly text: string;
  readonly align: Alignment;
  readonly "bold?"?: boolean;
  readonly "underline?"?: boolean;
};

const BY = "by|von|par|por|d[eia]";

/** What a credit is for. Other words before "by" may be those of a title, such as "Stand By". */
const WORK =
  "written|screenplay|teleplay|script|created|écrit|scénario|film|geschrieben|(?:dreh)?buch|escrito|gui[oó]n|scritto|(?:soggetto e )?sceneggiatura|diretto";

/** "Written by", alone or with the names after it. */
const CREDIT = new RegExp(
  `^((?:[\\p{L}&,]+ ){0,4}?(?:${BY})|(?:${WORK}|senaryo)(?=:)|yazan|senaryo):?(?:\\s+(.+))?$`,
  "iu",
);
const SURE_CREDIT = new RegExp(`^(?:(?:\\p{L}{1,3} )?(?:${WORK})(?: .*)?|by|yazan|senaryo)$`, "iu");

export function creditOf(text: string): readonly [credit: string, names: string] | undefined {
  const [, credit, names = ""] = CREDIT.exec(text) ?? [];
  // "de" may stand between two lines of a title.
  const isAbout = (names !== "" || /d[eia]$/i.test(credit ?? "")) && !SURE_CREDIT.test(credit ?? "");
  return credit === undefined || isAbout ? undefined : [credit, names];
}

export const SENTENCE_END = /[.!?…]["”»]?$/;

/** Whether a page has more sentences than a title page. Below a credit there may be some about rights. */
export function readsAsText(lines: readonly string[]): boolean {
  const sentences = lines.filter((line) => SENTENCE_END.test(line) && line.split(/\s+/).length > 4);
  return sentences.length > (lines.some((line) => creditOf(line)) ? 3 : 1);
}

const box = (lines: readonly TitleLine[]) => {
  const t = lines
    .map(({ text }) => text)
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
  return t ? { t } : null;
};

/** The lines of a title page from top to bottom, empty ones too. Every word goes into one of its fields. */
export function readTitlePage(given: readonly TitleLine[]): Pick<ReadFile, "fields" | "info"> {
  const lines = given.map((line) => ({ ...line, text: line.text.trim() }));
  const isCentred = lines.some(({ align, text }) => align === ":center" && text);
  const rest = lines.filter(({ align, text }) => !isCentred || align === ":center" || !text);
  /** Takes the next lines that stand together, up to a credit or what else isn't one of them. */
  const takeBlock = (other = /^$/): TitleLine[] => {
    while (rest[0]?.text === "") rest.shift();
    const end = rest.findIndex(({ text }) => other.test(text) || creditOf(text));
    return rest.splice(0, end < 0 ? rest.length : end);
  };
  const joined = (block: readonly TitleLine[], separator = " ") =>
    block.map(({ text }) => text).join(separator);

  while (rest[0]?.text === "") rest.shift();
  const isUntitled = creditOf(rest[0]?.text ?? "")?.[1] === "" && SURE_CREDIT.test(rest[0]!.text);
  const title = isUntitled ? [] : [...rest.splice(0, 1), ...(rest[0]?.text ? takeBlock() : [])];
  const hasCredit = rest.some(({ text }) => creditOf(text));
  const gap = rest.findIndex(({ text }) => text);
  const subtitle = hasCredit || gap <= 2 ? takeBlock() : [];
  const creditAt = rest.findIndex(({ text }) => creditOf(text));
  const before = creditAt < 0 ? [] : rest.splice(0, creditAt);
  const [credit, names] = (creditAt < 0 ? undefined : creditOf(rest.shift()!.text)) ?? [];
  const authors = credit === undefined ? "" : names || joined(takeBlock(/^$|\d/), ", ");
  const beside = (align: Alignment) => box(isCentred ? lines.filter((line) => line.align === align) : []);
  return {
    fields: { title: joined(title), subtitle: joined(subtitle), "written-by": authors },
    info: {
      ...(credit && { "written-by": credit }),
      "title-page": {
        "title/bold?": title[0]?.["bold?"] ?? null,
        "title/underline?": title[0]?.["underline?"] ?? null,
        "subtitle/bold?": subtitle[0]?.["bold?"] ?? null,
        "subtitle/underline?": subtitle[0]?.["underline?"] ?? null,
        source: box([...before, ...rest]),
        "contact-left": beside(":left"),
        contact: beside(":right"),
      },
    },
  };
}
