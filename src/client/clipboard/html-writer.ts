import { lookup } from "@model/data";
import { directionWithin } from "@model/document/direction";
import { upperCaseKinds } from "@model/document/document-format";
import {
  documentElementTable,
  headingKindOrder,
  listKinds,
  screenplayElementTable,
} from "@model/document/element-kinds";
import { withLineBreaks } from "@model/document/further-lines";
import { imageSizeInFiles } from "@model/document/lines/image-size";
import { lineOfLink } from "@model/document/own-links";
import type { Paragraph } from "@model/document/paragraph";
import { colorsOf, layoutOf } from "@model/document/prose-look";
import { markSegments, type ParagraphId, type RichText } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import { quotationLine } from "./quotations";

export const escaped = (text: string): string =>
  text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

const tags = [
  ["b", "b"],
  ["i", "i"],
  ["u", "u"],
  ["s", "s"],
  ["highlight", "mark"],
] as const;

type Options = {
  readonly imageFolder: string;
  readonly citationStyle: string | undefined;
  /** What the writer has set for the kinds of the document. */
  readonly elements: Parameters<typeof layoutOf>[0]["elements"];
  /** It is printed whole: cross-references lead to their lines, and not into the app. */
  readonly isWhole?: boolean;
};

type Laid = Options & { readonly lines: ReadonlySet<ParagraphId> };

const anchorOf = (id: ParagraphId): string => `line-${id}`;

const styleOf = (declarations: readonly (string | false | undefined)[]): string => {
  const given = declarations.filter(Boolean).join(";");
  return given && ` style="${escaped(given)}"`;
};

/** Bullets, numbers and bars stand on the side where the text begins. */
const directionOf = ({ content }: Paragraph, around?: Paragraph): string => {
  const direction = directionWithin(around?.content?.t, content?.t);
  return direction ? ` dir="${direction}"` : "";
};

const inline = ({ lines }: Laid, value: RichText | undefined, isInCapitals = false): string =>
  markSegments((text, marks) => {
    const shown = escaped(isInCapitals || marks["upper-case"] ? text.toUpperCase() : text).replaceAll(
      "\n",
      "<br>",
    );
    const { ink, ground } = colorsOf(marks);
    const colored = ink ? `<span${styleOf([`color:${ink}`])}>${shown}</span>` : shown;
    const styled = tags.reduce((html, [key, tag]) => {
      const style = key === "highlight" && marks[key] !== true && ground && `background:${ground}`;
      return marks[key] ? `<${tag}${styleOf([style])}>${html}</${tag}>` : html;
    }, colored);
    const line = lineOfLink(marks.link, lines);
    const href = line ? `#${anchorOf(line)}` : safeLink(marks.link);
    return href ? `<a href="${escaped(href)}">${styled}</a>` : styled;
  }, value ?? { t: "" }).join("");

function blockHtml(paragraph: Paragraph, options: Laid, list: Paragraph | undefined): string {
  const { kind, content, "image-id": imageId, "dims-px": pixels } = paragraph;
  const { align, firstLineCm, leftCm, lineHeight, startsPage, topPt, isLight } = layoutOf(options, paragraph);
  const ofScript = lookup(documentElementTable, kind)
    ? undefined
    : lookup(screenplayElementTable, kind)?.format;
  const side = align ?? ofScript?.align?.slice(1);
  const layout = [
    ofScript && `margin:${(ofScript.top ?? 0) * 12}pt 0 0 ${((ofScript.indent ?? 0) * 0.254).toFixed(2)}cm`,
    side && `text-align:${side}`,
    firstLineCm !== undefined && `text-indent:${firstLineCm}cm`,
    leftCm !== undefined && `margin-left:${leftCm}cm`,
    lineHeight !== undefined && `line-height:${lineHeight}`,
    isLight && "font-weight:normal",
  ];
  // Word processors don't know the newer name.
  const above = [startsPage && "page-break-before:always", topPt !== undefined && `margin-top:${topPt}pt`];
  const anchor = options.isWhole ? ` id="${anchorOf(paragraph.id)}"` : "";
  const style = anchor + styleOf([...above, ...layout]);
  if (kind === ":citation")
    return `<blockquote${style}>${escaped(quotationLine(paragraph, options.citationStyle))}</blockquote>`;
  const text = inline(options, content, upperCaseKinds.has(kind));
  if (imageId) {
    const [width, height] = pixels ? imageSizeInFiles(pixels) : [];
    const size = width ? ` width="${width}" height="${height}"` : "";
    const picture = `<img src="${escaped(`${options.imageFolder}/${imageId}`)}" alt="${escaped(content?.t ?? "")}"${size}>`;
    const caption = text && `<figcaption><p>${text}</p></figcaption>`;
    return `<figure${style}><p>${picture}</p>${caption}</figure>`;
  }
  if (listKinds.has(kind)) {
    const box =
      kind === ":list-check" ? `<input type="checkbox"${paragraph["checked?"] ? " checked" : ""}> ` : "";
    return `<li${directionOf(paragraph, list)}${style}>${box}${text}</li>`;
  }
  const level = kind === ":title" ? 1 : (headingKindOrder as readonly string[]).indexOf(kind) + 1;
  const tag = level > 0 ? `h${level}` : kind === ":quote" ? "blockquote" : "p";
  const { character, "right-character": rightCue, "right-content": right } = paragraph;
  const direction = directionOf(paragraph);
  const fields = [
    inline(options, character, true),
    text || "<br>",
    inline(options, rightCue, true),
    inline(options, right),
  ];
  return fields
    .filter(Boolean)
    .map((html, index) => `<${tag}${direction}${index === 0 ? style : styleOf(layout)}>${html}</${tag}>`)
    .join("");
}

/** For other applications. The footnotes have their numbers in the text. */
export function paragraphsToHtml(paragraphs: readonly Paragraph[], options: Options): string {
  let html = "";
  const lists: { readonly tag: string; readonly first: Paragraph }[] = [];
  const closeTo = (depth: number) => {
    while (lists.length > depth) html += `</${lists.pop()?.tag}>`;
  };
  const shown = withLineBreaks(paragraphs);
  const laid = { ...options, lines: new Set(options.isWhole ? shown.map(({ id }) => id) : []) };
  for (const paragraph of shown) {
    const depth = listKinds.has(paragraph.kind) ? (paragraph["indent-level"] ?? 0) + 1 : 0;
    const tag = paragraph.kind === ":list-numbered" ? "ol" : "ul";
    closeTo(depth > 0 && lists[depth - 1]?.tag !== tag ? depth - 1 : depth);
    while (lists.length < depth) {
      html += `<${tag}${directionOf(paragraph, lists.at(-1)?.first)}>`;
      lists.push({ tag, first: paragraph });
    }
    html += blockHtml(paragraph, laid, lists.at(-1)?.first);
  }
  closeTo(0);
  return html;
}
