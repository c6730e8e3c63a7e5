import type { Service } from "@service/start";

export type AuditedAction = "open" | "export" | "snapshot" | "revert" | "copy" | "merge" | "access";

/** The nearest of draft, script and project is enough to say where. */
export type AuditedDeed = {
  readonly action: AuditedAction;
  readonly "account-id": string;
  readonly "draft-id"?: string;
  readonly "script-id"?: string;
  readonly "project-id"?: string;
  /** One line for people, such as the format of an export. */
  readonly description?: string;
};

/** Call it for every such deed; whether the project keeps a log is decided here. Nothing is stored yet. */
export function writeAuditLog(_service: Service, _deed: AuditedDeed): void {}
