import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Avatar } from "@client/ui/displays/Avatar";

/** A phone has no sidebar: this is where it signs out. */
export function AccountPage() {
  const { text } = useApp();
  const account = useQuery(":current-account");
  return (
    <section className="desk-section">
      <h2>{text("desk/profile", "Profile")}</h2>
      <div className="flex-c gap2p5 mv3">
        <Avatar member={{ ...account, color: "purple" }} />
        <div className="minw-0">
          <p className="medium truncate">{account?.name}</p>
          <p className="f7 muted truncate">{account?.email}</p>
        </div>
      </div>
      <SecondaryButton icon=":settings/sign-out" onClick={event(":logout", { "prompt?": true })}>
        {text("settings/sign-out", "Sign out")}
      </SecondaryButton>
    </section>
  );
}
