// The elements that can be put on a sheet, and what their settings do to the tree.
import { values } from "@model/data";
import {
  type Custom,
  changeCustom,
  deleteChildren,
  type Format,
  insertNode,
  type NodeType,
  nodeById,
  type Props,
  type SheetNode,
  type Sketch,
  type TableKind,
  type Tree,
} from "./tree";

export type PaletteEntry = {
  readonly text: string;
  readonly "widget-name": NodeType;
  readonly props?: Props;
  /** For props that differ from node to node. */
  readonly "make-props"?: (newId: () => string) => Props;
  readonly "format-props"?: Format;
  readonly "text-format?"?: boolean;
  readonly "lines-format?"?: boolean;
  readonly "no-reset?"?: boolean;
};

const textEntry = (text: string, type: NodeType, format: Format): PaletteEntry => ({
  text,
  "widget-name": type,
  "format-props": format,
  "text-format?": true,
});

const tableEntry = (title: string, kind: TableKind): PaletteEntry => ({
  text: title,
  "widget-name": "Table",
  props: { title, "data-key": kind },
});

export const callSheetWidgets: readonly PaletteEntry[] = [
  { ...textEntry("Text", "Text", { "font-size": 1 }), props: { custom: { text: { t: "Text" } } } },
  textEntry("Proj. Title", "ProjectTitle", { "font-size": 1.25, "font-weight": "semibold" }),
  textEntry("Date", "ShootingDate", { "font-size": 0.75, color: "gray" }),
  textEntry("Day Label", "DayLabel", { "font-size": 1.5, "font-weight": "semibold" }),
  { text: "Crew Call", "widget-name": "CrewCall" },
  { text: "Text Notes", "widget-name": "DayNotes" },
  { text: "Image", "widget-name": "Image", "no-reset?": true },
  { text: "Weather", "widget-name": "Weather" },
  { text: "Callout", "widget-name": "Callout" },
  { text: "Dept. Notes", "widget-name": "DepartmentNotes" },
];

export const callSheetTables: readonly PaletteEntry[] = [
  tableEntry("Today's Schedule", "schedule"),
  tableEntry("Advanced Schedule", "advance-schedule"),
  tableEntry("Crew", "crew"),
  tableEntry("Talent", "talents"),
  tableEntry("Background", "background"),
  {
    text: "Custom Table",
    "widget-name": "CustomTable",
    "no-reset?": true,
    "make-props": (newId) => ({ custom: { "col-order": [newId(), newId()], title: { t: "Table" } } }),
  },
];

export const callSheetLayouts: readonly PaletteEntry[] = [
  { text: "3 Columns", "widget-name": "ThreeColumn", "no-reset?": true },
  { text: "2 Columns", "widget-name": "TwoColumn", "no-reset?": true },
  { text: "Spacer", "widget-name": "Spacer", "lines-format?": true, "format-props": { lines: 1 } },
];

export const paletteEntries = [...callSheetWidgets, ...callSheetTables, ...callSheetLayouts];

const rowEntry: PaletteEntry = { text: "Table Row", "widget-name": "CustomTableRow", "no-reset?": true };

export const callSheetWidgetByName: ReadonlyMap<NodeType, PaletteEntry> = new Map(
  [...paletteEntries, rowEntry].map((entry) => [entry["widget-name"], entry]),
);

export const callSheetFontSizes = [0.75, 1, 1.125, 1.25, 1.375, 1.5, 1.75, 2];
export const callSheetHalfSteps = [0.5, 1, 1.5, 2, 2.5, 3, 3.5, 4];

const column = (props: Props, nodes: readonly Sketch[] = []): Sketch => ({ type: "Column", props, nodes });

export const threeColumns = (...contents: readonly (readonly Sketch[])[]): Sketch => ({
  type: "ThreeColumn",
  linked: {
    "col-1": column({}, contents[0]),
    "col-2": column({ center: true, "border?": true }, contents[1]),
    "col-3": column({ right: true }, contents[2]),
  },
});

