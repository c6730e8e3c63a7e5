// The layout of a call sheet. A change that isn't allowed, or whose node is gone, gives back the same tree.
import { type Dict, dict, equal, lookup, put, putAll, remove } from "@model/data";

export const ROOT = "ROOT";
export const MOST_LEVELS = 20;
export const MOST_COLUMNS = 12;

export const nodeTypes = [
  "PageRoot",
  "SheetPage",
  "Text",
  "ProjectTitle",
  "ShootingDate",
  "DayLabel",
  "CrewCall",
  "DayNotes",
  "Callout",
  "KeyContacts",
  "DepartmentNotes",
  "Weather",
  "Image",
  "Spacer",
  "ThreeColumn",
  "TwoColumn",
  "Column",
  "Table",
  "TableBody",
  "TableRow",
  "CustomTable",
  "CustomTableBody",
  "CustomTableRow",
] as const;

export type NodeType = (typeof nodeTypes)[number];
export type TableKind = "schedule" | "advance-schedule" | "crew" | "talents" | "background";
type TypedText = { readonly t: string };

/** Null switches a default off. */
export type Format = {
  readonly "font-size"?: number;
  readonly "font-weight"?: "semibold" | "bold" | null;
  readonly align?: "left" | "center" | "right";
  readonly i?: boolean;
  readonly u?: boolean;
  readonly color?: string | null;
  readonly lines?: number;
};

/** What people set on a node. All other keys hold a `TypedText`: a title, a message, the cell of a column. */
export type Custom = {
  readonly "format-props"?: Format;
  readonly "hide-title?"?: boolean;
  readonly "hide-headers?"?: boolean;
  readonly customized?: boolean;
  readonly "col-order"?: readonly string[];
  readonly cols?: { readonly [columnId: string]: { readonly header?: TypedText } };
  readonly "image-id"?: string;
  readonly "script-id"?: string;
  readonly dimensions?: readonly [width: number, height: number];
  readonly [key: string]: unknown;
};

export type Props = {
  readonly custom?: Custom;
  readonly title?: string;
  readonly "data-key"?: TableKind;
  readonly "item-id"?: string;
  readonly customized?: boolean;
  readonly center?: boolean;
  readonly right?: boolean;
  readonly "border?"?: boolean;
  readonly "no-border-right?"?: boolean;
};

export type SheetNode = {
  readonly id: string;
  readonly type: NodeType;
  readonly props: Props;
  readonly parent: string | null;
  readonly nodes: readonly string[];
  /** The fixed children that it draws itself, by their names. */
  readonly linked: Readonly<Record<string, string>>;
};

export type Tree = Dict<string, SheetNode>;

/** A node that is still to be made. */
export type Sketch = {
  readonly type: NodeType;
  readonly id?: string;
  readonly props?: Props;
  readonly nodes?: readonly Sketch[];
  readonly linked?: Readonly<Record<string, Sketch>>;
};

/** Before the child that has this index now. */
export type Place = { readonly parent: string; readonly index: number };

export const linkedTypes: { readonly [Type in NodeType]?: Readonly<Record<string, NodeType>> } = {
  ThreeColumn: { "col-1": "Column", "col-2": "Column", "col-3": "Column" },
  TwoColumn: { "col-1": "Column", "col-2": "Column" },
  CustomTable: { "custom-table-body": "CustomTableBody" },
};

/** Where a type may stand. Those that aren't named stand on a page or in a column. */
const parentTypes: { readonly [Type in NodeType]?: readonly NodeType[] } = {
  PageRoot: [],
  Column: [],
  CustomTableBody: [],
  SheetPage: ["PageRoot"],
  TableBody: ["Table"],
  TableRow: ["TableBody"],
  CustomTableRow: ["CustomTableBody"],
};

export const takes = (parent: NodeType, child: NodeType): boolean =>
  (parentTypes[child] ?? ["SheetPage", "Column"]).includes(parent);

