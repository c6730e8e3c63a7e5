import type { CommentRecord } from "@model/comments/records";
import { copiesOf, isBlankComment } from "@model/comments/records";
import { lookup } from "@model/data";
import type { CommentFilter, CommentsState, SortField } from "../state";
import type { IndexEntry } from "./build-index";

/** A root with all that hangs on it. */
export type Thread = { readonly root: CommentRecord; readonly replies: readonly CommentRecord[] };

export type FilterInputs = {
  readonly filter: CommentFilter;
  readonly accountId: string | undefined;
  readonly isNarrow: boolean;
  readonly hidesDeleted: boolean;
  /** Those that the script still has. */
  readonly tagIds: readonly string[];
  /** Unsent ones by their roots. */
  readonly answers: CommentsState["replies"];
};

/** Resolved, and nobody here is just answering it. */
export const isSettled = ({ root, replies }: Thread, { answers }: Pick<FilterInputs, "answers">): boolean =>
  Boolean(root["resolved-at"]) &&
  isBlankComment(lookup(answers, root.id)) &&
  !replies.some((reply) => reply["pending?"]);

export function passesFilter(thread: Thread, entry: IndexEntry, inputs: FilterInputs): boolean {
  const { filter } = inputs;
  const comment = thread.root;
  const hasTag = (id: string) => Boolean(comment["tag-ids"]?.has(id));
  const isOnDeletedText = copiesOf(comment).length > 0 && entry["present-paragraph-ids"].length === 0;
  if (inputs.isNarrow && !entry["in-script?"]) return false;
  if (inputs.hidesDeleted && isOnDeletedText) return false;
  if (filter.tag && (filter.tag.untagged ? inputs.tagIds.some(hasTag) : !hasTag(filter.tag.id))) return false;
  if (isSettled(thread, inputs) && !filter["show-resolved?"]) return false;
  if (filter["account-id"] && comment["account-id"] !== filter["account-id"]) return false;
  const mentionsMe = ({ info }: CommentRecord) => Boolean(info.mentions?.has(inputs.accountId));
  return !filter["mentioning-me?"] || [comment, ...thread.replies].some(mentionsMe);
}

export const sortFieldOf = (stored: string | undefined): SortField =>
  stored === ":inserted-at" || stored === ":page" ? stored : ":last-reply-at";
