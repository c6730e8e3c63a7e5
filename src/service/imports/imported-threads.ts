// The comments in a file become threads of the product's own, on the words on which they lay.
import {
  type HighlightCopy,
  highlightCopy,
  type ImportedThread,
  LONGEST_COMMENT,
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

const LONGEST_NAME = 200;
const LONGEST_PART = LONGEST_COMMENT - LONGEST_NAME - ": ".length;
/** Whole words, unless one of them is longer. */
const PARTS = new RegExp(`.{1,${LONGEST_PART}}(?!\\S)|.{1,${LONGEST_PART}}`, "gs");

/** Its writer has no account here, so the text names them. What is too long for one comment goes on in replies. */
function contentsOf({ author, text }: ReadComment): readonly RichText[] {
  const name = author.trim().slice(0, LONGEST_NAME);
  const marks = { start: 0, end: name.length, marks: { b: true } } as const;
  return Array.from(text.trim().matchAll(PARTS), ([part]) =>
    checkedText(name ? { t: `${name}: ${part.trim()}`, ms: [marks] } : { t: part.trim() }, true),
  );
}

/** The words on which each comment lies, and the document without its marks. */
function takeCopies(given: Document, comments: readonly ReadComment[]) {
  const copies = new Map(comments.map(({ id }): [string, HighlightCopy[]] => [id, []]));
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
  return { copies, document: { ...given, paragraphs: mapValues(given.paragraphs, withoutMark) } };
}

export function takeThreads(
  given: Document,
  comments: readonly ReadComment[],
): { readonly document: Document; readonly threads: readonly ImportedThread[] } {
  if (comments.length === 0) return { document: given, threads: [] };
  const { copies, document } = takeCopies(given, comments);
  const threads: ImportedThread[] = [];
  const repliesTo = new Map<string, RichText[]>();
  // Those that are answered come first.
  for (const comment of comments) {
    const [content, ...more] = contentsOf(comment);
    if (!content) continue;
    const replies = repliesTo.get(comment["reply-to"] ?? "");
    if (replies) {
      replies.push(content, ...more);
      continue;
    }
    repliesTo.set(comment.id, more);
    threads.push({
      content,
      copies: copies.get(comment.id) ?? [],
      replies: more,
      "resolved?": comment["resolved?"] ?? false,
    });
  }
  return { document, threads };
}
