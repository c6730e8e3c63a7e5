import { event } from "@client/core/loop/events";
import { relativeTime } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { usePending } from "@client/ui/use-pending";
import { placeSettingsTab } from "@features/settings/registry";
import { getIn, isRecord, values } from "@model/data";
import { useId } from "react";
import { type OtherLogin, revokingKey } from "./security-events";

const listFlag = ":desk.session/list-open?";

const isLogin = (value: unknown): value is OtherLogin => isRecord(value) && "session-id" in value;

function LoginRow({ login }: { readonly login: OtherLogin }) {
  const { text } = useApp();
  const id = login["session-id"];
  const since = (date: Date) => [relativeTime(date, { "just-now-caption": text("time/moment", "a moment") })];
  return (
    <SettingRow
      label={text("account/logged-in", "Logged in %1 ago", since(login["inserted-at"]))}
      description={text("account/last-seen", "Last seen %1 ago", since(login["last-used-at"]))}
    >
      <SecondaryButton
        small
        loading={usePending(revokingKey(id))}
        onClick={event(":desk.session/revoke", { "session-id": id })}
      >
        {text("settings/sign-out", "Sign out")}
      </SecondaryButton>
    </SettingRow>
  );
}

function OtherLogins() {
  const { text } = useApp();
  const buttonId = useId();
  const fetched = useQuery(":desk/all-sessions");
  const logins = [...values(fetched)].filter(isLogin).sort((a, b) => +b["last-used-at"] - +a["last-used-at"]);
  const isFetching =
    !fetched || Boolean(getIn(fetched, [":remote/loading?"]) || getIn(fetched, [":cache/loading?"]));
  const isOpen = Boolean(useQuery(":ui/toggled?", listFlag)) && logins.length > 0;
  const label = text("account/logins", "Logged in browsers and devices");
  const isAlone = !isFetching && logins.length === 0;
  return (
    <>
      <SettingRow
        label={label}
        description={isAlone && text("account/no-logins", "No other active devices")}
        controlId={buttonId}
      >
        {isFetching ? (
          <LoadingDots small />
        ) : (
          <IconButton
            id={buttonId}
            icon={isOpen ? ":phosphor/caret-down" : ":phosphor/caret-right"}
            size={16}
            disabled={isAlone}
            aria-label={label}
            aria-expanded={isOpen}
            onClick={event(":ui/toggle", { flag: listFlag })}
          />
        )}
      </SettingRow>
      {isOpen && (
        <div className="ph3 br3 bg-light-ui-off">
          {logins.map((login) => (
            <LoginRow key={login["session-id"]} login={login} />
          ))}
        </div>
      )}
    </>
  );
}

function SecurityPanel() {
  const { text } = useApp();
  const account = useQuery(":current-account");
  return (
    <>
      <SettingRow label={text("session/password", "Password")}>
        <SecondaryButton fontSize="f7" onClick={event(":desk.account/password-prompt")}>
          {account?.["set-up?"]
            ? text("account/change-password", "Change password")
            : text("account/set-password", "Set password")}
        </SecondaryButton>
      </SettingRow>
      <SettingRow label={text("account/two-factor", "Two-factor authentication")}>
        <SecondaryButton fontSize="f7" onClick={event(":desk/tfa!")}>
          {account?.["tfa?"] ? text("remove", "Remove") : text("account/set-up-now", "Set up now")}
        </SecondaryButton>
      </SettingRow>
      <OtherLogins />
    </>
  );
}

placeSettingsTab(":account/security", SecurityPanel);
