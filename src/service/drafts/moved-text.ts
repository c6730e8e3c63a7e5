import type { ParagraphId } from "@model/document/rich-text";
import type { Service } from "@service/start";
import { allowedDraft } from "./joining";

type MovedText = {
  readonly accountId: string;
  /** Missing when the whole draft gets another text. */
  readonly "paragraph-ids"?: readonly ParagraphId[];
  /** The snapshot or the script that has the text now. */
  readonly "now-in": {
    readonly "draft-id": string;
    readonly "snapshot-id"?: string;
    readonly name: string | undefined;
  };
};

/**
 * Tells the windows of a draft who takes its text away, and where it is now. It comes before the change itself, so that
 * nobody types on into what stands there then.
 */
export function tellWriters(service: Service, draftId: string, moved: MovedText): void {
  const { accountId, "now-in": place, ...news } = moved;
  const { store, presence } = service;
  const name = store.get(":accounts", accountId)?.name ?? "";
  for (const window of presence.watchers(draftId)) {
    const mayFollow = allowedDraft(service, window.accountId, place["draft-id"], "readonly") !== undefined;
    const where = mayFollow && { "now-in": place };
    window.send(":backend/text-moved", { topic: [":drafts", draftId], name, ...news, ...where });
  }
}
