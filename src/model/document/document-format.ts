import {
  type Dict,
  dict,
  entries,
  type Keyword,
  lookup,
  mapValues,
  merge,
  mergeDeep,
  remembered,
} from "@model/data";
import { type CaseLanguage, caseLanguage } from "./case-language";
import {
  type Alignment,
  documentElementTable,
  type ElementFormat,
  type ElementKindTable,
  elementKindTable,
} from "./element-kinds";
import { type Document, type HoldsDocument, orderIds, type Paragraph, paragraphById } from "./paragraph";

/** The flavour of the product: documents or screenplays. */
export type FlavourId = "plumetta" | "kestranepro";

export interface PageFormat {
  readonly lines: number;
  readonly "max-chars": number;
  readonly align: Alignment;
  readonly "margin-left": number;
  readonly "upper-case?"?: boolean;
}

export type ElementsTemplate = ":feature" | ":tv" | ":advert" | ":novel" | ":general";

/** The whole layout of a document. Features declare further settings by merging into this interface. */
export interface DocumentFormat {
  readonly page: PageFormat;
  /** The base of every kind that the document adds. */
  readonly "default-element": ElementFormat;
  readonly elements: Dict<Keyword, ElementFormat>;
  readonly template?: ElementsTemplate;
  readonly citations?: { readonly style?: string };
  readonly "no-page-breaks?"?: boolean;
  readonly "short-breaks?"?: boolean;
  readonly "partial-sentences?"?: boolean;
  /** Of the text, where plain capitals are wrong in it. Never stored. */
  readonly language?: CaseLanguage;
  /** In that language, the names that cues spell in several ways, as they mostly do. By key; the analysis adds them. */
  readonly spellings?: Dict<string, string>;
}

/** The settings that a document keeps for itself. */
export type StoredFormat = Partial<Omit<DocumentFormat, "page">> & { readonly page?: Partial<PageFormat> };

const formatsOf = (table: ElementKindTable): Dict<Keyword, ElementFormat> =>
  mapValues(table, ({ format, label }) => ({ ...format, label }));

/** Of the kinds that only the template for novels has. */
const novelFormats = dict<Keyword, ElementFormat>([
  [
    ":novel-chapter",
    { label: "Chapter", top: 2, indent: 0, "bold?": true, "may-be-last?": false, "outline-level": 1 },
  ],
  [":novel-general", { label: "Text", top: 1, indent: 0, "may-be-last?": true }],
]);

export const defaultFormat: DocumentFormat = {
  page: { lines: 54, "max-chars": 60, align: ":left", "margin-left": 15 },
  "default-element": {
    top: 1,
    indent: 0,
    "may-be-last?": true,
    "upper-case?": false,
    "max-chars": 60,
    align: ":left",
  },
  elements: merge(formatsOf(elementKindTable), novelFormats),
};

const plumettaFormat: DocumentFormat = {
  page: { ...defaultFormat.page, "max-chars": 65, "margin-left": 10 },
  "default-element": { ...defaultFormat["default-element"], "max-chars": 65 },
  elements: formatsOf(documentElementTable),
};

export const formatForFlavor = (flavor: string | null | undefined): DocumentFormat =>
  flavor === "plumetta" ? plumettaFormat : defaultFormat;

const PAGE_VALUES = ["max-chars", "align", "upper-case?"] as const;

/** The element formats with the page's values where they have none of their own. */
export const fillFromPage = (
  elements: Dict<Keyword, ElementFormat>,
  page: Partial<PageFormat>,
): Dict<Keyword, ElementFormat> =>
  mapValues(elements, (format) => {
    const missing = PAGE_VALUES.filter((key) => format[key] == null && page[key] != null);
    if (missing.length === 0) return format;
    return { ...format, ...Object.fromEntries(missing.map((key) => [key, page[key]])) };
  });

