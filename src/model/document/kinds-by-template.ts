import { type Dict, dict, entries, type Keyword, lookup } from "@model/data";
import type { DocumentFormat, ElementsTemplate } from "./document-format";
import { type ElementChoice, type ElementFormat, elementKindList } from "./element-kinds";
import type { Document } from "./paragraph";

export const featureKinds = elementKindList([
  ":scene",
  ":action",
  ":character",
  ":parens",
  ":dialogue",
  ":shot",
  ":transition",
]);

const tvKinds = [...featureKinds, ...elementKindList([":start-act", ":end-act"])];

const advertKinds = elementKindList([":scene", ":advert"]);

const novelKinds = elementKindList([":novel-chapter", ":novel-general"]);

export const documentKinds = elementKindList([
  ":general",
  ":heading-1",
  ":heading-2",
  ":heading-3",
  ":heading-4",
  ":list",
  ":list-numbered",
  ":list-check",
  ":quote",
  ":image",
]);

const templateKinds: Dict<ElementsTemplate, readonly ElementChoice[]> = dict<
  ElementsTemplate,
  readonly ElementChoice[]
>([
  [":feature", featureKinds],
  [":tv", tvKinds],
  [":advert", advertKinds],
  [":novel", novelKinds],
  [":general", documentKinds],
]);

export const templateOf = (
  format: Pick<DocumentFormat, "template"> | null | undefined,
  flavor: string | null | undefined,
): ElementsTemplate => format?.template ?? (flavor === "plumetta" ? ":general" : ":feature");

/** The writer's own kinds that still exist. */
export const customElementChoices = (
  elements: Dict<Keyword, ElementFormat> | null | undefined,
): readonly ElementChoice[] =>
  Array.from(entries(elements)).flatMap(([kind, { label, "deleted-at": deletedAt }]) =>
    deletedAt ? [] : [label === undefined ? { kind } : { kind, label }],
  );

export const screenplayKinds = (): readonly Keyword[] => tvKinds.map(({ kind }) => kind);

/** The screenplay kind of a digit, and of a small letter, before the writer's own choices. */
export const kindByShortcutNumber = (number: number): Keyword | undefined =>
  tvKinds.find(({ num }) => num === number)?.kind;
export const kindByShortcutKey = (key: string): Keyword | undefined =>
  tvKinds.find(({ char }) => char === key)?.kind;

/** The kinds that a document offers: those of its template, then the writer's own. */
export const elementChoices = (
  document: Pick<Document, "format" | "custom-elements"> | null | undefined,
  flavor: string | null | undefined,
): readonly ElementChoice[] => [
  ...(lookup(templateKinds, templateOf(document?.format, flavor)) ?? []),
  ...customElementChoices(document?.["custom-elements"]),
];

/** Kinds whose text reads as prose; touch keyboards and capitals behave accordingly there. */
export const proseKinds: ReadonlySet<Keyword> = new Set([
  ":dialogue",
  ":title",
  ":action",
  ...documentKinds.map(({ kind }) => kind),
]);

const followingKinds: Dict<Keyword, Keyword> = dict<Keyword, Keyword>([
  [":character", ":dialogue"],
  [":parens", ":dialogue"],
  [":dialogue", ":character"],
  [":transition", ":scene"],
  [":start-act", ":scene"],
  [":end-act", ":start-act"],
  [":list", ":list"],
  [":list-numbered", ":list-numbered"],
  [":list-check", ":list-check"],
  [":general", ":general"],
  [":title", ":general"],
  [":heading-1", ":general"],
  [":heading-2", ":general"],
  [":heading-3", ":general"],
  [":heading-4", ":general"],
  [":quote", ":general"],
  [":image", ":general"],
  [":novel-chapter", ":novel-general"],
  [":novel-general", ":novel-general"],
]);

/** The kind of the paragraph that Enter creates after one of this kind; the writer's own choices win. */
export const nextKind = (
  choices: Dict<Keyword, Keyword | null> | null | undefined,
  kind: Keyword,
  { "plumetta?": isPlumetta }: { readonly "plumetta?"?: boolean } = {},
): Keyword => lookup(choices, kind) ?? lookup(followingKinds, kind) ?? (isPlumetta ? ":general" : ":action");
