import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { caretEffects, focusedId, focusOps } from "@client/editing/focus/focus-ops";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { clearZoom, movedValue } from "@model/outline/arc";
import { beatsPath, storyValue } from "@model/outline/cards";
import { beatOrder } from "@model/outline/outline";
import { setCardField } from "../beats/beat-events";
import { editInfoOps } from "../state";

type ValuePoint = { readonly "beat-id": ParagraphId; readonly "line-id": ParagraphId };

type ArcState = {
  /** Until it is chosen, as much as the number of beats needs. */
  readonly zoom?: number;
  readonly "edited-beat"?: ParagraphId | null;
  /** `y` is where the pointer went down, in the drawing's own units. */
  readonly drag?:
    | (ValuePoint & { readonly y: number; readonly from: number; readonly "y-value": number })
    | null;
};

declare module "../state" {
  interface OutlineState {
    readonly arc?: ArcState;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":outline.arc/state": () => ArcState | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":outline.arc/zoom-in": null;
    ":outline.arc/zoom-out": null;
    ":outline.arc/start-drag": ValuePoint & { readonly y: number };
    ":outline.arc/pointer-move": { readonly y: number };
    ":outline.arc/pointer-up": null;
    ":outline.arc/cancel-drag": null;
    ":outline.arc/set-value": ValuePoint & { readonly value: number };
    ":outline.arc/edit-beat": { readonly "beat-id": ParagraphId };
    /** Closes the beat's editor. */
    ":outline.arc/click": null;
    ":outline.arc/toggle-story-value": ValuePoint & { readonly "remove?"?: boolean };
  }
}

const arcPath = [":edit", ":outline", ":arc"];

query(":outline.arc/state", () => arcPath);

const arcOf = (state: State): ArcState => state.edit?.outline?.arc ?? {};
const change = (state: State, changes: ArcState) => ({
  "apply-ops": [{ p: arcPath, set: { ...arcOf(state), ...changes } }],
});

const STEP = 1.5;
/** Between two pinned sidebars there is room for as much. */
const LEAST_ZOOM = 1 / STEP ** 2;

function zoomBy(state: State, factor: number) {
  const clear = clearZoom(beatOrder(state).length);
  const zoom = (arcOf(state).zoom ?? clear) * factor;
  return change(state, { zoom: Math.max(LEAST_ZOOM, Math.min(Math.max(4, 2 * clear), zoom)) });
}

handle(":outline.arc/zoom-in", ({ state }) => zoomBy(state, STEP));
handle(":outline.arc/zoom-out", ({ state }) => zoomBy(state, 1 / STEP));

const setValue = (state: State, point: ValuePoint, value: number | null) =>
  setCardField(state, point["beat-id"], [":story-values", point["line-id"]], value);

handle(":outline.arc/start-drag", ({ state }, point) => {
  const beat = paragraphById(state, point["beat-id"]);
  const from = beat && storyValue(beat, point["line-id"]);
  return from === undefined ? undefined : change(state, { drag: { ...point, from, "y-value": from } });
});

handle(":outline.arc/pointer-move", ({ state }, { y }) => {
  const { drag } = arcOf(state);
  return drag
    ? change(state, { drag: { ...drag, "y-value": movedValue(drag.from, y - drag.y) } })
    : undefined;
});

handle(":outline.arc/cancel-drag", ({ state }) => change(state, { drag: null }));

handle(":outline.arc/pointer-up", ({ state }) => {
  const { drag } = arcOf(state);
  if (!drag) return;
  return {
    "dispatch-first": [event(":outline.arc/cancel-drag")],
    ...(drag["y-value"] !== drag.from && setValue(state, drag, drag["y-value"])),
  };
});

handle(":outline.arc/set-value", ({ state }, point) => setValue(state, point, movedValue(point.value, 0)));

handle(":outline.arc/edit-beat", ({ state }, { "beat-id": id }) => {
  const caret = caretEffects(state, beatsPath, id, { field: ":title", offset: ":end" });
  return {
    ...caret,
    "apply-ops": [
      ...change(state, { "edited-beat": id })["apply-ops"],
      ...editInfoOps(id, { "editing-in": ":board" }),
      ...(caret["apply-ops"] ?? []),
    ],
  };
});

handle(":outline.arc/click", ({ state }) => {
  const id = arcOf(state)["edited-beat"];
  if (!id) return;
  const closing = change(state, { "edited-beat": null })["apply-ops"];
  return { "apply-ops": [...closing, ...(focusedId(state) === id ? focusOps(state, null, null) : [])] };
});

handle(":outline.arc/toggle-story-value", ({ state }, point) => ({
  ...setValue(state, point, point["remove?"] ? null : 50),
  dispatch: [event(":outline.arc/click")],
}));
