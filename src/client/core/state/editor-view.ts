import { type AppEvent, event } from "../loop/events";
import { hasScript, isNarrowWindow, isUiToggled, uiSetting } from "./accessors";
import type { State } from "./state";

/** What the switch at the top of a draft leads to, and how the address names it. The board's arc is "arc" there. */
export const viewInAddress = {
  ":script": null,
  ":board": "board",
  ":treatment": "outline",
  ":research": "develop",
} as const;

export type EditorView = keyof typeof viewInAddress;

/** A narrow window has tabs instead. */
export function editorView(state: State): EditorView | undefined {
  if (isNarrowWindow(state)) return undefined;
  if (state.edit?.["research-mode"]?.["open?"]) return ":research";
  if (!isUiToggled(state, ":outline/board?")) return ":script";
  return uiSetting(state, ":board-layout") === ":treatment" ? ":treatment" : ":board";
}

/** From a note that is being developed to the text; a copy without its script has only the board to go back to. */
export const leavingResearch = (state: State, how?: { readonly "keep-scroll?"?: boolean }): AppEvent =>
  hasScript(state) ? event(":research-mode/exit", how) : event(":outline/show-board");

export type ProductionMode = ":breakdown-mode" | ":shot-list-mode";

/** The open one. */
export function productionMode({ edit }: State): ProductionMode | undefined {
  if (edit?.["breakdown-mode"]?.["open?"]) return ":breakdown-mode";
  return edit?.["shot-list-mode"]?.["open?"] ? ":shot-list-mode" : undefined;
}
