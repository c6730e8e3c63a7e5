import type { PageSettings } from "@model/document/lines/headers-footers";
import type { ProjectProduction } from "@model/production/types";
import type { CurrentStatus } from "@model/statuses/statuses";
import { recordKind } from "@service/storage/store";

/** What a script keeps for itself; the lists of what belongs to it are worked out for each reader. */
export type Script = {
  readonly id: string;
  readonly title: string;
  readonly subtitle?: string;
  readonly "written-by"?: string;
  readonly genre?: string;
  readonly logline?: string;
  readonly "master-id": string;
  readonly "project-id"?: string | null;
  readonly "folder-id"?: string | null;
  readonly "created-by": string;
  readonly "inserted-at": Date;
  readonly "archived?"?: boolean;
  /** Accounts that have put it away on their own desks. Older marks of this stand on their grants. */
  readonly "archived-by"?: readonly string[];
  readonly "deleted-at"?: Date;
  readonly "current-status"?: CurrentStatus;
  /** The categories of its breakdown, from the project that it left or was copied out of. */
  readonly "former-production"?: ProjectProduction;
  readonly info: Readonly<Record<string, unknown>>;
};

declare module "@service/storage/store" {
  interface Records {
    ":scripts": Script;
  }
}

recordKind(":scripts", ["project-id", "created-by"], ["project-id", "deleted-at"]);

// Safe: only the settings of the pages write there.
export const pageSettingsOf = ({ info }: Script) => info["page"] as PageSettings | null | undefined;
