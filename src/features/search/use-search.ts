import { useQuery } from "@client/core/views/view";
import type { SearchState } from "./state";

/** One key of the search, so that a view sleeps through the hits that the worker keeps sending. */
export const useSearch = <Key extends keyof SearchState>(key: Key): SearchState[Key] =>
  // Safe: the query reads that key of the state.
  useQuery(":search/value", key) as SearchState[Key];
