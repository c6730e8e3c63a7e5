import { defineJob } from "@engines/jobs/define-job";
import { shiftedNumber } from "@model/document/text-patterns";
import { isEmoji, isFormula, isSmall, isUnseen, sidesOf } from "@model/files/import/inline-signs";
import { readPrintedDocument, wholeWords } from "@model/files/import/printed-document";
import { UnreadableFile, withCaption } from "@model/files/import/read-file";
import { withoutRunningLines } from "@model/files/import/running-lines";
import { authorsOf, issuedOf } from "@model/notes/source-work";
import { Readability } from "@mozilla/readability";
import { printedFile } from "@service/imports/pdf-text";
import { parseHTML } from "linkedom";
import { pageNumbersOf } from "./page-numbers";
import { publicationOf, titleOf } from "./publication";
import { isPdf, type SourcePiece, type SourceText } from "./source-text";

const MOST_PAGES = 1000;
const MOST_CHARACTERS = 3_000_000;
/** Less is a login form or a page of links. */
const SHORTEST_ARTICLE = 140;

export type Material = {
  readonly bytes: Uint8Array;
  /** Of what came from the web. */
  readonly address?: string;
  readonly type?: string;
  readonly charset?: string;
};

const tidy = (text: string | null | undefined): string => (text ?? "").replace(/[\s\p{Cc}]+/gu, " ").trim();

async function readPdf({ bytes, address }: Material): Promise<SourceText> {
  const { pages, info } = await printedFile(bytes, MOST_PAGES);
  // Page by page, so that every quotation knows where it stands.
  const { pages: bare } = withoutRunningLines(pages);
  const words = wholeWords(bare);
  const numbers = pageNumbersOf(pages);
  const pieces = bare.flatMap((page, index) =>
    readPrintedDocument([page], { keepsMarkers: true, words }).paragraphs.map(({ content }) => ({
      text: tidy(content?.t),
      page: numbers[index],
    })),
  );
  if (pieces.length === 0) throw new UnreadableFile("it holds no text, as a scan doesn't");
  const { people, ...published } = publicationOf(pages, info.subject);
  const work = {
    type: "document",
    title: tidy(titleOf(pages, tidy(info.title))).slice(0, 500),
    author: people.length > 0 ? people : authorsOf(info.author),
    ...published,
    ...(address && { URL: address }),
  };
  return { pieces, work };
}

