import type { CommentRecord } from "@model/comments/records";
import { copiesOf } from "@model/comments/records";
import type { CommentFilter, SortField } from "../state";
import type { IndexEntry } from "./build-index";

export type FilterInputs = {
  readonly filter: CommentFilter;
  readonly accountId: string | undefined;
  readonly isNarrow: boolean;
  readonly hidesDeleted: boolean;
  /** Those that the script still has. */
  readonly tagIds: readonly string[];
};

export function passesFilter(comment: CommentRecord, entry: IndexEntry, inputs: FilterInputs): boolean {
  const { filter } = inputs;
  const hasTag = (id: string) => Boolean(comment["tag-ids"]?.has(id));
  const isOnDeletedText = copiesOf(comment).length > 0 && entry["present-paragraph-ids"].length === 0;
  if (inputs.isNarrow && !entry["in-script?"]) return false;
  if (inputs.hidesDeleted && isOnDeletedText) return false;
  if (filter.tag && (filter.tag.untagged ? inputs.tagIds.some(hasTag) : !hasTag(filter.tag.id))) return false;
  if (comment["resolved-at"] && !filter["show-resolved?"]) return false;
  if (filter["account-id"] && comment["account-id"] !== filter["account-id"]) return false;
  return !filter["mentioning-me?"] || Boolean(comment.info.mentions?.has(inputs.accountId));
}

export const sortFieldOf = (stored: string | undefined): SortField =>
  stored === ":inserted-at" || stored === ":page" ? stored : ":last-reply-at";
