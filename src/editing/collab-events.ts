import type { AccountId } from "../core/account";
import type { OrderPath } from "../document/paragraph";
import type { ParagraphId } from "../document/rich-text";

declare module "../core/events" {
  interface Events {
    /** Where a co-writer's caret is; nothing when they have left or their edit leaves none. */
    ":collab/cursor": {
      readonly account: AccountId;
      readonly cursor: {
        readonly "paragraph-id": ParagraphId;
        readonly "order-path"?: OrderPath | null;
        readonly offset: number | ":end";
        readonly length?: number;
      } | null;
    };
  }
}
