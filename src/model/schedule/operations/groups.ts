import { type Keyword, newId } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { boardStrips, groupById, idsOf, inboxOrder, itemsOf, schedulePath, stripById } from "../document";
import { locationKey, locationName, needsOf, resourceIndexOf } from "../resources";
import type { Group, Strip } from "../types";
import { appendOps, type Ops, setFieldsOps } from "./basics";
import { reorderInboxOps } from "./sorting";

const groupColors: readonly Keyword[] = [
  ":blue",
  ":orange",
  ":green",
  ":grape",
  ":red",
  ":teal",
  ":yellow",
  ":pink",
];

type Wanted = { readonly name?: string; readonly strips: readonly Strip[] };

function newGroupsOps(state: HoldsDocument, wanted: readonly Wanted[]): Ops {
  // Each version has groups of its own, so their count says nothing to who looks at one.
  const rows = boardStrips(state, wanted[0]?.strips[0]?.["board-id"]);
  const known = itemsOf(state, new Set(rows.flatMap((strip) => strip["group-id"] ?? [])), groupById);
  const count = known.length;
  let number = count;
  const freeName = (): string => {
    const name = `Group ${++number}`;
    return known.some(({ content }) => content?.t === name) ? freeName() : name;
  };
  const groups = wanted.map(
    ({ name }, k): Group => ({
      id: newId(),
      kind: ":schedule/group",
      content: { t: name ?? freeName() },
      color: groupColors[(count + k) % groupColors.length],
    }),
  );
  return [
    ...appendOps(state, schedulePath(":groups"), groups),
    ...wanted.flatMap(({ strips }, k) =>
      strips.flatMap((strip) => setFieldsOps(strip, { "group-id": groups[k]!.id })),
    ),
  ];
}

export function createGroupOps(state: HoldsDocument, stripIds: Iterable<ParagraphId>): Ops {
  const strips = itemsOf(state, stripIds, stripById);
  return strips.length > 0 ? newGroupsOps(state, [{ strips }]) : [];
}

/** One group for each location, whose strips then stand together. Strips without a set stay alone. */
export function groupInboxByLocationOps(state: HoldsDocument, boardId: ParagraphId): Ops {
  const index = resourceIndexOf(state);
  const inbox = inboxOrder(state, boardId);
  const locations = new Map<string, { name?: string; strips: Strip[] }>();
  for (const strip of itemsOf(state, inbox, stripById)) {
    const { set } = needsOf(state, strip.id, index);
    if (!set) continue;
    const location = locations.get(locationKey(set)) ?? { name: locationName(set), strips: [] };
    locations.set(locationKey(set), location);
    location.strips.push(strip);
  }
  const grouped = [...locations.values()].flatMap(({ strips }) => idsOf(strips));
  return [
    ...newGroupsOps(state, [...locations.values()]),
    ...reorderInboxOps(state, boardId, [...new Set([...grouped, ...inbox])]),
  ];
}
