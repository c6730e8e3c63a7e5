import type { Script, ScriptId } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import type { EditState } from "@client/core/state/state";
import type { UndoEntry } from "@client/core/state/undo-steps";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { Outbox, OutboxStatus } from "@client/sync/outbox";
import type { WipState } from "@client/sync/stored-work";
import { isEmptyMap, isTruthy, setOf, type ValueSet } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { ExcerptConfig } from "@model/merge/excerpt";
import type { Role } from "@model/sharing/roles";

export type EditedDraft = {
  readonly id?: DraftId;
  readonly "script-id"?: ScriptId;
  readonly info?: { readonly "excerpt-config"?: ExcerptConfig | null; readonly [key: string]: unknown };
  /** Set on the main draft of a script. */
  readonly master?: boolean;
  /** The change of the main draft that a branch copy starts from. */
  readonly "forked-from"?: number;
  readonly "fork-snapshot-id"?: string;
  readonly description?: string | null;
  readonly "merged-at"?: Date | null;
  /** The snapshot that changes are tracked against. */
  readonly "tracking-base-id"?: string | null;
  /** In a cached copy, the role that this account last had. */
  readonly "my-role"?: Role | null;
  /** The revision that is being written. */
  readonly "next-color"?: string;
  readonly "next-label"?: string;
  readonly "created-by"?: string;
  readonly showrunner?: boolean;
  readonly "archived?"?: boolean;
  readonly [key: string]: unknown;
};

type Sessions = Iterable<readonly [accountId: string, connectionId: string]>;

declare module "@client/core/views/queries" {
  interface Queries {
    ":edited-draft": () => EditedDraft | undefined;
    ":edited-draft/id": () => DraftId | undefined;
    /** The edited draft with the last change that the service and this client agree on. */
    ":edited-draft/with-change-id": () => (EditedDraft & { readonly "change-id"?: number }) | undefined;
    /** Nobody has written in the open branch copy yet. */
    ":drafts/fork-clean?": () => boolean | undefined;
    /** In the open draft. */
    ":drafts/my-role": () => Role | null | undefined;
    ":readonly?": () => boolean | undefined;
    ":pending-import?": () => boolean | undefined;
    ":write-access?": () => boolean | null;
    ":script-access?": () => boolean | undefined;
    ":outline-access?": () => boolean | undefined;
    ":showrunner-mode?": (scriptId?: ScriptId) => boolean | undefined;
    ":outbox": () => Outbox | undefined;
    ":outbox-status": () => OutboxStatus | undefined;
    /** Edits that wait until the record of the stored work is written. */
    ":drafts/pending-opss": () => readonly unknown[] | null | undefined;
    /** When everything was last sent; nothing while something is on its way. */
    ":acked-at": () => Date | number | null;
    ":*do": (stack: ":undos" | ":redos") => readonly UndoEntry[] | undefined;
    ":undos?": () => boolean;
    ":redos?": () => boolean;
    ":loading-state": () => unknown;
    ":drafts/offline-copy": () => EditState["cache"];
    ":drafts/stored-work": () => WipState | undefined;
    /** There is no line, and this device has been searched for the text in vain. */
    ":drafts/out-of-reach?": () => boolean;
    ":revert-mode?": () => boolean | undefined;
    ":catch-up": () => unknown;
    ":collab/sessions": () => Sessions | undefined;
    ":collab/accounts": () => ValueSet<string>;
    ":collab/alt-draft-sessions": (id: DraftId) => Sessions | undefined;
  }
}

