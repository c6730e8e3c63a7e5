import type { Keyword } from "@model/data";
import { storedColor } from "@model/document/colors";
import { type Alignment, headingKindOrder, headingLevel, listKinds } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { hexToRgb } from "@model/document/rgb";
import { emptyRichText, joinRichTexts, type Marks, type RichText } from "@model/document/rich-text";
import { shiftedNumber } from "@model/document/text-patterns";
import {
  paragraphPerLine,
  type ReadFile,
  richTextParts,
  sceneBreak,
  sliceRichText,
  trimRichText,
  withCaption,
  withEmptyLines,
} from "@model/files/import/read-file";
import { readStyledLines, type StyledLine } from "@model/files/import/styled-lines";
import { markedText } from "@model/files/markdown-inline";
import type { ReadParagraph } from "@model/files/markdown-reader";
import mammoth from "mammoth";
import { headingNumbers } from "./heading-numbers";
import {
  INITIAL_NAME,
  LINE_BELOW_NAME,
  type ListLooks,
  openedArchive,
  SIZE_SIGN,
  SPACE_ABOVE_NAME,
} from "./word-archive";
import { withCommentedWords } from "./word-comments";
import { findAll, type WordNode } from "./word-nodes";
import type { WordStyles } from "./word-styles";

type Body = { readonly body: readonly WordNode[] };
type Comment = Body & { readonly commentId: string; readonly authorName: string | null };
type WordTree = WordNode & {
  readonly notes: { resolve(reference: WordNode): Body | null };
  readonly comments: readonly Comment[];
};
type WordFile = Required<Pick<ReadFile, "comments" | "unprinted" | "cuts" | "has-tables?">> & {
  readonly tree: WordTree;
  readonly styles: WordStyles;
  readonly looks: ListLooks;
};

const PAGE_BREAK = "\f";
const TWIPS_PER_INCH = 1440;

async function opened(bytes: Uint8Array): Promise<WordFile> {
  const { file: buffer, margins, threads, styles, looks, cuts } = openedArchive(bytes);
  let tree: WordTree | undefined;
  const transformDocument = (document: WordTree) => {
    tree = document;
    return { ...document, children: [] };
  };
  await mammoth.convertToHtml({ buffer }, { transformDocument, includeEmbeddedStyleMap: false });
  const comments = tree!.comments.map(({ commentId: id, authorName, body }) => ({
    id,
    author: authorName ?? "",
    text: findAll(body, "paragraph")
      .map((paragraph) => textOf(paragraph, () => emptyRichText).t)
      .join("\n"),
    ...threads.get(id),
  }));
  return {
    tree: comments.length > 0 ? withCommentedWords(tree!) : tree!,
    comments,
    unprinted: margins,
    cuts,
    "has-tables?": findAll(tree!.children, "tableRow").some(({ children = [] }) => children.length > 1),
    styles,
    looks,
  };
}

const highlights = new Map(
  Object.entries({ green: "green", cyan: "cyan", magenta: "pink", blue: "blue", red: "red" }),
);

const channelsOf = (hex: string): readonly number[] => hexToRgb(hex) ?? [];
const lightness = ([red = 0, green = 0, blue = 0]: readonly number[]): number =>
  0.3 * red + 0.6 * green + 0.1 * blue;

/** Near black it says nothing, and light words can't be read without the ground that they had in the file. */
function textColorOf(hex: string): string | undefined {
  const channels = channelsOf(hex);
  return Math.max(...channels) > 80 && lightness(channels) < 200 ? storedColor(hex, 60) : undefined;
}

function highlightOf(name: string): string | undefined {
  if (!name.startsWith("#")) return highlights.get(name) ?? "yellow";
  const channels = channelsOf(name);
  return lightness(channels) > 100 && Math.min(...channels) < 240 ? storedColor(name, 10) : undefined;
}

