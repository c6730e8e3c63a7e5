// The title page, header and footer of an FDX file.
import {
  type HeaderOrFooter,
  marginSections,
  type TemplateText,
} from "@model/document/lines/headers-footers";
import type { Front, PrintFacts } from "@model/print/templates";
import { element, type XmlElement } from "../xml";
import { fdxLabels, fdxStyleString, fdxTextAttrs, plainParagraphSpec } from "./fdx-values";

type Script = PrintFacts["script"];

const titleLine = (text: string, Style?: string, alignment = "Center"): XmlElement =>
  element("Paragraph", plainParagraphSpec("1.00", "7.74", alignment), element("Text", { Style }, text));

const emptyLines = (count: number): XmlElement[] => Array.from({ length: count }, () => titleLine(" "));

export function titlePage(
  { title, subtitle, "written-by": authors, info }: Script,
  { words, fill }: Front,
): XmlElement {
  const page = info?.["title-page"] ?? {};
  const styles = (name: "title" | "subtitle") => [
    page[`${name}/bold?`] && "Bold",
    page[`${name}/underline?`] && "Underline",
  ];
  const linesOf = (box: TemplateText | null | undefined) => {
    const text = fill(box?.t);
    return text.trim() ? text.split(/\r?\n/) : [];
  };
  const credit = authors?.trim()
    ? [
        ...emptyLines(subtitle ? 2 : 1),
        titleLine(info?.["written-by"] ?? words["written-by"]),
        ...emptyLines(subtitle ? 1 : 2),
        titleLine(authors),
      ]
    : [];
  const source = fill(page.source?.t)
    .split(/\r?\n/)
    .map((line) => titleLine(line));
  const left = linesOf(page["contact-left"]).map((line) => titleLine(line, undefined, "Left"));
  const side = left.length > 0 ? "Right" : "Left";
  const contacts = [...left, ...linesOf(page.contact).map((line) => titleLine(line, undefined, side))];
  const filler = contacts.length > 0 ? 34 - source.length - credit.length - contacts.length : 0;
  const content = [
    ...emptyLines(15),
    titleLine(title ?? "", fdxStyleString(...styles("title"), "AllCaps")),
    ...emptyLines(2),
    titleLine(subtitle || " ", fdxStyleString(...styles("subtitle"))),
    ...credit,
    ...emptyLines(4),
    ...source,
    ...emptyLines(filler),
    ...contacts,
  ];
  return element("TitlePage", {}, element("Content", {}, content));
}

const dynamicLabels = new Map([
  ...Array.from(fdxLabels, ([label, placeholder]) => [placeholder, label] as const),
  ["{{ collated-revision-with-date }}", "Collated Revisions"],
]);

function templateRuns(template: TemplateText | null | undefined, { fill }: Front): XmlElement[] {
  const attributes = fdxTextAttrs(template);
  return (template?.t ?? "").split(/\{\{|\}\}/).flatMap((piece, index) => {
    if (index % 2 === 0) return piece ? [element("Text", attributes, piece)] : [];
    const Type = dynamicLabels.get(`{{ ${piece.trim()} }}`);
    return [
      Type
        ? element("DynamicLabel", { ...attributes, Type })
        : element("Text", attributes, fill(`{{${piece}}}`)),
    ];
  });
}

function marginParagraph({ left, center, right }: HeaderOrFooter, front: Front): XmlElement {
  const spec = (alignment: string) => plainParagraphSpec("1.25", "-1.00", alignment);
  const given = [left, center, right].filter((part) => part?.t);
  if (given.length < 2) {
    const runs = given[0] ? templateRuns(given[0], front) : element("Text", {}, " ");
    return element("Paragraph", spec(right?.t ? "Right" : center?.t ? "Center" : "Left"), runs);
  }
  const tabbed = (part: TemplateText | null | undefined) =>
    part?.t ? [element("Text", fdxTextAttrs(), "\t"), ...templateRuns(part, front)] : [];
  const stops = element(
    "TabStops",
    {},
    center?.t && element("TabStop", { Position: "4.25", Type: "Center" }),
    right?.t && element("TabStop", { Position: "7.25", Type: "Right" }),
  );
  return element("Paragraph", spec("Left"), templateRuns(left, front), tabbed(center), tabbed(right), stops);
}

export function headerAndFooter({ info }: Script, front: Front): XmlElement {
  const [header, footer] = [marginSections(info?.page, "header"), marginSections(info?.page, "footer")];
  const visible = (parts: HeaderOrFooter) => (Object.values(parts).some((part) => part?.t) ? "Yes" : "No");
  return element(
    "HeaderAndFooter",
    {
      FooterFirstPage: "Yes",
      FooterVisible: visible(footer),
      HeaderFirstPage: "No",
      HeaderVisible: visible(header),
      StartingPage: "1",
    },
    element("Header", {}, marginParagraph(header, front)),
    element("Footer", {}, marginParagraph(footer, front)),
  );
}
