import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { followEdits, followEvents, isReplay, localOps } from "@client/core/loop/guards";
import { editedScriptId } from "@client/core/records/script-records";
import { uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { formOf } from "@client/ui/forms";
import { type Dict, dict, entries, type Keyword, lookup, print, type ValueSet } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { toPathOperations } from "@model/operations/applying/document-operations";
import { dateAt } from "@model/schedule/dates";
import {
  boardById,
  boardSettings,
  latestScriptEntries,
  mainBoard,
  placeOfRow,
  replacementOf,
  scheduleItem,
} from "@model/schedule/document";
import { setFieldsOps } from "@model/schedule/operations/basics";
import { areReplaced, goingOnOps, writtenPlaces } from "@model/schedule/operations/going-on";
import {
  addScriptOps,
  appendBoardOps,
  duplicateBoardOps,
  type MadeBoard,
  type NewBoard,
  type Upgrade,
  upgradeBoardOps,
} from "@model/schedule/operations/versions";
import type { ScheduleSettings } from "@model/schedule/types";
import {
  choosingOn,
  chosen,
  editing,
  endUpgradeNotice,
  inSchedule,
  isInSheet,
  shownBoardId,
  upgradeNotice,
} from "../state";
import { activeView } from "../views/view-state";
import { wizardSettings } from "./settings-events";

type Ids = readonly ParagraphId[];
type OfBoard = { readonly "board-id": ParagraphId };

declare module "@client/ui/forms" {
  interface Forms {
    /** The settings are kept as they are stored: minutes, an ISO date, a set of weekdays. */
    ":schedule/new-board": ScheduleSettings & {
      readonly "open?"?: boolean;
      readonly name?: string | null;
      readonly "excluded-script-ids"?: ValueSet<string>;
      /** The chosen version of a script; its latest where none is chosen. */
      readonly entry?: Dict<string, ParagraphId>;
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** The steps backwards or forwards changed these paragraphs, and moved some. */
    ":schedule/undone": {
      readonly ids: readonly ParagraphId[];
      readonly "moved-ids"?: readonly ParagraphId[];
    };
    /** Opens the form for a new version. */
    ":schedule/create-board": null;
    ":schedule/new-board-cancel": null;
    ":schedule/create-version": null;
    ":schedule/append-board": NewBoard & { readonly "tracking-source"?: string };
    ":schedule/prompt-rename-board": OfBoard;
    ":schedule/rename-board": OfBoard;
    ":schedule/duplicate-board": Partial<OfBoard>;
    ":schedule/upgrade-board": Upgrade;
    /** Without a board, the update was taken back. */
    ":schedule/board-upgraded": {
      readonly "previous-board-id": ParagraphId;
      readonly "board-id": ParagraphId | null;
    };
    ":schedule/add-script": OfBoard & { readonly "script-id": string; readonly "entry-id": ParagraphId };
  }
}

const form = ":schedule/new-board";
const renameSetting = ":schedule/rename-board-name";

// A step may have been made on another version. That one opens, or nobody would know that it changed.
followEdits(({ state, event: [cause] }, operations) => {
  if (cause !== ":apply-undo-ops" || !state.document?.schedule) return undefined;
  const ids = operations.flatMap((each) => toPathOperations(each)).map(({ p }) => String(p[2]));
  const moved = operations.flatMap(([kind, params]) =>
    kind === ":paragraphs/move" ? params["paragraph-ids"] : [],
  );
  return {
    "dispatch-after": [event(":schedule/undone", { ids: [...new Set(ids)], "moved-ids": moved })],
  };
});

// A sentence that was begun before others replaced its version goes on in both.
followEvents(({ state, event: handled }, effects) => {
  const operations = localOps(effects);
  const isWritten = !isReplay(handled) && handled[0] !== ":sync/carry-over";
  if (!state.document?.schedule || operations.length === 0 || !isWritten) return effects;
  const places = writtenPlaces(operations);
  const key = print(places);
  const last = state.edit?.schedule?.["writing-in"];
  const goesOn = (last?.places === key && !last["replaced?"]) || isInSheet(state);
  const isReplaced = areReplaced(state, places);
  const writing = { places: key, "replaced?": !goesOn && isReplaced };
  const added = goesOn && isReplaced ? goingOnOps(state, operations) : [];
  return {
    ...effects,
    "apply-ops": [...(effects["apply-ops"] ?? []), setAt([":edit", ":schedule", ":writing-in"], writing)],
    ...(added.length > 0 && { "document-ops": [...added, ...(effects["document-ops"] || [])] }),
  };
});

const tableKinds = {
  ":sheet": ":schedule/sheet",
  ":resource": ":schedule/resource",
  ":dood": ":schedule/resource",
} as const;

/** Selects what has changed where it is looked at. The board opens for a row that moved on it. */
function revealing(state: State, ids: Ids, movedIds: Ids): Effects | undefined {
  const boardId = shownBoardId(state);
  const { mode } = activeView(state);
  const isRow = (id: ParagraphId) => placeOfRow(state, id)?.board.id === boardId;
  const isShown = (id: ParagraphId) =>
    mode in tableKinds
      ? scheduleItem(state, id)?.kind === tableKinds[mode as keyof typeof tableKinds]
      : isRow(id);
  const changed = [...movedIds, ...ids].filter(isShown);
  const { selection, "selected-ids": selected } = chosen(state);
  const known = changed.find((id) => id === selection?.["row-id"]);
  if (known) return { "apply-ops": choosingOn(boardId, { selection: { ...selection! } }) };
  if (changed.some((id) => selected?.includes(id))) return undefined;
  if (changed[0])
    return {
      "apply-ops": choosingOn(boardId, {
        selection: { "row-id": changed[0], col: null },
        "selected-ids": null,
        "resource-anchor-id": null,
      }),
    };
  const movedId = movedIds.find(isRow);
  if (boardId && movedId)
    return { "dispatch-after": [event(":schedule/open-board", { "board-id": boardId, "row-id": movedId })] };
  // The inspector shows it beside any view.
  const kinds: readonly Keyword[] = Object.values(tableKinds);
  const other = ids.find((id) => isRow(id) || kinds.includes(scheduleItem(state, id)?.kind ?? ":none"));
  return other ? { "dispatch-after": [event(":schedule/select-row", { "row-id": other })] } : undefined;
}

handle(":schedule/undone", ({ state }, { ids, "moved-ids": movedIds = [] }) => {
  const changed = ids.flatMap((id) => (boardById(state, id) ?? placeOfRow(state, id)?.board)?.id ?? []);
  const shown = boardById(state, shownBoardId(state));
  // An update that is made again replaces the shown version again.
  const successor = changed.find((id) => id === shown?.["upgraded-to"]);
  const wanted = successor ?? (changed.includes(shown?.id ?? "") ? undefined : changed[0]);
  if (!wanted) return revealing(state, ids, movedIds);
  const newest = replacementOf(state, wanted);
  return {
    "dispatch-after": [
      event(":schedule/open-board", { "board-id": wanted }),
      ...(newest
        ? [event(":schedule/board-upgraded", { "previous-board-id": wanted, "board-id": newest })]
        : []),
    ],
  };
});

handle(":schedule/create-board", ({ state, now }) => {
  const main = mainBoard(state);
  const settings = { ...wizardSettings(state, now), ...(main && boardSettings(state, main.id)) };
  return { "dispatch-after": [event(":forms/set", { form, value: { ...settings, "open?": true } })] };
});

handle(":schedule/new-board-cancel", () => ({ "dispatch-after": [event(":forms/reset", { form })] }));

handle(":schedule/create-version", ({ state }) => {
  const values = formOf(state, form);
  if (!values) return; // the second of a double click
  const { name, "excluded-script-ids": excluded, entry, "open?": _, ...settings } = values;
  const included = Array.from(entries(latestScriptEntries(state))).filter(([id]) => !excluded?.has(id));
  const chosen = dict(included.map(([id, latest]) => [id, lookup(entry, id) ?? latest]));
  return {
    "dispatch-after": [
      event(":forms/reset", { form }),
      event(":schedule/append-board", { name, entries: chosen, settings, "tracking-source": "new-version" }),
    ],
  };
});

const opening = (made: MadeBoard | undefined): Effects | undefined =>
  made && editing(made.ops, event(":schedule/open-board", { "board-id": made["board-id"] }));

const ofSchedule = (state: State) => ({ "schedule-script-id": editedScriptId(state) });

handle(":schedule/append-board", ({ state, now, text }, { "tracking-source": source, ...wanted }) => ({
  ...opening(appendBoardOps(state, wanted, new Date(now), text)),
  metrics: source ? [["schedule--blank-created", { ...ofSchedule(state), source }]] : [],
}));

handle(":schedule/duplicate-board", ({ state, now }, payload) => {
  const boardId = payload?.["board-id"] ?? shownBoardId(state);
  const effects = boardId && opening(duplicateBoardOps(state, boardId, new Date(now)));
  return effects ? { ...effects, metrics: [["schedule--duplicated", ofSchedule(state)]] } : undefined;
});

handle(":schedule/prompt-rename-board", ({ state, text }, board) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("schedule/rename-board", "Rename schedule version"),
      input: { type: "text" },
      "value-key": renameSetting,
      "focus-key": renameSetting,
      "default-value": boardById(state, board["board-id"])?.label?.t ?? "",
      "ok-label": text("rename", "Rename"),
      then: event(":schedule/rename-board", board),
    }),
  ],
}));