const wordsOf = ({ value = "\t", type }: WordNode, place: WordNode["verticalAlignment"]): string =>
  type === "text" && (place === "superscript" || place === "subscript") ? shiftedNumber(value, place) : value;

const marksOf = (node: WordNode): Marks => ({
  ...(node.isBold && { b: true }),
  ...(node.isItalic && { i: true }),
  ...(node.isUnderline && { u: true }),
  ...(node.isStrikethrough && { s: true }),
  ...(node.isAllCaps && { "upper-case": true }),
  ...(node.highlight && { highlight: highlightOf(node.highlight) }),
  ...(node.font && { "text-color": textColorOf(node.font) }),
  ...(node.href && { link: node.href }),
  ...(node.commentIds && { comment: node.commentIds }),
});

/** `footnoteOf` gives what stands in the place of a note's reference. */
function textOf(
  node: WordNode,
  footnoteOf: (reference: WordNode) => RichText,
  outer: Marks = {},
  run?: WordNode,
): RichText {
  const marks = { ...outer, ...marksOf(node), ...(outer.link && { u: null, "text-color": null }) };
  if (node.type === "noteReference") return footnoteOf(node);
  if (node.type === "text" || node.type === "tab")
    return markedText(wordsOf(node, run?.verticalAlignment), marks);
  if (node.type === "checkbox") return { t: node.checked ? "☒" : "☐" };
  if (node.breakType) return { t: node.breakType === "line" ? "\n" : PAGE_BREAK };
  return (node.children ?? [])
    .map((child) => textOf(child, footnoteOf, marks, node))
    .reduce(joinRichTexts, emptyRichText);
}

const bodyText = (note: Body | null): RichText =>
  trimRichText(
    findAll(note?.body, "paragraph")
      .flatMap((paragraph) => [textOf(paragraph, () => emptyRichText), { t: " " }])
      .reduce(joinRichTexts, emptyRichText),
  );

/** Word makes its table of contents from the headings, and that of figures from captions. Those come in themselves. */
const isContents = (node: WordNode): boolean =>
  /^(?:toc ?(?:\d|heading)|table ?of ?figures)$/i.test(styleOf(node));

const hasBookmark = (node: WordNode | undefined, name: string): boolean =>
  findAll(node?.children, "bookmarkStart").some((bookmark) => bookmark.name === name);

/** Puts each large initial before the other letters of its word. */
const withInitials = (nodes: readonly WordNode[]): readonly WordNode[] =>
  nodes.reduce<WordNode[]>((joined, node, index) => {
    const above = nodes[index - 1];
    const hasInitial =
      above?.type === "paragraph" && node.type === "paragraph" && hasBookmark(above, INITIAL_NAME);
    const initial = hasInitial ? joined.pop()?.children : undefined;
    joined.push(initial ? { ...node, children: [...initial, ...(node.children ?? [])] } : node);
    return joined;
  }, []);

/** Or a sign. */
const hasWords = (nodes: readonly WordNode[]): boolean =>
  findAll(nodes, "text", "checkbox", "noteReference").some(({ value }) => value?.trim() !== "");

const hasPicture = (nodes: readonly WordNode[]): boolean => findAll(nodes, "image").length > 0;

/** The paragraphs, and each row of a table as one if every cell holds no more than a line. */
function linesOf(nodes: readonly WordNode[] = []): WordNode[] {
  return withInitials(nodes).flatMap((node): WordNode[] => {
    if (node.type === "paragraph") return isContents(node) ? [] : [node];
    // Pictures of Word's older kind come behind their paragraph.
    if (node.type === "image") return [{ type: "paragraph", children: [node] }];
    if (node.type !== "tableRow") return linesOf(node.children);
    const cells = (node.children ?? []).map(({ children }) => linesOf(children));
    const isRow = cells.length > 1 && cells.every((cell) => cell.length <= 1 && !cell[0]?.numbering);
    // Each cell is read once, or tables in each other would take twice as long with each more.
    if (!isRow) return cells.filter((cell) => cell.length > 1 || hasWords(cell) || hasPicture(cell)).flat();
    const isSaid = hasWords(cells.flat());
    if (!isSaid && !hasPicture(cells.flat())) return [];
    const between = isSaid ? [{ type: "text", value: " | " }] : [];
    const words = cells.flatMap(([line], index) => [...(index ? between : []), ...(line?.children ?? [])]);
    return [{ type: "paragraph", children: words }];
  });
}

