import { type AppEvent, event } from "@client/core/loop/events";
import { isGuest } from "@client/core/state/account";
import { useApp, useQuery } from "@client/core/views/view";
import { Placed } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { Select } from "@client/ui/pickers/Select";
import { usePending } from "@client/ui/use-pending";
import { placeSettingsTab } from "@features/settings/registry";
import { AccountDeletion } from "./AccountDeletion";
import { PictureBox } from "./PictureBox";
import "./profile.css";

type ValueRowProps = {
  readonly label: string;
  readonly value: string | undefined;
  readonly button: string;
  readonly onClick: AppEvent;
};

/** The button stays while the value is saved, so that the focus has somewhere to come back to. */
function ValueRow({ label, value, button, onClick }: ValueRowProps) {
  const isSaving = usePending(":accounts/edit");
  return (
    <SettingRow label={label}>
      {isSaving ? <LoadingDots small /> : <span className="profile-value">{value}</span>}
      <SecondaryButton fontSize="f7" extraClass="flex-n" onClick={onClick}>
        {button}
      </SecondaryButton>
    </SettingRow>
  );
}

const languages = [
  { value: ":en", label: "English" },
  { value: ":fr", label: "Français" },
];

function LanguageRow() {
  const { dispatch, text } = useApp();
  const isFrench = useQuery(":env-info")?.locale === ":fr";
  const label = text("account/language", "Interface Language");
  return (
    <SettingRow label={label}>
      <Select
        aria-label={label}
        align=":right"
        entries={languages}
        activeValue={isFrench ? ":fr" : ":en"}
        onSelect={({ value }) =>
          dispatch(event(":settings/set-locale", { locale: value === ":fr" ? ":fr" : ":en" }))
        }
      />
    </SettingRow>
  );
}

export function ProfilePanel() {
  const { text } = useApp();
  const account = useQuery(":current-account");
  const isDeleting = useQuery(":desk/deleting-account?");
  const isIos = useQuery(":system/ios?");
  const hasLanguages = useQuery(":feature-enabled?", ":lang");
  if (!account) return null;
  if (isDeleting) return <AccountDeletion />;
  if (isGuest(account)) return <p className="f6 muted">{text("account/guest", "You are a guest")}</p>;
  const description = isIos
    ? text("account/info-name", "Your name will be visible to your collaborators.")
    : text("account/info-picture", "Your name and profile picture will be visible to your collaborators.");
  return (
    <>
      <SettingRow label={text("account/info", "Account Info")} description={description}>
        {!isIos && <PictureBox account={account} />}
      </SettingRow>
      <ValueRow
        label={text("account/display-name", "Display Name")}
        value={account.name}
        button={text("account/change-name", "Change name")}
        onClick={event(":desk.account/name-prompt")}
      />
      <ValueRow
        label={text("account/email", "Email")}
        value={account.email}
        button={text("account/change-email", "Change email")}
        onClick={event(":desk.account/email-prompt")}
      />
      {hasLanguages && <LanguageRow />}
      <Placed at="backups/folder-row" />
      <Placed at="backups/profile-rows" />
      <SettingRow label={text("account", "Account")}>
        <SecondaryButton fontSize="f7" onClick={event(":desk/toggle-delete-account", {})}>
          {text("account/close", "Close account")}
        </SecondaryButton>
      </SettingRow>
      <div className="mt3">
        <SecondaryButton
          fontSize="f7"
          icon=":settings/sign-out"
          onClick={event(":logout", { "prompt?": true })}
        >
          {text("settings/sign-out", "Sign out")}
        </SecondaryButton>
      </div>
      <div className="profile-footer">
        <Placed at="desk/footer" />
      </div>
    </>
  );
}

placeSettingsTab(":account/profile", ProfilePanel);
