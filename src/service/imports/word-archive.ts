// The library that reads Word files passes over much that a writer has set, so it gets a file that says it otherwise.
import { UnreadableFile } from "@model/files/import/read-file";
import { attributeOf, childAt, childrenOf, escaped, type XmlElement } from "@model/files/xml";
import { strFromU8, strToU8, type Unzipped, unzipSync, zipSync } from "fflate";
import { suggestedCuts } from "./suggested-cuts";
import { type CommentThreads, commentThreads, withCommentBookmarks } from "./word-comments";
import { formulaLine } from "./word-formula";
import { type WordStyles, withStyle, wordStyles } from "./word-styles";
import { parsedXml } from "./xml-parser";

const MOST_UNPACKED = 200 * 1024 * 1024;

/** Values may hold a bare ">". No pattern here expects one within a tag. */
const withEscapedValues = (xml: string): string =>
  xml.replace(/=\s*(?:"[^"<]*"|'[^'<]*')/g, (value) => value.replaceAll(">", "&gt;"));

/** Replaces each element of this name. A pattern would look for its end anew at every beginning that has none. */
function replaceElements(xml: string, name: string, replace: (element: string) => string): string {
  const [start, end] = [new RegExp(`<${name}(?:\\s[^<>]*)?(?<!/)>`, "g"), `</${name}>`];
  const parts: string[] = [];
  let at = 0;
  for (;;) {
    start.lastIndex = at;
    const from = start.exec(xml)?.index ?? -1;
    const to = from < 0 ? -1 : xml.indexOf(end, from);
    if (to < 0) return parts.join("") + xml.slice(at);
    parts.push(xml.slice(at, from), replace(xml.slice(from, to + end.length)));
    at = to + end.length;
  }
}

// No pattern here may pass over a "<" while it looks for ">": many tags without an end would take minutes.
const runOf = (text: string): string => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;

/** A reading aid follows its word in brackets. */
function withReading(ruby: string): string {
  const word = ruby.indexOf("<w:rubyBase>");
  return word < 0 ? ruby : ruby.slice(word) + runOf(`(${ruby.slice(0, word).replace(/<[^<>]*>/g, "")})`);
}

/** The library passes over these with all that they hold. */
const WRAPPERS = /<\/?(?:m:oMathPara|w:fldSimple|w:dir|w:bdo|w:ruby|w:rubyBase)\b[^<>]*>/g;

const NAMES_AND_MARKERS =
  /<w:bookmarkStart\b[^<>]*? w:name="([^"<>]*)"|<w:(?:foot|end)noteReference\b[^<>]*>/g;
