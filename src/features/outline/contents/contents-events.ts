/*
 * Handles what happens in the contents: which beat is edited in its row, which row is marked and
 * scrolled to, what is highlighted, and where dragged items land. Handlers read the state and
 * return effects, mostly path operations under the nav outline's state and follow-up events. Two
 * places must agree while a beat is edited here, the nav outline's edit-id and the beat's own
 * editing-in, so opening and closing write both. Rows are worked out with the list's own filters,
 * so that indices and drop places fit what is on the screen.
 */
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { hasScript, isNarrowWindow } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closeOnEscape } from "@client/core/window/escape";
import { textBeside } from "@client/editing/focus/back-to-text";
import { backToPage, caretEffects, focusedId } from "@client/editing/focus/focus-ops";
import type { FocusPosition } from "@client/editing/state";
import { isFloating } from "@client/shell/layout/layout-state";
import { lookup } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import { paragraphTitleText } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { hidesOutline } from "@model/merge/shown-part";
import type { PathOperation } from "@model/operations/types";
import { beatsPath, isBeat } from "@model/outline/cards";
import { contentsItems, dropContentsItemOps, itemAt, landingItem } from "@model/outline/contents-drops";
import { type Ids, inboxOrder, sectionIds } from "@model/outline/outline";
import { dragOf, dragOver, endDrag, startDrag } from "../drags";
import { outlineEdit } from "../edits";
import { boardColumns } from "../season/season-state";
import { editInfo, editInfoOps } from "../state";
import {
  type ContentsFilter,
  type NavOutline,
  navPath,
  seasonIds,
  shownFilter,
  shownIds,
} from "./contents-queries";

type OfItem = { readonly "paragraph-id": ParagraphId };
type Target = { readonly "target-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    /** Edits a beat in its row, with the caret at the end of its title or where it is told; without one, editing ends. */
    ":nav-outline/select-item": {
      readonly "paragraph-id"?: ParagraphId;
      readonly "beat-id"?: ParagraphId;
      readonly "open?"?: boolean;
      readonly "inbox?"?: boolean | undefined;
      readonly caret?: FocusPosition | undefined;
    };
    ":nav-outline/stop-editing-beat": null;
    ":nav-outline/-set-focus-id": { readonly "item-id": ParagraphId };
    ":nav-outline/highlight-drag-items": { readonly "paragraph-id": ParagraphId | null };
    ":nav-outline/drag": OfItem;
    ":nav-outline/drop": Target;
    /** While beats are hidden, headings are dragged in place of items. */
    ":doc-outline/drag": OfItem;
    ":doc-outline/drop": Target;
    ":nav-outline/drag-over": { readonly "target-id": ParagraphId | null };
    ":nav-outline/debug": null;
    /** Narrows a draft that has just been loaded to the item that its address, its branch or the account names. */
    ":nav-outline/restore-mask": { readonly "item-id"?: ParagraphId | undefined };
    ":outline/highlight-section": { readonly "beat-id"?: ParagraphId; readonly "off?"?: boolean };
    ":beats/marker-click": { readonly "beat-id": ParagraphId };
  }
}

/**
 * The id of the list's element in the page, and also the name by which scroll effects address it.
 */
export const LIST_ID = "nav-outline";
export const inboxFlag = ":nav-outline/inbox?";
export const rowElementId = (id: ParagraphId): string => `nav-outline-${id}`;

const navOps = (changes: NavOutline) => setKeysAt(navPath, changes);

const isOpenHere = (state: State, id: ParagraphId): boolean =>
  editInfo(state, id)?.["editing-in"] === ":left-sidebar";

/**
 * The beat's editing-in is cleared only if it still names this sidebar; a beat that has since been
 * opened on the board stays open there.
 */
function closeOps(state: State): readonly PathOperation[] {
  const id = state.edit?.["nav-outline"]?.["edit-id"];
  if (!id) return [];
  return [
    ...navOps({ "edit-id": null }),
    ...(isOpenHere(state, id) ? editInfoOps(id, { "editing-in": null }) : []),
  ];
}

