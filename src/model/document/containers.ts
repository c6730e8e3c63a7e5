import { type Dict, equal, lookup } from "@model/data";
import {
  childOrder,
  type HoldsDocument,
  mainOrder,
  type OrderPath,
  orderIds,
  paragraphById,
} from "./paragraph";
import type { ParagraphId } from "./rich-text";

export type DocKind = ":document/script" | ":document/beats" | ":document/note" | ":document/stash";

/** What kind of document an order path belongs to. */
export type DocInfo = { readonly "order-path": OrderPath; readonly "doc-kind"?: DocKind };

type HoldsDocInfos = HoldsDocument & { readonly "doc-infos"?: Dict<OrderPath, DocInfo> };

export const docKindOf = (state: HoldsDocInfos, path: OrderPath): DocKind | undefined =>
  lookup(state["doc-infos"], path)?.["doc-kind"];

/** Everything that a note or stash item holds, at any depth. */
export function descendantParagraphIds(
  state: HoldsDocument,
  containerId: ParagraphId,
): ReadonlySet<ParagraphId> {
  const found = new Set<ParagraphId>();
  const visited = new Set<ParagraphId>();
  const queue = [containerId];
  for (const id of queue) {
    if (visited.has(id)) continue;
    visited.add(id);
    for (const childId of orderIds(state, childOrder(id))) {
      found.add(childId);
      queue.push(childId);
    }
  }
  return found;
}

/** Whether the order is text with lines, unlike the lists of notes, footnotes, stash items or cards. */
export const holdsLines = (path: OrderPath): boolean =>
  path[1] === ":paragraphs" || equal(path.slice(-2), mainOrder);

/** Pictures stand between the paragraphs of a text. An alternate or a footnote is a single one. */
export const takesPictures = (path: OrderPath): boolean =>
  holdsLines(path) && path.at(-1) === ":paragraph-order";

export type ContainerKind =
  ":source-content" | ":note" | ":stash" | ":board-beats" | ":comment" | ":document";

/** Where an edit happens, from its order path or the path of the edited field. */
export function containerKind(state: HoldsDocInfos, path: readonly unknown[]): ContainerKind {
  const id = path[2];
  const container = typeof id === "string" ? paragraphById(state, id) : undefined;
  if (container?.["note-type"] === ":source-content") return ":source-content";
  if (container?.kind === ":note" || container?.kind === ":document/note") return ":note";
  if (docKindOf(state, path as OrderPath) === ":document/note") return ":note";
  if (container?.kind === ":stash-item") return ":stash";
  if (equal(path, [":document", ":stash"])) return ":stash";
  if (equal(path, [":document", ":notes"])) return ":note";
  // Footnotes are written in the note panel, where the script's tools don't apply.
  if (container?.kind === ":footnote" || equal(path, [":document", ":footnotes"])) return ":note";
  if (equal(path, [":document", ":outline", ":beats"])) return ":board-beats";
  return path[0] === ":comments" ? ":comment" : ":document";
}
