import { takeTagsAlong } from "@service/production/moved-tags";
import { type SignedIn, serveAction } from "@service/requests/registry";
import { fieldsOf, optionalText, refused } from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { roleInDraft } from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import { scriptAt } from "@service/sharing/levels";
import { type Collaborator, isGuest } from "@service/sharing/records";
import { takeStatusesAlong } from "@service/statuses/moved-statuses";
import type { Store } from "@service/storage/store";
import { removeReportsOf, tryToKeepReport } from "@service/support/reports";
import { passTemplatesOn } from "@service/templates/heirs";
import { endSessions } from "../accounts";
import { forgetRecordsOf } from "../forgetting";
import { passProjectOn, passScriptOn } from "./heirs";
import { DELETED_NAME } from "./own-records";
import { queueRemoval, removePrivateCopies, removeProject, removeWaiting } from "./removals";

/** The window that asks signs out by itself when it has its answer. Other tabs of its login follow after this. */
const OWN_TABS_AFTER_MS = 3000;

/** Deleted ones too. */
function scriptsUnder(store: Store, own: readonly Collaborator[]): Script[] {
  const scripts = own.flatMap((grant) =>
    grant["project-id"]
      ? store.find(":scripts", "project-id", grant["project-id"])
      : (scriptAt(store, grant) ?? []),
  );
  return [...new Map(scripts.map((script) => [script.id, script])).values()];
}

function handOverOrRemove(request: SignedIn): void {
  const { store, account } = request;
  const own = store.find(":collaborators", "account-id", account.id);
  const scripts = scriptsUnder(store, own);
  const projectIds = new Set(own.flatMap((grant) => grant["project-id"] ?? []));
  // The script's owner has had these since, and may have written there.
  const lostCopies = new Set(
    scripts
      .flatMap((script) => (script["deleted-at"] ? [] : store.find(":drafts", "script-id", script.id)))
      .flatMap(({ id }) => (roleInDraft(store, account.id, id) ? [] : id)),
  );
  store.removeAll(":collaborators", "account-id", account.id);

  // A deleted one has no members any more, but its owner may still work with what it held.
  const owned = new Set(own.flatMap((grant) => (grant.role === "owner" ? grant["project-id"] : undefined)));
  const lostProjects = new Set([...projectIds].filter((id) => !passProjectOn(store, id) && owned.has(id)));
  passTemplatesOn(request, account.id, projectIds);
  for (const script of scripts) {
    if (!passScriptOn(store, script)) {
      queueRemoval(request, script);
      continue;
    }
    if (lostProjects.has(script["project-id"] ?? "")) {
      // With the teacher's project, an assignment ends.
      const { "assigned-to": _, ...info } = script.info;
      store.put(":scripts", script.id, { ...script, info, "project-id": null, "folder-id": null });
      const move = { scriptId: script.id, from: script["project-id"], to: null, accountId: account.id };
      takeTagsAlong(request, move);
      takeStatusesAlong(request, move);
    }
    removePrivateCopies(request, script.id, account.id, { except: lostCopies });
  }
  for (const id of lostProjects) removeProject(request, id);
}

serveAction(":accounts/delete", (request, params) => {
  const { store, connections, account, session } = request;
  if (isGuest(account)) throw refused("A guest has no account to close.");
  const reason = optionalText(fieldsOf(params), "reason", 100_000).trim();
  changeAccess(request, account.id, () => {
    endSessions(request, account.id, session.id);
    // A forced sign-out would make the window upload its work.
    store.remove(":sessions", session.id);
    handOverOrRemove(request);
    forgetRecordsOf(request, ":accounts", account.id);
    // What it wrote in the scripts of others still names this id.
    store.put(":accounts", account.id, {
      id: account.id,
      name: DELETED_NAME,
      email: "",
      "inserted-at": account["inserted-at"],
      "deleted-at": new Date(),
      "set-up?": false,
      "has-password?": false,
      info: {},
      settings: {},
    });
  });
  setTimeout(() => store.isClosed() || connections.endSession(session.id), OWN_TABS_AFTER_MS).unref();
  void removeWaiting(request);
  removeReportsOf(request, account.id);
  if (reason) tryToKeepReport(request, "farewell", { account: null, reason });
  return {};
});
