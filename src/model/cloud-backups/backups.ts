// The copies of scripts that the service places in a writer's own Google Drive.

export const backupFormats = [":fountain", ":fdx"] as const;
export type BackupFormat = (typeof backupFormats)[number];

/** The folders in which the copies lie, the outermost first. */
export const BACKUP_FOLDERS = ["Kestrane Pro", "Backups"] as const;

declare module "@model/product/service-facts" {
  interface ServiceFacts {
    /** Writers can connect their Google Drive. */
    readonly "cloud-backups?"?: boolean;
  }
}
