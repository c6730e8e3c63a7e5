import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { emptyRichText, markSegments } from "@model/document/rich-text";
import { comparedBase, markedParagraph, type Subdoc, type SubdocId } from "@model/merge/comparison";
import type { Decisions } from "@model/merge/decisions";
import { type KeyboardEvent, memo } from "react";
import { decisionsFor, type Review, type ReviewedHunk, subdocAction } from "../flow/review";
import { HUNK_FILTER, HUNK_ORDER } from "../flow/state";
import { DecisionButton, decisionFlag, verdictOf } from "./Decision";
import { HunkWords } from "./HunkWords";
import { PANEL_OPEN } from "./MergeBar";
import { SubdocList, SubdocRow, useCopyName } from "./Subdocs";

type Filter = ":unresolved" | ":unread" | null;
type PanelProps = { readonly review: Review; readonly subdocId: SubdocId };

const passes = (hunk: ReviewedHunk, filter: unknown): boolean =>
  filter === ":unread" ? !hunk["seen?"] : filter !== ":unresolved" || !hunk.action;

const setFilter = (value: Filter) => event(":ui/set-value", { setting: HUNK_FILTER, value });

function focusNeighbour(key: KeyboardEvent): void {
  const row = key.currentTarget.closest("[data-index]");
  const next = key.key === "ArrowDown" ? row?.nextElementSibling : row?.previousElementSibling;
  next?.querySelector<HTMLElement>(".hunk-text")?.focus();
}

/** Colors and lines tell it in the text. */
function useChangedWords({ "first-paragraph-id": id }: ReviewedHunk): string {
  const { text } = useApp();
  const versions = useQuery(":merge/versions");
  const now = lookup(versions?.branch.paragraphs, id);
  if (!versions || !now) return "";
  const change = markedParagraph(comparedBase(versions, id), now, false);
  const marked = (mark: "del" | "ins") =>
    [change.title, change.content]
      .flatMap((value) =>
        markSegments((part, marks) => (marks[mark] ? part.trim() : ""), value ?? emptyRichText),
      )
      .filter(Boolean)
      .join(" … ");
  const [removed, added] = [marked("del"), marked("ins")];
  return [
    removed && text("merge/removed-words", "removed “%1”", [removed]),
    added && text("merge/added-words", "added “%1”", [added]),
  ]
    .filter(Boolean)
    .join(", ");
}

const HunkRow = memo(function HunkRow({
  hunk,
  isActive,
}: {
  readonly hunk: ReviewedHunk;
  readonly isActive: boolean;
}) {
  const { dispatch, text } = useApp();
  const { kind, "first-paragraph-id": id } = hunk;
  const page = useQuery(":analysis/page-label", id);
  const mayDecide = useQuery(":write-access?");
  const { label, tone } = verdictOf(text, hunk);
  const kinds = {
    ":insert": text("merge/added-line", "added"),
    ":remove": text("merge/removed-line", "removed"),
    ":move": text("merge/moved-line", "moved"),
    ":change": "",
  };
  const highlight = () => dispatch(event(":merge/highlight-hunk", hunk));
  const unhighlight = () => dispatch(event(":merge/unhighlight-hunk"));
  const press = (key: KeyboardEvent) => {
    if (!["Enter", "ArrowDown", "ArrowUp"].includes(key.key)) return;
    key.preventDefault();
    key.stopPropagation();
    if (key.key !== "Enter") focusNeighbour(key);
    else if (mayDecide) dispatch(event(":ui/toggle-on", { flag: decisionFlag("list", hunk) }));
  };
  return (
    <div
      className={classes("hunk-row", tone, isActive && "is-active")}
      onPointerEnter={highlight}
      onPointerLeave={unhighlight}
    >
      <DecisionButton hunk={hunk} place="list" />
      <button
        type="button"
        className="hunk-text"
        aria-description={useChangedWords(hunk)}
        onClick={() => {
          dispatch(event(":merge/select-hunk", { hunk }));
          dispatch(event(":ui/toggle-off", { flag: PANEL_OPEN }));
        }}
        onKeyDown={press}
        onFocus={() => {
          highlight();
          dispatch(event(":merge/scroll-to", { "paragraph-id": id }));
        }}
        onBlur={unhighlight}
      >
        <b>
          {page && `${text("merge/page", "P.")} ${page} `}
          <span>{label}</span>
        </b>
        <span>
          {kind && kinds[kind]} <HunkWords hunk={hunk} />
        </span>
      </button>
    </div>
  );
});

