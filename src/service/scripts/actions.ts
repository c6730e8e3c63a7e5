import { changeAll, dict, entries, isKeyword } from "@model/data";
import { assistantAccountId } from "@model/product/assistant";
import { implies } from "@model/sharing/roles";
import { keepersOf, passScriptOn } from "@service/accounts/closing/heirs";
import { endOfRegret, removeLater, removePrivateCopies } from "@service/accounts/closing/removals";
import { finishInTurns } from "@service/in-turns";
import { notify } from "@service/notifications/notify";
import { takeCardsAlong } from "@service/outline/season-cards";
import { takeTagsAlong } from "@service/production/moved-tags";
import { askedBy } from "@service/requests/news";
import {
  type ActionReply,
  type SignedIn,
  serveAction,
  serveQuery,
  serveRoute,
} from "@service/requests/registry";
import { fieldsOf, notFound, Refusal, refuseGrowth, requiredChange } from "@service/requests/request-checks";
import {
  archiveFor,
  collaboratorsOf,
  grants,
  projectRole,
  scriptFor,
  scriptsOf,
} from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import { accountsWithScript } from "@service/statuses/audience";
import { takeStatusesAlong } from "@service/statuses/moved-statuses";
import { keepImage, sendFile } from "@service/storage/files";
import { textFieldsOf } from "./new-script";
import type { Script } from "./records";
import { isSoundInfo } from "./sound-info";
import { withOthersWords } from "./typed-texts";
import { publicAccount, scriptEntries } from "./views";

serveQuery(":scripts", (request, wanted) => {
  const ids = typeof wanted === "string" ? [wanted] : fieldsOf(wanted)["ids"];
  if (!Array.isArray(ids) || ids.length > 1000) throw new Refusal(400);
  const scripts = ids.map(
    (id) => scriptFor(request.store, request.account.id, String(id), "readonly").script,
  );
  return dict(scripts.flatMap((script) => scriptEntries(request, request.account.id, script)));
});

serveQuery(":scripts/titles", ({ store, account }, ids) => {
  if (!Array.isArray(ids)) throw new Refusal(400);
  const visible = new Map(scriptsOf(store, account.id).map((script) => [script.id, script.title]));
  const titles = dict(
    ids.flatMap((id) => (visible.has(id) ? [[id as string, visible.get(id)] as const] : [])),
  );
  return dict([[[":desk/state", ":scripts/titles"], titles]]);
});

serveQuery(":account-info", ({ store, account }, id) => {
  if (id === assistantAccountId)
    return dict([[[":account-info", assistantAccountId], { id, name: "Assistant" }]]);
  const found = store.get(":accounts", String(id));
  if (!found) throw notFound();
  const isCoWriter =
    found.id === account.id ||
    scriptsOf(store, account.id).some((script) =>
      collaboratorsOf(store, script, []).some((record) => record["account-id"] === found.id),
    );
  return dict([[[":account-info", found.id], publicAccount(found, isCoWriter)]]);
});

function changeInfo(info: Script["info"], changes: unknown): Script["info"] {
  const given = Array.from(entries(changes as never) as Iterable<[unknown, unknown]>, ([key, value]) =>
    requiredChange(isKeyword(key) ? [key] : key, value),
  );
  return changeAll(info, given);
}

function save(request: SignedIn, script: Script): ActionReply {
  request.store.put(":scripts", script.id, script);
  return { updates: dict(scriptEntries(request, request.account.id, script)) };
}

// Some forms send this with every keystroke; an answer would put an older text over a newer one.
serveAction(":scripts/update", (request, params, { script }) => {
  const { fields, "info-changes": infoChanges, "typed-from": typedFrom } = fieldsOf(params);
  const changed = {
    ...script,
    ...(fields !== undefined && fields !== null && textFieldsOf(fieldsOf(fields))),
    info: changeInfo(script.info, infoChanges),
  };
  const joined = withOthersWords(request.account.id, script, changed, typedFrom);
  if (!isSoundInfo(joined.info)) throw new Refusal(400);
  refuseGrowth(script.info, joined.info, "What is set for a script");
  if (joined === changed) save(request, changed);
  // The window that has asked lacks the others' words, and hears of them as all do. Together they may be too long.
  else askedBy(undefined, () => save(request, { ...joined, ...textFieldsOf(joined) }));
  return {};
});

