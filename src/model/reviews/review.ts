import type { PageSettings } from "@model/document/lines/headers-footers";
import type { Document } from "@model/document/paragraph";

export const LONGEST_REVIEW_NAME = 200;
/** Of a context and of a conclusion. */
export const LONGEST_REVIEW_TEXT = 100_000;

type ReviewInfo = {
  /** The review's name, or the reviewer's as the writer typed it. */
  readonly name?: string;
  readonly "watermark?"?: boolean;
  readonly title?: string;
  readonly subtitle?: string;
  readonly "written-by"?: string;
  readonly genre?: string;
  readonly logline?: string;
};

/** A request to read a fixed version of a draft. One without a reviewer is a link, or a mail that nobody has answered. */
export type Review = {
  readonly id: string;
  readonly "draft-id": string;
  readonly "script-id": string;
  readonly "requested-by": string;
  readonly "reviewer-id"?: string;
  /** Of a link; only authors get it. */
  readonly token?: string;
  /** The earlier review against which this one shows its changes. */
  readonly "based-on"?: string;
  readonly "re-review?"?: boolean;
  readonly context: string;
  /** Of the outline in place of the pages. */
  readonly outline?: boolean;
  /** Of chosen paragraphs only. */
  readonly "partial?"?: boolean;
  readonly info: ReviewInfo;
  readonly "inserted-at": Date;
  readonly "resolved-at"?: Date;
  readonly conclusion?: string;
  readonly "archived-at"?: Date;
  /** Taken off the reviewer's desk. */
  readonly "hidden-at"?: Date;
  /** Somebody started it from a link; it is listed once it is concluded. */
  readonly "unlisted?"?: boolean;
  /** The reader has the script, and not just this review. */
  readonly "writers-side?"?: boolean;
  /** The threads that the reader sees. */
  readonly "comment-ids"?: readonly string[];
};

/** All that the page needs, since a reviewer may fetch neither draft nor script. */
export type ReviewData = {
  readonly document: Document;
  readonly page?: PageSettings | null;
  readonly "tag-ids": readonly string[];
};

export const reviewName = ({ info, context }: Pick<Review, "info" | "context">): string =>
  info.name?.trim() || context.split("\n", 1)[0]!.trim();