const links: { readonly [Type in NodeType]?: Sketch["linked"] } = {
  ThreeColumn: threeColumns().linked,
  TwoColumn: { "col-1": column({}), "col-2": column({ "border?": true, "no-border-right?": true }) },
  CustomTable: { "custom-table-body": { type: "CustomTableBody", nodes: [{ type: "CustomTableRow" }] } },
};

export const sketchOf = (entry: PaletteEntry, newId: () => string): Sketch => ({
  type: entry["widget-name"],
  props: entry["make-props"]?.(newId) ?? entry.props,
  linked: links[entry["widget-name"]],
});

const defaultFormat = (type: NodeType): Format => callSheetWidgetByName.get(type)?.["format-props"] ?? {};

export const effectiveFormat = ({ type, props }: SheetNode): Format => ({
  ...defaultFormat(type),
  ...props.custom?.["format-props"],
});

/** A value that is the type's default isn't stored. */
export function setFormat(tree: Tree, id: string, values: Format): Tree {
  const node = nodeById(tree, id);
  if (!node) return tree;
  const defaults = new Map(Object.entries(defaultFormat(node.type)));
  const own = Object.entries({ ...node.props.custom?.["format-props"], ...values });
  const format = Object.fromEntries(own.filter(([key, value]) => defaults.get(key) !== value));
  return changeCustom(tree, id, (custom) => ({ ...custom, "format-props": format }));
}

export function hasSettings({ type, props: { custom = {} } }: SheetNode): boolean {
  const { "format-props": format = {}, ...others } = custom;
  return Object.keys({ ...format, ...(type !== "Text" && others) }).length > 0;
}

/** A free text keeps its words. */
export function resetNode(tree: Tree, id: string): Tree {
  const type = nodeById(tree, id)?.type;
  const reset = ({ "format-props": _, ...others }: Custom): Custom => (type === "Text" ? others : {});
  return changeCustom(type === "Table" ? deleteChildren(tree, id) : tree, id, reset);
}

const AT_END = Number.MAX_SAFE_INTEGER;

export const appendCustomRow = (tree: Tree, tableId: string, newId: () => string): Tree =>
  insertNode(
    tree,
    { parent: nodeById(tree, tableId)?.linked["custom-table-body"] ?? "", index: AT_END },
    { type: "CustomTableRow" },
    newId,
  );

/** The items for which a table has nodes. */
export const customizedItemIds = (tree: Tree | undefined, tableId: string): readonly string[] =>
  (nodeById(tree, nodeById(tree, tableId)?.nodes[0])?.nodes ?? []).flatMap(
    (id) => nodeById(tree, id)?.props["item-id"] ?? [],
  );

/** The items of all rows that have a node. */
export const treeItemIds = (tree: Tree | undefined): readonly string[] =>
  Array.from(values(tree)).flatMap((node) => node.props["item-id"] ?? []);

/** Gives these rows of a table nodes, as far as they have none, so that all their cells can be typed in. */
export function buildCustomizedTableBody(
  tree: Tree,
  tableId: string,
  rowIds: readonly string[],
  newId: () => string,
): Tree {
  const table = nodeById(tree, tableId);
  if (table?.type !== "Table") return tree;
  const bodyId = table.nodes[0] ?? `${newId()}-body`;
  const known = new Set(customizedItemIds(tree, tableId));
  let changed = table.nodes[0]
    ? tree
    : insertNode(tree, { parent: tableId, index: 0 }, { type: "TableBody", id: bodyId }, newId);
  for (const id of rowIds.filter((each) => !known.has(each))) {
    const props = { "item-id": id, "data-key": table.props["data-key"], customized: true };
    changed = insertNode(changed, { parent: bodyId, index: AT_END }, { type: "TableRow", props }, newId);
  }
  return changeCustom(changed, tableId, (custom) => ({ ...custom, customized: true }));
}
