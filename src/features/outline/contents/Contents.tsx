/*
 * Draws the contents panel: a header with the inbox switch and the filter buttons, above one
 * windowed list that holds either the script's rows or the inbox. Contents picks the list from the
 * inbox flag and the kind of draft, and draws each id as an episode or as a contents row. The foot
 * of the list explains why it is empty or offers a new inbox beat. The components keep no state of
 * their own: buttons dispatch events, and the changed queries redraw the panel.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { WindowedList } from "@client/ui/lists/WindowedList";
import type { Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { type MouseEvent, useEffect } from "react";
import { CONTENTS_FILTER_ID } from "../search/search-events";
import { ContentsRow } from "./ContentsRow";
import { inboxFlag, LIST_ID } from "./contents-events";
import type { ContentsFilter } from "./contents-queries";
import { EpisodeRow } from "./EpisodeRow";

/**
 * Filter flag, icon and noun of a button. The noun completes both the text key and the English
 * label, so "beats" gives sidebar/hide-beats and "Hide beats"; another noun needs texts under new
 * keys.
 */
const switches: readonly (readonly [keyof ContentsFilter, Keyword, string])[] = [
  ["hide-beats?", ":ui/block", "beats"],
  ["hide-scenes?", ":sidebar/scenes", "scenes"],
  ["hide-previews?", ":sidebar.scenes/preview", "previews"],
  ["hide-comments?", ":sidebar/comments", "comments"],
];

function FilterBar() {
  const { text } = useApp();
  const filter = useQuery(":settings/sidebar-nav");
  const hasOutline = useQuery(":outline-access?");
  const mayReadScript = useQuery(":script-access?");
  // Counts the ids that the card filter asks for, not the rows that match it. Above zero it
  // becomes the button's caption and colours it.
  const count = useQuery(":cards/filter-ids").length;
  // A list that hasn't arrived yet counts as empty, so the filter button stays disabled until
  // there is something to filter.
  const isEmpty = !useQuery(":nav-outline/nav-items-order")?.length;
  const isNarrow = useQuery(":window/narrow?");
  const isEditable = useQuery(":outline/editable?");
  // What the copy hides can't be shown.
  const offered = switches.filter(
    ([flag]) =>
      (hasOutline || flag !== "hide-beats?") &&
      (mayReadScript || (flag !== "hide-scenes?" && flag !== "hide-previews?")),
  );
  return (
    <div className="contents-tools">
      {offered.map(([flag, icon, noun]) => {
        // A flag that was never set counts as shown. The click writes the opposite of what this
        // render saw: with hide-beats? unset it stores true under :sidebar-nav, :hide-beats?.
        const isHidden = Boolean(filter?.[flag]);
        const label = isHidden
          ? text(`sidebar/show-${noun}`, `Show ${noun}`)
          : text(`sidebar/hide-${noun}`, `Hide ${noun}`);
        return (
          <IconButton
            key={flag}
            icon={icon}
            size={16}
            small
            keepFocus
            color={isHidden ? undefined : ":primary"}
            tooltip={{ label, placement: ":bottom" }}
            onClick={event(":settings/set", { p: [":sidebar-nav", `:${flag}`], v: !isHidden })}
          />
        );
      })}
      <IconButton
        id={CONTENTS_FILTER_ID}
        icon=":beats/filter"
        size={16}
        small
        disabled={isEmpty}
        {...(count > 0 && { caption: String(count), color: ":orange-70", background: ":orange-10" })}
        tooltip={{ label: text("filter-beats", "Filter beats"), placement: ":bottom" }}
        onClick={event(":cards/open-autocompleter", { "filter?": true, "sidebar?": true })}
      />
      {isEditable && !isNarrow && (
        <SecondaryButton
          small
          transparent
          extraClass="ml-auto"
          onClick={event(":doc-menu/open-panel", { kind: ":numbers" })}
        >
          {text("sidebar/numbers", "Numbers...")}
        </SecondaryButton>
      )}
    </div>
  );
}

