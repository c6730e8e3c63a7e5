import { themeColor } from "@client/ui/styles/colors";
import { print } from "@model/data";
import { colorToHex6, normalizeHexColor } from "@model/document/colors";
import { isRemoval, type Marks } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";

/** The element that stands for a mark or a reference, in static text and in the editor alike. */
export type HtmlForm = {
  readonly tag: "strong" | "em" | "u" | "s" | "a" | "span";
  readonly className: string;
  readonly attributes?: Readonly<Record<string, string>>;
  readonly style?: readonly [property: "background-color" | "--paragraph-text-color", value: string];
};

const fragment = (tag: HtmlForm["tag"], more = ""): HtmlForm => ({
  tag,
  className: `paragraph-fragment ${more}`.trim(),
});

/** Values come from co-writers and the clipboard, and must not bring classes of their own. */
const className = (prefix: string, value: string): string => prefix + themeColor(value).replace(/\s/g, "-");

/** Outermost first. */
const markForms = {
  link(target: string): HtmlForm {
    const href = safeLink(target);
    if (!href) return fragment("span");
    return { ...fragment("a"), attributes: { href, target: "_blank", rel: "noopener noreferrer" } };
  },
  "paragraph-link": (target: string): HtmlForm => ({
    ...fragment("span", "paragraph-link"),
    attributes: { "data-target": target },
  }),
  "fact-id": (id: string): HtmlForm => ({
    ...fragment("span", className("fact-", id)),
    attributes: { "data-id": id },
  }),
  "production-tagging": (id: string): HtmlForm => ({
    ...fragment("span", `paragraph-highlight ${className("highlight-", id)}`),
    attributes: { "data-id": id },
  }),
  highlight(color: string): HtmlForm {
    const hex = normalizeHexColor(color);
    return {
      ...fragment("span", `paragraph-highlight ${hex ? "" : className("highlight-", color)}`),
      attributes: { "data-color": color },
      ...(hex && { style: ["background-color", hex] }),
    };
  },
  "text-color"(color: string): HtmlForm {
    const value = colorToHex6(color);
    return {
      ...fragment("span", "paragraph-text-color"),
      attributes: { "data-color": color },
      ...(value && { style: ["--paragraph-text-color", value] }),
    };
  },
  b: () => fragment("strong"),
  i: () => fragment("em"),
  u: () => fragment("u"),
  s: () => fragment("s"),
  "upper-case": () => fragment("span", "upper-case-true"),
} satisfies { readonly [Key in keyof Marks]?: (value: string) => HtmlForm };

/** The marks that the editor knows. Authors, comments and revisions show as decorations instead. */
export type EditorMarkKey = keyof typeof markForms;
export const editorMarkKeys = Object.keys(markForms) as readonly EditorMarkKey[];

export const markHtml = (key: EditorMarkKey, value: unknown): HtmlForm => markForms[key](String(value));

/** The one character of the text that each kind of reference takes; the first kind that a range has holds. */
export const referenceCharacters = { mention: " ", tag: " ", footnote: "*", "container-ref": "#" } as const;
export type ReferenceKind = keyof typeof referenceCharacters;
export const referenceKinds = Object.keys(referenceCharacters) as readonly ReferenceKind[];

export const referenceKindOf = (marks: Marks): ReferenceKind | undefined =>
  referenceKinds.find((kind) => !isRemoval(marks[kind]));

export const referenceHtml = (kind: ReferenceKind, target: unknown): HtmlForm => ({
  tag: "span",
  className: kind === "footnote" ? "paragraph-fragment footnote" : kind,
  attributes: { "data-reference": kind, "data-target": typeof target === "string" ? target : print(target) },
});