function stopEditing(state: State): Effects {
  const id = state.edit?.["nav-outline"]?.["edit-id"];
  // The caret's paragraph, or the one it was in before the focus was lost, so that a click
  // elsewhere still counts as leaving that beat.
  const caretId = focusedId(state) ?? state.edit?.selection?.blurred?.["paragraph-id"];
  const closing = { "apply-ops": closeOps(state) };
  // The caret goes back to the page only if it was in the beat that closes. Otherwise the user is
  // already writing somewhere else, and moving it would tear them away.
  if (!id || id !== caretId || !isOpenHere(state, id)) return closing;
  // In a narrow window the contents take the place of the text.
  return mergeEffects(backToPage(state, isNarrowWindow(state) ? undefined : textBeside(state, id)), closing);
}

handle(":nav-outline/stop-editing-beat", ({ state }) => stopEditing(state));
closeOnEscape("beat", event(":nav-outline/stop-editing-beat"));

// Safe: only the buttons over the contents write there.
const filterOf = (state: State) =>
  shownFilter(accountSetting(state, [":sidebar-nav"]) as ContentsFilter | undefined, state.edit?.draft);

/**
 * Has to yield the rows in the order in which the list draws them, since scrolling goes by index.
 */
function rowsOf(state: State): Ids {
  const { analysis, draft } = state.edit ?? {};
  return shownIds(
    analysis?.["nav-items"],
    analysis?.["nav-items-order"],
    filterOf(state),
    draft?.info?.["excerpt-config"]?.["focus-beat-id"],
  );
}

function scrollToRow(state: State, id: ParagraphId, align?: "center"): Effects {
  const own = rowsOf(state);
  const rows = state.edit?.["bible?"] ? seasonIds(own, boardColumns(state)) : own;
  // A missing id gives -1, so the larger of the two is the place in whichever list has it: -1 and
  // 2 give 2. Only if both are -1 is there nothing to scroll to.
  const index = Math.max(rows.indexOf(id), inboxOrder(state).indexOf(id));
  return index < 0 ? {} : { "scroll-to-index": { id: LIST_ID, index, align } };
}

/**
 * A sidebar without a chosen tab counts as showing the contents, and one that floats over the page
 * doesn't count as standing beside it.
 */
const standsBesidePage = (state: State): boolean =>
  !isFloating(state.edit?.sidebar) &&
  (state.edit?.sidebar?.tab ?? ":nav") === ":nav" &&
  !isNarrowWindow(state);

/** Whether beats have rows to write in. */
const hasRows = (state: State, isInInbox: boolean | undefined): boolean =>
  isInInbox || !filterOf(state)?.["hide-beats?"];

/** Whether the beat is edited in a row, which may be out of sight. */
export const isEditedInContents = (state: State, id: ParagraphId): boolean =>
  state.edit?.["nav-outline"]?.["edit-id"] === id &&
  isOpenHere(state, id) &&
  hasRows(state, inboxOrder(state).includes(id)) &&
  (standsBesidePage(state) || isNarrowWindow(state));

const showingBeats = event(":settings/set", { p: [":sidebar-nav", ":hide-beats?"], v: false });

