import type { Effects } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";
import { isNarrowWindow, isUiToggled, uiSetting } from "@client/core/state/accessors";
import { isHidden } from "@client/core/state/page-mask";
import type { State } from "@client/core/state/state";
import { clearSelection } from "@client/editing/focus/focus-events";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { Operations } from "@model/outline/beat-ops";
import type { ElementList } from "@model/outline/cards";
import { keepSeason } from "./season/season-state";
import type { BoardLayout } from "./state";

/** One step of the history. */
export function outlineEdit(state: State, operations: Operations): Effects {
  if (operations.length === 0) return {};
  const after = applyDocumentOperations(state, operations);
  const hasStashed = after.document?.stash !== state.document?.stash;
  return {
    "dispatch-first": clearSelection(state),
    "document-ops": operations,
    "dispatch-after": [...(hasStashed ? [event(":document/update-doc-infos")] : []), ...keepSeason(state)],
  };
}

/** Whether the page will leave this paragraph out, since it shows only one section. */
export const isOffPage = (state: State, operations: Operations, id: ParagraphId): boolean =>
  Boolean(state.edit?.["page/mask"]) && isHidden(applyDocumentOperations(state, operations), id);

/** While it is on, the world panel shows no card of the list. */
export const collapsedFlag = (list: ElementList) => [":outline.world/collapsed", list] as const;

export const asLayout = (setting: unknown): BoardLayout =>
  setting === ":arc" || setting === ":treatment" ? setting : ":columns";

/** The field for the name of an act or a sequence, which the board and the contents show. */
export const nameFieldId = (of: "act" | "sequence", beat: ParagraphId, isInContents = false): string =>
  `${isInContents ? "contents-" : ""}${of}-name-${beat}`;

/** Nothing while the page shows: always in a narrow window, also when a wide one left the draft on its board. */
export const shownLayout = (state: State): BoardLayout | undefined =>
  isUiToggled(state, ":outline/board?") && !isNarrowWindow(state)
    ? asLayout(uiSetting(state, ":board-layout"))
    : undefined;

/** For the count of what writers use. */
export const countNew = (element: "beat" | "plot" | "character"): Effects => ({
  metrics: [["outline-edited", { element }]],
});