pathQueries({
  ":edited-draft": [":edit", ":draft"],
  ":edited-draft/id": [":edit", ":draft", ":id"],
  ":drafts/my-role": [":edit", ":my-role"],
  ":readonly?": [":edit", ":readonly?"],
  ":pending-import?": [":edit", ":pending-import?"],
  ":outbox": [":outbox"],
  ":outbox-status": [":edit", ":outbox"],
  ":drafts/pending-opss": [":edit", ":wip", ":pending-opss"],
  ":*do": (stack) => [":edit", ":history", stack],
  ":loading-state": [":edit", ":loading"],
  ":drafts/offline-copy": [":edit", ":cache"],
  ":drafts/stored-work": [":edit", ":wip"],
  ":revert-mode?": [":edit", ":revert-mode?"],
  ":catch-up": [":edit", ":catch-up"],
  ":collab/sessions": [":edit", ":collab", ":sessions"],
  ":collab/alt-draft-sessions": (id) => [":edit", ":alt-draft-sessions", id],
});

query(":edited-draft/with-change-id", () => ({
  inputs: [question(":edited-draft"), question(":outbox")],
  derive: (draft: EditedDraft | undefined, outbox: Outbox | undefined) =>
    draft && { ...draft, "change-id": outbox?.["base-id"] },
}));

query(":drafts/out-of-reach?", () => ({
  inputs: [
    question(":connected?"),
    question(":loading-state"),
    question(":drafts/offline-copy"),
    question(":drafts/stored-work"),
  ],
  derive: (isConnected, stage, copy, work) => {
    const isSearched = stage === ":cache" && copy?.["loaded?"] && work?.["not-found?"];
    // Snapshots and the like are never kept here.
    const isOfService = stage !== ":cache" && stage !== ":document" && stage !== ":script";
    return isConnected === false && Boolean(isSearched || isOfService);
  },
}));

query(":drafts/fork-clean?", () => ({
  inputs: [question(":edited-draft"), question(":outbox")],
  derive: (draft: EditedDraft | undefined, outbox: Outbox | undefined) =>
    draft?.["forked-from"] === (outbox?.["base-id"] ?? null) &&
    !outbox?.["in-flight"] &&
    !outbox?.buffer?.length,
}));

query(":write-access?", () => ({
  inputs: [question(":topic"), question(":readonly?"), question(":pending-import?")],
  derive: (topic: Topic | undefined, isReadonly: unknown, isPending: unknown) =>
    topic?.[0] === ":drafts" || topic?.[0] === ":merge" ? !isReadonly && !isPending : null,
}));

const access = (part: "script?" | "outline?") => () => ({
  inputs: [question(":edited-draft")],
  derive: (draft: EditedDraft | undefined) => {
    const config = draft?.info?.["excerpt-config"];
    return !config || isEmptyMap(config) ? true : config[part];
  },
});
query(":script-access?", access("script?"));
query(":outline-access?", access("outline?"));

query(":showrunner-mode?", (scriptId) => ({
  inputs: [
    question(":edited-draft"),
    question(":showrunner?"),
    ...(scriptId ? [question(":scripts", scriptId)] : []),
  ],
  derive: (draft: EditedDraft | undefined, isShowrunner: boolean | undefined, script?: Script | null) =>
    script?.showrunner || draft?.showrunner || isShowrunner,
}));

const isEmpty = (value: unknown): boolean => !isTruthy(value) || (Array.isArray(value) && value.length === 0);

query(":acked-at", () => ({
  inputs: [question(":outbox"), question(":drafts/pending-opss")],
  derive: (outbox: Outbox | undefined, pending: unknown) => {
    const waiting = [outbox?.["in-flight"], outbox?.buffer];
    if (![...waiting, pending].every(isEmpty)) return null;
    const ackedAt = outbox?.["acked-at"];
    return ackedAt ?? Date.now() - 3000;
  },
}));

const hasSteps = (stack: ":undos" | ":redos") => () => ({
  inputs: [question(":*do", stack)],
  derive: (entries: readonly UndoEntry[] | undefined) => (entries?.length ?? 0) > 0,
});
query(":undos?", hasSteps(":undos"));
query(":redos?", hasSteps(":redos"));

query(":collab/accounts", () => ({
  inputs: [question(":collab/sessions"), question(":current-account")],
  derive: (sessions: Sessions | undefined, account: { readonly id: string } | null | undefined) =>
    setOf([...(sessions ?? [])].map(([id]) => id).filter((id) => id !== account?.id)),
}));
