// Where an undo or a redo leads: nobody shall wonder what has changed.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, type Events, event, handle } from "@client/core/loop/events";
import { isNarrowWindow, uiSetting } from "@client/core/state/accessors";
import { type EditorView, editorView } from "@client/core/state/editor-view";
import { isHidden } from "@client/core/state/page-mask";
import type { State } from "@client/core/state/state";
import { shownTranslationId } from "@client/core/state/translation-mode";
import type { UndoEntry } from "@client/core/state/undo-steps";
import { backToText, holdsCards, isInCardBesidePage } from "@client/editing/focus/back-to-text";
import { currentOrder, focusedId, isBehindView } from "@client/editing/focus/focus-ops";
import { openingEvents } from "@client/editing/focus/holders";
import { holdsTexts, isTranslation, orderHolding, type Place } from "@client/editing/focus/text-place";
import { isJoinable } from "@client/editing/paragraphs/remove-events";
import { scrollEvent } from "@client/selection/span";
import { entries, equal, indexOfId, lookup, setIn } from "@model/data";
import { containerKind } from "@model/document/containers";
import { childOrder, mainOrder, type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { isRichText, type ParagraphId } from "@model/document/rich-text";
import { notesPath } from "@model/notes/note-ops";
import { opOrderPath } from "@model/operations/applying/document-operations";
import { cursor } from "@model/operations/cursor";
import { isMarkChange } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";
import { beatsPath, isBeat, isElementKind } from "@model/outline/cards";
import { cardTypedIn } from "@model/outline/namesakes";
import { isOnBoard } from "@model/outline/outline";

declare module "@client/core/loop/events" {
  interface Events {
    /** Puts the caret where a step was undone or redone, unless that is out of sight. */
    ":undo/focus": Events[":focus/set"] & { readonly "paragraph-id": ParagraphId };
  }
}

function caretAfter(operation: DocumentOperation) {
  const [kind, params] = operation;
  if (kind === ":remove-paragraphs-after") {
    const { "after-paragraph-id": before } = params;
    const path = opOrderPath(params);
    const owner = !before && path[1] === ":paragraphs" ? String(path[2]) : undefined;
    // Before the first line of a note stands its title.
    if (owner && equal(path, childOrder(owner)))
      return { "paragraph-id": owner, field: ":title" as const, offset: ":end" as const };
    return { "paragraph-id": before, "order-path": path, offset: ":end" as const };
  }
  if (kind === ":set-fields") return { "paragraph-id": params["paragraph-id"], offset: ":end" as const };
  const at = cursor(operation);
  if (!at || !("offset" in at)) return undefined;
  const { path: _, ...place } = at;
  return place;
}

/** Which translation the operation writes in that isn't shown: it stands beside the text only in its own mode. */
function hiddenTranslation(state: State, [kind, params]: DocumentOperation): string | undefined {
  const [key, id] = kind === ":change-content" ? fieldPath(params.field) : [];
  return key === ":translations" && id !== shownTranslationId(state) ? String(id) : undefined;
}

/**
 * A translation that isn't shown takes no caret. Alternates and translations take none that only follow their line. Of a
 * dual dialogue and its speeches, the caret goes into what has come for the other.
 */
function isUnseen(state: State, operation: DocumentOperation): boolean {
  const [kind, params] = operation;
  if (kind === ":remove-paragraphs-after") return Boolean(params["dual-texts"]);
  if (kind === ":paragraphs/move") return params["to-path"]?.at(-1) === ":alts";
  if (kind === ":change-content" && params["other-id"])
    return isTranslation(params) || paragraphById(state, params["paragraph-id"])?.["parent-id"] !== undefined;
  return hiddenTranslation(state, operation) !== undefined;
}

/** No words come or go with it, such as the numbers of all scenes. */
const isSetting = ([kind, params]: DocumentOperation): boolean =>
  kind === ":set-fields" && !Array.from(entries(params.to)).some(([, value]) => isRichText(value));

/** Whether an empty line comes or goes right above the caret, which shows that without moving. */
function isAboveCaret(state: State, [kind, params]: DocumentOperation): boolean {
  if (kind !== ":insert-paragraphs-after" && kind !== ":remove-paragraphs-after") return false;
  const { paragraphs, "after-paragraph-id": above } = params;
  const ids = orderIds(state, opOrderPath(params));
  const own = new Set(paragraphs.map(({ id }) => id));
  const below = ids.slice(above ? indexOfId(ids, above) + 1 : 0).find((id) => !own.has(id));
  return below === focusedId(state) && paragraphs.every((line) => isJoinable(line) && !line.content?.t);
}

/**
 * The last place where words come or go, unless that goes as well. When the caret's own goes, the one that it had beside the
 * page before.
 */
function lastPlace(
  state: State,
  operations: OperationList,
  before: UndoEntry["beside-page"],
): Events[":undo/focus"] | undefined {
  const removed = (operation: DocumentOperation) =>
    operation[0] === ":remove-paragraphs-after" ? operation[1].paragraphs.map(({ id }) => id) : [];
  const way = operations.flatMap(removed).includes(focusedId(state) ?? "") ? before : undefined;
  const gone = new Set<ParagraphId>();
  const hasOwnText = operations.some(([, params]) => !params["everywhere?"]);
  const cards = operations.flatMap((operation) => cardTypedIn(operation) ?? []);
  const emptied = operations.flatMap(([, params]) => ("other-id" in params && params["paragraph-id"]) || []);
  for (const operation of operations.toReversed()) {
    const ids = removed(operation);
    const isBeside = way && ids.length > 0;
    // A text may only have the same letters as the one that was written, such as the heading of a card.
    const { "beat-id": card } =
      (operation[0] === ":change-content" && paragraphById(state, operation[1]["paragraph-id"])) || {};
    const isAlong = (hasOwnText && operation[1]["everywhere?"]) || (card && cards.includes(card));
    // Where they have gone to, the words of such a line are seen.
    const isEmptied = ids.length > 0 && ids.every((each) => emptied.includes(each));
    const isSeen = isSetting(operation) || isAlong || isEmptied || isAboveCaret(state, operation);
    const isPlace = !(isSeen || isBeside || isUnseen(state, operation));
    const place = isPlace ? caretAfter(operation) : undefined;
    const id = place?.["paragraph-id"];
    if (id && !gone.has(id)) return { ...place, "paragraph-id": id };
    for (const each of ids) gone.add(each);
  }
  return way;
}

const isMarking = ([kind, params]: DocumentOperation): boolean =>
  kind === ":change-content" && params.change.every(isMarkChange);

/** Opens what holds the text, with the caret there. `view` is the one that shows by then. */
function reopening(
  state: State,
  { "paragraph-id": id, field, offset }: Place,
  view: EditorView | undefined,
): readonly AppEvent[] {
  const paragraph = paragraphById(state, id);
  const order = paragraph?.["parent-id"] && orderHolding(state, id);
  if (order) return openingEvents(state, order);
  const caret = { field, offset };
  if (isElementKind(paragraph?.kind)) return [event(":outline/open-element-card", { id, caret })];
  if (!isBeat(paragraph)) return [];
  if (showsBeats(view)) return [event(":outline/open-card", { "card-id": id, caret })];
  const row = { "beat-id": id, "inbox?": !isOnBoard(state, id), "open?": true, caret };
  return [event(":nav-outline/select-item", row)];
}

/** A card beside the text may be closed. */
function isCardBeside(state: State, id: ParagraphId, view: EditorView | undefined): boolean {
  const card = paragraphById(state, id);
  return id !== focusedId(state) && (isElementKind(card?.kind) || (isBeat(card) && view === ":script"));
}

/** Who set something in a single line of the text is shown it, and goes on writing where the caret is. */
function showingLine(state: State, operations: OperationList): readonly AppEvent[] {
  const [id, ...others] = new Set(
    operations.map((operation) =>
      operation[0] === ":set-fields" && isSetting(operation) ? operation[1]["paragraph-id"] : undefined,
    ),
  );
  const isOneLine = id && others.length === 0 && indexOfId(orderIds(state), id) >= 0;
  if (!isOneLine || isHidden(state, id) || id === focusedId(state)) return [];
  const line = { "paragraph-id": id, "order-path": mainOrder };
  return [event(":focus/scroll-to", { ...line, "behind?": true, "highlight?": true })];
}

/** At once, so that the next key finds the caret where the step was. */
function focusEvents(
  state: State,
  operations: OperationList,
  before: UndoEntry["beside-page"],
  view: EditorView | undefined,
): readonly AppEvent[] {
  const found = lastPlace(state, operations, before);
  if (!found) return showingLine(state, operations);
  const selected = state.edit?.selection?.selected;
  const isInSelection = (operation: DocumentOperation) =>
    operation[0] === ":change-content" && lookup(selected, operation[1]["paragraph-id"]);
  // Several lines stay selected for further marks.
  if (selected && operations.every((each) => isMarking(each) && isInSelection(each)))
    return [scrollEvent(found["paragraph-id"], currentOrder(state))];
  const { offset, length = 0, ...place } = found;
  // What was done everywhere at once leads to no card.
  const isTyped = typeof offset === "number" && operations.some(([, params]) => !params["everywhere?"]);
  if (isTyped && isCardBeside(state, place["paragraph-id"], view))
    return reopening(state, { ...place, offset: offset + length }, view);
  // Words are selected again when only their marks have changed. Else the next letter would take their place.
  const isSelected = typeof offset !== "number" || operations.every(isMarking);
  const range = isSelected ? { offset, length } : { offset: offset + length };
  const scroll = { "scroll?": true, "scroll-mode": ":conservatively" } as const;
  const opening = before && found === before ? reopening(state, before, view) : [];
  return [...opening, event(":undo/focus", { ...place, ...range, ...scroll })];
}

const showsBeats = (view: EditorView | undefined): boolean => view === ":board" || view === ":treatment";

/** The story arc has no text of its own; only a note beside it may have the caret. */
const showsArc = (state: State): boolean =>
  editorView(state) === ":board" && uiSetting(state, ":board-layout") === ":arc";

handle(":undo/focus", ({ state }, place) => {
  if (showsArc(state) && !focusedId(state)) return;
  const { "paragraph-id": id, field, offset, "order-path": named } = place;
  // There one beat at a time has a field, for its title. Its writer goes on in that.
  const isInArc = id === focusedId(state) && field === ":title";
  if (showsArc(state) && isBeat(paragraphById(state, id)) && !isInArc) return;
  // Text outside the section that the page shows leaves the caret where it is. Beside the page a card may be closed.
  if (isHidden(state, id) || (holdsCards(named) && editorView(state) === ":script")) return;
  const isIn = (order: OrderPath) => orderIds(state, order).includes(id);
  const order = [mainOrder, currentOrder(state)].find(isIn) ?? orderHolding(state, id) ?? named;
  // Behind the board the next key would change a line that nobody sees.
  if (isBehindView(state, order)) return;
  // What was only moved or coloured stays closed, and who names an act above a card goes on there.
  if (!order || (!field && !named && [beatsPath, notesPath].some((own) => equal(own, order)))) return;
  // A record beside the text, such as a breakdown element or a shot, has no place for a caret.
  const isOpenCard =
    equal(order, currentOrder(state)) || (equal(order, beatsPath) && showsBeats(editorView(state)));
  if (!(holdsTexts(order) || holdsCards(named) || isOpenCard)) return;
  const opening = openingEvents(state, order, id);
  // No typed word comes or goes unseen. But a whole line that goes to the stash or an alternate leaves the caret behind.
  const isWritten = typeof offset === "number" || containerKind(state, order) === ":note";
  if (opening.length > 0 && !isWritten) return;
  return { "dispatch-after": [...opening, event(":focus/set", { ...place, "order-path": order })] };
});

/** A step can take away the stash item or the card that the writer is in; writing then goes on in the text. */
const toTextEvents = (state: State): readonly AppEvent[] =>
  state.edit?.tfm?.stash || isInCardBesidePage(state) ? [backToText(state)] : [];

/** Back to where the step was made, or words would come and go that nobody sees. */
function wayBack(state: State, made: EditorView | undefined): readonly AppEvent[] {
  const shown = editorView(state);
  if (!made || !shown || made === shown || (showsBeats(made) && showsBeats(shown))) return [];
  // The page goes to the step, and not to where it was left.
  return [event(":nav-bar/set-view", { view: made, "keep-scroll?": true })];
}

/**
 * The same for a step in a translation that has been closed since, with the state as it is there. In a small window none
 * has room.
 */
function wayToTranslation(state: State, operations: OperationList) {
  const [id, ...others] = new Set(operations.map((operation) => hiddenTranslation(state, operation)));
  if (!id || others.length > 0 || isNarrowWindow(state) || !lookup(state.document?.translations, id))
    return undefined;
  const isOpen = state.edit?.["translation-mode"]?.["open?"];
  return {
    way: [
      ...(isOpen ? [] : [event(":translation-mode/toggle", {})]),
      event(":translation-mode/load-translation", { "translation-id": id }),
    ],
    there: setIn(state, [":edit", ":translation-mode", ":translation-id"], id),
  };
}

/**
 * Leads to where the step was made, and puts the caret where it was undone. `before` is the one that the step has found
 * beside the page.
 */
export function toStepEffects(
  state: State,
  operations: OperationList,
  view: EditorView | undefined,
  before: UndoEntry["beside-page"],
): Effects {
  const translation = wayToTranslation(state, operations);
  const back = wayBack(state, view);
  const way = [...back, ...(translation?.way ?? [])];
  const shown = back.length > 0 ? view : editorView(state);
  const focus = state.edit?.selection?.["selecting?"]
    ? []
    : focusEvents(translation?.there ?? state, operations, before, shown);
  return {
    dispatch: [...way, ...(way.length > 0 ? [] : focus), ...toTextEvents(state)],
    // A view that opens takes the caret away first.
    "when-drawn": way.length > 0 ? focus : [],
  };
}
