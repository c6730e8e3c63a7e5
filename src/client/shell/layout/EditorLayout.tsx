import { event } from "@client/core/loop/events";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { FormattingToolbar } from "@client/editing/toolbar/FormattingToolbar";
import { Waiting } from "@client/page/Page";
import { PageContainer } from "@client/page/PageContainer";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import type { MouseEvent } from "react";
import { EditorToolbar } from "../bars/EditorToolbar";
import { useNarrowTab } from "../bars/NarrowBars";
import { isSnapshotTopic } from "../frame-queries";
import { Interruptions } from "../Interruptions";
import { isPlaced, OverEditor, type Place, Placed, placeView } from "../places";
import { Sidebar, useSidebar } from "../sidebar/Sidebar";
import { UnsupportedBrowserBar } from "../UnsupportedBrowserBar";
import "./editor-layout.css";

/** The view that stands in place of the page. */
function useOtherBody(): Place | undefined {
  const isNarrow = useQuery(":window/narrow?");
  const tab = useNarrowTab();
  const wanted: readonly (Place | false | null | undefined)[] = [
    useQuery(":drafts/schedule?") && "schedule",
    useQuery(":research-mode/open?") && "research",
    useQuery(":review-or-pre?") && "review-page",
    useOpen(":outline/board?") && !isNarrow && "board",
    // The comments of a narrow window lie over the text.
    isNarrow && tab && tab !== "comments" && `narrow:${tab}`,
  ];
  // A schedule has no page that could stand there until its code has come.
  return wanted.find((place): place is Place => Boolean(place && (place === "schedule" || isPlaced(place))));
}

function BottomDrawer() {
  const { text } = useApp();
  const isFocusMode = useQuery(":focus-mode?");
  const isRendered = useQuery(":page/rendered?");
  const isImporting = useQuery(":pending-import?");
  const mode = useQuery(":sidebar-right")?.mode;
  const isInProduction = mode === ":breakdown-mode" || mode === ":shot-list-mode";
  const hasRoom = !useQuery(":page/layout")?.["hide-bottom-buttons?"] && !isInProduction;
  // Without desk beside the page the buttons lie over its margin, where comments have their bubbles.
  const isOverPage = (useQuery(":comments-layout")?.width ?? 0) < 48;
  if (!isRendered || isImporting) return null;
  const label = isFocusMode ? text("focus-mode/exit", "Exit focus mode") : text("focus-mode", "Focus mode");
  return (
    <div id="bottom-drawer" className={classes("bottom-drawer", isFocusMode && "is-focus-mode")}>
      {(hasRoom || isFocusMode) && (
        <div className="drawer-buttons">
          <IconButton
            id="focus-mode-btn"
            icon={isFocusMode ? ":sidebar/unfocus" : ":sidebar/focus"}
            keepFocus
            tooltip={{ label, placement: ":right" }}
            onClick={event(":focus-mode/toggle", {})}
          />
        </div>
      )}
      <FormattingToolbar />
      <Placed at="bottom-bar" />
      {hasRoom && (
        <div className={classes("drawer-buttons is-right", isOverPage && "is-over-page")}>
          <Placed at="modes/sprint-button" />
          <Placed at="bottom-buttons" />
        </div>
      )}
    </div>
  );
}

/** Paragraphs that were cut come back as they were, with all that hangs on them, when they are pasted. */
function CutBanner() {
  const { text } = useApp();
  if (!useQuery(":clipboard/cut?")) return null;
  return (
    <div role="status" className="cut-banner fade-in">
      <Icon icon=":format/cut" size={16} />
      {text("clipboard/paste-to-move", "Paste to move paragraphs")}
      <IconButton
        icon=":ui/close"
        size={16}
        small
        circle
        keepFocus
        aria-label={text("cancel", "Cancel")}
        onClick={event(":clipboard/reset-cut")}
      />
    </div>
  );
}

