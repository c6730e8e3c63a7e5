import { useApp, useQuery } from "@client/core/views/view";
import { has } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { Snapshot } from "@model/snapshots/snapshots";
import { useEffect } from "react";
import { fetchAnalyses } from "./records";

/** A draft's snapshots, newest first, for a list that tells who wrote and how much. */
export function useAnalysedList(id: DraftId): readonly Snapshot[] {
  const { dispatch } = useApp();
  const known = useQuery(":snapshots/analyses", id)?.["by-id"];
  const list = useQuery(":snapshots/analysed-list", id);
  // An older change may have been made a snapshot, too.
  const missing = known && list.find((snapshot) => !has(known, snapshot.id))?.id;
  useEffect(() => {
    if (missing) dispatch(fetchAnalyses(id));
  }, [dispatch, id, missing]);
  return list;
}
