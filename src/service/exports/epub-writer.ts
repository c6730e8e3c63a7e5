import { randomUUID } from "node:crypto";
import { directionWithin } from "@model/document/direction";
import { listKinds } from "@model/document/element-kinds";
import { imageSizeInFiles } from "@model/document/lines/image-size";
import type { Paragraph } from "@model/document/paragraph";
import { layoutOf } from "@model/document/prose-look";
import type { ParagraphId } from "@model/document/rich-text";
import { element, type XmlElement, type XmlNode, xmlText } from "@model/files/xml";
import { wordsOf } from "@model/outline/namesakes";
import { strToU8, type Zippable, zipSync } from "fflate";
import { type Book, type Role, roleOf, type Span, spansOf } from "./book";

const STYLES = `img { max-width: 100%; height: auto; }
p { margin-bottom: 0; }
blockquote > p { margin: 0; }
figure { margin: 1em 0; }
figcaption, aside { font-size: 0.85em; }
li.check { list-style: none; }
ul > [dir], ol > [dir], li > ul[dir], li > ol[dir] { margin-inline: 2.5em -2.5em; }
.title { font-size: 2.2em; }
`;

const tags: Readonly<Record<Role, string>> = {
  title: "h1",
  "heading-1": "h1",
  "heading-2": "h2",
  "heading-3": "h3",
  "heading-4": "h4",
  quote: "p",
  caption: "p",
  text: "p",
};

const tagOf = (paragraph: Paragraph): string => tags[roleOf(paragraph)];

/** With the file of each line. */
type Volume = Book & { readonly files: ReadonlyMap<ParagraphId, string> };

const anchorOf = (id: ParagraphId): string => `h-${id}`;

function spanNode({ files }: Volume, span: Span): XmlNode {
  const { text, note, target, ink, ground, b, i, u, s } = span;
  const href = target ? `${files.get(target)}#${anchorOf(target)}` : span.href;
  if (note)
    return element("sup", {}, element("a", { "epub:type": "noteref", href: `#note-${note}` }, String(note)));
  if (text === "\n") return element("br");
  // A reader that shows light words on a dark page would leave them light on this ground, too.
  const color = ink ?? (ground && "#000000");
  const style = [color && `color: ${color}`, ground && `background: ${ground}`].filter(Boolean).join("; ");
  const names = [b && "strong", i && "em", u && "u", s && "s"].flatMap((name) => name || []);
  const inner = names.reduce<XmlNode>((node, name) => element(name, {}, node), text);
  const colored = style ? element("span", { style }, inner) : inner;
  return href ? element("a", { href }, colored) : colored;
}

const inline = (book: Volume, paragraph: Paragraph): XmlNode[] =>
  spansOf(book, paragraph).map((span) => spanNode(book, span));
const levelOf = (paragraph: Paragraph | undefined): number => paragraph?.["indent-level"] ?? 0;
/** Bullets, numbers and insets stand on the side where the text begins. */
const directionOf = ({ content }: Paragraph, around?: Paragraph) =>
  directionWithin(around?.content?.t, content?.t);
const listTag = ({ kind }: Paragraph): string => (kind === ":list-numbered" ? "ol" : "ul");
const pictureName = (book: Book, id: string | undefined) =>
  `picture-${[...book.pictures.keys()].indexOf(id) + 1}.${book.pictures.get(id)?.type}`;

/** The contents name headings, and cross-references any line. */
const idOf = ({ targets }: Book, paragraph: Paragraph): string | undefined =>
  tagOf(paragraph) !== "p" || targets.has(paragraph.id) ? anchorOf(paragraph.id) : undefined;

