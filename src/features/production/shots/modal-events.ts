import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { editedScript } from "@client/core/records/script-records";
import { isScheduleMode, uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { ParagraphId } from "@model/document/rich-text";
import type { ShotTarget } from "@model/production/shot-targets";
import { scheduleAnalysis } from "@model/schedule/derivation/derive";
import { derivedOf } from "@model/schedule/derivation/result";
import { dayById } from "@model/schedule/document";
import { sheetOfRow } from "@model/schedule/lookups";
import { reportKindLabel } from "@model/schedule/reports";
import { productionExportTitle, titleOnPapers } from "../export-title";
import { analyze } from "../modes/state";
import { focusTitle } from "./shot-events";
import { selectedRowId, shotListView, shotModeOps, type ViewMode } from "./view";

/** In a schedule; with none of them, its selected row counts. */
type TargetRequest = {
  readonly "day-id"?: ParagraphId | null;
  readonly "sheet-id"?: ParagraphId | null;
  readonly "all-targets?"?: boolean;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":shot-list-mode/open-shot-modal": TargetRequest;
    ":shot-list-mode/close-shot-modal": null;
    ":shot-list-mode/set-modal-target": { readonly "target-id": ParagraphId | null };
    ":shot-list-mode/step-target": { readonly by: 1 | -1 };
    ":shot-list-mode/set-modal-shot": { readonly "shot-id": ParagraphId };
    /** Through the rows that are shown. */
    ":shot-list-mode/step-shot": { readonly by: 1 | -1 };
    ":shot-list-mode/set-modal-view-mode": { readonly mode: ViewMode };
    ":shot-list-mode/create-shot-from-modal!": null;
    ":shot-list-mode/add-shot-for-target": null;
    /** Without a target it prints what the modal shows. */
    ":shot-list-mode/print-view": TargetRequest & {
      readonly "view-mode"?: ViewMode;
      readonly "distro?"?: boolean;
    };
  }
}

export const viewModeSetting = ":shot-list-mode/modal-view-mode";
const targetSetting = ":shot-list-mode/add-shot-target";

function requestedTargetId(state: State, asked: TargetRequest): ParagraphId | undefined {
  if (!isScheduleMode(state) || asked["all-targets?"]) return undefined;
  const rowId = selectedRowId(state);
  return asked["day-id"] ?? asked["sheet-id"] ?? dayById(state, rowId)?.id ?? sheetOfRow(state, rowId)?.id;
}

const showTarget = (state: State, id: ParagraphId | null | undefined): Effects => ({
  "apply-ops": shotModeOps(state, { "modal-target-id": id, "modal-shot-id": null }),
});

const showShot = (state: State, id: ParagraphId): Effects =>
  mergeEffects(
    { "apply-ops": shotModeOps(state, { "modal-shot-id": id }) },
    // A keyboard on the screen would cover the shot.
    state["env-info"]?.["finger-first?"] ? undefined : focusTitle(id),
  );

handle(":shot-list-mode/open-shot-modal", ({ state }, asked = {}) =>
  mergeEffects(
    { "dispatch-first": [analyze], "apply-ops": shotModeOps(state, { "modal-open?": true }) },
    showTarget(state, requestedTargetId(state, asked)),
  ),
);

handle(":shot-list-mode/close-shot-modal", ({ state }) => ({
  "apply-ops": shotModeOps(state, { "modal-open?": false }),
}));
handle(":shot-list-mode/set-modal-target", ({ state }, { "target-id": id }) => showTarget(state, id));
handle(":shot-list-mode/set-modal-shot", ({ state }, { "shot-id": id }) => showShot(state, id));

handle(":shot-list-mode/step-target", ({ state, text }, { by }) => {
  const { targets, target } = shotListView(state, text);
  const next = targets[target ? Math.max(0, targets.indexOf(target) + by) : 0];
  return next && showTarget(state, next.id);
});

