import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import { type Keyword, nameOf, put, type ValueSet } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { tagOfKind } from "@model/production/tags";
import type { TagId } from "@model/production/types";
import { calendarDateOf, dateAt } from "@model/schedule/dates";
import { boardById, boardSettings, replacementOf, scriptVersions } from "@model/schedule/document";
import { setFieldsOps } from "@model/schedule/operations/basics";
import { latestViewId } from "@model/schedule/operations/versions";
import type { SlugKey } from "@model/schedule/row-values";
import { defaultSlugColors, type SlugColor } from "@model/schedule/views/slug-colors";
import {
  newViewOps,
  savedViewById,
  savedViews,
  setLooksOps,
  type ViewKind,
  type ViewLooks,
  viewInForce,
} from "@model/schedule/views/views";
import {
  choosingOn,
  chosenOn,
  editing,
  endUpgradeNotice,
  inboxCollapsedFlag,
  inSchedule,
  scheduleTags,
  shownBoardId,
  type ViewMode,
} from "../state";
import { columnWidthPath } from "./view-queries";
import {
  activePlace,
  activeView,
  changingView,
  editingView,
  kindOfMode,
  shownView,
  type ViewSubject,
} from "./view-state";

/** A row on a version of the schedule, which opens for it. */
type OnBoard = { readonly "board-id": ParagraphId; readonly "row-id"?: ParagraphId | null };
type Switch = Partial<OnBoard> & {
  readonly mode: ViewMode;
  readonly id?: ParagraphId | null;
  readonly subject?: ViewSubject;
};
export type BoardViewKind = ":board" | ":dood" | ":calendar";
type OfColumn = { readonly col: Keyword };

declare module "@client/core/loop/events" {
  interface Events {
    /** Asks first when a saved view has changes. */
    ":schedule.views/set-active": Switch;
    /** What was selected on the other version stays with it. */
    ":schedule/open-board": OnBoard;
    /** Opens what has taken the place of the board, in the same view, for somebody who is at work in a sheet. */
    ":schedule/go-along": { readonly "board-id": ParagraphId };
    ":schedule.views/save-switch": Switch;
    ":schedule.views/discard-switch": Switch;
    /** Without a version, the script's latest. */
    ":schedule/open-script-sheets": { readonly "script-id": string; readonly "entry-id"?: ParagraphId };
    ":schedule/open-resource-category": { readonly "tag-id": TagId | null };
    ":schedule/set-dood-category": { readonly "tag-id": TagId | null };
    ":schedule.resources/set-assignment-filter": { readonly "entity-id": ParagraphId | null };
    ":schedule.views/save-changes": null;
    ":schedule.views/discard-changes": null;
    ":schedule.views/save-as": null;
    ":schedule.views/?rename": { readonly "view-id": ParagraphId };
    ":schedule.views/update-edit-name": { readonly name: string };
    ":schedule.views/cancel-edit-name": null;
    ":schedule.views/save-name": null;
    ":schedule.views/prompt-create-board-view": { readonly "view-kind": BoardViewKind };
    ":schedule.views/create-board-from-prompt": { readonly "view-kind": BoardViewKind };
    ":schedule.views/toggle-col": OfColumn;
    ":schedule.views/toggle-pin-col": OfColumn;
    /** Puts a column in the place of another. */
    ":schedule.views/drop-col": OfColumn & { readonly target: Keyword };
    ":schedule.views/resize-col-end": OfColumn & { readonly kind: ViewKind; readonly width: number };
    ":schedule.views/resize-inbox-end": { readonly height: number };
    ":schedule.views/toggle-slug-color": null;
    ":schedule.views/set-slug-color": { readonly "slug-key": SlugKey; readonly color: SlugColor };
    ":schedule.views/reset-slug-colors": null;
    ":schedule.views/toggle-hide-setup-travel-banners": null;
    ":schedule.views/toggle-set-location": null;
    ":schedule.views/previous-month": null;
    ":schedule.views/next-month": null;
  }
}

const endNaming = { p: inSchedule(":naming"), set: null };

function firstSubject(state: State, mode: ViewMode): ViewSubject {
  if (mode === ":dood") return { "tag-id": tagOfKind(scheduleTags(state), ":tag/cast")?.id };
  return mode === ":calendar" ? { date: boardSettings(state, shownBoardId(state))["shooting-date"] } : {};
}

