/*
 * Shows the link side of the share modal: a button that turns into a form for a new link, and a
 * row for an existing link. The form keeps its values in the app's shared settings and flags under
 * ":share-modal/…" rather than in the components, so inputs dispatch events and queries read the
 * result back. Submitting dispatches ":invitations/create" with just the "link?" mark; the
 * description, role and copy switches stay in that shared state. A row takes one invitation and
 * offers copying its address and revoking it.
 */
import { event } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { CopyLinkButton } from "@client/ui/buttons/CopyLinkButton";
import { Icon } from "@client/ui/icons/Icon";
import { FlagSwitch } from "@client/ui/inputs/Switch";
import { useOpen } from "@client/ui/overlays/open-flag";
import { usePending } from "@client/ui/use-pending";
import { getIn, type Keyword } from "@model/data";
import { roleLabel } from "./roles";
import { LevelLabel, NextRoleSelect, RevokeMenu, ShareRow } from "./share-parts";
import type { Invitation } from "./share-target";

/**
 * Renders either the button or the form, never both, depending on the open flag. The title serves
 * as the button's text and later as the placeholder and spoken label of the input.
 */
export function InviteLinkForm() {
  const { dispatch, text } = useApp();
  const isOpen = useOpen(":share-modal/link-form-open?");
  // The key ends in ":link", while the form for people watches ":invite", so a pending request of
  // one kind doesn't lock the buttons of the other.
  const isCreating = usePending([":invitations/create", ":link"]);
  const description = useQuery(":ui/setting-value", ":share-modal/link-description");
  const title = text("share/create-new-link", "Create new link");
  if (!isOpen) {
    return (
      <button
        type="button"
        className="share-new-link"
        onClick={() => dispatch(event(":share-modal/open-link-form"))}
      >
        <span className="share-mark">
          <Icon icon=":ui/plus" size={16} noColor />
        </span>
        {title}
      </button>
    );
  }
  return (
    <form
      className="share-form"
      onSubmit={(submit) => {
        // Without this the browser would submit the form itself and load a page, dropping the
        // app's state.
        submit.preventDefault();
        // Pressing Enter in the input submits too, so the pending check sits here and not just on
        // the buttons; otherwise a second Enter could ask for a second link.
        if (!isCreating) dispatch(event(":invitations/create", { "link?": true }));
      }}
    >
      <input
        className="field"
        // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was just pressed
        autoFocus
        maxLength={500}
        aria-label={title}
        placeholder={title}
        value={typeof description === "string" ? description : ""}
        onChange={({ target }) =>
          dispatch(event(":ui/set-value", { setting: ":share-modal/link-description", value: target.value }))
        }
      />
      <CopySwitches />
      <div className="share-form-footer">
        <NextRoleSelect setting=":share-modal/link-role" />
        <div className="share-form-buttons">
          <SecondaryButton
            disabled={isCreating}
            onClick={event(":share-modal/reset-invite-form", { "close-link-form?": true })}
          >
            {text("ui/cancel", "Cancel")}
          </SecondaryButton>
          <PrimaryButton submit loading={isCreating}>
            {text("share/create-link", "Create link")}
          </PrimaryButton>
        </div>
      </div>
    </form>
  );
}

/** For the site's staff, who hand out scripts to start from. */
function CopySwitches() {
  const { text } = useApp();
  const account = useQuery(":current-account");
  const isCopy = useOpen(":share-modal/copy-draft?");
  // Either mark on the account is enough. The return comes after the hooks because React needs
  // them to run in the same order on every render.
  if (!getIn(account, [":admin?"]) && !getIn(account, [":challenge-staff?"])) return null;
  // The label is given twice, as visible text and as the switch's accessible name, since the text
  // beside it isn't a label element.
  const row = (flag: Keyword, label: string) => (
    <div className="flex-c gap2 f7">
      <FlagSwitch flag={flag} aria-label={label} />
      {label}
    </div>
  );
  return (
    <>
      {row(":share-modal/copy-draft?", text("share/copy-draft", "Set invite to copy Draft instead"))}
      {isCopy && row(":share-modal/monthly-challenge?", text("share/kest-month", "Kest Month"))}
    </>
  );
}

export function InviteLinkRow({ link }: { readonly link: Invitation }) {
  const { text } = useApp();
  // A description of blanks alone trims to "", which counts as none: no text is shown for it, and
  // the revoke menu falls back to the general word for a link.
  const description = link.info["link-description"]?.trim();
  const copied = event(":notifications/flash", {
    message: text("ui/copied", "Copied to clipboard"),
    emoji: "📋\uFE0F",
  });
  // A link without a token gets a plain muted word, as there is no address to copy. A link that
  // hands out a copy shows "Copy" in place of a role; otherwise a missing role reads as "author".
  return (
    <ShareRow
      face={
        <span className="share-mark">
          <Icon icon=":ui/link" size={16} noColor />
        </span>
      }
      name={
        <>
          {description && <span className="truncate">{description}</span>}
          {link.token ? (
            <CopyLinkButton
              className="share-copy"
              caption={text("share/copy-link", "Copy link")}
              value={pageInputs(window).url("/collaborate/", link.token)}
              event={copied}
            />
          ) : (
            <span className="muted">{text("share/link", "link")}</span>
          )}
        </>
      }
      level={<LevelLabel level={link} />}
      access={
        link.info["copy?"] ? (
          <span className="red-70">{text("share/copy", "Copy")}</span>
        ) : (
          roleLabel(text, link.info.role ?? "author")
        )
      }
      menu={
        <RevokeMenu
          id={link.id}
          label={text("share/revoke", "Revoke")}
          of={description || text("share/link", "link")}
        />
      }
    />
  );
}
