// A template is stored as JSON: its nodes by their ids. Window and service read it with the same checks.
import { dict, entries, isRecord } from "@model/data";
import { between, isFlag, isText, listOf, recordOf, type Shape } from "@model/data/shapes";
import { tableKinds } from "./tables";
import {
  childIds,
  linkedTypes,
  MOST_COLUMNS,
  MOST_LEVELS,
  type NodeType,
  newTree,
  nodeTypes,
  type Props,
  ROOT,
  type SheetNode,
  type Tree,
  takes,
} from "./tree";

export const MOST_TEMPLATE_BYTES = 1_000_000;

const LEGACY_ROOT = "canvas-ROOT";

const canvases: readonly NodeType[] = [
  "PageRoot",
  "SheetPage",
  "ThreeColumn",
  "TwoColumn",
  "Column",
  "Table",
  "TableBody",
  "CustomTableBody",
];

export function printTemplate(tree: Tree): string {
  const records = Array.from(entries(tree), ([id, { type, props, parent, nodes, linked }]) => [
    id,
    {
      type: { resolvedName: type },
      isCanvas: canvases.includes(type),
      props,
      displayName: type,
      custom: {},
      hidden: false,
      parent,
      nodes,
      linkedNodes: linked,
    },
  ]);
  return JSON.stringify(Object.fromEntries(records));
}

const never: Shape = () => false;
const oneOf =
  (known: readonly unknown[]): Shape =>
  (value) =>
    known.includes(value);
/** Some of them become part of an address. */
const isId = (value: unknown): value is string =>
  typeof value === "string" && /^[\w-]{1,100}$/.test(value) && value !== "__proto__";
const isTypedText = recordOf({ t: isText }, never);

const isColumnOrder: Shape = (value) =>
  Array.isArray(value) &&
  between(1, MOST_COLUMNS)(value.length) &&
  value.every(isId) &&
  new Set(value).size === value.length;

const isCustom = recordOf(
  {
    "format-props": recordOf(
      {
        "font-size": between(0.5, 4),
        "font-weight": oneOf(["semibold", "bold"]),
        align: oneOf(["left", "center", "right"]),
        i: isFlag,
        u: isFlag,
        color: (value) => typeof value === "string" && /^#?[\w-]{1,30}$/.test(value),
        lines: between(0, 20),
      },
      never,
    ),
    "hide-title?": isFlag,
    "hide-headers?": isFlag,
    customized: isFlag,
    "col-order": isColumnOrder,
    cols: recordOf({}, recordOf({ header: isTypedText }, never)),
    "image-id": isId,
    "script-id": isId,
    dimensions: listOf(between(0, 100_000)),
  },
  isTypedText,
);

const isProps = recordOf(
  { custom: isCustom, title: isText, "data-key": oneOf(tableKinds), "item-id": isId },
  isFlag,
);

function hasWhatItDraws({ type, props, linked }: SheetNode): boolean {
  const names = Object.keys(linkedTypes[type] ?? {});
  if (Object.keys(linked).length !== names.length || !names.every((name) => isId(linked[name]))) return false;
  if (type === "TableRow") return Boolean(props["data-key"] && props["item-id"]);
  if (type === "Table") return Boolean(props["data-key"]);
  return type !== "CustomTable" || Boolean(props.custom?.["col-order"]);
}

const idOf = (id: unknown): unknown => (id === LEGACY_ROOT ? ROOT : id);

function readNode(key: string, record: unknown): SheetNode | undefined {
  if (!isRecord(record) || !isRecord(record["type"])) return undefined;
  const { props = {}, nodes = [], linkedNodes = {} } = record;
  const { resolvedName } = record["type"];
  const type = nodeTypes.find((each) => each === resolvedName);
  const [id, parent] = [idOf(key), idOf(record["parent"]) ?? null];
  if (!type || !isId(id) || (parent !== null && !isId(parent))) return undefined;
  if (!isProps(props) || !listOf(isId)(nodes) || !isRecord(linkedNodes)) return undefined;
  // The order of the keys means nothing in the text, and is that of the columns here.
  const linked = Object.fromEntries(Object.entries(linkedNodes).sort(([a], [b]) => a.localeCompare(b)));
  // Safe: the shapes were just tested, and the links are next.
  const node = {
    id,
    type,
    parent,
    props: props as Props,
    nodes: nodes as string[],
    linked: linked as SheetNode["linked"],
  };
  return hasWhatItDraws(node) ? node : undefined;
}

/** Every node is reached from the root exactly once, and stands where it may. */
export function isSoundTree(nodes: ReadonlyMap<string, SheetNode>): boolean {
  const reached = new Set<string>();
  const typeOf = (id: string) => nodes.get(id)?.type;
  const isSound = (id: string, parent: string | null, level: number): boolean => {
    const node = nodes.get(id);
    if (!node || node.parent !== parent || reached.has(id) || level > MOST_LEVELS) return false;
    reached.add(id);
    return (
      childIds(node).every((child) => isSound(child, id, level + 1)) &&
      node.nodes.every((child) => takes(node.type, typeOf(child)!)) &&
      Object.entries(node.linked).every(([name, child]) => linkedTypes[node.type]?.[name] === typeOf(child))
    );
  };
  const root = nodes.get(ROOT);
  return (
    root?.type === "PageRoot" &&
    root.nodes.length > 0 &&
    isSound(ROOT, null, 1) &&
    reached.size === nodes.size
  );
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    if (error instanceof SyntaxError || error instanceof RangeError) return undefined;
    throw error;
  }
}

/** Nothing for a text that is no sound template. No text at all stands for one empty page. */
export function readTemplate(text: string): Tree | undefined {
  if (text === "") return newTree([], () => "page");
  if (text.length > MOST_TEMPLATE_BYTES || new TextEncoder().encode(text).length > MOST_TEMPLATE_BYTES)
    return undefined;
  const records = parsed(text);
  if (!isRecord(records)) return undefined;
  const nodes = new Map<string, SheetNode>();
  for (const [key, record] of Object.entries(records)) {
    const node = readNode(key, record);
    if (!node || nodes.has(node.id)) return undefined;
    nodes.set(node.id, node);
  }
  return isSoundTree(nodes) ? dict(nodes) : undefined;
}
