import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { Keyword, ValueSet } from "@model/data";

declare module "@client/core/state/account" {
  interface Account {
    readonly "gdrive-connected?"?: boolean;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":settings/gdrive-backup-exclude": () => ValueSet<Keyword> | undefined;
  }
}

pathQueries({
  ":settings/gdrive-backup-exclude": [":current-account", ":settings", ":excluded-backup-formats"],
});
