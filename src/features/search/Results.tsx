import { event, handle } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { keepCaret } from "@client/core/window/leaving";
import { MaskControl } from "@client/page/MaskControl";
import { searchResultRanges } from "@client/richtext/marks/mark-ranges";
import { StaticText } from "@client/richtext/StaticText";
import { LinkButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { classes } from "@client/ui/styles/colors";
import { AccountFace, AccountName } from "@features/comments/thread/parts";
import { keywordOf } from "@model/data";
import { type RichTextKey, richTextKeys } from "@model/document/paragraph-parts";
import { isOutlineKind } from "@model/document/paragraph-text";
import { emptyRichText, type RichText } from "@model/document/rich-text";
import { flavourId } from "@model/product/build";
import { type SearchParent, searchContainers } from "@model/search/containers";
import { type KeyboardEvent, useEffect } from "react";
import { RESULTS_LIST, type Row } from "./state";
import { useSearch } from "./use-search";

declare module "@client/core/loop/events" {
  interface Events {
    ":search/show-row": { readonly index: number };
  }
}

handle(":search/show-row", (_, { index }) => ({ "scroll-to-index": { id: RESULTS_LIST, index } }));

type TextProps = {
  readonly id: string;
  readonly field: RichTextKey;
  readonly value: RichText | undefined;
  readonly placeholder?: string;
};

function FoundText({ id, field, value = emptyRichText, placeholder }: TextProps) {
  const ranges = searchResultRanges(useQuery(":search/hits", id), keywordOf(field));
  return <StaticText content={value} placeholder={placeholder} decorations={{ "search-results": ranges }} />;
}

function FoundComment({ id }: { readonly id: string }) {
  const comment = useQuery(":comments/record", id);
  if (!comment) return null;
  return (
    <div className="search-text is-comment">
      <AccountFace id={comment["account-id"]} size={1.25} />
      <b>
        <AccountName id={comment["account-id"]} />
      </b>
      <FoundText id={id} field="content" value={comment.content} />
    </div>
  );
}

const dualKeys: readonly RichTextKey[] = ["character", "right-character", "content", "right-content"];

function FoundParagraph({ id }: { readonly id: string }) {
  const { text } = useApp();
  const paragraph = useQuery(":paragraph-raw", id);
  const isDocument = useQuery(":plumetta?");
  if (!paragraph) return null;
  const isDual = paragraph.kind === ":dual";
  const isCard = isOutlineKind(paragraph);
  return (
    <div
      className={classes("search-text", isDual && "is-dual", isCard ? "is-card" : !isDocument && "is-script")}
    >
      {(isDual ? dualKeys : richTextKeys(paragraph)).map((key) =>
        key === "title" || isDual || paragraph[key]?.t ? (
          <FoundText
            key={key}
            id={id}
            field={key}
            value={paragraph[key]}
            placeholder={key === "title" ? text("untitled", "Untitled") : undefined}
          />
        ) : null,
      )}
    </div>
  );
}

const groupTitle = (text: Text, { title, name }: SearchParent): string =>
  [text(`search.group/${title}`, title), name].filter(Boolean).join(" – ");

function ResultRow({ row: { id, parent }, isFirst }: { readonly row: Row; readonly isFirst: boolean }) {
  const { dispatch, text } = useApp();
  const isCurrent = Boolean(useQuery(":search/hits", id)?.selected);
  const type = parent["container-type"];
  const select = () => dispatch(event(":search/select-result", { "paragraph-id": id }));
  const selectByKey = (pressed: KeyboardEvent) => {
    if (pressed.key !== "Enter" && pressed.key !== " ") return;
    pressed.preventDefault();
    // Elsewhere in the panel Enter replaces.
    pressed.stopPropagation();
    select();
  };
  return (
    <>
      {isFirst && <h3>{type === ":main-doc" ? text("script", "Script") : groupTitle(text, parent)}</h3>}
      {/* biome-ignore lint/a11y/useSemanticElements: a button may hold no paragraphs */}
      <div
        id={`search-result-${id}`}
        role="button"
        tabIndex={0}
        className="search-result"
        aria-current={isCurrent}
        onMouseDown={keepCaret}
        onClick={select}
        onKeyDown={selectByKey}
      >
        <Icon icon={parent.icon} size={20} noColor />
        {type === ":comments" ? <FoundComment id={id} /> : <FoundParagraph id={id} />}
      </div>
    </>
  );
}

const idOf = ({ id }: Row) => id;

function ResultList({ rows }: { readonly rows: readonly Row[] }) {
  const { dispatch } = useApp();
  const currentId = useSearch("current")?.id;
  const index = rows.findIndex(({ id }) => id === currentId);
  useEffect(() => {
    if (index >= 0) dispatch(event(":search/show-row", { index }));
  }, [dispatch, index]);
  return (
    <WindowedList
      refId={RESULTS_LIST}
      items={rows}
      itemKey={idOf}
      estimatedHeight={44}
      itemView={(at, row) => <ResultRow row={row} isFirst={rows[at - 1]?.parent !== row.parent} />}
    />
  );
}

function Replaced({ count }: { readonly count: number }) {
  const { text } = useApp();
  return (
    <div className="search-message" role="status">
      {count === 1
        ? text("search/replaced-one", "Replaced 1 occurrence")
        : text("search/replaced", "Replaced %1 occurrences", [count])}
      {useQuery(":search/can-undo?") && (
        <SecondaryButton small onClick={event(":search/undo-replace-all")}>
          {text("undo", "Undo")}
        </SecondaryButton>
      )}
    </div>
  );
}

/** A whole paragraph may have been pasted into the field. */
const MOST_LETTERS = 80;

function NoResults({ term }: { readonly term: string }) {
  const { text } = useApp();
  const tab = useSearch("active-tab");
  const hasOthers = Boolean(useSearch("filtered")?.["total-count"]);
  const label = searchContainers(flavourId).find(({ type }) => type === tab)?.label;
  const shown = term.length > MOST_LETTERS ? `${term.slice(0, MOST_LETTERS)}…` : term;
  return (
    <div className="search-message" role="status">
      {text("search/no-results", "No %1 results for '%2'.", [label ? text(...label) : " ", shown])}
      <MaskControl />
      {tab && hasOthers && (
        <LinkButton fontSize="f7" onClick={event(":search/set-tab", { tab: null })}>
          {text("search/view-all", "View All")}
        </LinkButton>
      )}
    </div>
  );
}

function Content() {
  const isLoading = useSearch("loading?");
  const rows = useSearch("filtered")?.rows;
  const replaced = useSearch("replaced-count");
  const term = useSearch("term");
  if (isLoading)
    return (
      <div className="search-message">
        <LoadingDots />
      </div>
    );
  if (rows?.length) return <ResultList rows={rows} />;
  if (typeof replaced === "number") return <Replaced count={replaced} />;
  return term ? <NoResults term={term} /> : null;
}

export const Results = () => (
  <div id={RESULTS_LIST} className="search-results">
    <Content />
  </div>
);
