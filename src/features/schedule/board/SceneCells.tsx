import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { titleCase } from "@model/document/text-patterns";
import { columnSpec } from "@model/schedule/row-fields";
import { columnValue, type RowValues, type Scene } from "@model/schedule/row-values";
import { typedShootDuration } from "@model/schedule/values";
import type { ReactNode } from "react";
import { CHOSEN_ID, pinStyle } from "../tables/Table";
import type { RowState } from "../tables/use-row";
import { useItem } from "../views/use-item";
import type { Column } from "../views/view-queries";
import { CastCell, cellText, EditableCell, NumberCell, PageCount } from "./cells";

type Props = {
  readonly id: ParagraphId;
  readonly scene: Scene & { readonly values: RowValues };
  readonly columns: readonly Column[];
  readonly row: RowState;
  readonly showsLocation?: boolean | null;
  readonly setClass?: string | false;
  /** After the value of the first cell. */
  readonly mark?: ReactNode;
};

function Address({ setId }: { readonly setId: ParagraphId | undefined }) {
  const address = useItem(setId, ":schedule/resource")?.address;
  return address ? <small className="set-address">{address}</small> : null;
}

function contentOf({ id, scene, row, showsLocation, setClass }: Props, { key, header }: Column): ReactNode {
  const { values, derived } = scene;
  const spec = columnSpec(":strip", key);
  const type = spec?.["edit-type"];
  const value = columnValue(values, key);
  if (row.isLive && row.column === key && type && !spec["readonly?"]) {
    if (key === ":strip-number") return <NumberCell id={id} label={header} values={values} />;
    return <EditableCell id={id} col={key} type={type} label={header} value={value} />;
  }
  if (key === ":pages") return <PageCount label={values.pages} />;
  if (key === ":set")
    return (
      <>
        <span className={classes(setClass)}>{titleCase(values.set ?? "")}</span>
        {showsLocation && <Address setId={derived["set-resource-id"]} />}
      </>
    );
  if (row.isPrint) return value === undefined ? null : cellText(value, type);
  return key === ":cast" ? (
    <CastCell ids={derived["resource-ids"]} numbers={values.cast} />
  ) : (
    cellText(value, type)
  );
}

/** The cells of a strip or a sheet. Only the selected one is an editor. */
export function SceneCells(props: Props) {
  const isEstimated = !typedShootDuration(props.scene.sheet, props.scene.strip);
  return props.columns.map((column, k) => (
    <td
      key={column.key}
      id={props.row.column === column.key ? CHOSEN_ID : undefined}
      data-column={column.key}
      title={cellText(
        columnValue(props.scene.values, column.key),
        columnSpec(":strip", column.key)?.["edit-type"],
      )}
      className={classes(
        props.row.column === column.key && "is-chosen",
        column.key === ":shoot-duration" && isEstimated && "i",
      )}
      style={pinStyle(column)}
    >
      {contentOf(props, column)}
      {k === 0 && props.mark}
    </td>
  ));
}