/** A season outline lists only its inbox, since its episodes stand on the board; a phone has no board. */
function useIsInboxOnly(): boolean {
  const isNarrow = useQuery(":window/narrow?");
  return Boolean(useQuery(":drafts/bible?")) && !isNarrow;
}

function Header({ showsInbox }: { readonly showsInbox: boolean }) {
  const { text } = useApp();
  const isSeason = useQuery(":drafts/bible?");
  // The inbox button stays in view here but is disabled, as there is no other list to switch to.
  const isInboxOnly = useIsInboxOnly();
  const isDocument = useQuery(":plumetta?");
  const count = useQuery(":outline/inbox-order").length;
  // A reader gets the button only if the inbox holds beats or is on show. Without the last case,
  // an inbox that is open and empty would leave the reader no way back to the contents.
  const hasInbox = useQuery(":outline/editable?") || count > 0 || showsInbox;
  const inbox = text("inbox", "Inbox");
  return (
    <>
      <header className="contents-header">
        <h2>{isInboxOnly ? text("sidebar/inbox", "Inbox") : text("sidebar/contents", "Contents")}</h2>
        {hasInbox && (
          <IconButton
            icon=":beats/inbox"
            size={16}
            small
            keepFocus
            caption={count > 0 ? String(count) : inbox}
            tooltip={inbox}
            active={showsInbox}
            activeColor=":primary"
            disabled={isInboxOnly}
            onClick={event(":ui/toggle", { flag: inboxFlag })}
          />
        )}
      </header>
      {!isSeason && !isDocument && <FilterBar />}
    </>
  );
}

function NoRows() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const isEditable = useQuery(":outline/editable?");
  const filter = useQuery(":settings/sidebar-nav");
  // The order before filtering, which tells an empty script from one whose rows are hidden. While
  // it is undefined nothing is known yet, so no message appears.
  const all = useQuery(":nav-outline/nav-items-order");
  const hidesAll = filter?.["hide-beats?"] && filter["hide-scenes?"];
  // Of the only kind that there is, the rows may be hidden.
  if (!all || (all.length > 0 && !hidesAll)) return null;
  // Tested before the messages for an empty script, so while both flags are set even a script
  // without any items reads as hidden.
  if (hidesAll) {
    const title = isDocument
      ? text("sidebar.navigation/hidden-headings", "Headings are hidden. Show them with the menu above.")
      : text(
          "sidebar.navigation/hidden",
          "Scenes and beats hidden. Consider enabling at least one of them on the menu above.",
        );
    return <EmptyState icon=":phosphor/eye-closed" title={title} />;
  }
  if (isDocument)
    return (
      <EmptyState
        icon=":sidebar/contents"
        title={text("sidebar.navigation/no-headings", "No headings yet. ")}
      >
        {isEditable &&
          text(
            "sidebar.navigation/first-heading",
            "You can add a new one by typing # in the document or using the element menu.",
          )}
      </EmptyState>
    );
  const title = text("sidebar.navigation/no-scenes", "No scenes or beats %1.", [
    isEditable ? text("yet", " yet") : "",
  ]);
  // For a reader %1 is empty, which leaves "No scenes or beats ." with a space before the full
  // stop; the replacement turns it into "No scenes or beats."
  return (
    <EmptyState icon=":sidebar/contents" title={title.replace(/ \.$/, ".")}>
      {isEditable && (
        <>
          <p>
            {text("sidebar.navigation/first-scene-info-1", "You can add a new scene by typing")}
            <code> INT. </code>
            {text("or", "or")}
            <code> EXT.</code>
          </p>
          <p>{text("sidebar.navigation/first-scene-info-2", "You can add a new beat using the board.")}</p>
        </>
      )}
    </EmptyState>
  );
}

/**
 * The button stands under a full inbox as well as an empty one, but only for an editor; the
 * explanation is for an empty inbox alone.
 */
