import { type DOMOutputSpec, type MarkSpec, type NodeSpec, type ParseRule, Schema } from "prosemirror-model";
import type { Keyword } from "../data";
import {
  type EditorMarkKey,
  editorMarkKeys,
  type HtmlForm,
  markHtml,
  type ReferenceKind,
  referenceCharacters,
  referenceHtml,
  referenceKinds,
} from "./mark-html";
import { safeLink } from "./safe-link";

export const htmlAttributes = ({ className, attributes, style }: HtmlForm): Record<string, string> => ({
  class: className,
  ...attributes,
  ...(style && { style: `${style[0]}: ${style[1]};` }),
});

const fromAttribute = (tag: string, name: string, attribute: string): ParseRule[] => [
  { tag: `${tag}[${attribute}]`, getAttrs: (element) => ({ [name]: element.getAttribute(attribute) }) },
];

type EditorMark = {
  readonly type: string;
  /** Holds the value of the mark; the plain styles have none. */
  readonly attribute?: string;
  readonly parse: readonly ParseRule[];
  /** Text typed at its end doesn't get the mark. */
  readonly isClosed?: boolean;
};

export const editorMarks: { readonly [Key in EditorMarkKey]: EditorMark } = {
  b: {
    type: "bold",
    parse: [
      { tag: "strong" },
      // Some word processors wrap all that they copy in a <b> that isn't bold.
      { tag: "b", getAttrs: (element) => element.style.fontWeight !== "normal" && null },
      { style: "font-weight", getAttrs: (weight) => /^(bold(er)?|[6-9]\d\d)$/.test(weight) && null },
    ],
  },
  i: { type: "italic", parse: [{ tag: "em" }, { tag: "i" }, { style: "font-style=italic" }] },
  u: { type: "underline", parse: [{ tag: "u" }, { style: "text-decoration=underline" }] },
  s: {
    type: "strikethrough",
    parse: [{ tag: "s" }, { tag: "strike" }, { tag: "del" }, { style: "text-decoration=line-through" }],
  },
  "upper-case": { type: "upper-case", parse: [{ tag: "span.upper-case-true" }] },
  highlight: {
    type: "highlight",
    attribute: "color",
    parse: fromAttribute("span.paragraph-highlight", "color", "data-color"),
  },
  "text-color": {
    type: "text-color",
    attribute: "color",
    parse: fromAttribute("span.paragraph-text-color", "color", "data-color"),
  },
  "production-tagging": {
    type: "production-tagging",
    attribute: "production-tagging",
    isClosed: true,
    parse: fromAttribute("span.paragraph-highlight", "production-tagging", "data-id"),
  },
  "fact-id": {
    type: "fact-id",
    attribute: "fact-id",
    isClosed: true,
    parse: fromAttribute('span[class*=" fact-"]', "fact-id", "data-id"),
  },
  link: {
    type: "link",
    attribute: "target",
    isClosed: true,
    parse: [
      {
        tag: "a[href]",
        getAttrs(element) {
          const target = safeLink(element.getAttribute("href"));
          return target ? { target } : false;
        },
      },
    ],
  },
  "paragraph-link": {
    type: "paragraph-link",
    attribute: "target",
    isClosed: true,
    parse: fromAttribute("span.paragraph-link", "target", "data-target"),
  },
};

function markSpec(key: EditorMarkKey): MarkSpec {
  const { attribute, parse, isClosed } = editorMarks[key];
  return {
    ...(attribute && { attrs: { [attribute]: {} } }),
    inclusive: !isClosed,
    parseDOM: parse,
    toDOM(mark): DOMOutputSpec {
      const form = markHtml(key, attribute && mark.attrs[attribute]);
      return [form.tag, htmlAttributes(form), 0];
    },
  };
}

const referenceSpec = (kind: ReferenceKind): NodeSpec => ({
  inline: true,
  group: "inline",
  atom: true,
  attrs: { target: {} },
  leafText: () => referenceCharacters[kind],
  // The target of a container is a map, which foreign HTML has no business making up.
  parseDOM:
    kind === "container-ref"
      ? []
      : [
          {
            tag: `span.${kind}[data-target]`,
            getAttrs: (element) => ({ target: element.dataset["target"] }),
          },
        ],
  toDOM: (node) => ["span", htmlAttributes(referenceHtml(kind, node.attrs["target"]))],
});

/**
 * The document holds its text directly and each reference takes one place, so a position is an offset. White
 * space always stays as it is stored; whether a line break can be typed is the field's matter.
 */
const schemaOf = (marks: readonly EditorMarkKey[], references: readonly ReferenceKind[]): Schema =>
  new Schema({
    nodes: {
      doc: { content: "inline*", whitespace: "pre" },
      text: { group: "inline" },
      ...Object.fromEntries(references.map((kind) => [kind, referenceSpec(kind)])),
    },
    marks: Object.fromEntries(marks.map((key) => [editorMarks[key].type, markSpec(key)])),
  });

const styles: readonly EditorMarkKey[] = ["b", "i", "u", "s", "upper-case"];

/** Paragraphs move between script, notes, stash and board with all that they carry. */
export const paragraphSchema = schemaOf(editorMarkKeys, referenceKinds);
const messageSchema = schemaOf(["link", ...styles], ["mention", "tag", "container-ref"]);
const affixSchema = schemaOf(styles, []);

export function schemaFor(docKind: Keyword): Schema {
  if (docKind === ":comment" || docKind === ":research-question") return messageSchema;
  return docKind === ":affix" ? affixSchema : paragraphSchema;
}
