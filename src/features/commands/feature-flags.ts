import { type EventId, handlerOf } from "@client/core/loop/events";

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

export const isFeatureEnabled = (flag: FeatureFlag): boolean => handlerOf(features[flag]) !== undefined;
