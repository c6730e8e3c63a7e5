import { isRecord } from "@model/data";
import type { Service } from "@service/start";

const isId = (value: unknown): value is string => typeof value === "string" && /^[\w-]{10,40}$/.test(value);

/** More than a window ever names at once. */
const MOST_IDS = 20;

/** Makes the drafts ready that a request names, itself or by script, snapshot or review, while others are answered. */
export async function loadDraftsOf(
  { store, documents }: Service,
  accountId: string,
  params: readonly unknown[],
): Promise<void> {
  const ids = params
    .flatMap((each) => (isRecord(each) ? Object.values(each) : [each]))
    .filter(isId)
    .slice(0, MOST_IDS);
  const drafts = ids.map((id) => store.get(":scripts", id)?.["master-id"] ?? id);
  for (const id of new Set(drafts)) {
    await documents.longEditIn(id)?.end;
    await documents.load(id, accountId);
  }
  for (const id of new Set(ids)) {
    const version = store.get(":snapshots", id) ?? store.get(":reviews", id);
    if (version) await documents.loadAt(version["draft-id"], version["change-id"], accountId);
  }
}
