import { useQuery } from "@client/core/views/view";
import { useAnswers } from "@client/ui/use-answers";
import type { Paragraph } from "@model/document/paragraph";
import { citedWork } from "@model/notes/footnotes";
import { isSourceContent } from "@model/notes/note-ops";
import { useMemo } from "react";
import { noIds } from "../parts";

/** The contents of the draft's sources whose work is known. */
export function useCitableSources(): readonly Paragraph[] {
  const notes = useAnswers(":paragraph-raw", useQuery(":notes/ids") ?? noIds);
  return useMemo(
    () => notes.flatMap((note) => (note && isSourceContent(note) && citedWork(note) ? [note] : [])),
    [notes],
  );
}
