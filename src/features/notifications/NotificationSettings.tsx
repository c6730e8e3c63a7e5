import { event } from "@client/core/loop/events";
import { scriptName } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { RadioChoices } from "@client/ui/buttons/CheckButton";
import { SettingSwitch, SettingsHeading } from "@client/ui/displays/SettingRow";
import { Checkbox, type CheckStatus } from "@client/ui/inputs/Checkbox";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { lookup } from "@model/data";
import {
  kindsOf,
  type NotificationPlace,
  notificationCategories,
  notificationKindIndex,
} from "@model/notifications/kinds";
import { isKindOn, notificationMode, wantsMails } from "@model/notifications/settings";
import { useId, useRef } from "react";
import { withWiderLevels } from "./settings-events";

type CheckRowProps = { readonly label: string; readonly status: CheckStatus; readonly onClick: () => void };

function CheckRow({ label, ...box }: CheckRowProps) {
  const id = useId();
  return (
    <div className="notification-check">
      <label htmlFor={id}>{label}</label>
      <Checkbox id={id} {...box} />
    </div>
  );
}

function CustomPanel({ place }: { readonly place: NotificationPlace }) {
  const { dispatch, text } = useApp();
  const settings = useQuery(":notifications/settings");
  return (
    <section>
      <SettingsHeading label={text("notifications/custom", "Custom")} />
      {notificationCategories.map(({ id, label }) => {
        const kinds = kindsOf(id);
        const on = kinds.filter((kind) => isKindOn(kind, settings, place));
        const isFull = on.length === kinds.length;
        return (
          <div key={id} className="notification-category">
            <CheckRow
              label={text(...label)}
              status={isFull ? ":checked" : on.length > 0 ? ":partly-checked" : ":unchecked"}
              onClick={() =>
                dispatch(event(":notifications.settings/toggle-category", { category: id, "add?": isFull }))
              }
            />
            {kinds.map((kind) => (
              <CheckRow
                key={kind}
                label={text(`notifications.setting/${kind}`, notificationKindIndex[kind]["setting-label"])}
                status={on.includes(kind) ? ":checked" : ":unchecked"}
                onClick={() => dispatch(event(":notifications.settings/toggle-kind", { kind }))}
              />
            ))}
          </div>
        );
      })}
    </section>
  );
}

function useModeChoices() {
  const { text } = useApp();
  const mentions = text(
    "notifications/mentions-info",
    "Get notified only when someone **@mentions** you or replies to one of your comments",
  );
  const [before, bold, after] = mentions.split("**");
  return [
    {
      value: ":none",
      label: text("notifications/all", "All"),
      description: text(
        "notifications/all-info",
        "Receive all notifications in real time while you're using the app",
      ),
    },
    {
      value: ":all-but-mentions",
      label: text("notifications/mentions", "Only mentions and replies"),
      description: (
        <>
          {before}
          <b className="semibold">{bold}</b>
          {after}
        </>
      ),
    },
    {
      value: ":custom",
      label: text("notifications/custom", "Custom"),
      description: text("notifications/custom-info", "Choose which notifications you want to receive"),
    },
    {
      value: ":all",
      label: text("notifications/none", "None"),
      description: text("notifications/none-info", "Disable notifications"),
    },
  ] as const;
}

function ModePanel({ target }: { readonly target: NotificationPlace }) {
  const { dispatch, text } = useApp();
  const settings = useQuery(":notifications/settings");
  const place = withWiderLevels(target, useQuery(":edited-script-id"), useQuery(":scripts/all"));
  const mode = notificationMode(settings, place);
  const isMailing = wantsMails(settings);
  return (
    <div className="notification-modes">
      <RadioChoices
        aria-label={text("notifications/enabled", "Enabled Notifications")}
        choices={useModeChoices()}
        current={mode}
        onChoose={(disabled) => dispatch(event(":notifications.settings/set-mode", { disabled }))}
      />
      {useQuery(":feature-enabled?", ":notifications.settings/emails-feature") && (
        <SettingSwitch
          label={text("notifications/emails", "Also send unseen notifications as emails")}
          on={isMailing}
          onClick={() =>
            dispatch(event(":settings/set", { p: [":notifications", ":emails", ":unseen"], v: !isMailing }))
          }
        />
      )}
      {mode === ":custom" && <CustomPanel place={place} />}
    </div>
  );
}

export function AccountNotificationsPanel() {
  const { text } = useApp();
  return (
    <>
      <SettingsHeading label={text("notifications/enabled", "Enabled Notifications")} />
      <ModePanel target={{}} />
    </>
  );
}

function useTargetTexts(
  target: NotificationPlace,
): readonly [level: string, name: string | null | undefined] {
  const { text } = useApp();
  const draft = lookup(useQuery(":draft-infos/all"), target["draft-id"] ?? "");
  const script = lookup(useQuery(":scripts/all"), target["script-id"] ?? "");
  const project = lookup(useQuery(":projects/all"), target["project-id"] ?? "");
  if (target["draft-id"]) return [text("draft", "Draft"), draft?.description];
  return target["script-id"]
    ? [text("script", "Script"), script && scriptName(script, text)]
    : [text("project", "Project"), project?.name];
}

export function NotificationSettingsDialog() {
  const { text } = useApp();
  const current = useQuery(":notifications.settings/target") ?? {};
  // The dialog fades out with what it showed.
  const last = useRef(current);
  if (Object.values(current).some(Boolean)) last.current = current;
  const [level, name] = useTargetTexts(last.current);
  return (
    <div className="dialog-panel notification-dialog">
      <DialogHeader
        id="notification-settings-title"
        title={text("notifications/settings-title", "%1 Notifications", [level])}
        close={event(":notifications.settings/close")}
      />
      <div className="notification-dialog-body">
        <p className="notification-dialog-target">
          <span className="truncate">
            {text("notifications/settings-for", "Settings for ‘%1’", [
              name?.trim() || text("untitled", "Untitled"),
            ])}
          </span>
          <LinkButton fontSize="f7" onClick={event(":notifications.settings/open", {})}>
            {text("notifications/open-account-settings", "Open account settings...")}
          </LinkButton>
        </p>
        <ModePanel target={last.current} />
      </div>
    </div>
  );
}
