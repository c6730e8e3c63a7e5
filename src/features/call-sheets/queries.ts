import { editedScript } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { minutesClockText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { useAnswers } from "@client/ui/use-answers";
import { titleOnPapers } from "@features/production/export-title";
import { scheduleQuery } from "@features/schedule/queries";
import { dayOfText } from "@features/schedule/views/table-texts";
import { buildCallSheetData, type CallSheetData } from "@model/call-sheets/data";
import { type OnelinerData, onelinerData, type ReportSource } from "@model/call-sheets/day-rows";
import type { TemplateList } from "@model/call-sheets/records";
import { presentRowIds } from "@model/call-sheets/tables";
import type { Dict } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { scheduleAnalysis } from "@model/schedule/derivation/derive";
import { derivedOf } from "@model/schedule/derivation/result";
import { boardDayIds } from "@model/schedule/document";
import { useCallback, useSyncExternalStore } from "react";
import type { Editor, KnownTemplate } from "./state";

declare module "@client/core/views/queries" {
  interface Queries {
    /** Changes with every letter: views ask `useEditor` for a part. */
    ":schedule.call-sheet/editor": () => State["call-sheet"];
    ":schedule.call-sheet/unsent": () => State["unsent-layouts"];
    ":schedule.call-sheet/contacts": () => State["contacts/info"];
    ":schedule.call-sheet/infos": () => State["schedule.call-sheet/info"];
    ":schedule.call-sheet/info": (id: string) => KnownTemplate | undefined;
    ":schedule.call-sheet/script-templates": (scriptId: string) => Partial<TemplateList> | undefined;
    /** Of the board that is shown. */
    ":schedule.call-sheet/day-ids": () => readonly ParagraphId[];
    ":schedule.call-sheet/data": (
      dayId: ParagraphId | null,
      projectName: string,
    ) => CallSheetData | undefined;
    /** Of rows that were customized, by their ids with blanks between. */
    ":schedule.call-sheet/present-ids": (
      dayId: ParagraphId | null,
      rowIds: string,
    ) => Dict<ParagraphId, ParagraphId>;
    ":schedule.call-sheet/oneliner-data": (boardId: ParagraphId | null, projectName: string) => OnelinerData;
  }
}

pathQueries({
  ":schedule.call-sheet/editor": [":call-sheet"],
  ":schedule.call-sheet/unsent": [":unsent-layouts"],
  ":schedule.call-sheet/contacts": [":contacts/info"],
  ":schedule.call-sheet/infos": [":schedule.call-sheet/info"],
});

for (const id of [":schedule.call-sheet/info", ":schedule.call-sheet/script-templates"] as const)
  query(id, (of: string) => ({ remote: question(id, of), path: [id, of], "max-age": 10 * 60_000 }));

scheduleQuery(":schedule.call-sheet/day-ids", (shown) => boardDayIds(shown, shown.boardId));

scheduleQuery(":schedule.call-sheet/present-ids", (shown, dayId, rowIds) =>
  presentRowIds(shown, dayId ?? undefined, rowIds.split(" ")),
);

const sourceQuery = <Answer>(projectName: string, read: (source: ReportSource) => Answer) => ({
  inputs: [
    question(":document"),
    question(":schedule/analysis"),
    question(":schedule.call-sheet/contacts"),
    question(":scripts/all"),
  ] as const,
  derive: (
    document: State["document"],
    analysis: ReportSource["analysis"],
    contacts: State["contacts/info"],
    scripts: State["scripts"],
  ) => read({ document, analysis, contacts, scripts, projectName, clock: minutesClockText }),
  "check-equals?": true,
});

query(":schedule.call-sheet/data", (dayId, name) =>
  sourceQuery(name, (source) => buildCallSheetData(source, dayId ?? undefined)),
);
query(":schedule.call-sheet/oneliner-data", (boardId, name) =>
  sourceQuery(name, (source) => onelinerData(source, boardId ?? undefined)),
);

/** For paper, which can't wait for the analyzer to catch up. */
export function freshSource(state: State): ReportSource {
  const { document, scripts } = state;
  return {
    document,
    scripts,
    analysis: scheduleAnalysis(state),
    contacts: state["contacts/info"],
    projectName: titleOnPapers(state.projects, editedScript(state)),
    clock: minutesClockText,
  };
}

/** The view is drawn again only when this part is another value. */
export function useEditor<Part>(partOf: (editor: Editor | undefined) => Part): Part {
  const reference = useApp().subscribe(question(":schedule.call-sheet/editor"));
  const watch = useCallback((changed: () => void) => reference.watch(changed), [reference]);
  // Safe: this is the query's answer.
  return useSyncExternalStore(watch, () => partOf((reference.get() as State["call-sheet"]) ?? undefined));
}

export function useProjectName(): string {
  const id = useQuery(":project/current-id");
  useAnswers(":projects", id ? [id] : []);
  return titleOnPapers(useQuery(":projects/all"), useOpenScript());
}

export function useDayChoices(): readonly { readonly value: ParagraphId; readonly label: string }[] {
  const { text } = useApp();
  const analysis = useQuery(":schedule/analysis");
  return useQuery(":schedule.call-sheet/day-ids").map((value, index) => {
    const day = derivedOf(analysis, value);
    const label = day["day-number"]
      ? dayOfText(text, day)
      : text("schedule/day-number", "Day %1", [index + 1]);
    return { value, label };
  });
}

export const useIsDesktop = (): boolean => Boolean(useQuery(":env-info")?.["desktop?"]);