function InboxFoot({ isEmpty }: { readonly isEmpty: boolean }) {
  const { text } = useApp();
  const isEditable = useQuery(":outline/editable?");
  return (
    <>
      {isEmpty && (
        <EmptyState icon=":beats/inbox" title={text("sidebar/inbox-empty", "The inbox is empty.")}>
          {text("sidebar/inbox-info", "It holds beats that have no place in the script yet.")}
        </EmptyState>
      )}
      {isEditable && (
        <SecondaryButton
          small
          transparent
          fullWidth
          icon=":ui/plus"
          onClick={event(":outline.beats/append-inbox")}
        >
          {text("board/add-beat", "Add beat")}
        </SecondaryButton>
      )}
    </>
  );
}

/**
 * Kept outside the component so that the list receives the same function on every render.
 */
const keyOf = (id: ParagraphId) => id;

/** The caret may have its place before the list has that row: after a reload, and in a new scene. */
function ShownMark({ ids }: { readonly ids: readonly ParagraphId[] }) {
  const { dispatch } = useApp();
  const marked = useQuery(":nav-outline/nav-focus-id");
  // Reduced to a boolean so that the effect runs when the mark moves or its row turns up, and not
  // each time the list changes around a row that was already there.
  const isListed = Boolean(marked && ids.includes(marked));
  useEffect(() => {
    if (marked && isListed) dispatch(event(":nav-outline/show-focused"));
  }, [marked, isListed, dispatch]);
  return null;
}

/** The script's acts, beats, scenes and headings as a list, or the inbox. */
export function Contents() {
  const { dispatch } = useApp();
  const isInboxOnly = useIsInboxOnly();
  // The inbox-only case overrides the flag, so a flag left off can't bring up a list that has no
  // switch.
  const showsInbox = Boolean(useQuery(":ui/toggled?", inboxFlag) || isInboxOnly);
  const inbox = useQuery(":outline/inbox-order");
  const isSeason = useQuery(":drafts/bible?");
  // The condition chooses the query's name and not whether the hook is called, so the order of
  // hooks stays the same for both kinds of draft.
  const rows = useQuery(isSeason ? ":nav-outline/season-ids" : ":nav-outline/shown-ids");
  const columns = useQuery(":outline/columns");
  const ids = showsInbox ? inbox : rows;
  const click = ({ target, currentTarget }: MouseEvent) => {
    // Sent on every click in the panel; its handler returns at once unless the account is an
    // admin's.
    dispatch(event(":nav-outline/debug"));
    // React also bubbles clicks from portals, whose elements lie outside this one in the page,
    // hence the contains test. Clicks on a row or a button have handlers of their own and must not
    // end the editing here.
    const isBare =
      target instanceof Element &&
      currentTarget.contains(target) &&
      !target.closest(".contents-item, button");
    if (isBare) dispatch(event(":nav-outline/stop-editing-beat"));
  };
  // The list's key changes with the inbox switch, so React builds a new list and carries no state
  // from one set of rows to the other.
  return (
    // biome-ignore lint/a11y: Escape does what a click on the bare ground does
    <div id="nav-list" className="contents-panel" onClick={click}>
      <Header showsInbox={showsInbox} />
      <div id={LIST_ID}>
        <WindowedList
          key={String(showsInbox)}
          refId={LIST_ID}
          items={ids}
          itemKey={keyOf}
          itemView={(_, id) => {
            // Only a column with an episode becomes an episode row; any other id of a season falls
            // through to a contents row.
            const episode = isSeason && columns.find((column) => column.id === id)?.episode;
            return episode ? (
              <EpisodeRow episode={episode} />
            ) : (
              <ContentsRow id={id} isInInbox={showsInbox} />
            );
          }}
          estimatedHeight={48}
          footer={
            <div className="pb4">
              {showsInbox ? <InboxFoot isEmpty={ids.length === 0} /> : ids.length === 0 && <NoRows />}
            </div>
          }
        />
        <ShownMark ids={ids} />
      </div>
    </div>
  );
}
