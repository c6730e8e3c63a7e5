// Two people change one sheet: what each has done since the layout that both had stands.
import { dict, equal, isRecord, keys } from "@model/data";
import { mergedText } from "@model/operations/text/merged-text";
import { isSoundTree } from "./template-text";
import { lineage, nodeById, type SheetNode, subtreeIds, type Tree } from "./tree";

/** Where both have chosen something the later choice holds; what both have typed stands. */
function mergedValue(before: unknown, first: unknown, later: unknown, isTyped = false): unknown {
  if (equal(later, before)) return first;
  if (equal(first, before) || equal(first, later)) return later;
  const forms = [before, first, later];
  const [old, theirs, own] = forms.map((form) => (typeof form === "string" ? form : ""));
  if (isTyped) return mergedText(old!, theirs!, own!);
  if (!forms.every((form) => isRecord(form) || form === undefined)) return later;
  const records = forms.map((form) => (isRecord(form) ? form : {}));
  const names = new Set(records.flatMap(Object.keys));
  const merged = Array.from(names, (name) => {
    const [a, b, c] = records.map((record) => record[name]);
    return [name, mergedValue(a, b, c, name === "t")] as const;
  });
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}

/** The elements that one has removed while the other has changed or moved them, or something in them. */
function staying(before: Tree, now: Tree, other: Tree): readonly string[] {
  const isRemoved = (id: string) => nodeById(before, id) !== undefined && !nodeById(now, id);
  return [...keys(other)].flatMap((id) => {
    const [old, node] = [nodeById(before, id), nodeById(other, id)!];
    if (old === node || (old?.parent === node.parent && equal(old.props, node.props))) return [];
    const whole = lineage(other, id).findLast((each) => isRemoved(each.id));
    return whole ? subtreeIds(other, whole.id) : [];
  });
}

type Ids = readonly string[];

function mergedOrder(before: Ids, first: Ids, later: Ids, members: ReadonlySet<string>): Ids {
  const isSorted = !equal(
    before.filter((id) => later.includes(id)),
    later.filter((id) => before.includes(id)),
  );
  const [main, other] = isSorted ? [later, first] : [first, later];
  const order = main.filter((id) => members.has(id));
  for (const [k, id] of other.entries()) {
    if (!members.has(id) || order.includes(id)) continue;
    const previous = other.slice(0, k).findLast((each) => order.includes(each));
    order.splice(previous ? order.indexOf(previous) + 1 : 0, 0, id);
  }
  return order;
}

/** Nothing when the changes can't both stand. */
export function mergedTree(before: Tree, first: Tree, later: Tree): Tree | undefined {
  if (equal(first, before)) return later;
  const kept = new Set([...staying(before, first, later), ...staying(before, later, first)]);
  const nodes = new Map<string, SheetNode>();
  const children = new Map<string | null, Set<string>>();
  for (const id of new Set([...keys(first), ...keys(later)])) {
    const [old, theirs, own] = [before, first, later].map((tree) => nodeById(tree, id));
    const some = (own ?? theirs)!;
    if (old && !(theirs && own) && !kept.has(id)) continue;
    const forms = [old, theirs ?? old ?? some, own ?? old ?? some] as const;
    const [parent, props] = (["parent", "props"] as const).map((key) => {
      const [a, b, c] = forms.map((form) => form?.[key]);
      return mergedValue(a, b, c);
    });
    // Safe: each is one of theirs, or made of the same parts.
    const node = { ...some, parent, props } as SheetNode;
    nodes.set(id, node);
    children.set(node.parent, (children.get(node.parent) ?? new Set()).add(id));
  }
  for (const [id, node] of nodes) {
    const [old, theirs, own] = [before, first, later].map((tree) => nodeById(tree, id)?.nodes ?? []);
    const merged = { ...node, nodes: mergedOrder(old!, theirs!, own!, children.get(id) ?? new Set()) };
    // Who looks at it need not be drawn anew.
    const same = [later, first].map((tree) => nodeById(tree, id)).find((each) => equal(each, merged));
    nodes.set(id, same ?? merged);
  }
  return isSoundTree(nodes) ? dict(nodes) : undefined;
}
