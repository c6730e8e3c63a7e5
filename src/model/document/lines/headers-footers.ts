import { capitalised } from "../text-patterns";
import { cellsIn, wrapByChars } from "./wrap-lines";

/** A text with placeholders, in one style. */
export type TemplateText = {
  readonly t?: string | null;
  readonly "bold?"?: boolean | null;
  readonly "italic?"?: boolean | null;
  readonly "underline?"?: boolean | null;
};

export const sectionNames = ["left", "center", "right"] as const;
export type HeaderOrFooter = { readonly [Section in (typeof sectionNames)[number]]?: TemplateText | null };

/** What a script says about the margins of its pages. */
export type PageSettings = {
  readonly header?: HeaderOrFooter | null;
  readonly footer?: HeaderOrFooter | null;
  /** So many pages at the beginning have no header and no footer and aren't counted. */
  readonly offset?: number | null;
  /** 0 when the first page has them too. */
  readonly "first-header-page"?: number | null;
  /** A page break inside a scene says that the scene goes on. */
  readonly "show-continued?"?: boolean | null;
};

export type Placeholder = {
  /** What stands in its place while a template is edited. */
  readonly placeholder: string;
  readonly description: string;
  readonly color?: string;
  /** What a page shows for it; a blank when there is none. */
  readonly shows?: "page" | "title" | "subtitle" | "today" | "revision" | "collated" | "collated-with-date";
  /** Understood, but not offered for insertion. */
  readonly "no-button?"?: true;
};

const DATE = { placeholder: "Jan 01, 2021", shows: "today" } as const;

/** By their exact text, spaces included. */
export const headerFooterPlaceholders: ReadonlyMap<string, Placeholder> = new Map<string, Placeholder>([
  ["{{ pg }}", { placeholder: "23.", description: "Current page number", color: "gray", shows: "page" }],
  ["{{ script.title }}", { placeholder: "[[Title]]", description: "Script title", shows: "title" }],
  [
    "{{ script.subtitle }}",
    { placeholder: "[[Subtitle]]", description: "Script subtitle", shows: "subtitle" },
  ],
  [
    "{{ revision.revision-color }}",
    { placeholder: "Green", description: "Revision Color", shows: "revision" },
  ],
  [
    "{{ revision.description }}",
    { placeholder: "[[Revision description]]", description: "Description of revision" },
  ],
  [
    "{{ collated-revision }}",
    { placeholder: "Blue Rev.", description: "Collated revision", shows: "collated" },
  ],
  [
    "{{ collated-revision-with-date }}",
    {
      placeholder: "Blue Rev. (01/01/2022)",
      description: "Collated revision with date",
      shows: "collated-with-date",
    },
  ],
  [
    "{{ draft.description }}",
    { placeholder: "[[Draft description]]", description: "Description of this draft" },
  ],
  ["{{ current-date }}", { ...DATE, description: "Date of export", color: "yellow" }],
  ["{{ last-edit-date }}", { ...DATE, description: "Date of edits", color: "orange" }],
  ["{{ snapshot.date }}", { ...DATE, description: "Date of edits", color: "orange", "no-button?": true }],
  ["{{ revision.date }}", { ...DATE, description: "Date of revision", color: "pink" }],
]);

/** The pieces of a template in their order. A placeholder that isn't known stays its own text. */
export const templateParts = (template: string | null | undefined): readonly (string | Placeholder)[] =>
  (template?.match(/\{\{[^{}\n]+\}\}|\{(?:(?!\{\{[^{}\n]+\}\})\{)*|[^{]+/g) ?? []).map(
    (piece) => headerFooterPlaceholders.get(piece) ?? piece,
  );

/** In characters of the grid: the longest line. */
export const sectionWidth = (text: string | null | undefined): number =>
  Math.max(...(text ?? "").split("\n").map(cellsIn));

/** How three sections share a line. The sides are equally wide where that fits, which keeps the centre centred. */
export function sectionDimensions(
  available: number,
  ...texts: readonly [left: string, center: string, right: string]
): readonly [left: number, center: number, right: number] {
  const [left = 0, center = 0, right = 0] = texts.map(sectionWidth);
  const side = Math.max(left, right);
  if (2 * side + center <= available) return [side, center, side];
  if (left + center + right > available)
    console.debug(":editor.page/section-dimensions", "headers/footers do not fit", {
      content: texts,
      spaces: [left, center, right],
      "net-space": available,
    });
  return [left, center, right];
}

/** In characters from the left edge of the text area. */
type PlacedSection = {
  readonly at: number;
  readonly width: number;
  readonly lines: readonly string[];
};

/** The three sections side by side. What is too long for one line wraps instead of running into the others. */
export function placeSections(
  available: number,
  ...texts: readonly [left: string, center: string, right: string]
): readonly [left: PlacedSection, center: PlacedSection, right: PlacedSection] {
  const widths = [...sectionDimensions(available, ...texts)];
  let room = available - Math.max(0, texts.filter(Boolean).length - 1);
  if (widths.reduce((sum, width) => sum + width, 0) > room) {
    // The narrowest first: what they leave goes to the others.
    const byWidth = [...widths.entries()].sort(([, a], [, b]) => a - b);
    for (const [done, [index, width]] of byWidth.entries()) {
      widths[index] = Math.min(width, Math.floor(room / (3 - done)));
      room -= widths[index];
    }
  }
  const [left = 0, center = 0, right = 0] = widths;
  const place = (text: string, at: number, width: number): PlacedSection => ({
    at,
    width,
    lines: text ? wrapByChars(text, width).map((line) => line.trimEnd()) : [],
  });
  return [
    place(texts[0], 0, left),
    place(texts[1], left + (available - left - center - right) / 2, center),
    place(texts[2], available - right, right),
  ];
}

/** A script whose header was never set numbers its pages. */
export const marginSections = (
  settings: PageSettings | null | undefined,
  kind: "header" | "footer",
): HeaderOrFooter => ({ ...(kind === "header" && { right: { t: "{{ pg }}" } }), ...settings?.[kind] });

export type NamedRevision = {
  readonly color?: string | null | undefined;
  readonly label?: string | null | undefined;
};

/** Whether a page tells which revision has changed it. */
export const namesPageRevision = (settings: PageSettings | null | undefined): boolean =>
  (["header", "footer"] as const).some((kind) =>
    Object.values(marginSections(settings, kind)).some((part) => part?.t?.includes("{{ collated-revision")),
  );

/** A revision by the name that it was given, else by its colour. The first one is blue. */
export const revisionLabel = ({ color, label }: NamedRevision): string =>
  `${label || capitalised((color || "blue").replace(":", ""))} Rev.`;