handle(":nav-outline/select-item", ({ state }, how = {}) => {
  // A paragraph's id leads to the beat it belongs to. Anything that isn't a beat, including no
  // payload at all, ends the editing.
  const beat = paragraphById(state, how["beat-id"] ?? paragraphById(state, how["paragraph-id"])?.["beat-id"]);
  // A copy without the outline has no row to write in.
  if (!isBeat(beat) || hidesOutline(state.edit?.draft?.info?.["excerpt-config"])) return stopEditing(state);
  const { id } = beat;
  // The default covers a missing caret only; a given one is passed on as it is to the board or the
  // row.
  const { caret = { field: ":title", offset: ":end" } } = how;
  // In a wide window only the board lists the beats of a season outline.
  if (state.edit?.["bible?"] && !how["inbox?"] && !isNarrowWindow(state)) {
    const opening = event(":outline/open-card", { "card-id": id, "show-board?": true, caret });
    return { "dispatch-after": [opening] };
  }
  // Used only if open? is given and the contents aren't beside the page. Without open?, the beat
  // is marked as edited but no sidebar or tab is brought forward.
  const opening = isNarrowWindow(state)
    ? event(":ui/set-value", { setting: ":mobile/editor-tab", value: ":contents" })
    : event(":sidebar/open", { tab: ":nav", "pin?": true });
  // The closing operations come first. Going from beat A to B clears A and then sets B; choosing A
  // again clears it and sets it anew, whereas the other order would leave it closed. The inbox
  // flag is set either way, so that the list showing is the one with the beat's row. A read-only
  // draft opens the card but gets no caret.
  return mergeEffects(
    {
      "apply-ops": [
        ...closeOps(state),
        ...navOps({ "edit-id": id, "highlighted-ids": [] }),
        ...editInfoOps(id, { "editing-in": ":left-sidebar" }),
      ],
      "dispatch-after": [
        event(how["inbox?"] ? ":ui/toggle-on" : ":ui/toggle-off", { flag: inboxFlag }),
        ...(how["open?"] && !hasRows(state, how["inbox?"]) ? [showingBeats] : []),
        ...(how["open?"] && !standsBesidePage(state) ? [opening] : []),
        event(":nav-outline/set-focus-id", { "item-id": id }),
      ],
    },
    state.edit?.["readonly?"]
      ? {}
      : {
          ...caretEffects(state, beatsPath, id, caret),
          "focus-field": { "paragraph-id": id, field: caret.field },
        },
  );
});

// A marker on the page can be clicked while the contents are closed, hence open?, which also shows
// hidden beats again.
handle(":beats/marker-click", (_, { "beat-id": id }) => ({
  dispatch: [event(":nav-outline/select-item", { "beat-id": id, "open?": true })],
}));

// Of a burst of requests, as scrolling sends them, only the last one counts.
handle(":nav-outline/set-focus-id", (_, { "item-id": id }) => ({
  "apply-ops": navOps({ "requested-focus-id": id }),
  dispatch: [{ event: event(":nav-outline/-set-focus-id", { "item-id": id }), "delay-ms": 300 }],
}));

handle(":nav-outline/-set-focus-id", ({ state }, { "item-id": id }) => {
  const nav = state.edit?.["nav-outline"];
  // Requests for A, B and C within 300 ms each send a delayed event, but only C still equals the
  // requested id by then. A row that is already marked isn't scrolled to again, unless it is being
  // edited and has to come into view.
  if (id !== nav?.["requested-focus-id"] || (id === nav["nav-focus-id"] && id !== nav["edit-id"])) return;
  return { "apply-ops": navOps({ "nav-focus-id": id }), ...scrollToRow(state, id, "center") };
});

// Sent once the marked row is in the list, which may be after the mark was set and its scroll
// found nothing. No alignment is asked for here.
handle(":nav-outline/show-focused", ({ state }) => {
  const id = state.edit?.["nav-outline"]?.["nav-focus-id"];
  return id ? scrollToRow(state, id) : undefined;
});

handle(":page/top-scene", (_, { "scene-id": id }) =>
  id ? { "apply-ops": navOps({ "focus-scene-id": id }) } : undefined,
);

handle(":nav-outline/restore-mask", ({ state }, payload) => {
  const draft = state.edit?.draft;
  // The item that the account remembers for this draft, used only if neither the excerpt nor the
  // payload names one.
  const remembered = accountSetting(state, [":drafts", draft?.id ?? "", ":mask", ":item-id"]);
  // An excerpt's own beat comes first, so neither an address nor the remembered item can widen or
  // move what the excerpt shows.
  const id = draft?.info?.["excerpt-config"]?.["focus-beat-id"] ?? payload?.["item-id"] ?? remembered;
  if (typeof id !== "string" || !hasScript(state)) return;
  // Safe: any other text finds nothing.
  const item = itemAt(contentsItems(state), id as ParagraphId);
  // The named item may have been deleted since; the draft then opens unmasked.
  if (!item) return;
  return {
    dispatch: [
      event(":page/mask", { "item-id": item.id, "paragraph-ids": item["paragraph-ids"], "load-only?": true }),
    ],
  };
});

