import type { Keyword } from "@model/data";
import { type Alignment, headingKindOrder } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { emptyRichText, joinRichTexts, type Marks, type RichText } from "@model/document/rich-text";
import {
  paragraphPerLine,
  type ReadFile,
  richTextParts,
  sliceRichText,
  trimRichText,
  UnreadableFile,
} from "@model/files/import/read-file";
import { readStyledLines, type StyledLine } from "@model/files/import/styled-lines";
import { markedText } from "@model/files/markdown-inline";
import type { ReadParagraph } from "@model/files/markdown-reader";
import { strFromU8, strToU8, type Unzipped, unzipSync, zipSync } from "fflate";
import mammoth from "mammoth";
import WordExtractor from "word-extractor";

/** What the library makes of a file, as far as it is read here. */
type WordNode = {
  readonly type: string;
  readonly children?: readonly WordNode[];
  readonly value?: string;
  readonly styleName?: string | null;
  readonly styleId?: string | null;
  readonly numbering?: { readonly isOrdered: boolean; readonly level: string } | null;
  readonly alignment?: string | null;
  readonly indent?: { readonly start: string | null; readonly firstLine: string | null };
  readonly highlight?: string | null;
  readonly href?: string;
  readonly checked?: boolean;
  readonly breakType?: string;
  readonly altText?: string;
  readAsBuffer?(): Promise<Buffer>;
} & { readonly [Style in "isBold" | "isItalic" | "isUnderline" | "isStrikethrough" | "isAllCaps"]?: boolean };

type Body = { readonly body: readonly WordNode[] };
type WordTree = WordNode & {
  readonly notes: { resolve(reference: WordNode): Body | null };
  readonly comments: readonly Body[];
};

const PAGE_BREAK = "\f";
const MOST_UNPACKED = 200 * 1024 * 1024;
const TWIPS_PER_INCH = 1440;

const FORMULA = /<m:oMath>.*?<\/m:oMath>/gs;
const formulaSigns: Readonly<Record<string, string>> = { rad: "√", sup: "^", sub: "_", den: "/" };

