import { isDeskTopic } from "@client/core/records/desk-records";
import { editedScript, type ProjectId, sharedProjectId } from "@client/core/records/script-records";
import { isDocumentFlavour, isUiToggled } from "@client/core/state/accessors";
import { isGuest, signedInAccount } from "@client/core/state/account";
import { isFeatureEnabled } from "@client/core/state/feature-flags";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { getIn, lookup } from "@model/data";

declare module "@client/core/state/state" {
  interface EditState {
    readonly "settings-menu"?: { readonly "project-id"?: ProjectId | null };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":settings-menu/context": () => SettingsContext;
    /** The project that the panels of the Project group are about. */
    ":settings-menu/project-id": () => ProjectId | undefined;
  }
}

/** All that decides which groups and entries the settings have. */
export type SettingsContext = ReturnType<typeof settingsContext>;

export const openDraftProjectId = (state: State): ProjectId | undefined =>
  isDeskTopic(state.topic) ? undefined : sharedProjectId(editedScript(state));

const settingsProjectId = (state: State): ProjectId | undefined =>
  state.edit?.["settings-menu"]?.["project-id"] ?? openDraftProjectId(state);

const isFilledList = (value: unknown): boolean => Array.isArray(value) && value.length > 0;

export function settingsContext(state: State) {
  const isDesk = isDeskTopic(state.topic);
  const script = isDesk ? undefined : editedScript(state);
  const projectId = settingsProjectId(state);
  const project = projectId && lookup(state.projects, projectId);
  const kind = state.topic?.[0];
  const account = signedInAccount(state);
  const isLocked = getIn(state.edit, [":readonly?"]) || getIn(state.edit, [":pending-import?"]);
  return {
    isDesk,
    /** A review can be read without any account. */
    isVisitor: !account,
    isGuest: !account || isGuest(account),
    isDocumentFlavour: isDocumentFlavour(state),
    hasScript: script !== undefined,
    isSchedule: Boolean(script?.info?.["schedule?"]),
    mayWrite: (kind === ":drafts" || kind === ":merge") && !isLocked,
    projectRole: project?.role,
    isDebugging: isUiToggled(state, ":support/debug-active?"),
    hasApi: isFeatureEnabled(state, ":api"),
    hasDistribution: isFeatureEnabled(state, ":distro"),
    hasRevisionOrder:
      isFeatureEnabled(state, ":revision-order") ||
      isFilledList(getIn(script?.info, [":production", ":revision-order"])),
    hasBreakdownTags: Boolean(script?.["project-production"]?.["tags-created?"]),
  };
}

// Asked only while the settings are open, so that typing pays nothing for looking at the whole state.
query(":settings-menu/context", () => ({
  inputs: [question(":state")],
  derive: settingsContext,
  "check-equals?": true,
}));

query(":settings-menu/project-id", () => ({
  inputs: [question(":state")],
  derive: settingsProjectId,
}));
