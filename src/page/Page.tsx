import { memo } from "react";
import { event } from "../core/events";
import { useApp, useQuery } from "../core/view";
import { classes } from "../ui/colors";
import { LoadingDots } from "../ui/Dots";
import { FirstPageHead, LastPageFoot } from "./PageBreak";
import { PageParagraph } from "./PageParagraph";
import { lines } from "./paragraph-box";
import { type OnPage, placedOnPage } from "./places";

/** A spacer and no padding: only so does the browser hold the text still when the space changes. */
function SpaceAbove() {
  return <div className="page-space" style={{ height: lines(useQuery(":page/lines-before") ?? 0) }} />;
}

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
  const height = useQuery(":page/display-lines") ?? 66;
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
        style={{ minHeight: lines(height) }}
        onMouseDown={(press) => {
          if (press.target !== press.currentTarget || press.button !== 0) return;
          press.preventDefault();
          dispatch(
            event(":focus/set", {
              "order-path": orderPath,
              "scroll?": true,
              "scroll-mode": ":conservatively",
            }),
          );
        }}
      >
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