/** Structure only: it is neither selected, moved nor deleted by itself. */
export const isFixed = ({ type }: SheetNode): boolean =>
  ["PageRoot", "SheetPage", "Column", "TableBody", "CustomTableBody"].includes(type);

export const nodeById = (tree: Tree | undefined, id: string | null | undefined): SheetNode | undefined =>
  id ? lookup(tree, id) : undefined;

export const childIds = (node: SheetNode): readonly string[] => [
  ...node.nodes,
  ...Object.values(node.linked),
];

/** The node itself, then its parents up to the root. */
export function lineage(tree: Tree | undefined, id: string | null | undefined): readonly SheetNode[] {
  const node = nodeById(tree, id);
  return node ? [node, ...lineage(tree, node.parent)] : [];
}

export const subtreeIds = (tree: Tree, id: string): readonly string[] => [
  id,
  ...childIds(nodeById(tree, id)!).flatMap((child) => subtreeIds(tree, child)),
];

const heightOf = (tree: Tree, id: string): number =>
  1 + Math.max(0, ...childIds(nodeById(tree, id)!).map((child) => heightOf(tree, child)));

export function typedText(custom: Custom | undefined, key: string): string | undefined {
  // Safe: reading a template has checked that these keys hold texts.
  return custom && Object.hasOwn(custom, key) ? (custom[key] as TypedText | null)?.t : undefined;
}

/** The nodes of a sketch, its own first. */
function nodesOf(sketch: Sketch, parent: string | null, newId: () => string): readonly SheetNode[] {
  const id = sketch.id ?? newId();
  const children = (sketch.nodes ?? []).map((child) => nodesOf(child, id, newId));
  const links = Object.entries(sketch.linked ?? {}).map(
    ([name, child]) => [name, nodesOf(child, id, newId)] as const,
  );
  const node: SheetNode = {
    id,
    parent,
    type: sketch.type,
    props: sketch.props ?? {},
    nodes: children.map(([first]) => first!.id),
    linked: Object.fromEntries(links.map(([name, [first]]) => [name, first!.id])),
  };
  return [node, ...children.flat(), ...links.flatMap(([, nodes]) => nodes)];
}

const byId = (nodes: readonly SheetNode[]) => nodes.map((node) => [node.id, node] as const);

/** One page with these elements. */
export function newTree(elements: readonly Sketch[], newId: () => string): Tree {
  const root: Sketch = { type: "PageRoot", id: ROOT, nodes: [{ type: "SheetPage", nodes: elements }] };
  return dict(byId(nodesOf(root, null, newId)));
}

function withChildren(tree: Tree, id: string, change: (ids: readonly string[]) => readonly string[]): Tree {
  const node = nodeById(tree, id)!;
  return put(tree, id, { ...node, nodes: change(node.nodes) });
}

const inserted = (ids: readonly string[], index: number, id: string) => [
  ...ids.slice(0, index),
  id,
  ...ids.slice(index),
];

/** Room for a table's body and rows stays below every element. */
const fitsUnder = (tree: Tree, parentId: string, id: string): boolean =>
  lineage(tree, parentId).length + heightOf(tree, id) <= MOST_LEVELS - (isInTable(tree, parentId) ? 0 : 2);

const isInTable = (tree: Tree, id: string): boolean =>
  lineage(tree, id).some(({ type }) => type === "Table" || type === "CustomTable");

export function insertNode(tree: Tree, { parent, index }: Place, sketch: Sketch, newId: () => string): Tree {
  const target = nodeById(tree, parent);
  if (!target || !takes(target.type, sketch.type)) return tree;
  const nodes = nodesOf(sketch, parent, newId);
  const { id } = nodes[0]!;
  const grown = putAll(tree, byId(nodes));
  return fitsUnder(grown, parent, id) ? withChildren(grown, parent, (ids) => inserted(ids, index, id)) : tree;
}

