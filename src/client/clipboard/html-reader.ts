import { cleanText } from "@client/core/views/texts";
import type { Keyword } from "@model/data";
import { type Alignment, headingLevel } from "@model/document/element-kinds";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import {
  joinAllRichTexts,
  layMarks,
  type MarkRange,
  type Marks,
  markSegments,
  mergeMarks,
  normaliseRichText,
  type ParagraphId,
  splitRichText,
} from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import { narrowed, shiftedNumber, trimmedStart, withoutNumbers } from "@model/document/text-patterns";
import { isEmoji, isSmall, isUnseen, pixelsOf, sidesOf } from "@model/files/import/inline-signs";
import { type ItemNumbers, withItemNumbers } from "@model/files/import/item-numbers";
import { sceneBreak, withCaption, withEmptyLines } from "@model/files/import/read-file";
import { imageParagraph, markdownToParagraphs, type ReadParagraph } from "@model/files/markdown-reader";

const ignored =
  /^(script|style|template|noscript|head|title|iframe|object|embed|svg|math|select|textarea|button)$/;
const blocks =
  /^(p|div|h[1-6]|li|ul|ol|blockquote|pre|table|tr|td|th|caption|dl|dt|dd|hr|section|article|aside|header|footer|main|nav|figure|figcaption|address|details|summary|center|form|fieldset|legend|hgroup|menu)$/;
const isBlockElement = ({ localName, style }: HTMLElement): boolean =>
  blocks.test(localName) || (localName !== "img" && /^(?:block|flex|grid|list-item)$/.test(style.display));

/** What a line break behind it doesn't belong to. */
const TEXT_BLOCKS = "p, div, h1, h2, h3, h4, h5, h6, ul, ol, table, blockquote, pre";

const marksByTag = new Map<string, Marks>([
  ["b", { b: true }],
  ["strong", { b: true }],
  ["i", { i: true }],
  ["em", { i: true }],
  ["u", { u: true }],
  ["s", { s: true }],
  ["strike", { s: true }],
  ["del", { s: true }],
  ["mark", { highlight: "yellow" }],
]);

/** A style holds over the tag: some word processors wrap all that they copy in a <b> that isn't bold. */
function marksOf(element: HTMLElement): Marks {
  const { fontWeight, fontStyle, textDecoration } = element.style;
  return {
    ...marksByTag.get(element.localName),
    ...(fontWeight && { b: /^(bold(er)?|[7-9]\d\d)$/.test(fontWeight) || null }),
    ...(fontStyle && { i: fontStyle === "italic" || null }),
    ...(textDecoration.includes("underline") && { u: true }),
    ...(textDecoration.includes("line-through") && { s: true }),
    // Links look so anyway.
    ...(element.closest("a[href]") && { u: null }),
    ...(element.matches("a[href]:not([href^='#'])") && { link: element.getAttribute("href") }),
  };
}

type Block = {
  readonly kind: Keyword;
  readonly fields?: NewFields;
  readonly align?: Alignment;
  /** Of a list. Its further paragraphs are no items. */
  readonly item?: HTMLElement;
  /** That the item has there, in a numbered list. */
  readonly number?: number;
};

const alignments = new Map<string, Alignment>([
  ["left", ":left"],
  ["start", ":left"],
  ["center", ":center"],
  ["right", ":right"],
  ["end", ":right"],
]);
/** A table's attribute places the table, not its words. */
const alignmentOf = (element: HTMLElement): Alignment | undefined =>
  alignments.get(
    element.style.textAlign || (element.matches("[align]:not(table)") && element.getAttribute("align")) || "",
  );

function listItem(item: HTMLElement): Block {
  let depth = 0;
  for (let list = item.closest("ul, ol"); list; list = list.parentElement?.closest("ul, ol") ?? null)
    depth += 1;
  const fields = { "indent-level": Math.max(0, depth - 1) };
  const box = item.querySelector("input[type=checkbox]");
  if (box?.closest("li") === item)
    return { kind: ":list-check", fields: { ...fields, "checked?": box.hasAttribute("checked") } };
  if (item.getAttribute("role") === "checkbox")
    return {
      kind: ":list-check",
      fields: { ...fields, "checked?": item.getAttribute("aria-checked") === "true" },
    };
  return { kind: item.closest("ul, ol")?.localName === "ol" ? ":list-numbered" : ":list", fields };
}