function Filters({
  hunks,
  filter,
}: {
  readonly hunks: readonly ReviewedHunk[] | undefined;
  readonly filter: unknown;
}) {
  const { dispatch, text } = useApp();
  const order = useQuery(":ui/setting-value", HUNK_ORDER);
  const tabs: readonly (readonly [string, Filter])[] = [
    [text("all", "All"), null],
    [text("merge/unresolved", "Unresolved"), ":unresolved"],
    [text("merge/unread", "Unread"), ":unread"],
  ];
  const orders = [
    [text("merge/paragraph-order", "In document order"), ":paragraph-order"],
    [text("merge/latest-first", "Latest first"), ":latest-first"],
  ].map(([label, value]) => ({
    label,
    "select?": true,
    "active?": order === value,
    "on-click": event(":ui/set-value", { setting: HUNK_ORDER, value }),
  }));
  return (
    <div className="hunk-filters">
      {tabs.map(([label, value]) => (
        <button
          key={label}
          type="button"
          className="hunk-filter"
          disabled={!hunks}
          aria-pressed={value === filter}
          onClick={() => dispatch(setFilter(value))}
        >
          {label}
          <small>{hunks?.filter((hunk) => passes(hunk, value)).length}</small>
        </button>
      ))}
      <MenuButton
        buttonClass="ml-auto"
        icon=":phosphor/funnel-simple"
        aria-label={text("merge/order", "Order of changes")}
        items={orders}
      />
    </div>
  );
}

function NoHunks({ filter }: { readonly filter: unknown }) {
  const { dispatch, text } = useApp();
  const which =
    filter === ":unread" ? text("merge/unread-word", "unread") : text("merge/unresolved-word", "unresolved");
  return (
    <button type="button" className="hunk-note" onClick={() => dispatch(setFilter(null))}>
      {`0 ${filter ? `${which} ` : ""}${text("merge/changes", "changes")} `}
      {Boolean(filter) && <span className="primary">{text("merge/show-all", "Show all")}</span>}
    </button>
  );
}

function WholeSubdoc({ review, subdoc: { id, kind } }: { readonly review: Review; readonly subdoc: Subdoc }) {
  const { dispatch, text } = useApp();
  const action = subdocAction(review, id);
  const isConflict = Boolean(review.hunks.get(id)?.some((hunk) => hunk["conflict?"]));
  const { label, tone } = verdictOf(text, { action, "conflict?": isConflict });
  const mayDecide = useQuery(":write-access?");
  const discarding = (): Decisions => {
    const ids = review.hunks.get(id)?.flatMap((hunk) => hunk["paragraph-ids"]) ?? [];
    return decisionsFor(review.comparison, ids, ":drop");
  };
  return (
    <div className={classes("hunk-note flex-c gap2", tone)}>
      <div className="flex-col flex-g1">
        {kind === ":insert"
          ? text("merge/subdoc-created", "Sub-Doc created")
          : text("merge/subdoc-removed", "Sub-Doc removed")}
        <b>{label}</b>
      </div>
      {!action && (
        <SecondaryButton
          small
          disabled={!mayDecide}
          onClick={() => dispatch(event(":merge/decide", { decisions: discarding() }))}
        >
          {text("merge/discard", "Discard")}
        </SecondaryButton>
      )}
      <SecondaryButton
        small
        disabled={!mayDecide}
        onClick={event(":merge/toggle-subdoc-decision", { "subdoc-id": id })}
      >
        {action === ":keep" ? text("merge/discard", "Discard") : text("merge/accept", "Accept")}
      </SecondaryButton>
    </div>
  );
}

const hunkKey = (hunk: ReviewedHunk) => hunk["first-paragraph-id"];

function Hunks({ review, subdocId }: PanelProps) {
  const filter = useQuery(":ui/setting-value", HUNK_FILTER) ?? null;
  const isLatestFirst = useQuery(":ui/setting-value", HUNK_ORDER) === ":latest-first";
  const activeId = useQuery(":merge")?.["active-id"];
  const subdoc = review.comparison.subdocs.get(subdocId);
  if (subdoc && subdoc.kind !== ":change")
    return (
      <>
        <Filters hunks={undefined} filter={null} />
        <WholeSubdoc review={review} subdoc={subdoc} />
      </>
    );
  const all = review.hunks.get(subdocId) ?? [];
  const shown = all.filter((hunk) => passes(hunk, filter));
  if (isLatestFirst) shown.sort((a, b) => (b["change-id"] ?? 0) - (a["change-id"] ?? 0));
  return (
    <>
      <Filters hunks={all} filter={filter} />
      {shown.length === 0 ? (
        <NoHunks filter={filter} />
      ) : (
        <WindowedList
          key={subdocId}
          className="hunk-list"
          items={shown}
          itemKey={hunkKey}
          estimatedHeight={54}
          itemView={(_, hunk) => <HunkRow hunk={hunk} isActive={hunkKey(hunk) === activeId} />}
        />
      )}
    </>
  );
}

export function SidePanel({ review, subdocId }: PanelProps) {
  const { text } = useApp();
  const title = (
    <>
      {useCopyName()} <i className="strong-muted">{text("merge/alt-document", "(Alt Document)")}</i>
    </>
  );
  return (
    <aside className="merge-panel" aria-label={text("changes", "Changes")}>
      <div className="subdoc-list">
        <SubdocRow id={null} title={title} />
        {useQuery(":merge/board?") && (
          <SubdocRow id=":board">
            <small className="yellow-70">{text("merge/edited", "Edited")}</small>
          </SubdocRow>
        )}
        <SubdocList />
      </div>
      <Hunks review={review} subdocId={subdocId} />
    </aside>
  );
}