const alignmentOf = ({ alignment }: WordNode): Alignment =>
  alignment === "center" ? ":center" : alignment === "right" || alignment === "end" ? ":right" : ":left";

const styleOf = (node: WordNode): string => node.styleName ?? node.styleId ?? "";

/** The first of the style's names that says something: a style of one's own is often based on such a one. */
const namedLevel = (names: readonly string[], prefix: string): number | undefined =>
  names.flatMap((name) => Number(new RegExp(`^${prefix} ?(\\d)$`, "i").exec(name)?.[1]) || [])[0];

function kindOf(node: WordNode, names: readonly string[]): Keyword {
  const level = namedLevel(names, "heading");
  if (level) return headingKindOrder[level - 1] ?? ":heading-4";
  const is = (pattern: RegExp) => names.some((name) => pattern.test(name));
  if (is(/^title$/i)) return ":title";
  if (node.numbering) return node.numbering.isOrdered ? ":list-numbered" : ":list";
  return is(/quot|^block ?text$/i) ? ":quote" : ":general";
}

/** The words under a picture, by the names that different programs give to their style. */
const isCaption = (node: WordNode): boolean =>
  /^(?:(?:(?:image|figure) ?)?caption|illustration|figure|drawing)$/i.test(styleOf(node)) &&
  findAll(node.children, "text").length > 0;

/** Headings may have numbers as well, but are no items. */
const listOf = (node: WordNode, names: readonly string[]): WordNode["numbering"] =>
  listKinds.has(kindOf(node, names)) ? node.numbering : undefined;

/** A checklist's boxes are signs before plain words. */
const BOX = /^([☐☑☒])\s*/;

function levelOf({ numbering, indent }: WordNode, names: readonly string[]): number {
  const given = Number(numbering?.level ?? Math.round(Number(indent?.start ?? 0) / 720) - 1);
  return Math.max(0, given || (namedLevel(names, "list (?:bullet|number)") ?? 1) - 1);
}

function documentParagraph(
  node: WordNode,
  text: RichText,
  startsPage: boolean,
  names: readonly string[],
): Paragraph {
  const box = BOX.exec(text.t);
  const align = alignmentOf(node);
  return newParagraph(box ? ":list-check" : kindOf(node, names), {
    content: trimRichText(sliceRichText(text, box?.[0].length ?? 0, text.t.length)),
    ...((box || listOf(node, names)) && { "indent-level": levelOf(node, names) }),
    ...(box && box[1] !== "☐" && { "checked?": true }),
    ...((align !== ":left" || startsPage) && {
      format: { ...(align !== ":left" && { align }), ...(startsPage && { "page-break?": true }) },
    }),
  });
}

/** Another list may stand in an item. */
const isInsideItem = (node: WordNode, names: readonly string[]): boolean =>
  levelOf(node, names) > 0 && Boolean(listOf(node, names) || BOX.test(textOf(node, () => emptyRichText).t));

/**
 * The numbers of the items in lists that go on after other text, or begin at another number. Lists here begin at 1, so
 * such items become text with their numbers.
 */
