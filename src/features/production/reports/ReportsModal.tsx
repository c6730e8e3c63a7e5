import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { usePlaceName } from "@client/ui/kept-places";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { lookup } from "@model/data";
import type { Report } from "@model/production/reports";
import { useMemo } from "react";
import { useFollowedDocument } from "../modes/state";
import { EmptyView } from "../parts/EmptyView";
import { LargeModal } from "../parts/LargeModal";
import { WindowedTable } from "../parts/WindowedTable";
import { CharactersReport } from "./CharactersReport";
import { type ReportTab, useCharacters, useReport } from "./state";
import { removeHiddenColumns, reportTable, type TableTab, tableCells } from "./tables";
import "./reports.css";

function TableReport({ tab, report }: { readonly tab: TableTab; readonly report: Report }) {
  const { dispatch, text } = useApp();
  const placeName = usePlaceName(`reports ${tab}`);
  const hidden = lookup(useQuery(":reports/state")?.["hidden-columns"], tab);
  const table = useMemo(() => reportTable(text, tab, report), [text, tab, report]);
  const shown = useMemo(() => removeHiddenColumns(table, hidden), [table, hidden]);
  const rows = useMemo(() => tableCells(shown), [shown]);
  const headers = shown.columns.map((column) => String(column["column-header"]));
  const switches = table.columns.map((column, position) => ({
    label: String(column["column-header"]),
    "active?": !hidden?.includes(position),
    toggle: () => dispatch(event(":reports/toggle-column", { tab, position })),
  }));
  const cellView = (cell: string, position: number) => (
    <td key={headers[position]} title={cell}>
      <span className="clamped">{cell}</span>
    </td>
  );
  if (table.items.length === 0)
    return (
      <EmptyView
        {...(tab === ":cast-report"
          ? {
              icon: ":phosphor/users",
              title: text("highlight-characters/none", "Nobody speaks in this script yet."),
            }
          : { icon: ":phosphor/film-slate", title: text("breakdown/no-scenes", "No scenes") })}
      />
    );
  return (
    <>
      <div className="modal-bar">
        <MenuButton
          icon=":phosphor/columns"
          size={16}
          small
          caption={text("reports/toggle-column", "Columns")}
          anchorCorner="bottom left"
          menuCorner="top left"
          keepOpenOnClick
          items={switches}
        />
      </div>
      <WindowedTable
        className="is-striped"
        placeName={placeName}
        rows={rows}
        rowHeight={40}
        head={
          <thead>
            <tr>
              {shown.columns.map((column, position) => (
                <th key={headers[position]} style={column["header-cell-style"]}>
                  {headers[position]}
                </th>
              ))}
            </tr>
          </thead>
        }
        rowView={(cells, index) => (
          <tr key={index} aria-rowindex={index + 2}>
            {cells.map(cellView)}
          </tr>
        )}
      />
    </>
  );
}

function Waiting({ hasFailed }: { readonly hasFailed: boolean }) {
  const { text } = useApp();
  return (
    <div role="status" className="production-empty">
      {hasFailed
        ? text(
            "reports/bible-failed",
            "The report could not be loaded. Please try again when you are online.",
          )
        : text("reports/loading-bible", "Loading Bible report...")}
      {!hasFailed && <LoadingDots center color="primary" />}
    </div>
  );
}

function ReportsModal() {
  useFollowedDocument();
  const { text } = useApp();
  const tab = useQuery(":reports/state")?.tab ?? ":cast-report";
  const { report, isBible, hasFailed } = useReport();
  const characters = useCharacters(report);
  const tabButton = (own: ReportTab, label: string, extraClass?: string) => (
    <SecondaryButton
      small
      transparent={tab !== own}
      active={tab === own}
      aria-pressed={tab === own}
      extraClass={extraClass}
      onClick={event(":reports/set-tab", { tab: own })}
    >
      {label}
    </SecondaryButton>
  );
  const tools = (
    <>
      {tabButton(":scenes-report", text("reports/scenes", "Scenes report"))}
      {tabButton(":locations-report", text("reports/locations", "Locations report"))}
      {tabButton(":cast-report", text("reports/cast", "Cast report"))}
      {tabButton(":characters", text("reports/characters", "Characters"), "ml-auto")}
      <SecondaryButton
        small
        icon=":phosphor/download-simple"
        disabled={tab === ":characters" || !report}
        onClick={event(":reports/export")}
      >
        {text("export", "Export")}
      </SecondaryButton>
    </>
  );
  return (
    <LargeModal
      title={text("reports", "Reports")}
      tools={tools}
      close={event(":reports/toggle", { "open?": false })}
    >
      {!report && <Waiting hasFailed={hasFailed} />}
      {report &&
        (tab === ":characters" ? (
          <CharactersReport characters={characters} isBible={isBible} />
        ) : (
          <TableReport key={tab} tab={tab} report={report} />
        ))}
    </LargeModal>
  );
}

mainModalContent(":reports", ReportsModal);
