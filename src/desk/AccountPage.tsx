import { event } from "../core/events";
import { useApp, useQuery } from "../core/view";
import { Avatar } from "../ui/Avatar";
import { SecondaryButton } from "../ui/buttons";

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