function looseNumbers(
  nodes: readonly WordNode[],
  namesOf: (node: WordNode) => readonly string[],
): ReadonlyMap<WordNode, number> {
  const [counts, running, loose] = [new Map<string, number>(), new Set<string>(), new Set<string>()];
  const numbers = new Map<WordNode, readonly [list: string, number: number]>();
  /** The list that goes on with the numbers of a look. */
  const lists = new Map<string, string>();
  const begun = new Set<string>();
  let last = "";
  for (const node of nodes) {
    const { indent, children } = node;
    const names = namesOf(node);
    const numbering = listOf(node, names);
    const given = numbering?.isOrdered && Number(numbering.level) === 0 ? indent?.end : undefined;
    if (given) {
      const [look = "", start, own = ""] = given.split(" ");
      const first = Number(start ?? 1);
      if (!lists.has(look) || (own && !begun.has(own))) {
        // Some programs write a list for each item, which goes on from the one above.
        const goesOn = running.has(last) && counts.get(last) === first - 1;
        lists.set(look, goesOn ? last : given);
        begun.add(own);
      }
      const list = lists.get(look)!;
      last = list;
      const number = (counts.get(list) ?? first - 1) + 1;
      if (number > 1 && !running.has(list)) loose.add(list);
      counts.set(list, number);
      running.add(list);
      numbers.set(node, [list, number]);
    } else if (hasWords(children ?? []) && !isInsideItem(node, names)) running.clear();
    // It comes behind its item.
    if (hasPicture(children ?? [])) running.clear();
  }
  return new Map(
    Array.from(numbers).flatMap(([node, [list, number]]) =>
      loose.has(list) ? [[node, number] as const] : [],
    ),
  );
}

const hasLineBelow = (node: WordNode | undefined): boolean => hasBookmark(node, LINE_BELOW_NAME);

/** The pictures of a paragraph; what they hold goes into the map. */
async function picturesOf(node: WordNode, files: Map<string, Uint8Array>): Promise<ReadParagraph[]> {
  const pictures: ReadParagraph[] = [];
  for (const image of findAll(node.children, "image")) {
    const [description = "", size = ""] = (image.altText ?? "").split(SIZE_SIGN);
    const [width = 0, height = 0] = size.split("x").map(Number);
    const align = alignmentOf(node);
    const picture = newParagraph(":image", {
      content: { t: description },
      ...(width > 0 && height > 0 && { "dims-px": [width, height] }),
      ...(align !== ":left" && { format: { align } }),
    });
    // One that is only linked can't be read, now or later.
    const content = await image.readAsBuffer?.().catch(() => undefined);
    if (content) files.set(picture.id, content);
    pictures.push({ ...picture, "__image-src": content ? picture.id : "" });
  }
  return pictures;
}

