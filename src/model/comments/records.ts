import { type Dict, dict, entries, lookup, mapValues, put, setOf, update, type ValueSet } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { markSegments, normaliseRichText, splitRichText } from "@model/document/rich-text";
import { dualFields } from "@model/document/screenplay/dual-dialogue";
import { assistantAccountId } from "@model/product/assistant";
import { implies } from "@model/sharing/roles";

/** What a dual dialogue has beside its content. An advert has the last one. */
const sideFields = [":character", ":right-character", ":right-content"] as const;
type SideField = (typeof sideFields)[number];
export type CommentedField = SideField | ":content";

export const isCommentedField = (field: unknown): field is CommentedField =>
  field === ":content" || (sideFields as readonly unknown[]).includes(field);

/** The texts of a paragraph that can be commented, in the order in which they are read. */
export const commentedTexts = (paragraph: Paragraph) =>
  dualFields.flatMap((field) => {
    const value = fieldValue(paragraph, field);
    return value.t === "" ? [] : [{ field, value }];
  });

/** A commented paragraph's text as it once was; `highlight` lies over the commented words, `footnote` over references. */
export type HighlightCopy = {
  readonly id: ParagraphId;
  /** Which of the paragraph's texts it is; none for the content. */
  readonly field?: SideField;
  readonly content: RichText;
  /** The paragraphs in which these words were commented, when that wasn't this one alone. */
  readonly "origin-ids"?: readonly ParagraphId[];
};

/** The words as they were commented. */
export type CommentContext = { readonly id: ParagraphId; readonly context: string };

export type Visibility = ":public" | ":private";

/** By emoji and account. */
type Reactions = Dict<string, Dict<string, { readonly "reacted-at"?: Date | null }>>;

export type CommentInfo = {
  readonly paragraphs?: readonly HighlightCopy[];
  readonly mentions?: ValueSet<string>;
  readonly reactions?: Reactions;
  /** Only a chat's root has it. */
  readonly "chat?"?: boolean;
  readonly "chat-description"?: string;
  /** The chat message that this one answers. */
  readonly "quote-id"?: string;
  /** The id that it had in its writer's window before it was stored. */
  readonly "temp-id"?: string;
};

/** The root of a thread or a chat, or a reply to one. */
export type CommentRecord = {
  /** A UUID until the service has stored it. */
  readonly id: string;
  readonly "account-id": string;
  readonly "draft-id": string;
  readonly topic?: readonly unknown[];
  readonly "snapshot-id"?: string;
  readonly "review-id"?: string;
  readonly "reply-to"?: string;
  readonly content: RichText;
  readonly "paragraph-id"?: ParagraphId;
  readonly "paragraph-contexts"?: readonly CommentContext[];
  readonly info: CommentInfo;
  /** Plain labels, beside the script's custom tags. */
  readonly tags?: readonly string[];
  readonly "tag-ids"?: ValueSet<string>;
  readonly visibility?: Visibility;
  readonly "inserted-at": Date;
  /** Of a chat: when it was archived. */
  readonly "resolved-at"?: Date | null;
  readonly "deleted-at"?: Date;
  /** Counts the comments of a script in the order in which the service took them. */
  readonly serial?: number;
  /** Of two versions of a record, the one with the higher mark is the newer. */
  readonly mark?: number;
  readonly unread?: boolean;
  readonly "pending?"?: boolean;
  /** Of a pending one: the change of the draft at which its copies were made. */
  readonly "change-id"?: number;
  /** Of a pending answer: its thread wasn't resolved in the writer's window. */
  readonly "to-open?"?: boolean;
};

/** A thread that came with a file. */
export type ImportedThread = {
  readonly content: RichText;
  readonly copies: readonly HighlightCopy[];
  readonly replies: readonly RichText[];
  readonly "resolved?"?: boolean;
};

/** What a reader is told of a comment that was deleted, or that they may no longer see. */
type GoneComment = { readonly id: string; readonly mark: number; readonly "gone?": true };

export type CommentNews = CommentRecord | GoneComment;

export const isGoneComment = (news: CommentNews): news is GoneComment => "gone?" in news;

export const MOST_COPIES = 128;
export const LONGEST_COMMENT = 20_000;
/**
 * Letters that the comments of one writer quote in one draft: every window on it holds them all. An editor's 5000 on the
 * paragraphs of a novel quote two million.
 */
export const MOST_QUOTED = 4_000_000;

export const quickEmojis = ["👍", "👎", "😂", "😢", "💯"] as const;

/** New tags take them in turn. */
export const tagColors = [
  ...["blue", "orange", "green", "grape", "red", "teal", "yellow"],
  ...["indigo", "pink", "lime", "cyan", "violet", "gray"],
] as const;

export const isChat = (comment: CommentRecord): boolean => Boolean(comment.info["chat?"]);