/** A formula in one line, as "a^2/(b+c)". */
function formulaLine(formula: string): string {
  const text = formula
    .replace(/<m:(rad|sup|sub|num|den)>/g, (_, part: string) => `${formulaSigns[part] ?? ""}\ue000`)
    .replace(/<\/m:(?:rad|sup|sub|num|den)>/g, "\ue001")
    .replace(/<m:chr m:val="([^"]*)"\/>/g, "$1")
    .replace(/<(\/?)m:d>/g, (_, isEnd: string) => (isEnd ? ")" : "("))
    .replace(/<[^>]*>/g, "")
    .replace(/\ue000([\p{L}\p{N}]*)\ue001/gu, "$1")
    .replaceAll("\ue000", "(")
    .replaceAll("\ue001", ")");
  return `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
}

/** The library reads no formulas, and page breaks in the text only, not those that a paragraph asks for. */
function withAllWords(files: Unzipped): Unzipped {
  const [name, text] = ["word/document.xml", files["word/document.xml"]];
  const asked = /<w:pageBreakBefore(?: w:val="(?:1|true|on)")?\s*\/>(?:(?!<\/w:pPr>).)*<\/w:pPr>/gs;
  if (!text) return files;
  const whole = strFromU8(text)
    .replace(asked, '$&<w:r><w:br w:type="page"/></w:r>')
    .replace(FORMULA, formulaLine);
  return { ...files, [name]: strToU8(whole) };
}

/** The library unpacks whatever it is given, so it gets an archive whose sizes are known to be true. */
function withinLimit(bytes: Uint8Array): Buffer {
  let total = 0;
  const files = unzipSync(bytes, {
    filter: ({ originalSize, size }) => {
      total += Math.max(originalSize, size);
      if (total > MOST_UNPACKED) throw new UnreadableFile("it unpacks to more than 200 MB");
      return true;
    },
  });
  if (!Object.keys(files).some((name) => name.startsWith("word/")))
    throw new UnreadableFile("it is no Word document");
  return Buffer.from(zipSync(withAllWords(files), { level: 0 }));
}

async function treeOf(bytes: Uint8Array): Promise<WordTree> {
  let tree: WordTree | undefined;
  const transformDocument = (document: WordTree) => {
    tree = document;
    return { ...document, children: [] };
  };
  await mammoth.convertToHtml(
    { buffer: withinLimit(bytes) },
    { transformDocument, includeEmbeddedStyleMap: false },
  );
  return tree!;
}

const findAll = (nodes: readonly WordNode[] = [], type: string): WordNode[] =>
  nodes.flatMap((node) => (node.type === type ? [node] : findAll(node.children, type)));

const highlights = new Map(
  Object.entries({ green: "green", cyan: "cyan", magenta: "pink", blue: "blue", red: "red" }),
);

const marksOf = (node: WordNode): Marks => ({
  ...(node.isBold && { b: true }),
  ...(node.isItalic && { i: true }),
  ...(node.isUnderline && { u: true }),
  ...(node.isStrikethrough && { s: true }),
  ...(node.isAllCaps && { "upper-case": true }),
  ...(node.highlight && { highlight: highlights.get(node.highlight) ?? "yellow" }),
  ...(node.href && { link: node.href }),
});

/** `footnoteOf` gives what stands in the place of a note's reference. */
function textOf(node: WordNode, footnoteOf: (reference: WordNode) => RichText, outer: Marks = {}): RichText {
  const marks = { ...outer, ...marksOf(node), ...(outer.link && { u: null }) };
  if (node.type === "noteReference") return footnoteOf(node);
  if (node.type === "text" || node.type === "tab") return markedText(node.value ?? "\t", marks);
  if (node.type === "checkbox") return { t: node.checked ? "☒" : "☐" };
  if (node.breakType) return { t: node.breakType === "line" ? "\n" : PAGE_BREAK };
  return (node.children ?? [])
    .map((child) => textOf(child, footnoteOf, marks))
    .reduce(joinRichTexts, emptyRichText);
}

const bodyText = (note: Body | null): RichText =>
  trimRichText(
    findAll(note?.body, "paragraph")
      .flatMap((paragraph) => [textOf(paragraph, () => emptyRichText), { t: " " }])
      .reduce(joinRichTexts, emptyRichText),
  );

const alignmentOf = ({ alignment }: WordNode): Alignment =>
  alignment === "center" ? ":center" : alignment === "right" || alignment === "end" ? ":right" : ":left";

const styleOf = (node: WordNode): string => node.styleName ?? node.styleId ?? "";

function kindOf(node: WordNode): Keyword {
  const level = Number(/^heading ?(\d)$/i.exec(styleOf(node))?.[1]);
  if (level) return headingKindOrder[level - 1] ?? ":heading-4";
  if (/^title$/i.test(styleOf(node))) return ":title";
  if (node.numbering) return node.numbering.isOrdered ? ":list-numbered" : ":list";
  return /quote/i.test(styleOf(node)) ? ":quote" : ":general";
}

function documentParagraph(node: WordNode, text: RichText, startsPage: boolean): Paragraph {
  const box = /^([☐☑☒])\s*/.exec(text.t);
  const align = alignmentOf(node);
  const level = Number(node.numbering?.level ?? Math.round(Number(node.indent?.start ?? 0) / 720) - 1);
  return newParagraph(box ? ":list-check" : kindOf(node), {
    content: trimRichText(sliceRichText(text, box?.[0].length ?? 0, text.t.length)),
    ...((box || node.numbering) && { "indent-level": Math.max(0, level || 0) }),
    ...(box && box[1] !== "☐" && { "checked?": true }),
    ...((align !== ":left" || startsPage) && {
      format: { ...(align !== ":left" && { align }), ...(startsPage && { "page-break?": true }) },
    }),
  });
}

async function readAsDocument(tree: WordTree): Promise<ReadFile> {
  const paragraphs: ReadParagraph[] = [];
  const footnotes: Paragraph[] = [];
  const pictures = new Map<string, Uint8Array>();
  const footnoteOf = (reference: WordNode) => {
    const footnote = newParagraph(":footnote", { content: bodyText(tree.notes.resolve(reference)) });
    footnotes.push(footnote);
    return markedText("*", { footnote: footnote.id });
  };
  let startsPage = false;
  for (const node of findAll(tree.children, "paragraph")) {
    const text = textOf(node, footnoteOf);
    const last = paragraphs.at(-1);
    if (/^caption$/i.test(styleOf(node)) && last?.kind === ":image")
      paragraphs[paragraphs.length - 1] = { ...last, content: trimRichText(text) };
    else
      for (const [index, page] of richTextParts(text, PAGE_BREAK).entries()) {
        startsPage ||= index > 0;
        if (!page.t.trim()) continue;
        paragraphs.push(...paragraphPerLine(documentParagraph(node, page, startsPage)));
        startsPage = false;
      }
    for (const image of findAll(node.children, "image")) {
      const picture = newParagraph(":image", { content: { t: image.altText ?? "" } });
      // One that is only linked can't be read, and is left to its description.
      const content = await image.readAsBuffer?.().catch(() => undefined);
      if (content) pictures.set(picture.id, content);
      paragraphs.push({ ...picture, "__image-src": picture.id });
    }
  }
  return { paragraphs, footnotes, pictures, unprinted: tree.comments.map((each) => bodyText(each).t) };
}

const withSpaces = ({ t, ...marks }: RichText): RichText => ({ t: t.replaceAll(PAGE_BREAK, " "), ...marks });

function readAsScreenplay(tree: WordTree): ReadFile {
  const unprinted = tree.comments.map((each) => bodyText(each).t);
  const footnoteOf = (reference: WordNode) => {
    unprinted.push(bodyText(tree.notes.resolve(reference)).t);
    return emptyRichText;
  };
  const lines = findAll(tree.children, "paragraph").map(
    (node): StyledLine => ({
      content: withSpaces(textOf(node, footnoteOf)),
      style: styleOf(node),
      indent: (Number(node.indent?.start ?? 0) + Number(node.indent?.firstLine ?? 0) || 0) / TWIPS_PER_INCH,
      align: alignmentOf(node),
    }),
  );
  return { ...readStyledLines(lines), unprinted };
}

export async function readDocx(bytes: Uint8Array, isDocument: boolean): Promise<ReadFile> {
  const tree = await treeOf(bytes);
  return isDocument ? readAsDocument(tree) : readAsScreenplay(tree);
}

/** Of the older format only the words can be had. */
export async function readDoc(bytes: Uint8Array, isDocument: boolean): Promise<ReadFile> {
  const word: Record<`get${"Body" | "Footnotes" | "Endnotes" | "Annotations"}`, (options: object) => string> =
    await new WordExtractor().extract(Buffer.from(bytes));
  const asTyped = { filterUnicode: false };
  const lines = word.getBody(asTyped).split("\n");
  const unprinted = [word.getFootnotes(asTyped), word.getEndnotes(asTyped), word.getAnnotations(asTyped)];
  if (!isDocument) return { ...readStyledLines(lines.map((t) => ({ content: { t } }))), unprinted };
  const filled = lines.map((line) => line.trim()).filter(Boolean);
  return { paragraphs: filled.map((t) => newParagraph(":general", { content: { t } })), unprinted };
}
