// Closing an account removes it for good, with the projects, scripts and drafts that nobody else has. Every
// subject says here which of its records go along:
//
//     forgetWith(":drafts", ":comments", "draft-id");
import { encode } from "@model/data";
import type { Service } from "@service/start";
import type { RecordKind, Records } from "@service/storage/store";
import { releaseFilesIn } from "@service/storage/unused-files";

type Forgettable = ":accounts" | ":projects" | ":scripts" | ":drafts";

type Hook = (service: Service, id: string) => void;
const hooks: { readonly of: Forgettable; readonly run: Hook }[] = [];

/** Runs in the transaction that removes such a record, while the record is still there. */
export function onForget(of: Forgettable, run: Hook): void {
  hooks.push({ of, run });
}

/** The records of a kind go with what their field names. `recordKind` must list the field. */
export function forgetWith<Kind extends RecordKind>(
  of: Forgettable,
  kind: Kind,
  field: Extract<keyof Records[Kind], string>,
): void {
  onForget(of, ({ store }, id) => {
    releaseFilesIn(store, store.find(kind, field, id).map(encode));
    store.removeAll(kind, field, id);
  });
}

/** Removes what all subjects keep about a record, but not the record itself. */
export function forgetRecordsOf(service: Service, of: Forgettable, id: string): void {
  for (const hook of hooks) if (hook.of === of) hook.run(service, id);
}
