/*
 * Answers the events of the notes list: bringing it into sight, filtering, collapsing, reordering,
 * and opening or creating a note from the keyboard. The query, the chip and the cursor are UI
 * settings named in `listSettings`, while collapsed groups are kept in the account's settings
 * under a path for each script. The handlers return descriptions of effects and further events.
 * The cursor is only an index, so opening its row means working out the list again from the state
 * with `entriesOf` and `arrange`.
 */
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import { isNarrowWindow, textSetting, uiSetting } from "@client/core/state/accessors";
import { isFeatureEnabled } from "@client/core/state/feature-flags";
import { isPinned } from "@client/shell/layout/layout-state";
import { keys } from "@model/data";
import { sortedCategories } from "@model/document/note-categories";
import { orderIds, orderParagraphs } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { notesPath } from "@model/notes/note-ops";
import { moveOps } from "@model/outline/beat-ops";
import { briefId, briefNotice, collapsedGroupsPath, knownParagraph, textsAt } from "../state";
import { arrange, entriesOf, entryAt, isBareCard } from "./arrange";

declare module "@client/core/loop/events" {
  interface Events {
    ":notes/show-list": { readonly "focus?"?: boolean; readonly "open?"?: boolean };
    /** The same, with a hint when the list is in sight already. */
    ":notes/?show-list": null;
    ":notes/apply-filters": { readonly query: string };
    ":notes/toggle-filter-group": { readonly "group-id": string; readonly "chip?"?: boolean };
    ":notes/reorder-in-sidebar": { readonly "note-id": ParagraphId; readonly "after-id": ParagraphId | null };
    ":notes.list/reveal": { readonly index: number };
    ":notes.list/open-selected": null;
    ":notes.list/reset-filter": null;
    ":notes.list/create-from-search-input": null;
  }
}

export const LIST_ID = "notes-list";
export const SEARCH_ID = "notes-list-search";
/**
 * `:notes.list/reset-filter` resets every setting in this object, so one added here is cleared
 * along with the rest. The chip holds a single kind id as text.
 */
export const listSettings = {
  query: ":notes.list/filter-input",
  chip: ":notes.list/filter-kinds",
  cursor: ":notes.list/cursor",
} as const;

// With neither flag set, or with no payload at all, this does nothing. Asking for focus opens the
// list as well.
handle(":notes/show-list", ({ state }, how = {}) => {
  if (!how["focus?"] && !how["open?"]) return;
  // A narrow window shows the open note in place of the list, so the selection has to be cleared
  // or the tab would come up with that note.
  const show = isNarrowWindow(state)
    ? [event(":notes/select", { id: null }), event(":ui.mobile/set-editor-tab", { tab: ":notes" })]
    : [event(":sidebar/open", { tab: ":notes", "pin?": true })];
  if (!how["focus?"]) return { dispatch: show };
  // Whatever has the focus is asked to give it up, so that the search field can take it.
  return { dispatch: [...show, event(":focus/blur")], "focus-field": SEARCH_ID };
});

handle(":notes/?show-list", ({ state, text }) => {
  // The sidebar must be pinned and also on the notes tab. If either fails, the list is opened and
  // the hint is left out.
  const isInSight = isPinned(state, "sidebar") && state.edit?.sidebar?.tab === ":notes";
  const hint = briefNotice(text("notes/pick", "Pick a note on the sidebar list"), { emoji: "⬅️" });
  return { dispatch: [isInSight ? hint : event(":notes/show-list", { "open?": true })] };
});

// Results change with the query, so an old cursor could point at an unrelated row. A new query
// puts it on the first result, and an empty one clears it.
handle(":notes/apply-filters", (_, { query }) => ({
  "dispatch-after": [
    event(":ui/set-value", { setting: listSettings.query, value: query }),
    event(":ui/set-value", { setting: listSettings.cursor, value: query ? 0 : null }),
  ],
}));

handle(":notes.list/reveal", (_, { index }) => ({ "scroll-to-index": { id: LIST_ID, index } }));

handle(":notes.list/reset-filter", () => ({
  "dispatch-after": [event(":ui/reset-values", { settings: Object.values(listSettings) })],
}));

const collapsedGroups = ({ state }: HandlerContext) =>
  textsAt(state["current-account"]?.settings, collapsedGroupsPath(editedScriptId(state)));

// With the chip flag the id replaces the stored chip, whatever that was. Without it the id is
// added to the collapsed groups or taken out: `["a"]` becomes `["a", "b"]` for "b" and `[]` for
// "a".
handle(":notes/toggle-filter-group", (context, { "group-id": id, "chip?": isChip }) => {
  if (isChip)
    return { "dispatch-after": [event(":ui/set-value", { setting: listSettings.chip, value: id })] };
  const collapsed = collapsedGroups(context);
  // Builds a new array in either case, as the old one still belongs to the state.
  const v = collapsed.includes(id) ? collapsed.filter((other) => other !== id) : [...collapsed, id];
  return { dispatch: [event(":settings/set", { p: collapsedGroupsPath(editedScriptId(context.state)), v })] };
});

// Both ids must be in this script's own order of notes, so a row that was deleted in the meantime
// or comes from elsewhere changes nothing. A null `after-id` names no neighbour and passes without
// a look-up.
handle(":notes/reorder-in-sidebar", ({ state }, { "note-id": id, "after-id": after }) => {
  const ids = orderIds(state, notesPath);
  const isPossible = ids.includes(id) && (after === null || ids.includes(after));
  return isPossible ? { "document-ops": moveOps(state, notesPath, [id], after) } : undefined;
});

/**
 * Must feed `arrange` the same notes, categories and filters as the list on screen. The cursor is
 * a bare index, so any difference would make it open another note than the one marked.
 */
function shownEntries(context: HandlerContext) {
  const { state, text } = context;
  const categories = sortedCategories(
    editedScript(state)?.info?.notes?.categories,
    state.edit?.["bible-script"]?.info?.notes?.categories,
  );
  // With the feature off no cards are offered, and a search finds notes only.
  const linkedIds = isFeatureEnabled(state, ":notes-refs")
    ? [...keys(state.edit?.analysis?.["notes/refs"])]
    : [];
  const entries = entriesOf(text, {
    notes: orderParagraphs(state, notesPath),
    bibleNotes: orderParagraphs({ document: state.edit?.bible?.document }, notesPath),
    linkedCards: orderParagraphs(state, null, linkedIds).filter(isBareCard),
    cardOf: (note) => knownParagraph(state, note["card-id"]),
    categories,
  });
  // Only `shown` is returned: it has no group headings, so an index counts just the rows that can
  // be opened.
  return arrange(entries, categories, {
    query: textSetting(state, listSettings.query),
    chip: textSetting(state, listSettings.chip),
    collapsed: collapsedGroups(context),
    briefId: briefId(state),
  }).shown;
}

handle(":notes.list/open-selected", (context) => {
  // The index wraps: with five rows, 5 gives the first and -1 the last. An empty list gives no
  // entry, and then nothing is dispatched.
  const entry = entryAt(shownEntries(context), uiSetting(context.state, listSettings.cursor));
  return (
    entry && {
      "dispatch-after": [event(":notes/open-note-or-card-note", { "card-or-note-id": entry.item.id })],
    }
  );
});

// A search for "  Map " creates a note titled "Map" and puts the writer in its content. A blank
// search has given no title, so the title gets the focus instead.
handle(":notes.list/create-from-search-input", ({ state }) => {
  const title = textSetting(state, listSettings.query).trim();
  return { "dispatch-after": [event(":notes/create", { title, focus: title ? ":content" : ":title" })] };
});
