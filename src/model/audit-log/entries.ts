export type AuditedAction = "open" | "export" | "snapshot" | "revert" | "copy" | "merge" | "access";

/** The nearest of draft, script and project is enough to say where. */
export type AuditedDeed = {
  readonly action: AuditedAction;
  readonly "account-id": string;
  readonly "draft-id"?: string;
  readonly "script-id"?: string;
  readonly "project-id"?: string;
  readonly "snapshot-id"?: string;
  /** One line for people, such as the format of an export. */
  readonly description?: string;
};

export type AuditEntry = AuditedDeed & { readonly id: string; readonly "inserted-at": Date };