serveAction(":scripts/add-image", async (request, _, { script }) => {
  const { id, size } = await keepImage(request, request.account.id, request.file);
  return { then: { "image-id": id, "script-id": script.id, dimensions: size } };
});

serveRoute("GET /scripts/:script/:image", (request) => sendFile(request, request.named["image"] ?? ""), {
  "any-session?": true,
});

// A student's copy stays on the student's desk when a teacher is done with it. So does any script on the desks of the
// others when somebody puts it away who only writes in it.
serveAction(":scripts/archive", (request, _, { script, role }) =>
  save(
    request,
    script.info["assigned-to"] || !implies(role, "admin")
      ? archiveFor(request.store, script, request.account.id)
      : { ...script, "archived?": true },
  ),
);

serveAction(":scripts/unarchive", (request, _, { script }) =>
  request.store.transaction(() => {
    const cause = { "performer-id": request.account.id, "script-id": script.id };
    if (script["archived?"])
      notify(request, { ...cause, kind: "script-unarchived" }, accountsWithScript(request.store, script));
    // Older marks stand on the grants.
    for (const grant of grants(request.store, "script-id", script.id))
      if (grant["account-id"] === request.account.id && grant.info["archived?"])
        request.store.put(":collaborators", grant.id, {
          ...grant,
          info: { ...grant.info, "archived?": false },
        });
    const others = (script["archived-by"] ?? []).filter((id) => id !== request.account.id);
    return save(request, { ...script, "archived?": false, "archived-by": others });
  }),
);

/**
 * The script as it is after that, and who keeps it when this account removes it. Then it also stays in its project, if
 * that has another member.
 */
async function withOtherKeepers(request: SignedIn, id: string) {
  const { store, account } = request;
  const find = () => scriptFor(store, account.id, id, "owner").script;
  const keepers = new Set(await finishInTurns(keepersOf(request, find())));
  keepers.delete(account.id);
  const script = find();
  const members = grants(store, "project-id", script["project-id"]);
  const isMember = projectRole(store, account.id, script["project-id"]) !== undefined;
  return { script, keepers, staysInProject: keepers.size > 0 && isMember && members.length > 1 };
}

serveQuery(":scripts/keepers", async (request, id) => {
  const { script, keepers, staysInProject } = await withOtherKeepers(request, String(id));
  const accounts = [...keepers].map((each) => request.store.get(":accounts", each));
  const names = accounts.map((each) => each?.name || each?.email);
  return dict([[[":scripts/keepers", script.id], { names, "in-project?": staysInProject }]]);
});

/** The account loses it, and with it the project in which they would still have it. */
function leaveScript(request: SignedIn, script: Script, keepers: ReadonlySet<string>): void {
  const { store, account } = request;
  const isMember = projectRole(store, account.id, script["project-id"]) !== undefined;
  const drafts = store.find(":drafts", "script-id", script.id);
  for (const grant of collaboratorsOf(store, script, drafts))
    if (grant["account-id"] === account.id && !grant["project-id"])
      store.put(":collaborators", grant.id, { ...grant, "revoked-at": new Date() });
  removePrivateCopies(request, script.id, account.id, { due: endOfRegret() });
  const { "assigned-to": _, ...info } = script.info;
  if (isMember)
    takeCardsAlong(request, { scriptId: script.id, from: script["project-id"], accountId: account.id });
  const place = isMember && { "project-id": null, "folder-id": null };
  passScriptOn(store, store.put(":scripts", script.id, { ...script, info, ...place }), keepers);
  if (!isMember) return;
  const move = { scriptId: script.id, from: script["project-id"], to: null, accountId: account.id };
  takeTagsAlong(request, move);
  takeStatusesAlong(request, move);
}

serveAction(":scripts/delete", async (request, _, { script: { id } }) => {
  const { store, account } = request;
  const { script, keepers, staysInProject } = await withOtherKeepers(request, id);
  return changeAccess(request, account.id, () => {
    if (keepers.size > 0) {
      if (staysInProject) archiveFor(store, script, account.id);
      else leaveScript(request, script, keepers);
      return { then: { "kept?": true } };
    }
    store.put(":scripts", id, { ...script, "deleted-at": new Date() });
    removeLater(request, id);
    return {};
  });
});
