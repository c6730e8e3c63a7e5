/*
 * Draws the share modal and registers it with the shell, which opens it by its flag. A single
 * query supplies the share target and the viewer's role; the target's links, invites and
 * collaborators are then handed to the row components. Who may invite and who may manage
 * collaborators are decided separately, so the two sections don't depend on the same test. Loading
 * this module is enough to place the modal.
 */
import { event } from "@client/core/loop/events";
import { scriptName } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { placeModal } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import type { Collaborator } from "@features/drafts/collaborators";
import { lookup } from "@model/data";
import { assistantAccountId } from "@model/product/assistant";
import { implies } from "@model/sharing/roles";
import { CollaboratorRow } from "./CollaboratorRow";
import { HiddenDraftNote } from "./HiddenDraftNote";
import { InviteLinkForm, InviteLinkRow } from "./InviteLinks";
import { InviteForm, PendingInvitationRow } from "./InvitePeople";
import { shareTargetLabel } from "./roles";
import { mayInvite, shareModalFlag } from "./share-modal";

/**
 * One event serves both the close button and the shadow behind the modal. Since it carries
 * "close?", it asks for closing rather than a plain toggle.
 */
const close = event(":share-modal/toggle", { "close?": true });

/**
 * Groups grants by account so that a person with several grants gets one row. Grants x, y, x of
 * accounts a, b, a become [a, [first, third]] and [b, [second]]: a Map keeps the order in which
 * accounts first appear.
 */
function byAccount(grants: readonly Collaborator[]) {
  const accounts = new Map<string, readonly [Collaborator, ...Collaborator[]]>();
  for (const grant of grants) {
    const earlier = accounts.get(grant["account-id"]);
    // The assistant's account is left out, so it never gets a row. The tuple type records that a
    // listed account has at least one grant.
    if (grant["account-id"] !== assistantAccountId)
      accounts.set(grant["account-id"], earlier ? [...earlier, grant] : [grant]);
  }
  return [...accounts];
}

/**
 * Runs its queries before the early return, as hooks must, and so copes with a missing target
 * until then. With nothing to share it renders nothing.
 */
function ShareModal() {
  const { text } = useApp();
  const shown = useQuery(":share-modal");
  const projectId = shown?.target["project-id"];
  const isLoading = useQuery(":projects/collabs", projectId ?? "")?.["remote/loading?"];
  const account = useQuery(":current-account");
  const scripts = useQuery(":scripts/all");
  if (!shown) return null;
  const { target } = shown;
  const script = lookup(scripts, target["script-id"] ?? "");
  // A script found in the records gives its current name; otherwise the target's own description
  // is used. If that is blank too, the heading says "Untitled".
  const name = script ? scriptName(script, text) : target.description.trim();
  // Asks whether the viewer's role includes admin rights. It controls the rows' management options
  // and the note for everyone else, while mayInvite governs the invite section.
  const canManage = implies(shown["my-role"], "admin");
  return (
    <div id="share-modal" className="dialog-panel share-modal">
      <header>
        <div id="share-modal-title" className="minw-0 flex-g1">
          <h2>{text("share/title", "Share %1", [shareTargetLabel(text, target)])}</h2>
          <p className="dialog-title is-bold truncate">{name || text("share/untitled", "Untitled")}</p>
        </div>
        {isLoading && <LoadingDots small color="primary" />}
        <IconButton icon=":ui/close" size={16} aria-label={text("ui/close", "Close")} onClick={close} />
      </header>
      <div className="share-body">
        {mayInvite(shown, account) && (
          <section>
            <InviteLinkForm />
            <ul aria-label={text("share/links", "Links")}>
              {target.links.map((link) => (
                <InviteLinkRow key={link.id} link={link} />
              ))}
            </ul>
            <InviteForm target={target} />
          </section>
        )}
        <section>
          {!canManage && (
            <p className="mb2 muted">{text("share/admins-only", "Only an admin can invite people.")}</p>
          )}
          {target["draft-id"] && target["hidden-collabs"].length > 0 && (
            <HiddenDraftNote draftId={target["draft-id"]} hidden={target["hidden-collabs"]} />
          )}
          <ul aria-label={text("share/people", "People")}>
            {target.invites.map((invitation) => (
              <PendingInvitationRow key={invitation.id} invitation={invitation} />
            ))}
            {byAccount(target.collabs).map(([id, grants]) => (
              <CollaboratorRow
                key={id}
                grants={grants}
                isProject={Boolean(projectId)}
                canManage={canManage}
                isLoading={Boolean(isLoading)}
              />
            ))}
          </ul>
        </section>
      </div>
    </div>
  );
}

// The labelling id must match the one on the title block inside the modal, or the dialog loses its
// accessible name.
placeModal("share", {
  open: shareModalFlag,
  shadowEvent: close,
  "aria-labelledby": "share-modal-title",
  view: ShareModal,
});