export const isOpenRoot = (comment: CommentRecord): boolean =>
  !comment["reply-to"] && !comment["resolved-at"] && !comment["deleted-at"];

export const rootIdOf = (comment: CommentRecord): string => comment["reply-to"] ?? comment.id;

/** Its writer may, and whoever may write in the draft also deletes chats and what the assistant has said. */
export const mayDelete = (
  comment: CommentRecord,
  accountId: string | undefined,
  role: string | null | undefined,
): boolean =>
  comment["account-id"] === accountId ||
  (implies(role, "author") && (isChat(comment) || comment["account-id"] === assistantAccountId));

export const copiesOf = (comment: Pick<CommentRecord, "info">): readonly HighlightCopy[] =>
  comment.info.paragraphs ?? [];

export const originsOf = (copy: HighlightCopy): readonly ParagraphId[] => copy["origin-ids"] ?? [copy.id];

/** From the start up to, not including, the end. */
export type Stretch = readonly [start: number, end: number];

export function highlightCopy(
  id: ParagraphId,
  value: string | RichText,
  [start, end]: Stretch,
  field: CommentedField = ":content",
): HighlightCopy {
  const { t, ms = [] } = typeof value === "string" ? { t: value } : value;
  const footnotes = ms.flatMap(({ marks: { footnote }, ...range }) =>
    footnote ? [{ ...range, marks: { footnote } }] : [],
  );
  const content = normaliseRichText(t, [...footnotes, { start, end, marks: { highlight: true } }]);
  return { id, ...(field !== ":content" && { field }), content };
}

export const isCopyOf = (copy: HighlightCopy, id: ParagraphId, field: CommentedField = ":content"): boolean =>
  copy.id === id && (copy.field ?? ":content") === field;

/** A copy without a highlight is about all of its text. */
export function commentedStretch({ content: { t, ms = [] } }: HighlightCopy): Stretch {
  const marked = ms.filter(({ marks }) => marks.highlight);
  return [marked[0]?.start ?? 0, marked.at(-1)?.end ?? t.length];
}

/** Without the signs that stand for footnotes. */
function quotedWords(copy: HighlightCopy): string {
  const [start, end] = commentedStretch(copy);
  const words = splitRichText(splitRichText(copy.content, end)[0], start)[1];
  return markSegments((text, { footnote }) => (footnote ? "" : text), words).join("");
}

export const commentContexts = (copies: readonly HighlightCopy[]): readonly CommentContext[] =>
  copies
    .map((copy) => ({ id: copy.id, context: quotedWords(copy) }))
    .filter(({ context }) => context.trim() !== "");

const markValues = (content: RichText, key: "mention" | "tag"): ValueSet<string> =>
  setOf((content.ms ?? []).flatMap(({ marks }) => marks[key] ?? []));

export const mentionedIds = (content: RichText): ValueSet<string> => markValues(content, "mention");

/** The tags that a text names, less those that the answered comment has already. */
export const newCommentTags = (content: RichText, root?: CommentRecord): ValueSet<string> =>
  markValues(content, "tag").without(root?.["tag-ids"] ?? []);

/** A mention or a tag stands on a space, and is something to say all the same. */
export const isBlankComment = (content: RichText | null | undefined): boolean =>
  !content || (content.t.trim() === "" && !content.ms?.some(({ marks }) => marks.mention || marks.tag));

export const reactorsOf = (comment: CommentRecord, emoji: string): readonly string[] =>
  [...entries(lookup(comment.info.reactions, emoji))]
    .filter(([, reaction]) => reaction["reacted-at"])
    .map(([accountId]) => accountId);

/** The info with one account's reaction set, or without a time taken back. */
export const withReaction = (
  info: CommentInfo,
  emoji: string,
  accountId: string,
  at: Date | undefined,
): CommentInfo => ({
  ...info,
  reactions: update(info.reactions ?? dict(), emoji, (byAccount) =>
    put(byAccount ?? dict(), accountId, at && { "reacted-at": at }),
  ),
});

export const withMember = (members: ValueSet<string> | undefined, id: string, isIn: boolean) =>
  isIn ? (members ?? setOf<string>()).add(id) : (members ?? setOf<string>()).delete(id);

/** Oldest first; what isn't stored yet comes last. */
export const byArrival = (a: CommentRecord, b: CommentRecord): number =>
  (a.serial ?? Number.MAX_SAFE_INTEGER) - (b.serial ?? Number.MAX_SAFE_INTEGER) ||
  a["inserted-at"].getTime() - b["inserted-at"].getTime();

/** What a search looks through. */
export const commentIdContents = (
  comments: Dict<string, CommentRecord> | undefined,
): Dict<string, Pick<CommentRecord, "id" | "content">> =>
  mapValues(comments, ({ id, content }) => ({ id, content }));