/** Takes the items of one list off the front of `rest`, each with the deeper ones after it. */
function takeList(book: Volume, rest: Paragraph[], around?: Paragraph): XmlElement {
  const first = rest[0]!;
  const isItem = (paragraph: Paragraph | undefined) => paragraph && listKinds.has(paragraph.kind);
  const items: XmlElement[] = [];
  while (isItem(rest[0]) && levelOf(rest[0]) === levelOf(first) && listTag(rest[0]!) === listTag(first)) {
    const item = rest.shift()!;
    const inner: XmlElement[] = [];
    while (isItem(rest[0]) && levelOf(rest[0]) > levelOf(item)) inner.push(takeList(book, rest, item));
    const box = item.kind === ":list-check" && (item["checked?"] ? "☑ " : "☐ ");
    const attributes = {
      id: idOf(book, item),
      class: box ? "check" : undefined,
      dir: directionOf(item, first),
    };
    items.push(element("li", attributes, box, inline(book, item), inner));
  }
  return element(listTag(first), { dir: directionOf(first, around) }, items);
}

function blockOf(book: Volume, paragraph: Paragraph): XmlElement {
  const { kind, "image-id": imageId } = paragraph;
  const id = idOf(book, paragraph);
  const { align, firstLineCm, leftCm, lineHeight, startsPage, topPt, isLight } = layoutOf(book, paragraph);
  const declarations = [
    startsPage && "page-break-before: always",
    topPt !== undefined && `margin-top: ${topPt}pt`,
    align && `text-align: ${align}`,
    firstLineCm && `text-indent: ${firstLineCm}cm`,
    leftCm && `margin-left: ${leftCm}cm`,
    lineHeight && `line-height: ${lineHeight}`,
    isLight && "font-weight: normal",
  ];
  const style = declarations.filter(Boolean).join("; ") || undefined;
  const text = inline(book, paragraph);
  const tag = tagOf(paragraph);
  if (roleOf(paragraph) === "quote")
    return element("blockquote", { id, style, dir: directionOf(paragraph) }, element("p", {}, text));
  const file = book.pictures.get(imageId);
  if (file) {
    const [width, height] = imageSizeInFiles(paragraph["dims-px"] ?? file.size);
    const alt = paragraph.content?.t ?? "";
    const picture = element("img", { src: pictureName(book, imageId), alt, width, height });
    const caption = text.length > 0 && element("figcaption", {}, text);
    return element("figure", { id, style, dir: directionOf(paragraph) }, picture, caption);
  }
  const attributes = {
    id,
    class: kind === ":title" ? "title" : undefined,
    style,
    dir: directionOf(paragraph),
  };
  return element(tag, attributes, text.length > 0 ? text : element("br"));
}

function page(title: string, body: readonly XmlElement[]): string {
  const head = element(
    "head",
    {},
    element("title", {}, title),
    element("link", { rel: "stylesheet", href: "styles.css" }),
  );
  const namespaces = { xmlns: "http://www.w3.org/1999/xhtml", "xmlns:epub": "http://www.idpf.org/2007/ops" };
  return xmlText(element("html", namespaces, head, element("body", {}, body)), { isIndented: false });
}

type Chapter = { readonly file: string; readonly title: string; readonly paragraphs: Paragraph[] };

function chaptersOf({ paragraphs, title }: Book): Chapter[] {
  const chapters: Chapter[] = [];
  for (const paragraph of paragraphs) {
    const isHeading = paragraph.kind === ":heading-1";
    const name = (isHeading && wordsOf(paragraph).trim()) || title;
    if (isHeading || chapters.length === 0)
      chapters.push({ file: `chapter-${chapters.length + 1}.xhtml`, title: name, paragraphs: [] });
    chapters.at(-1)!.paragraphs.push(paragraph);
  }
  return chapters;
}

function chapterPage(book: Volume, { title, paragraphs }: Chapter): string {
  const rest = [...paragraphs];
  const blocks: XmlElement[] = [];
  while (rest[0])
    blocks.push(listKinds.has(rest[0].kind) ? takeList(book, rest) : blockOf(book, rest.shift()!));
  const numbers = new Set(
    paragraphs.flatMap((each) => spansOf(book, each)).flatMap(({ note }) => note ?? []),
  );
  const notes = Array.from(numbers, (number) => {
    const footnote = book.footnotes[number - 1]!;
    const text = element("p", { dir: directionOf(footnote) }, `${number}. `, inline(book, footnote));
    return element("aside", { "epub:type": "footnote", id: `note-${number}` }, text);
  });
  return page(title, [...blocks, ...notes]);
}

