import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { isNarrowWindow } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { isFloating, sidebarOf } from "@client/shell/layout/layout-state";
import { type Keyword, orderRange } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { entryById, inboxOrder, placeOfRow, scheduleItem } from "@model/schedule/document";
import { sheetOfRow } from "@model/schedule/lookups";
import { movingUnits } from "@model/schedule/strip-lists";
import { choosingOn, chosen, inSchedule, shownBoardId } from "../state";
import { shownBoardRows, shownResources, viewingOf } from "./shown-rows";
import { activeView, rowsKindOf } from "./view-state";

type Ids = readonly ParagraphId[];
type OfRow = { readonly "row-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule/select-row": { readonly "row-id": ParagraphId | null; readonly column?: Keyword };
    /** From the selected row to this one, within the board or within the inbox. */
    ":schedule/select-range": OfRow;
    ":schedule/add-to-selection": OfRow;
    ":schedule/select-resource-row": {
      readonly "resource-id": ParagraphId;
      readonly "shift?": boolean;
      readonly "mod?": boolean;
    };
    /** Opens the version of the script that a strip or sheet comes from, in a window of its own. */
    ":schedule/open-snapshot-section": { readonly "strip-id": ParagraphId };
  }
}

const selectedRowId = (state: State) => chosen(state).selection?.["row-id"];

const selecting = (state: State, ids: Ids, anchorId: ParagraphId | null = null) => ({
  "apply-ops": choosingOn(shownBoardId(state), {
    "selected-ids": [...new Set(ids)],
    "resource-anchor-id": anchorId,
  }),
});

handle(":schedule/select-row", ({ state }, { "row-id": asked, column }) => {
  const id = scheduleItem(state, asked)?.id ?? null;
  const [boardId, itsBoardId] = [shownBoardId(state), placeOfRow(state, id)?.board.id];
  // As a comment or an address may name it.
  if (itsBoardId && itsBoardId !== boardId)
    return { "dispatch-after": [event(":schedule/open-board", { "board-id": itsBoardId, "row-id": id })] };
  const opensInspector = id && !isNarrowWindow(state) && isFloating(sidebarOf(state, "sidebar-right"));
  return {
    "apply-ops": [
      ...choosingOn(boardId, {
        selection: { "row-id": id, col: column ?? null },
        "selected-ids": null,
        "resource-anchor-id": null,
      }),
      ...(id === selectedRowId(state) ? [] : [{ p: inSchedule(":day-picker"), set: null }]),
    ],
    "set-url-params": { params: [{ p: "row-id", v: id }] },
    dispatch: opensInspector
      ? [event(":sidebar-right/open", { tab: ":schedule-inspector", "pin?": true })]
      : [],
  };
});

/** The rows, and all strips of the shown board that move with one of them. */
export function withGroups(state: State, ids: Ids): Ids {
  const units = movingUnits(state, shownBoardId(state));
  const chosenUnits = new Set(ids.map((id) => units.get(id)));
  const moving = [...units].flatMap(([id, unit]) => (chosenUnits.has(unit) ? id : []));
  return [...new Set([...ids, ...moving])];
}

handle(":schedule/select-range", ({ state }, { "row-id": id }) => {
  const from = selectedRowId(state);
  const range =
    orderRange(shownBoardRows(viewingOf(state), rowsKindOf(activeView(state).mode)), from, id) ??
    orderRange(inboxOrder(state, shownBoardId(state)), from, id);
  return selecting(state, withGroups(state, range ?? [id]));
});

handle(":schedule/add-to-selection", ({ state }, { "row-id": id }) => {
  const first = selectedRowId(state);
  return selecting(state, [...(chosen(state)["selected-ids"] ?? (first ? [first] : [])), id]);
});

handle(
  ":schedule/select-resource-row",
  ({ state }, { "resource-id": id, "shift?": isRange, "mod?": isToggle }) => {
    const rows = shownResources(viewingOf(state), ":resource").flatMap(({ ids }) => ids);
    const inspected = rows.find((each) => each === selectedRowId(state));
    const { "selected-ids": all, "resource-anchor-id": anchorId } = chosen(state);
    const many = (all ?? []).filter((each) => rows.includes(each));
    const selected = many.length === 0 && inspected ? [inspected] : many;
    const anchor = anchorId ?? inspected;
    if (selected.length === 0 || !(isRange || isToggle))
      return { "dispatch-after": [event(":schedule/select-row", { "row-id": id })] };
    if (isRange) {
      const range = orderRange(rows, anchor, id);
      return selecting(state, range ? [...selected, ...range] : [id], id);
    }
    if (!selected.includes(id) || id === inspected) return selecting(state, [...selected, id], id);
    return selecting(
      state,
      selected.filter((each) => each !== id),
      anchor === id ? null : anchor,
    );
  },
);

handle(":schedule/open-snapshot-section", ({ state }, { "strip-id": id }) => {
  const sheet = sheetOfRow(state, id);
  const { "snapshot-id": snapshotId, "draft-id": draftId } = entryById(state, sheet?.["entry-id"]) ?? {};
  if (!snapshotId || !draftId) return;
  const opening = event(":transition", {
    topic: topic(":snapshots", snapshotId, draftId),
    "new-window?": true,
    "url-query": `?nav-focus-id=${sheet?.["scene-id"]}&mode=breakdown`,
  });
  return { dispatch: [opening] };
});
