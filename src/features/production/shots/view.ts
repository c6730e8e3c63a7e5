/*
 * Works out what a shot list modal shows from the document, scripts, breakdown and the modal's own
 * mode. There are two entrances: shotListView reads a plain state, useShotListView subscribes
 * through queries. Both collect the same inputs, turn them into targets and then pick the chosen
 * target, its rows and the active row. In the schedule the targets come from a board, elsewhere
 * from scenes. Nothing is stored here, so the result has to be derived again whenever an input
 * changes.
 */
import { isScheduleMode } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { type App, useApp, useQuery } from "@client/core/views/view";
import { lookup } from "@model/data";
import { type AnalysedPlaces, tempSceneNumbersOf } from "@model/document/analysis/analysis-readers";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { Breakdown } from "@model/production/breakdown";
import {
  type ShotRow,
  type ShotTarget,
  sceneTargets,
  scheduleTargets,
  shownRows,
} from "@model/production/shot-targets";
import { boardToShow } from "@model/schedule/document";
import { useMemo } from "react";
import { breakdownOf, changesOf, type ShotListMode } from "../modes/state";

export const shotModeOps = changesOf<ShotListMode>("shot-list-mode");

/**
 * The selection is kept per board, so the opened id goes through boardToShow first. That way the
 * row is read from the same board that the schedule targets are built from.
 */
export function selectedRowId(state: State): ParagraphId | undefined {
  const { "on-board": boards, "board-id": openedId } = state.edit?.schedule ?? {};
  return lookup(boards, boardToShow(state, openedId)?.id ?? "")?.selection?.["row-id"] ?? undefined;
}

export type ViewMode = ":table" | ":storyboard";

/** What the modal shows. A target or shot that is no longer listed counts as none. */
export type ShotListView = {
  readonly targets: readonly ShotTarget[];
  readonly target: ShotTarget | undefined;
  readonly rows: readonly ShotRow[];
  readonly activeRow: ShotRow | undefined;
  readonly allLabel: string;
};

/**
 * The inputs that the targets depend on. Both entrances fill it, so a new input has to be added to
 * both and to the dependency list of the memo.
 */
type Source = {
  readonly document: Document | undefined;
  readonly scripts: State["scripts"];
  readonly breakdown: Breakdown;
  readonly isSchedule: boolean;
  readonly boardId: ParagraphId | undefined;
  readonly places: AnalysedPlaces | null | undefined;
};

function targetsOf(source: Source, text: App["text"]): readonly ShotTarget[] {
  // With the default wording, number 3 becomes "Day 3".
  const numberedDay = (number: number) => text("schedule/day-number", "Day %1", [number]);
  if (source.isSchedule) return scheduleTargets(source, boardToShow(source, source.boardId)?.id, numberedDay);
  return sceneTargets(
    source,
    source.breakdown,
    text("shot-list/no-scene", "No scene"),
    source.places ? tempSceneNumbersOf(source.places) : undefined,
  );
}

function viewOf(
  targets: readonly ShotTarget[],
  mode: ShotListMode | undefined,
  inSchedule: boolean,
  text: App["text"],
): ShotListView {
  const target = targets.find(({ id }) => id === mode?.["modal-target-id"]);
  // The active row is searched among these rows and not in all targets, so a shot that shownRows
  // leaves out can't be active.
  const rows = shownRows(targets, target);
  const allLabel = inSchedule ? text("all-days", "All Days") : text("all-scenes", "All Scenes");
  return {
    targets,
    target,
    rows,
    allLabel,
    activeRow: rows.find((row) => row["shot-id"] === mode?.["modal-shot-id"]),
  };
}

/**
 * Passing a mode lets a caller ask about one that isn't in the state; leaving it out, or passing
 * undefined, takes the state's own.
 */
export function shotListView(
  state: State,
  text: App["text"],
  mode = state.edit?.["shot-list-mode"],
): ShotListView {
  const boardId = state.edit?.schedule?.["board-id"];
  const source = {
    document: state.document,
    scripts: state.scripts,
    breakdown: breakdownOf(state),
    isSchedule: isScheduleMode(state),
    boardId,
    places: state.edit?.analysis,
  };
  return viewOf(targetsOf(source, text), mode, source.isSchedule, text);
}

export function useShotListView(): ShotListView {
  const { text } = useApp();
  const document = useQuery(":breakdown-mode/analysed");
  const scripts = useQuery(":scripts/all");
  const breakdown = useQuery(":breakdown-mode/analysis");
  const inSchedule = Boolean(useQuery(":drafts/schedule?"));
  const boardId = useQuery(":schedule/opened-board-id");
  const places = useQuery(":analysis/places");
  // The mode is no dependency, so choosing another target or shot reuses the targets and runs only
  // viewOf again.
  const targets = useMemo(
    () => targetsOf({ document, scripts, breakdown, isSchedule: inSchedule, boardId, places }, text),
    [document, scripts, breakdown, inSchedule, boardId, places, text],
  );
  return viewOf(targets, useQuery(":shot-list-mode/state"), inSchedule, text);
}
