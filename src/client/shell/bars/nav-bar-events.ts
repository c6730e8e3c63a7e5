import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { isScheduleMode, uiSetting } from "@client/core/state/accessors";
import { type EditorView, editorView, viewInAddress } from "@client/core/state/editor-view";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { equal } from "@model/data";

/** In focus mode, whether the pointer has brought the bar out. */
type NavBar = {
  readonly visibility?: ":show" | null;
  /** Tells the pending hide from earlier ones, whose timers still run. */
  readonly "hide-id"?: string | null;
};

declare module "@client/ui/interface-state" {
  interface InterfaceState {
    readonly "nav-bar"?: NavBar;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":nav-bar/set-visibility": { readonly visibility: ":show" };
    ":nav-bar/hide-soon": null;
    ":nav-bar/hide!": { readonly id: string };
    /** The board comes with its columns, unless another layout is named. */
    ":nav-bar/set-view": Events[":outline/hide-board"] & {
      readonly view: EditorView;
      readonly layout?: ":arc" | null;
    };
    ":nav-bar/desk": { readonly "new-window?"?: boolean };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":nav-bar": () => NavBar | undefined;
  }
}

const path = [":edit", ":ui", ":nav-bar"] as const;
const navBarOf = (state: State) => state.edit?.ui?.["nav-bar"];

query(":nav-bar", () => path);

handle(":nav-bar/set-visibility", (_, { visibility }) => ({
  "apply-ops": [setAt(path, { visibility })],
}));

handle(":nav-bar/hide-soon", ({ state, newId }) => {
  const id = newId();
  const delay = navBarOf(state)?.visibility === ":show" ? 1500 : 1000;
  return {
    "apply-ops": [setAt([...path, ":hide-id"], id)],
    dispatch: [{ event: event(":nav-bar/hide!", { id }), "delay-ms": delay }],
  };
});

handle(":nav-bar/hide!", ({ state }, { id }) =>
  navBarOf(state)?.["hide-id"] === id ? { "apply-ops": [setAt(path, {})] } : undefined,
);

handle(":nav-bar/set-view", (_, { view, layout = null, ...how }) => {
  const closeSuggestions = event(":sidebar-right/close-suggestions");
  const leaveResearch = event(":research-mode/exit", how);
  const leaveFocus = event(":focus-mode/toggle", { "turn-off?": true });
  if (view === ":research") return { dispatch: [closeSuggestions, event(":research-mode/open"), leaveFocus] };
  if (view === ":script")
    return { "dispatch-after": [closeSuggestions, event(":outline/hide-board", how), leaveResearch] };
  const showBoard = event(":outline/show-board", { layout: view === ":treatment" ? view : layout });
  return { "dispatch-after": [showBoard, leaveResearch, leaveFocus] };
});

handle(":address/view-revisited", ({ state }, { topic: revisited, view }) => {
  const shown = editorView(state);
  if (!shown || !equal(revisited, state.topic) || isScheduleMode(state)) return;
  const isArc = shown === ":board" && uiSetting(state, ":board-layout") === ":arc";
  if (view === (isArc ? "arc" : viewInAddress[shown])) return;
  if (view === "arc") return { dispatch: [event(":nav-bar/set-view", { view: ":board", layout: ":arc" })] };
  const views = Object.keys(viewInAddress) as EditorView[];
  const wanted = views.find((each) => viewInAddress[each] === view) ?? ":script";
  return { dispatch: [event(":nav-bar/set-view", { view: wanted })] };
});

handle(":nav-bar/desk", (_, asked) => ({
  dispatch: [event(":transition", { ...asked, topic: topic(":desk") })],
}));
