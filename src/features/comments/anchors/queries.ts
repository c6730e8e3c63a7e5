// Marks and markers of one paragraph. Only drawn paragraphs ask, so nothing is computed for the others.

import { handle } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { lineAt } from "@client/richtext/marks/highlight-lines";
import type { HighlightCopy } from "@model/comments/records";
import { commentedStretch, isCopyOf } from "@model/comments/records";
import type { ValueSet } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { normaliseRichText } from "@model/document/rich-text";
import type { ParagraphAnchor, ParagraphComments } from "../index/build-index";
import { commentsOf, commentsOps } from "../state";
import { stretchIn } from "./stretches";

/** Stands for the threads that begin on one line. */
export type Marker = {
  readonly ids: readonly string[];
  /** The offset and the line at which the commented words begin. */
  readonly start: number;
  readonly line: number;
  /** The lines down to the next marker. */
  readonly "clamp-to": number;
  readonly "new?"?: boolean;
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":comments/markers": (id: ParagraphId) => readonly Marker[];
    /** The paragraph has something to show beside it. */
    ":comments/column?": (id: ParagraphId) => boolean;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/settled": null;
  }
}

type Maybe<Value> = Value | null | undefined;

handle(":comments/settled", ({ state }) => ({
  "apply-ops": commentsOps({ settled: (commentsOf(state).settled ?? 0) + 1 }),
}));

/** Of one letter's marks the later one shows. */
const strengths = ["true", "hover", "active"] as const;

query(":paragraph/comment-ms", (id, field = ":content") => ({
  inputs: [
    question(":comments/of-paragraph", id),
    question(":paragraph/text", id, field),
    question(":comments/tab-active?"),
    question(":comments/hovered"),
    question(":comments/open-comment-id"),
    question(":comments/new-copies"),
    question(":comments/settled"),
  ],
  derive(
    here: Maybe<ParagraphComments>,
    text: string | undefined = "",
    isTabActive: boolean,
    hovered: Maybe<ValueSet<string>>,
    openId: Maybe<string>,
    newCopies: Maybe<readonly HighlightCopy[]>,
  ) {
    if (!here && !newCopies) return undefined;
    const markOf = ({ "comment-id": commentId, "listed?": isListed }: ParagraphAnchor) => {
      if (commentId === openId) return "active";
      return isListed && (hovered?.has(commentId) ? "hover" : isTabActive && "true");
    };
    const marked = [
      ...(here?.anchors ?? []).map((anchor) => ({ copy: anchor.copy, value: markOf(anchor) })),
      ...(newCopies ?? []).map((copy) => ({ copy, value: "active" })),
    ].filter(({ copy }) => isCopyOf(copy, id, field));
    const ranges = strengths.flatMap((comment) =>
      marked.flatMap(({ copy, value }) => {
        const stretch = value === comment && stretchIn(copy, text);
        return stretch ? [{ start: stretch[0], end: stretch[1], marks: { comment } }] : [];
      }),
    );
    return normaliseRichText(text, ranges).ms?.map(
      ({ start, end, marks }) => [[start, end], marks.comment!] as const,
    );
  },
  "check-equals?": true,
}));

query(":comments/markers", (id) => ({
  inputs: [
    question(":comments/of-paragraph", id),
    question(":paragraph-raw", id),
    question(":analysis/lines", id),
    question(":comments/open-comment-id"),
    question(":comments/new-id"),
    question(":comments/new-copies"),
    question(":comments/settled"),
  ],
  derive(
    here: Maybe<ParagraphComments>,
    paragraph: Paragraph | undefined,
    lines: readonly string[] = [],
    openId: Maybe<string>,
    newId: Maybe<string>,
    newCopies: Maybe<readonly HighlightCopy[]>,
  ): readonly Marker[] {
    const placed = (commentId: string, copy: HighlightCopy) => {
      const text = fieldValue(paragraph, copy.field).t;
      const start = stretchIn(copy, text)?.[0] ?? Math.min(commentedStretch(copy)[0], text.length);
      // The first line of a dual dialogue are its cues.
      const isCue = copy.field === ":character" || copy.field === ":right-character";
      const line =
        paragraph?.kind !== ":dual" ? lineAt(lines, start) : isCue ? 0 : 1 + lineAt(lines.slice(1), start);
      return { ids: [commentId], start, line };
    };
    const roots = (here?.anchors ?? [])
      .filter((anchor) => anchor["marker?"] && (anchor["listed?"] || anchor["comment-id"] === openId))
      .map((anchor) => placed(anchor["comment-id"], anchor.copy))
      .sort((a, b) => a.line - b.line);
    const firsts = roots.filter(({ line }, index) => line !== roots[index - 1]?.line);
    const end = Math.max(1, lines.length) + (here?.room ?? 0);
    const markers = firsts.map((first, index) => ({
      ...first,
      ids: roots.filter(({ line }) => line === first.line).flatMap(({ ids }) => ids),
      "clamp-to": Math.max(1, (firsts[index + 1]?.line ?? end) - first.line),
    }));
    if (!newId || newCopies?.[0]?.id !== id) return markers;
    return [...markers, { ...placed(newId, newCopies[0]), "clamp-to": 1, "new?": true }];
  },
  "check-equals?": true,
}));

query(":comments/column?", (id) => ({
  inputs: [
    question(":comments/of-paragraph", id),
    question(":comments/new-copies"),
    question(":comments/offered-id"),
    question(":shot-list-mode/open?"),
  ],
  derive: (
    here: Maybe<ParagraphComments>,
    newCopies: Maybe<readonly HighlightCopy[]>,
    offeredId: Maybe<string>,
    isMarginTaken: Maybe<boolean>,
  ) => newCopies?.[0]?.id === id || (!isMarginTaken && (Boolean(here) || offeredId === id)),
}));
