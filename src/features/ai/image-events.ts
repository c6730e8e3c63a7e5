import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** Has a picture made from what a card says. */
    ":ai.image-gen/for-card": { readonly "card-id": ParagraphId };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":ai.image-gen/loading?": () => boolean | undefined;
  }
}
