import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { keywordOf, setOf } from "@model/data";
import type { PlainDate } from "@model/document/dates";
import type { ParagraphId } from "@model/document/rich-text";
import { dateAt, nthShootingDate, toIsoDate } from "@model/schedule/dates";
import { documentSettings, mainBoard, scheduleBoards, settingsPath } from "@model/schedule/document";
import { keyPath, setDocumentPathsOps, setPathsOps } from "@model/schedule/operations/basics";
import { type Expected, editSetting, toggleDayOffOps } from "@model/schedule/operations/fields";
import type { IsoDate, ScheduleSettings, SettingKey } from "@model/schedule/types";
import { DEFAULT_DAY_START, DEFAULT_MINUTES_PER_PAGE } from "@model/schedule/values";
import { editing, formatHint, inSchedule, storing } from "../state";
import { activeView, changingView } from "../views/view-state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Fills the settings that are missing. Nobody asked for that, so it is no step to be undone. */
    ":schedule/start-wizard": { readonly "undo?": true };
    ":schedule/set-wizard-setting": { readonly setting: SettingKey; readonly value: unknown };
    ":schedule/finish-wizard": { readonly "confirmed?"?: boolean };
    /** Without a board, the document's. Durations may be texts such as "1:30", dates a control's values. */
    ":schedule/set-setting": {
      readonly "board-id"?: ParagraphId | null;
      readonly key: SettingKey;
      readonly value: unknown;
    };
    /** Says how a value should have been typed. */
    ":schedule/hint-format": { readonly expected: Expected };
    ":schedule/toggle-day-off": { readonly "board-id": ParagraphId; readonly date: IsoDate | PlainDate };
  }
}

/** The document's settings, with what is usual where it has none. */
export function wizardSettings(state: State, now: number): ScheduleSettings {
  const own = documentSettings(state);
  const days = {
    "working-days": own["working-days"] ?? setOf([1, 2, 3, 4, 5]),
    "shooting-date": dateAt(now),
  };
  return {
    ...days,
    // On a Sunday that is the day after.
    "shooting-date": own["shooting-date"] ?? nthShootingDate(days, 0) ?? days["shooting-date"],
    "base-minutes-per-page": own["base-minutes-per-page"] ?? DEFAULT_MINUTES_PER_PAGE,
    "day-length": own["day-length"] ?? 600,
    "day-start": own["day-start"] ?? DEFAULT_DAY_START,
  };
}

const writesAt = (path: readonly string[], settings: object) =>
  Object.entries(settings).map(([name, value]) => [keyPath(...path, keywordOf(name)), value] as const);

handle(":schedule/start-wizard", ({ state, now }) => ({
  ...editing(
    setDocumentPathsOps(
      state,
      writesAt(settingsPath, { "settings-done?": true, ...wizardSettings(state, now) }),
    ),
  ),
  "apply-ops": [{ p: inSchedule(":wizard"), set: { "open?": true } }],
}));

handle(":schedule/set-wizard-setting", (context, { setting, value }) =>
  storing(context, editSetting(context.state, null, setting, value)),
);

handle(":schedule/finish-wizard", ({ state, now }, payload) => {
  const closing = { "apply-ops": [{ p: inSchedule(":wizard"), set: null }] };
  if (!payload?.["confirmed?"]) return closing;
  const settings = wizardSettings(state, now);
  if (scheduleBoards(state).length > 0)
    return { ...closing, ...editing(setPathsOps(mainBoard(state), writesAt([":settings"], settings))) };
  const first = event(":schedule/append-board", { "main?": true, settings, "tracking-source": "wizard" });
  return { ...closing, "dispatch-after": [first] };
});

handle(":schedule/set-setting", (context, { "board-id": boardId, key, value }) => {
  const { state } = context;
  const storingIt = storing(context, editSetting(state, boardId, key, value));
  // The calendar beside it follows the shoot into another month.
  const isTurned = key === ":shooting-date" && activeView(state).date;
  return isTurned ? mergeEffects(storingIt, changingView(state, { date: null })) : storingIt;
});

handle(":schedule/toggle-day-off", (context, { "board-id": boardId, date }) => {
  const day = toIsoDate(date);
  return day ? editing(toggleDayOffOps(context.state, boardId, day)) : formatHint(context, "date");
});

handle(":schedule/hint-format", (context, { expected }) => formatHint(context, expected));
