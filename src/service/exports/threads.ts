import { type CommentRecord, commentContexts, copiesOf, isChat, isOpenRoot } from "@model/comments/records";
import { dict } from "@model/data";
import { richTextDisplayText } from "@model/document/rich-text";
import type { TagFilter } from "@model/files/export-form";
import { isHidden } from "@model/merge/shown-part";
import type { PrintedThread } from "@model/print/comment-pages";
import { tagsOfScript } from "@service/comments/records";
import { commentsIn } from "@service/comments/visibility";
import type { Draft } from "@service/drafts/records";
import type { Service } from "@service/start";

type Labels = ReadonlyMap<string, string>;

/** A tag that was deleted counts for nothing, as in the sidebar. */
const tagIdsOf = (comment: CommentRecord, labels: Labels): string[] => [
  ...[...(comment["tag-ids"] ?? [])].filter((id) => labels.has(id)),
  ...(comment.tags ?? []),
];

function passes(root: CommentRecord, filter: TagFilter | null | undefined, labels: Labels): boolean {
  if (!filter?.tags?.size && !filter?.["untagged?"]) return true;
  const ids = tagIdsOf(root, labels);
  return ids.length === 0 ? Boolean(filter["untagged?"]) : ids.some((id) => filter.tags?.has(id));
}

/**
 * The open threads that the account sees in the draft. A file goes on to others, so it lacks private ones, and those
 * about what a copy hides.
 */
export function printedThreads(
  service: Service,
  accountId: string,
  draft: Draft,
  filter?: TagFilter | null,
): PrintedThread[] {
  const { store } = service;
  const comments = commentsIn(service, accountId, draft);
  const labels = new Map(tagsOfScript(store, draft["script-id"]).map(({ id, label }) => [id, label ?? ""]));
  const nameOf = (id: string) => store.get(":accounts", id)?.name || "Unknown";
  const message = ({ content, "account-id": author, "inserted-at": date }: CommentRecord) => {
    const mentioned = (content.ms ?? []).flatMap(({ marks }) => marks.mention ?? []);
    const names = {
      "account-names": dict(mentioned.map((id) => [id, nameOf(id)] as const)),
      "tag-labels": dict(labels),
    };
    return { author: nameOf(author), date, text: richTextDisplayText(content, names) };
  };
  const { document } = service.documents.head(draft.id);
  const isForOthers = (root: CommentRecord) =>
    root.visibility !== ":private" &&
    !copiesOf(root).some(({ id }) => isHidden(document, draft.info["excerpt-config"], id));
  const roots = comments.filter(
    (root) => isOpenRoot(root) && !isChat(root) && isForOthers(root) && passes(root, filter, labels),
  );
  return roots.map((root) => ({
    id: root.id,
    "paragraph-id": root["paragraph-id"],
    quote: commentContexts(copiesOf(root))
      .map(({ context }) => context)
      .join(" "),
    tags: [...(root["tag-ids"] ?? [])].flatMap((id) => labels.get(id) ?? []).concat(root.tags ?? []),
    messages: [root, ...comments.filter((reply) => reply["reply-to"] === root.id)].map(message),
  }));
}
