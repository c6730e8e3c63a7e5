import { type Keyword, newId } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { idsOf, inboxOrder, itemsOf, schedulePath, stripById } from "../document";
import { needsOf, resourceIndexOf } from "../resources";
import type { Group, Strip } from "../types";
import { appendOps, type Ops, setFieldsOps } from "./basics";
import { locationKey, locationName, reorderInboxOps } from "./sorting";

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
  const count = state.document?.schedule?.groups?.length ?? 0;
  const groups = wanted.map(
    ({ name }, k): Group => ({
      id: newId(),
      kind: ":schedule/group",
      content: { t: name ?? `Group ${count + k + 1}` },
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
