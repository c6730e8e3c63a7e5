import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";

declare module "@service/storage/store" {
  interface Records {
    /** By account and draft: the newest change that the account could have had as a writer. */
    ":last-seen": { readonly "draft-id"?: string; readonly "change-id": number; readonly title: string };
  }
}

recordKind(":last-seen", ["draft-id"]);

/** What the account goes on typing until its window hears of it is told from what others write after this. */
export function noteLastSeen({ store, documents }: Service, accountId: string, draftId: string): void {
  const title = store.get(":scripts", store.get(":drafts", draftId)?.["script-id"])?.title ?? "";
  const changeId = store.changes.last(draftId)?.["change-id"] ?? documents.head(draftId)["change-id"];
  store.put(":last-seen", `${accountId} ${draftId}`, { "draft-id": draftId, "change-id": changeId, title });
}

/** What the former account hasn't sent yet comes in the heir's name. */
export function inheritLastSeen({ store }: Service, formerId: string, heirId: string, draftId: string): void {
  const [former, own] = [formerId, heirId].map((id) => store.get(":last-seen", `${id} ${draftId}`));
  if (former && former["change-id"] > (own?.["change-id"] ?? -1))
    store.put(":last-seen", `${heirId} ${draftId}`, former);
}
