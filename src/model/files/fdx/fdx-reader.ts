import { dict, type Keyword, lookup, newId } from "@model/data";
import { normalizeHexColor, storedColor } from "@model/document/colors";
import { defaultFormat, type StoredFormat } from "@model/document/document-format";
import type { Alignment, ElementFormat } from "@model/document/element-kinds";
import type { HeaderOrFooter, TemplateText } from "@model/document/lines/headers-footers";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import {
  emptyRichText,
  joinRichTexts,
  type Marks,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import { paragraphPerLine, type ReadFile, unprintedWords } from "../import/read-file";
import { readTitlePage, type TitleLine } from "../import/title-lines";
import { markedText } from "../markdown-inline";
import { attributeOf, childAt, childrenOf, element, ownText, type XmlElement } from "../xml";
import {
  changeColors,
  fdxElementNames,
  fdxLabels,
  fdxPageSizes,
  fdxStyles,
  LEFT_EDGE_INCHES,
} from "./fdx-values";

type Formats = ReadonlyMap<Keyword, ElementFormat>;

type Kinds = {
  /** How they differ from their usual look. */
  readonly formats: Formats;
  /** Those of the writer's own. */
  readonly custom: Formats;
  readonly byName: ReadonlyMap<string, Keyword>;
};

const kindsByName = new Map(Array.from(fdxElementNames, ([kind, name]) => [name.toLowerCase(), kind]));
const typeOf = (node: XmlElement): string => attributeOf(node, "Type") ?? "";

const alignments = new Map<string | undefined, Alignment>([
  ["full", ":left"],
  ["left", ":left"],
  ["center", ":center"],
  ["right", ":right"],
]);
const alignmentOf = (node: XmlElement | undefined) =>
  alignments.get(attributeOf(node, "Alignment")?.toLowerCase());

const numberOf = (node: XmlElement | undefined, name: string): number =>
  Number.parseFloat(attributeOf(node, name) ?? "");
const within = (least: number, most: number, value: number) =>
  value >= least && value <= most ? value : undefined;

const styleNames = (node: XmlElement | undefined) => attributeOf(node, "Style")?.split("+") ?? [];

const colorOf = (value: string | undefined, plain: string, shade: number): string | undefined =>
  normalizeHexColor(value) === plain ? undefined : storedColor(value, shade);

function layoutOf(spec: XmlElement | undefined): ElementFormat {
  const left = numberOf(spec, "LeftIndent");
  const breaks = attributeOf(spec, "StartsNewPage");
  return {
    top: within(0, 20, Math.trunc(numberOf(spec, "SpaceBefore") / 12)),
    align: alignmentOf(spec),
    "line-height": within(1, 4, numberOf(spec, "Spacing")),
    indent: within(-10, 60, Math.round(10 * (left - LEFT_EDGE_INCHES))),
    "indent-first": within(-10, 9, Math.round(10 * numberOf(spec, "FirstIndent"))),
    "max-chars": within(10, 80, Math.round(10 * (numberOf(spec, "RightIndent") - left))),
    "page-break?": breaks === undefined ? undefined : breaks === "Yes",
  };
}

const lookOf = (font: XmlElement | undefined): ElementFormat => ({
  ...(font && Object.fromEntries(fdxStyles.map(({ name, flag }) => [flag, styleNames(font).includes(name)]))),
  "upper-case?": font && styleNames(font).includes("AllCaps"),
  "text-color": colorOf(attributeOf(font, "Color"), "#000000", 60),
});

const unset: ElementFormat = {
  "line-height": 1,
  align: ":left",
  "max-chars": defaultFormat.page["max-chars"],
};

function differences(read: ElementFormat, usual: ElementFormat | undefined): ElementFormat | undefined {
  const known: Readonly<Record<string, unknown>> = { ...unset, ...usual };
  const other = Object.entries(read).filter(
    ([key, value]) => value !== undefined && (value || 0) !== (known[key] || 0),
  );
  return other.length > 0 ? Object.fromEntries(other) : undefined;
}

/** A kind that the text doesn't use is only listed in most files, and "General" is what no kind was chosen for. */
function kindsOf(root: XmlElement, usedTypes: ReadonlySet<string>): Kinds {
  const [formats, custom, byName] = [
    new Map<Keyword, ElementFormat>(),
    new Map<Keyword, ElementFormat>(),
    new Map(kindsByName),
  ];
  for (const settings of childrenOf(root, "ElementSettings")) {
    const type = typeOf(settings);
    const known = byName.get(type.toLowerCase());
    const read = {
      ...layoutOf(childAt(settings, "ParagraphSpec")),
      ...lookOf(childAt(settings, "FontSpec")),
    };
    const own = differences(
      read,
      known ? lookup(defaultFormat.elements, known) : defaultFormat["default-element"],
    );
    if (known && own) formats.set(known, own);
    if (known || !usedTypes.has(type) || type === "General") continue;
    const kind: Keyword = `:e${newId().slice(0, 7)}`;
    const named = { kind, "custom?": true, label: type, "fdx-type": type };
    custom.set(kind, { ...named, ...own });
    byName.set(type.toLowerCase(), kind);
  }
  return { formats, custom, byName };
}

const isChangeColor = (run: XmlElement): boolean =>
  changeColors.includes(attributeOf(run, "Background")?.toUpperCase() ?? "");

/** A run names the styles of its element too; only what it adds becomes a mark. */
function runMarks(run: XmlElement, format: ElementFormat): Marks {
  const names = styleNames(run);
  const color = colorOf(attributeOf(run, "Color"), "#000000", 60);
  return {
    ...Object.fromEntries(
      fdxStyles.map(({ name, mark, flag }) => [mark, names.includes(name) && !format[flag]]),
    ),
    "upper-case": (names.includes("AllCaps") && !format["upper-case?"]) || null,
    "text-color": color === format["text-color"] ? null : color,
    highlight: isChangeColor(run) ? undefined : colorOf(attributeOf(run, "Background"), "#FFFFFF", 10),
  };
}

const contentOf = (node: XmlElement, format: ElementFormat): RichText =>
  childrenOf(node, "Text")
    .map((run) => markedText(ownText(run), runMarks(run, format)))
    .reduce(joinRichTexts, emptyRichText);

const textOf = (node: XmlElement): string => childrenOf(node, "Text").map(ownText).join("");

function paragraphOf(node: XmlElement, { formats, custom, byName }: Kinds): Paragraph {
  const kind = byName.get(typeOf(node).toLowerCase()) ?? ":action";
  const usual = {
    ...(lookup(defaultFormat.elements, kind) ?? defaultFormat["default-element"]),
    ...(formats.get(kind) ?? custom.get(kind)),
  };
  const format = differences(layoutOf(node), usual);
  const [number, id] = [attributeOf(node, "Number"), attributeOf(node, "id")];
  return newParagraph(kind, {
    content: contentOf(node, usual),
    ...(format && { format }),
    ...(number && { "scene-number": parseNumberText(number) }),
    ...(number && kind !== ":scene" && { "scene-number?": true }),
    ...(id && { "final-draft-id": id }),
  });
}

function paragraphsOf(node: XmlElement, kinds: Kinds): readonly Paragraph[] {
  const speeches = childrenOf(childAt(node, "DualDialogue"), "Paragraph").map((each) =>
    paragraphOf(each, kinds),
  );
  if (speeches.length === 0) return paragraphPerLine(paragraphOf(node, kinds));
  const [dual, replaced] = makeDualDialogue(speeches) ?? [undefined, []];
  const id = attributeOf(node, "id");
  const rest = speeches.slice(replaced.length).flatMap(paragraphPerLine);
  return dual ? [{ ...dual, ...(id && { "final-draft-id": id }) }, ...rest] : rest;
}

/** The words of notes, summaries and omitted scenes, however deep they lie. Older files have some without a "Text". */
function nestedWords(node: XmlElement): string[] {
  const isNote = node.name === "ScriptNote";
  const others = childrenOf(node).filter(({ name }) => name !== "Text");
  const words = [textOf(node) || ownText(node), ...others.flatMap(nestedWords)];
  // Each scene lists its characters, with or without a note on them.
  const isOnCharacter = node.name === "CharacterArcBeat" && words.some((text) => text.trim());
  return [
    node.name === "SceneProperties" || isNote ? (attributeOf(node, "Title") ?? "") : "",
    isNote || isOnCharacter ? (attributeOf(node, "Name") ?? "") : "",
    ...words,
  ];
}

/** Many programs write no paragraph around a dual dialogue. */
const paragraphsIn = (parent: XmlElement | undefined): readonly XmlElement[] =>
  childrenOf(parent).flatMap((node) =>
    node.name === "DualDialogue" ? element("Paragraph", {}, node) : node.name === "Paragraph" ? node : [],
  );

const omittedIn = (paragraph: XmlElement) => paragraphsIn(childAt(paragraph, "OmittedScene"));

function wordsBeside(paragraph: XmlElement): string[] {
  const speeches = childrenOf(childAt(paragraph, "DualDialogue"), "Paragraph");
  const read = ["Text", "DualDialogue", "OmittedScene"];
  const others = childrenOf(paragraph).filter(({ name }) => !read.includes(name));
  return [...others.flatMap(nestedWords), ...[...speeches, ...omittedIn(paragraph)].flatMap(wordsBeside)];
}

function marginOf(node: XmlElement | undefined): HeaderOrFooter {
  const paragraphs = childrenOf(node, "Paragraph");
  const sections: Record<string, TemplateText> = { right: { t: "" } };
  for (const paragraph of paragraphs) {
    const stops = childrenOf(childAt(paragraph, "TabStops") ?? childAt(paragraph, "Tabstops"));
    const tabs = stops.map((stop) => (attributeOf(stop, "Type") === "Center" ? "center" : "right"));
    const names = [
      alignmentOf(paragraph)?.slice(1) ?? "left",
      ...(tabs.length > 0 ? tabs : ["center", "right"]),
    ];
    let at = 0;
    for (const run of childrenOf(paragraph)) {
      const text = run.name === "Text" ? ownText(run) : (fdxLabels.get(attributeOf(run, "Type") ?? "") ?? "");
      const flags = fdxStyles
        .filter(({ name }) => styleNames(run).includes(name))
        .map(({ flag }) => [flag, true]);
      for (const [index, piece] of text.split("\t").entries()) {
        at = Math.min(names.length - 1, at + Math.sign(index));
        const before = sections[names[at]!];
        if (piece)
          sections[names[at]!] = { ...before, ...Object.fromEntries(flags), t: (before?.t ?? "") + piece };
      }
    }
  }
  // Our page number brings its own full stop.
  const tidy = (text: string) => text.replaceAll("{{ pg }}.", "{{ pg }}").trim();
  return Object.fromEntries(
    Object.entries(sections).map(([name, part]) => [name, { ...part, t: tidy(part.t ?? "") }]),
  );
}

function pageSettings(node: XmlElement | undefined) {
  const margin = (name: "Header" | "Footer") =>
    marginOf(attributeOf(node, `${name}Visible`) === "No" ? undefined : childAt(node, name));
  return node && { page: { header: margin("Header"), footer: margin("Footer") } };
}

function pageOf(layout: XmlElement | undefined): StoredFormat["page"] {
  const isA4 = Math.abs(numberOf(childAt(layout, "PageSize"), "Height") - 11.69) < 0.1;
  const paper = fdxPageSizes[isA4 ? ":a4" : ":letter"];
  const room = paper.points - numberOf(layout, "TopMargin") - numberOf(layout, "BottomMargin");
  const lines = within(20, 64, Math.floor(room / 12 + 0.1)) ?? paper.lines;
  return { ...(isA4 && { type: ":a4" }), ...(lines !== defaultFormat.page.lines && { lines }) };
}

function titleLines(root: XmlElement): TitleLine[] {
  const lines = childrenOf(childAt(root, "TitlePage", "Content"), "Paragraph").map((node) => ({
    text: textOf(node),
    align: alignmentOf(node) ?? ":left",
    "bold?": styleNames(childAt(node, "Text")).includes("Bold"),
    "underline?": styleNames(childAt(node, "Text")).includes("Underline"),
  }));
  // The only contact of a script stands on the left in this format.
  const hasRight = lines.some(({ align, text }) => align === ":right" && text.trim());
  return lines.map((line) => (!hasRight && line.align === ":left" ? { ...line, align: ":right" } : line));
}

function beatOf(item: XmlElement): Paragraph {
  const content = childrenOf(childAt(item, "Content"), "Paragraph").map(textOf).join("\n").trim();
  return newParagraph(":outline/beat", {
    title: { t: attributeOf(item, "Title") ?? "" },
    content: { t: content },
  });
}

/** Gives each scene that is named like a beat that beat, as long as there is one left of the name. */
function linkingTo(
  beats: readonly Paragraph[],
): (node: XmlElement, read: readonly Paragraph[]) => readonly Paragraph[] {
  const left = [...beats];
  return (node, read) => {
    const name = attributeOf(childAt(node, "SceneProperties"), "Title")?.trim();
    const at = name ? left.findIndex(({ title }) => title?.t.trim() === name) : -1;
    if (at < 0) return read;
    const [beat] = left.splice(at, 1);
    return read.map((each, index) => (index === 0 ? { ...each, "beat-id": beat!.id } : each));
  };
}

export function readFdx(root: XmlElement): ReadFile {
  const nodes = paragraphsIn(childAt(root, "Content"));
  const kinds = kindsOf(root, new Set(nodes.flatMap((node) => [node, ...omittedIn(node)]).map(typeOf)));
  const { fields, info } = readTitlePage(titleLines(root));
  const omitted = new Map<ParagraphId, readonly Paragraph[]>();
  const isBeat = (item: XmlElement) => attributeOf(item, "Type") === "Beat";
  const beats = childrenOf(childAt(root, "ListItems"), "ListItem").filter(isBeat).map(beatOf);
  const names = new Set(beats.map(({ title }) => title?.t));
  const linked = linkingTo(beats);
  const unprinted = unprintedWords();
  let heading: string | undefined;
  const paragraphs = nodes.flatMap((node) => {
    const read = linked(node, paragraphsOf(node, kinds));
    if (read[0]?.kind === ":scene") heading = read[0].content?.t;
    for (const words of wordsBeside(node)) if (!names.has(words)) unprinted.add(heading, words);
    const scene = omittedIn(node).flatMap((each) => paragraphsOf(each, kinds));
    if (scene.length > 0) omitted.set(read[0]!.id, scene);
    return read;
  });
  return {
    paragraphs,
    omitted,
    fields,
    info: { ...info, ...pageSettings(childAt(root, "HeaderAndFooter")) },
    format: { page: pageOf(childAt(root, "PageLayout")), elements: dict(kinds.formats) },
    "custom-elements": dict(kinds.custom),
    beats,
    unprinted: [
      ...unprinted.words,
      ...["ScriptNotes", "UnanchoredScriptNotes", "AltCollection"]
        .flatMap((name) => childrenOf(root, name))
        .flatMap(nestedWords),
    ],
  };
}
