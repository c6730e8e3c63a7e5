import { type Dict, dict, entries, type Keyword, keywordOf, lookup } from "@model/data";

export type DocumentElementKind =
  | ":general"
  | ":title"
  | ":heading-1"
  | ":heading-2"
  | ":heading-3"
  | ":heading-4"
  | ":list"
  | ":list-numbered"
  | ":list-check"
  | ":quote"
  | ":image"
  | ":video"
  | ":footnote"
  | ":source/page"
  | ":research/question"
  | ":research/answer";

export type ScreenplayElementKind =
  | ":scene"
  | ":action"
  | ":character"
  | ":parens"
  | ":dialogue"
  | ":shot"
  | ":transition"
  | ":start-act"
  | ":end-act"
  | ":dual"
  | ":advert"
  | ":image";

/** The kinds that are built in. A document may add its own, so a paragraph's kind is any keyword. */
export type ElementKind = DocumentElementKind | ScreenplayElementKind;

export type Alignment = ":left" | ":center" | ":right";

type Border = { readonly color?: Keyword };

/**
 * How the lines of a kind are laid out. Vertical amounts are lines of the page, horizontal ones characters of
 * its grid. Features declare further keys by merging into this interface.
 */
export interface ElementFormat {
  readonly label?: string;
  readonly top?: number;
  readonly bottom?: number;
  readonly indent?: number;
  /** Added to the first line's indent. Centimetres where lines are measured instead of counted. */
  readonly "indent-first"?: number;
  readonly "max-chars"?: number | null;
  readonly align?: Alignment | null;
  readonly "upper-case?"?: boolean | null;
  readonly "bold?"?: boolean;
  readonly "italic?"?: boolean;
  readonly "underline?"?: boolean;
  readonly "strike?"?: boolean;
  /** False: it stays at the foot of a page only when the next paragraph begins there too. */
  readonly "may-be-last?"?: boolean;
  readonly "page-break?"?: boolean;
  readonly "line-height"?: number;
  readonly "size-factor"?: number;
  readonly "outline-level"?: number;
  readonly "padding-top"?: number;
  readonly "padding-bottom"?: number;
  readonly border?: {
    readonly left?: Border;
    readonly right?: Border;
    readonly top?: Border;
    readonly bottom?: Border;
  };
  readonly "columns?"?: boolean;
  readonly "text-color"?: string;
  // Settings of scene headings:
  readonly "numbers-format"?: ":post-sub" | ":pre-sub" | null;
  readonly numbers?: { readonly prefix?: string | null; readonly "min-digits"?: number | null };
  readonly "right-margin?"?: boolean;
  readonly "times-of-day"?: readonly string[];
  // Settings of character cues:
  readonly "auto-contd?"?: boolean | null;
  readonly "no-break-markers?"?: boolean;
  /** When the writer deleted this kind of their own; its paragraphs keep its format. */
  readonly "deleted-at"?: Date | null;
}

export type Shortcut = { readonly num: number; readonly char: string };

type ElementKindRow = {
  readonly label: string;
  readonly "short-label"?: string;
  readonly lorem?: string;
  readonly settings?: Shortcut;
  readonly format: ElementFormat;
  readonly "heading?"?: true;
  readonly "list?"?: true;
};

type Rows<Kind extends Keyword> = {
  readonly [K in Kind as K extends `:${infer Name}` ? Name : never]: ElementKindRow;
};

const SENTENCE =
  "Lorem ipsum dolor sit amet, consectetur adipisicing elit, sed do eiusmod tempor incididunt ut labore et dolore magna aliqua.";
const PARAGRAPH = `${SENTENCE} Ut enim ad minim veniam, quis nostrud exercitation ullamco laboris nisi ut aliquip ex ea commodo consequat. Duis aute irure dolor in reprehenderit in voluptate velit esse cillum dolore eu fugiat nulla pariatur. Excepteur sint occaecat cupidatat non proident, sunt in culpa qui officia deserunt mollit anim id est laborum.`;

const imageElement: ElementKindRow = {
  label: "Image",
  format: { top: 1, "may-be-last?": true, "size-factor": 0.9, "line-height": 1.5 },
};

