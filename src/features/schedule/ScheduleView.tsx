import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { dayHeading, sceneNumberText } from "@model/schedule/lookups";
import type { Strip } from "@model/schedule/types";
import { stripLineCount } from "@model/schedule/values";

function StripLine({ strip }: { readonly strip: Strip }) {
  const item = useQuery(":schedule/item", strip["sheet-id"] ?? strip.id);
  const sheet = item?.kind === ":schedule/sheet" ? item : undefined;
  const derived = useQuery(":schedule/derived", strip.id);
  return (
    <li className={classes("schedule-line", strip["omitted?"] && "is-omitted")}>
      <span>{derived?.["strip-label"] ?? sceneNumberText(sheet)}</span>
      <span className="truncate">{sheet?.["scene-heading"]?.toUpperCase()}</span>
      <span className="muted">{derived?.["cast-ids"]?.join(", ")}</span>
      <span className="muted">{pageEighthsLabel(stripLineCount(sheet, strip))}</span>
    </li>
  );
}

function Line({ id }: { readonly id: ParagraphId }) {
  const item = useQuery(":schedule/item", id);
  const derived = useQuery(":schedule/derived", id);
  if (item?.kind === ":schedule/strip") return <StripLine strip={item} />;
  if (item?.kind === ":schedule/banner") return <li className="schedule-line is-whole">{item.content?.t}</li>;
  return <li className="schedule-line is-whole is-day">{dayHeading(derived ?? {})}</li>;
}

function Board({ id }: { readonly id: ParagraphId }) {
  const { text } = useApp();
  const board = useQuery(":schedule/item", id);
  if (board?.kind !== ":schedule/board") return null;
  const inbox = board["inbox-order"] ?? [];
  return (
    <ul className="schedule-lines">
      {board["board-order"]?.map((rowId) => (
        <Line key={rowId} id={rowId} />
      ))}
      {inbox.length > 0 && (
        <li className="schedule-line is-whole is-day">{text("schedule/unscheduled", "Unscheduled")}</li>
      )}
      {inbox.map((rowId) => (
        <Line key={rowId} id={rowId} />
      ))}
    </ul>
  );
}

/** What a schedule shows until it has a version. */
export function NoBoard() {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  return (
    <div className="schedule-empty">
      <EmptyState
        icon=":phosphor/calendar"
        title={text("schedule/no-board", "This schedule has no version yet")}
      >
        {text(
          "schedule/no-board-info",
          "Once it is set up, the published scenes wait here to be put on days.",
        )}
      </EmptyState>
      {mayWrite && (
        <PrimaryButton onClick={event(":schedule/start-wizard", { "undo?": true })}>
          {text("schedule/wizard-title", "Set up the schedule")}
        </PrimaryButton>
      )}
    </div>
  );
}

export function ScheduleView() {
  const boardId = useQuery(":schedule/board-id");
  const isRendered = useQuery(":schedule/rendered?");
  return (
    <div className="schedule-view">
      {!isRendered ? <LoadingDots center /> : boardId ? <Board id={boardId} /> : <NoBoard />}
    </div>
  );
}
