import type { HandedOut } from "@model/teams/assignment";
import { recordKind } from "@service/storage/store";

export type Project = {
  readonly id: string;
  readonly name: string;
  readonly "created-by": string;
  readonly "inserted-at": Date;
  /** The script with the season outline, when it is a series. */
  readonly "bible-id"?: string;
  /** The script that holds its shooting schedule, from the first publishing on. */
  readonly "schedule-script-id"?: string;
  readonly "archived?"?: boolean;
  readonly "deleted-at"?: Date;
  readonly "audit-log-enabled?"?: boolean;
  /** Of an assignment: the same again goes into the same project. */
  readonly "handed-out"?: HandedOut & { readonly "draft-id": string; readonly "change-id": number };
  readonly info: Readonly<Record<string, unknown>>;
};

export type Folder = {
  readonly id: string;
  readonly "project-id": string;
  readonly "parent-id": string | null;
  readonly label: string;
};

declare module "@service/storage/store" {
  interface Records {
    ":projects": Project;
    ":folders": Folder;
  }
}

recordKind(":projects", [], ["deleted-at"]);
recordKind(":folders", ["project-id"]);
