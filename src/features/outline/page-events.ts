import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** Scrolls the contents as far as it takes to see the marked row. */
    ":nav-outline/show-focused": null;
    /** Marks the item of the contents at which the writer is. */
    ":nav-outline/set-focus-id": { readonly "item-id": ParagraphId };
    ":board/recalc-column-width": null;
    /** Narrows the script to one item of its outline. */
    ":page/mask": {
      readonly "item-id"?: ParagraphId;
      readonly "load-only?"?: boolean;
      /** The item's paragraphs, for a draft that isn't analysed yet. */
      readonly "paragraph-ids"?: readonly ParagraphId[];
    };
    ":page/unmask": null;
  }
}