/** Word processors write list items as paragraphs, and the bullet or number as a piece of text that they mark. */
const isListSign = (element: Element) => /mso-list: *ignore/i.test(element.getAttribute("style") ?? "");

function blockOf(element: HTMLElement, around: Block): Block {
  const { localName: name } = element;
  if (/^h\d$/.test(name)) return { kind: `:heading-${Math.min(4, Number(name[1]))}` };
  if (element.matches("p[class^=MsoTitle]")) return { kind: ":heading-1" };
  if (name === "blockquote") return { kind: ":quote" };
  if (name === "li") return listItem(element);
  const level = /mso-list: *l\d+ level(\d)/.exec(element.getAttribute("style") ?? "")?.[1];
  if (!level) return around;
  const sign = [...element.querySelectorAll("span")].find(isListSign)?.textContent ?? "";
  return {
    kind: /\w[.)]/.test(sign) ? ":list-numbered" : ":list",
    fields: { "indent-level": Number(level) - 1 },
    number: Number.parseInt(sign, 10) || 1,
  };
}

/** The cells of a table's row that can stand in one line, as each holds no more than one. */
function cellsOfLine(row: HTMLElement): readonly Element[] {
  const cells = row.localName === "tr" ? [...row.children] : [];
  const isShort = (cell: Element) =>
    !cell.querySelector("li, br, img, table") && cell.querySelectorAll("p, div").length <= 1;
  return cells.length > 1 && cells.every(isShort) ? cells : [];
}

/** Numbers and words below or above the line: the tag or, in some word processors, a style says so. */
function shiftOf({ parentElement }: Text): "superscript" | "subscript" | undefined {
  const element = parentElement?.closest<HTMLElement>("sup, sub, [style*='vertical-align']");
  const { localName, style } = element ?? {};
  if (localName === "sup" || style?.verticalAlign === "super") return "superscript";
  return localName === "sub" || style?.verticalAlign === "sub" ? "subscript" : undefined;
}

/** Word copies its comments along, each linked with a sign in the text as footnotes are. */
const COMMENTS = "[style*='mso-element:comment-list'], .MsoCommentReference, a[href*='#_msocom_']";

/** An empty paragraph has no height unless a blank or a line break holds it open. Some write only that between two. */
function isEmptyLine(element: Element): boolean {
  if (element.localName === "br") return Boolean(element.previousElementSibling?.matches(TEXT_BLOCKS));
  if (!element.matches("p, div") || element.querySelector(`${TEXT_BLOCKS}, img, hr`)) return false;
  const { textContent: words } = element;
  // An empty cell of a table has one, too.
  if (element.matches("td > :only-child, th > :only-child")) return false;
  return !words.trim() && (words.includes("\u00a0") || element.querySelector("br") !== null);
}

const beginsPage = (element: Element): boolean =>
  /(?:^|[\s;-])break-before: *(?:always|page)/i.test(element.getAttribute("style") ?? "");

type Footnote = { readonly number: Element; readonly text: Element; readonly waysBack: readonly Element[] };

