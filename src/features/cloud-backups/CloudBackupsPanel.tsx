import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { CheckButton } from "@client/ui/buttons/CheckButton";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { BACKUP_FOLDERS, type BackupFormat } from "@model/cloud-backups/backups";
import { serviceFacts } from "@model/product/service-facts";
import "./queries";

const formats: readonly { readonly format: BackupFormat; readonly label: string }[] = [
  { format: ":fountain", label: "Fountain/Text" },
  { format: ":fdx", label: "FDX" },
];

/** The system's browser may know nobody, so the login goes along. */
const connect = event(":open-path-in-browser", { path: "/auth/google", "once?": true });

function FormatsRow() {
  const { text } = useApp();
  const excluded = useQuery(":settings/gdrive-backup-exclude");
  return (
    <SettingRow label={text("desk/backup-formats", "Backup formats:")}>
      {formats.map(({ format, label }) => (
        <CheckButton
          key={format}
          label={label}
          state={!excluded?.has(format)}
          onClick={event(":cloud-backups/toggle-format", { format })}
        />
      ))}
    </SettingRow>
  );
}

function CloudBackupsPanel() {
  const { text } = useApp();
  const isOffered = serviceFacts(useQuery(":extra-data"))["cloud-backups?"];
  const isConnected = useQuery(":current-account")?.["gdrive-connected?"];
  const isDocumentFlavour = useQuery(":plumetta?");
  const label = text("backups/cloud", "Cloud Backups");
  if (isDocumentFlavour) return null;
  if (!isOffered) {
    const reason = text("backups/cloud-not-set-up", "Cloud backups are not set up on this service.");
    return <SettingRow label={label} description={reason} />;
  }
  if (!isConnected)
    return (
      <SettingRow label={label}>
        <SecondaryButton fontSize="f7" onClick={connect}>
          {text("desk/connect-google-drive", "Connect Google Drive")}
        </SecondaryButton>
      </SettingRow>
    );
  const place = (
    <>
      {text("backups/cloud-folder", "Your backups are placed in your Google Drive folder ")}
      <code className="no-wrap">/{BACKUP_FOLDERS.join("/")}</code>
    </>
  );
  return (
    <>
      <SettingRow label={label} description={place}>
        <SecondaryButton fontSize="f7" extraClass="flex-n" onClick={connect}>
          {text("backups/reconnect", "Reconnect")}
        </SecondaryButton>
      </SettingRow>
      <FormatsRow />
    </>
  );
}

placeView("backups/profile-rows", CloudBackupsPanel);
