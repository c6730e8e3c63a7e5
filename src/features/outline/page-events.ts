import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** Marks the item of the contents at which the writer is. */
    ":nav-outline/set-focus-id": { readonly "item-id": ParagraphId };
    ":board/recalc-column-width": null;
    ":beats/drop-on-paragraph": { readonly "paragraph-id": ParagraphId; readonly "nav-beat?": boolean };
    /** Narrows the script to one item of its outline. */
    ":page/mask": { readonly "item-id"?: ParagraphId; readonly "load-only?"?: boolean };
    ":page/unmask": null;
  }
}
