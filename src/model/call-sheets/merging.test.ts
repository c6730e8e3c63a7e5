import { newId, values } from "@model/data";
import { expect, test } from "vitest";
import { mergedTree } from "./merging";
import { paletteEntries, setFormat, sketchOf } from "./palette";
import {
  changeCustom,
  deleteNode,
  insertNode,
  moveNode,
  type NodeType,
  newTree,
  nodeById,
  type Tree,
  typedText,
} from "./tree";

const sketch = (type: NodeType) =>
  sketchOf(paletteEntries.find((entry) => entry["widget-name"] === type)!, newId);
const before = newTree((["Text", "DayNotes", "TwoColumn", "Table"] as const).map(sketch), newId);
const idOf = (type: NodeType) => [...values(before)].find((node) => node.type === type)!.id;
const [text, notes, columns, crew, page] = (
  ["Text", "DayNotes", "TwoColumn", "Table", "SheetPage"] as const
).map(idOf) as [string, string, string, string, string];
const column = nodeById(before, columns)!.linked["col-1"]!;

type Edit = (tree: Tree) => Tree;
const typing =
  (id: string, key: string, t: string): Edit =>
  (tree) =>
    changeCustom(tree, id, (custom) => ({ ...custom, [key]: { t } }));
const deleting =
  (id: string): Edit =>
  (tree) =>
    deleteNode(tree, id);
const moving =
  (id: string, parent: string, index: number): Edit =>
  (tree) =>
    moveNode(tree, id, { parent, index });
const bold =
  (id: string): Edit =>
  (tree) =>
    setFormat(tree, id, { "font-weight": "bold" });

/** "Text DayNotes(title: Fog) TwoColumn[Text]" */
const shown = (tree: Tree | undefined, id = page): string =>
  [nodeById(tree, id)!]
    .flatMap(({ nodes, linked }) => [...nodes, ...Object.values(linked)])
    .map((each) => {
      const { type, props } = nodeById(tree, each)!;
      const words = ["title", "text", "message"].flatMap((key) => typedText(props.custom, key) || []);
      const format = props.custom?.["format-props"] ? "*" : "";
      const inside = shown(tree, each);
      return `${type}${format}${words.length > 0 ? `(${words.join(", ")})` : ""}${inside && `[${inside}]`}`;
    })
    .join(" ");

const untouched = "TwoColumn[Column Column] Table";

test.each<[string, Edit, Edit, string]>([
  [
    "texts in two fields",
    typing(notes, "message", "Fog"),
    typing(notes, "title", "Boats"),
    `Text(Text) DayNotes(Boats, Fog) ${untouched}`,
  ],
  [
    "two texts in one field",
    typing(text, "text", "Fog from six"),
    typing(text, "text", "Fog from six"),
    `Text(Fog from six) DayNotes ${untouched}`,
  ],
  ["words and their look", typing(text, "text", "Fog"), bold(text), `Text*(Fog) DayNotes ${untouched}`],
  [
    "words in what is moved",
    moving(text, column, 0),
    typing(text, "text", "Fog"),
    "DayNotes TwoColumn[Column[Text(Fog)] Column] Table",
  ],
  [
    "words in what is deleted, which stays",
    typing(text, "text", "Fog"),
    deleting(text),
    `Text(Fog) DayNotes ${untouched}`,
  ],
  [
    "an element that goes into columns which are deleted",
    deleting(columns),
    moving(notes, column, 0),
    "Text(Text) TwoColumn[Column[DayNotes] Column] Table",
  ],
  [
    "an element at the top and another order",
    (tree) => insertNode(tree, { parent: page, index: 0 }, sketch("DayNotes"), newId),
    moving(crew, page, 0),
    "DayNotes Table Text(Text) DayNotes TwoColumn[Column Column]",
  ],
])("both changes stand: %s", (_, first, later, both) => {
  expect(shown(mergedTree(before, first(before), later(before)))).toBe(both);
});

test("what two type in one text stands as it does in a paragraph", () => {
  const start = typing(text, "text", "Fog from six")(before);
  const [first, later] = ["Thick fog from six", "Fog from six. Take a torch"].map((t) =>
    typing(text, "text", t)(start),
  );
  expect(shown(mergedTree(start, first!, later!))).toContain("Text(Thick fog from six. Take a torch)");
});
