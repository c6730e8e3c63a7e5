/*
 * Turns a stream of logged changes into entries for a history. It holds the entry being built in
 * one growing list of ops and puts a new version of that entry in place of the last for as long as
 * the typing goes on.
 */
import type { DocumentOperation } from "@model/operations/types";
import { isTyping, squashOpLists } from "@model/operations/undoing/squash";
import type { LoggedChange } from "@service/drafts/documents";

const LONGEST_PAUSE = 30_000;

export type LogEntry = {
  /** The last change in it. */
  readonly "log-id": number;
  readonly ops: readonly DocumentOperation[];
  readonly "created-by": string | null;
  readonly "inserted-at": Date;
};

/** Nearly every letter is a change of its own; what one writer types without a pause becomes one entry. */
export async function joinTyping(changes: AsyncIterable<LoggedChange>): Promise<readonly LogEntry[]> {
  const entries: LogEntry[] = [];
  let ops: DocumentOperation[] = [];
  let last: LoggedChange | undefined;
  for await (const change of changes) {
    if (change.ops.length === 0) continue;
    // The pause is counted from the change before, not from the start of the entry, so steady
    // typing can fill an entry far longer than 30 seconds.
    const pause = change["inserted-at"].getTime() - (last?.["inserted-at"].getTime() ?? 0);
    const goesOn =
      last?.account === change.account &&
      pause <= LONGEST_PAUSE &&
      isTyping(last.ops) &&
      isTyping(change.ops);
    if (goesOn) {
      entries.pop();
      // Only the last op so far is squashed with the new ones. The else branch starts a fresh
      // list, as pushing to the old one would alter an entry that is finished.
      ops.push(...squashOpLists(ops.splice(-1), change.ops).flat());
    } else ops = [...change.ops];
    entries.push({
      "log-id": change["change-id"],
      ops,
      "created-by": change.account,
      "inserted-at": change["inserted-at"],
    });
    last = change;
  }
  return entries.filter((entry) => entry.ops.length > 0);
}
