import type { AuditEntry, AuditedDeed } from "@model/audit-log/entries";
import { forgetWith } from "@service/accounts/forgetting";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { recordKind } from "@service/storage/store";

export type { AuditedAction, AuditedDeed } from "@model/audit-log/entries";

declare module "@service/storage/store" {
  interface Records {
    /** `place` is the id of the draft, script or project that the deed concerns. */
    ":audit-log": AuditEntry & { readonly place: string };
  }
}

recordKind(":audit-log", ["place"]);
for (const of of [":drafts", ":scripts", ":projects"] as const) forgetWith(of, ":audit-log", "place");

/** A window joins its draft again after every loss of the line; that is no new visit. */
const ONE_VISIT = 30 * 60_000;
const visits = new Map<string, number>();

function isNewVisit(key: string): boolean {
  const now = Date.now();
  for (const [old, time] of visits) if (now - time > ONE_VISIT) visits.delete(old);
  if (visits.has(key)) return false;
  visits.set(key, now);
  return true;
}

/** Call it for every such deed; whether the project keeps a log is decided here. */
export function writeAuditLog({ store }: Pick<Service, "store">, deed: AuditedDeed): void {
  const script = store.get(
    ":scripts",
    deed["script-id"] ?? store.get(":drafts", deed["draft-id"])?.["script-id"],
  );
  const project = store.get(":projects", deed["project-id"] ?? script?.["project-id"]);
  if (!project?.["audit-log-enabled?"]) return;
  const place = deed["draft-id"] ?? deed["script-id"] ?? project.id;
  if (deed.action === "open" && !isNewVisit(`${deed["account-id"]} ${place}`)) return;
  const id = newId();
  store.put(":audit-log", id, { ...deed, id, place, "inserted-at": new Date() });
}