/** Word processors and web pages link a footnote's number with its text further below, and that with each number. */
function linkedFootnotes(body: HTMLElement): readonly Footnote[] {
  const named = new Map<string, Element>();
  for (const element of body.querySelectorAll("[id], a[name]"))
    for (const key of ["id", "name"]) named.set(element.getAttribute(key) ?? "", element);
  named.delete("");
  const linksIn = (element: Element) => [...element.querySelectorAll("a[href*='#']")];
  const targetOf = (link: Element) => named.get(link.getAttribute("href")?.split("#")[1] ?? "");
  const wordsOf = (element: Element) => element.textContent.trim();
  const waysToNumbers = new Map(
    linksIn(body).flatMap((link): readonly [Element, Element][] => {
      const start = targetOf(link);
      const number = start?.matches("a") ? start : start?.querySelector("a[href*='#']");
      return start && number && wordsOf(start) === wordsOf(number) ? [[link, number]] : [];
    }),
  );
  const found = linksIn(body).flatMap((number): readonly Footnote[] => {
    const target = targetOf(number);
    if (!target || !/^\W?[\p{L}\p{N}*†‡§]{1,4}\W?$/u.test(wordsOf(number))) return [];
    for (const whole of ["li, div[id]", "p, dd, td, div"]) {
      const text = target.closest(whole);
      const isBelow = text && number.compareDocumentPosition(text) === Node.DOCUMENT_POSITION_FOLLOWING;
      // What has a heading is a chapter, or all the footnotes.
      if (!isBelow || text.querySelector("h1, h2, h3, h4, h5, h6")) continue;
      const ways = linksIn(text).flatMap((link) => {
        const to = waysToNumbers.get(link);
        return to && !text.contains(to) ? [{ link, to }] : [];
      });
      if (ways.some(({ to }) => to === number) && ways.every(({ to }) => targetOf(to) === target))
        return [{ number, text, waysBack: ways.map(({ link }) => link) }];
    }
    return [];
  });
  // A footnote has none of its own.
  return found.filter(({ number }) => !found.some(({ text }) => text.contains(number)));
}

/** Less only holds the place of a picture that its page loads later. */
const LEAST_EMBEDDED = 2000;

/** What a picture becomes: a paragraph, or words in a sentence. With both, it is a paragraph if it stands alone. */
function readPicture(image: HTMLElement): { readonly words?: string; readonly paragraph?: ReadParagraph } {
  const source = image.getAttribute("src") ?? "";
  const words = cleanText(image.getAttribute("alt") ?? "").trim();
  const sides = sidesOf((name) => image.getAttribute(name));
  const [width = 0, height = 0] = sides.map(pixelsOf);
  const isPlaceholder = /^\s*data:/i.test(source) && source.length < LEAST_EMBEDDED;
  const isSign = isEmoji(words) || isUnseen(sides);
  const paragraph = isSign || isPlaceholder ? undefined : imageParagraph(words, source, [width, height]);
  if (isSign || isSmall(sides, words)) return { words, paragraph };
  if (isPlaceholder) return { words: "" };
  return source ? { paragraph } : {};
}

/** A line may part what isn't copied: one at the edge parts nothing. */
function withoutOuterLines(paragraphs: readonly ReadParagraph[], lines: ReadonlySet<ParagraphId>) {
  const isText = ({ id }: ReadParagraph) => !lines.has(id);
  return paragraphs.slice(Math.max(0, paragraphs.findIndex(isText)), paragraphs.findLastIndex(isText) + 1);
}

/** Whether a picture comes with it that has a place of its own. */
export const hasPicture = (html: string | undefined): boolean =>
  /<img\b/i.test(html ?? "") && htmlToParagraphs(html!).some(({ kind }) => kind === ":image");

/**
 * Text and its styles, nothing else: the document that is parsed here neither runs nor loads anything. Where
 * footnotes can stand, they come last.
 */
export function htmlToParagraphs(html: string, takesFootnotes = false): readonly ReadParagraph[] {
  const { body } = new DOMParser().parseFromString(html, "text/html");
  for (const comment of body.querySelectorAll(COMMENTS)) comment.remove();
  const found = takesFootnotes ? linkedFootnotes(body) : [];
  const footnotes = found.map((footnote) => ({ ...footnote, ...newParagraph(":footnote") }));
  const markers = new Map<Node, ParagraphId>(footnotes.map(({ number, id }) => [number, id]));
  const apart = new Set<Node>(footnotes.flatMap(({ text, waysBack }) => [text, ...waysBack]));
  return [
    ...readText(body, markers, apart),
    ...footnotes.map(({ id, kind, text }) => {
      const lines = readText(text, markers, apart);
      const content = joinAllRichTexts(
        " ",
        lines.map((line) => line.content),
      );
      // Encyclopedias set a sign before several ways back that isn't part of one.
      const sign = /^\^ /.exec(content.t)?.[0].length ?? 0;
      return { id, kind, content: splitRichText(content, sign)[1] };
    }),
  ];
}