/** With "\f" it looks like a footnote's marker; else it is the number in "see note 12". */
const FURTHER_MARKER = /\bNOTEREF\s{1,9}([^\s"<>]{1,99})(?=\s)[^"<>]{0,99}?\\f\b/;
const END_OF_FIELD = 'w:fldCharType="end"';

/** A footnote has one marker. Others are fields that show its number. */
function withFurtherMarkers(xml: string): string {
  if (!xml.includes("NOTEREF")) return xml;
  const markers = new Map<string | undefined, string>();
  let names: string[] = [];
  for (const [marker, name] of xml.matchAll(NAMES_AND_MARKERS)) {
    if (name !== undefined) names.push(name);
    else {
      for (const each of names) markers.set(each, marker);
      names = [];
    }
  }
  const short = replaceElements(xml, "w:fldSimple", (field) => {
    const marker = markers.get(FURTHER_MARKER.exec(field)?.[1]);
    return marker ? `<w:r>${marker}</w:r>` : field;
  });
  const withMarker = (text: string) => {
    const field = FURTHER_MARKER.exec(text);
    const marker = markers.get(field?.[1]);
    if (!field || !marker) return text;
    return text.slice(0, field.index) + text.slice(field.index).replace(/<w:t\b[^<>]*>[^<]*<\/w:t>/, marker);
  };
  return short.split(END_OF_FIELD).map(withMarker).join(END_OF_FIELD);
}

const PARTS_WITH_TEXT = /^word\/(?:document|footnotes|endnotes|comments)\d*\.xml$/;
const ASKED_BREAK =
  /<w:pageBreakBefore(?: w:val="(?:1|true|on)")?\s*\/>[^<]*(?:<(?!\/w:pPr>|w:pageBreakBefore)[^<]*)*<\/w:pPr>/g;

const PAGE_BREAK = '<w:r><w:br w:type="page"/></w:r>';

/** What a section says of itself stands at its end, also whether it begins a page. */
function withSectionBreaks(xml: string): string {
  const [start = "", ...sections] = replaceElements(xml, "w:sectPrChange", () => "").split(
    /(?=<w:sectPr[\s/>])/,
  );
  const beginsPage = (section: string | undefined) =>
    section !== undefined &&
    !/<w:type w:val="(?:continuous|nextColumn)"/.test(
      section.slice(0, Math.max(0, section.indexOf("</w:sectPr>"))),
    );
  return [
    start,
    ...sections.map((end, index) =>
      beginsPage(sections[index + 1]) ? end.replace("</w:p>", `${PAGE_BREAK}</w:p>`) : end,
    ),
  ].join("");
}

/** Between scenes of a novel it is a part of the text. */
const DRAWN_LINE = /<v:rect\b[^<>]* o:hr="t"[^<>]*>/g;
/** A shape may be filled with a picture. */
const PICTURE_AS_FILL = /<v:fill(?=\s[^<>]*\btype="frame")/g;

const STARS = `<w:p><w:pPr><w:jc w:val="center"/></w:pPr>${runOf("* * *")}</w:p>`;

/** A row of signs becomes such a line as well, below the paragraph before it. */
const LINE_BELOW = /<w:pBdr>\s*<w:bottom\b[^<>]*\/>\s*<\/w:pBdr>/;
export const LINE_BELOW_NAME = "line-below";

/** More than a line of space, as between scenes: our own files have it so. */
const SPACE_ABOVE = /<w:spacing\b[^<>]* w:before="(?:[4-9]\d\d|\d{4})"/;
export const SPACE_ABOVE_NAME = "space-above";

/** A large initial is a paragraph of its own, before the one that it belongs to. */
const INITIAL = /<w:framePr\b[^<>]* w:dropCap="(?!none)/;
export const INITIAL_NAME = "large-initial";

/** The library tells of bookmarks, but of none of these. */
const withBookmarks = (properties: string): string =>
  [
    properties,
    ...(LINE_BELOW.test(properties) ? [LINE_BELOW_NAME] : []),
    ...(SPACE_ABOVE.test(properties) ? [SPACE_ABOVE_NAME] : []),
    ...(INITIAL.test(properties) ? [INITIAL_NAME] : []),
  ].reduce((xml, name) => `${xml}<w:bookmarkStart w:id="0" w:name="${name}"/>`);

/** Parts a picture's description from its size in pixels. */
export const SIZE_SIGN = "\ue001";
const EMU_PER_PIXEL = 9525;

/** The library passes over how large a picture is to be seen. */
function withPictureSize(drawing: string): string {
  const [, width, height] = /<wp:extent\b[^<>]*? cx="(\d+)" cy="(\d+)"/.exec(drawing) ?? [];
  // Of a cropped picture the library gives the whole, which has other proportions.
  if (!width || !height || /<a:srcRect [^<>]*\d/.test(drawing)) return drawing;
  const size = [width, height].map((side) => Math.round(Number(side) / EMU_PER_PIXEL)).join("x");
  return drawing.replace(/<wp:docPr\b[^<>]*>/, (properties) => {
    const told = (name: string) => new RegExp(`\\s${name}="([^"<>]*)"`).exec(properties)?.[1]?.trim();
    const description = `${told("descr") || told("title") || ""}${SIZE_SIGN}${size}`;
    return properties
      .replace(/\sdescr\s*=\s*(?:"[^"<>]*"|'[^'<>]*')/, "")
      .replace("<wp:docPr", () => `<wp:docPr descr="${description}"`);
  });
}

/** The library reads boxes of text only in their older form, which some programs don't write beside the new one. */
function withTextBoxes(drawing: string): string {
  const older = drawing.slice(drawing.indexOf("<mc:Fallback"));
  if (drawing.includes("<mc:Fallback") && /<w:txbxContent|<a:blip|<v:imagedata/.test(older)) return drawing;
  const boxes: string[] = [];
  replaceElements(drawing, "w:txbxContent", (box) => {
    boxes.push(box);
    return "";
  });
  const areWhole = boxes.every((box) => box.lastIndexOf("<w:txbxContent") === 0);
  return boxes.length > 0 && areWhole ? `<w:pict>${boxes.join("")}</w:pict>` : drawing;
}

/** The library passes over charts. As a picture outside of the file one keeps its place, its size and its caption. */
const CHART = /<c:chart\b[^<>]* r:id="([^"<>]*)"[^<>]*\/>/g;
const PICTURE_OF_CHART =
  '<pic:pic xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:blipFill><a:blip r:link="$1"/></pic:blipFill></pic:pic>';

