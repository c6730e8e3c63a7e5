import type { ParagraphId } from "../document/rich-text";

declare module "../core/events" {
  interface Events {
    ":outline/refresh-acts": null;
    ":outline/select-beat": { readonly "beat-id"?: ParagraphId };
    ":outline/open-item": { readonly id: ParagraphId };
  }
}
