// One history for both kinds of edit that are made on a sheet: of its layout, and of the schedule.
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { mergedTree } from "@model/call-sheets/merging";
import type { Tree } from "@model/call-sheets/tree";
import { equal, getIn, print } from "@model/data";
import { fieldPath } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { scheduleItem } from "@model/schedule/document";
import { changingEditor, type Editor, editorOf, type Step } from "../state";

type ScheduleField = { readonly "item-id": ParagraphId; readonly field: Field };

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.call-sheet/edit-schedule": ScheduleField & { readonly value: string };
    ":schedule.call-sheet/schedule-edited": ScheduleField & { readonly before: unknown };
    ":schedule.call-sheet/undo": null;
    ":schedule.call-sheet/redo": null;
  }
}

const MOST_STEPS = 200;

type Recording = {
  /** Typing that goes on in this field stays one step. */
  readonly typingIn?: string;
  readonly selects?: string;
};

const withStep = ({ undos }: Editor, step: Step) => [...undos.slice(1 - MOST_STEPS), step];

/** Changes the layout, if it may be edited. */
export function changingTree(
  state: State,
  change: (tree: Tree) => Tree,
  recording: Recording = {},
): Effects | undefined {
  const editor = editorOf(state);
  const layout = editor?.layout;
  if (!editor?.["editable?"] || !layout || state.edit?.["readonly?"]) return undefined;
  const tree = change(layout.tree);
  if (tree === layout.tree) return undefined;
  const { typingIn, selects } = recording;
  const last = editor.undos.at(-1);
  const joins = last && "tree" in last && typingIn && typingIn === editor["typing-in"];
  return changingEditor({
    layout: { ...layout, tree, "changed?": true },
    undos: joins
      ? [...editor.undos.slice(0, -1), { ...last, replaces: tree }]
      : withStep(editor, { tree: layout.tree, replaces: tree }),
    redos: [],
    "typing-in": typingIn,
    ...(selects && { "selected-id": selects }),
  });
}

/** An empty text and no value are the same, but for a day's call: an empty one hides what holds for all days. */
function storedValue(state: State, { "item-id": id, field }: ScheduleField): unknown {
  const path = fieldPath(field);
  const value = getIn(scheduleItem(state, id), path);
  return value === "" && path[0] !== ":cast-calls" ? null : (value ?? null);
}

const writing = ({ "item-id": id, field }: ScheduleField, value: unknown) =>
  event(":schedule/edit-field", { "strip-id": id, col: field, value });

handle(":schedule.call-sheet/edit-schedule", ({ state }, { value, ...place }) => ({
  "dispatch-after": [
    writing(place, value),
    event(":schedule.call-sheet/schedule-edited", { ...place, before: storedValue(state, place) }),
  ],
}));

handle(":schedule.call-sheet/schedule-edited", ({ state }, { before, ...place }) => {
  const editor = editorOf(state);
  const replaces = storedValue(state, place);
  if (!editor || equal(before, replaces)) return;
  const typingIn = print([place["item-id"], place.field]);
  const last = editor.undos.at(-1);
  const undos =
    last && !("tree" in last) && typingIn === editor["typing-in"]
      ? [...editor.undos.slice(0, -1), { ...last, replaces }]
      : withStep(editor, { ...place, value: before, replaces });
  return changingEditor({ undos, redos: [], "typing-in": typingIn });
});

for (const [id, from, to] of [
  [":schedule.call-sheet/undo", "undos", "redos"],
  [":schedule.call-sheet/redo", "redos", "undos"],
] as const) {
  handle(id, ({ state, event: again }) => {
    const editor = editorOf(state);
    const step = editor?.[from].at(-1);
    if (!editor?.["editable?"] || !editor.layout || !step) return;
    const { layout } = editor;
    const popped = { [from]: editor[from].slice(0, -1), "typing-in": undefined };
    const moved = (back: Step) => ({ ...popped, [to]: [...editor[to], back] });
    if ("tree" in step) {
      // What a co-writer has changed since stays.
      const tree = mergedTree(step.replaces, layout.tree, step.tree);
      if (!tree || equal(tree, layout.tree)) return { ...changingEditor(popped), "dispatch-after": [again] };
      return changingEditor({
        ...moved({ tree: layout.tree, replaces: tree }),
        layout: { ...layout, tree, "changed?": true },
      });
    }
    // What a co-writer has put there since stays; the step before is meant.
    if (!equal(storedValue(state, step), step.replaces))
      return { ...changingEditor(popped), "dispatch-after": [again] };
    return {
      ...changingEditor(moved({ ...step, value: step.replaces, replaces: step.value })),
      "dispatch-after": [writing(step, step.value)],
    };
  });
}
