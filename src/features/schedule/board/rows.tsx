// The rows of the board and of the inbox.
import { longDayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { classes, themeColor } from "@client/ui/styles/colors";
import { RecordField } from "@features/production/parts/RecordField";
import type { Keyword } from "@model/data";
import { clockText } from "@model/document/dates";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { calendarDateOf } from "@model/schedule/dates";
import { boardPath } from "@model/schedule/document";
import { resourceName } from "@model/schedule/row-values";
import type { Banner, Day, Strip } from "@model/schedule/types";
import { bannerRowCells } from "@model/schedule/views/row-cells";
import { memo, type ReactNode, use } from "react";
import { leaveCell } from "../tables/leave-cell";
import { IsPrint, pinStyle } from "../tables/Table";
import { type RowState, useRow } from "../tables/use-row";
import { slugStyle, useDerived, useItem, useScene } from "../views/use-item";
import type { Column } from "../views/view-queries";
import { cellText, EditableCell, PageCount, WarningDot } from "./cells";
import type { Target } from "./drag-events";
import { dropProps, menuOnClick, selectOnClick, useRowDrag } from "./gestures";
import { rowMenu } from "./row-menus";
import { SceneCells } from "./SceneCells";
import { dayWarning, stripWarning } from "./warnings";

type OfColumns = { readonly columns: readonly Column[] };

/**
 * `fields` is keyed by column, and a field shows only if one of the laid-out cells names its key.
 * `mark` goes into the first cell, whatever that holds.
 */
type WideCellsProps = OfColumns & {
  readonly kind: ":day" | ":banner";
  readonly fields: Readonly<Record<Keyword, ReactNode>>;
  readonly mark?: ReactNode;
};

/** The few fields of a day or banner, spread over all columns. */
function WideCells({ columns, kind, fields, mark }: WideCellsProps) {
  const keysOf = (some: readonly Column[]) => some.map(({ key }) => key);
  // A column is pinned if it has a `left` offset, and 0 counts as one. Paper doesn't scroll, so in
  // print none are.
  const pinned = use(IsPrint) ? [] : columns.filter(({ left }) => left !== undefined);
  // Each cell covers one or more neighbouring columns. One that covers three gets a `colSpan` of 3
  // and takes its key and its pinning from the first of them. A cell without `col` stays empty but
  // still fills its width.
  return bannerRowCells(keysOf(columns), kind, keysOf(pinned)).map(({ col, "src-cols": covered }, k) => (
    <td
      key={covered[0]}
      colSpan={covered.length}
      style={pinStyle(pinned.find(({ key }) => key === covered[0]))}
    >
      {col && fields[col]}
      {k === 0 && mark}
    </td>
  ));
}

/**
 * Only a live row carries an editor. The others show the same minutes as plain text. `id` and
 * `col` name the field to be written, which need not be the column that the cell stands in.
 */
const duration = (
  row: RowState,
  id: ParagraphId,
  col: Keyword,
  label: string,
  minutes: number | null | undefined,
) =>
  row.isLive ? (
    <EditableCell id={id} col={col} type=":duration" label={label} value={minutes} />
  ) : (
    cellText(minutes, ":duration")
  );

function DayRow({ day, columns }: OfColumns & { readonly day: Day }) {
  const app = useApp();
  const row = useRow(day.id);
  // The label, date and totals of a day are derived, not stored on the day itself.
  const derived = useDerived(day.id);
  const { date, "shoot-duration": minutes } = derived;
  // Only the word "Day" in the label is translated, so the rest of it, such as a number, stays. A
  // shooting time of 0 is still shown, and only a missing one leaves the cell empty.
  const fields = {
    ":label": <b>{derived["day-short-label"]?.replace("Day", app.text("schedule/day", "Day"))}</b>,
    ":length": duration(
      row,
      day.id,
      ":length",
      app.text("schedule/day-length", "Day Length"),
      derived["day-length"],
    ),
    ":shoot-duration": minutes === undefined ? null : clockText(minutes),
    ":shots": derived.shots,
    ":pages": <PageCount label={pageEighthsLabel(derived["total-line-count"], { "ascii?": true })} />,
    ":synopsis": date && longDayText(calendarDateOf(date)),
  };
  // Passing `false` to `selectOnClick` makes a click with Shift or Ctrl select just this day, so a
  // click on a day's bar never extends a selection.
  return (
    <tr
      {...useRowDrag(day.id, ":board-order")}
      {...row.attributes}
      className={classes("day-row dark-mode", row.className)}
      onClick={selectOnClick(app, day.id, false)}
      onContextMenu={menuOnClick(app, () => rowMenu(app, day))}
    >
      <WideCells
        kind=":day"
        columns={columns}
        fields={fields}
        mark={<WarningDot warning={dayWarning(app.text, derived)} />}
      />
    </tr>
  );
}

/**
 * The order path is that of the banner's own board, which it takes from the banner and not from
 * the view.
 */
export function BannerText({ banner }: { readonly banner: Banner }) {
  const { text } = useApp();
  return (
    <RecordField
      id={banner.id}
      field=":content"
      orderPath={boardPath(banner["board-id"] ?? "", ":board-order")}
      placeholder={text("schedule/banner-placeholder", "Break, light set-up...")}
      onEnter={leaveCell}
      onEscape={leaveCell}
    />
  );
}

function BannerRow({ banner, columns }: OfColumns & { readonly banner: Banner }) {
  const app = useApp();
  const { id } = banner;
  const row = useRow(id);
  // The text can be edited only while the row is live. At rest a banner that has no content yet is
  // drawn as empty rich text.
  const fields = {
    ":content": row.isLive ? (
      <BannerText banner={banner} />
    ) : (
      <RichTextLine value={banner.content ?? emptyRichText} />
    ),
    ":shoot-duration": duration(
      row,
      id,
      ":shoot-duration",
      app.text("schedule/duration", "Duration"),
      banner["shoot-duration"],
    ),
  };
  // Once the row is live a click may fall into its text, so Shift and Ctrl no longer extend the
  // selection there.
  return (
    <tr
      {...useRowDrag(id, ":board-order")}
      {...row.attributes}
      className={classes("banner-row", row.className)}
      onClick={selectOnClick(app, id, !row.isLive)}
      onContextMenu={menuOnClick(app, () => rowMenu(app, banner))}
    >
      <WideCells kind=":banner" columns={columns} fields={fields} />
    </tr>
  );
}

/**
 * `id` and `row` are those of the strip below, and `col` is the field of that strip that holds the
 * minutes.
 */
type LeadRowProps = OfColumns & {
  readonly id: ParagraphId;
  readonly row: RowState;
  readonly col: Keyword;
  readonly label: string;
  readonly minutes: number;
  readonly children: ReactNode;
};

/** The travel or setup above a strip. It belongs to that strip, and takes no drop. */
function LeadRow({ id, row, col, label, minutes, columns, children }: LeadRowProps) {
  const app = useApp();
  // The minutes stand in the column for durations, but an edit goes to `col`, the strip's travel
  // or setup time.
  const fields = { ":content": children, ":shoot-duration": duration(row, id, col, label, minutes) };
  // With a null target the row still catches the drag and reports that nothing can land, so the
  // line drawn elsewhere goes away. A click selects the strip.
  return (
    <tr
      {...dropProps(app, null)}
      className={classes("lead-row", row.isInspected && "is-inspected")}
      onClick={selectOnClick(app, id, false)}
    >
      <WideCells kind=":banner" columns={columns} fields={fields} />
    </tr>
  );
}

/**
 * A component of its own, so that each of the two sets has its own subscription. The title gives
 * the full name where the line is cut off.
 */
function SetName({ id }: { readonly id: ParagraphId | undefined }) {
  const name = resourceName(useItem(id, ":schedule/resource"));
  return (
    <span className="truncate" title={name}>
      {name}
    </span>
  );
}

/** The name of the group's colour, and whether the pointer is on the group. */
export function useGroupLook({ "group-id": groupId }: Strip) {
  // A strip without a group, or a group without a colour, leaves all three classes undefined.
  const color = useItem(groupId, ":schedule/group")?.color;
  const isPrint = use(IsPrint);
  // The query stands before the test for print because a hook must run on every render. Turned
  // round, printing would skip it.
  const isLit = useQuery(":schedule/group-lit?", groupId) && !isPrint;
  const hue = color ? themeColor(color) : undefined;
  // A hue of "red" gives the ink "red-70 semibold" and the label "bg-red-10 br1 ph1". The wash is
  // there only while the group is lit.
  return {
    ink: hue && `${hue}-70 semibold`,
    wash: hue && isLit ? `bg-${hue}-10` : undefined,
    /** The ink can't be read on every colour of a strip. */
    label: hue && `bg-${hue}-10 br1 ph1`,
  };
}

type RowProps = OfColumns & { readonly list: Target["list"] };

function StripRows({ strip, columns, list }: RowProps & { readonly strip: Strip }) {
  const app = useApp();
  const { id } = strip;
  const row = useRow(id, columns);
  const scene = useScene(strip);
  // The settings of the board's view are used in the inbox too. `isOnBoard` switches off what
  // applies only to the board.
  const view = useQuery(":schedule/view", ":board");
  const group = useGroupLook(strip);
  const drag = useRowDrag(id, list, strip["group-id"]);
  const { derived, values } = scene;
  const isOnBoard = list === ":board-order";
  // Both lead rows need this, and each then needs minutes above zero. An omitted strip also loses
  // its setup row.
  const hasLead = isOnBoard && !view["hide-setup-travel-banners?"];
  // An inspected or selected row gives up its slug colours and the group's wash, so that they
  // don't cover its own marking.
  const isPlain = !row.isInspected && !row.isSelected;
  const slug = isPlain && isOnBoard ? slugStyle(view, values) : undefined;
  // Missing travel counts as 0, which draws no lead row.
  const travel = derived["travel-part"] ?? 0;
  const lead = { id, row, columns };
  // Up to three table rows come out, in the order travel, setup, strip. A fragment holds them
  // because a table body can't have a wrapper between itself and its rows. Only the last can be
  // dragged.
  return (
    <>
      {hasLead && travel > 0 && (
        <LeadRow
          {...lead}
          col=":travel-time"
          label={app.text("schedule/travel-time", "Travel time")}
          minutes={travel}
        >
          <span className="travel-way">
            <SetName id={derived["prev-set-resource-id"]} />
            {"->"}
            <SetName id={derived["set-resource-id"]} />
          </span>
        </LeadRow>
      )}
      {hasLead && values["setup-time"] > 0 && !strip["omitted?"] && (
        <LeadRow
          {...lead}
          col=":setup-time"
          label={app.text("schedule/setup-time", "Setup Time")}
          minutes={values["setup-time"]}
        >
          {app.text("schedule/setup-for", "Setup for strip %1", [values["strip-number"]])}
        </LeadRow>
      )}
      <tr
        {...drag}
        {...row.attributes}
        className={classes(
          "strip-row",
          row.className,
          strip["omitted?"] && "is-omitted",
          isPlain && group.wash,
        )}
        style={slug}
        onClick={selectOnClick(app, id)}
        onContextMenu={menuOnClick(app, () => rowMenu(app, strip))}
      >
        <SceneCells
          {...lead}
          scene={scene}
          showsLocation={view["show-set-location?"]}
          setClass={!row.isPrint && classes(group.ink, slug && group.label)}
          mark={isOnBoard && <WarningDot warning={stripWarning(app.text, scene)} />}
        />
      </tr>
    </>
  );
}

/**
 * Thanks to `memo` a row is drawn again only when its props or the answers to its own queries
 * change. A caller that passes a new `columns` array on each render would undo this for all rows.
 */
export const BoardRow = memo(function BoardRow({ id, ...props }: RowProps & { readonly id: ParagraphId }) {
  const item = useQuery(":schedule/item", id);
  if (item?.kind === ":schedule/strip") return <StripRows strip={item} {...props} />;
  if (item?.kind === ":schedule/day") return <DayRow day={item} {...props} />;
  // An id whose item is gone, or is of another kind, draws nothing. Days and banners ignore `list`
  // and always name the board's order as their drop target.
  return item?.kind === ":schedule/banner" ? <BannerRow banner={item} {...props} /> : null;
});
