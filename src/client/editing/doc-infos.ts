import { handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { type Dict, indexBy, type Keyword } from "@model/data";
import type { DocInfo, DocKind } from "@model/document/containers";
import {
  childOrder,
  type HoldsDocument,
  mainOrder,
  type OrderPath,
  paragraphById,
} from "@model/document/paragraph";

const docKinds: ReadonlyMap<Keyword | undefined, DocKind> = new Map([
  [":stash-item", ":document/stash"],
  [":document/note", ":document/note"],
]);

/** Which kind of document each order of the draft is. */
export function docInfosOf(state: HoldsDocument): Dict<OrderPath, DocInfo> {
  const { notes = [], stash = [] } = state.document ?? {};
  const infos: readonly DocInfo[] = [
    { "order-path": mainOrder, "doc-kind": ":document/script" },
    { "order-path": [":document", ":outline", ":beats"], "doc-kind": ":document/beats" },
    ...[...notes, ...stash].map((id) => ({
      "order-path": childOrder(id),
      "doc-kind": docKinds.get(paragraphById(state, id)?.kind),
    })),
  ];
  return indexBy((info) => info["order-path"], infos);
}

handle(":document/update-doc-infos", ({ state }) => {
  const infos = docInfosOf(state);
  return {
    "apply-ops": [setAt([":doc-infos"], infos)],
    analyzer: [[":analyzer/update-doc-infos", { "doc-infos": infos }]],
  };
});
