/*
 * Draws the settings row that names the folder for local backups and lets the writer choose one.
 * It is registered as a place of the shell and draws nothing outside the desktop app.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { lookup } from "@model/data";

/** Where the readable copies go. The notice that asks for a folder at the start is soon gone. */
function BackupFolderRow() {
  const { text } = useApp();
  // The folder is kept as a list with one element under `:path`, beside the lists of the drafts.
  const folder = lookup(useQuery(":desk/backups"), ":path")?.[0];
  if (!useQuery(":system/desktop?")) return null;
  return (
    <SettingRow
      label={text("backups/local", "Local Backups")}
      description={folder ?? text("backup/choose-info", "Choose a directory for automatic backups.")}
    >
      <SecondaryButton fontSize="f7" extraClass="flex-n" onClick={event(":backup/choose-path")}>
        {text("choose", "Choose")}
      </SecondaryButton>
    </SettingRow>
  );
}

placeView("backups/folder-row", BackupFolderRow);
