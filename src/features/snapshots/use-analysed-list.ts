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
  const newest = list[0]?.id;
  const lacksNewest = Boolean(known && newest && !has(known, newest));
  useEffect(() => {
    if (lacksNewest && newest) dispatch(fetchAnalyses(id));
  }, [dispatch, id, lacksNewest, newest]);
  return list;
}
