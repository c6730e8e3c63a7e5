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
 * The paragraph that the writer looks at, with its place in the window: the one with a menu below it, the caret's, or
 * else the topmost.
 */
function firstInView() {
  const container = document.getElementById(PAGE_CONTAINER_ID);
  if (!container) return undefined;
  const view = container.getBoundingClientRect();
  for (const element of [
    ...container.querySelectorAll<HTMLElement>("[data-menu-of]"),
    ...container.querySelectorAll(".paragraph-text[contenteditable=true]"),
    ...container.querySelectorAll(".paragraph-row"),
  ]) {
    const { menuOf, paragraphId } = element.closest<HTMLElement>("[data-menu-of], .paragraph")?.dataset ?? {};
    const id = menuOf ?? paragraphId ?? "";
    const { top, bottom } = rowOf(id)?.getBoundingClientRect() ?? { top: 0, bottom: 0 };
    if (bottom > view.top && top < view.bottom) return { id, top };
  }
  return undefined;
}

/** Some browsers never hold the text still by themselves, and the others not always. */
function useStillText(isMoving: boolean): void {
  const seen = isMoving ? firstInView() : undefined;
  useLayoutEffect(() => {
    const row = seen && rowOf(seen.id);
    const moved = row ? row.getBoundingClientRect().top - seen.top : 0;
    if (Math.abs(moved) >= 1) document.getElementById(PAGE_CONTAINER_ID)?.scrollBy({ top: moved });
  }, [seen]);
}

/** Holds it also when its lines and page breaks get another height, from whatever. */
function StillText() {
  const surface = useQuery(":page/surface");
  const translationId = useQuery(":translation-mode/translation-id");
  const starts = useQuery(":page/starts");
  const drawn = useRef({ surface, translationId, starts });
  const { current } = drawn;
  useStillText(
    surface !== current.surface || translationId !== current.translationId || starts !== current.starts,
  );
  useLayoutEffect(() => {
    drawn.current = { surface, translationId, starts };
  }, [surface, translationId, starts]);
  return null;
}

/** A spacer and no padding: only so does the browser hold the text still when the space changes. */
function SpaceAbove() {
  const count = useQuery(":page/lines-before") ?? 0;
  const firstId = useQuery(":page/rendered-ids")?.[0];
  const order = useQuery(":page/order");
  const drawn = useRef({ count, firstId, order });
  const { current } = drawn;
  // The first paragraph goes by scrolling, or because a co-writer has moved or removed it.
  useStillText(firstId === current.firstId ? count !== current.count : order !== current.order);
  useLayoutEffect(() => {
    drawn.current = { count, firstId, order };
  }, [count, firstId, order]);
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

/** What this device keeps is there before the words show. */
function NoConnection() {
  const { text } = useApp();
  if (useQuery(":connected?")) return null;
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
