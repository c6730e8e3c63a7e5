import type { Connection } from "@service/requests/connections";
import type { Script } from "@service/scripts/records";
import { collaboratorsOf, grants } from "@service/sharing/access";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";

/** Everybody whose desk lists the script. */
export const accountsWithScript = (store: Store, script: Script): ReadonlySet<string> =>
  new Set(
    collaboratorsOf(store, script, store.find(":drafts", "script-id", script.id)).map(
      (grant) => grant["account-id"],
    ),
  );

export const membersOf = (store: Store, projectId: string): ReadonlySet<string> =>
  new Set(grants(store, "project-id", projectId).map((grant) => grant["account-id"]));

/** The members, and who has only one of its scripts. */
export const accountsAroundProject = (store: Store, projectId: string): ReadonlySet<string> =>
  new Set([
    ...membersOf(store, projectId),
    ...store
      .find(":scripts", "project-id", projectId)
      .flatMap((script) => [...accountsWithScript(store, script)]),
  ]);

export const windowsOf = ({ connections }: Service, accountIds: Iterable<string>): readonly Connection[] =>
  [...accountIds].flatMap((id) => connections.ofAccount(id));