const documentRows: Rows<DocumentElementKind> = {
  general: {
    label: "Text",
    lorem: PARAGRAPH,
    settings: { num: 0, char: "p" },
    format: { top: 0.75, "line-height": 1.45 },
  },
  title: {
    label: "Title",
    lorem: "Title",
    format: {
      top: 2,
      "max-chars": 46,
      "line-height": 1.45,
      "size-factor": 1.4,
      "bold?": true,
      "may-be-last?": false,
    },
  },
  "heading-1": {
    label: "Heading 1",
    lorem: "Heading 1",
    settings: { num: 1, char: "1" },
    "heading?": true,
    format: {
      top: 2,
      "max-chars": 46,
      "line-height": 1.45,
      "size-factor": 1.4,
      "bold?": true,
      "outline-level": 1,
      "may-be-last?": false,
    },
  },
  "heading-2": {
    label: "Heading 2",
    lorem: "Heading 2",
    settings: { num: 2, char: "2" },
    "heading?": true,
    format: {
      top: 2,
      "max-chars": 54,
      "line-height": 1.45,
      "size-factor": 1.2,
      "bold?": true,
      "outline-level": 2,
      "may-be-last?": false,
    },
  },
  "heading-3": {
    label: "Heading 3",
    lorem: "Heading 3",
    settings: { num: 3, char: "3" },
    "heading?": true,
    format: { top: 2, "line-height": 1.45, "bold?": true, "outline-level": 3, "may-be-last?": false },
  },
  "heading-4": {
    label: "Heading 4",
    lorem: "Heading 4",
    settings: { num: 4, char: "4" },
    "heading?": true,
    format: { top: 1, "line-height": 1.45, "bold?": true, "outline-level": 4, "may-be-last?": false },
  },
  list: {
    label: "Bullet List",
    lorem: "Some list item",
    settings: { num: 5, char: "l" },
    "list?": true,
    format: { top: 0.1, indent: 3, "max-chars": 61, "line-height": 1.45 },
  },
  "list-numbered": {
    label: "Numbered List",
    lorem: "Numbered list item",
    settings: { num: 6, char: "n" },
    "list?": true,
    format: { top: 0.25, indent: 3, "max-chars": 61, "line-height": 1.45 },
  },
  "list-check": {
    label: "Checklist",
    lorem: "Checklist item",
    settings: { num: 7, char: "c" },
    "list?": true,
    format: { top: 0.25, indent: 3, "max-chars": 59, "line-height": 1.45 },
  },
  quote: {
    label: "Quote",
    lorem: SENTENCE,
    settings: { num: 8, char: "q" },
    format: {
      top: 1,
      indent: 2,
      "max-chars": 61,
      "line-height": 1.45,
      "padding-top": 0.5,
      "padding-bottom": 0.5,
    },
  },
  image: imageElement,
  video: {
    label: "Video",
    format: { top: 1, "line-height": 1.5, "size-factor": 0.9, "may-be-last?": true },
  },
  footnote: { label: "Text", lorem: PARAGRAPH, format: { "line-height": 1.45 } },
  "source/page": { label: "Source Page", format: { top: 1.5, "line-height": 1.45 } },
  "research/question": {
    label: "Research Question",
    lorem: SENTENCE,
    format: {
      top: 1,
      indent: 1,
      "max-chars": 61,
      "line-height": 1.45,
      "padding-top": 0.5,
      "padding-bottom": 0.5,
      border: { left: { color: ":grey" } },
    },
  },
  "research/answer": {
    label: "Research Answer",
    lorem: SENTENCE,
    format: {
      indent: 1,
      "max-chars": 61,
      "line-height": 1.45,
      "padding-top": 0.5,
      "padding-bottom": 0.5,
      border: { left: { color: ":grey" } },
    },
  },
};

const screenplayRows: Rows<ScreenplayElementKind> = {
  scene: {
    label: "Scene Heading",
    "short-label": "Scene",
    lorem: "Int. Lorem Mansion - Day",
    settings: { num: 1, char: "s" },
    format: { top: 1, indent: 0, "upper-case?": true, "may-be-last?": false, "outline-level": 1 },
  },
  action: {
    label: "Action",
    lorem: "The quick brown fox jumps over the lazy dog.",
    settings: { num: 2, char: "a" },
    format: { top: 1, indent: 0, "indent-first": 0, "may-be-last?": true },
  },
  character: {
    label: "Character",
    lorem: "Laurem (O.S.)",
    settings: { num: 3, char: "c" },
    format: { top: 1, indent: 20, "max-chars": 38, "upper-case?": true, "may-be-last?": false },
  },
  parens: {
    label: "Parenthetical",
    "short-label": "Parens",
    lorem: "(loremly)",
    settings: { num: 4, char: "p" },
    format: { top: 0, indent: 16, "indent-first": -1, "max-chars": 24, "may-be-last?": false },
  },
  dialogue: {
    label: "Dialogue",
    lorem: "Watch out! The quick brown fox jumps over the lazy dog!",
    settings: { num: 5, char: "d" },
    format: { top: 0, indent: 10, "max-chars": 35, "may-be-last?": true },
  },
  shot: {
    label: "Shot",
    lorem: "Close up: Lorem",
    settings: { num: 6, char: "h" },
    format: { top: 2, indent: 0, "upper-case?": true, "may-be-last?": false },
  },
  transition: {
    label: "Transition",
    lorem: "Cut to:",
    settings: { num: 7, char: "t" },
    format: {
      top: 1,
      indent: 0,
      "max-chars": 56,
      align: ":right",
      "upper-case?": true,
      "may-be-last?": true,
    },
  },
  "start-act": {
    label: "Start of Act",
    lorem: "Act 2",
    settings: { num: 8, char: "n" },
    format: {
      top: 0,
      indent: 0,
      align: ":center",
      "upper-case?": true,
      "underline?": true,
      "may-be-last?": true,
      "page-break?": true,
    },
  },
  "end-act": {
    label: "End of Act",
    lorem: "End of Act 2",
    settings: { num: 9, char: "e" },
    format: {
      top: 1,
      indent: 0,
      align: ":center",
      "upper-case?": true,
      "underline?": true,
      "may-be-last?": true,
    },
  },
  dual: {
    label: "Dual Dialogue",
    "short-label": "Dual",
    // There and empty, so that the page's line length fills it.
    format: { top: 1, indent: 0, "max-chars": null, "may-be-last?": true },
  },
  advert: { label: "Advert", format: { top: 1, indent: 0, "may-be-last?": true, "columns?": true } },
  image: imageElement,
};

