import type { Keyword } from "@model/data";
import { type DOMOutputSpec, type MarkSpec, type NodeSpec, Schema } from "prosemirror-model";
import {
  type EditorMarkKey,
  editorMarkKeys,
  type HtmlForm,
  markHtml,
  type ReferenceKind,
  referenceCharacters,
  referenceHtml,
  referenceKinds,
} from "../marks/mark-html";
import { editorMarks } from "./editor-marks";

export const htmlAttributes = ({ className, attributes, style }: HtmlForm): Record<string, string> => ({
  class: className,
  ...attributes,
  ...(style && { style: `${style[0]}: ${style[1]};` }),
});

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
const paragraphSchema = schemaOf(editorMarkKeys, referenceKinds);
const messageSchema = schemaOf(["link", ...styles], ["mention", "tag", "container-ref"]);
const affixSchema = schemaOf(styles, []);

export function schemaFor(docKind: Keyword): Schema {
  if (docKind === ":comment" || docKind === ":research-question") return messageSchema;
  return docKind === ":affix" ? affixSchema : paragraphSchema;
}
