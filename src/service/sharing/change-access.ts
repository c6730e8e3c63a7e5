// Whatever changes who may read or write where runs in here, so that every open draft opens or closes with it, and
// nobody loses the words that they haven't sent.
import { implies, type Role } from "@model/sharing/roles";
import type { Project } from "@service/desk/records";
import { refuseAccess } from "@service/drafts/joining";
import type { Draft } from "@service/drafts/records";
import type { Connection } from "@service/requests/connections";
import { refused } from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import { addGrant, collaboratorsOf, grants, isSeen, readersOf, roleInDraft, scriptRole } from "./access";
import { noteLastSeen } from "./last-seen";
import { draftsAround } from "./levels";
import type { Collaborator } from "./records";

type Concerned = { readonly accounts: readonly string[]; readonly drafts: readonly Draft[] };

const accountsOf = (held: readonly Collaborator[]) => held.map((grant) => grant["account-id"]);

/** Whom such a record lets into what. */
function concernedBy(store: Store, kind: string, record: unknown): Concerned {
  // Safe, all: the store keeps records by their kinds.
  if (kind === ":collaborators") {
    const grant = record as Collaborator;
    return { accounts: [grant["account-id"]], drafts: draftsAround(store, grant) };
  }
  if (kind === ":projects") {
    const level = { "project-id": (record as Project).id };
    return {
      accounts: accountsOf(grants(store, "project-id", level["project-id"])),
      drafts: draftsAround(store, level),
    };
  }
  const draft = kind === ":drafts" ? (record as Draft) : undefined;
  const script = draft ? store.get(":scripts", draft["script-id"]) : (record as Script);
  const all = store.find(":drafts", "script-id", script?.id);
  return {
    accounts: script ? accountsOf(collaboratorsOf(store, script, all)) : [],
    drafts: draft ? [draft] : all,
  };
}

/** An unpublished copy that nobody has any more but the script's owner. */
const isLeftBehind = (store: Store, draft: Draft): boolean =>
  !draft.master && !draft["published?"] && !isSeen(store, draft);

/** Somebody has come back to the copy, and the owner may have gone on there. */
function shareWithOwner(store: Store, draftId: string): void {
  const draft = store.get(":drafts", draftId);
  const script = store.get(":scripts", draft?.["script-id"]);
  if (!draft || !script || !isSeen(store, draft)) return;
  // An owner who has one and still no role has sent the copy away without themselves.
  const holders = accountsOf(grants(store, "draft-id", draftId));
  for (const id of new Set(accountsOf(collaboratorsOf(store, script, []))))
    if (
      scriptRole(store, id, script) === "owner" &&
      !roleInDraft(store, id, draftId) &&
      !holders.includes(id)
    )
      addGrant(store, { "draft-id": draftId }, id, "author", { "auto?": true });
}

type Before = { readonly accountId: string; readonly draft: Draft; readonly role: Role | undefined };

type Listener = (service: Service, accountId: string, draft: Draft, before: Role | undefined) => void;
const listeners: Listener[] = [];

/** Runs for everybody whose role in a draft has changed. For windows that show it without having it open. */
export const afterAccessChange = (listener: Listener): void => void listeners.push(listener);

/** Tells an account's windows what has become of their draft. */
function settle(service: Service, { accountId, draft, role: before }: Before, by: string): void {
  const { store, connections, presence } = service;
  const now = roleInDraft(store, accountId, draft.id);
  if (now === before) return;
  const [couldWrite, mayWrite] = [implies(before, "author"), implies(now, "author")];
  const isLeft = store.get(":drafts", draft.id) && !store.get(":accounts", accountId)?.["deleted-at"];
  if (couldWrite && !mayWrite && isLeft) noteLastSeen(service, accountId, draft.id);
  // One that has no draft open may show an earlier version of this one. One that has no login any more is told so.
  const isConcerned = (window: Connection) =>
    presence.watchers(draft.id).has(window) || (before && presence.draftsOf(window).length === 0);
  const windows = connections
    .ofAccount(accountId)
    .filter((each) => isConcerned(each) && connections.accountOf(each));
  for (const window of windows) {
    if (mayWrite && !couldWrite) window.send(":backend/access-given", { topic: [":drafts", draft.id] });
    else if (!now || (couldWrite && !mayWrite)) refuseAccess(service, window, draft.id, accountId === by);
  }
  for (const listener of listeners) listener(service, accountId, draft, before);
}

/**
 * Runs work that may change who has access to what, whole or not at all. The store refuses such changes elsewhere.
 * `by` is the account whose doing it is, which needn't be told.
 */
export function changeAccess<Result>(service: Service, by: string, work: () => Result): Result {
  const { store } = service;
  // What it had asked for before, such as an import, would belong to nobody.
  if (store.get(":accounts", by)?.["deleted-at"]) throw refused("This account has been closed.");
  const known = new Map<string, Before>();
  const leftBehind = new Map<string, boolean>();
  const sentAway = new Set<string>();
  const workAndShare = () => {
    const result = work();
    for (const [draftId, wasLeft] of leftBehind) if (wasLeft) shareWithOwner(store, draftId);
    return result;
  };
  return store.transaction(() => {
    const result = store.changingAccess((kind, before, after) => {
      // What is new takes nothing from anybody, but for a grant: the nearest counts.
      if (!before && kind !== ":collaborators") return;
      for (const record of [before, after]) {
        if (!record) continue;
        const concerned = concernedBy(store, String(kind), record);
        for (const draft of concerned.drafts) {
          if (leftBehind.has(draft.id)) continue;
          leftBehind.set(draft.id, isLeftBehind(store, draft));
          // Where those who were invited haven't come yet, nobody is gone.
          if (draft["hidden-collab-ids"]?.length && readersOf(store, draft).length > 0)
            sentAway.add(draft.id);
        }
        for (const accountId of new Set(concerned.accounts))
          for (const draft of concerned.drafts) {
            const key = `${accountId} ${draft.id}`;
            if (!known.has(key))
              known.set(key, { accountId, draft, role: roleInDraft(store, accountId, draft.id) });
          }
      }
    }, workAndShare);
    for (const each of known.values()) settle(service, each, by);
    // Afterwards: the last who wrote there keep their words only if nobody else has the copy.
    for (const draftId of sentAway) giveBack(service, draftId);
    return result;
  });
}

/** The script's owner has sent the copy away without themselves, and the last who had it is gone. */
function giveBack(service: Service, draftId: string): void {
  const { store } = service;
  const draft = store.get(":drafts", draftId);
  const script = store.get(":scripts", draft?.["script-id"]);
  if (!draft || !script || readersOf(store, draft).length > 0) return;
  if (scriptRole(store, draft["created-by"], script) === "owner")
    changeAccess(service, "", () => store.put(":drafts", draftId, { ...draft, "hidden-collab-ids": [] }));
}