/** Whoever asks for other rows in the view that is shown keeps the rest of what they have chosen there. */
function switching(state: State, asked: Switch, keepsEdits = false): Effects {
  const saved = savedViewById(state, asked.id);
  const mode = saved?.["view-kind"] === ":dood" ? ":dood" : asked.mode;
  const id = mode === ":unscheduled" ? null : (saved?.id ?? null);
  const { mode: shownMode, id: shownId, edits: shownEdits, ...shownSubject } = activeView(state);
  const isShown = asked.subject !== undefined && mode === shownMode && id === (shownId ?? null);
  const edits = keepsEdits || isShown ? shownEdits : null;
  const board = boardById(state, asked["board-id"]);
  const boardId = board?.id ?? shownBoardId(state);
  const rowId = asked["row-id"];
  const selectedId =
    rowId ?? chosenOn(state.edit?.schedule?.["on-board"], boardId).selection?.["row-id"] ?? null;
  return {
    "apply-ops": [
      {
        p: inSchedule(":active-view"),
        set: { ...(isShown ? shownSubject : firstSubject(state, mode)), ...asked.subject, mode, id, edits },
      },
      ...choosingOn(boardId, { "selected-ids": null }),
      ...(board
        ? setKeysAt([":edit", ":schedule"], {
            "board-id": board.id,
            "known-upgrade": replacementOf(state, board.id) ?? null,
          })
        : []),
      endNaming,
    ],
    "set-url-params": {
      params: [
        { p: "mode", v: nameOf(mode) },
        { p: "view-id", v: id },
        ...(board
          ? [
              { p: "board-id", v: board.id },
              { p: "row-id", v: selectedId },
            ]
          : []),
      ],
    },
    "dispatch-after": board
      ? [
          endUpgradeNotice,
          event(board["inbox-order"]?.length ? ":ui/toggle-off" : ":ui/toggle-on", {
            flag: inboxCollapsedFlag,
          }),
          ...(rowId ? [event(":schedule/select-row", { "row-id": rowId })] : []),
        ]
      : [],
  };
}

function askingFirst({ state, text }: HandlerContext, asked: Switch): Effects {
  const { id, edits } = activeView(state);
  if (!edits || !savedViewById(state, id) || state.edit?.["readonly?"]) return switching(state, asked);
  if (asked.id === id) return switching(state, asked, true);
  const question = event(":ui.prompt/open", {
    message: text("schedule/save-view-changes", "Save current changes?"),
    "ok-label": text("save", "Save"),
    then: event(":schedule.views/save-switch", asked),
    buttons: [{ label: text("discard", "Discard"), event: event(":schedule.views/discard-switch", asked) }],
  });
  return { dispatch: [question] };
}

handle(":schedule.views/set-active", askingFirst);

handle(
  ":schedule/open-board",
  (context, asked) =>
    boardById(context.state, asked["board-id"]) && askingFirst(context, { ...asked, mode: ":board" }),
);

handle(":schedule/go-along", ({ state }, { "board-id": boardId }) => {
  const { mode, id, edits: _, ...subject } = activeView(state);
  const view = { mode, id: id && latestViewId(state, id), subject };
  const effects = switching(state, { ...view, "board-id": boardId }, true);
  const after = event(":schedule.call-sheet/day-changed");
  return { ...effects, "dispatch-after": [after, ...(effects["dispatch-after"] ?? [])] };
});

function saveOps(state: State) {
  const { id, edits } = activeView(state);
  return setFieldsOps(savedViewById(state, id), edits ?? {});
}

handle(":schedule.views/save-switch", ({ state }, asked) => ({
  ...editing(saveOps(state)),
  ...switching(state, asked),
}));
handle(":schedule.views/discard-switch", ({ state }, asked) => switching(state, asked));
handle(":schedule.views/discard-changes", ({ state }) => changingView(state, { edits: null }));

handle(":schedule.views/save-changes", ({ state }) => ({
  ...editing(saveOps(state)),
  ...changingView(state, { edits: null }),
}));

function showing(state: State, mode: ViewMode, subject: ViewSubject): Effects {
  const active = activeView(state);
  const id = active.mode === mode ? active.id : null;
  return { "dispatch-after": [event(":schedule.views/set-active", { mode, id, subject })] };
}

handle(":schedule/open-script-sheets", ({ state }, { "script-id": id, "entry-id": entryId }) =>
  showing(state, ":sheet", { "script-id": id, "entry-id": entryId ?? scriptVersions(state, id).at(-1)?.id }),
);
handle(":schedule/open-resource-category", ({ state }, { "tag-id": id }) =>
  // "All" are also those of other strips.
  showing(state, ":resource", { "tag-id": id, ...(id === null && { "limit-item-id": null }) }),
);
handle(":schedule/set-dood-category", ({ state }, category) => changingView(state, category));
handle(":schedule.resources/set-assignment-filter", ({ state }, { "entity-id": id }) =>
  changingView(state, { "limit-item-id": id }),
);

export const NAME_INPUT_ID = "schedule-edit-name-input";

const nameStems: Readonly<Record<ViewKind, string>> = {
  ":board": "View",
  ":dood": "DOOD",
  ":calendar": "Calendar",
  ":sheet": "Sheets",
  ":resource": "Resources",
};

const proposedName = (state: State, kind: ViewKind): string =>
  `${nameStems[kind]} ${savedViews(state, { kind, boardId: shownBoardId(state) }).length + 1}`;

const naming = (name: string, id?: ParagraphId) => ({
  "apply-ops": [{ p: inSchedule(":naming"), set: { "edit-name": name, "rename-id": id } }],
  "focus-field": NAME_INPUT_ID,
});

