import { type AppEvent, event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { question } from "@client/core/views/queries";
import type { Text } from "@client/core/views/translation";
import type { Keyword } from "@model/data";
import { openDraftProjectId, settingsContext } from "./context";
import { closeSettings, modalFlag } from "./modal-place";
import { groups, settingsTabFor } from "./tabs";

declare module "@client/core/loop/events" {
  interface Events {
    /** Without `open?` it closes settings that are open. `tab` may also name a group, or `:teams`. */
    ":settings/open": { readonly tab?: Keyword; readonly "project-id"?: string; readonly "open?"?: boolean };
    ":settings-menu/open-tab": { readonly tab: Keyword };
  }
}

/** A narrow window shows either the list or the panel. */
export const panelFlag = ":settings/panel-shown?";
export const tabSetting = ":settings-menu/open-tab";

const openTeams = event(":ui/toggle-on", { flag: ":team-management/open?" });

function refusalText(text: Text, tab: Keyword): string {
  switch (tab) {
    case ":production/locked-pages":
      return text("production/page-lock-alt-draft-disabled", "Pages can only be locked in the main draft.");
    case ":production/numbers":
    case ":production/scene-numbers":
    case ":production/dialog-numbers":
      return text("numbers/alt-draft", "Numbers can only be assigned in the main draft.");
    default:
      return text("production/alt-draft", "Production settings can only be changed in the main draft.");
  }
}

const refusal = (text: Text, tab: Keyword): AppEvent =>
  event(":notifications/show", { kind: ":warn", message: refusalText(text, tab) });

handle(":settings/open", ({ state, text }, payload) => {
  const { tab, "project-id": named, "open?": opens } = payload ?? {};
  const resolved = tab && settingsTabFor(settingsContext(state), tab);
  const closePopover = event(":ui/toggle-off", { flag: ":settings/popover-open?" });
  if (tab && resolved?.kind === ":refused") return { dispatch: [closePopover, refusal(text, tab)] };
  if (resolved?.kind === ":teams") return { dispatch: [closePopover, closeSettings, openTeams] };
  return {
    "apply-ops": [
      setAt([":edit", ":settings-menu", ":project-id"], named ?? openDraftProjectId(state) ?? null),
    ],
    // Safe: whoever names a project has its id from a record.
    subscribe: named ? [{ route: question(":projects", named as never) }] : [],
    dispatch: [
      closePopover,
      tab ? event(":settings-menu/open-tab", { tab }) : event(":ui/toggle-off", { flag: panelFlag }),
      event(":ui/toggle", { flag: modalFlag, "open?": opens }),
    ],
  };
});

handle(":settings-menu/open-tab", ({ state, text }, { tab }) => {
  const resolved = settingsTabFor(settingsContext(state), tab);
  if (resolved.kind === ":refused") return { dispatch: [refusal(text, tab)] };
  if (resolved.kind === ":teams") return { dispatch: [openTeams] };
  const isGroup = groups.some(({ id }) => id === tab);
  return {
    "dispatch-after": [
      event(":ui/set-value", { setting: tabSetting, value: resolved.tab }),
      event(isGroup ? ":ui/toggle-off" : ":ui/toggle-on", { flag: panelFlag }),
    ],
  };
});
