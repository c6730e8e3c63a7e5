import type { ParagraphId } from "@model/document/rich-text";
import type { Review, ReviewData } from "@model/reviews/review";
import { forgetWith } from "@service/accounts/forgetting";
import { recordKind } from "@service/storage/store";

/** Its document isn't stored: it is cut from the draft's log, which never changes. */
export type StoredReview = Omit<Review, "comment-ids"> & {
  readonly "snapshot-id": string;
  readonly "change-id": number;
  readonly "paragraph-ids"?: readonly ParagraphId[];
  readonly page?: ReviewData["page"];
  /** Of a mailed token only the hash is kept. It lets in nobody else once the review has its reviewer. */
  readonly "token-hash"?: string;
  /** The link from which its reviewer started it. */
  readonly "link-id"?: string;
  /** Of the address that the writer has sent it to. */
  readonly "address-hash"?: string;
};

declare module "@service/storage/store" {
  interface Records {
    ":reviews": StoredReview;
  }
}

recordKind(":reviews", ["script-id", "draft-id", "reviewer-id", "token", "token-hash", "link-id"]);

forgetWith(":drafts", ":reviews", "draft-id");
