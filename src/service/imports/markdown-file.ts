import type { Keyword } from "@model/data";
import { headingKindOrder, listKinds } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import {
  isUnmarked,
  joinAllRichTexts,
  joinRichTexts,
  type MarkRange,
  type Marks,
  mergeMarks,
  normaliseRichText,
  type RichText,
} from "@model/document/rich-text";
import { shiftedNumber } from "@model/document/text-patterns";
import { type ItemNumbers, withItemNumbers } from "@model/files/import/item-numbers";
import { withoutAppendix } from "@model/files/import/own-appendix";
import {
  comparableTitle,
  paragraphPerLine,
  type ReadFile,
  sceneBreak,
  sliceRichText,
  trimRichText,
} from "@model/files/import/read-file";
import { pixelsIn, type ReadParagraph } from "@model/files/markdown-reader";
import markdownIt, { type Token } from "markdown-it";

/** Its further paragraphs are indented. */
const FOOTNOTE = /^\[\^([^\]\s]+)\]:[ \t]*(.*(?:\n(?:[ \t]*\n)*(?: {4}|\t)[ \t]*\S.*)*)$/gm;
const FRONT_MATTER = /^---\n([\w-]+:.*\n(?:(?!---\n)(?:[\w-]+:|[ \t-]).*\n)*)---\n/;
const BOX = /^\[([ xX]?)\](?: +|$)/;

const parser = markdownIt({ html: false, maxNesting: 40 });

/** Finds the blocks only. For it "[Ann]: Yes." is a line of text: what defines a link must name an address. */
const blockParser = markdownIt({ html: false }).disable("inline");
// Beyond its limit it leaves out the rest of the file.
blockParser.set({ maxNesting: Number.POSITIVE_INFINITY });
blockParser.validateLink = (address) =>
  /^(?:https?:|mailto:|data:image\/|#|\.{0,2}\/)|\.(?:png|jpe?g|gif|md|html)$/i.test(address);

/** This product underlines with "_". Hardly anybody else sets italics with both signs, in lines that are whole paragraphs. */
const isOurs = (inline: readonly Token[]): boolean =>
  ["*", "_"].every((sign) => inline.some(({ tag, markup }) => tag === "em" && markup === sign)) &&
  !inline.some(({ type, markup }) => type === "softbreak" || markup === "__");

type Definitions = {
  references?: Record<string, { href: string; title: string }>;
  /** How long the addresses may be together that the text takes from there. */
  referenceBudget?: number;
};

/** Enough for all pictures of a file, but not for a large one that hundreds of lines name. */
const REFERENCE_BUDGET = 100_000_000;

// The library would set a budget for each line, which most pictures at the end of the file are beyond.
parser.core.ruler.at("inline", ({ tokens, md, env }) => {
  for (const { content, children } of tokens) md.inline.parse(content, md, env, children ?? []);
});

/** Also gives the definitions of links that nothing uses, which no token holds. */
function parsed(text: string) {
  const found: Definitions = {};
  const tokens = blockParser.parse(text, found);
  found.referenceBudget = REFERENCE_BUDGET;
  for (const token of tokens)
    if (token.type === "inline") token.children = parser.parseInline(token.content, found)[0]?.children ?? [];
  const inline = tokens.flatMap(({ children }) => children ?? []);
  if (isOurs(inline))
    for (const token of inline) if (token.tag === "em" && token.markup === "_") token.tag = "u";
  const used = new Set(inline.map((token) => token.attrGet("href") ?? token.attrGet("src")));
  const unused = Object.entries(found.references ?? {})
    .filter(([, { href }]) => !used.has(href))
    .map(([label, { href, title }]) => `[${label}]: ${href} ${title}`.trim());
  return { tokens, unused };
}

parser.inline.ruler.before("link", "footnote", (state, isSilent) => {
  const [whole, label] = /^\[\^([^\]\s]+)\]/.exec(state.src.slice(state.pos, state.pos + 100)) ?? [];
  if (!whole) return false;
  if (!isSilent) Object.assign(state.push("footnote", "", 0), { content: whole, info: label });
  state.pos += whole.length;
  return true;
});

