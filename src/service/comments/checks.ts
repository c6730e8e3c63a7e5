// A comment is built anew from the keys that are known; nothing else of a request is stored.

import type { HighlightCopy, Visibility } from "@model/comments/records";
import {
  commentedStretch,
  copiesOf,
  highlightCopy,
  isBlankComment,
  isCommentedField,
  LONGEST_COMMENT,
  MOST_COPIES,
  MOST_QUOTED,
  mentionedIds,
} from "@model/comments/records";
import { filterIntoSet, isKeyword, isUuid, type ValueSet } from "@model/data";
import { isRichText } from "@model/document/field-shapes";
import type { ContainerRef, Marks, RichText } from "@model/document/rich-text";
import { isUnmarked, mergeMarks, normaliseRichText } from "@model/document/rich-text";
import { assistantAccountId } from "@model/product/assistant";
import type { Fields } from "@service/requests/request-checks";
import { fieldsOf, Refusal, refused, requiredUuid } from "@service/requests/request-checks";
import { roleInDraft } from "@service/sharing/access";
import type { Store } from "@service/storage/store";
import { tagsOfScript } from "./records";

const LONGEST_COPY = 200_000;

const malformedText = () => refused("The comment could not be read.");

function richTextOf(value: unknown): RichText {
  if (!isRichText(value)) throw malformedText();
  // Safe: just checked.
  return value as RichText;
}

const idOf = (value: unknown) => (typeof value === "string" && value.length <= 100 ? value : null);

function referenceOf(target: ContainerRef | null | undefined): ContainerRef | null {
  if (!target) return null;
  const { "paragraph-id": id, "order-path": path, kind } = target;
  return {
    ...(isUuid(id) && { "paragraph-id": id }),
    ...(path && path.length <= 8 && { "order-path": path }),
    ...(isKeyword(kind) && { kind }),
  };
}

const commentMarks = (marks: Marks): Marks => ({
  b: marks.b ? true : null,
  i: marks.i ? true : null,
  u: marks.u ? true : null,
  s: marks.s ? true : null,
  "upper-case": marks["upper-case"] ? true : null,
  link: marks.link && marks.link.length <= 2000 ? marks.link : null,
  mention: idOf(marks.mention),
  tag: idOf(marks.tag),
  "container-ref": referenceOf(marks["container-ref"]),
});

export function checkedContent(value: unknown): RichText {
  const { t, ms = [] } = richTextOf(value);
  if (t.length > LONGEST_COMMENT) throw refused("A comment can have 20,000 letters at most.");
  const ranges = ms.map((range) => ({ ...range, marks: mergeMarks(undefined, commentMarks(range.marks)) }));
  const content = normaliseRichText(
    t,
    ranges.filter(({ marks }) => !isUnmarked(marks)),
  );
  if (isBlankComment(content)) throw refused("The comment is empty.");
  return content;
}

export function checkedCopies(value: unknown): readonly HighlightCopy[] {
  if (value === undefined || value === null) return [];
  if (!Array.isArray(value)) throw malformedText();
  if (value.length > MOST_COPIES) throw refused("Comments only support up to 128 paragraphs.");
  return value.map((given) => {
    const fields = fieldsOf(given);
    const id = requiredUuid(fields, "id");
    const content = richTextOf(fields["content"]);
    if (content.t.length > LONGEST_COPY) throw refused("The commented paragraph is too long.");
    const field = isCommentedField(fields["field"]) ? fields["field"] : undefined;
    return highlightCopy(id, content, commentedStretch({ id, content }), field);
  });
}

const lettersIn = (copies: readonly HighlightCopy[]): number =>
  copies.reduce((sum, { content }) => sum + (content?.t.length ?? 0), 0);

/** Refuses a comment when its writer's others in the draft quote very much. */
export function refuseMuchQuoted(
  store: Store,
  draftId: string,
  accountId: string,
  copies: readonly HighlightCopy[],
): void {
  if (copies.length === 0) return;
  let letters = lettersIn(copies);
  for (const comment of store.find(":comments", "draft-id", draftId))
    if (comment["account-id"] === accountId && !comment["deleted-at"])
      letters += lettersIn(copiesOf(comment));
  if (letters > MOST_QUOTED)
    throw refused("Your comments quote more than a draft can keep. Please delete some of them.");
}

/** Those whom the text mentions, as far as they may read the draft. */
export const checkedMentions = (store: Store, draftId: string, content: RichText): ValueSet<string> =>
  filterIntoSet(mentionedIds(content), (id) =>
    Boolean(id === assistantAccountId || roleInDraft(store, id, draftId)),
  );

export function checkedTags(store: Store, scriptId: string, ids: Iterable<string>): ValueSet<string> {
  const known = new Set(tagsOfScript(store, scriptId).map(({ id }) => id));
  return filterIntoSet(ids, (id) => known.has(id));
}

export function checkedVisibility(value: unknown): Visibility {
  if (value === ":public" || value === ":private") return value;
  throw refused("A comment is either public or private.");
}

export function checkedFlag(fields: Fields, name: string): boolean {
  const value = fields[name];
  if (typeof value !== "boolean") throw new Refusal(400, { "backend.mutations/error": `Malformed ${name}` });
  return value;
}
