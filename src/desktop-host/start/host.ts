import type { Shell } from "../shell/shell";
import type { Log } from "./log";
import type { SettingsStore } from "./settings-store";

/** What is known when the process starts and never changes; every component and topic gets it. */
export interface Host {
  readonly shell: Shell;
  readonly log: Log;
  /** Values that outlive the process, such as "winBounds" and "backups.path". */
  readonly store: SettingsStore;
  readonly isDevelopment: boolean;
  /** The windows are to start from nothing. */
  readonly isReset: boolean;
  readonly isAppStore: boolean;
  readonly platform: NodeJS.Platform;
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
