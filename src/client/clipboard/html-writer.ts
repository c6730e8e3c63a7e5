import { upperCaseKinds } from "@model/document/document-format";
import { headingKindOrder, listKinds } from "@model/document/element-kinds";
import type { Paragraph } from "@model/document/paragraph";
import { markSegments, type RichText } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";

const escaped = (text: string): string => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

const tags = [
  ["b", "b"],
  ["i", "i"],
  ["u", "u"],
  ["s", "s"],
  ["highlight", "mark"],
] as const;

const inline = (value: RichText | undefined, isInCapitals = false): string =>
  markSegments((text, marks) => {
    const shown = escaped(isInCapitals || marks["upper-case"] ? text.toUpperCase() : text).replaceAll(
      "\n",
      "<br>",
    );
    const styled = tags.reduce((html, [key, tag]) => (marks[key] ? `<${tag}>${html}</${tag}>` : html), shown);
    const href = safeLink(marks.link);
    return href ? `<a href="${escaped(href)}">${styled}</a>` : styled;
  }, value ?? { t: "" }).join("");

function blockHtml(paragraph: Paragraph, imageFolder: string): string {
  const { kind, content, "image-id": imageId } = paragraph;
  const text = inline(content, upperCaseKinds.has(kind));
  if (imageId)
    return `<p><img src="${escaped(`${imageFolder}/${imageId}`)}" alt="${escaped(content?.t ?? "")}"></p>`;
  if (listKinds.has(kind)) {
    const box =
      kind === ":list-check" ? `<input type="checkbox"${paragraph["checked?"] ? " checked" : ""}> ` : "";
    return `<li>${box}${text}</li>`;
  }
  const level = kind === ":title" ? 1 : (headingKindOrder as readonly string[]).indexOf(kind) + 1;
  const tag = level > 0 ? `h${level}` : kind === ":quote" ? "blockquote" : "p";
  const { character, "right-character": rightCue, "right-content": right } = paragraph;
  const fields = [inline(character, true), text || "<br>", inline(rightCue, true), inline(right)];
  return fields.map((html) => html && `<${tag}>${html}</${tag}>`).join("");
}

/** For other applications. */
export function paragraphsToHtml(paragraphs: readonly Paragraph[], imageFolder: string): string {
  let html = "";
  const lists: string[] = [];
  const closeTo = (depth: number) => {
    while (lists.length > depth) html += `</${lists.pop()}>`;
  };
  for (const paragraph of paragraphs) {
    const depth = listKinds.has(paragraph.kind) ? (paragraph["indent-level"] ?? 0) + 1 : 0;
    const tag = paragraph.kind === ":list-numbered" ? "ol" : "ul";
    closeTo(depth > 0 && lists[depth - 1] !== tag ? depth - 1 : depth);
    while (lists.length < depth) {
      html += `<${tag}>`;
      lists.push(tag);
    }
    html += blockHtml(paragraph, imageFolder);
  }
  closeTo(0);
  return html;
}
