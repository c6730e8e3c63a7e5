import { isChat, isOpenRoot } from "@model/comments/records";
import type { Draft } from "@service/drafts/records";
import { refreshNotifications } from "@service/notifications/notify";
import { readersOf, roleInDraft } from "@service/sharing/access";
import type { Service } from "@service/start";
import { addAnchors, removeAnchors, saveAnchor } from "./anchors";
import { isWithheld } from "./in-reviews";
import { saveAndPush } from "./push";
import type { StoredComment } from "./records";
import { repliesTo } from "./records";
import { anchorOf } from "./visibility";

/**
 * The threads of a merged copy become the main draft's, on the words where they last stood, if all who have that could
 * read them. Where a single account could, those that it began come along for it alone, and the others stay. So do the
 * chats, and the threads of a review until that is concluded and passes them on itself.
 */
export function passComments(
  service: Service,
  copy: Draft,
  main: Draft,
  {
    resolver,
    concerns = () => true,
  }: {
    /** Resolves all that this account knows of. What others have noted for themselves stays open. */
    readonly resolver?: string | undefined;
    readonly concerns?: (root: StoredComment) => boolean;
  },
): void {
  const { store } = service;
  const readers = readersOf(store, main);
  const isForAll = readers.every((id) => roleInDraft(store, id, copy.id));
  const [only, ...others] = readersOf(store, copy);
  if (!isForAll && (!only || others.length > 0 || !readers.includes(only))) return;
  for (const root of store.find(":comments", "draft-id", copy.id)) {
    if (root["reply-to"] || root["deleted-at"] || isChat(root)) continue;
    if (!concerns(root) || !(isForAll || root["account-id"] === only)) continue;
    const anchor = anchorOf(store, main.id, root) ?? anchorOf(store, copy.id, root);
    if (isWithheld(store, root)) {
      // Until then the main draft's edits carry it along.
      if (anchor) saveAnchor(store, { ...anchor, "draft-id": main.id });
      continue;
    }
    removeAnchors(store, root);
    const isKnown = root.visibility !== ":private" || root["account-id"] === resolver;
    const moved = {
      ...root,
      "draft-id": main.id,
      // Hidden now or before, others don't learn that it is there.
      ...(!isForAll && ({ visibility: ":private", "hidden-at": undefined } as const)),
      ...(resolver && isKnown && isOpenRoot(root) && { "resolved-at": new Date() }),
    };
    addAnchors(service, moved);
    if (anchor) saveAnchor(store, { ...anchor, "draft-id": main.id });
    saveAndPush(
      service,
      moved,
      ...repliesTo(store, root).map((reply) => ({ ...reply, "draft-id": main.id })),
    );
  }
  // They lead to where the comments are now.
  refreshNotifications(service, readers);
}
