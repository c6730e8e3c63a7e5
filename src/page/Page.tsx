import { memo, useLayoutEffect, useRef } from "react";
import { useApp, useQuery } from "../core/view";
import { PAGE_CONTAINER_ID } from "../editing/scroll-effects";
import { pressBelowText } from "../selection/pointer";
import { classes } from "../ui/colors";
import { LoadingDots } from "../ui/Dots";
import { FirstPageHead, LastPageFoot } from "./PageBreak";
import { PageParagraph } from "./PageParagraph";
import { lines } from "./paragraph-box";
import { type OnPage, placedOnPage } from "./places";

/** A spacer and no padding: only so does the browser hold the text still when the space changes. */
function SpaceAbove() {
  const count = useQuery(":page/lines-before") ?? 0;
  const firstId = useQuery(":page/rendered-ids")?.[0];
  const { lineHeight } = useQuery(":page/surface");
  const drawn = useRef({ count, firstId });
  // For browsers that don't: the same paragraph with more or less above it.
  useLayoutEffect(() => {
    const before = drawn.current;
    drawn.current = { count, firstId };
    if (firstId === before.firstId && !CSS.supports("overflow-anchor", "auto"))
      document.getElementById(PAGE_CONTAINER_ID)?.scrollBy({ top: (count - before.count) * lineHeight });
  }, [count, firstId, lineHeight]);
  return <div className="page-space" style={{ height: lines(count) }} />;
}

/** Stretches the sheet. A changing height of the sheet itself would stop the browser from holding the text still. */
const SheetHeight = () => (
  <div className="page-strut" style={{ height: lines(useQuery(":page/display-lines") ?? 66) }} />
);

const Paragraphs = memo(function Paragraphs({ orderPath }: OnPage) {
  const ids = useQuery(":page/rendered-ids");
  const firstId = useQuery(":page/first-id");
  return ids?.map((id) => <PageParagraph key={id} id={id} orderPath={orderPath} isFirst={id === firstId} />);
});

function FirstHead() {
  const first = useQuery(":paragraph-raw", useQuery(":page/first-id") ?? "");
  const isLocked = useQuery(":document/page-lock-level");
  return <FirstPageHead lockedPage={isLocked ? first?.["locked-page"] : undefined} />;
}

const LastFoot = () => <LastPageFoot page={useQuery(":analysis/pages") ?? 0} />;

/** One sheet as high as the whole document, of which only the paragraphs around the view are drawn. */
export const Page = memo(function Page({ orderPath, isLoading }: OnPage & { readonly isLoading: boolean }) {
  const { dispatch } = useApp();
  const { isDocument, isCondensed } = useQuery(":page/surface");
  const isImporting = useQuery(":pending-import?");
  const hasMargins = !isDocument && !isCondensed;
  return (
    <div className={classes("page", isLoading ? "page-loading" : "page-loaded")}>
      {(isLoading || isImporting) && (
        <div className="page-waiting">
          <LoadingDots />
        </div>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the end by the text itself */}
      <div
        id="page-text-area"
        onMouseDown={(press) => {
          if (press.target !== press.currentTarget || press.button !== 0) return;
          pressBelowText(dispatch, press.nativeEvent, orderPath);
        }}
      >
        <SheetHeight />
        <div className="page-top">
          {hasMargins && <FirstHead />}
          {placedOnPage("intro", { orderPath })}
        </div>
        <SpaceAbove />
        {!isImporting && <Paragraphs orderPath={orderPath} />}
        {placedOnPage("foot", { orderPath })}
        {hasMargins && <LastFoot />}
      </div>
    </div>
  );
});
