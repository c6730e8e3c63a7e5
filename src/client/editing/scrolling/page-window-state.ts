import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { ValueSet } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";

/** The paragraphs around the scroll position. Only they are drawn; blank space stands in for the rest. */
export type PageWindow = {
  readonly "rendered-ids"?: readonly ParagraphId[];
  /** Where the first of them stood in the order at the last update; it spares searching for it. */
  readonly "start-index"?: number;
  /** The blank space above the window. */
  readonly "lines-before"?: number;
  readonly "window-lines"?: number;
  readonly "lines-after"?: number;
  /** Holds only what is in view, since the page is flying past. */
  readonly "passing?"?: boolean;
  /** The height of the whole document. */
  readonly "display-lines"?: number;
  /** The first paragraph that begins below the upper edge of the view. */
  readonly "top-paragraph-id"?: ParagraphId | null;
  readonly "focus-rendered?"?: boolean;
  /** The index of the last page. */
  readonly "total-pages"?: number;
  /** The page at the upper edge of the view, counted from 0, with its fraction. */
  readonly "page-position"?: number;
  readonly "relative-position"?: number;
  /** In pixels, as of the last update. */
  readonly "scroll-top"?: number;
  readonly "line-height"?: number;
  readonly "rendered?"?: boolean;
  readonly "loading?"?: boolean;
  readonly "first-id"?: ParagraphId | null;
};

/** The script narrowed to one item of its outline. */
export type PageMask = {
  readonly "active?": boolean;
  readonly "nav-item-id": ParagraphId;
  readonly "last-pid"?: ParagraphId;
  readonly active: ValueSet<ParagraphId>;
  readonly hidden: ValueSet<ParagraphId>;
  readonly "beginning?": boolean;
  readonly "end?": boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "page/window"?: PageWindow | null;
    readonly "page/mask"?: PageMask | null;
    /** What a co-writer did last. The text that one looks at stays in its place meanwhile. */
    readonly "page/others-edit"?: readonly DocumentOperation[];
    /** What was last to come into view in a note, which draws only its near parts when it is long. */
    readonly "note-place"?: ParagraphId;
    /** The bar above the page on a phone. */
    readonly "top-menu"?: { readonly "show?"?: boolean; readonly y?: number };
    readonly scenes?: { readonly popover?: { readonly "open?"?: boolean } };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** The page has scrolled. The window follows by itself when the analysis changes the heights. */
    ":page/update-window": {
      readonly "order-path"?: OrderPath;
      readonly "scroll-top"?: number;
      readonly "force?"?: boolean;
      /** The next frame will show another place again; an update without this follows when the page rests. */
      readonly "passing?"?: boolean;
    };
    /** Heights have changed: measures anew around the paragraphs that are shown, which stay. */
    ":page/refit-window": null;
    /** The text is about to be drawn for the first time since the draft was opened. */
    ":page/first-shown": null;
    /** On a phone. */
    ":page/show-top-menu": null;
    /** The scene at the top of the view, while the caret is out of it. */
    ":page/top-scene": { readonly "scene-id"?: ParagraphId };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":page/window": () => PageWindow | null | undefined;
    ":page/rendered?": () => boolean | undefined;
    ":page/loading?": () => boolean | undefined;
    ":page/rendered-ids": () => readonly ParagraphId[] | undefined;
    ":page/lines-before": () => number | undefined;
    ":page/lines-after": () => number | undefined;
    ":page/display-lines": () => number | undefined;
    ":page/mask": () => PageMask | null | undefined;
    ":page/others-edit": () => readonly DocumentOperation[] | undefined;
  }
}

export const pageWindowPath = [":edit", ":page/window"] as const;

pathQueries({
  ":page/window": pageWindowPath,
  ":page/rendered?": [...pageWindowPath, ":rendered?"],
  ":page/loading?": [...pageWindowPath, ":loading?"],
  ":page/rendered-ids": [...pageWindowPath, ":rendered-ids"],
  ":page/lines-before": [...pageWindowPath, ":lines-before"],
  ":page/lines-after": [...pageWindowPath, ":lines-after"],
  ":page/display-lines": [...pageWindowPath, ":display-lines"],
  ":page/mask": [":edit", ":page/mask"],
  ":page/others-edit": [":edit", ":page/others-edit"],
});