handle(":schedule.views/save-as", ({ state }) =>
  naming(proposedName(state, kindOfMode(activeView(state).mode))),
);
handle(":schedule.views/?rename", ({ state }, { "view-id": id }) =>
  naming(savedViewById(state, id)?.content?.t ?? "", id),
);
handle(":schedule.views/update-edit-name", ({ state }, { name }) =>
  naming(name, state.edit?.schedule?.naming?.["rename-id"]),
);
handle(":schedule.views/cancel-edit-name", () => ({ "apply-ops": [endNaming] }));

handle(":schedule.views/save-name", ({ state, text }) => {
  const typed = state.edit?.schedule?.naming;
  if (!typed) return;
  const { mode, id: _, edits, ...subject } = activeView(state);
  const name = typed["edit-name"].trim() || text("schedule/untitled-view", "Untitled View");
  const renamed = savedViewById(state, typed["rename-id"]);
  if (renamed)
    return {
      ...editing(setFieldsOps(renamed, { ...edits, content: { t: name } })),
      "apply-ops": [...changingView(state, { edits: null })["apply-ops"], endNaming],
    };
  const made = newViewOps(state, activePlace(state), name, shownView(state));
  return made && editing(made.ops, event(":schedule.views/discard-switch", { mode, id: made.id, subject }));
});

export const newViewTitle = (text: Text, kind: BoardViewKind): string =>
  ({
    ":board": text("schedule/new-board-view", "New Board Display View"),
    ":dood": text("schedule/new-dood-view", "New DOOD View"),
    ":calendar": text("schedule/new-calendar-view", "New Calendar View"),
  })[kind];

const nameSetting = ":schedule/new-view-name";

handle(":schedule.views/prompt-create-board-view", ({ state, text }, wanted) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: newViewTitle(text, wanted["view-kind"]),
      input: { type: "text" },
      "value-key": nameSetting,
      "focus-key": nameSetting,
      "default-value": proposedName(state, wanted["view-kind"]),
      "ok-label": text("create", "Create"),
      then: event(":schedule.views/create-board-from-prompt", wanted),
    }),
  ],
}));

handle(":schedule.views/create-board-from-prompt", ({ state }, { "view-kind": kind }) => {
  const name = String(uiSetting(state, nameSetting) ?? "").trim() || proposedName(state, kind);
  const usual = viewInForce(state, { kind, boardId: undefined });
  const made = newViewOps(state, { kind, boardId: shownBoardId(state) }, name, usual);
  return made && editing(made.ops, event(":schedule.views/set-active", { mode: kind, id: made.id }));
});

export const toggled = <Member>(set: ValueSet<Member>, member: Member): ValueSet<Member> =>
  set.has(member) ? set.delete(member) : set.add(member);

handle(":schedule.views/toggle-col", ({ state }, { col }) =>
  editingView(state, { "active-cols": toggled(shownView(state)["active-cols"], col) }),
);

handle(":schedule.views/toggle-pin-col", ({ state }, { col }) =>
  editingView(state, { "pinned-cols": toggled(shownView(state)["pinned-cols"], col) }),
);

handle(":schedule.views/drop-col", ({ state }, { col, target }) => {
  const order = shownView(state)["col-order"];
  if (col === target || !order.includes(target)) return;
  const moved = order.filter((each) => each !== col).toSpliced(order.indexOf(target), 0, col);
  return editingView(state, { "col-order": moved });
});

handle(":schedule.views/resize-col-end", (_, { kind, col, width }) => ({
  "dispatch-after": [
    event(":settings/set-local", { p: [":schedule", ...columnWidthPath(kind, col)], v: width }),
  ],
}));

handle(":schedule.views/resize-inbox-end", (_, { height }) => ({
  "dispatch-after": [event(":settings/set-local", { p: [":schedule", ":inbox-height"], v: height })],
}));

const looking = (state: State, looks: ViewLooks) => editing(setLooksOps(state, activePlace(state), looks));

handle(":schedule.views/toggle-slug-color", ({ state }) =>
  looking(state, { "slug-colors": shownView(state)["slug-colors"] ? null : defaultSlugColors }),
);
handle(":schedule.views/reset-slug-colors", ({ state }) =>
  looking(state, { "slug-colors": defaultSlugColors }),
);
handle(":schedule.views/set-slug-color", ({ state }, { "slug-key": key, color }) =>
  looking(state, { "slug-colors": put(shownView(state)["slug-colors"] ?? defaultSlugColors, key, color) }),
);

for (const [id, key] of [
  [":schedule.views/toggle-hide-setup-travel-banners", "hide-setup-travel-banners?"],
  [":schedule.views/toggle-set-location", "show-set-location?"],
] as const) {
  handle(id, ({ state }) => looking(state, { [key]: !shownView(state)[key] }));
}

for (const [id, months] of [
  [":schedule.views/previous-month", -1],
  [":schedule.views/next-month", 1],
] as const) {
  handle(id, ({ state, now }) => {
    const date = activeView(state).date ?? firstSubject(state, ":calendar").date ?? dateAt(now);
    const shown = calendarDateOf(date);
    return changingView(state, { date: shown.add({ months }).toString() });
  });
}
