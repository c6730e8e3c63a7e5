import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { viewModeSetting } from "@features/production/shots/modal-events";
import { inSchedule } from "@features/schedule/state";
import type { ParagraphId } from "@model/document/rich-text";

const reportKinds = [":call-sheet", ":oneliner", ":shot-list", ":storyboard", ":sides"] as const;

export type ReportKind = (typeof reportKinds)[number];

/** No day means all days, where a report can have them. */
type OfDay = { readonly "day-id"?: ParagraphId | undefined };
type ExportModal = OfDay & { readonly tab: ReportKind };

declare module "@features/schedule/state" {
  interface ScheduleState {
    readonly "export-modal"?: ExportModal | null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    /** Nothing while it is closed. */
    ":schedule/export-modal": () => ExportModal | null | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule/close-export-modal": null;
    ":schedule/export-modal-set-tab": Pick<ExportModal, "tab">;
    ":schedule/export-modal-set-day": OfDay;
    ":schedule/export-modal-export": OfDay;
    ":schedule/export-modal-distribute": OfDay;
    ":schedule/export-modal-preview": OfDay;
  }
}

const path = inSchedule(":export-modal");

query(":schedule/export-modal", () => path);

const modalOf = (state: State) => state.edit?.schedule?.["export-modal"];

const setting = (modal: ExportModal | null): Effects => ({ "apply-ops": [{ p: path, set: modal }] });

handle(":schedule/open-export-modal", (_, asked) =>
  setting({
    tab: reportKinds.find((kind) => kind === asked?.tab) ?? ":call-sheet",
    "day-id": asked?.["day-id"] ?? undefined,
  }),
);

handle(":schedule/close-export-modal", ({ state }) => (modalOf(state) ? setting(null) : undefined));

for (const id of [":schedule/export-modal-set-tab", ":schedule/export-modal-set-day"] as const) {
  handle(id, ({ state }, change) => {
    const modal = modalOf(state);
    return modal ? setting({ ...modal, ...change }) : undefined;
  });
}

const close = event(":schedule/close-export-modal");

const shotTargets = (dayId: ParagraphId | undefined) =>
  dayId ? { "day-id": dayId } : { "all-targets?": true };
const shotViewMode = (kind: ReportKind) => (kind === ":storyboard" ? ":storyboard" : ":table");

function outputEvents(
  kind: ReportKind,
  dayId: ParagraphId | undefined,
  isDistributed: boolean,
): readonly AppEvent[] {
  const distro = { "distro?": isDistributed };
  switch (kind) {
    case ":sides":
      return dayId
        ? [
            event(isDistributed ? ":schedule.sides/distribute" : ":schedule.sides/export", {
              "day-id": dayId,
            }),
          ]
        : [];
    case ":call-sheet":
      return [close, event(":schedule.call-sheet/print", { ...distro, "day-id": dayId })];
    case ":oneliner":
      return [close, event(":schedule.call-sheet/print", { ...distro, "oneliner?": true })];
    default:
      return [
        close,
        event(":shot-list-mode/print-view", {
          ...distro,
          ...shotTargets(dayId),
          "view-mode": shotViewMode(kind),
        }),
      ];
  }
}

for (const [id, isDistributed] of [
  [":schedule/export-modal-export", false],
  [":schedule/export-modal-distribute", true],
] as const) {
  handle(id, ({ state }, { "day-id": dayId }) => {
    const kind = modalOf(state)?.tab;
    return kind && { dispatch: outputEvents(kind, dayId, isDistributed) };
  });
}

handle(":schedule/export-modal-preview", ({ state }, { "day-id": dayId }) => {
  const kind = modalOf(state)?.tab;
  if (kind === ":call-sheet" || kind === ":oneliner")
    return {
      dispatch: [
        event(":schedule.call-sheet/open-modal", { "day-id": dayId, "oneliner?": kind === ":oneliner" }),
      ],
    };
  if (!kind || kind === ":sides") return;
  return {
    dispatch: [
      close,
      event(":ui/set-value", { setting: viewModeSetting, value: shotViewMode(kind) }),
      event(":shot-list-mode/open-shot-modal", shotTargets(dayId)),
    ],
  };
});
