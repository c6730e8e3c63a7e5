import { editedScript } from "@client/core/records/script-records";
import { printedAnalysis, printedPages } from "@client/core/state/printed-pages";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { type Dict, lookup } from "@model/data";
import { nameKey } from "@model/document/letter-case";
import type { Document } from "@model/document/paragraph";
import { characterList, type ListedCharacter } from "@model/document/screenplay/characters";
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

export function reportOf(state: State): Report | undefined {
  const script = editedScript(state);
  if (script?.info?.["bible?"]) return whole(lookup(state["reports/bible"], script["project-id"] ?? ""));
  const analysis = printedPages(state);
  return state.document && analysis && scriptReport(state.document, analysis, script?.info?.page);
}

/** Of the open script, or in a bible of its series. Nothing while that is on its way. */
export function useReport() {
  const script = useOpenScript();
  const isBible = Boolean(script?.info?.["bible?"]);
  const fetched = useQuery(":reports/of-series", script?.["project-id"] ?? "");
  const document = useQuery(":breakdown-mode/analysed");
  const isNarrow = useQuery(":window/narrow?");
  const analysis = useQuery(":analysis");
  const pages = script?.info?.page;
  const own = useMemo(
    () =>
      isBible || !document
        ? undefined
        : scriptReport(document, printedAnalysis({ document }, analysis, !isNarrow), pages),
    [document, isBible, isNarrow, analysis, pages],
  );
  return {
    report: isBible ? whole(fetched) : own,
    isBible,
    hasFailed: isBible && Boolean(fetched?.["remote/error"]),
  };
}

export type ReportedCharacter = ListedCharacter & { readonly lines: number };

/** The characters' cards by their names. Whom only the season outline has looks as there. */
export function cardsByName(document: Document | undefined, season: Document | undefined) {
  const looks = characterList({ document: season }).map(({ name, color, gender }) => ({
    name,
    color,
    gender,
  }));
  const cards: readonly ListedCharacter[] = [...looks, ...characterList({ document })];
  return new Map(cards.map((card) => [nameKey(card.name), card]));
}

/** Those who speak, the most talkative first, each with its card if it has one. */
export function useCharacters(report: Report | undefined): readonly ReportedCharacter[] {
  const cards = cardsByName(useQuery(":breakdown-mode/analysed"), useQuery(":drafts/bible")?.document);
  return (report?.characters ?? []).map((speaker) => ({ ...cards.get(nameKey(speaker.name)), ...speaker }));
}
