import type { DraftPlaces } from "@client/analyzer/queries";
import { event } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import type { PageWindow } from "@client/editing/scrolling/page-window-state";
import { IconButton } from "@client/ui/buttons/IconButton";
import { showsCommentsTab } from "@features/comments/state";
import { pageLabelAt } from "@model/document/analysis/page-label";
import type { PageSettings } from "@model/document/lines/headers-footers";
import type { Document } from "@model/document/paragraph";
import "./page-corner.css";

declare module "@client/core/views/queries" {
  interface Queries {
    /** The page at the top of the view, from 0. */
    ":page/top-page": () => number;
    /** The numbers of that page and of the last one as they are printed; intro pages have none. */
    ":page/numbers": () => string;
    ":page/selected-words": () => number | null | undefined;
    /** The whole draft has been counted. */
    ":page/counted?": () => boolean;
    ":page/total-lines": () => number | undefined;
  }
}

query(":page/top-page", () => ({
  inputs: [question(":page/window")],
  derive: (window: PageWindow | null | undefined) => Math.floor(Math.max(0, window?.["page-position"] ?? 0)),
}));
query(":page/numbers", () => ({
  inputs: [
    question(":analysis/places"),
    question(":document/stored-format"),
    question(":page/settings"),
    question(":page/top-page"),
  ],
  derive(
    places: DraftPlaces | undefined,
    format: Document["format"],
    settings: PageSettings | null | undefined,
    top: number,
  ) {
    const last = places?.pages ?? 0;
    const numberOf = (page: number) => (places && pageLabelAt(places, page, format, settings)) ?? "–";
    return `${numberOf(Math.min(top, last))} / ${numberOf(last)}`;
  },
}));
query(":page/selected-words", () => [":edit", ":analysis", ":selected-word-count"]);
query(":page/total-lines", () => [":edit", ":analysis", ":total-lines"]);
query(":page/counted?", () => ({
  inputs: [question(":page/total-lines")],
  derive: (lines: number | undefined) => lines !== undefined,
}));

const numbers = new Intl.NumberFormat();

function WordCount() {
  const { text } = useApp();
  const total = useQuery(":analysis/word-count") ?? 0;
  const selected = useQuery(":page/selected-words");
  const all = numbers.format(total);
  if (selected)
    return <span>{text("page/words-of", "%1 of %2 words", [numbers.format(selected), all])}</span>;
  return <span>{total === 1 ? text("page/one-word", "1 word") : text("page/words", "%1 words", [all])}</span>;
}

function PageIndicator() {
  const { dispatch, text } = useApp();
  const numbers = useQuery(":page/numbers");
  return (
    <button
      type="button"
      title={text("page/go-to", "Go to page or scene")}
      onMouseDown={(press) => press.preventDefault()}
      onClick={() => dispatch(event(":ui/toggle", { flag: ":page/go-to" }))}
    >
      {numbers}
    </button>
  );
}

/** The word count, the page and the way to help, in the lower right corner of the page. */
export function PageCorner() {
  const { text } = useApp();
  const countsWords = useQuery(":settings/value", [":show-word-count?"]);
  const isScreenplay = !useQuery(":plumetta?");
  const isSeason = useQuery(":drafts/bible?");
  const showsFigures = useQuery(":page/counted?") && !isSeason && (countsWords || isScreenplay);
  const isCommenting = showsCommentsTab(useQuery(":sidebar-left"), false, undefined);
  return (
    <div className="page-corner">
      <IconButton
        icon=":sidebar/support"
        size={24}
        hoverColor=":primary"
        tooltip={{ label: text("support/find-help", "Find help"), placement: ":left" }}
        onClick={event(":support/toggle")}
      />
      {showsFigures ? (
        <div className="page-figures">
          {countsWords ? <WordCount /> : null}
          {isScreenplay && <PageIndicator />}
        </div>
      ) : null}
      {isCommenting && (
        <IconButton
          icon=":page/close-comments"
          size={20}
          tooltip={text("comments/close-mode", "Close comment mode")}
          onClick={[event(":sidebar/set-tab", { tab: ":nav" }), event(":comments/close")]}
        />
      )}
    </div>
  );
}
