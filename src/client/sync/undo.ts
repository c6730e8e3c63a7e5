import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { refusalOf } from "@client/core/loop/guards";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isMergeTopic, isNarrowWindow, isUiToggled, uiSetting } from "@client/core/state/accessors";
import { type EditorView, editorView } from "@client/core/state/editor-view";
import { isHidden } from "@client/core/state/page-mask";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { shownTranslationId } from "@client/core/state/translation-mode";
import { growStepsWith, type StackKey, type UndoEntry, undoPushOp } from "@client/core/state/undo-steps";
import { backToText, holdsCards, isInCardBesidePage } from "@client/editing/focus/back-to-text";
import { currentOrder, focusedId } from "@client/editing/focus/focus-ops";
import { openingEvents } from "@client/editing/focus/holders";
import { holdsTexts, orderHolding, type Place, placeAfter } from "@client/editing/focus/text-place";
import { entries, equal, has, lookup, setIn } from "@model/data";
import { containerKind } from "@model/document/containers";
import { childOrder, mainOrder, type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { isRichText, type ParagraphId } from "@model/document/rich-text";
import { notesPath } from "@model/notes/note-ops";
import { undoneWithFootnotes } from "@model/notes/returning-footnotes";
import { opOrderPath } from "@model/operations/applying/document-operations";
import { cursor } from "@model/operations/cursor";
import { isMarkChange } from "@model/operations/text/text-change";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";
import { stepDoneNow, type Undoing, undoStep } from "@model/operations/undoing/undo";
import { beatsPath, isBeat, isElementKind } from "@model/outline/cards";
import { cardTypedIn, undoneWithNames, withWrittenTitles } from "@model/outline/namesakes";
import { isOnBoard } from "@model/outline/outline";
import { undoneOnSuccessors } from "@model/schedule/operations/carry-over";
import { keepLastLine } from "./last-line";
import { eventOf, MOST_SINGLE_EVENTS, withFlag } from "./remote-events";

declare module "@client/core/loop/events" {
  interface Events {
    ":undo": null;
    ":redo": null;
    /** The next undo means this, and must not take back a sentence instead. */
    ":undo/title-page-changed": null;
    /** Puts the caret where a step was undone or redone, unless that is out of sight. */
    ":undo/focus": Events[":focus/set"] & { readonly "paragraph-id": ParagraphId };
  }
}

growStepsWith(stepDoneNow);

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
 * A translation that isn't shown takes no caret. Alternates take none that only follow their line. Of a dual dialogue and
 * its speeches, the caret goes into what has come for the other.
 */
function isUnseen(state: State, operation: DocumentOperation): boolean {
  const [kind, params] = operation;
  if (kind === ":remove-paragraphs-after") return Boolean(params["dual-texts"]);
  if (kind === ":paragraphs/move") return params["to-path"]?.at(-1) === ":alts";
  if (kind === ":set-fields") return has(params.to, ":parent-id");
  if (kind === ":change-content" && params["other-id"])
    return paragraphById(state, params["paragraph-id"])?.["parent-id"] !== undefined;
  return hiddenTranslation(state, operation) !== undefined;
}

/** The last place that the operations name and leave; when they take the caret's, the one that it had beside the page before. */
function lastPlace(
  state: State,
  operations: OperationList,
  before: UndoEntry["beside-page"],
): Events[":undo/focus"] | undefined {
  const removed = (operation: DocumentOperation) =>
    operation[0] === ":remove-paragraphs-after" ? operation[1].paragraphs.map(({ id }) => id) : [];
  const way = operations.flatMap(removed).includes(focusedId(state) ?? "") ? before : undefined;
  const gone = new Set<ParagraphId>();
  const comesOrGoes = operations.some(([kind]) => /^:(insert|remove)-paragraphs-after$/.test(kind));
  const hasOwnText = operations.some(([, params]) => !params["everywhere?"]);
  const cards = operations.flatMap((operation) => cardTypedIn(operation) ?? []);
  for (const operation of operations.toReversed()) {
    const ids = removed(operation);
    // What only points to something that comes or goes is no place of the step, nor is what stood beside that.
    const isLink = operation[0] === ":set-fields" && comesOrGoes;
    const isBeside = way && ids.length > 0;
    // Nor is a text that only had the same letters as the one that was written, such as the heading of a card.
    const { "beat-id": card } =
      (operation[0] === ":change-content" && paragraphById(state, operation[1]["paragraph-id"])) || {};
    const isAlong = (hasOwnText && operation[1]["everywhere?"]) || (card && cards.includes(card));
    const isPlace = !(isLink || isBeside || isAlong || isUnseen(state, operation));
    const place = isPlace ? caretAfter(operation) : undefined;
    const id = place?.["paragraph-id"];
    if (id && !gone.has(id)) return { ...place, "paragraph-id": id };
    for (const each of ids) gone.add(each);
  }
  return way;
}

const isMarking = ([kind, params]: DocumentOperation): boolean =>
  kind === ":change-content" && params.change.every(isMarkChange);

/** No words come or go with it, such as the numbers of all scenes. */
const isSetting = ([kind, params]: DocumentOperation): boolean =>
  kind === ":set-fields" && !Array.from(entries(params.to)).some(([, value]) => isRichText(value));

/** The step's own panel may have taken the place of that in which one was writing before. */
function reopening(state: State, { "paragraph-id": id, field, offset }: Place): readonly AppEvent[] {
  const paragraph = paragraphById(state, id);
  const order = paragraph?.["parent-id"] && orderHolding(state, id);
  if (order) return openingEvents(state, order);
  const caret = { field, offset };
  if (isElementKind(paragraph?.kind)) return [event(":outline/open-element-card", { id, caret })];
  if (!isBeat(paragraph)) return [];
  if (editorView(state) !== ":script") return [event(":outline/open-card", { "card-id": id, caret })];
  const row = { "beat-id": id, "inbox?": !isOnBoard(state, id), caret };
  return [event(":nav-outline/select-item", row)];
}

/** At once, so that the next key finds the caret where the step was. */
function focusEvents(
  state: State,
  operations: OperationList,
  before: UndoEntry["beside-page"],
): readonly AppEvent[] {
  const found = operations.every(isSetting) ? undefined : lastPlace(state, operations, before);
  if (!found) return [];
  const { offset, length = 0, ...place } = found;
  // Words are selected again when only their marks have changed. Else the next letter would take their place.
  const isSelected = typeof offset !== "number" || operations.every(isMarking);
  const range = isSelected ? { offset, length } : { offset: offset + length };
  const scroll = { "scroll?": true, "scroll-mode": ":conservatively" } as const;
  const opening = before && found === before ? reopening(state, before) : [];
  return [...opening, event(":undo/focus", { ...place, ...range, ...scroll })];
}

const showsBeats = (view: EditorView | undefined): boolean => view === ":board" || view === ":treatment";

/** The story arc has no text of its own; only a note beside it may have the caret. */
const showsArc = (state: State): boolean =>
  isUiToggled(state, ":outline/board?") && uiSetting(state, ":board-layout") === ":arc";

handle(":undo/focus", ({ state }, place) => {
  if (showsArc(state) && !focusedId(state)) return;
  const { "paragraph-id": id, field, offset, "order-path": named } = place;
  // Text outside the section that the page shows leaves the caret where it is. Beside the page a card may be closed.
  if (isHidden(state, id) || (holdsCards(named) && editorView(state) === ":script")) return;
  const isIn = (order: OrderPath) => orderIds(state, order).includes(id);
  const order = [mainOrder, currentOrder(state)].find(isIn) ?? orderHolding(state, id) ?? named;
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
  const toPage = made === ":script" ? [event(":outline/hide-board", { "keep-scroll?": true })] : [];
  return [...toPage, event(":nav-bar/set-view", { view: made })];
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

const undoEvents = (ops: OperationList): readonly AppEvent[] =>
  ops.length > MOST_SINGLE_EVENTS
    ? [event(":apply-undo-ops", { ops, "undo?": true })]
    : ops.map(
        (operation) =>
          eventOf(withFlag(operation, "undo?")) ??
          event(":apply-undo-ops", { ops: [operation], "undo?": true }),
      );

/** Why nothing has changed. */
function notUndone({ text }: HandlerContext, entry: UndoEntry, waits: boolean): AppEvent {
  const overtaken = text("undo/overtaken", "Others have worked on this since, so it stays as it is.");
  return event(":notifications/show", {
    "notification-id": "not-undone",
    kind: ":info",
    message: entry["title-page?"]
      ? text("undo/title-page", "The title page can't be undone. The next undo is one in the text.")
      : waits
        ? `${overtaken} ${text("undo/goes-on", "The next undo means what you did before.")}`
        : overtaken,
    "disappear-after": 5000,
  });
}

handle(":undo/title-page-changed", ({ state }) =>
  state.edit?.history?.undos?.at(-1)?.["title-page?"]
    ? undefined
    : { "apply-ops": [undoPushOp(":undos", { change: [], "title-page?": true })] },
);

function undoOrRedo(context: HandlerContext, stack: StackKey): Effects | undefined {
  const { state } = context;
  const steps = (stack === ":undos" ? state.edit?.history?.undos : state.edit?.history?.redos) ?? [];
  const entry = steps.at(-1);
  const workplace = state.edit?.history?.workplace;
  // Nobody would see what changes behind an open dialog.
  if (!entry || (workplace && workplace !== entry.workplace)) return undefined;
  const path = [":edit", ":history", stack] as const;
  const pop: PathOperation = { p: path, pop: true };

  let undoing: Undoing;
  try {
    const since = withWrittenTitles(state, (entry["remote-opss"] ?? []).flat());
    undoing = undoneOnSuccessors(state, entry.change, since, undoStep(state, entry.change, since));
    undoing = undoneWithFootnotes(state, undoing, since);
    if (!isMergeTopic(state)) undoing = undoneWithNames(state, undoing, entry.change);
  } catch (error) {
    const message = context.text("undo/conflict", "Undo conflict with collaborative edits");
    return {
      "apply-ops": [pop],
      "error-tracker": {
        "error-obj": error,
        "error-msg": "undo-error",
        "remote-opss": entry["remote-opss"],
        ops: entry.change,
      },
      dispatch: [event(":notifications/show", { kind: ":error", message, "report?": true })],
    };
  }
  const { operations, remote } = undoing;
  // A step that isn't undone stays where it is.
  const refusal = refusalOf(context, operations);
  if (refusal) return refusal;
  const below = steps.length - 2;
  const moves: PathOperation[] = [pop];
  if (below >= 0 && remote.length > 0) moves.push({ p: [...path, below, ":remote-opss"], push: remote });
  // Nothing of this step can be taken back, and a press means no other one. It waits, since a line that a co-writer has
  // cut may come back; whoever presses again means the newest one before it of which something is left. What can't be
  // redone is there again, or gone.
  if (operations.length === 0) {
    if (entry["told?"] && !entry["title-page?"]) {
      if (below >= 0) moves.push(setAt([...path, below, ":told?"], true));
      return { "apply-ops": moves, "dispatch-after": [context.event] };
    }
    const waits = stack === ":undos" && !entry["title-page?"];
    return {
      "apply-ops": waits ? [setAt([...path, steps.length - 1, ":told?"], true)] : moves,
      dispatch: [notUndone(context, entry, waits)],
    };
  }
  const before = remote.reduce<UndoEntry["beside-page"]>(
    (place, operation) => place && placeAfter(() => state, place, operation, false),
    entry["beside-page"],
  );
  const other = stack === ":undos" ? ":redos" : ":undos";
  const applyOps = [
    ...moves,
    undoPushOp(other, {
      change: operations,
      view: entry.view,
      workplace: entry.workplace,
      "beside-page": before,
    }),
  ];
  const translation = wayToTranslation(state, operations);
  const way = [...wayBack(state, entry.view), ...(translation?.way ?? [])];
  // The rows of a schedule are no text, so no caret goes to them.
  if (state.document?.schedule)
    return {
      "apply-ops": applyOps,
      "dispatch-after": [event(":apply-undo-ops", { ops: operations, "undo?": true })],
    };
  const focus = state.edit?.selection?.["selecting?"]
    ? []
    : focusEvents(translation?.there ?? state, operations, before);
  return {
    "apply-ops": applyOps,
    "dispatch-after": undoEvents(operations),
    dispatch: [...way, ...(way.length > 0 ? [] : focus), ...toTextEvents(state), keepLastLine],
    // A view that opens takes the caret away first.
    "when-drawn": way.length > 0 ? focus : [],
  };
}

// Undoing a cut brings its paragraphs back, so they no longer wait to be pasted.
handle(":undo", (context) =>
  mergeEffects(undoOrRedo(context, ":undos"), {
    dispatch: context.state.edit?.clipboard?.["cut?"] ? [event(":clipboard/reset-cut")] : [],
  }),
);

handle(":redo", (context) => undoOrRedo(context, ":redos"));
