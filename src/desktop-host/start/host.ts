import type { Shell } from "../shell/shell";
import type { Log } from "./log";
import type { SettingsStore } from "./settings-store";

export type OsInfo = {
  readonly kind: ":macos" | ":windows";
  /** This version is no longer supported. */
  readonly "old?": boolean;
  readonly release: string | null;
  readonly version: readonly number[];
};

/** What is known when the process starts and never changes; every component and topic gets it. */
export interface Host {
  readonly shell: Shell;
  readonly log: Log;
  /** Values that outlive the process, such as "winBounds" and "backups.path". */
  readonly store: SettingsStore;
  /** Of this launch, without the program's own name. */
  readonly args: readonly string[];
  readonly isDevelopment: boolean;
  /** The windows are to start from nothing. */
  readonly isReset: boolean;
  readonly isAppStore: boolean;
  readonly platform: NodeJS.Platform;
  /** What the windows are told about the system; nothing where it doesn't matter. */
  readonly osInfo: OsInfo | undefined;
  readonly appName: string;
  readonly version: string;
  /** Where the built host lies, with the client beside it. */
  readonly applicationFolder: string;
  /** Everything that this person's application keeps on this machine. */
  readonly userFolder: string;
  /** Address of the service, without a slash at its end. */
  readonly service: string;
  readonly environment: Readonly<Record<string, string | undefined>>;
}
