import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { isInInput } from "@client/core/window/covered";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { classes } from "@client/ui/styles/colors";
import { mainOrder, type OrderPath } from "@model/document/paragraph";
import { type MouseEvent, type UIEvent, useEffect, useLayoutEffect, useRef } from "react";
import { Page } from "./Page";
import { surfaceStyle } from "./paragraphs/paragraph-box";
import { placedOnPage } from "./places";
import { TitlePage } from "./title/TitlePage";
import "./page.css";
import "./change-marks.css";

function NoAccess() {
  const { text } = useApp();
  const hasBoard = !useQuery(":window/narrow?");
  return (
    <div className="flex-col items-center gap3 pv5 sans f6">
      <p className="semibold">
        {text("page/no-script-access", "This draft doesn't have access to the script")}
      </p>
      {hasBoard && (
        <SecondaryButton onClick={event(":outline/show-board")}>
          {text("page/open-board", "Open Board")}
        </SecondaryButton>
      )}
    </div>
  );
}

/** The room beside the page. In focus mode the pointer there brings out the sidebar's pin. */
function Spacer({
  width,
  side,
}: {
  readonly width: number | undefined;
  readonly side: "sidebar" | "sidebar-right";
}) {
  const { dispatch } = useApp();
  const isFocusMode = useQuery(":focus-mode?");
  const flag = `:${side}/show-pin?` as const;
  const hover = {
    onMouseEnter: () => dispatch(event(":ui/toggle-on", { flag })),
    onMouseLeave: () => dispatch(event(":ui/toggle-off", { flag })),
  };
  return (
    <div className="page-spacer" data-background style={{ flexBasis: width }} {...(isFocusMode && hover)} />
  );
}

const REST_MS = 120;

/** Tells the page window of each move. One of more than a screen in a frame is a drag of the scroll bar. */
function useScrollFollower(orderPath: OrderPath) {
  const { dispatch } = useApp();
  const last = useRef<{ top: number; timer?: number }>({ top: 0 });
  useEffect(() => () => clearTimeout(last.current.timer), []);
  return ({ target, currentTarget: container }: UIEvent) => {
    if (target !== container) return;
    const update = (isPassing: boolean) =>
      dispatch(
        event(":page/update-window", {
          "order-path": orderPath,
          "scroll-top": container.scrollTop,
          "passing?": isPassing,
        }),
      );
    const isPassing = Math.abs(container.scrollTop - last.current.top) > container.clientHeight;
    clearTimeout(last.current.timer);
    last.current = {
      top: container.scrollTop,
      timer: isPassing ? window.setTimeout(() => update(false), REST_MS) : undefined,
    };
    update(isPassing);
  };
}

/** The scrolling main area of the editor. It fills the flex box that it stands in. */
export function PageContainer({ orderPath = mainOrder }: { readonly orderPath?: OrderPath }) {
  const { dispatch, text } = useApp();
  const surface = useQuery(":page/surface");
  const { layout, isDocument, isNarrow, isCondensed } = surface;
  const fontClass = useQuery(":layout/font-class");
  const hasDocument = useQuery(":document/loaded?");
  const stage = useQuery(":loading-state");
  // Until it is open nobody knows whether it is locked.
  const isOpening = stage === ":cache" || stage === ":document";
  const isLoading = Boolean(useQuery(":page/loading?")) || !hasDocument;
  const isRendered = useQuery(":page/rendered?");
  const isZooming = useQuery(":layout/zooming?");
  const isImporting = useQuery(":pending-import?");
  const isDraft = useQuery(":topic/draft?");
  const mayReadScript = useQuery(":script-access?");
  // The board has its words. An earlier version and a merge show them here, too.
  const isSeason = Boolean(useQuery(":drafts/bible?")) && isDraft;
  const left = useQuery(":left-gutter")?.width;
  const right = useQuery(":comments-layout")?.width;
  const hasColumns = useQuery(":page/columns?");
  const followScroll = useScrollFollower(orderPath);
  const pressed = useRef<EventTarget>(null);

  // Opening a draft starts the editor's state anew, also while this view stays.
  const isMeasured = layout !== undefined && fontClass !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document may have other margins
  useLayoutEffect(() => {
    dispatch(event(":layout/recalculate-view-font"));
  }, [dispatch, isMeasured, hasDocument]);

  /** The press has ended the typing in a field, such as one of the title page; that is all it is for. */
  const hasLeftField = useRef(false);

  const clickBeside = ({ target }: MouseEvent) => {
    if (hasLeftField.current) return;
    // A drag out of the text ends in a click as well.
    if (target !== pressed.current || !(target instanceof HTMLElement) || !("background" in target.dataset))
      return;
    const isBelowText = target.classList.contains("page-below") && (isDocument || isNarrow);
    dispatch(isBelowText ? event(":focus/set", { "order-path": orderPath }) : event(":ui/escape"));
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does what a click beside the page does
    <main
      id={PAGE_CONTAINER_ID}
      aria-label={text("document", "Document")}
      className={classes(
        "page-container",
        fontClass,
        isDocument ? "is-document" : "is-script",
        isNarrow && "is-narrow",
        hasColumns && "has-columns",
        isCondensed && "is-condensed",
        !surface.isEditable && !isLoading && !isOpening && !isImporting && "is-read-only",
        isRendered && !isZooming && "is-settled",
      )}
      style={surfaceStyle(surface)}
      onMouseDownCapture={({ target }) => {
        pressed.current = target;
        hasLeftField.current = isInInput();
      }}
      onClick={clickBeside}
      onScroll={followScroll}
    >
      {placedOnPage("overlay", { orderPath })}
      {layout && (
        <div className="page-row">
          {!isNarrow && !hasColumns && <Spacer side="sidebar" width={left} />}
          <div className="page-column" data-background>
            {isDraft && !isDocument && !hasColumns && <TitlePage isSeason={isSeason} />}
            {!mayReadScript ? (
              <NoAccess />
            ) : (
              !isSeason && <Page orderPath={orderPath} isLoading={isLoading} />
            )}
            <div className="page-below" data-background />
          </div>
          {!isNarrow && !hasColumns && <Spacer side="sidebar-right" width={right} />}
        </div>
      )}
    </main>
  );
}