function contentsPage(chapters: readonly Chapter[]): string {
  const entry = (href: string, title: string, inner: readonly XmlElement[] = []) => {
    // The numbers of all entries stand on one side.
    const link = element("a", { href, dir: directionWithin("", title) }, title);
    return element("li", {}, link, inner.length > 0 && element("ol", {}, inner));
  };
  const entries = chapters.map(({ file, title, paragraphs }) => {
    const sections = paragraphs.filter((each) => tagOf(each) === "h2" && wordsOf(each).trim());
    return entry(
      file,
      title,
      sections.map((each) => entry(`${file}#${anchorOf(each.id)}`, wordsOf(each))),
    );
  });
  return page("Contents", [
    element("nav", { "epub:type": "toc" }, element("h1", {}, "Contents"), element("ol", {}, entries)),
  ]);
}

function packageFile(book: Book, chapters: readonly Chapter[], now: Date): string {
  const item = (href: string, type: string, properties?: string) =>
    element("item", { id: href, href, "media-type": type, properties });
  const metadata = element(
    "metadata",
    { "xmlns:dc": "http://purl.org/dc/elements/1.1/" },
    element("dc:identifier", { id: "id" }, `urn:uuid:${randomUUID()}`),
    element("dc:title", {}, book.title),
    element("dc:language", {}, book.language),
    book.author !== "" && element("dc:creator", {}, book.author),
    element("meta", { property: "dcterms:modified" }, now.toISOString().replace(/\.\d+/, "")),
  );
  const manifest = element(
    "manifest",
    {},
    item("contents.xhtml", "application/xhtml+xml", "nav"),
    item("styles.css", "text/css"),
    chapters.map(({ file }) => item(file, "application/xhtml+xml")),
    Array.from(book.pictures, ([id, { type }]) =>
      item(pictureName(book, id), `image/${type.replace("jpg", "jpeg")}`),
    ),
  );
  const spine = element(
    "spine",
    { "page-progression-direction": directionWithin("", book.title) },
    chapters.map(({ file }) => element("itemref", { idref: file })),
  );
  const attributes = { xmlns: "http://www.idpf.org/2007/opf", version: "3.0", "unique-identifier": "id" };
  return xmlText(element("package", attributes, metadata, manifest, spine));
}

const container = element(
  "container",
  { version: "1.0", xmlns: "urn:oasis:names:tc:opendocument:xmlns:container" },
  element(
    "rootfiles",
    {},
    element("rootfile", { "full-path": "book/package.opf", "media-type": "application/oebps-package+xml" }),
  ),
);

export function epubFile(book: Book, now: Date): Uint8Array {
  const chapters = chaptersOf(book);
  const files: Zippable = {
    // Readers know the format by this entry: the first, and not compressed.
    mimetype: [strToU8("application/epub+zip"), { level: 0 }],
    "META-INF/container.xml": strToU8(xmlText(container)),
    "book/package.opf": strToU8(packageFile(book, chapters, now)),
    "book/contents.xhtml": strToU8(contentsPage(chapters)),
    "book/styles.css": strToU8(STYLES),
  };
  const places = chapters.flatMap(({ file, paragraphs }) => paragraphs.map(({ id }) => [id, file] as const));
  const volume = { ...book, files: new Map(places) };
  for (const chapter of chapters) files[`book/${chapter.file}`] = strToU8(chapterPage(volume, chapter));
  for (const [id, { bytes }] of book.pictures) files[`book/${pictureName(book, id)}`] = [bytes, { level: 0 }];
  return zipSync(files);
}
