import { isEmptyMap, type Keyword } from "@model/data";
import type {
  FormatTemplate,
  InlinedParagraph,
  StructureTemplate,
  TemplateBeat,
  TemplateFormat,
} from "@model/document/structure-template";

export type TemplateKind = "outline" | "notes" | "format";

/** What a template brings: a format with the settings of its pages, or a structure. */
export type TemplateContent = {
  readonly format?: TemplateFormat;
  readonly info?: FormatTemplate["info"] & { readonly structure?: StructureTemplate };
};

export type Template = TemplateContent & {
  readonly id: string;
  readonly kind: TemplateKind;
  /** Its name. */
  readonly description: string;
  /** Only its owner gets this, and only they can rename or archive it. */
  readonly "share-id"?: string;
};

/** An account's templates, each list in the order of the names. */
export type TemplateLists = { readonly [Kind in TemplateKind]?: readonly Template[] };

export const allTemplates = (lists: TemplateLists | undefined): readonly Template[] => [
  ...(lists?.outline ?? []),
  ...(lists?.notes ?? []),
  ...(lists?.format ?? []),
];

export function formatOf(template: TemplateContent): TemplateFormat | undefined {
  const format = template.format ?? template.info?.structure?.format;
  return isEmptyMap(format) ? undefined : format;
}

export const hasPlaceholders = (template: TemplateContent): boolean =>
  !isEmptyMap(template.info?.structure?.["mustache-data"]);

export const NOTE_KIND: Keyword = ":document/note";

const withDescendants = (items: readonly InlinedParagraph[]): readonly InlinedParagraph[] =>
  items.flatMap((item) => [item, ...withDescendants(item.paragraphs ?? [])]);

/** Everything in a structure that becomes a paragraph. */
export const structureItems = (
  structure: StructureTemplate,
): readonly (TemplateBeat | InlinedParagraph)[] => [
  ...(structure.beats ?? []),
  ...withDescendants(structure.notes ?? []),
  ...(structure["main-order"] ?? []),
  ...withDescendants(structure.footnotes ?? []),
];
