import {
  isRemoval,
  type MarkRange,
  type Marks,
  markSegments,
  normaliseRichText,
  type RichText,
} from "@model/document/rich-text";
import type { Fragment, Mark, MarkType, Node, Schema } from "prosemirror-model";
import type { EditorState } from "prosemirror-state";
import type { FieldSelection } from "../commands";
import type { SelectionInfo } from "../field-props";
import { type EditorMarkKey, editorMarkKeys, referenceKindOf } from "../marks/mark-html";
import { editorMarks } from "./editor-marks";

const keysByType = new Map(editorMarkKeys.map((key) => [editorMarks[key].type, key]));

/** The key of a mark by any of its names: "b", ":b" or "bold". */
export function editorMarkKey(name: string): EditorMarkKey | undefined {
  const plain = name.replace(/^:/, "");
  return editorMarkKeys.find((key) => key === plain) ?? keysByType.get(plain);
}

export const markTypeOf = (schema: Schema, key: EditorMarkKey): MarkType | undefined =>
  schema.marks[editorMarks[key].type];

export function markOf(schema: Schema, key: EditorMarkKey, value: unknown): Mark | undefined {
  if (isRemoval(value)) return undefined;
  const { attribute } = editorMarks[key];
  return markTypeOf(schema, key)?.create(attribute ? { [attribute]: value } : null);
}

/** The editor's marks as those of rich text; as a removal, each key with nothing. */
export const storedMarks = (marks: readonly Mark[], isRemoved = false): Marks =>
  Object.fromEntries(
    marks.map(({ type, attrs }) => {
      const key = keysByType.get(type.name)!;
      const { attribute } = editorMarks[key];
      return [key, isRemoved ? null : attribute ? attrs[attribute] : true];
    }),
  );

export const documentOf = (schema: Schema, value: RichText): Node =>
  schema.topNodeType.create(
    null,
    markSegments((text, marks) => {
      const kind = referenceKindOf(marks);
      const type = kind && schema.nodes[kind];
      // Two references to the same thing, side by side, share one range.
      if (kind && type) return text.split("").map(() => type.create({ target: marks[kind] }));
      return schema.text(
        text,
        editorMarkKeys.flatMap((key) => markOf(schema, key, marks[key]) ?? []),
      );
    }, value).flat(),
  );

export function richTextOf(content: Fragment): RichText {
  let text = "";
  const ranges: MarkRange[] = [];
  content.forEach((node, start) => {
    text += node.textContent;
    const marks = node.isText ? storedMarks(node.marks) : { [node.type.name]: node.attrs["target"] };
    ranges.push({ start, end: text.length, marks });
  });
  return normaliseRichText(text, ranges);
}

export function positionsOf(doc: Node, selection: FieldSelection): readonly [anchor: number, head: number] {
  const { size } = doc.content;
  const inside = (position: number) => Math.max(0, Math.min(size, position));
  const { anchor, head, length } = selection;
  if (typeof anchor === "number" && typeof head === "number") return [inside(anchor), inside(head)];
  const offset = selection.offset ?? 0;
  if (offset === ":end") return [size, size];
  return [inside(offset), length === ":end" ? size : inside(offset + (length ?? 0))];
}

/** The marks that all text between two positions has. */
export function commonMarks(doc: Node, from: number, to: number): readonly Mark[] {
  let common: readonly Mark[] | undefined;
  doc.nodesBetween(from, to, ({ isText, marks }) => {
    if (isText) common = common?.filter((mark) => mark.isInSet(marks)) ?? marks;
  });
  return common ?? [];
}

/** What a letter typed now would carry. */
export const typingMarks = ({ storedMarks: chosen, selection }: EditorState): readonly Mark[] =>
  chosen ?? selection.$from.marks();

export function selectionInfo(state: EditorState): SelectionInfo {
  const { selection, doc } = state;
  const { from, to } = selection;
  // Told by its form: this file is loaded with the page, the editor's classes only later.
  const node = "node" in selection ? doc.nodeAt(from) : undefined;
  return {
    offset: from,
    length: to - from,
    "full?": to - from === doc.content.size,
    marks: storedMarks(selection.empty ? typingMarks(state) : commonMarks(doc, from, to)),
    footnote: node?.type.name === "footnote" && node.attrs["target"],
  };
}
