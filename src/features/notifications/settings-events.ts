import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { type Keyword, lookup, setOf, type ValueSet } from "@model/data";
import {
  type Category,
  kindsOf,
  type NotificationKind,
  type NotificationPlace,
} from "@model/notifications/kinds";
import { disabledKindsAt, isKindOn, levelPaths, type NotificationMode } from "@model/notifications/settings";
import { listPath } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Without an id, the account's own settings. */
    ":notifications.settings/open": NotificationPlace;
    ":notifications.settings/close": null;
    ":notifications.settings/set-mode": { readonly disabled: NotificationMode };
    ":notifications.settings/toggle-kind": { readonly kind: NotificationKind };
    /** `add?` turns its kinds off. */
    ":notifications.settings/toggle-category": { readonly category: Category; readonly "add?": boolean };
  }
}

export const dialogFlag = closesWithScreen(":notifications.settings/open?");

export const settingsOf = (state: State): unknown => accountSetting(state, [":notifications"]);

/** The target with the wider levels that it lies in. Only the open draft has its settings opened. */
export function withWiderLevels(
  target: NotificationPlace,
  openScriptId: string | undefined,
  scripts: State["scripts"],
): NotificationPlace {
  const scriptId = target["script-id"] ?? (target["draft-id"] && openScriptId);
  const projectId = target["project-id"] ?? lookup(scripts, scriptId ?? "")?.["project-id"];
  return { ...target, "script-id": scriptId, "project-id": projectId ?? undefined };
}

const targetOf = (state: State): NotificationPlace =>
  state.edit?.["notifications/system"]?.["settings-target"] ?? {};

const targetOps = (target: NotificationPlace) => [setAt([...listPath, ":settings-target"], target)];

handle(":notifications.settings/open", (_, target = {}) => ({
  "apply-ops": targetOps(target),
  dispatch: [
    event(":notifications/toggle-list", { "close?": true }),
    ...(Object.values(target).some(Boolean)
      ? [event(":ui/toggle-on", { flag: dialogFlag })]
      : [
          event(":ui/toggle-off", { flag: dialogFlag }),
          event(":settings/open", { tab: ":account/notifications", "open?": true }),
        ]),
  ],
}));

handle(":notifications.settings/close", () => ({
  "dispatch-first": [event(":ui/toggle-off", { flag: dialogFlag })],
  "apply-ops": targetOps({}),
}));

const levelOf = (state: State) => levelPaths(targetOf(state))[0];

const settingAtLevel = (state: State, key: Keyword, v: unknown): Effects => ({
  dispatch: [event(":settings/set", { p: [":notifications", ...levelOf(state), key], v })],
});

/** A level's own set starts empty: what the wider ones turn off isn't copied in. */
function switching(state: State, kinds: readonly NotificationKind[], isOff: boolean): Effects {
  const own: ValueSet<unknown> = disabledKindsAt(settingsOf(state), levelOf(state)) ?? setOf();
  return settingAtLevel(state, ":disabled-kinds", isOff ? own.with(kinds) : own.without(kinds));
}

handle(":notifications.settings/set-mode", ({ state }, { disabled }) =>
  settingAtLevel(state, ":disabled", disabled),
);

// The opposite of what the box shows, whichever level has decided that.
handle(":notifications.settings/toggle-kind", ({ state }, { kind }) => {
  const place = withWiderLevels(targetOf(state), state.edit?.draft?.["script-id"], state.scripts);
  return switching(state, [kind], isKindOn(kind, settingsOf(state), place));
});

handle(":notifications.settings/toggle-category", ({ state }, { category, "add?": isOff }) =>
  switching(state, kindsOf(category), isOff),
);
