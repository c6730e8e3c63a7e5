// All that views ask about comments, worked out in one pass. It knows paragraphs, never their texts or lines:
// those change with every key, and `anchors/` follows them for the paragraphs that are drawn.

import { editedScript } from "@client/core/records/script-records";
import { isNarrowWindow, isScheduleMode, paragraphLines } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { analysisOf } from "@client/editing/scrolling/page-window-lines";
import type { CommentRecord, HighlightCopy } from "@model/comments/records";
import {
  byArrival,
  commentedStretch,
  copiesOf,
  isChat,
  isOpenRoot,
  originsOf,
} from "@model/comments/records";
import type { Dict } from "@model/data";
import { equal, has, indexOfId, keys, lookup, putAll, remembered, remove, values } from "@model/data";
import { orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { resourceIndexOf } from "@model/schedule/resources";
import type { CommentPlace, SortField } from "../state";
import { commentById, commentsOf, isReviewTopic } from "../state";
import type { FilterInputs, Thread } from "./filter";
import { isSettled, passesFilter, sortFieldOf } from "./filter";

/** What is known of a root beside its record. */
export type IndexEntry = {
  readonly "reply-ids": readonly string[];
  /** The writers of the root and its replies, in the order of their first words. */
  readonly "account-ids": readonly string[];
  readonly "unread-replies": number;
  readonly "last-reply-at": number;
  readonly "main-draft-comment?": boolean;
  readonly "present-paragraph-ids": readonly ParagraphId[];
  /** The paragraphs that were commented and whose words are in none any more. */
  readonly "gone-origin-ids": readonly ParagraphId[];
  /** Its first paragraph stands in the main order. */
  readonly "in-script?": boolean;
};

export type ParagraphStats = {
  readonly count: number;
  readonly unread: number;
  readonly "open-count": number;
  readonly tags: readonly string[];
  readonly "tag-ids": readonly string[];
};

export type ParagraphAnchor = {
  readonly "comment-id": string;
  readonly copy: HighlightCopy;
  /** The comment's first paragraph has its marker. */
  readonly "marker?": boolean;
  /** It passes the filter. */
  readonly "listed?": boolean;
};

export type ParagraphComments = {
  readonly anchors: readonly ParagraphAnchor[];
  /** The threads that begin here, without the settled ones where there is a list that can show those. */
  readonly "root-ids": readonly string[];
  readonly stats: ParagraphStats;
  /** Lines between this paragraph and the next one with a marker, as far as a preview could use them. */
  readonly room: number;
};

export type CommentsIndex = {
  readonly comments: Dict<string, IndexEntry>;
  readonly paragraphs: Dict<ParagraphId, ParagraphComments>;
  /** The open threads in each item of the navigation. */
  readonly "nav-items": Dict<ParagraphId, readonly string[]>;
  /** All threads and chats, in the chosen order. */
  readonly threads: readonly string[];
  /** Those that pass the filter. */
  readonly roots: readonly string[];
  readonly "chat-ids": readonly string[];
  /** Counts an open thread once for each of its paragraphs. */
  readonly "open-total": number;
  readonly "loaded?": boolean;
};

const threadsOf = remembered((records: NonNullable<State["comments"]>): readonly Thread[] => {
  const all = [...values(records)].sort(byArrival);
  const byRoot = new Map<string, { root: CommentRecord; replies: CommentRecord[] }>();
  for (const comment of all) {
    if (comment["reply-to"]) byRoot.get(comment["reply-to"])?.replies.push(comment);
    else byRoot.set(comment.id, { root: comment, replies: [] });
  }
  return [...byRoot.values()];
});

/** What was said of a resource is said of the one that it was merged into. */
function onPresentResources(state: State, threads: readonly Thread[]): readonly Thread[] {
  if (!state.document?.schedule) return threads;
  const { byId } = resourceIndexOf(state);
  return threads.map((thread) => {
    const { root, replies } = thread;
    const copies = copiesOf(root);
    if (copies.every(({ id }) => paragraphById(state, id))) return thread;
    const paragraphs = copies.map((copy) => ({ ...copy, id: byId.get(copy.id)?.id ?? copy.id }));
    return { root: { ...root, info: { ...root.info, paragraphs } }, replies };
  });
}

function entryOf(state: State, { root, replies }: Thread): IndexEntry {
  const isPresent = ({ id }: HighlightCopy) => {
    const paragraph = paragraphById(state, id);
    return paragraph !== undefined && !(paragraph.del && state.topic?.[0] === ":drafts");
  };
  const copies = copiesOf(root);
  const present = copies.filter(isPresent);
  const kept = present.flatMap(originsOf);
  return {
    "reply-ids": replies.map(({ id }) => id),
    "account-ids": [...new Set([root, ...replies].map((comment) => comment["account-id"]))],
    "unread-replies": replies.filter(({ unread }) => unread).length,
    "last-reply-at": (replies.at(-1) ?? root)["inserted-at"].getTime(),
    "main-draft-comment?": state.topic?.[0] === ":drafts" && root["draft-id"] !== state.topic[1],
    "present-paragraph-ids": [...new Set(present.map(({ id }) => id))],
    "gone-origin-ids": copies.flatMap(originsOf).filter((id) => !kept.includes(id)),
    "in-script?": present[0] !== undefined && indexOfId(orderIds(state), present[0].id) >= 0,
  };
}

type Indexed = {
  readonly root: CommentRecord;
  readonly entry: IndexEntry;
  readonly isListed: boolean;
  /** In the views of its paragraph, which no filter of the list narrows. */
  readonly isShown: boolean;
};

function statsOf(threads: readonly Indexed[]): ParagraphStats {
  const open = threads.map(({ root }) => root).filter(isOpenRoot);
  return {
    count: threads.length,
    unread: threads.filter(({ root, entry }) => root.unread || entry["unread-replies"] > 0).length,
    "open-count": open.length,
    tags: [...new Set(open.flatMap(({ tags = [] }) => tags))],
    "tag-ids": [...new Set(open.flatMap((root) => [...(root["tag-ids"] ?? [])]))],
  };
}

const MOST_ROOM = 4;

function roomBelow(state: State, id: ParagraphId, isCommented: (id: ParagraphId) => boolean): number {
  const order = orderIds(state);
  const from = indexOfId(order, id) + 1;
  let lines = 0;
  for (const next of order.slice(from, from + MOST_ROOM)) {
    if (isCommented(next)) break;
    lines += paragraphLines(state, next)?.length ?? 1;
  }
  return Math.min(lines, MOST_ROOM);
}

function paragraphEntries(state: State, byParagraph: ReadonlyMap<ParagraphId, readonly Indexed[]>) {
  const found = new Map<ParagraphId, ParagraphComments>();
  for (const [id, threads] of byParagraph) {
    const beginsHere = ({ entry }: Indexed) => entry["present-paragraph-ids"][0] === id;
    const anchorsOf = (thread: Indexed) =>
      copiesOf(thread.root)
        .filter((copy) => copy.id === id)
        .map((copy, index) => ({
          "comment-id": thread.root.id,
          copy,
          "marker?": index === 0 && beginsHere(thread),
          "listed?": thread.isListed,
        }));
    found.set(id, {
      anchors: threads.flatMap(anchorsOf),
      "root-ids": threads.filter((each) => each.isShown && beginsHere(each)).map(({ root }) => root.id),
      stats: statsOf(threads),
      room: roomBelow(state, id, (next) => byParagraph.has(next)),
    });
  }
  return found;
}

function navItemEntries(state: State, byParagraph: ReadonlyMap<ParagraphId, readonly Indexed[]>) {
  const analysis = analysisOf(state);
  const found = new Map<ParagraphId, readonly string[]>();
  for (const [id, threads] of byParagraph) {
    const item = has(analysis?.["nav-items"], id)
      ? id
      : lookup(analysis?.paragraphs, id)?.["part-of-nav-item-id"];
    const open = threads.filter(({ root }) => isOpenRoot(root)).map(({ root }) => root.id);
    if (item && open.length > 0) found.set(item, [...new Set([...(found.get(item) ?? []), ...open])]);
  }
  return found;
}

/** Where a thread begins in the script, if it does. */
export function placeInText(root: CommentRecord, entry: IndexEntry | undefined): CommentPlace | undefined {
  const id = entry?.["in-script?"] ? entry["present-paragraph-ids"][0] : undefined;
  const copy = copiesOf(root).find((each) => each.id === id);
  return (
    copy && {
      "paragraph-id": copy.id,
      offset: commentedStretch(copy)[0],
      "inserted-at": root["inserted-at"],
    }
  );
}

/** Lower comes first. */
function rankOf(state: State, field: SortField, { root, entry }: Indexed): readonly [number, number] {
  if (field === ":last-reply-at") return [-entry["last-reply-at"], 0];
  const place = field === ":page" && placeInText(root, entry);
  if (!place) return [Number.MAX_SAFE_INTEGER, -root["inserted-at"].getTime()];
  return [indexOfId(orderIds(state), place["paragraph-id"]), place.offset];
}

function sortedIds(state: State, threads: readonly Indexed[]): readonly string[] {
  const field = sortFieldOf(state["current-account"]?.settings?.comments?.["sort-field"]);
  return threads
    .map((thread) => ({ id: thread.root.id, rank: rankOf(state, field, thread) }))
    .sort((a, b) => a.rank[0] - b.rank[0] || a.rank[1] - b.rank[1])
    .map(({ id }) => id);
}

/** The new entries, of which those that are as before keep their identity, so that their views rest. */
function updated<Key, Value>(
  before: Dict<Key, Value> | undefined,
  after: ReadonlyMap<Key, Value>,
): Dict<Key, Value> {
  const changed = [...after].filter(([key, value]) => !equal(lookup(before, key), value));
  const stale = [...keys(before)].filter((key) => !after.has(key));
  return stale.reduce((all, key) => remove(all, key), putAll(before, changed));
}

const unlessEqual = <Value>(before: Value | undefined, after: Value): Value =>
  before !== undefined && equal(before, after) ? before : after;

export function buildCommentsIndex(state: State): CommentsIndex {
  const before = state.edit?.["comments-index"];
  const account = state["current-account"];
  const isReview = isReviewTopic(state.topic);
  const inputs: FilterInputs = {
    filter: commentsOf(state).filter ?? {},
    accountId: account?.id,
    isNarrow: isNarrowWindow(state) && !isReview,
    hidesDeleted: Boolean(account?.settings?.comments?.["hide-deleted-ps?"]),
    tagIds: editedScript(state)?.["tag-ids"] ?? [],
    answers: commentsOf(state).replies,
  };
  const showsSettled = isScheduleMode(state) || isReview || inputs.filter["show-resolved?"];
  const given = state.comments ? threadsOf(state.comments) : [];
  const threads = onPresentResources(state, given).map((thread): Indexed => {
    const entry = entryOf(state, thread);
    return {
      root: thread.root,
      entry,
      isListed: passesFilter(thread, entry, inputs),
      isShown: showsSettled || !isSettled(thread, inputs),
    };
  });
  const byParagraph = new Map<ParagraphId, Indexed[]>();
  for (const thread of threads) {
    for (const id of thread.entry["present-paragraph-ids"]) {
      if (!byParagraph.get(id)?.push(thread)) byParagraph.set(id, [thread]);
    }
  }
  const roots = threads.map(({ root }) => root);
  return {
    comments: updated(before?.comments, new Map(threads.map(({ root, entry }) => [root.id, entry]))),
    paragraphs: updated(before?.paragraphs, paragraphEntries(state, byParagraph)),
    "nav-items": updated(before?.["nav-items"], navItemEntries(state, byParagraph)),
    threads: unlessEqual(before?.threads, sortedIds(state, threads)),
    roots: unlessEqual(
      before?.roots,
      sortedIds(
        state,
        threads.filter(({ isListed }) => isListed),
      ),
    ),
    "chat-ids": unlessEqual(
      before?.["chat-ids"],
      roots.filter(isChat).map(({ id }) => id),
    ),
    "open-total": roots.filter(isOpenRoot).reduce((total, root) => total + copiesOf(root).length, 0),
    "loaded?": commentsOf(state).mark !== undefined,
  };
}

export const paragraphTopComments = (state: State, id: ParagraphId): readonly CommentRecord[] => {
  const anchors = lookup(state.edit?.["comments-index"]?.paragraphs, id)?.anchors ?? [];
  return [...new Set(anchors.map((anchor) => anchor["comment-id"]))].flatMap(
    (each) => commentById(state, each) ?? [],
  );
};
