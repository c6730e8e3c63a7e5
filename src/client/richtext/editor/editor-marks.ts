import { safeLink } from "@model/document/safe-link";
import type { ParseRule } from "prosemirror-model";
import type { EditorMarkKey } from "../marks/mark-html";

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
