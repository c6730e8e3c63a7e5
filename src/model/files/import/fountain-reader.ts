/*
 * Reads a script typed in Fountain into paragraphs, title page data and the words that are not
 * printed. One array of lines passes through the steps: notes and cut passages are taken out
 * first, then the title page comes off the front, and the body is read from what remains, so these
 * steps can't change places. Cut passages leave NUL marks behind, by which the later steps tell a
 * cut from an empty line. One `unprinted` collector goes along and is read at the end. In the body
 * a line gets its kind from its signs, its capitals and its neighbours, and a speech lasts until
 * an empty line.
 */
import type { Keyword } from "@model/data";
import type { ElementFormat } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { layMarks } from "@model/document/rich-text";
import { isDialoguePart, makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import { fountainToRichText } from "../markdown-inline";
import { CENTRED, IMAGE, markdownImage } from "../markdown-reader";
import {
  isFirstTransition,
  isHeadingInCapitals,
  isParenthetical,
  isPlainCapitals,
  isSceneLine,
  isTransitionLine,
  TITLE_KEY,
} from "../screenplay-lines";
import { withoutAppendix } from "./own-appendix";
import { type ReadFile, unprintedWords } from "./read-file";
import { withoutNumber } from "./scene-numbers";

type Unprinted = ReturnType<typeof unprintedWords>;

/** Where the next note begins, the one before was never closed: it is text, or all between them would go. */
const ASIDES = /(?<!\\)\[\[(?!\[)((?:(?!\[\[)[\s\S])*?)\]\]|\/\*([\s\S]*?)\*\//g;
/**
 * The input loses this character before any mark is set, so a NUL found later stands for something
 * that was taken out.
 */
const CUT = "\0";
/** The line of a cut passage: it parts what stands around it, but no speech. */
const GAP = "\0\0";

/**
 * "INT. MILL #12#" gives "12", and the match begins at the space, so cutting there leaves "INT.
 * MILL". A closing sign behind a backslash does not count.
 */
const NUMBER_BEHIND = /\s*#([^#]*[^#\\])#$/;

/** The text without notes and cut passages. A line that held only notes goes, or it would end its speech. */
function withoutAsides(text: string, unprinted: Unprinted): string[] {
  const headings = Array.from(text.matchAll(/^[ \t]*(\S.*)/gm)).filter(([, line = ""]) => isSceneLine(line));
  // Index of the heading above the current aside; -1 is the text before the first one. `replace`
  // meets the asides in their order, so this never has to go back.
  let scene = -1;
  const rest = text.replace(
    ASIDES,
    (_, note: string | undefined, cut: string | undefined, offset: number) => {
      while (headings[scene + 1] && headings[scene + 1]!.index < offset) scene++;
      // The heading comes from the uncut text, so its own asides and its number have to go before
      // it can name the scene.
      unprinted.add(
        headings[scene]?.[1]?.replace(ASIDES, "").trim().replace(NUMBER_BEHIND, ""),
        note ?? cut ?? "",
      );
      return cut === undefined ? CUT : GAP;
    },
  );
  return rest.split("\n").flatMap((line) => {
    // "a [[note]] b" is "a \0 b" here: the mark goes together with one of its two spaces, and one
    // stays between the words.
    const kept = line.replace(/ \0+(?= )|\0/g, "");
    if (line.trim() === GAP) return [GAP];
    // An empty line that was typed equals `kept` and stays, since readBody needs it to end a
    // speech.
    return kept !== line && kept.trim() === "" ? [] : [kept];
  });
}

/** Takes the title page off the beginning of the lines. */
function takeTitlePage(lines: string[], unprinted: Unprinted): Pick<ReadFile, "fields" | "info"> {
  // This and the splice below change the caller's array: what they leave in `lines` is the body.
  while (lines[0]?.trim() === "" || lines[0] === GAP) lines.shift();
  if (!TITLE_KEY.test(lines[0] ?? "")) return {};
  // Not everybody leaves a line empty below it.
  const isText = (line: string) => /^\S/.test(line) && (isHeadingInCapitals(line) || isFirstTransition(line));
  const end = lines.findIndex((line) => line.trim() === "" || isText(line));
  let entries: { key: string; values: string[] }[] = [];
  for (const line of lines.splice(0, end < 0 ? lines.length : end)) {
    if (line === GAP) continue;
    // "Credit: by" starts an entry. A line without a key is itself a value of the entry above, and
    // so is an indented one with a colon, since a key has to begin at the margin.
    const [, key, value = line] = /^(\S[^:]*):(.*)$/.exec(line) ?? [];
    if (key) entries.push({ key, values: [] });
    if (value.trim()) entries.at(-1)?.values.push(value.trim());
  }
  // Removes what it finds from `entries`, so whatever no call has asked for is left over for
  // `unprinted`.
  const take = (name: RegExp) => {
    const taken = entries.filter(({ key }) => name.test(key));
    entries = entries.filter((entry) => !taken.includes(entry));
    return taken.flatMap(({ values }) => values.map(fountainToRichText));
  };
  const texts = (name: RegExp) => take(name).map(({ t }) => t);
  // Further title lines go before the subtitle. Without any title the first subtitle line becomes
  // the title.
  const [title, ...under] = [...take(/^title$/i), ...take(/^subtitle$/i)];
  const subtitle = under.map(({ t }) => t).join(" ");
  const [credit, authors] = [texts(/^credit$/i).join(" "), texts(/^authors?$/i).join(", ")];
  const [source, contact] = [texts(/^source$/i).join("\n"), texts(/^contact$/i).join("\n")];
  const beside = texts(/^(?:notes|(?:draft ?)?date|copyright|revisions?)$/i).join("\n");
  for (const { key, values } of entries) unprinted.add(undefined, `${key}: ${values.join("\n")}`);
  const [{ b, u } = {}, below = {}] = [title, under[0]].map((line) => line?.ms?.[0]?.marks);
  return {
    fields: { title: title?.t, subtitle, "written-by": authors },
    info: {
      ...(credit && { "written-by": credit }),
      "title-page": {
        "title/bold?": b ?? null,
        "title/underline?": u ?? null,
        "subtitle/bold?": below.b ?? null,
        "subtitle/underline?": below.u ?? null,
        source: { t: source },
        "contact-left": { t: beside },
        contact: { t: contact },
      },
    },
  };
}

function paragraphOf(kind: Keyword, text: string, given: ElementFormat = {}): Paragraph {
  const centred = CENTRED.exec(text)?.[1]?.trim();
  // Centring is spread last, so it wins over an alignment in `given`.
  const format = { ...given, ...(centred !== undefined && { align: ":center" as const }) };
  const content = fountainToRichText(centred ?? text);
  return newParagraph(kind, { content, ...(Object.keys(format).length > 0 && { format }) });
}

function lyricOf(kind: Keyword, line: string, format?: ElementFormat): Paragraph {
  const paragraph = paragraphOf(kind, line.slice(1).trim(), format);
  const { content = { t: "" } } = paragraph;
  return { ...paragraph, content: layMarks(content, [0, content.t.length], { i: true }) };
}

/** A number before a forced heading is a part of it: ".2001", ".10 DOWNING STREET". */
function sceneOf(heading: string, isForced: boolean): Paragraph {
  const numbered = NUMBER_BEHIND.exec(heading);
  // Without a number behind, the index is undefined and the whole heading stays. With one, a
  // number at the front is left in the text, as withoutNumber is not reached.
  const scene = paragraphOf(":scene", heading.slice(0, numbered?.index));
  if (numbered) return { ...scene, "scene-number": parseNumberText(numbered[1]!) };
  return isForced ? scene : { ...scene, ...withoutNumber(scene.content!) };
}

function spokenParagraph(line: string): Paragraph {
  if (line.startsWith("~")) return lyricOf(":dialogue", line);
  const isAside = !line.startsWith("\\") && isParenthetical(fountainToRichText(line).t);
  return paragraphOf(isAside ? ":parens" : ":dialogue", line);
}

type Surroundings = {
  readonly isFirst: boolean;
  readonly isLast: boolean;
  /** A cut passage follows, and then perhaps more. */
  readonly isBeforeGap: boolean;
  readonly startsPage: boolean;
};

/** A line outside a speech. `isFirst` and `isLast` tell its place in the lines that stand together. */
function lineParagraph(raw: string, { isFirst, isLast, isBeforeGap, startsPage }: Surroundings): Paragraph {
  const line = raw.trim();
  // The later lines of a group get no space above them.
  const close = isFirst ? {} : { top: 0 };
  const image = IMAGE.exec(line);
  if (image?.[0] === line) return markdownImage(image);
  const act = /^>_((?:\\_|[^_\p{Ll}])*)_<$/u.exec(line)?.[1]?.trim();
  // The order decides here: "!!" also begins with "!", and both ">_ACT ONE_<" and centred lines
  // begin with ">", so the narrower sign has to be tested first. Guesses from capitals come after
  // the signs.
  if (line.startsWith("!!")) return paragraphOf(":shot", line.slice(2));
  if (line.startsWith("!")) return paragraphOf(":action", line.slice(1), close);
  if (line.startsWith("@")) return paragraphOf(":character", line.slice(1).trim());
  if (line.startsWith("~")) return lyricOf(":action", line, close);
  if (/^\.(?!\.)/.test(line) && isFirst) return sceneOf(line.slice(1).trim(), true);
  if (act !== undefined && isFirst && isLast) return paragraphOf(startsPage ? ":start-act" : ":end-act", act);
  if (CENTRED.test(line)) return paragraphOf(":action", line, close);
  if (line.startsWith(">")) return paragraphOf(":transition", line.slice(1).trim());
  if (isFirst && isSceneLine(line)) return sceneOf(line, false);
  if (isFirst && (isLast || isBeforeGap) && isTransitionLine(line)) return paragraphOf(":transition", line);
  // "ANN" with words below it is a name; "THE CLOCKS" with nothing below it is a shot.
  if (isFirst && isPlainCapitals(line)) return paragraphOf(isLast ? ":shot" : ":character", line);
  return paragraphOf(":action", line, close);
}

/** Joins the last speech with the one before it, if there is one. */
function joinDual(paragraphs: Paragraph[]): void {
  const cueBefore = (end: number) => {
    let at = end - 1;
    while (paragraphs[at] && isDialoguePart(paragraphs[at]!)) at--;
    return paragraphs[at]?.kind === ":character" ? at : -1;
  };
  const start = cueBefore(cueBefore(paragraphs.length));
  const [dual, replaced] = (start >= 0 && makeDualDialogue(paragraphs.slice(start))) || [];
  // Read before the splice, which replaces the name that may carry a page break.
  const format = paragraphs[start]?.format;
  if (dual && replaced && replaced.length > 1)
    paragraphs.splice(start, replaced.length, { ...dual, ...(format && { format }) });
}

type Options = {
  /** In a Markdown file a line after "#" is a heading of the text, and no note for its writer. */
  readonly isMarkdown?: boolean;
};

function readBody(lines: readonly string[], unprinted: Unprinted, { isMarkdown }: Options): Paragraph[] {
  const paragraphs: Paragraph[] = [];
  let [isFirst, startsPage] = [true, false];
  let speech: "single" | "dual" | undefined;
  let scene: string | undefined;
  const add = (paragraph: Paragraph) => {
    // A break waits through empty lines and notes for the next paragraph. The first paragraph and
    // the start of an act use it up without being marked.
    const isBreak = startsPage && paragraphs.length > 0 && paragraph.kind !== ":start-act";
    paragraphs.push(
      isBreak ? { ...paragraph, format: { ...paragraph.format, "page-break?": true } } : paragraph,
    );
    [isFirst, startsPage] = [false, false];
  };
  // One step past the end reads as an empty line, which closes the last speech and joins it if it
  // is dual.
  for (let index = 0; index <= lines.length; index++) {
    const raw = lines[index] ?? "";
    const line = raw.trim();
    if (raw === GAP) isFirst ||= !speech;
    else if (/^={3,}$/.test(line)) startsPage = true;
    else if (line === "" && !(speech && raw === "  ")) {
      // Only now is the second speech complete.
      if (speech === "dual") joinDual(paragraphs);
      [isFirst, speech] = [true, undefined];
    } else if (speech) add(spokenParagraph(line));
    else if (isMarkdown && /^#+\s/.test(line)) {
      const heading = line.replace(/^#+\s+|\s+#+$/g, "");
      add(lineParagraph(heading, { isFirst: true, isLast: true, isBeforeGap: false, startsPage }));
      // `add` has just cleared this, but the line below a heading begins a new group.
      isFirst = true;
    } else if (/^[#=]/.test(line))
      unprinted.add(line.startsWith("=") ? scene : undefined, line.replace(/^[#=]+\s*/, ""));
    else {
      const isBeforeGap = lines[index + 1] === GAP;
      // Looks past one cut passage, so a name keeps the speech behind it.
      const next = lines[index + (isBeforeGap ? 2 : 1)] ?? "";
      const around = { isFirst, isLast: next.trim() === "" && next !== "  ", isBeforeGap, startsPage };
      const paragraph = lineParagraph(line, around);
      const isSecond = paragraph.kind === ":character" && /(?<!\\)\^$/.test(line);
      if (paragraph.kind === ":character") speech = isSecond ? "dual" : "single";
      // A bare "@" only says that what follows is spoken.
      if (line === "@" && !around.isLast) continue;
      add(isSecond ? paragraphOf(":character", line.replace(/^@|\s*\^$/g, "")) : paragraph);
      // What stands right below a scene heading is judged as if an empty line came between, so
      // "ANN" can be a name there.
      isFirst = paragraph.kind === ":scene";
      if (isFirst) scene = paragraph.content?.t;
    }
  }
  return paragraphs;
}

export function readFountain(text: string, options: Options = {}): ReadFile {
  const unprinted = unprintedWords();
  const typed = text.replaceAll(CUT, "").replace(/\r\n?/g, "\n");
  // Split off before anything else is read, so nothing in the appendix is taken for script.
  const [script, appendix] = withoutAppendix(typed);
  const lines = withoutAsides(script, unprinted);
  const front = takeTitlePage(lines, unprinted);
  const paragraphs = readBody(lines, unprinted, options);
  return { ...front, paragraphs, unprinted: [...unprinted.words, appendix] };
}
