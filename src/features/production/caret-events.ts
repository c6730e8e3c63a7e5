import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    ":shot-list-mode/update-shot-order": { readonly "scene-id"?: ParagraphId };
    ":breakdown-mode/start-edit-tagging": {
      readonly "tagging-id"?: string | null;
      readonly "paragraph-id": ParagraphId;
    };
  }
}
