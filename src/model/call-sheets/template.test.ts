import { newId, size, values } from "@model/data";
import { expect, test } from "vitest";
import { buildCustomizedTableBody, paletteEntries, resetNode, setFormat, sketchOf } from "./palette";
import { builtInTemplate, builtInTree } from "./records";
import { printTemplate, readTemplate } from "./template-text";
import {
  deleteNode,
  insertNode,
  moveNode,
  type NodeType,
  neighbouringPlace,
  newTree,
  nodeById,
  placeAfter,
  ROOT,
  type Tree,
} from "./tree";

const first = (tree: Tree, type: NodeType) => [...values(tree)].find((node) => node.type === type)!;
const sketch = (label: string) => sketchOf(paletteEntries.find(({ text }) => text === label)!, newId);
const treeOf = (...labels: string[]) => newTree(labels.map(sketch), newId);

const plain = newTree(
  paletteEntries.map((entry) => sketchOf(entry, newId)),
  newId,
);
const everything = buildCustomizedTableBody(plain, first(plain, "Table").id, [newId(), newId()], newId);

test("every element is read back as it was written", () => {
  expect(readTemplate(printTemplate(everything))).toEqual(everything);
  expect(readTemplate(builtInTemplate.template.replaceAll('"ROOT"', '"canvas-ROOT"'))).toEqual(builtInTree);
  expect(size(readTemplate(""))).toBe(2);
});

// biome-ignore lint/suspicious/noExplicitAny: the cases spoil it at will
type Spoil = (nodeOf: (type: NodeType) => any) => unknown;

test.each<[string, Spoil]>([
  ["an unknown type", (of) => Object.assign(of("Text").type, { resolvedName: "constructor" })],
  ["an unknown table", (of) => Object.assign(of("Table").props, { "data-key": "salaries" })],
  ["a missing child", (of) => of("SheetPage").nodes.push("nobody")],
  ["a node that nothing holds", (of) => of("SheetPage").nodes.pop()],
  ["a node twice", (of) => of("SheetPage").nodes.push(of("SheetPage").nodes[0])],
  ["a circle", (of) => of("Column").nodes.push(of("Column").parent)],
  ["a text in a table's body", (of) => Object.assign(of("TableRow").type, { resolvedName: "Text" })],
  ["a text that is none", (of) => Object.assign(of("Text").props.custom, { text: { t: {} } })],
  [
    "a size out of range",
    (of) => Object.assign(of("Text").props.custom, { "format-props": { "font-size": 1e9 } }),
  ],
  [
    "a path as an image",
    (of) => Object.assign(of("Image").props, { custom: { "image-id": "../../logout" } }),
  ],
  ["over a megabyte", (of) => Object.assign(of("Text").props.custom, { text: { t: "é".repeat(600_000) } })],
])("a template with %s is refused", (_, spoil) => {
  const records = JSON.parse(printTemplate(everything));
  spoil((type) => records[first(everything, type).id]);
  expect(readTemplate(JSON.stringify(records))).toBeUndefined();
});

test("moves that break a rule, and deleting what is fixed, change nothing", () => {
  const [layout, page] = [first(everything, "TwoColumn"), first(everything, "SheetPage")];
  const into = (parent: string) => ({ parent, index: 0 });
  expect(moveNode(everything, layout.id, into(layout.linked["col-1"]!))).toBe(everything);
  expect(moveNode(everything, layout.id, into(ROOT))).toBe(everything);
  expect(moveNode(everything, first(everything, "TableRow").id, into(page.id))).toBe(everything);
  expect(moveNode(everything, first(everything, "Column").id, into(page.id))).toBe(everything);
  expect(deleteNode(everything, first(everything, "CustomTableBody").id)).toBe(everything);
});

test("columns nest no deeper than the service takes", () => {
  let tree = treeOf();
  let place = placeAfter(tree, undefined, "TwoColumn");
  for (let level = 0; level < 15; level++) {
    const [id, tableId] = [newId(), newId()];
    tree = insertNode(tree, place, { ...sketch("Crew"), id: tableId }, newId);
    tree = buildCustomizedTableBody(tree, tableId, [newId()], newId);
    tree = insertNode(tree, place, { ...sketch("2 Columns"), id }, newId);
    place = { parent: nodeById(tree, id)?.linked["col-1"] ?? place.parent, index: 0 };
  }
  expect(readTemplate(printTemplate(tree))).toEqual(tree);
});

test("keys move an element into columns, across them and out", () => {
  let tree = treeOf("Text", "2 Columns");
  const [{ id }, layout] = [first(tree, "Text"), first(tree, "TwoColumn")];
  const parents = (["right", "right", "down"] as const).map((direction) => {
    tree = moveNode(tree, id, neighbouringPlace(tree, id, direction)!);
    return nodeById(tree, id)?.parent;
  });
  expect(parents).toEqual([layout.linked["col-1"], layout.linked["col-2"], layout.parent]);
  expect(first(tree, "SheetPage").nodes).toEqual([layout.id, id]);
});

test("a format is stored only where it differs from the default, and a reset keeps a text's words", () => {
  const { id } = first(plain, "ProjectTitle");
  const normal = setFormat(plain, id, { "font-weight": null });
  expect(nodeById(readTemplate(printTemplate(normal)), id)?.props.custom).toEqual({
    "format-props": { "font-weight": null },
  });
  expect(nodeById(setFormat(normal, id, { "font-weight": "semibold" }), id)?.props.custom).toEqual({
    "format-props": {},
  });
  const text = first(plain, "Text");
  expect(nodeById(resetNode(setFormat(plain, text.id, { i: true }), text.id), text.id)).toEqual(text);
  expect(size(resetNode(everything, first(plain, "Table").id))).toBe(size(plain));
});
