/*
 * Puts the backups panel into the :account/debug settings and loads the modules that register
 * themselves.
 */
import { placeSettingsSection } from "@features/settings/registry";
import "./BackupFolderRow";
import "./backup-events";
import { LocalBackupsPanel } from "./LocalBackupsPanel";
import "./recovery";

placeSettingsSection(":account/debug", LocalBackupsPanel);
