import type { Dict, ValueSet } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";

export type ExportFormat =
  ":pdf" | ":fountain" | ":plain-text" | ":fdx" | ":docx" | ":epub" | ":treatment" | ":comments";

export const exportAreas = [
  "full",
  "pages",
  "selection",
  "sides",
  "revisions",
  "schedule-scenes-sides",
  "comments",
] as const;
export type ExportArea = (typeof exportAreas)[number];

export const fontNames = {
  courier_prime: "Courier Prime",
  courier_prime_sans: "Courier Prime Sans",
  lmm: "Latin Modern Mono",
  noto_cjk: "Noto CJK",
} as const;
export type FontId = keyof typeof fontNames;

export type ChangeColors = ":by-author" | ":by-revision" | ":by-blue" | ":by-type" | ":none" | ":hide";

export type TagFilter = { readonly tags?: ValueSet<string>; readonly "untagged?"?: boolean };

/** What the writer chooses for an export. */
export type ExportForm = {
  readonly format?: ExportFormat;
  readonly "export-area"?: ExportArea;
  /** Whose sides. */
  readonly character?: string | null;
  /** Sheets, counted from 1 without the title page. */
  readonly "pages-from"?: number | null;
  readonly "pages-to"?: number | null;
  readonly "max-pages"?: number | null;
  readonly "title-page?"?: boolean;
  readonly "scene-numbers?"?: boolean;
  readonly "no-character-highlights?"?: boolean;
  /** In place of those that the writer highlights on the screen. */
  readonly "highlighted-characters"?: ValueSet<string> | null;
  readonly "hide-del?"?: boolean;
  readonly font?: FontId;
  readonly watermark?: string | null;
  readonly "change-marking"?: ":screen" | ":none" | ":custom";
  readonly "tracking-base-id"?: string | null;
  readonly highlight?: ChangeColors;
  readonly color?: string;
  readonly "show-stars?"?: boolean;
  readonly "mov-mark"?: string;
  readonly "simple-marks?"?: boolean;
  readonly "revision-indicators?"?: boolean;
  /** Changes are marked against the base, in whatever colour. */
  readonly "change-colors-blue?"?: boolean;
  readonly "comments?"?: boolean;
  readonly "include-alts?"?: boolean;
  readonly "include-outline?"?: boolean;
  readonly "include-notes?"?: boolean;
  readonly "treatment-export-format"?: ":pdf" | ":fountain";
  readonly "export-inbox-beats?"?: boolean;
  readonly "tag-filter"?: TagFilter | null;
  readonly "advanced?"?: boolean;
  /** The desktop host builds the PDF. */
  readonly "local?"?: boolean;
};

export const exportDefaults = {
  format: ":pdf",
  "title-page?": true,
  "change-marking": ":screen",
  color: "blue",
  "mov-mark": "~",
  "revision-indicators?": true,
  "show-stars?": true,
  highlight: ":by-author",
  "comments?": false,
  "simple-marks?": true,
  font: "courier_prime",
  "include-alts?": false,
  "scene-numbers?": true,
  "no-character-highlights?": false,
  "change-colors-blue?": true,
  "treatment-export-format": ":pdf",
  "advanced?": false,
} as const satisfies ExportForm;

export const outlineSections = ["beats", "scenes", "plots", "characters", "locations"] as const;
export type OutlineSection = (typeof outlineSections)[number];

export type OutlineToggle =
  | ":show-title"
  | ":show-description"
  | ":show-storyline-colors"
  | ":show-chars-names"
  | ":show-chars-colors"
  | ":show-character-colors"
  | ":show-locations"
  | ":show-page-count"
  | ":show-page-number";

export type OutlineExportForm = {
  readonly hidden?: ValueSet<`:${OutlineSection}`>;
  readonly "section-toggles"?: { readonly [Section in OutlineSection]?: ValueSet<OutlineToggle> };
};

/** What a file says beside the writer's own words. */
export const fileWords = {
  footnotes: "Footnotes",
  references: "References",
  untitled: "Untitled",
  "written-by": "Written by",
};

/** The form with what the window adds to it: all that a file is built from beside the draft. */
export type ExportRequest = ExportForm & {
  /** Of the file, without its extension. */
  readonly title?: string;
  readonly ext?: string;
  /** In the writer's language. */
  readonly words?: typeof fileWords;
  readonly "collab-colors"?: Dict<string, string>;
  readonly "change-colors"?: ChangeColors;
  readonly "translation-id"?: string | null;
  /** The ink of the revision that is being written. Whoever prints adds it. */
  readonly "revision-color"?: string | null | undefined;
  readonly "selection-ids"?: readonly ParagraphId[];
  readonly "scene-ids"?: readonly ParagraphId[];
  readonly "unmark-ins?"?: boolean;
  readonly "outline?"?: boolean;
  readonly "export-settings"?: OutlineExportForm;
  /** The writer's clock, in minutes ahead of UTC. */
  readonly "utc-offset"?: number;
  /** How dates are written there, such as "fr" or "en-GB". */
  readonly locale?: string;
  readonly "service-request?"?: boolean;
};

/** How changes are marked for the one who exports. */
type MarksOnScreen = { readonly colors: ChangeColors; readonly "stars?": boolean };

/** What the form's choice of marks asks of the file. */
export function markingRequest(form: ExportForm, screen: MarksOnScreen): ExportRequest {
  const marking = form["change-marking"];
  if (marking === ":none")
    return { "revision-indicators?": false, "change-colors-blue?": false, "change-colors": ":hide" };
  const isCustom = marking === ":custom";
  return {
    "mov-mark": "*",
    "simple-marks?": true,
    "revision-indicators?": Boolean(isCustom ? form["show-stars?"] : screen["stars?"]),
    "change-colors-blue?": !isCustom || form.highlight !== ":hide",
    "change-colors": isCustom ? (form.highlight ?? ":by-author") : screen.colors,
    ...(isCustom && form["tracking-base-id"] && { "tracking-base-id": form["tracking-base-id"] }),
  };
}

/** Which of the two ends of the page range can't be. */
export function pageRangeFaults(form: ExportForm): { readonly from: boolean; readonly to: boolean } {
  const [from, to] = [form["pages-from"] ?? 0, form["pages-to"] ?? 0];
  const isOutside = (page: number) =>
    !Number.isInteger(page) || page < 1 || page > (form["max-pages"] ?? Number.POSITIVE_INFINITY);
  return { from: isOutside(from) || (from > to && to > 0), to: isOutside(to) || to < from };
}

export const hasFaultyRange = (form: ExportForm): boolean =>
  form.format === ":pdf" &&
  form["export-area"] === "pages" &&
  Object.values(pageRangeFaults(form)).includes(true);

/** Letters of every alphabet stay. */
export const fileTitle = (title: string): string => title.replace(/[^\p{L}\p{M}\p{N}-]+/gu, "_");