parser.inline.ruler.before("link", "line break", (state, isSilent) => {
  const [whole] = /^<br ?\/?>/i.exec(state.src.slice(state.pos, state.pos + 6)) ?? [];
  if (!whole) return false;
  if (!isSilent) state.push("hardbreak", "br", 0);
  state.pos += whole.length;
  return true;
});

const FORMULA = /\$\$(?:\\.|[^\\$])+\$\$|\$(?=\S)(?:\\.|[^\\$])+(?<=\S)\$(?!\d)/sy;

/** Others write a formula as it is. Our own files escape its signs like all others, so these never stand there. */
const isUnescaped = (formula: string): boolean =>
  /\\[{},;%]|\\\\|\}_|_\{|\^\*/.test(formula.replace(/\\\\(?=[!-/:-@[-`{-~])/g, ""));

parser.inline.ruler.before("escape", "formula", (state, isSilent) => {
  FORMULA.lastIndex = state.pos;
  const [whole] = FORMULA.exec(state.src) ?? [];
  if (!whole || !isUnescaped(whole)) return false;
  if (!isSilent) state.push("text", "", 0).content = whole.replaceAll("\n", " ");
  state.pos += whole.length;
  return true;
});

const marksByTag = new Map<string, keyof Marks>([
  ["strong", "b"],
  ["em", "i"],
  ["u", "u"],
  ["s", "s"],
  ["a", "link"],
]);

type Footnotes = ReadonlyMap<string, Paragraph>;

/** The text of a block, cut where a picture stands in it. */
function inlineParts(tokens: readonly Token[], footnotes: Footnotes): (RichText | ReadParagraph)[] {
  const parts: (RichText | ReadParagraph)[] = [];
  let marks: Marks = {};
  let texts: string[] = [];
  let ranges: MarkRange[] = [];
  let end = 0;
  const add = (words: string, more?: Marks) => {
    texts.push(words);
    ranges.push({ start: end, end: end + words.length, marks: mergeMarks(marks, more) });
    end += words.length;
  };
  const taken = (): RichText => {
    const text = normaliseRichText(
      texts.join(""),
      ranges.filter((range) => !isUnmarked(range.marks)),
    );
    [texts, ranges, end] = [[], [], 0];
    return text;
  };
  for (const [index, token] of tokens.entries()) {
    const mark = marksByTag.get(token.tag);
    const footnote = token.type === "footnote" ? footnotes.get(token.info) : undefined;
    if (mark) marks = { ...marks, [mark]: token.nesting > 0 ? (token.attrGet("href") ?? true) : null };
    else if (footnote) add("*", { footnote: footnote.id });
    else if (token.type === "image") {
      const shown = inlineParts(token.children ?? [], footnotes).filter((part) => "t" in part);
      const words = joinAllRichTexts(null, shown);
      const picture = newParagraph(":image", { content: { ...words, t: words.t.replaceAll("\n", " ") } });
      const next = tokens[index + 1]?.type === "text" ? tokens[index + 1] : undefined;
      const [whole = "", attributes = ""] =
        /^\{([^{}]*(?:width|height)=[^{}]*)\}/.exec(next?.content ?? "") ?? [];
      if (next) next.content = next.content.slice(whole.length);
      const pixels = pixelsIn(attributes);
      const size = pixels.every((side) => side > 0) && { "dims-px": pixels };
      parts.push(taken(), { ...picture, ...size, "__image-src": String(token.attrGet("src")) });
    } else if (token.type.endsWith("break")) add(token.type === "hardbreak" ? "\n" : " ");
    else add(token.content);
  }
  return [...parts, taken()];
}

/** An escaped box in the `source` is text. */
function textParagraph(kind: Keyword, content: RichText, level: number, source: string): Paragraph {
  const box = kind === ":list" && BOX.test(source) ? BOX.exec(content.t) : null;
  return newParagraph(box ? ":list-check" : kind, {
    content: box ? sliceRichText(content, box[0].length, content.t.length) : content,
    ...(listKinds.has(kind) && { "indent-level": level }),
    ...(box?.[1]?.trim() && { "checked?": true }),
  });
}

/** No list of a document goes in further than that. */
const SET_IN_ITEM = String.raw`(?: {4}| {0,3}\t){1,99} {0,3}(?:[-*+]|\d+[.)])(?:\s|$)`;
const CODE_OR_ITEM = new RegExp(String.raw`^[ \t]*(\x60{3}|~{3})[^]*?^[ \t]*\1|\n(?=${SET_IN_ITEM})`, "gm");

/** Writers set lists in further than Markdown knows. Right below a text these would be a part of it, else code. */
const withListsApart = (text: string): string =>
  text.replace(CODE_OR_ITEM, (found) => (found === "\n" ? "\n\n" : found));
const BEGINS_WITH_ITEM = new RegExp(`^${SET_IN_ITEM}`);

/** Lists here count from 1, so an item with another number is a text that begins with it: "1986. A year." */
type List = { readonly kind: Keyword; count: number; isBegun?: boolean };

function blockParagraphs(
  tokens: readonly Token[],
  footnotes: Footnotes,
  numbers: ItemNumbers,
): ReadParagraph[] {
  const lists: List[] = [];
  const cells: RichText[] = [];
  let quotes = 0;
  return tokens.flatMap((token, index): readonly ReadParagraph[] => {
    if (token.tag === "ul" || token.tag === "ol") {
      if (token.nesting < 0) lists.pop();
      else lists.push({ kind: token.tag === "ul" ? ":list" : ":list-numbered", count: 0 });
    }
    if (token.type === "list_item_open" && tokens[index + 1]?.type === "list_item_close") {
      const isAlone = lists.at(-1)!.count++ === 0 && tokens[index + 2]?.type.endsWith("list_close");
      // An empty item has no text that counts, but "1." may be a chapter's number, and "*" stand between scenes.
      if (isAlone && token.markup !== "-")
        return [newParagraph(":general", { content: { t: token.info + token.markup } })];
    }
    if (token.tag === "blockquote") quotes += token.nesting;
    // Between scenes of a novel it is a part of the text.
    if (token.type === "hr") return [sceneBreak()];
    if (token.type === "code_block" && BEGINS_WITH_ITEM.test(`    ${token.content}`))
      return blockParagraphs(parsed(token.content).tokens, footnotes, numbers).map((each) => {
        const level = (each["indent-level"] ?? 0) + lists.length + 1;
        return listKinds.has(each.kind) ? { ...each, "indent-level": level } : each;
      });
    if (token.tag === "code")
      return paragraphPerLine(newParagraph(":general", { content: { t: token.content.trimEnd() } }));
    if (token.type === "tr_close") {
      const row = cells
        .splice(0)
        .reduce((before, cell) => [before, { t: " | " }, cell].reduce(joinRichTexts));
      return /[^\s|]/.test(row.t) ? [newParagraph(":general", { content: trimRichText(row) })] : [];
    }
    if (token.type !== "inline") return [];
    if (/^t[dh]_open$/.test(tokens[index - 1]!.type)) {
      const parts = inlineParts(token.children ?? [], footnotes);
      cells.push(parts.flatMap((part) => ("t" in part ? part : [])).reduce(joinRichTexts));
      return parts.flatMap((part) => ("t" in part ? [] : part));
    }
    const level = Number(/^h(\d)$/.exec(tokens[index - 1]?.tag ?? "")?.[1]);
    const isItem = tokens[index - 2]?.type === "list_item_open";
    const list = isItem ? lists.at(-1) : undefined;
    // Many people write "1." before each item.
    const typed = Number((list && tokens[index - 2]!.info) || 1);
    const isLoose = list && typed !== 1 && typed !== list.count + 1;
    if (list) list.count = isLoose ? 0 : list.count + 1;
    const kind = level
      ? (headingKindOrder[level - 1] ?? ":heading-4")
      : ((isLoose ? undefined : list?.kind) ?? (quotes > 0 ? ":quote" : ":general"));
    const number = isLoose ? [{ t: `${typed}. ` }] : [];
    const found = inlineParts(token.children ?? [], footnotes).flatMap((part) => {
      if (!("t" in part)) return [part];
      const text = [...number.splice(0), trimRichText(part)].reduce(joinRichTexts);
      return text.t ? paragraphPerLine(textParagraph(kind, text, lists.length - 1, token.content)) : [];
    });
    const item = found.find((each) => each.kind === ":list-numbered");
    // Empty items above the first one don't come in.
    if (list && item) numbers.set(item.id, list.isBegun ? list.count : 1);
    if (list) list.isBegun = true;
    return found;
  });
}

export function readMarkdown(given: string): ReadFile {
  const comments: string[] = [];
  const [written, appendix] = withoutAppendix(given, false);
  // Converters leave these as they are.
  const numbered = written.replace(
    /(?<!\\)<(su[bp])>([^<>]+)<\/\1>/g,
    (whole, tag: string, words: string) => {
      const shifted = shiftedNumber(words, tag === "sup" ? "superscript" : "subscript");
      return shifted === words ? whole : shifted;
    },
  );
  const source = `${numbered}\n`.replace(/(?<!\\)<!--(.*?)-->/gs, (_, comment: string) => {
    comments.push(comment);
    return "";
  });
  const [front = "", keys = ""] = FRONT_MATTER.exec(source) ?? [];
  const footnotes = new Map<string, Paragraph>();
  const sources = new Map<string, string>();
  const references = new Map<string, number>();
  for (const [mark] of source.matchAll(/\[\^[^[\]\s]+\]/g))
    references.set(mark, (references.get(mark) ?? 0) + 1);
  const text = source.slice(front.length).replace(FOOTNOTE, (whole, label: string, words: string) => {
    if (footnotes.has(label) || (references.get(`[^${label}]`) ?? 0) < 2) return `\\${whole}`;
    const tokens = parser.parseInline(words.replace(/\n\s+/g, " "), {})[0]?.children ?? [];
    const shown = tokens.map((token) =>
      token.type === "image" ? Object.assign(token, { type: "text" }) : token,
    );
    const [content] = inlineParts(shown, new Map()).filter((part) => "t" in part);
    footnotes.set(label, newParagraph(":footnote", { content }));
    sources.set(label, whole);
    return "";
  });
  const { tokens, unused } = parsed(withListsApart(text));
  const numbers: ItemNumbers = new Map();
  const paragraphs = withItemNumbers(blockParagraphs(tokens, footnotes, numbers), numbers);
  // What only code or another footnote names has no mark in the text.
  const marked = new Set(
    paragraphs.flatMap(({ content }) => content?.ms?.map(({ marks }) => marks.footnote) ?? []),
  );
  const loose = [...footnotes].flatMap(([label, { id }]) => (marked.has(id) ? [] : label));
  for (const label of loose) footnotes.delete(label);
  const title = /^title:\s*(["']?)(.*?)\1\s*$/m.exec(keys)?.[2];
  const [first] = paragraphs;
  if (
    first?.kind === ":heading-1" &&
    (!title || comparableTitle(first.content?.t ?? "") === comparableTitle(title))
  )
    paragraphs[0] = { ...first, kind: ":title" };
  return {
    paragraphs,
    fields: { title },
    footnotes: [...footnotes.values()],
    unprinted: [keys, ...comments, ...unused, ...loose.map((label) => sources.get(label)!), appendix],
  };
}