function readText(
  root: Element,
  footnotes: ReadonlyMap<Node, ParagraphId>,
  apart: ReadonlySet<Node>,
): readonly ReadParagraph[] {
  const paragraphs: ReadParagraph[] = [];
  const [drawnLines, belowEmptyLines] = [new Set<ParagraphId>(), new Set<ParagraphId>()];
  const plain: Block = { kind: ":general" };
  const begunItems = new Set<Element>();
  const counts = new Map<Element | null, number>();
  const itemOf = (item: HTMLElement) => {
    const numberIn = (element: Element | null, name: string) =>
      Number.parseInt(element?.getAttribute(name) ?? "", 10) || undefined;
    const { parentElement: list } = item;
    const next = (counts.get(list) ?? (numberIn(list, "start") ?? 1) - 1) + 1;
    const number = numberIn(item, "value") ?? next;
    counts.set(list, number);
    return { item, number };
  };
  const numbers: ItemNumbers = new Map();
  /** The last numbers that the lists of each level have shown. */
  const shown = new Map<unknown, number>();
  /** What stands above the next paragraph. */
  let above: ":page-break" | ":empty-line" | undefined;
  let text = "";
  let ranges: MarkRange[] = [];
  let isInRow = false;
  let isFurtherLine = false;
  /** What the text begins with. Where no words follow it is an ornament, as between scenes. */
  let smallPicture: ReadParagraph | undefined;
  const add = (paragraph: ReadParagraph) => {
    const format = { ...paragraph.format, "page-break?": true };
    const beginsPage = above === ":page-break" && paragraphs.length > 0;
    paragraphs.push(beginsPage ? { ...paragraph, format } : paragraph);
    if (above === ":empty-line") belowEmptyLines.add(paragraph.id);
    above = undefined;
  };
  const finish = ({ align, item, number = 1, ...block }: Block, endsLine = false) => {
    if (isInRow) return;
    const isBelowItem = item && begunItems.has(item) && !isFurtherLine;
    const { kind, fields } = isBelowItem ? plain : block;
    const given = normaliseRichText(text.trimEnd(), ranges);
    // Other applications strike a ticked item through; here its box says so.
    const isStruck = markSegments((part, { s }) => s ?? !part.trim(), given).every(Boolean);
    const content =
      kind === ":list-check" && isStruck ? layMarks(given, [0, given.t.length], { s: null }) : given;
    const format = {
      ...(isFurtherLine && { top: 0 }),
      ...(align && align !== ":left" && { align }),
    };
    const look = Object.keys(format).length > 0 && { format };
    if (smallPicture?.content?.t === content.t) add({ ...smallPicture, ...look });
    else if (content.t !== "") {
      const paragraph = newParagraph(kind, { ...fields, ...look, content });
      add(paragraph);
      if (item) begunItems.add(item);
      if (kind === ":list-numbered") {
        const level = paragraph["indent-level"] ?? 0;
        // Who has copied only the last steps of a list goes on with them somewhere else.
        numbers.set(paragraph.id, shown.get(level) === number - 1 ? number : 1);
        shown.set(level, number);
      }
    }
    smallPicture = undefined;
    // Two line breaks leave an empty line.
    isFurtherLine = endsLine && content.t !== "";
    text = "";
    ranges = [];
  };
  const append = (added: string, marks: Marks) => {
    ranges.push({ start: text.length, end: text.length + added.length, marks });
    text += added;
  };
  const walk = (node: Node, block: Block, marks: Marks, keepsLines: boolean): void => {
    if (node instanceof Text) {
      const shift = /\d/.test(node.data) ? shiftOf(node) : undefined;
      const lines = keepsLines ? node.data.split(/\r?\n/) : [node.data.replace(/[ \t\r\n\f]+/g, " ")];
      lines.forEach((line, index) => {
        if (index > 0) finish(block, true);
        const spaced = !keepsLines && (text === "" || text.endsWith(" ")) ? line.replace(/^ /, "") : line;
        const words = cleanText(narrowed(spaced));
        append(shift ? shiftedNumber(words, shift) : words, marks);
      });
      return;
    }
    if (!(node instanceof HTMLElement) || ignored.test(node.localName) || apart.has(node)) return;
    const footnote = footnotes.get(node);
    if (footnote) {
      append("*", { ...marks, footnote });
      return;
    }
    if (isListSign(node) && headingLevel(block.kind)) {
      // Other lines name a heading by its number, and some have no words.
      append(`${node.textContent.replace(/\s+/g, " ").trim()} `, {});
      return;
    }
    if (node.hidden || node.style.display === "none" || isListSign(node)) {
      if (beginsPage(node)) above = ":page-break";
      return;
    }
    if (!isInRow && text === "" && isEmptyLine(node)) above ??= ":empty-line";
    const isBlock = isBlockElement(node);
    const { words, paragraph } = node.matches("img[src]") ? readPicture(node) : {};
    if (words !== undefined) {
      if (paragraph && text === "") smallPicture = paragraph;
      append(words, marks);
      return;
    }
    // Each paragraph of a numbered list has a number, and the next steps would get others than they had.
    if (node.localName === "br" && block.kind === ":list-numbered" && text !== "") {
      append(" ", marks);
      return;
    }
    if (isBlock || paragraph || node.localName === "br") finish(block, node.localName === "br");
    if (beginsPage(node)) above = ":page-break";
    if (paragraph) add(paragraph);
    if (node.localName === "hr" && !isInRow) {
      const drawn = sceneBreak();
      drawnLines.add(drawn.id);
      add(drawn);
    }
    const before = paragraphs.length;
    const ofItem = node.localName === "li" && itemOf(node);
    const inner = isBlock
      ? { ...blockOf(node, block), ...ofItem, align: alignmentOf(node) ?? block.align }
      : block;
    const innerMarks = mergeMarks(marks, marksOf(node));
    const isPreformatted = keepsLines || node.localName === "pre" || node.style.whiteSpace.startsWith("pre");
    const cells = cellsOfLine(node);
    for (const [index, cell] of cells.entries()) {
      isInRow = true;
      if (index > 0) append(" | ", {});
      walk(cell, inner, innerMarks, false);
      text = text.trimEnd();
    }
    if (cells.length > 0) isInRow = false;
    else for (const child of node.childNodes) walk(child, inner, innerMarks, isPreformatted);
    if (isBlock) finish(inner);
    const [image, caption, ...more] = paragraphs.slice(before - 1);
    const isCaption = node.matches("figcaption, .MsoCaption") && more.length === 0;
    // One that begins a page belongs to the picture below it.
    if (isCaption && image?.kind === ":image" && caption && !caption.format?.["page-break?"]) {
      const whole = withCaption(image, { content: caption.content });
      if (whole) paragraphs.splice(-2, 2, whole);
    }
  };
  for (const child of root.childNodes) walk(child, plain, {}, false);
  finish(plain);
  const whole = withItemNumbers(paragraphs, numbers);
  return withEmptyLines(withoutOuterLines(whole, drawnLines), belowEmptyLines);
}

