import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import type { ParagraphId } from "@model/document/rich-text";
import { AssignmentBar } from "./bars/assignments";
import { ScheduleToolbar } from "./bars/ScheduleToolbar";
import { BoardTable, GroupGhost } from "./board/BoardTable";
import { useDragEnd } from "./board/gestures";
import { Inbox } from "./board/Inbox";
import { CalendarView } from "./calendar/CalendarView";
import { ResourceTable } from "./tables/ResourceTable";
import { SheetTable } from "./tables/SheetTable";
import { useMayWrite } from "./views/use-item";

/** What a schedule shows until it has a version. */
function NoBoard() {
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

function Workspace({ boardId }: { readonly boardId: ParagraphId | undefined }) {
  const mode = useQuery(":schedule/mode");
  const mayWrite = useMayWrite();
  if (boardId && mode === ":unscheduled") return <Inbox boardId={boardId} isAlone />;
  return (
    <>
      <div id="schedule-view" className="schedule-paper">
        {mode === ":board" && <BoardTable key={boardId} />}
        {boardId && mode === ":calendar" && <CalendarView boardId={boardId} />}
        {mode === ":sheet" && <SheetTable />}
        {(mode === ":resource" || mode === ":dood") && <ResourceTable key={mode} kind={mode} />}
      </div>
      {boardId && (mode === ":board" || mode === ":calendar") && <Inbox boardId={boardId} />}
      {boardId && mode === ":resource" && mayWrite && <AssignmentBar />}
    </>
  );
}

function DragHelpers() {
  useDragEnd();
  return <GroupGhost />;
}

export function ScheduleView() {
  const boardId = useQuery(":schedule/board-id");
  const mode = useQuery(":schedule/mode");
  if (!useQuery(":schedule/rendered?"))
    return (
      <div className="schedule-empty">
        <LoadingDots center />
      </div>
    );
  // Sheets and resources are there as soon as a script is published.
  if (!boardId && mode !== ":sheet" && mode !== ":resource") return <NoBoard />;
  return (
    <div className="schedule-view">
      <ScheduleToolbar boardId={boardId} />
      <div className="schedule-workspace">
        <Workspace boardId={boardId} />
      </div>
      <DragHelpers />
    </div>
  );
}
