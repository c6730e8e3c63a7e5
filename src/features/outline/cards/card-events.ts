/*
 * Handles the events that open, close, reveal and walk through cards, and those that set their
 * assignees, status and colour. Handlers read the state and return effects. Most ways of opening
 * end in openCard, which joins unfolding, focus and scrolling; when another layout must come
 * first, a handler dispatches that change and then the opening again. Two lookups matter
 * throughout: knownCard also finds cards of the season outline, while paragraphById finds those of
 * the document itself, and writing depends on the second.
 */
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import type { Topic } from "@client/core/routes/topics";
import { isNarrowWindow } from "@client/core/state/accessors";
import { editorView, leavingResearch } from "@client/core/state/editor-view";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { clearSelection } from "@client/editing/focus/focus-events";
import { caretEffects, focusedId, focusOps, focusPosition } from "@client/editing/focus/focus-ops";
import type { FocusPosition } from "@client/editing/state";
import { entries, equal, type Keyword, lookup } from "@model/data";
import { type DraftId, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { cardPath, elementLists, isBeat, isElementKind } from "@model/outline/cards";
import {
  beatOrder,
  columnOf,
  type Ids,
  idAfter,
  idBefore,
  inboxOrder,
  isOnBoard,
} from "@model/outline/outline";
import { setCardField } from "../beats/beat-events";
import { hiddenUnder } from "../beats/sub-beat-events";
import { isEditedInContents } from "../contents/contents-events";
import { collapsedFlag, shownLayout } from "../edits";
import { hiddenBeats } from "../queries";
import { boardColumns, knownCard } from "../season/season-state";
import { type EditingArea, editInfo, editInfoOps } from "../state";

type OfCard = { readonly "card-id": ParagraphId };
type OfParagraph = { readonly "paragraph-id": ParagraphId };

/**
 * Merges these events into the shared interface, so that event and handle check names and payloads
 * against it.
 */
declare module "@client/core/loop/events" {
  interface Events {
    /** Puts the caret at the end of its title, unless it has a place of its own. */
    ":outline/open-card": OfCard & {
      /**
       * Counts only where the card may be written in and "no-focus?" is not set; "select-title?"
       * takes precedence over it.
       */
      readonly caret?: FocusPosition;
      readonly "show-board?"?: boolean;
      readonly "no-focus?"?: boolean;
      readonly "select-title?"?: boolean;
    };
    ":board/close-card": OfCard;
    ":board/open-all-beats": null;
    ":outline.board/close-all": null;
    ":outline/scroll-to-card": OfCard;
    /** A card in which one was writing is no longer drawn, or has lost the caret. */
    ":outline/card-left": OfCard;
    /** The window has become narrow or wide. */
    ":outline/fit-window": null;
    ":outline/open-card-note": OfCard;
    ":outline/open-element-card": { readonly id: ParagraphId; readonly caret?: FocusPosition };
    /** Opens a note, beat or story element where it is at home. */
    ":outline/open-item": { readonly id: ParagraphId; readonly "in-script?"?: boolean };
    ":paragraph/set-editing-in": OfParagraph & { readonly "editing-in": EditingArea | null };
    /** To the title of the next card, or the text of the one before. */
    ":cards/focus-neighbour": OfCard & { readonly direction: ":up" | ":down" };
    ":cards/toggle-assignee": OfParagraph & { readonly "assignee-id": string };
    /** Has the service tell somebody of a beat that is theirs now. */
    ":cards/tell-assignee": {
      /**
       * The message carries its own topic and draft, since it may be sent after the state has
       * moved on to another document.
       */
      readonly topic: Topic;
      readonly "draft-id": DraftId | undefined;
      readonly "beat-id": ParagraphId;
      readonly "assignee-id": string;
    };
    ":cards/set-status": OfParagraph & { readonly status: Keyword };
    ":cards/set-color": OfParagraph & { readonly color: Keyword | null };
  }
}

/**
 * The DOM id by which scrolling finds a card, so the drawn card has to use this function too.
 */
export const cardElementId = (id: ParagraphId): string => `b-${id}`;

const openOps = (id: ParagraphId) => editInfoOps(id, { "card-open?": true, "editing-in": ":board" });

/** Unfolds what hides a card: the list of an element; the inbox, the column or the beat above a beat. */
function reveal(state: State, { id, kind }: Paragraph): Effects {
  if (isElementKind(kind))
    return { "dispatch-after": [event(":ui/toggle-off", { flag: collapsedFlag(elementLists[kind]) })] };
  // A beat that is not in the document itself has nothing unfolded for it here.
  if (!isBeat(paragraphById(state, id))) return {};
  if (!isOnBoard(state, id))
    return { "dispatch-after": [event(":board/toggle-inbox-panel", { "open?": true })] };
  const column = columnOf(state, id);
  // Gathers the beats of the column under which this one is folded away. If A hides B and B hides
  // C, revealing C must unfold whichever of them lists C as hidden.
  const hiding = column.filter((other) => hiddenUnder(state, other).includes(id));
  return {
    "apply-ops": [
      ...column.slice(0, 1).flatMap((head) => editInfoOps(head, { "act-minimized?": false })),
      ...hiding.flatMap((other) => editInfoOps(other, { board: {} })),
    ],
  };
}

/** Only the board has an inbox. */
const toInbox = (state: State, { id }: Paragraph): readonly AppEvent[] =>
  editorView(state) === ":treatment" && isBeat(paragraphById(state, id)) && !isOnBoard(state, id)
    ? [event(":outline/show-board")]
    : [];

/**
 * Effects for opening a card, with the caret in it if one is given. In the arc layout it may have
 * to change to the board first; the event is then dispatched again with the same caret, and the
 * second pass does the opening.
 */
function openCard(state: State, card: Paragraph, caret: FocusPosition | undefined): Effects {
  // Without a caret the arc layout has no special part, so opening a card only to show it does not
  // leave that layout.
  const isInArc = caret !== undefined && shownLayout(state) === ":arc" && isBeat(card);
  // There the beats of the board have a field for the title, and no other.
  if (isInArc && !(caret.field === ":title" && isOnBoard(state, card.id))) {
    const opening = event(":outline/open-card", { "card-id": card.id, caret });
    return { "dispatch-after": [event(":outline/show-board"), opening] };
  }
  // Clearing the old selection goes first, and scrolling waits until the card is drawn, since an
  // unfolded card has no element before that.
  return mergeEffects(
    {
      "dispatch-first": [...toInbox(state, card), ...clearSelection(state)],
      "apply-ops": openOps(card.id),
      "when-drawn": [event(":outline/scroll-to-card", { "card-id": card.id })],
    },
    reveal(state, card),
    caret && {
      ...caretEffects(state, cardPath(card), card.id, caret),
      "focus-field": { "paragraph-id": card.id, field: caret.field },
    },
    isInArc ? { "apply-ops": [setAt([":edit", ":outline", ":arc", ":edited-beat"], card.id)] } : {},
  );
}

// Taking "show-board?" out of the rest matters: how is dispatched again below without it, so the
// second pass does not ask for the board once more.
handle(":outline/open-card", ({ state }, { "show-board?": showsBoard, ...how }) => {
  const card = knownCard(state, how["card-id"]);
  if (!card) return;
  // In a narrow window beats open in the contents instead. Notes and story elements go on below.
  if (isNarrowWindow(state) && isBeat(card)) {
    const select = { "beat-id": card.id, "inbox?": !isOnBoard(state, card.id), "open?": true };
    return { "dispatch-after": [event(":nav-outline/select-item", select)] };
  }
  if (showsBoard && shownLayout(state) !== ":columns")
    return { "dispatch-after": [event(":outline/show-board"), event(":outline/open-card", how)] };
  // The comparison is by identity: the known card must be the very paragraph of the document. A
  // beat that only the season outline has, or a differing version of it, opens without a caret, as
  // does any card for a reader.
  const isWritten =
    paragraphById(state, card.id) === card && state.topic?.[0] === ":drafts" && !state.edit?.["readonly?"];
  // To select the title, the range starts at 0 and spans its length: "Rain" gives offset 0 and
  // length 4. A card without a title gets length 0.
  const caret: FocusPosition = how["select-title?"]
    ? { field: ":title", offset: 0, length: card.title?.t.length ?? 0 }
    : (how.caret ?? { field: ":title", offset: ":end" });
  return openCard(state, card, isWritten && !how["no-focus?"] ? caret : undefined);
});

afterChangesOf([[":env-info", ":window", ":narrow?"]], event(":outline/fit-window"));

// In a narrow window beats are in the contents alone. Whoever writes in one goes on there, and back on the board.
handle(":outline/fit-window", ({ state }) => {
  const beat = paragraphById(state, focusedId(state));
  // A dialog with the card stays open.
  if (!isBeat(beat) || editInfo(state, beat.id)?.["editing-in"] === ":image-modal") return;
  // Read before anything moves, so the writer keeps the same place in the text on either side of
  // the change.
  const caret = focusPosition(state, beat.id);
  // A shown layout means that there is a board to go on in; otherwise the beat is selected in the
  // contents.
  if (shownLayout(state)) return openCard(state, beat, caret);
  const select = { "beat-id": beat.id, "inbox?": !isOnBoard(state, beat.id), "open?": true, caret };
  return { "dispatch-after": [event(":nav-outline/select-item", select)] };
});

// A co-writer may have dragged it into the closed inbox, or below a folded one. Its writer goes on there.
handle(":outline/card-left", ({ state }, { "card-id": id }) => {
  const beat = paragraphById(state, id);
  const view = editorView(state);
  // If the focus has moved to another card in the meantime, nothing is brought back.
  if (id !== focusedId(state) || !isBeat(beat)) return;
  // Beside the script the beat was being edited in the contents, so it is selected there again
  // rather than opened on the board.
  if (view === ":script" && isEditedInContents(state, id)) {
    const place = { "beat-id": id, "inbox?": !isOnBoard(state, id), caret: focusPosition(state, id) };
    return { "dispatch-after": [event(":nav-outline/select-item", place)] };
  }
  return view === ":board" || view === ":treatment"
    ? openCard(state, beat, focusPosition(state, id))
    : undefined;
});

/**
 * The focus is dropped only if it is in one of the closed cards; a caret elsewhere stays where it
 * is.
 */
const closeOps = (state: State, ids: Ids) => [
  ...ids.flatMap((id) => editInfoOps(id, { "card-open?": false, "editing-in": null })),
  ...(ids.some((id) => id === focusedId(state)) ? focusOps(state, null, null) : []),
];

handle(":board/close-card", ({ state }, { "card-id": id }) => ({ "apply-ops": closeOps(state, [id]) }));

// Goes through the columns of the board, which include those of the episodes. A synopsis of
// nothing but spaces is trimmed to an empty string and does not count.
handle(":board/open-all-beats", ({ state }) => ({
  "apply-ops": boardColumns(state)
    .flatMap((column) => column["beat-ids"])
    .flatMap((id) => (knownCard(state, id)?.content?.t.trim() ? openOps(id) : [])),
}));

handle(":outline.board/close-all", ({ state }) => {
  // Open story elements are left alone, as only beats pass the second condition.
  const open = Array.from(entries(state.edit?.paragraphs)).flatMap(([id, info]) =>
    info["card-open?"] && isBeat(knownCard(state, id)) ? [id] : [],
  );
  return { "apply-ops": closeOps(state, open) };
});

// With "nearest" a card that is already in full view does not move, and another moves no further
// than needed.
handle(":outline/scroll-to-card", (_, { "card-id": id }) => ({
  dom: [
    {
      id: cardElementId(id),
      "with-element": (element) => element.scrollIntoView({ block: "nearest", inline: "nearest" }),
    },
  ],
}));

// An editor sends this each time it gets the focus, so an unchanged area returns no effects at
// all.
handle(":paragraph/set-editing-in", ({ state }, { "paragraph-id": id, "editing-in": area }) =>
  editInfo(state, id)?.["editing-in"] === area
    ? undefined
    : { "apply-ops": editInfoOps(id, { "editing-in": area }) },
);

/**
 * The cards among which up and down move, in order: those of the same list for an element, the
 * inbox for a beat in it, and otherwise the beats of the board.
 */
function cardsAround(state: State, card: Paragraph): Ids {
  // One that is shown as the season outline has it can only be read.
  if (!isBeat(card))
    return orderIds(state, cardPath(card)).filter((id) => knownCard(state, id) === paragraphById(state, id));
  if (!isOnBoard(state, card.id)) return inboxOrder(state);
  // Beats folded under others are left out, so the caret does not land in a card that is not
  // drawn.
  const hidden = new Set(hiddenBeats(state.edit?.paragraphs, state.document));
  return beatOrder(state).filter((id) => !hidden.has(id));
}

handle(":cards/focus-neighbour", ({ state }, { "card-id": id, direction }) => {
  const card = paragraphById(state, id);
  if (!card) return;
  const next = paragraphById(state, (direction === ":up" ? idBefore : idAfter)(cardsAround(state, card), id));
  // At either end of the order there is no neighbour, and the caret stays put.
  if (!next) return;
  const area = editInfo(state, id)?.["editing-in"];
  // When writing in the contents one stays there. The neighbour comes from the same order as the
  // card, so asking whether the card is in the inbox answers for both.
  if (area === ":left-sidebar") {
    const select = { "beat-id": next.id, "inbox?": !isOnBoard(state, id), "open?": true };
    return { "dispatch-after": [event(":nav-outline/select-item", select)] };
  }
  // Other areas have no neighbours to walk to, and in the arc layout beats are left out while
  // story elements still work.
  if (area !== ":board" || (isBeat(next) && shownLayout(state) === ":arc")) return;
  // The title of a document's column has no text under it.
  const hasText = !(state["env-info"]?.app === "plumetta" && columnOf(state, next.id)[0] === next.id);
  // Down leads to the end of the next title, up to the end of the text before. In a document whose
  // column holds a head and then B, going up from B ends in the title of the head, as that has no
  // text.
  return openCard(state, next, {
    field: direction === ":up" && hasText ? ":content" : ":title",
    offset: ":end",
  });
});

handle(":outline/open-card-note", ({ state }, { "card-id": id }) => {
  // The id alone is not enough: if the note is not known, the card is treated as having none.
  const noteId = knownCard(state, id)?.["note-id"];
  if (noteId && knownCard(state, noteId)) return { dispatch: [event(":notes/select", { id: noteId })] };
  // A note can be created only for a card of this document, and not by a reader. Otherwise the
  // card itself is opened.
  const mayCreate = paragraphById(state, id) && !state.edit?.["readonly?"];
  return {
    dispatch: [
      mayCreate
        ? event(":notes/create", { "card-id": id, focus: ":content" })
        : event(":outline/open-item", { id }),
    ],
  };
});

handle(":outline/open-element-card", ({ state }, { id, caret }) => {
  // The sidebar must open on its tab before the card in it is asked for. The caret is added only
  // if there is one, and without it the card uses its default.
  const opening = [
    event(":sidebar-right/open", { tab: ":story-elements" }),
    event(":outline/open-card", { "card-id": id, ...(caret && { caret }) }),
  ];
  // A note that is being developed has no such sidebar beside it. The text that comes back takes the caret first.
  return editorView(state) === ":research"
    ? { dispatch: [leavingResearch(state)], "when-drawn": opening }
    : { dispatch: opening };
});

handle(":outline/open-item", ({ state }, { id, "in-script?": isInScript }) => {
  const item = knownCard(state, id);
  // Beats come first, then story elements, then notes. An id that is not known matches none of
  // them and opens nothing.
  if (isBeat(item)) {
    const open = isInScript
      ? event(":outline/jump-to-beat-in-script", { "beat-id": id })
      : event(":outline/open-card", { "card-id": id, "show-board?": true });
    return { dispatch: [open] };
  }
  if (isElementKind(item?.kind)) return { dispatch: [event(":outline/open-element-card", { id })] };
  return { dispatch: eventList(item?.kind === ":document/note" && event(":notes/select", { id })) };
});

handle(":cards/toggle-assignee", ({ state }, { "paragraph-id": id, "assignee-id": accountId }) => {
  const beat = paragraphById(state, id);
  if (!beat) return;
  // Whether this adds or removes follows from the current entry: an assignee who is there is taken
  // off, one who is not is put on.
  const isAdded = !lookup(beat.assignees, accountId);
  const setting = setCardField(state, id, [":assignees", accountId], isAdded);
  // Taking somebody off tells nobody, and without a topic there is no document to name in the
  // message.
  if (!isAdded || !state.topic) return setting;
  const tell = event(":cards/tell-assignee", {
    topic: state.topic,
    "beat-id": id,
    "draft-id": state.edit?.draft?.id,
    "assignee-id": accountId,
  });
  // If somebody is added, removed and added again before everything is sent, an equal message is
  // already waiting, and the card is set without queuing a second one.
  if (state.edit?.["when-all-sent"]?.some(({ then }) => equal(then, tell))) return setting;
  // Without a line the message would be lost, and the beat come later.
  return mergeEffects(setting, {
    "dispatch-after": [event(":when-all-sent", { then: tell, "on-stored-work": tell })],
  });
});

handle(":cards/tell-assignee", ({ state }, told) => {
  // Checked again when the message is due, because the assignee may have been removed while it
  // waited; then nothing is sent.
  const isStillTheirs = lookup(paragraphById(state, told["beat-id"])?.assignees, told["assignee-id"]);
  return isStillTheirs ? { backend: [[":drafts/add-beat-assignee", told]] } : undefined;
});

handle(":cards/set-status", ({ state }, { "paragraph-id": id, status }) =>
  setCardField(state, id, ":status", status),
);
handle(":cards/set-color", ({ state }, { "paragraph-id": id, color }) =>
  setCardField(state, id, ":color", color),
);