/** One line of text with the marks and the raised numbers that another application's HTML gives to it. */
export function formattedLine(
  html: string | undefined,
  line: string,
): readonly [text: string, marks: readonly MarkRange[]] {
  const [only, ...more] = html ? htmlToParagraphs(html) : [];
  const { t = "", ms = [] } = only?.content ?? {};
  if (!html || t === "" || more.length > 0) return [line, []];
  // Some programs write the text as Markdown. Raised and lowered numbers are plain ones in it.
  const [read] = markdownToParagraphs(line, ":general");
  const isMarkdown = withoutNumbers(read?.content?.t ?? "") === withoutNumbers(t);
  const text = isMarkdown ? line.replace(trimmedStart(line.trimEnd()), () => t) : line;
  const found = withoutNumbers(narrowed(text)).indexOf(withoutNumbers(t));
  if (found < 0) return [line, []];
  // Others write a list's bullet or number in front. A formula, picture or button there is missing in the HTML's text, too.
  const isSign =
    only?.kind !== ":general" &&
    /^\s*\S+\s+$/.test(text.slice(0, found)) &&
    !/<(?:math|svg|img|button|select|textarea)\b/i.test(html);
  const before = isSign ? "" : text.slice(0, found);
  const marks = ms.map(({ start, end, marks }) => ({
    start: before.length + start,
    end: before.length + end,
    marks: { ...marks, link: safeLink(marks.link) },
  }));
  return [before + t + text.slice(found + t.length), marks];
}
