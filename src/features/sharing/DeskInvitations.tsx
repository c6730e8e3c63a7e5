import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { askFirst } from "@client/ui/overlays/prompt";
import { usePending } from "@client/ui/use-pending";
import { shareTargetLabel } from "./roles";
import type { Invitation } from "./share-target";

/** What was sent to this account's address and waits for an answer. */
export function DeskInvitations() {
  const { text } = useApp();
  const invitations = useQuery(":invitations/received");
  if (invitations.length === 0) return null;
  return (
    <section className="desk-section">
      <h2>{text("desk/invites", "Invites")}</h2>
      <ul className="desk-invitations">
        {invitations.map((invitation) => (
          <Row key={invitation.id} invitation={invitation} />
        ))}
      </ul>
    </section>
  );
}

function Row({ invitation }: { readonly invitation: Invitation }) {
  const { text } = useApp();
  const { id, info } = invitation;
  const isAccepting = usePending([":invitations/accept", id]);
  const isRejecting = usePending([":invitations/reject", id]);
  const kind = shareTargetLabel(text, invitation);
  const loss = text("desk/reject-info", "After that only a new invitation lets you in.");
  return (
    <li>
      <div>
        <div className="semibold truncate">{info.title?.trim() || text("share/untitled", "Untitled")}</div>
        <div className="muted f7">
          {text("desk/invitation-draft", "%1 invited you to collaborate on a %2", [info.inviter, kind])}
        </div>
      </div>
      <SecondaryButton
        loading={isRejecting}
        onClick={askFirst(text, event(":invitations/decline", { id }), loss)}
      >
        {text("desk/reject", "Reject")}
      </SecondaryButton>
      <PrimaryButton loading={isAccepting} onClick={event(":invitations/accept", { id })}>
        {text("desk/accept", "Accept")}
      </PrimaryButton>
    </li>
  );
}
