import { event, handle } from "@client/core/loop/events";
import type { AccountId } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { isSnapshotTopic } from "@client/shell/frame-queries";
import { type Dict, dict, getIn, lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { PathOperation } from "@model/operations/types";
import { nearestGrant, type Role, roles } from "@model/sharing/roles";

/** What an account may do in a project, a script or one draft. */
export type Collaborator = {
  readonly id: string;
  readonly "account-id": AccountId;
  readonly role: Role;
  readonly "project-id"?: string;
  readonly "script-id"?: string;
  readonly "draft-id"?: DraftId;
  readonly "revoked-at"?: Date | null;
  readonly info?: {
    readonly color?: string;
    readonly "guest?"?: boolean;
    /** Came with a branch copy; nobody gave it by hand. */
    readonly "auto?"?: boolean;
  };
};

declare module "@client/core/state/state" {
  interface State {
    readonly collaborators?: Dict<string, Collaborator>;
  }
  interface EditState {
    readonly "my-role"?: Role | null;
    readonly "my-collab"?: Collaborator | null;
    /** What marks this writer's changes: "owner" for the script's creator, else the account's id. */
    readonly "mark-author"?: string;
    readonly collabs?: {
      readonly "indexed?": boolean;
      readonly ids: readonly string[];
      /** Those with access to this draft, and with them those who only have another draft of the script. */
      readonly accounts: readonly AccountId[];
      readonly "all-accounts": readonly AccountId[];
      readonly "by-account": Dict<AccountId, Collaborator>;
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Works out who writes in the open draft, and what this account may do in it. */
    ":drafts/index-collabs": null;
  }
}

/** Of one account's records the one that counts in a draft. In a copy without any it is that of the main draft. */
export function collabForDraft(
  records: readonly Collaborator[],
  draftId: DraftId,
  mainId: DraftId | undefined,
): Collaborator | undefined {
  const at = (id: DraftId | undefined) => nearestGrant(records.filter((record) => record["draft-id"] === id));
  return at(draftId) ?? at(mainId) ?? at(undefined);
}

/** Of one account's records the strongest, the widest among equals; a grant on the named draft comes first. */
export function effectiveCollab(
  records: readonly Collaborator[],
  level?: ":script" | ":project",
  draftId?: DraftId,
): Collaborator | undefined {
  const own = draftId && records.find((record) => record["draft-id"] === draftId);
  if (own) return own;
  const candidates = records.filter(
    (record) => !(level && record["draft-id"]) && !(level === ":project" && record["script-id"]),
  );
  const width = (record: Collaborator) => (record["project-id"] ? 0 : record["script-id"] ? 1 : 2);
  return candidates.sort((a, b) => roles.indexOf(a.role) - roles.indexOf(b.role) || width(a) - width(b))[0];
}

const idsAt = (state: State, ...path: readonly string[]) =>
  getIn(state, [...path, ":collab-ids"]) as readonly string[] | undefined;

const recordsOf = (state: State, ids: readonly string[]): readonly Collaborator[] =>
  ids
    .map((id) => lookup(state.collaborators, id))
    .filter((record): record is Collaborator => Boolean(record?.["account-id"] && !record["revoked-at"]));

const accountsOf = (records: readonly Collaborator[]) => [
  ...new Set(records.map((record) => record["account-id"])),
];

const idsOfDraft = (state: State, id: DraftId): readonly string[] =>
  idsAt(state, ":draft-infos", id) ?? idsAt(state, ":edit", ":draft") ?? [];

export function collaboratorOps(state: State): readonly PathOperation[] {
  const { draft, loading } = state.edit ?? {};
  const id = draft?.id;
  if (!id) return [];
  const ids = idsOfDraft(state, id);
  const records = recordsOf(state, ids);
  const ofScript = recordsOf(state, idsAt(state, ":scripts", draft["script-id"] ?? "") ?? []);
  const of = (account: AccountId | undefined) => records.filter((record) => record["account-id"] === account);
  const mainId = lookup(state.scripts, draft["script-id"] ?? "")?.["master-id"];
  const mine = collabForDraft(of(state["current-account"]?.id), id, mainId);
  // A cached copy opens before its collaborators are known.
  const role = lookup(state["draft-infos"], id)?.role ?? draft["my-role"] ?? null;
  const hiddenIds = lookup(state["draft-infos"], id)?.["hidden-collab-ids"];
  const hidden = new Set(accountsOf(recordsOf(state, hiddenIds ?? [])));
  const known = accountsOf(records);
  const applying = (account: AccountId) =>
    (draft.master ? effectiveCollab(of(account), ":script") : effectiveCollab(of(account), undefined, id)) ??
    effectiveCollab(of(account))!;
  const collabs = {
    "indexed?": true,
    ids,
    // Whoever can't see a private copy is neither drawn beside it nor offered for a mention.
    accounts: known.filter((account) => !hidden.has(account)),
    "all-accounts": accountsOf([...records, ...ofScript]),
    "by-account": dict(known.map((account) => [account, applying(account)])),
  };
  return [
    setAt([":edit", ":my-role"], role),
    setAt([":edit", ":my-collab"], mine ?? null),
    // The service takes no edits from those who may only comment.
    setAt(
      [":edit", ":readonly?"],
      isSnapshotTopic(state.topic) || loading === ":cache" || role === "readonly" || role === "comment",
    ),
    setAt([":edit", ":collabs"], collabs),
  ];
}

handle(":drafts/index-collabs", ({ state }) => {
  if (state.topic?.[0] !== ":drafts" && state.topic?.[0] !== ":merge" && !isSnapshotTopic(state.topic))
    return;
  return { "apply-ops": collaboratorOps(state), dispatch: [event(":drafts/set-collabs-style")] };
});
