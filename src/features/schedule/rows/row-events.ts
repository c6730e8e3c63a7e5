// A co-writer may have moved or deleted the row while its menu was open. Then nothing happens.

import { event, handle } from "@client/core/loop/events";
import { isUiToggled } from "@client/core/state/accessors";
import { isSeen } from "@client/ui/seen";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { TextChange } from "@model/operations/types";
import {
  boardById,
  boardOrder,
  boardPath,
  idsOf,
  itemsOf,
  scheduleItem,
  sheetById,
  stripById,
} from "@model/schedule/document";
import { editField, toggleSetupOps, toggleTravelOps } from "@model/schedule/operations/fields";
import {
  addBannerOps,
  appendDayOps,
  dayBreakOps,
  deleteDayOps,
  deleteSplitOps,
  dropRowsOps,
  manualStripOps,
  omitStripOps,
  splitStripOps,
  stripsOfSheet,
  unscheduleOps,
} from "@model/schedule/operations/rows";
import { editing, inboxCollapsedFlag, shownBoardId, storing, type Typed, typedValue } from "../state";

type OfStrip = { readonly "strip-id": ParagraphId };
type OfBoard = { readonly "board-id": ParagraphId };
type OfSheet = { readonly "sheet-id": ParagraphId };

/**
 * The `change` key is what tells this form from a typed value. Where both `field` and `col` are
 * given, `field` decides what is changed.
 */
type RichEdit = {
  readonly "rich-text?": true;
  readonly col?: Field;
  readonly field?: Field;
  readonly change: TextChange;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** `strip-id` names any item: a strip, sheet, day, banner or resource. An empty text takes the value away. */
    ":schedule/edit-field": OfStrip & (RichEdit | (Typed & { readonly col: Field }));
    ":schedule/toggle-travel-time": OfStrip;
    ":schedule/toggle-setup-time": OfStrip;
    ":schedule/add-banner": { readonly "next-id": ParagraphId };
    /** To the board that is shown, when none is named. */
    ":schedule/append-day": Partial<OfBoard>;
    ":schedule/add-day-break": OfStrip;
    ":schedule/delete-day": { readonly "day-id": ParagraphId };
    /** A banner is removed. */
    ":schedule/unschedule-strip": OfStrip;
    /** For developers. */
    ":schedule/unschedule-all!": null;
    ":schedule/split-strip": OfStrip;
    ":schedule/delete-split": OfStrip;
    ":schedule/omit-strip": OfStrip;
    ":schedule/un-omit-strip": OfStrip;
    ":schedule/confirm-omit-sheet": OfSheet;
    ":schedule/omit-sheet": OfSheet & OfBoard;
    ":schedule/un-omit-sheet": OfSheet & OfBoard;
    ":schedule/create-strip": OfBoard & { readonly "force?"?: boolean };
    ":schedule/confirm-create-strip": OfBoard;
    ":schedule/send-sheet": OfSheet;
  }
}

// A typed value is parsed and becomes schedule operations, or a hint about the expected format. A
// rich text change skips that and is passed on as a content change of the paragraph.
handle(":schedule/edit-field", (context, edit) => {
  const { state } = context;
  const id = edit["strip-id"];
  if (!("change" in edit)) return storing(context, editField(state, id, edit.col, typedValue(state, edit)));
  const change = event(":change-content", {
    "paragraph-id": id,
    field: edit.field ?? edit.col,
    change: edit.change,
  });
  // The item is looked up first, so that no change is dispatched for a paragraph that is gone from
  // the schedule.
  return scheduleItem(state, id) && { "dispatch-after": [change] };
});

// These builders all take the state and one strip id, so one loop registers them. `as const` keeps
// the event names literal, which `handle` needs to know each payload.
for (const [id, build] of [
  [":schedule/toggle-travel-time", toggleTravelOps],
  [":schedule/toggle-setup-time", toggleSetupOps],
  [":schedule/add-day-break", dayBreakOps],
  [":schedule/unschedule-strip", unscheduleOps],
  [":schedule/split-strip", splitStripOps],
  [":schedule/delete-split", deleteSplitOps],
] as const) {
  handle(id, ({ state }, { "strip-id": stripId }) => editing(build(state, stripId)));
}

handle(":schedule/delete-day", ({ state }, { "day-id": id }) => editing(deleteDayOps(state, id)));

handle(":schedule/append-day", ({ state }, payload) => {
  // The event can come without any payload, hence the optional access before falling back to the
  // shown board.
  const boardId = payload?.["board-id"] ?? shownBoardId(state);
  return boardId ? editing(appendDayOps(state, boardId)) : undefined;
});

handle(":schedule/unschedule-all!", ({ state }) => {
  const boardId = shownBoardId(state);
  if (!boardId) return;
  // The strips of the board's order are moved in a single drop to the end of the same board's
  // inbox, so it is one edit however many there are.
  const target = { "board-id": boardId, list: ":inbox-order", "append?": true } as const;
  return editing(dropRowsOps(state, idsOf(itemsOf(state, boardOrder(state, boardId), stripById)), target));
});

const selecting = (id: ParagraphId) => event(":schedule/select-row", { "row-id": id });

