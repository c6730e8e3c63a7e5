/*
 * Adds three outline events to the shared event map, with the payload each carries.
 */
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    ":outline/refresh-acts": null;
    ":outline/select-beat": { readonly "beat-id"?: ParagraphId };
    ":outline/open-item": { readonly id: ParagraphId };
  }
}
