import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { refusalOf } from "@client/core/loop/guards";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isMergeTopic } from "@client/core/state/accessors";
import { productionMode } from "@client/core/state/editor-view";
import { setAt } from "@client/core/state/set-at";
import { growStepsWith, type StackKey, type UndoEntry, undoPushOp } from "@client/core/state/undo-steps";
import { placeAfter } from "@client/editing/focus/text-place";
import { equal } from "@model/data";
import { undoneWithDefinitions } from "@model/merge/undone-definitions";
import { undoneWithFootnotes } from "@model/notes/returning-footnotes";
import { flagged } from "@model/operations/making/flagged";
import type { PathOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";
import { stepDoneNow, type Undoing, undoStep } from "@model/operations/undoing/undo";
import { undoneWithNames, withWrittenTitles } from "@model/outline/namesakes";
import { undoneWithLinks } from "@model/outline/undone-links";
import { undoneOnSuccessors } from "@model/schedule/operations/carry-over";
import { keepLastLine } from "./last-line";
import { eventOf, MOST_SINGLE_EVENTS } from "./remote-events";
import { toStepEffects } from "./undone-place";

declare module "@client/core/loop/events" {
  interface Events {
    ":undo": null;
    ":redo": null;
    /** The next undo means this, and must not take back a sentence instead. */
    ":undo/changed-beside": { readonly what: NonNullable<UndoEntry["beside"]> };
  }
}

growStepsWith(stepDoneNow);

const undoEvents = (ops: OperationList): readonly AppEvent[] =>
  ops.length > MOST_SINGLE_EVENTS
    ? [event(":apply-undo-ops", { ops, "undo?": true })]
    : flagged(ops, "undo?").map(
        (operation) => eventOf(operation) ?? event(":apply-undo-ops", { ops: [operation], "undo?": true }),
      );

/** Why nothing has changed. */
function notUndone({ text }: HandlerContext, { beside }: UndoEntry, waits: boolean): AppEvent {
  const overtaken = text("undo/overtaken", "Others have worked on this since, so it stays as it is.");
  const goesOn = text("undo/goes-on", "The next undo means what you did before.");
  return event(":notifications/show", {
    "notification-id": "not-undone",
    kind: ":info",
    message:
      beside === ":title-page"
        ? text("undo/title-page", "The title page can't be undone. The next undo is one in the text.")
        : beside
          ? `${text("undo/headers", "Headers, footers and intro pages can't be undone.")} ${goesOn}`
          : waits
            ? `${overtaken} ${goesOn}`
            : overtaken,
    "disappear-after": 5000,
  });
}

/** The closed dialog or mode, or another part of the open one, in which the step was made: nobody sees what changes there. */
function closedPlace({ state, text }: HandlerContext, { workplace, mode }: UndoEntry): string | undefined {
  const open = state.edit?.history?.workplace;
  if (open) return workplace?.name === open.name ? undefined : workplace?.name;
  if (workplace || !mode || mode === productionMode(state)) return workplace?.name;
  return mode === ":breakdown-mode"
    ? text("breakdown-mode", "Breakdown Mode")
    : text("production/shot-list-mode", "Shot List Mode");
}

const toldElsewhere = ({ text }: HandlerContext, name: string, isUndo: boolean): AppEvent =>
  event(":notifications/show", {
    "notification-id": "undone-elsewhere",
    kind: ":info",
    message: isUndo
      ? text("undo/undone-in", "Undone in “%1”", [name])
      : text("undo/redone-in", "Redone in “%1”", [name]),
    "disappear-after": 5000,
  });

handle(":undo/changed-beside", ({ state, asked }, { what }) => {
  const { undos, workplace } = state.edit?.history ?? {};
  return undos?.at(-1)?.beside === what || !equal(asked.topic, state.topic)
    ? undefined
    : { "apply-ops": [undoPushOp(":undos", { change: [], beside: what, workplace })] };
});

function undoOrRedo(context: HandlerContext, stack: StackKey): Effects | undefined {
  const { state } = context;
  const steps = (stack === ":undos" ? state.edit?.history?.undos : state.edit?.history?.redos) ?? [];
  const entry = steps.at(-1);
  const workplace = state.edit?.history?.workplace;
  // Nobody would see what changes behind an open dialog.
  if (!entry || (workplace && workplace.id !== entry.workplace?.id)) return undefined;
  const path = [":edit", ":history", stack] as const;
  const pop: PathOperation = { p: path, pop: true };
  const below = steps.length - 2;
  /** To the step below this one, what is left of it is a co-writer's edit. */
  const moving = (left: OperationList): readonly PathOperation[] =>
    below >= 0 && left.length > 0 ? [pop, { p: [...path, below, ":remote-opss"], push: left }] : [pop];

  const other = stack === ":undos" ? ":redos" : ":undos";
  const also = entry.also ? [stack === ":undos" ? entry.also.undo : entry.also.redo] : [];
  if (also.length > 0 && entry.change.length === 0) {
    const { "remote-opss": since = [], ...step } = entry;
    return { "apply-ops": [...moving(since.flat()), undoPushOp(other, step)], dispatch: also };
  }

  let undoing: Undoing;
  try {
    const since = withWrittenTitles(state, (entry["remote-opss"] ?? []).flat());
    undoing = undoneOnSuccessors(state, entry.change, since, undoStep(state, entry.change, since));
    undoing = undoneWithDefinitions(state, undoneWithFootnotes(state, undoing, since));
    if (!isMergeTopic(state))
      undoing = undoneWithNames(state, undoneWithLinks(state, undoing, entry.change), entry.change);
  } catch (error) {
    const message = context.text("undo/conflict", "Undo conflict with collaborative edits");
    return {
      "apply-ops": moving([...entry.change, ...(entry["remote-opss"] ?? []).flat()]),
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
  const moves = moving(remote);
  // Nothing of this step can be taken back, and a press means no other one. It waits, since a line that a co-writer has
  // cut may come back; whoever presses again means the newest one before it of which something is left. What can't be
  // redone is there again, or gone.
  if (operations.length === 0) {
    if (entry["told?"] && !entry.beside) {
      const told = below >= 0 ? [setAt([...path, below, ":told?"], true)] : [];
      return { "apply-ops": [...moves, ...told], "dispatch-after": [context.event] };
    }
    const waits = stack === ":undos" && !entry.beside;
    return {
      "apply-ops": waits ? [setAt([...path, steps.length - 1, ":told?"], true)] : moves,
      dispatch: [notUndone(context, entry, waits)],
    };
  }
  const before = remote.reduce<UndoEntry["beside-page"]>(
    (place, operation) => place && placeAfter(() => state, place, operation, false),
    entry["beside-page"],
  );
  const applyOps = [
    ...moves,
    undoPushOp(other, {
      change: operations,
      view: entry.view,
      mode: entry.mode,
      workplace: entry.workplace,
      "beside-page": before,
      also: entry.also,
    }),
  ];
  const closed = closedPlace(context, entry);
  const told = closed ? [toldElsewhere(context, closed, stack === ":undos")] : [];
  // The rows of a schedule are no text, so no caret goes to them.
  if (state.document?.schedule)
    return {
      "apply-ops": applyOps,
      dispatch: told,
      "dispatch-after": [event(":apply-undo-ops", { ops: operations, "undo?": true })],
    };
  return mergeEffects(
    { "apply-ops": applyOps, "dispatch-after": [...also, ...undoEvents(operations)] },
    toStepEffects(state, operations, entry.view, before),
    { dispatch: [keepLastLine, ...told] },
  );
}

// Undoing a cut brings its paragraphs back, so they no longer wait to be pasted.
handle(":undo", (context) =>
  mergeEffects(undoOrRedo(context, ":undos"), {
    dispatch: context.state.edit?.clipboard?.["cut?"] ? [event(":clipboard/reset-cut")] : [],
  }),
);

handle(":redo", (context) => undoOrRedo(context, ":redos"));
