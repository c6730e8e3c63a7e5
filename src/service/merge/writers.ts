import { lookup } from "@model/data";
import type { Change } from "@model/diff/snapshot-analysis";
import type { LoggedChange } from "@service/drafts/documents";
import type { Service } from "@service/start";

export type WrittenChange = LoggedChange & Pick<Change, "others">;

/**
 * The changes after one, up to and with another, each in the name of its writer. The log has a merge in the name of
 * whoever ran it. `id` stands somewhere in each change.
 */
export async function* changesByWriter(
  { store, documents }: Service,
  draftId: string,
  after: number,
  last: number,
  id?: string,
): AsyncGenerator<WrittenChange> {
  const draft = store.get(":drafts", draftId);
  const copies = draft?.master ? store.find(":drafts", "script-id", draft["script-id"]) : [];
  const merged = copies.flatMap((copy) => copy["merged-words"] ?? []);
  for await (const change of documents.inTurns(draftId, after, last, id)) {
    const changeId = change["change-id"];
    const words = merged.find((each) => each.after < changeId && changeId <= each.last);
    const others = words?.others;
    yield words ? { ...change, account: lookup(others, id ?? "") ?? words.writer, others } : change;
  }
}