/** Its name is selected, so that what is typed next replaces it. */
handle(":schedule/add-banner", ({ state, newId }, { "next-id": nextId }) => {
  // The id is made before the operations, because the new row, the selection and the focus must
  // all name the same paragraph.
  const id = newId();
  const boardId = shownBoardId(state);
  const place = boardId && { "order-path": boardPath(boardId, ":board-order") };
  // The range runs from 0 to 6, the length of "Banner". It covers the whole name only while a new
  // banner is given exactly that text, so the two must change together.
  const naming = {
    "paragraph-id": id,
    ...place,
    field: ":content",
    offset: 0,
    length: "Banner".length,
  } as const;
  return editing(addBannerOps(state, nextId, id), selecting(id), event(":focus/set", naming));
});

handle(":schedule/omit-strip", ({ state }, { "strip-id": id }) =>
  editing(omitStripOps(stripById(state, id), true)),
);

// Unlike omitting, this also selects the strip once it is back.
handle(":schedule/un-omit-strip", ({ state }, { "strip-id": id }) =>
  editing(omitStripOps(stripById(state, id), false), selecting(id)),
);

// The operations of all strips are gathered in one list, so that the sheet changes in one edit. A
// sheet without strips on this board gives an empty list, and nothing happens.
for (const id of [":schedule/omit-sheet", ":schedule/un-omit-sheet"] as const) {
  handle(id, ({ state }, { "sheet-id": sheetId, "board-id": boardId }) =>
    editing(
      stripsOfSheet(state, sheetId, boardId).flatMap((strip) =>
        omitStripOps(strip, id === ":schedule/omit-sheet"),
      ),
    ),
  );
}

handle(":schedule/confirm-omit-sheet", ({ state, text }, { "sheet-id": sheetId }) => {
  const board = boardById(state, shownBoardId(state));
  // Strips already omitted don't count, as nothing would change for them: of three strips with one
  // omitted, the message speaks of 2. With none left there is no prompt.
  const count = stripsOfSheet(state, sheetId, board?.id).filter((strip) => !strip["omitted?"]).length;
  if (!board || count === 0) return;
  // `||` rather than `??`, so that a label of mere spaces, empty after trimming, also gets the
  // substitute name.
  const name = board.label?.t.trim() || text("schedule/unnamed-board", "Untitled board");
  const message =
    count === 1
      ? text(
          "schedule/omit-sheet-with-strip",
          "This will remove 1 strip on board %1. It won't change the script.",
          [name],
        )
      : text("schedule/omit-sheet", "This will remove %1 strips on board %2. It won't change the script.", [
          count,
          name,
        ]);
  // The board id is fixed here, so the answer applies to the board named in the message even if
  // another one is shown by then.
  const then = event(":schedule/omit-sheet", { "sheet-id": sheetId, "board-id": board.id });
  return { dispatch: [event(":ui.prompt/open", { message, then })] };
});

/**
 * The first key marks the explanation as seen for good; the second is only the state of the
 * checkbox in the prompt. Confirming turns the one into the other.
 */
const createStripInfo = ":schedule/create-strip-info";
const dismissFlag = ":schedule.create-strip-info/dismiss?";

// Without `force?` and before the explanation was dismissed, this only opens the prompt.
// Confirming it sends the same event again with `force?` set, and that second pass creates the
// strip.
handle(":schedule/create-strip", ({ state, text }, { "board-id": boardId, "force?": isForced }) => {
  if (isForced || isSeen(state, createStripInfo)) {
    // The new strip's id comes back beside the operations, since the events that follow need it:
    // the inbox is unfolded, the strip is selected, and the prompt for its change set opens. If
    // nothing could be made, none of them is sent.
    const made = manualStripOps(state, boardId, state["current-account"]?.id);
    return (
      made &&
      editing(
        made.ops,
        event(":ui/toggle-off", { flag: inboxCollapsedFlag }),
        selecting(made["strip-id"]),
        event(":schedule/prompt-change-set", { "entity-id": made["strip-id"] }),
      )
    );
  }
  const prompt = event(":ui.prompt/open", {
    message: text("schedule/create-strip-info-title", "Create a strip directly in the schedule"),
    "info-kind": ":warn",
    info: [
      text("schedule/create-strip-info-sheet", "This creates both a strip and a matching sheet."),
      text(
        "schedule/create-strip-info-script",
        "They won't be linked to a script scene, so future script updates won't update them automatically. Any changes must be kept in sync manually.",
      ),
    ],
    toggles: [
      {
        "toggle-key": dismissFlag,
        label: text("schedule/create-strip-info-dismiss", "Don't show this info again"),
      },
    ],
    "ok-label": text("schedule/create-strip", "Create Strip"),
    then: event(":schedule/confirm-create-strip", { "board-id": boardId }),
  });
  return { "dispatch-after": [prompt] };
});

// The force flag is needed even here: with the checkbox left empty nothing is marked as seen, and
// without the flag the prompt would open again and again.
handle(":schedule/confirm-create-strip", ({ state }, board) => ({
  "dispatch-first": isUiToggled(state, dismissFlag)
    ? [event(":ui/mark-seen", { item: createStripInfo })]
    : [],
  "dispatch-after": [event(":schedule/create-strip", { ...board, "force?": true })],
}));

// No operation is made; the sheet goes to the backend as this window holds it now, along with the
// shown board and the topic.
handle(":schedule/send-sheet", ({ state }, { "sheet-id": id }) => ({
  backend: [
    [
      ":schedule/send-sheet",
      { "sheet-id": id, sheet: sheetById(state, id), "board-id": shownBoardId(state), topic: state.topic },
    ],
  ],
}));