/**
 * The element formats without the values that only repeat the page's. Templates used to be saved with all of them
 * filled in, so that the page's own settings did nothing in their scripts.
 */
export const followingPage = (
  elements: Dict<Keyword, ElementFormat>,
  page: Partial<PageFormat> | undefined,
): Dict<Keyword, ElementFormat> =>
  mapValues(elements, (format) => {
    const own: { -readonly [Key in keyof ElementFormat]: ElementFormat[Key] } = { ...format };
    for (const key of PAGE_VALUES) if (own[key] === page?.[key]) delete own[key];
    return own;
  });

function formatForDocument(
  settings: { readonly app?: string | null },
  document: Pick<Document, "format" | "custom-elements"> | null | undefined,
): DocumentFormat {
  const base = formatForFlavor(settings.app);
  const custom = mapValues(document?.["custom-elements"], (format) =>
    mergeDeep(base["default-element"], format),
  );
  const page = mergeDeep(base.page, document?.format?.page);
  return { ...base, page, elements: fillFromPage(mergeDeep(base.elements, custom), page) };
}

/** A state, or anything that holds a document and perhaps the flavour as a state does. */
export type HoldsFormat = HoldsDocument & {
  readonly "env-info"?: { readonly app?: string | null } | null;
};

/** A document without a known flavour is a screenplay unless it holds plain text paragraphs. */
export const guessFlavor = (state: HoldsDocument): FlavourId =>
  orderIds(state).some((id) => paragraphById(state, id)?.kind === ":general") ? "plumetta" : "kestranepro";

type Computed = {
  readonly flavor: string;
  readonly format: unknown;
  readonly custom: unknown;
  readonly result: DocumentFormat;
};
let latest: Computed | undefined;

const spoken = remembered((format: DocumentFormat, language: CaseLanguage) => ({ ...format, language }));

export const withLanguage = (format: DocumentFormat, language: CaseLanguage): DocumentFormat =>
  language ? spoken(format, language) : format;

/** The format that lines, pages, views and exports of a draft use. */
export function effectiveFormat(state: HoldsFormat): DocumentFormat {
  const { document } = state;
  const flavor = state["env-info"]?.app ?? guessFlavor(state);
  const format = document?.format;
  const custom = document?.["custom-elements"];
  // Every key press asks again, nearly always for the same draft.
  if (latest?.flavor !== flavor || latest.format !== format || latest.custom !== custom) {
    const result = mergeDeep(formatForDocument({ app: flavor }, document), format);
    latest = { flavor, format, custom, result };
  }
  return withLanguage(latest.result, caseLanguage(state));
}

/** The format of one paragraph: its kind's, with its own settings laid over it. */
export const paragraphFormat = (
  format: DocumentFormat,
  paragraph: Pick<Paragraph, "kind" | "format">,
): ElementFormat => {
  const ofKind = lookup(format.elements, paragraph.kind) ?? {};
  return mergeDeep(ofKind, paragraph.format);
};

/** Kinds that are written in capitals, whatever a document sets for itself. */
export const upperCaseKinds: ReadonlySet<Keyword> = new Set(
  Array.from(entries(defaultFormat.elements)).flatMap(([kind, { "upper-case?": isUpper }]) =>
    isUpper ? [kind] : [],
  ),
);

/** Pixels of each font size that a writer can choose, by the step away from the normal size. */
export const fontSizeSteps = {
  "-5": 8,
  "-4": 9.3333333,
  "-3": 10.6666666,
  "-2": 12,
  "-1": 13.3333333,
  "0": 14.6666666,
  "1": 16,
  "2": 17.3333333,
  "3": 18.6666666,
  "4": 20,
  "5": 21.3333333,
  "6": 22.6666666,
  "7": 24,
  "8": 25.3333333,
} as const;

const largestFontSize = Math.max(...Object.values(fontSizeSteps));
export const maxImageWidthPx = 54 * largestFontSize;
export const maxImageHeightPx = 32.4 * largestFontSize;
