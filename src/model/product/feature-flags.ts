/** What an operator can switch off with the setting `FEATURES_OFF`. Everything else is on for everybody. */
export const featureFlags = [
  ":ai-edits",
  ":ai-tasks",
  ":api",
  ":audit-log",
  ":breakdown-mode",
  ":distro",
  ":import-url",
  ":lang",
  ":notes-refs",
  ":notifications.settings/emails-feature",
  ":novel",
  ":project-duplication",
  ":revert-mode-all",
  ":revision-order",
  ":streak-calendar",
  ":table-read",
  ":translation-mode",
  ":video-gen",
] as const;

export type FeatureFlag = (typeof featureFlags)[number];

export const isFeatureFlag = (value: unknown): value is FeatureFlag =>
  (featureFlags as readonly unknown[]).includes(value);