// Marks the item with its direct children; null clears the marks.
handle(":nav-outline/highlight-drag-items", ({ state }, { "paragraph-id": id }) => ({
  "apply-ops": navOps({
    "highlighted-ids": id
      ? [id, ...(lookup(state.edit?.analysis?.["nav-items"], id)?.["child-ids"] ?? [])]
      : [],
  }),
}));

handle(":outline/highlight-section", ({ state }, payload) => {
  const { "beat-id": id, "off?": isOff } = payload ?? {};
  const setClass = (ids: Ids, removes: boolean) =>
    event(":paragraphs/set-class", { "paragraph-ids": ids, class: ["focus-highlight"], "remove?": removes });
  const ids = isOff ? [] : sectionIds(state, id);
  // The old ids are read from the state before the operation above replaces them, so the class
  // leaves exactly the paragraphs that had it. It is removed first and added second, so paragraphs
  // in both sections keep it.
  return {
    "apply-ops": [setAt([":edit", ":selection", ":highlighted-pids"], isOff ? null : ids)],
    dispatch: [setClass(state.edit?.selection?.["highlighted-pids"] ?? [], true), setClass(ids, false)],
  };
});

// The two events differ only in the kind they record, and each drop handler below looks for its
// own kind.
handle(":nav-outline/drag", (_, { "paragraph-id": id }) => startDrag({ kind: ":nav-item", ids: [id] }));
handle(":doc-outline/drag", (_, { "paragraph-id": id }) => startDrag({ kind: ":heading", ids: [id] }));

handle(":nav-outline/drag-over", ({ state }, { "target-id": id }) => {
  // Both kinds share this handler, as at most the kind being dragged is found.
  const drag = dragOf(state, ":nav-item") ?? dragOf(state, ":heading");
  const dragged = drag?.ids[0];
  if (!dragged) return;
  // Over nothing or over itself an item has no landing place, and the mark is cleared. Otherwise
  // the mark may go to another row than the one under the pointer, as the landing item decides.
  const item = id && id !== dragged ? landingItem(state, dragged, id, rowsOf(state)) : undefined;
  // Rows compare the drop place with the id they are dragged by, which is the paragraph's while
  // beats are hidden and the item's otherwise.
  const row = drag.kind === ":heading" ? item?.["paragraph-id"] : item?.id;
  return dragOver(state, drag.kind, row ? { at: ":row", id: row } : null);
});

for (const [id, kind] of [
  [":nav-outline/drop", ":nav-item"],
  [":doc-outline/drop", ":heading"],
] as const) {
  // The drag ends in any case. Without a dragged item of this kind the list of operations is
  // empty, so only the drag's state is cleaned up.
  handle(id, ({ state }, { "target-id": target }) => {
    const dragged = dragOf(state, kind)?.ids[0];
    return mergeEffects(
      endDrag,
      outlineEdit(state, dragged ? dropContentsItemOps(state, dragged, target) : []),
    );
  });
}

// Prints the analysed items to the console by title instead of id, and only for an admin, since
// every click in the contents sends this event.
handle(":nav-outline/debug", ({ state }) => {
  if (!state["current-account"]?.["admin?"]) return;
  const analysis = state.edit?.analysis;
  // An id without a paragraph is titled as an empty paragraph would be, so a stale id doesn't
  // break the printout.
  const titles = (ids: Ids = []) => ids.map((id) => paragraphTitleText(paragraphById(state, id) ?? {}));
  const items = (analysis?.["nav-items-order"] ?? []).map((id) => {
    const item = lookup(analysis?.["nav-items"], id);
    return {
      [String(titles([id])[0])]: {
        kind: item?.kind,
        ps: titles(item?.["paragraph-ids"]),
        children: titles(item?.["child-ids"]),
      },
    };
  });
  console.info(items);
});
