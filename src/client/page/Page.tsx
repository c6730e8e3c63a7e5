import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { pressBelowText } from "@client/selection/pointer";
import { LoadingDots } from "@client/ui/displays/Dots";
import { classes } from "@client/ui/styles/colors";
import { memo, useLayoutEffect, useRef } from "react";
import { ColumnRow } from "./ColumnRow";
import { MaskFoot } from "./MaskControl";
import { FirstPageHead, LastPageFoot } from "./PageBreak";
import { PageParagraph } from "./paragraphs/PageParagraph";
import { lines } from "./paragraphs/paragraph-box";
import { type OnPage, placedOnPage } from "./places";

const rowOf = (id: string) => document.getElementById(`p${id}`)?.querySelector(".paragraph-row");

/**
 * The paragraphs that the writer looks at, with their places in the window: first the one with a menu below it, then
 * the caret's, and then all in view from the top.
 */
function placesInView() {
  const container = document.getElementById(PAGE_CONTAINER_ID);
  if (!container) return [];
  const view = container.getBoundingClientRect();
  return [
    ...container.querySelectorAll<HTMLElement>("[data-menu-of]"),
    ...container.querySelectorAll(".paragraph-text[contenteditable=true]"),
    ...container.querySelectorAll(".paragraph-row"),
  ].flatMap((element) => {
    const { menuOf, paragraphId } = element.closest<HTMLElement>("[data-menu-of], .paragraph")?.dataset ?? {};
    const id = menuOf ?? paragraphId ?? "";
    const { top, bottom } = rowOf(id)?.getBoundingClientRect() ?? { top: 0, bottom: 0 };
    return bottom > view.top && top < view.bottom ? [{ id, top }] : [];
  });
}

/** Some browsers never hold the text still by themselves, and the others not always. */
function useStillText(isMoving: boolean): void {
  const places = isMoving ? placesInView() : undefined;
  useLayoutEffect(() => {
    // A co-writer may have removed some of them.
    const place = places?.find(({ id }) => rowOf(id));
    const moved = place ? rowOf(place.id)!.getBoundingClientRect().top - place.top : 0;
    if (Math.abs(moved) >= 1) document.getElementById(PAGE_CONTAINER_ID)?.scrollBy({ top: moved });
  }, [places]);
}

/** Holds it also when its lines and page breaks get another height, from whatever, and when a co-writer edits it. */
function StillText() {
  const surface = useQuery(":page/surface");
  const translationId = useQuery(":translation-mode/translation-id");
  const starts = useQuery(":page/starts");
  const breaks = useQuery(":page/break-heights");
  const othersEdit = useQuery(":page/others-edit");
  const isFocusMode = useQuery(":focus-mode?");
  const heights = [surface, translationId, starts, breaks, othersEdit, isFocusMode];
  const drawn = useRef(heights);
  useStillText(heights.some((each, index) => each !== drawn.current[index]));
  useLayoutEffect(() => {
    drawn.current = heights;
  });
  return null;
}

/** A spacer and no padding: only so does the browser hold the text still when the space changes. */
function SpaceAbove() {
  const count = useQuery(":page/lines-before") ?? 0;
  const firstId = useQuery(":page/rendered-ids")?.[0];
  const drawn = useRef({ count, firstId });
  useStillText(firstId === drawn.current.firstId && count !== drawn.current.count);
  useLayoutEffect(() => {
    drawn.current = { count, firstId };
  }, [count, firstId]);
  return <div className="page-space" style={{ height: lines(count) }} />;
}

/** Stretches the sheet. A changing height of the sheet itself would stop the browser from holding the text still. */
const SheetHeight = () => (
  <div className="page-strut" style={{ height: lines(useQuery(":page/display-lines") ?? 66) }} />
);

const Paragraphs = memo(function Paragraphs({ orderPath }: OnPage) {
  const ids = useQuery(":page/rendered-ids");
  const firstId = useQuery(":page/first-id");
  const translationId = useQuery(":translation-mode/translation-id");
  return ids?.map((id) => {
    const paragraph = <PageParagraph key={id} id={id} orderPath={orderPath} isFirst={id === firstId} />;
    if (!translationId) return paragraph;
    return (
      <ColumnRow key={`${translationId} ${id}`}>
        {paragraph}
        {placedOnPage("translation", { id, orderPath })}
      </ColumnRow>
    );
  });
});

/** Stands for the text below the window; see `.page-space`. */
function SpaceBelow() {
  const count = useQuery(":page/lines-after") ?? 0;
  return <div className="page-space is-below" style={{ height: lines(count) }} />;
}

function FirstHead() {
  return <FirstPageHead lockedPage={useQuery(":analysis/first-page-lock")} />;
}

function NoConnection() {
  const { text } = useApp();
  if (!useQuery(":drafts/out-of-reach?")) return null;
  return (
    <p role="status">
      {text(
        "page/no-connection",
        "There is no connection right now, and this text isn't kept on this device. It opens as soon as you are online again.",
      )}
    </p>
  );
}

export const Waiting = ({ isLoading }: { readonly isLoading: boolean }) => (
  <div className="page-waiting">
    <LoadingDots />
    {isLoading && <NoConnection />}
  </div>
);

/** One sheet as high as the whole document, of which only the paragraphs around the view are drawn. */
export const Page = memo(function Page({ orderPath, isLoading }: OnPage & { readonly isLoading: boolean }) {
  const { dispatch } = useApp();
  const { isDocument, isCondensed, changeMarks, showsDeletions } = useQuery(":page/surface");
  const isImporting = useQuery(":pending-import?");
  const revision = useQuery(":revisions/current-color")?.replace(":", "");
  const isBreakdown = useQuery(":breakdown-mode/open?");
  const hasMargins = !isDocument && !isCondensed;
  return (
    <div
      className={classes(
        "page",
        changeMarks?.slice(1),
        showsDeletions && "show-deletes",
        isBreakdown && "breakdown-mode",
        changeMarks === ":by-revision" &&
          `next-revision-${revision && revision !== "white" ? revision : "blue"}`,
        isLoading ? "page-loading" : "page-loaded",
      )}
    >
      {(isLoading || isImporting) && <Waiting isLoading={isLoading} />}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the end by the text itself */}
      <div
        id="page-text-area"
        onMouseEnter={() => dispatch(event(":target-mode/toggle-counter", { "show?": true }))}
        onMouseLeave={() => dispatch(event(":target-mode/hide-counter"))}
        onMouseDown={(press) => {
          if (press.target !== press.currentTarget || press.button !== 0) return;
          pressBelowText(dispatch, press.nativeEvent, orderPath);
        }}
      >
        <StillText />
        <SheetHeight />
        <div className="page-top">
          {hasMargins && <FirstHead />}
          {placedOnPage("intro", { orderPath })}
        </div>
        <SpaceAbove />
        {!isImporting && <Paragraphs orderPath={orderPath} />}
        <SpaceBelow />
        <MaskFoot />
        {placedOnPage("foot", { orderPath })}
        {hasMargins && <LastPageFoot />}
      </div>
    </div>
  );
});
