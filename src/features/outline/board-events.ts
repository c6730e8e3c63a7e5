import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    ":outline/add-beat": { readonly "beat-id"?: ParagraphId };
    ":outline.beats/add-act": null;
    ":outline.beats/add-connected": {
      readonly "focused-paragraph?"?: boolean;
      readonly "paragraph-id"?: ParagraphId;
    };
    ":outline.beats/disconnect": { readonly "paragraph-id"?: ParagraphId };
    ":outline.beats/cycle-heading-level": { readonly direction: ":next" | ":prev" };
    ":outline.arc/zoom-in": null;
    ":outline.arc/zoom-out": null;
    ":board/toggle-world-panel": null;
    ":board/toggle-birds-eye": null;
    ":outline/show-board": { readonly layout?: ":treatment" | null };
    ":outline/hide-board": null;
    ":outline/jump-to-beat-in-script": {
      readonly "beat-id"?: ParagraphId;
      readonly "paragraph-id"?: ParagraphId;
    };
  }
}
