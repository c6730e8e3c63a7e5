import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /**
     * Leads to a paragraph, or to the one where a co-writer is. If another view hides the text, that comes to the front, and
     * what is typed next goes there.
     */
    ":focus/scroll-to": {
      readonly "paragraph-id"?: ParagraphId | null;
      readonly "account-id"?: string;
      readonly "order-path"?: OrderPath | null;
      readonly "main?"?: boolean;
      readonly "offset-y"?: number;
      readonly block?: ScrollLogicalPosition;
      readonly behavior?: ScrollBehavior;
      /** Leaves the page alone while the paragraph is in view. So it is unless this says false. */
      readonly "conservative?"?: boolean;
      readonly "force-scroll-top?"?: boolean;
      readonly "direct-scroll-top"?: number;
      readonly "note?"?: boolean;
      readonly "focus?"?: boolean;
      /** For what nobody has asked for just now: the page goes there, and another view stays before it. */
      readonly "behind?"?: boolean;
      /** Lights the paragraph up for a moment. */
      readonly "highlight?"?: boolean;
    };
    /** The same for a paragraph that is drawn already, on the page or in a note. */
    ":focus/scroll-to-paragraph": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path"?: OrderPath | null;
      readonly "y-offset"?: number;
      readonly "conservative?"?: boolean;
      readonly "force-scroll-top?"?: boolean;
    };
    /** One screen down or up. */
    ":focus/scroll-by": { readonly "up?"?: boolean };
    /** For a page that is shown again: goes to where it stood. */
    ":focus/scroll-to-remembered": null;
    /** Pages and scenes count from 1. A scene may also be "34A". */
    ":focus/go-to": { readonly number?: number | string | null; readonly "scene?"?: boolean };
    /** Shows a paragraph's history or its alternates beside the page; again for the same one, it closes. */
    ":history/open": {
      readonly "paragraph-id"?: ParagraphId;
      readonly tab?: ":history" | ":alts";
      readonly "open?"?: boolean;
      readonly "close?"?: boolean;
    };
    ":history/close": null;
  }
}