function ArchivedPill() {
  const { text } = useApp();
  const { id, "archived?": isArchived } = useQuery(":edited-draft") ?? {};
  const mayUnarchive = useMay(":drafts/unarchive");
  if (!id || !isArchived) return null;
  return (
    <div className="archived-pill">
      <SecondaryButton
        small
        icon=":snapshots/archive"
        disabled={!mayUnarchive}
        onClick={event(":drafts/unarchive", { "draft-id": id })}
      >
        {text("drafts/archived-copy", "Archived Branch Copy")}
      </SecondaryButton>
    </div>
  );
}

/** The panel between the page and the right sidebar. In research it is the larger part. */
function AuxView({ isResearch }: { readonly isResearch: boolean }) {
  const aux = useQuery(":aux-view");
  const place: Place | undefined =
    isResearch && aux?.mode !== ":history"
      ? "research-note"
      : aux?.["show?"] && aux.mode
        ? `aux${aux.mode}`
        : undefined;
  return (
    <div
      className={classes("aux-view", isResearch && "is-research", aux?.["resizing?"] && "is-resizing")}
      style={{ width: place && isPlaced(place) ? aux?.width : 0 }}
    >
      {place && <Placed at={place} />}
    </div>
  );
}

/** The frame of every topic that shows a document. */
function EditorLayout() {
  const { dispatch } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  const isFocusMode = useQuery(":focus-mode?");
  const isSnapshot = isSnapshotTopic(useQuery(":topic"));
  const isInProduction = useQuery(":production/mode-open?");
  const isRendered = useQuery(":page/rendered?");
  const hasLeftSidebar = useSidebar("sidebar")?.isFloating === false;
  const body = useOtherBody();
  const hasDocument = useQuery(":document/loaded?");
  const isReadonly =
    useQuery(":write-access?") === false || isSnapshot || isInProduction || body === "review-page";
  const isResearch = body === "research";
  const isMerge = useQuery(":topic")?.[0] === ":merge";
  const isReview = Boolean(useQuery(":review-or-pre?"));
  const press = ({ target }: MouseEvent) => {
    // No pointer leaves a floating sidebar that a key or a finger has opened.
    dispatch(event(":sidebar/close"));
    dispatch(event(":sidebar-right/close"));
    // The page knows by itself what a press on it means, and its scroll bar must not end a selection.
    if (!(target as Element).closest(`#${PAGE_CONTAINER_ID}, #note-contents, .note-contents, .merge-sheet`))
      dispatch(event(":selection/clear"));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape ends a selection as well
    <div
      id="container"
      className={classes(
        "editor-frame",
        isNarrow && "is-narrow",
        isFocusMode && "is-focus-mode",
        isReadonly && isRendered && "is-read-only",
        hasLeftSidebar && "has-left-sidebar",
      )}
      onMouseDown={press}
    >
      {isMerge ? (
        <Placed at="merge/workspace" />
      ) : (
        <>
          <Sidebar side="sidebar" />
          <div className={classes("editor-main", isNarrow && body && "is-without-page")}>
            {!isNarrow &&
              !isResearch &&
              !isFocusMode &&
              body !== "schedule" &&
              (isReview ? (
                <div
                  className={classes("editor-bar", body === "review-page" && isRendered && "is-read-only")}
                />
              ) : (
                <EditorToolbar />
              ))}
            {body === "schedule" && !hasDocument ? (
              <Waiting isLoading />
            ) : body ? (
              <Placed at={body} otherwise={<Waiting isLoading={false} />} />
            ) : (
              <>
                <Placed at="translation-bar" />
                <PageContainer />
                <Placed at="formats/check" />
              </>
            )}
            <ArchivedPill />
            <Placed at="search/panel" />
            <Placed at="export/import-rating" />
            {/* Nothing is pasted there, and it would cover the names of the columns. */}
            {body !== "board" && body !== "schedule" && <CutBanner />}
            {!isNarrow && !body && <BottomDrawer />}
          </div>
          {!isNarrow && <AuxView isResearch={isResearch} />}
          {!isResearch && <Sidebar side="sidebar-right" />}
        </>
      )}
      <OverEditor />
      <UnsupportedBrowserBar />
      <Interruptions />
    </div>
  );
}

placeView("editor", EditorLayout);
