import { textAt } from "../citations/citations";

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

/** In characters: the longest line. */
export const sectionWidth = (text: string | null | undefined): number =>
  Math.max(...(text ?? "").split("\n").map((line) => line.length));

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

/** A script whose header was never set numbers its pages. */
export const marginSections = (
  settings: PageSettings | null | undefined,
  kind: "header" | "footer",
): HeaderOrFooter => ({ ...(kind === "header" && { right: { t: "{{ pg }}" } }), ...settings?.[kind] });

/** A revision by the name that it was given, else by its colour. The first one is blue. */
export function revisionLabel(revision: unknown): string {
  const color = (textAt(revision, ":revision-color") || "blue").replace(":", "");
  return `${textAt(revision, ":label") || color.charAt(0).toUpperCase() + color.slice(1)} Rev.`;
}