handle(":shot-list-mode/step-shot", ({ state, text }, { by }) => {
  const { rows, activeRow } = shotListView(state, text);
  // A sheet that is shot on two days is listed twice.
  const ids = [...new Set(rows.map((row) => row["shot-id"]))];
  const next = activeRow && ids[ids.indexOf(activeRow["shot-id"]) + by];
  return next ? showShot(state, next) : undefined;
});

handle(":shot-list-mode/set-modal-view-mode", ({ state }, { mode }) => ({
  "apply-ops": shotModeOps(state, { "modal-shot-id": null }),
  "dispatch-after": [event(":ui/set-value", { setting: viewModeSetting, value: mode })],
}));

const takesShots = (target: ShotTarget | undefined): target is ShotTarget =>
  target?.kind === ":scene" || target?.kind === ":sheet";

const createFor = ({ id, kind }: ShotTarget): Effects => ({
  dispatch: [
    event(":shot-list-mode/create-shot!", kind === ":sheet" ? { "sheet-id": id } : { "scene-id": id }),
  ],
});

handle(":shot-list-mode/create-shot-from-modal!", ({ state, text }) => {
  const { targets, target, activeRow } = shotListView(state, text);
  const known = activeRow ? targets.find(({ id }) => id === activeRow["target-id"]) : target;
  if (takesShots(known)) return createFor(known);
  const ofDay = target?.["sheet-ids"];
  const choices = targets.filter((each) => takesShots(each) && (!ofDay || ofDay.includes(each.id)));
  if (choices.length === 0) return { dispatch: [event(":shot-list-mode/create-shot!", {})] };
  const add = text("shot-list/add-shot", "Add shot");
  const prompt = event(":ui.prompt/open", {
    message: add,
    select: {
      "none-label": isScheduleMode(state)
        ? text("shot-list/select-sheet", "Select sheet")
        : text("shot-list/select-scene", "Select scene"),
      items: choices.map(({ heading, id }) => [heading, id] as const),
      "disallow-blank?": true,
    },
    "value-key": targetSetting,
    "ok-label": add,
    then: event(":shot-list-mode/add-shot-for-target"),
  });
  return { dispatch: [prompt] };
});

handle(":shot-list-mode/add-shot-for-target", ({ state, text }) => {
  const { targets, target: shown } = shotListView(state, text);
  const chosen = targets.find(({ id }) => id === uiSetting(state, targetSetting));
  if (!takesShots(chosen)) return;
  // The new shot must be among the rows, or it couldn't be shown.
  const isListed = shown ? shown["sheet-ids"]?.includes(chosen.id) : chosen.kind === ":scene";
  return mergeEffects(isListed ? undefined : showTarget(state, chosen.id), createFor(chosen));
});

const printedName = ({ state, text }: HandlerContext): string =>
  titleOnPapers(state.projects, editedScript(state)) || text("untitled", "Untitled");

handle(":shot-list-mode/print-view", (context, asked = {}) => {
  const { state, text, now } = context;
  const isNamed = asked["day-id"] || asked["sheet-id"] || asked["all-targets?"];
  const { rows, target, allLabel } = shotListView(
    state,
    text,
    isNamed ? { "modal-target-id": requestedTargetId(state, asked) } : undefined,
  );
  const kind =
    (asked["view-mode"] ?? uiSetting(state, viewModeSetting)) === ":storyboard"
      ? ":storyboard"
      : ":shot-list";
  const [name, heading] = [printedName(context), target?.heading ?? allLabel];
  const date = target?.kind === ":day" ? derivedOf(scheduleAnalysis(state), target.id).date : undefined;
  const title = productionExportTitle(state, now, reportKindLabel(kind), heading, date);
  const data = { rows, name, heading, "created-at": new Date(now) };
  return {
    "dispatch-after": [
      event(":print-view/open", {
        kind,
        data,
        title,
        filename: `${title}.pdf`,
        "distro?": asked["distro?"],
        date,
      }),
    ],
  };
});