function decoded({ bytes, charset }: Material): string {
  const head = Buffer.from(bytes.subarray(0, 2048)).toString("latin1");
  const label = charset ?? /<meta[^>]+charset=["']?([\w-]+)/i.exec(head)?.[1] ?? "utf-8";
  try {
    return new TextDecoder(label).decode(bytes);
  } catch {
    // No charset that anybody knows.
    return new TextDecoder().decode(bytes);
  }
}

type PageNode = {
  nodeType: number;
  nodeName: string;
  textContent: string | null;
  childNodes: Iterable<PageNode>;
  getAttribute?(name: string): string | null;
};

const TEXT_NODE = 3;
const BLOCKS = /^(p|div|section|article|h[1-6]|li|dt|dd|blockquote|pre|tr|figure|br|hr|ul|ol|table)$/i;

function pictureOf(image: PageNode, base: string | undefined): SourcePiece | undefined {
  const told = (name: string) => image.getAttribute?.(name)?.trim() ?? "";
  const source = told("src") || told("srcset").split(/,?\s/)[0]!;
  const sides = sidesOf(told);
  const isSign = isEmoji(told("alt")) || isUnseen(sides) || isSmall(sides);
  const address = URL.canParse(source, base) ? new URL(source, base).href : "";
  return isSign || !/^https?:/.test(address) ? undefined : { text: told("alt"), picture: address };
}

/** The blocks of an article. A picture has the words below it. */
function piecesOf(root: PageNode, base: string | undefined): SourcePiece[] {
  const pieces: { text: string; picture?: string; isCaption?: boolean }[] = [{ text: "" }];
  const walk = (node: PageNode, shift?: "superscript" | "subscript"): void => {
    if (node.nodeType === TEXT_NODE) {
      const words = node.textContent ?? "";
      pieces.at(-1)!.text += shift ? shiftedNumber(words, shift) : words;
    }
    const description = /^img$/i.test(node.nodeName) ? (node.getAttribute?.("alt") ?? "") : "";
    if (isEmoji(description)) pieces.at(-1)!.text += description;
    if (/^t[dh]$/i.test(node.nodeName)) pieces.at(-1)!.text += " ";
    const picture = /^img$/i.test(node.nodeName) ? pictureOf(node, base) : undefined;
    if (picture) pieces.push(picture, { text: "" });
    if (/^figcaption$/i.test(node.nodeName)) {
      pieces.push({ text: node.textContent ?? "", isCaption: true }, { text: "" });
      return;
    }
    const isBlock = BLOCKS.test(node.nodeName);
    if (isBlock) pieces.push({ text: "" });
    const inner = /^sup$/i.test(node.nodeName)
      ? "superscript"
      : /^sub$/i.test(node.nodeName)
        ? "subscript"
        : shift;
    for (const child of node.childNodes) walk(child, inner);
    if (isBlock) pieces.push({ text: "" });
  };
  walk(root);
  const found: SourcePiece[] = [];
  for (const { isCaption, ...piece } of pieces) {
    const [text, above] = [tidy(piece.text), found.at(-1)];
    const whole = isCaption && text && above?.picture && withCaption(above, { text });
    if (whole) found[found.length - 1] = whole;
    else if (text || piece.picture) found.push({ ...piece, text });
  }
  return found;
}

/** The parser finds nothing in a page without the tags of its parts, which HTML lets anybody leave out. */
function pageOf(html: string): Document {
  if (/<html[\s>]/i.test(html) && /<body[\s>]/i.test(html)) return parseHTML(html).document;
  const content = html.replace(/<(!doctype|\/?(html|head|body))(\s[^>]{0,2000})?>/gi, "");
  const { document } = parseHTML(`<!doctype html><html><head></head><body>${content}</body></html>`);
  document.head.append(...document.querySelectorAll("title, meta"));
  return document;
}

function readPage(material: Material): SourceText {
  const noArticle = new UnreadableFile("no article was found there");
  if (material.type && !/html/.test(material.type)) throw noArticle;
  const page = pageOf(decoded(material));
  // Only their style tells, which goes with all others below.
  for (const image of page.querySelectorAll("img[style]"))
    if (isFormula(sidesOf((name) => image.getAttribute(name))))
      image.replaceWith(image.getAttribute("alt") ?? "");
  const { address } = material;
  const base = page.querySelector("base")?.getAttribute("href") ?? "";
  const article = new Readability(page, {
    serializer: (node) => piecesOf(node, URL.canParse(base, address) ? new URL(base, address).href : address),
  }).parse();
  const words = article?.content?.filter(({ picture }) => !picture).map(({ text }) => text);
  if (!article?.content || words!.join("").length < SHORTEST_ARTICLE) throw noArticle;
  const work = {
    type: "webpage",
    title: tidy(article.title).slice(0, 500),
    author: authorsOf(article.byline),
    "container-title": tidy(article.siteName).slice(0, 500),
    URL: address,
    ...issuedOf(article.publishedTime),
  };
  return { pieces: article.content, work };
}

async function read(material: Material): Promise<SourceText> {
  if (!isPdf(material.bytes) && !material.address) throw new UnreadableFile("it is no PDF");
  const source = isPdf(material.bytes) ? await readPdf(material) : readPage(material);
  const length = source.pieces.reduce((sum, { text }) => sum + text.length, 0);
  if (length > MOST_CHARACTERS) throw new UnreadableFile("it has more than 3 MB of text");
  return source;
}

// Whatever a library throws at a file from outside is that file's fault.
export default defineJob((material: Material) =>
  read(material).catch((error: unknown) => ({
    reason: error instanceof UnreadableFile ? error.message : "it is damaged or cut off",
  })),
);
