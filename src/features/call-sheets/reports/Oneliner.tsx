import { fullDayText } from "@client/core/views/time-text";
import { useApp } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { dayOfText } from "@features/schedule/views/table-texts";
import { dateTimeText } from "@features/snapshots/texts";
import type { OnelinerData, OnelinerDay, OnelinerRow } from "@model/call-sheets/day-rows";
import { lookup } from "@model/data";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { calendarDateOf } from "@model/schedule/dates";
import { stripPrintColumnSpecs } from "@model/schedule/print-columns";

const columns = (
  [
    ":strip-number",
    ":ie",
    ":time",
    ":script-day",
    ":shoot-duration",
    ":pages",
    ":cast",
    ":set-synopsis",
  ] as const
).map((key) => {
  const { header = "", width = 0 } = lookup(stripPrintColumnSpecs, key) ?? {};
  return [header, width] as const;
});

const wholeWidth = columns.reduce((sum, [, width]) => sum + width, 0);

function Pages({ count = "" }: { readonly count: string | undefined }) {
  const [whole, eighths] = count.split(" ");
  return (
    <>
      <b>{whole}</b> {eighths}
    </>
  );
}

const Row = ({ row }: { readonly row: OnelinerRow }) => (
  <tr>
    <td>{row["strip-number"]}</td>
    <td>{row.ie?.toUpperCase()}</td>
    <td>{row.time}</td>
    <td>{row["script-day"]}</td>
    <td>{row["shoot-duration"]}</td>
    <td>
      <Pages count={row.pages} />
    </td>
    <td>{row.cast}</td>
    <td>
      <b>{row.set?.toUpperCase()}</b> {row.synopsis}
      {row.address && <div className="sheet-muted">{row.address}</div>}
    </td>
  </tr>
);

function DaySection({ day }: { readonly day: OnelinerDay }) {
  const { text } = useApp();
  const { "day-label": heading } = day;
  return (
    <tbody>
      <tr className="oneliner-day">
        <th scope="rowgroup" colSpan={columns.length}>
          {dayOfText(text, heading)}
          {heading.date && ` - ${fullDayText(calendarDateOf(heading.date))}`}
        </th>
      </tr>
      {day["board-order"].map((row) => (
        <Row key={row.id} row={row} />
      ))}
      <tr className="oneliner-totals">
        <td colSpan={4}>{text("oneliner/total", "Total")}</td>
        <td>{day["shoot-duration"]}</td>
        <td colSpan={3}>
          <Pages count={pageEighthsLabel(day["total-line-count"], { "ascii?": true })} />
        </td>
      </tr>
    </tbody>
  );
}

type OnelinerProps = { readonly data: OnelinerData; readonly createdAt: Date; readonly isPrinted?: boolean };

export function OnelinerPage({ data, createdAt, isPrinted }: OnelinerProps) {
  const { text } = useApp();
  return (
    <div
      id={isPrinted ? "call-sheet-print-oneliner" : "call-sheet-oneliner"}
      className={classes("call-page light-mode", isPrinted && "is-printed")}
    >
      <div className="oneliner">
        <h1>{text("oneliner/title", "One Line Schedule")}</h1>
        <b>{data.project.name}</b>
        <p>
          <b>{text("oneliner/created", "Created ")}</b>
          {dateTimeText(createdAt)}
        </p>
        <table>
          <thead>
            <tr>
              {columns.map(([header, width]) => (
                <th key={header} scope="col" style={{ width: `${(100 * width) / wholeWidth}%` }}>
                  {text(`oneliner.column/${header}`, header)}
                </th>
              ))}
            </tr>
          </thead>
          {data["oneliner-days"].map((day) => (
            <DaySection key={day.id} day={day} />
          ))}
        </table>
      </div>
    </div>
  );
}