/** The words of a diagram lie in a part of their own. */
function withDiagram(drawing: string, partOf: (id: string) => Uint8Array | undefined): string {
  const part = partOf(/<dgm:relIds\b[^<>]* r:dm="([^"<>]*)"/.exec(drawing)?.[1] ?? "");
  const lines = part
    ? strFromU8(part)
        .replace(/<\/a:p>/g, "\n")
        .replace(/<[^<>]*>/g, "")
        .split("\n")
    : [];
  const words = lines.filter((line) => line.trim());
  return words.length > 0
    ? words.map((line) => `<w:t xml:space="preserve">${line}</w:t>`).join("<w:br/>")
    : drawing;
}

/**
 * By the id of a list: its look, its first number and, if it begins anew, its id. Others go on with the numbers of their
 * look. Nothing for a list without signs, into which some programs put the further paragraphs of an item.
 */
type Lists = ReadonlyMap<string | undefined, string | undefined>;

/** What stands before the items of each level, such as "%1.%2", how its numbers are written, and the first one. */
export type ListLooks = ReadonlyMap<
  string | undefined,
  readonly { readonly text: string; readonly format: string; readonly first: number }[]
>;

/** The library also reads what isn't quite well formed, so that is no reason to refuse a file here. */
function rootOf(lists: string): XmlElement | undefined {
  try {
    return parsedXml(lists);
  } catch {
    return undefined;
  }
}

function listsIn(xml: string): { readonly lists: Lists; readonly looks: ListLooks } {
  const root = rootOf(xml);
  const outermost = (list: XmlElement | undefined, name: string) =>
    childrenOf(list, name).find((level) => attributeOf(level, "w:ilvl") === "0");
  const numberIn = (element: XmlElement | undefined) => attributeOf(element, "w:val");
  const looks = new Map(
    childrenOf(root, "w:abstractNum").map((look) => [attributeOf(look, "w:abstractNumId"), look]),
  );
  const isBlank = (level: XmlElement) =>
    /^[\s\uf020]*$/.test(numberIn(childAt(level, "w:lvlText")) ?? "?") && !childAt(level, "w:lvlPicBulletId");
  const lists = new Map(
    childrenOf(root, "w:num").map((list) => {
      const [id, lookId] = [attributeOf(list, "w:numId"), numberIn(childAt(list, "w:abstractNumId"))];
      const look = looks.get(lookId);
      const levels = childrenOf(look, "w:lvl");
      if (levels.length > 0 && levels.every(isBlank)) return [id, undefined];
      const own = numberIn(childAt(outermost(list, "w:lvlOverride"), "w:startOverride"));
      const first = Number(own ?? numberIn(childAt(outermost(look, "w:lvl"), "w:start"))) || 1;
      return [id, [lookId, first, ...(own ? [id] : [])].join(" ")];
    }),
  );
  const levelOf = (level: XmlElement) => ({
    text: numberIn(childAt(level, "w:lvlText")) ?? "",
    format: numberIn(childAt(level, "w:numFmt")) ?? "decimal",
    first: Number(numberIn(childAt(level, "w:start")) ?? 1),
  });
  return {
    lists,
    looks: new Map(Array.from(looks, ([id, look]) => [id, childrenOf(look, "w:lvl").map(levelOf)])),
  };
}

const NO_LIST = '<w:numId w:val="0"/></w:numPr>';

/**
 * The library reads no formulas, no drawn lines and no colours, only the marker's and the font's name, and page breaks
 * in the text only, not those that a paragraph asks for. It doesn't tell which list an item belongs to, nor with which
 * number that begins, so these take the place of the item's indent.
 */
function withAllSaid(
  part: Uint8Array,
  styles: WordStyles,
  lists: Lists,
  partOf: (id: string) => Uint8Array | undefined,
): Uint8Array {
  const replacements: readonly (readonly [name: string, replace: (element: string) => string])[] = [
    ["m:oMath", (formula) => runOf(escaped(formulaLine(formula)))],
    ["w:ruby", withReading],
    ["w:rPr", (properties) => withStyle(properties, styles)],
    ["w:pPr", (properties) => withBookmarks(withStyle(properties, styles))],
    ["mc:AlternateContent", withTextBoxes],
    ["w:drawing", (drawing) => withTextBoxes(withDiagram(withPictureSize(drawing), partOf))],
  ];
  return strToU8(
    replacements
      .reduce(
        (xml, [name, replace]) => replaceElements(xml, name, replace),
        withFurtherMarkers(withCommentBookmarks(withSectionBreaks(strFromU8(part)))),
      )
      .replace(WRAPPERS, "")
      .replace(DRAWN_LINE, `${STARS}$&`)
      .replace(PICTURE_AS_FILL, "<v:imagedata")
      .replace(CHART, PICTURE_OF_CHART)
      .replace(/<w:ptab\b[^<>]*\/>/g, "<w:tab/>")
      .replace(/<w:cr\s*\/>/g, "<w:br/>")
      .replace(ASKED_BREAK, `$&${PAGE_BREAK}`)
      .replace(/<w:numId w:val="(\d+)"\s*\/>\s*<\/w:numPr>/g, (whole, id: string) => {
        const place = lists.has(id) ? lists.get(id) : `${id} 1`;
        return place ? `${whole}<w:ind w:end="${place}"/>` : NO_LIST;
      })
      .replace(/<w:rFonts\b[^<>]*>/g, "")
      .replace(/<w:color\b[^<>]*? w:val="([\dA-Fa-f]{6})"[^<>]*>/g, '<w:rFonts w:ascii="#$1"/>')
      .replace(/<w:shd\b[^<>]*? w:fill="([\dA-Fa-f]{6})"[^<>]*>/g, '<w:highlight w:val="#$1"/>'),
  );
}

