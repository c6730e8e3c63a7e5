import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { type Dict, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { Review, ReviewData } from "@model/reviews/review";

/** While it is fetched for the first time, a record has nothing but this. */
type Fetched<Record_> = Partial<Record_> & { readonly "remote/loading?"?: boolean };

export type FetchedReview = Fetched<Review>;

/** What a link leads to. Of an archived review it is `archived-at` alone. */
export type PreReview = Fetched<Review & { readonly "requester-name": string }>;

export const isLoaded = (review: FetchedReview | undefined): review is FetchedReview & Review =>
  review?.id !== undefined;

/** Neither `full?` nor `outline` means the selected paragraphs. */
export type RequestSettings = {
  readonly "full?"?: boolean;
  readonly outline?: boolean;
  readonly "based-on"?: string | null;
  readonly context?: string;
  readonly delivery?: ":link" | ":email";
  readonly name?: string;
  readonly email?: string;
  readonly "watermark?"?: boolean;
};

export type RequestForm = {
  readonly "requesting?"?: boolean;
  /** The review that is to be made again. What is filled in is kept for it, else for the draft. */
  readonly "based-on"?: string | null;
  /** What was selected when the form opened. */
  readonly "selected-ids"?: readonly ParagraphId[];
  readonly errors?: { readonly email: boolean; readonly selection: boolean } | null;
  /** The request waits until the service has every word of the draft. */
  readonly "waiting?"?: boolean;
  readonly "share-menu-id"?: string | null;
};

export type ReviewTools = {
  readonly "open?"?: boolean;
  readonly "tutorial?"?: boolean;
  /** The service knows of no such review for this reader. */
  readonly "refused?"?: boolean;
  /** The conclusion waits until the service has every comment. */
  readonly "waiting?"?: boolean;
};

declare module "@client/core/state/state" {
  interface State {
    readonly "review-info"?: Dict<string, FetchedReview>;
    readonly "reviews/by-token"?: Dict<string, PreReview> | null;
    /** Only from the answer until it is on the page. */
    readonly "reviews/data"?: Dict<string, Fetched<ReviewData>> | null;
  }
  interface EditState {
    readonly "review-request"?: RequestForm;
    readonly "review-tools"?: ReviewTools;
    /** The review whose document is on the page. */
    readonly "review-id"?: string;
  }
}

export const reviewById = (state: State, id: string | undefined): FetchedReview | undefined =>
  lookup(state["review-info"], id ?? "");

export const formOps = (changes: RequestForm) => setKeysAt([":edit", ":review-request"], changes);
export const toolsOps = (changes: ReviewTools) => setKeysAt([":edit", ":review-tools"], changes);
