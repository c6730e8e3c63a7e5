/*
 * Shows a Zotero connection in one of three ways: a setup form while none is held, a notice with a
 * reset button once it is revoked, and otherwise the sync state with its buttons and the
 * collections. Nothing is kept in the components. They read queries and pending requests, and send
 * events whose handlers in zotero-events change the state they read. Mounting the panel asks for a
 * connection check, and a connection that arrives in the state replaces the form.
 */
import { event } from "@client/core/loop/events";
import { timeAgo } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingRow, SettingsHeading } from "@client/ui/displays/SettingRow";
import { Icon } from "@client/ui/icons/Icon";
import { TextInput } from "@client/ui/inputs/TextInput";
import { usePending } from "@client/ui/use-pending";
import type { ZoteroConnection } from "@model/notes/types";
import { serviceFacts } from "@model/product/service-facts";
import { type FormEvent, useEffect } from "react";
import { Spinner } from "../parts";
import { keySettings } from "./zotero-events";

const ApproveButton = () => (
  <PrimaryButton loading={usePending(":zotero/authorize")} onClick={event(":zotero/start-setup")}>
    {useApp().text("zotero/connect-button", "Connect")}
  </PrimaryButton>
);

function SetupForm() {
  const { dispatch, text } = useApp();
  // Present from the moment the service has answered the authorize request until a connection is
  // stored. For that time the link takes the place of the description.
  const address = useQuery(":zotero/setup")?.["authorize-url"];
  // Without this fact the key form is the only way to connect, so the button goes and the text
  // below loses its "Or".
  const hasApproval = serviceFacts(useQuery(":extra-data"))["zotero-approval?"];
  const submit = (sent: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    sent.preventDefault();
    // The event carries no values. Its handler reads both from the text settings that the two
    // inputs below are bound to.
    dispatch(event(":zotero/setup-with-key"));
  };
  return (
    <>
      <SettingRow
        label={text("zotero/connect", "Connect Zotero")}
        description={
          address ? (
            // A browser may block the tab that opens by itself.
            <a href={address} target="_blank" rel="noreferrer">
              {text("zotero/approve", "Approve access on Zotero's page")}
            </a>
          ) : (
            text(
              "zotero/connect-description",
              "Cite the works of your library, and import their PDFs as sources.",
            )
          )
        }
      >
        {hasApproval && <ApproveButton />}
      </SettingRow>
      <form className="zotero-keys" onSubmit={submit}>
        <p>
          {hasApproval
            ? text(
                "zotero/with-key",
                "Or connect with your user ID and a key. You find both in the security settings of your Zotero account.",
              )
            : text(
                "zotero/only-with-key",
                "Connect with your user ID and a key. You find both in the security settings of your Zotero account.",
              )}
        </p>
        <TextInput
          setting={keySettings[0]}
          label={text("zotero/user-id", "User ID")}
          autocompleteOff
          required
        />
        <TextInput
          setting={keySettings[1]}
          label={text("zotero/api-key", "API key")}
          type="password"
          autocompleteOff
          required
        />
        <PrimaryButton submit loading={usePending(":zotero/setup-with-key")}>
          {text("zotero/connect-with-key", "Connect with key")}
        </PrimaryButton>
      </form>
    </>
  );
}

function Collections() {
  const { text } = useApp();
  // Null before the first batch and after the library is forgotten. Both count as an empty list,
  // which shows no heading either.
  const collections = useQuery(":zotero/collections") ?? [];
  if (collections.length === 0) return null;
  return (
    <>
      <SettingsHeading label={text("zotero/collections", "Collections")} />
      {collections.map(({ key, name, "item-count": count }) => (
        <SettingRow key={key} label={name}>
          {count}
        </SettingRow>
      ))}
    </>
  );
}

function Status({ connection }: { readonly connection: ZoteroConnection }) {
  const { text } = useApp();
  const isFirst = useQuery(":zotero/setup")?.["first-sync?"];
  // A first sync may take several requests with a short pause between them, in which none is
  // pending. The flag keeps the spinner up and the sync button disabled across those pauses. The
  // hook stands before the "||" so that it runs on every render.
  const isSyncing = usePending(":zotero/sync") || isFirst;
  const fetchedAt = connection["last-fetched-at"];
  // No sync is offered here, as a revoked connection isn't synced. Resetting sends the removal at
  // once, while "Disconnect" below asks first.
  if (connection.status === "revoked")
    return (
      <div className="zotero-status">
        <Icon icon=":phosphor/prohibit" size={24} color=":red-60" />
        <p>{text("disconnected", "Disconnected")}</p>
        <SecondaryButton onClick={event(":zotero/revoke")}>
          {text("zotero/reset", "Reset Connection")}
        </SecondaryButton>
      </div>
    );
  // "Force resync" appears only when idle with a status other than "synced". It asks from version
  // 0 instead of the last version held.
  return (
    <>
      <div className="zotero-status">
        {isSyncing ? (
          <Spinner size={20} />
        ) : (
          <Icon icon=":phosphor/check-circle" size={20} color=":green-70" />
        )}
        <p>
          {isSyncing ? text("syncing", "Syncing") : text("connected", "Connected")}
          {isFirst && ` – ${text("zotero/setting-up", "Setting up your database")}`}
          {!isSyncing && fetchedAt && (
            <small>
              {text("zotero/last-synced", "Last synced %1", [
                timeAgo(fetchedAt) ?? text("just-now", "just now"),
              ])}
            </small>
          )}
        </p>
        <SecondaryButton small onClick={event(":zotero/?revoke")}>
          {text("disconnect", "Disconnect")}
        </SecondaryButton>
        <SecondaryButton small disabled={isSyncing} onClick={event(":zotero/start-sync", {})}>
          {text("zotero/sync-now", "Sync now")}
        </SecondaryButton>
        {connection.status !== "synced" && !isSyncing && (
          <SecondaryButton small onClick={event(":zotero/start-sync", { "force?": true })}>
            {text("zotero/force-resync", "Force resync")}
          </SecondaryButton>
        )}
      </div>
      <Collections />
    </>
  );
}

export function ZoteroPanel() {
  const { dispatch } = useApp();
  const connection = useQuery(":current-account/zotero");
  // With a connection in the state this starts a sync, and without one it asks the service whether
  // the account has one.
  useEffect(() => dispatch(event(":zotero/check-connection")), [dispatch]);
  return connection ? <Status connection={connection} /> : <SetupForm />;
}
