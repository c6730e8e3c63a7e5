import type { EventId } from "@client/core/loop/events";
import { willBeHandled } from "@client/core/loop/late-code";
import { isFeatureEnabled } from "@client/core/state/feature-flags";
import type { State } from "@client/core/state/state";
import { isFeatureFlag } from "@model/product/feature-flags";

/**
 * Each feature with an event that it handles. An entry names one when its own event doesn't tell: a flag can be
 * turned on while no view draws anything for it.
 */
const features = {
  ":ai-edits": ":commands.step/ai-edits",
  ":ai-tasks": ":ai.tasks/open-sidebar",
  ":alternates": ":alts/switch-into-document",
  ":board": ":outline/add-beat",
  ":developer-tools": ":dev/inspect",
  ":settings": ":settings-menu/open-tab",
  ":snapshots": ":snapshots/apply-changes-menu",
  ":support": ":support/toggle",
  ":table-read": ":table-read/toggle",
} as const satisfies Record<string, EventId>;

export type FeatureFlag = keyof typeof features;

export const hasFeature = (state: State, flag: FeatureFlag): boolean =>
  willBeHandled(features[flag]) && (!isFeatureFlag(flag) || isFeatureEnabled(state, flag));
