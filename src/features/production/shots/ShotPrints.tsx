import { momentText } from "@client/core/views/time-text";
import { useApp } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { placePrintView } from "@features/export/print-view/print-views";
import type { ShotRow } from "@model/production/shot-targets";
import { Fragment } from "react";
import { ShotTableHead, ShotTableRow } from "./ShotTable";
import { CardGrid, inGroupsOf } from "./Storyboard";

type ShotPrint = {
  readonly rows: readonly ShotRow[];
  readonly name: string;
  readonly heading: string;
  readonly "created-at": Date;
};

declare module "@features/export/print-view/print-views" {
  interface PrintViews {
    ":shot-list": ShotPrint;
    ":storyboard": ShotPrint;
  }
}

type Props = { readonly data: ShotPrint };

function PrintHeader({ title, data }: Props & { readonly title: string }) {
  const { text } = useApp();
  return (
    <header className="storyboard-print-header">
      <h1>{title}</h1>
      <p>{data.name}</p>
      <small>{data.heading}</small>
      <small>
        <b>{text("shot-list/created", "Created ")}</b>
        {momentText(data["created-at"])}
      </small>
    </header>
  );
}

function EmptyPrint() {
  const { text } = useApp();
  return <p className="production-empty">{text("shot-list/empty", "Empty shot list")}</p>;
}

const COLUMNS = 7;

function PrintedShotList({ data }: Props) {
  const { text } = useApp();
  return (
    <div className="shot-print">
      <PrintHeader title={text("shot-list-mode", "Shot List")} data={data} />
      <table>
        <ShotTableHead />
        <tbody>
          {data.rows.map((row, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a shot may be listed under two days
            <Fragment key={index}>
              {row["target-id"] !== data.rows[index - 1]?.["target-id"] && (
                <tr>
                  <th colSpan={COLUMNS}>{row["target-heading"]}</th>
                </tr>
              )}
              <ShotTableRow row={row} isPrinted />
            </Fragment>
          ))}
        </tbody>
      </table>
      {data.rows.length === 0 && <EmptyPrint />}
    </div>
  );
}

const CARDS_ON_A_PAGE = 9;

function PrintedStoryboard({ data }: Props) {
  const { text } = useApp();
  const pages = data.rows.length > 0 ? inGroupsOf(CARDS_ON_A_PAGE, data.rows) : [[]];
  return pages.map((rows, index) => (
    <div
      // biome-ignore lint/suspicious/noArrayIndexKey: a page is known by its position
      key={index}
      className={classes(
        "shot-print storyboard-print-page",
        index < pages.length - 1 && "storyboard-print-page-break",
      )}
    >
      {index === 0 && <PrintHeader title={text("storyboard", "Storyboard")} data={data} />}
      {rows.length > 0 ? <CardGrid rows={rows} isPrinted /> : <EmptyPrint />}
    </div>
  ));
}

placePrintView(":shot-list", PrintedShotList);
placePrintView(":storyboard", PrintedStoryboard);
