import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { accountSettingPath } from "@client/core/state/account-settings";
import { getIn, type Keyword, nameOf, setOf, type ValueSet } from "@model/data";
import { weekdays } from "@model/journal/report-days";
import { failureNotice } from "./profile/account-changes";

declare module "@client/core/loop/events" {
  interface Events {
    ":settings/toggle-progress-report": { readonly "enabled?": boolean };
    ":settings/show-unassigned-scene-numbers": { readonly "show-numbers?": boolean };
    ":cloud-backups/toggle-format": { readonly format: Keyword };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":account/set-progress-report": (params: { readonly "enabled?": boolean }) => object;
  }
}

declare module "@client/core/state/account" {
  interface AccountSettings {
    readonly "excluded-backup-formats"?: ValueSet<Keyword>;
  }
}

handle(":settings/toggle-progress-report", ({ state, text }, { "enabled?": isOn }) => {
  const place = accountSettingPath([":schedule", ":progress-report", ":active?"]);
  const { settings } = state["current-account"] ?? {};
  const hasDay = weekdays.some((day) => getIn(settings, [":schedule", ":days", day]));
  const everyDay = Object.fromEntries(weekdays.map((day) => [nameOf(day), true]));
  return {
    dispatch: isOn && !hasDay ? [event(":settings/set", { p: [":schedule", ":days"], v: everyDay })] : [],
    "apply-ops": [{ p: place, set: isOn }],
    mutate: state["current-account"]?.id && [
      {
        action: action(":account/set-progress-report", { "enabled?": isOn }),
        "keep-as": place,
        refetch: event(":desk/refresh-current-account"),
        "error-notice": failureNotice(text),
      },
    ],
    "dispatch-after": [event(":settings/store-account-locally")],
  };
});

handle(":settings/show-unassigned-scene-numbers", (_, { "show-numbers?": isShown }) => ({
  dispatch: [event(":settings/set", { p: [":show-unassigned-scene-numbers?"], v: isShown })],
}));

handle(":cloud-backups/toggle-format", ({ state }, { format }) => {
  const excluded = state["current-account"]?.settings?.["excluded-backup-formats"] ?? setOf<Keyword>();
  const v = excluded.has(format) ? excluded.delete(format) : excluded.add(format);
  return { dispatch: [event(":settings/set", { p: [":excluded-backup-formats"], v })] };
});
