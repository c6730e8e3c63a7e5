import { setOf, type ValueSet } from "@model/data";
import type { Connection, SessionKey } from "@service/requests/connections";

/** Which windows have which drafts open at this moment. */
export function openPresence() {
  const byDraft = new Map<string, Set<Connection>>();
  const nobody: ReadonlySet<Connection> = new Set();

  const watchers = (draftId: string): ReadonlySet<Connection> => byDraft.get(draftId) ?? nobody;

  return {
    watchers,
    /** False when the connection was there already. */
    join(draftId: string, connection: Connection): boolean {
      const present = byDraft.get(draftId) ?? new Set<Connection>();
      if (present.has(connection)) return false;
      byDraft.set(draftId, present.add(connection));
      return true;
    },
    leave(draftId: string, connection: Connection): boolean {
      const present = byDraft.get(draftId);
      if (!present?.delete(connection)) return false;
      if (present.size === 0) byDraft.delete(draftId);
      return true;
    },
    draftsOf: (connection: Connection): string[] =>
      [...byDraft].filter(([, present]) => present.has(connection)).map(([draftId]) => draftId),
    /** The keys of all windows but the one that asks. */
    others: (draftId: string, connection?: Connection): ValueSet<SessionKey> =>
      setOf([...watchers(draftId)].filter((other) => other !== connection).map(({ key }) => key)),
  };
}

export type Presence = ReturnType<typeof openPresence>;