handle(":schedule/rename-board", ({ state }, { "board-id": id }) =>
  editing(
    setFieldsOps(boardById(state, id), { label: { t: String(uiSetting(state, renameSetting) ?? "") } }),
  ),
);

handle(":schedule/upgrade-board", ({ state, now }, upgrade) => {
  const newestId = replacementOf(state, upgrade["board-id"]);
  // Updated twice, the plan would go on in two places.
  if (newestId) return { "dispatch-after": [event(":schedule/open-board", { "board-id": newestId })] };
  const made = upgradeBoardOps(state, upgrade, new Date(now), dateAt(now));
  if (!made) return;
  const id = made["board-id"];
  return editing(made.ops, event(":schedule/open-board", { "board-id": id, "row-id": id }));
});

handle(":schedule/board-upgraded", ({ state, text }, { "previous-board-id": previousId, "board-id": id }) => {
  if (previousId !== shownBoardId(state)) return;
  if (id && isInSheet(state)) {
    // Before its times are known, the sheet would have no rows.
    const isReady = lookup(state.edit?.schedule?.analysis?.boards, id);
    return isReady && { "dispatch-after": [event(":schedule/go-along", { "board-id": id })] };
  }
  const known = { p: inSchedule(":known-upgrade"), set: id };
  if (!id) return { "apply-ops": [known], dispatch: [endUpgradeNotice] };
  return {
    "apply-ops": [known],
    dispatch: [
      event(":notifications/show", {
        "notification-id": upgradeNotice,
        kind: ":warn",
        message: text(
          "schedule/board-upgraded",
          "This schedule board was updated. You're viewing the previous version.",
        ),
        button: {
          label: text("schedule/switch-board", "Switch to it"),
          event: event(":schedule/open-board", { "board-id": id }),
        },
      }),
    ],
  };
});

handle(":schedule/add-script", ({ state }, wanted) =>
  editing(addScriptOps(state, wanted["board-id"], wanted["script-id"], wanted["entry-id"])),
);
