/*
 * Lets someone choose people, groups or addresses to invite, and shows invitations that are still
 * pending. The chosen entries, the role, the guest choice and the guests' names live in the app's
 * shared settings, so the small components here pass little to one another and sendInvitation is
 * given no values by the button. Choosing an entry brings up the footer; picking guest access
 * there brings up a name field for each chosen address. Once an invitation is part of the share
 * target, its row is drawn from that record and no longer from the form's settings.
 */
import { event } from "@client/core/loop/events";
import { isValidEmail } from "@client/core/views/email";
import { useApp, useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { GrayAvatar, type PersonEntry } from "@client/ui/displays/people";
import { ContactSelect } from "@client/ui/pickers/ContactSelect";
import { Select } from "@client/ui/pickers/Select";
import { useAnswers } from "@client/ui/use-answers";
import { usePending } from "@client/ui/use-pending";
import { Note } from "@features/account/sign-in/form-parts";
import { LocalMailNote } from "@features/account/sign-in/LocalMailNote";
import { guestNameSetting, inviteesIn, sendInvitation } from "./invite";
import { roleLabel, shareTargetLabel } from "./roles";
import { NextRoleSelect, RevokeMenu, ShareRow } from "./share-parts";
import { accountsWithin, type Invitation, type ShareTarget } from "./share-target";

/**
 * Names the set that holds the chosen entries; reading, adding and removing must use the same key.
 */
const setting = ":share-modal/invitees";

/**
 * An entry can be invited through an account, contact or group id, or failing those through a
 * well-formed address. One entry that fails this disables the send button for the whole list.
 */
const isReachable = (entry: PersonEntry): boolean =>
  Boolean(entry["account-id"] ?? entry["contact-id"] ?? entry["group-id"]) || isValidEmail(entry.email);

/**
 * Takes what stands before the "@": "ada@host" gives "ada", text without "@" comes back whole, and
 * a missing address gives "".
 */
const nameIn = (email = ""): string => email.split("@")[0] ?? "";

/**
 * Passes the picker both those already invited and those who already have access, so that it knows
 * whom not to treat as new. The group note appears as soon as one chosen entry is a group.
 */
export function InviteForm({ target }: { readonly target: ShareTarget }) {
  const { dispatch, text } = useApp();
  const chosen = inviteesIn(useQuery(":ui/set", setting));
  const currentProjectId = useQuery(":project/current-id");
  // The target's own project wins; the project currently open is the fallback.
  const projectId = target["project-id"] ?? currentProjectId;
  const script = useOpenScript();
  // The open script's project counts as well. Within a project the choice between account and
  // guest isn't offered, though a guest setting that is already on still shows the name fields.
  const isOfProject = Boolean(projectId ?? script?.["project-id"]);
  // The strict comparison makes an unset value mean that an account is required.
  const isGuest = useQuery(":ui/setting-value", ":share-modal/guest") === true;
  const isSending = usePending([":invitations/create", ":invite"]);
  // The footer also stays while a request is pending, so the loading state remains visible even if
  // the chosen set empties in the meantime.
  return (
    <div className="share-form">
      <ContactSelect
        startsClosed
        chosen={chosen}
        projectId={projectId}
        invited={[
          ...target.invites.flatMap(({ info }) => info["invitee-id"] ?? []),
          ...accountsWithin(target),
        ]}
        onAdd={(item) => dispatch(event(":ui/add", { setting, item }))}
        onRemove={(item) => dispatch(event(":ui/rem", { setting, item }))}
      />
      {chosen.some((entry) => entry["group-id"]) && (
        <Note kind="info">
          {text(
            "share/group-note",
            "Adding someone to this group later won't give them access to this script.",
          )}
        </Note>
      )}
      {(chosen.length > 0 || isSending) && (
        <>
          <div className="share-form-footer">
            <NextRoleSelect setting=":share-modal/role" forGuests={isGuest} />
            {!isOfProject && <GuestSelect isGuest={isGuest} />}
            <div className="share-form-buttons">
              <SecondaryButton disabled={isSending} onClick={event(":share-modal/reset-invite-form", {})}>
                {text("ui/cancel", "Cancel")}
              </SecondaryButton>
              <PrimaryButton
                loading={isSending}
                disabled={!chosen.every(isReachable)}
                onClick={sendInvitation}
              >
                {text("share/send-invite", "Send Invite")}
              </PrimaryButton>
            </div>
          </div>
          {isGuest && <GuestNames addresses={chosen.flatMap(({ email }) => email ?? [])} />}
          <LocalMailNote />
        </>
      )}
    </div>
  );
}

/**
 * Offers the two ways in as a true or false value. It is told the current choice by the form but
 * reads the role itself, because switching to guest can affect it.
 */
function GuestSelect({ isGuest }: { readonly isGuest: boolean }) {
  const { dispatch, text } = useApp();
  const isAdmin = useQuery(":ui/setting-value", ":share-modal/role") === "admin";
  const entries = [
    {
      value: false,
      label: text("share/require-account", "Require Account"),
      description: text("share/require-account-info", "Needs to be logged in"),
    },
    {
      value: true,
      label: text("share/guest", "Guest"),
      description: text("share/guest-info", "Can edit and/or comment without an account"),
    },
  ];
  return (
    <Select
      noFrame
      className="share-select"
      aria-label={text("share/way-in", "Account or guest")}
      entries={entries}
      activeValue={isGuest}
      onSelect={({ value }) => {
        dispatch(event(":ui/set-value", { setting: ":share-modal/guest", value }));
        // Guest access and the admin role don't go together: picking guest while "admin" is set
        // clears the role setting. Other roles are kept, and switching back to accounts leaves the
        // role alone.
        if (value && isAdmin) dispatch(event(":ui/reset-values", { settings: [":share-modal/role"] }));
      }}
    />
  );
}

/**
 * Gets just the entries that have an address, since the name settings are keyed by it. With no
 * addresses the heading is left out too.
 */
function GuestNames({ addresses }: { readonly addresses: readonly string[] }) {
  const { text } = useApp();
  if (addresses.length === 0) return null;
  return (
    <div className="share-guests">
      <h3>{text("share/guest-names", "Names for guests")}</h3>
      {addresses.map((email) => (
        <GuestName key={email} email={email} />
      ))}
    </div>
  );
}

/**
 * Suggests the part before the "@" until something is typed. From then on the stored string
 * counts, even an empty one, so clearing the field doesn't bring the suggestion back. The
 * suggestion is only displayed; it isn't written to the settings here.
 */
function GuestName({ email }: { readonly email: string }) {
  const { dispatch, text } = useApp();
  const name = useQuery(":ui/setting-value", guestNameSetting(email));
  return (
    <label>
      <span className="truncate">{email}</span>
      <input
        id={`guest--${email}`}
        className="field tr"
        maxLength={200}
        placeholder={text("share/guest-name", "Name of guest")}
        value={typeof name === "string" ? name : nameIn(email)}
        onChange={({ target }) =>
          dispatch(event(":ui/set-value", { setting: guestNameSetting(email), value: target.value }))
        }
      />
    </label>
  );
}

export function PendingInvitationRow({ invitation }: { readonly invitation: Invitation }) {
  const { text } = useApp();
  const { email, id, info } = invitation;
  // The query takes a list of ids, here one or none, and the first answer is the account. An
  // invitation sent to a bare address asks for nothing.
  const [account] = useAnswers(":account-info", info["invitee-id"] ? [info["invitee-id"]] : []);
  // Prefers the name stored with the invitation, then the account's name once it has loaded, then
  // the start of the address. The row therefore has something to show while the account is still
  // on its way.
  const name = info.invitee ?? account?.name ?? nameIn(email);
  // The name is muted unless it came with the invitation itself; the full address is in the
  // tooltip. A missing role is shown as "author", as in the link rows.
  return (
    <ShareRow
      face={<GrayAvatar name={name} />}
      name={
        <>
          <span className={info.invitee ? "truncate" : "truncate muted"} title={email}>
            {name}
          </span>
          <small>
            {text("share/invited", "Invited")}
            {info["guest?"] && ` · ${text("share/guest", "Guest")}`}
          </small>
        </>
      }
      level={<span className="truncate">{shareTargetLabel(text, invitation)}</span>}
      access={roleLabel(text, info.role ?? "author")}
      menu={<RevokeMenu id={id} label={text("share/remove-invitation", "Remove invitation")} of={name} />}
    />
  );
}