export function mayMove(tree: Tree, id: string, parentId: string): boolean {
  const node = nodeById(tree, id);
  const [target, ...above] = lineage(tree, parentId);
  if (!node || !target || isFixed(node) || !takes(target.type, node.type)) return false;
  // A row has the columns of its own kind of table.
  if (node.type === "TableRow" && node.props["data-key"] !== above[0]?.props["data-key"]) return false;
  return !above.includes(node) && fitsUnder(tree, parentId, id);
}

export function moveNode(tree: Tree, id: string, { parent, index }: Place): Tree {
  if (!mayMove(tree, id, parent)) return tree;
  const node = nodeById(tree, id)!;
  const from = nodeById(tree, parent)!.nodes.indexOf(id);
  const to = from >= 0 && from < index ? index - 1 : index;
  if (to === from) return tree;
  const without = withChildren(tree, node.parent!, (ids) => ids.filter((each) => each !== id));
  return put(
    withChildren(without, parent, (ids) => inserted(ids, to, id)),
    id,
    { ...node, parent },
  );
}

function detached(tree: Tree, id: string): Tree {
  const without = withChildren(tree, nodeById(tree, id)!.parent!, (ids) => ids.filter((each) => each !== id));
  return remove(without, ...subtreeIds(tree, id));
}

export function deleteNode(tree: Tree, id: string): Tree {
  const node = nodeById(tree, id);
  return node && !isFixed(node) ? detached(tree, id) : tree;
}

export const deleteChildren = (tree: Tree, id: string): Tree =>
  (nodeById(tree, id)?.nodes ?? []).reduce(detached, tree);

export function changeCustom(tree: Tree, id: string, change: (custom: Custom) => Custom): Tree {
  const node = nodeById(tree, id);
  if (!node) return tree;
  const before = node.props.custom ?? {};
  const custom = change(before);
  return equal(custom, before) ? tree : put(tree, id, { ...node, props: { ...node.props, custom } });
}

function placeBeside(tree: Tree, node: SheetNode, offset: 0 | 1): Place {
  const parent = nodeById(tree, node.parent)!;
  return { parent: parent.id, index: parent.nodes.indexOf(node.id) + offset };
}

/** After the node or the nearest of its parents where such a type can follow; else at the end of the last page. */
export function placeAfter(tree: Tree, id: string | null | undefined, type: NodeType): Place {
  const before = lineage(tree, id).find(
    (node) => node.parent && takes(nodeById(tree, node.parent)!.type, type),
  );
  if (before) return placeBeside(tree, before, 1);
  const page = nodeById(tree, nodeById(tree, ROOT)!.nodes.at(-1))!;
  return { parent: page.id, index: page.nodes.length };
}

export type Direction = "up" | "down" | "left" | "right";

/** One step by key: past a neighbour, out of a column at its ends, or into the next column. */
export function neighbouringPlace(tree: Tree, id: string, direction: Direction): Place | undefined {
  const [node, parent, layout] = lineage(tree, id);
  if (!node || !parent) return undefined;
  const index = parent.nodes.indexOf(id);
  const isInColumn = parent.type === "Column" && layout;
  if (direction === "up" && index > 0) return { parent: parent.id, index: index - 1 };
  if (direction === "down" && index < parent.nodes.length - 1) return { parent: parent.id, index: index + 2 };
  if (direction === "up" || direction === "down")
    return isInColumn ? placeBeside(tree, layout, direction === "up" ? 0 : 1) : undefined;
  const step = direction === "left" ? -1 : 1;
  const columns = Object.values(
    (isInColumn ? layout : nodeById(tree, parent.nodes[index + step]))?.linked ?? {},
  );
  const next = isInColumn ? columns[columns.indexOf(parent.id) + step] : columns.at(step < 0 ? -1 : 0);
  return next ? { parent: next, index: nodeById(tree, next)!.nodes.length } : undefined;
}
