import { hasDraft, knownScript, type Script } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import type { DraftInfo } from "@client/shell/frame-queries";
import { type Dict, dict, entries, lookup, put, values } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

/** For each draft the names of its snapshots on this computer; under ":path" the folder for the readable copies. */
export type Backups = Dict<DraftId | ":path", readonly string[]>;
export type SnapshotList = Dict<DraftId, readonly string[]>;

declare module "@features/desk/desk-state" {
  interface DeskState {
    readonly backups?: Backups;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":desk/backups": () => Backups | undefined;
    /** The script of a draft that was backed up, if this account knows it. */
    ":backups/script": (id: DraftId) => Script | undefined;
  }
}

export const BACKUPS = [":desk/state", ":backups"] as const;

query(":desk/backups", () => BACKUPS);

export const backupsOf = (state: State): Backups => state["desk/state"]?.backups ?? dict();

export const withPath = (backups: Backups, path: string | null | undefined): Backups =>
  put(backups, ":path", path ? [path] : []);

/** What the host has listed, with the folder that is known. */
export const withList = (backups: Backups, list: SnapshotList | undefined): Backups =>
  put(dict([...entries(list)]) as Backups, ":path", lookup(backups, ":path") ?? []);

type Records = Pick<State, "scripts" | "scripts/stale" | "draft-infos">;

export function scriptOfDraft(records: Records, id: DraftId): Script | undefined {
  const { scripts, "scripts/stale": stubs } = records;
  const scriptId = lookup(records["draft-infos"], id)?.["script-id"];
  if (scriptId) return knownScript(scripts, stubs, scriptId);
  return [...values(scripts), ...values(stubs)].find((script) => script && hasDraft(script, id)) ?? undefined;
}

query(":backups/script", (id) => ({
  inputs: [question(":draft-infos", id), question(":scripts/all"), question(":scripts/stale-all")],
  derive: (info: DraftInfo | null | undefined, scripts: State["scripts"], stubs: State["scripts/stale"]) =>
    scriptOfDraft({ scripts, "scripts/stale": stubs, "draft-infos": dict(info ? [[id, info]] : []) }, id),
}));