/** Word's own files have some thirty. */
const MOST_LEVELS = 1000;

/** The library takes the square of their number for tags and comments that nothing ends. */
function refuseEndless(part: Uint8Array): void {
  const xml = strFromU8(part);
  let levels = 0;
  let end = 0;
  for (let at = xml.indexOf("<"); at >= 0; at = xml.indexOf("<", at + 1)) {
    const isComment = xml.startsWith("!--", at + 1);
    if (isComment) end = at = xml.indexOf("-->", at);
    else if (end < at) end = xml.indexOf(">", at);
    if (end < 0 || levels > MOST_LEVELS) throw new UnreadableFile("it is damaged or cut off");
    if (xml[at + 1] === "/") levels--;
    else if (/\w/.test(xml[at + 1]!) && xml[end - 1] !== "/") levels++;
  }
}

const entities: Readonly<Record<string, string>> = { lt: "<", gt: ">", quot: '"', apos: "'", amp: "&" };

const wordsOf = (part: Uint8Array): string =>
  replaceElements(strFromU8(part), "mc:Fallback", () => "")
    .replace(/<w:instrText\b[^<>]*>[^<]*/g, "")
    .replace(/<w:tab\/>/g, " ")
    .replace(/<\/w:p>/g, "\n")
    .replace(/<[^<>]*>/g, "")
    .replace(/&(\w+);/g, (whole, name: string) => entities[name] ?? whole)
    .trim();

type WordArchive = {
  /** For the library. */
  readonly file: Buffer;
  /** The words of the headers and footers, each once. */
  readonly margins: readonly string[];
  readonly cuts: readonly string[];
  readonly threads: CommentThreads;
  readonly styles: WordStyles;
  readonly looks: ListLooks;
};

/** The library unpacks whatever it is given, so it gets an archive whose sizes are known to be true. */
export function openedArchive(bytes: Uint8Array): WordArchive {
  let total = 0;
  const files: Unzipped = unzipSync(bytes, {
    filter: ({ originalSize, size }) => {
      total += Math.max(originalSize, size);
      if (total > MOST_UNPACKED) throw new UnreadableFile("it unpacks to more than 200 MB");
      return true;
    },
  });
  const names = Object.keys(files);
  if (!names.some((name) => name.startsWith("word/"))) throw new UnreadableFile("it is no Word document");
  for (const name of names.filter((each) => each.endsWith(".xml"))) {
    files[name] = strToU8(withEscapedValues(strFromU8(files[name]!)));
    refuseEndless(files[name]);
  }
  const margins = names.filter((name) => /^word\/(?:header|footer)\d*\.xml$/.test(name)).sort();
  const textOf = (name: string) => (files[name] ? strFromU8(files[name]) : "");
  const styles = wordStyles(textOf("word/styles.xml"));
  const { lists, looks } = listsIn(textOf("word/numbering.xml"));
  const targets = new Map(
    childrenOf(parsedXml(textOf("word/_rels/document.xml.rels") || "<none/>")).map((part) => [
      attributeOf(part, "Id"),
      attributeOf(part, "Target")?.replace(/^(?:\/word\/)?/, "word/"),
    ]),
  );
  const partOf = (id: string) => files[targets.get(id) ?? ""];
  const said = names.map(
    (name) =>
      [
        name,
        PARTS_WITH_TEXT.test(name) ? withAllSaid(files[name]!, styles, lists, partOf) : files[name]!,
      ] as const,
  );
  return {
    styles,
    looks,
    cuts: suggestedCuts(
      names
        .filter((name) => PARTS_WITH_TEXT.test(name))
        .sort()
        .map(textOf),
    ),
    file: Buffer.from(zipSync(Object.fromEntries(said), { level: 0 })),
    threads: commentThreads(textOf("word/comments.xml"), textOf("word/commentsExtended.xml")),
    margins: [...new Set(margins.map((name) => wordsOf(files[name]!)))].filter((text) => /\p{L}/u.test(text)),
  };
}
