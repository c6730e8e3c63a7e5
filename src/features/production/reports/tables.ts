import type { App } from "@client/core/views/view";
import { type Column, dataTableRows } from "@client/ui/lists/DataTable";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import type { CastRow, LocationRow, Report, SceneRow } from "@model/production/reports";

export type TableTab = ":scenes-report" | ":locations-report" | ":cast-report";

export type Table = { readonly columns: readonly Column[]; readonly items: readonly unknown[] };

const column = <Row>(
  header: string,
  cell: (row: Row) => string | number | undefined,
  width?: string,
  level = 0,
): Column => ({
  "column-header": header,
  "data-fn": cell,
  "header-cell-style": { width },
  level,
});

/** The columns of a tab, with the rows that they show. Those of a series say which script a scene is in. */
export function reportTable(text: App["text"], tab: TableTab, report: Report): Table {
  const isSeries = report.scenes.some(({ script }) => script !== undefined);
  const script = (level: number) =>
    isSeries ? [column<SceneRow>(text("script", "Script"), (row) => row.script, "14%", level)] : [];
  const numbers = (level: number) => [
    column<SceneRow>(text("reports/position", "Position"), (row) => row["scene-number"], "5.5rem", level),
    column<SceneRow>(text("reports/scene-number", "Scene number"), (row) => row.number, "7.5rem", level),
  ];
  const [location, occurrences] = [
    text("reports/location", "Location"),
    text("reports/location-occurences", "Occurrences"),
  ];
  switch (tab) {
    case ":scenes-report":
      return {
        items: report.scenes,
        columns: [
          ...script(0),
          ...numbers(0),
          column<SceneRow>(text("reports/scene-heading", "Scene heading"), (row) => row.title),
          column<SceneRow>(
            text("reports/length", "Length (pages)"),
            (row) => pageEighthsLabel(row.lines)?.trim(),
            "8rem",
          ),
          column<SceneRow>(location, (row) => row.location, "18%"),
          column<SceneRow>(text("reports/characters", "Characters"), (row) => row.characters.join(", ")),
        ],
      };
    case ":locations-report":
      return {
        items: report.locations,
        columns: [
          column<LocationRow>(location, (row) => row.name, "20%"),
          column<LocationRow>(occurrences, (row) => row.occurrences, "7rem"),
          column<LocationRow>(
            text("reports/int-ext", "Int./Ext."),
            (row) => `${row.name} (${row.occurrences})`.trim(),
            "9rem",
            1,
          ),
          ...script(2),
          column<SceneRow>(text("reports/scene-intro", "Scene"), (row) => row.title, undefined, 2),
          ...numbers(2),
          column<SceneRow>(text("reports/page", "Page"), (row) => row["page-number"], "4.5rem", 2),
        ],
      };
    case ":cast-report":
      return {
        items: report.cast,
        columns: [
          column<CastRow>(text("character", "Character"), (row) => row.character.toUpperCase(), "32%"),
          column<CastRow>(text("scenes", "Scenes"), (row) => row.scenes),
          column<CastRow>(
            text("reports/dialogue-scenes", "Scenes with dialogue"),
            (row) => row["dialogue-scenes"],
          ),
          column<CastRow>(text("reports/lines", "Lines"), (row) => row.lines),
          column<CastRow>(text("reports/words", "Words"), (row) => row.words),
        ],
      };
  }
}

export const removeHiddenColumns = (table: Table, hidden: readonly number[] = []): Table => ({
  ...table,
  columns: table.columns.filter((_, position) => !hidden.includes(position)),
});

/** A group shares its row with its first member. Rows of which no column shows anything are left out. */
export const tableCells = ({ columns, items }: Table): readonly (readonly string[])[] =>
  dataTableRows({ "columns-descriptor": columns, "compact-rows?": true }, items)
    .map(({ cells }) => cells.map((cell) => String(cell ?? "")))
    .filter((cells) => cells.some(Boolean));

/** A spreadsheet would run a text that begins like a formula. */
const quoted = (cell: string): string => `"${cell.replace(/^[=+\-@\t\r]/, "'$&").replaceAll('"', '""')}"`;

export function tableCsv(table: Table): string {
  const rows = [table.columns.map((each) => String(each["column-header"])), ...tableCells(table)];
  return `\ufeff${rows.map((cells) => cells.map(quoted).join(",")).join("\r\n")}\r\n`;
}