export type ElementKindTable = Dict<Keyword, ElementKindRow>;

const tableOf = (...rows: readonly Readonly<Record<string, ElementKindRow>>[]): ElementKindTable =>
  dict(
    rows.flatMap((record) => Object.entries(record).map(([name, row]) => [keywordOf(name), row] as const)),
  );

export const documentElementTable = tableOf(documentRows);
export const screenplayElementTable = tableOf(screenplayRows);
/** The kinds of both products; lookups by kind go here. */
export const elementKindTable = tableOf(documentRows, screenplayRows);

export const headingKindOrder = [":heading-1", ":heading-2", ":heading-3", ":heading-4"] as const;

/** From 1; 0 for everything that is no heading. */
export const headingLevel = (kind: Keyword | undefined): number =>
  (headingKindOrder as readonly (Keyword | undefined)[]).indexOf(kind) + 1;

const LINE_REACH = 2;
const reaches: { readonly [kind: string]: number } = {
  ":dialogue": 1,
  ":parens": 1,
  // Any other line: LINE_REACH.
  ":scene": 3,
  ":heading-4": 4,
  ":heading-3": 5,
  ":heading-2": 6,
  ":heading-1": 7,
  ":end-act": 8,
  ":start-act": 9,
};

/**
 * How much begins with a paragraph: a part of a speech, a line, a scene, a chapter, an act. What follows belongs to it,
 * up to the next one that reaches as far or further.
 */
export const reachOf = (kind: Keyword | undefined): number => (kind ? (reaches[kind] ?? LINE_REACH) : 0);

/** What reaches less far is always a part of something, also if it has a card. */
export const SCENE_REACH = reachOf(":scene");
/** The lines with which acts begin and end belong to no scene. */
export const ACT_REACH = reachOf(":end-act");

/** Of two scenes, or two lines, the one with a card reaches further. For cards all lines of a scene are alike. */
export const cardReach = (kind: Keyword | undefined): number =>
  Math.max(LINE_REACH, reachOf(kind)) + (reachOf(kind) <= SCENE_REACH ? 0.5 : 0);

/** Whether the text of a card that reaches this far ends above a paragraph. */
export const endsSection = (reach: number, kind: Keyword | undefined, hasCard: boolean): boolean =>
  hasCard ? cardReach(kind) >= Math.min(reach, SCENE_REACH) : reachOf(kind) >= reach;

const kindsWhere = (flag: "list?" | "heading?"): ReadonlySet<Keyword> =>
  new Set(Array.from(entries(documentElementTable)).flatMap(([kind, row]) => (row[flag] ? [kind] : [])));

export const listKinds = kindsWhere("list?");
export const headingKinds = kindsWhere("heading?");

/** A kind as menus offer it. Kinds without a row in the table have no label here. */
export type ElementChoice = {
  readonly kind: Keyword;
  readonly label?: string;
  readonly "short-label"?: string;
} & Partial<Shortcut>;

export const elementKindList = (kinds: readonly Keyword[]): readonly ElementChoice[] =>
  kinds.map((kind) => {
    const row = lookup(elementKindTable, kind);
    if (!row) return { kind };
    const shortLabel = row["short-label"];
    return {
      kind,
      label: row.label,
      ...(shortLabel !== undefined && { "short-label": shortLabel }),
      ...row.settings,
    };
  });
