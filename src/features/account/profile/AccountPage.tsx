import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { panelOf } from "@features/settings/registry";
import { ProfilePanel } from "./ProfilePanel";

/** The desk's account tab. A phone has no sidebar, so this is also its way into the settings. */
function AccountPage() {
  const { text } = useApp();
  const Notifications = panelOf(":account/notifications");
  return (
    <div className="account-page">
      {Notifications && (
        <section>
          <Notifications />
        </section>
      )}
      <section>
        <SettingsHeading label={text("desk/profile", "Profile")}>
          <SecondaryButton fontSize="f7" icon=":phosphor/gear-six" onClick={event(":settings/open", {})}>
            {text("settings/all", "All Settings")}
          </SecondaryButton>
        </SettingsHeading>
        <ProfilePanel />
      </section>
    </div>
  );
}

placeView("account/page", AccountPage);
