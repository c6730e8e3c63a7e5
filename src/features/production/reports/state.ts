import { editedScript } from "@client/core/records/script-records";
import { isNarrowWindow } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { type Dict, lookup } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { nameKey } from "@model/document/letter-case";
import type { Document } from "@model/document/paragraph";
import { characterList, type ListedCharacter } from "@model/document/screenplay/characters";
import { printAnalysis } from "@model/production/print-analysis";
import { type Report, scriptReport } from "@model/production/reports";
import { useMemo } from "react";
import type { TableTab } from "./tables";

export type ReportTab = TableTab | ":characters";

export type Reports = {
  readonly tab?: ReportTab;
  /** By their positions. */
  readonly "hidden-columns"?: Dict<TableTab, readonly number[]>;
};

type Fetched = Partial<Report> & { readonly "remote/error"?: boolean };

declare module "@client/core/state/state" {
  interface EditState {
    readonly reports?: Reports;
  }
  interface State {
    readonly "reports/bible"?: Dict<string, Fetched>;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":reports/state": () => Reports | undefined;
    /** As far as it has been fetched. */
    ":reports/of-series": (projectId: string) => Fetched | undefined;
  }
}

query(":reports/state", () => [":edit", ":reports"]);
query(":reports/of-series", (id) => [":reports/bible", id]);

/** Safe: the service sends all parts or none. */
const whole = (fetched: Fetched | undefined) => (fetched?.scenes ? (fetched as Report) : undefined);

/** The window's own pages serve once they are all there, unless they are a phone's. */
function reportFor(
  document: Document | undefined,
  shown: Partial<Analysis> | null | undefined,
  isNarrow: boolean | undefined,
): Report | undefined {
  if (!document) return undefined;
  // Safe: the total comes last.
  return scriptReport(
    document,
    shown?.["total-lines"] !== undefined && !isNarrow ? (shown as Analysis) : printAnalysis({ document }),
  );
}

export function reportOf(state: State): Report | undefined {
  const script = editedScript(state);
  if (script?.info?.["bible?"]) return whole(lookup(state["reports/bible"], script["project-id"] ?? ""));
  return reportFor(state.document, state.edit?.analysis, isNarrowWindow(state));
}

/** Of the open script, or in a bible of its series. Nothing while that is on its way. */
export function useReport() {
  const script = useOpenScript();
  const isBible = Boolean(script?.info?.["bible?"]);
  const fetched = useQuery(":reports/of-series", script?.["project-id"] ?? "");
  const document = useQuery(":breakdown-mode/analysed");
  const isNarrow = useQuery(":window/narrow?");
  const analysis = useQuery(":analysis");
  const own = useMemo(
    () => (isBible ? undefined : reportFor(document, analysis, isNarrow)),
    [document, isBible, isNarrow, analysis],
  );
  return {
    report: isBible ? whole(fetched) : own,
    isBible,
    hasFailed: isBible && Boolean(fetched?.["remote/error"]),
  };
}

export type ReportedCharacter = ListedCharacter & { readonly lines: number };

/** Those who speak, the most talkative first, each with its card if it has one. */
export function useCharacters(report: Report | undefined): readonly ReportedCharacter[] {
  const cards = new Map(
    characterList({ document: useQuery(":breakdown-mode/analysed") }).map((card) => [
      nameKey(card.name),
      card,
    ]),
  );
  return (report?.characters ?? []).map((speaker) => ({ ...cards.get(nameKey(speaker.name)), ...speaker }));
}