async function readAsDocument({ tree, styles, looks, ...aside }: WordFile): Promise<ReadFile> {
  const paragraphs: ReadParagraph[] = [];
  const footnotes = new Map<string, Paragraph>();
  const pictures = new Map<string, Uint8Array>();
  const footnoteOf = (reference: WordNode) => {
    const name = `${reference.noteType} ${reference.noteId}`;
    const footnote =
      footnotes.get(name) ?? newParagraph(":footnote", { content: bodyText(tree.notes.resolve(reference)) });
    footnotes.set(name, footnote);
    return markedText("*", { footnote: footnote.id });
  };
  let startsPage = false;
  let isBelowEmpty = false;
  const belowEmpty = new Set<Paragraph["id"]>();
  const nodes = linesOf(tree.children);
  const namesOf = (node: WordNode) => styles.get(node.styleId ?? "")?.names ?? [styleOf(node)];
  const numbers = looseNumbers(nodes, namesOf);
  const signs = headingNumbers(nodes, (node) => headingLevel(kindOf(node, namesOf(node))) > 0, looks);
  const addPictures = async (node: WordNode, wasBroken: boolean) => {
    const [first, ...others] = await picturesOf(node, pictures);
    if (!first) return;
    isBelowEmpty = false;
    const isOnTop = startsPage && wasBroken;
    paragraphs.push(
      isOnTop ? { ...first, format: { ...first.format, "page-break?": true } } : first,
      ...others,
    );
    if (isOnTop) startsPage = false;
  };
  for (const [index, each] of nodes.entries()) {
    const number = numbers.get(each);
    const node = number ? { ...each, numbering: null } : each;
    const names = namesOf(node);
    // Other kinds have a look of their own.
    const isPlain = kindOf(node, names) === ":general";
    const words = textOf(node, footnoteOf, isPlain ? styles.get(node.styleId ?? "")?.paragraphMarks : {});
    const sign = signs.get(each) ?? (number && words.t.trim() ? `${number}.` : undefined);
    const text = sign ? joinRichTexts({ t: `${sign} ` }, words) : words;
    const wasBroken = startsPage || findAll(node.children, "break", "image")[0]?.breakType === "page";
    // Words on the next line stand below it.
    const isAbove = /^[^\S\n\f]*\n/.test(text.t) && hasPicture(node.children ?? []);
    if (isAbove) await addPictures(node, wasBroken);
    const last = paragraphs.at(-1);
    const whole =
      isCaption(node) && last?.kind === ":image" && withCaption(last, { content: trimRichText(text) });
    if (whole) paragraphs[paragraphs.length - 1] = whole;
    else
      for (const [part, page] of richTextParts(text, PAGE_BREAK).entries()) {
        startsPage ||= part > 0 && paragraphs.length > 0;
        if (!page.t.trim()) {
          isBelowEmpty = paragraphs.length > 0;
          continue;
        }
        const lines = paragraphPerLine(documentParagraph(node, page, startsPage, names));
        isBelowEmpty ||= hasBookmark(node, SPACE_ABOVE_NAME);
        if (isBelowEmpty && !startsPage) belowEmpty.add(lines[0]!.id);
        paragraphs.push(...lines);
        startsPage = isBelowEmpty = false;
      }
    // Paragraphs with the same line have one below them all; a heading's belongs to its look.
    if (hasLineBelow(node) && !hasLineBelow(nodes[index + 1]) && isPlain) {
      paragraphs.push(sceneBreak());
      isBelowEmpty = false;
    }
    if (!isAbove) await addPictures(node, wasBroken);
  }
  return {
    ...aside,
    paragraphs: withEmptyLines(paragraphs, belowEmpty),
    footnotes: [...footnotes.values()],
    pictures,
  };
}

const withSpaces = ({ t, ...marks }: RichText): RichText => ({ t: t.replaceAll(PAGE_BREAK, " "), ...marks });

async function readAsScreenplay({
  tree,
  unprinted: margins,
  styles: _styles,
  looks: _looks,
  ...aside
}: WordFile): Promise<ReadFile> {
  const unprinted = [...margins];
  const pictures = new Map<string, Uint8Array>();
  const footnoteOf = (reference: WordNode) => {
    unprinted.push(bodyText(tree.notes.resolve(reference)).t);
    return emptyRichText;
  };
  const lines: StyledLine[] = [];
  let startsPage = false;
  for (const node of linesOf(tree.children)) {
    const text = textOf(node, footnoteOf);
    const content = withSpaces(text);
    const [above, picture] = [lines.at(-1), lines.at(-1)?.pictures?.at(-1)];
    const whole = picture && isCaption(node) && withCaption(picture, { content: trimRichText(content) });
    if (above && whole)
      lines[lines.length - 1] = { ...above, pictures: [...above.pictures!.slice(0, -1), whole] };
    else
      lines.push({
        content,
        style: styleOf(node),
        indent: (Number(node.indent?.start ?? 0) + Number(node.indent?.firstLine ?? 0) || 0) / TWIPS_PER_INCH,
        align: alignmentOf(node),
        "starts-page?": startsPage || text.t.startsWith(PAGE_BREAK),
        pictures: await picturesOf(node, pictures),
      });
    startsPage = text.t.endsWith(PAGE_BREAK);
  }
  return { ...readStyledLines(lines), ...aside, pictures, unprinted };
}

export async function readDocx(bytes: Uint8Array, isDocument: boolean): Promise<ReadFile> {
  const file = await opened(bytes);
  return isDocument ? readAsDocument(file) : readAsScreenplay(file);
}
