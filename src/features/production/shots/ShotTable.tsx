import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { emptyRichText, type RichText } from "@model/document/rich-text";
import type { ShotRow } from "@model/production/shot-targets";
import { asShot } from "@model/production/shots";
import { WindowedTable } from "../parts/WindowedTable";

export function ShotTableHead() {
  const { text } = useApp();
  const columns = [
    [text("shot-list/number", "Shot"), "8%"],
    [text("shot-list/name", "Name"), "22%"],
    [text("shot-list/type", "Type"), "14%"],
    [text("shot-list/angle", "Angle"), "12%"],
    [text("shot-list/movement", "Movement"), "15%"],
    [text("shot-list/equipment", "Equipment"), "15%"],
    [text("cast", "Cast"), "14%"],
  ];
  return (
    <thead>
      <tr>
        {columns.map(([label, width]) => (
          <th key={label} title={label} style={{ width }}>
            {label}
          </th>
        ))}
      </tr>
    </thead>
  );
}

const Cell = ({ value }: { readonly value: RichText | string | null | undefined }) => (
  <td>
    <span className="clamped">
      {typeof value === "string" ? value : <RichTextLine value={value ?? emptyRichText} />}
    </span>
  </td>
);

export function ShotTableRow({ row, isPrinted }: { readonly row: ShotRow; readonly isPrinted?: boolean }) {
  const { dispatch, text } = useApp();
  const shot = asShot(useQuery(":paragraph-raw", row["shot-id"]));
  const open = () => dispatch(event(":shot-list-mode/set-modal-shot", { "shot-id": row["shot-id"] }));
  const number = row["shot-number"];
  // Paper can't be clicked to read the notes.
  const name = shot?.title?.t ? shot.title : isPrinted && shot?.content?.t ? shot.content : undefined;
  return (
    <tr onClick={isPrinted ? undefined : open}>
      {/* The button lets the keyboard reach the row, whose click it becomes. */}
      <td className="shot-number" title={row["target-heading"]}>
        {isPrinted ? number : <button type="button">{number}</button>}
      </td>
      <Cell value={name ?? text("shot-list/untitled", "Untitled shot")} />
      <Cell value={shot?.["shot-type"]} />
      <Cell value={shot?.angle} />
      <Cell value={shot?.movement} />
      <Cell value={shot?.equipment} />
      <Cell value={row["subjects-text"]} />
    </tr>
  );
}

export const ShotTable = ({
  rows,
  placeName,
}: {
  readonly rows: readonly ShotRow[];
  readonly placeName: string;
}) => (
  <WindowedTable
    placeName={placeName}
    className="shot-table is-clickable"
    head={<ShotTableHead />}
    rows={rows}
    rowHeight={48}
    rowView={(row, index) => <ShotTableRow key={index} row={row} />}
  />
);
