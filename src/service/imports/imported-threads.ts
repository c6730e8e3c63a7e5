// The comments in a file become threads of the product's own, on the words on which they lay.
import {
  highlightCopy,
  type ImportedThread,
  MOST_COPIES,
  MOST_QUOTED,
  type Stretch,
} from "@model/comments/records";
import { mapValues } from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { normaliseRichText, type RichText } from "@model/document/rich-text";
import type { ReadComment } from "@model/files/import/read-file";
import { checkedText } from "./imported-document";

/** By the ids of the comments. */
function stretchesIn({ content }: Paragraph): ReadonlyMap<string, Stretch> {
  const found = new Map<string, Stretch>();
  for (const { start, end, marks } of content?.ms ?? [])
    for (const id of marks.comment?.split(" ") ?? []) found.set(id, [found.get(id)?.[0] ?? start, end]);
  return found;
}

function withoutMark(paragraph: Paragraph): Paragraph {
  const { t, ms = [] } = paragraph.content ?? { t: "" };
  if (!ms.some(({ marks }) => marks.comment)) return paragraph;
  const ranges = ms.map((range) => ({ ...range, marks: { ...range.marks, comment: null } }));
  return { ...paragraph, content: normaliseRichText(t, ranges) };
}

/** Its writer has no account here, so the text names them. */
function contentOf({ author, text }: ReadComment): RichText {
  const name = author.trim();
  const marks = { start: 0, end: name.length, marks: { b: true } } as const;
  return checkedText(name ? { t: `${name}: ${text.trim()}`, ms: [marks] } : { t: text.trim() }, true);
}

export function takeThreads(
  given: Document,
  comments: readonly ReadComment[],
): { readonly document: Document; readonly threads: readonly ImportedThread[] } {
  if (comments.length === 0) return { document: given, threads: [] };
  const copies = new Map(comments.map(({ id }) => [id, [] as ReturnType<typeof highlightCopy>[]]));
  let room = MOST_QUOTED;
  for (const paragraph of orderParagraphs({ document: given })) {
    const bare = withoutMark(paragraph);
    for (const [id, stretch] of stretchesIn(paragraph)) {
      const own = copies.get(id);
      room -= bare.content!.t.length;
      if (own && own.length < MOST_COPIES && room > 0)
        own.push(highlightCopy(paragraph.id, bare.content!, stretch));
    }
  }
  const written = comments.filter(({ text }) => text.trim());
  const roots = new Map(
    written.filter((comment) => !comment["reply-to"]).map(({ id }) => [id, [] as RichText[]]),
  );
  const threads = written.flatMap((comment) => {
    const replies = roots.get(comment["reply-to"] ?? "");
    if (replies) replies.push(contentOf(comment));
    if (replies) return [];
    const [content, own] = [contentOf(comment), copies.get(comment.id) ?? []];
    const isResolved = comment["resolved?"] ?? false;
    return [{ content, copies: own, replies: roots.get(comment.id) ?? [], "resolved?": isResolved }];
  });
  return { document: { ...given, paragraphs: mapValues(given.paragraphs, withoutMark) }, threads };
}
