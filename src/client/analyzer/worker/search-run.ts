import { type AppEvent, event } from "@client/core/loop/events";
import { withoutDeletedText } from "@model/document/deleted-text";
import { type HoldsDocument, paragraphById } from "@model/document/paragraph";
import { searchedIds } from "@model/search/containers";
import { termFinder } from "@model/search/matching";
import type { Commands } from "../messages";

const BATCH = 50;
/** After this long the worker looks for typed letters and newer searches. */
const SLICE_MS = 8;

/**
 * Searches the draft as it is now, batch by batch. Where the window keeps deleted text apart from its document, the
 * offsets have to count without it. Returns the function that gives up.
 */
export function runSearch(
  request: Commands[":analyzer.search/start"],
  snapshot: HoldsDocument,
  app: string,
  post: (answer: AppEvent) => void,
  skipsDeleted = false,
): () => void {
  const { id } = request;
  const find = termFinder(request);
  const ids = searchedIds(snapshot, app);
  let next = 0;
  const searchBatch = () => {
    const results = ids.slice(next, next + BATCH).flatMap((child) => {
      const paragraph = paragraphById(snapshot, child);
      const offsets = find(paragraph && skipsDeleted ? withoutDeletedText(paragraph) : paragraph);
      return offsets ? [[child, offsets] as const] : [];
    });
    next += BATCH;
    if (results.length > 0) post(event(":analyzer.search/results", { id, results }));
  };
  const work = () => {
    const until = performance.now() + SLICE_MS;
    while (next < ids.length && performance.now() < until) searchBatch();
    if (next < ids.length) timer = setTimeout(work);
    else post(event(":analyzer.search/done", { id }));
  };
  let timer = setTimeout(work);
  return () => clearTimeout(timer);
}
