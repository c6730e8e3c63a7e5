import type { AuxMode } from "./layout-state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Takes up the font that the writer chose, then measures the page. */
    ":layout/recalculate-view-font": null;
    /** Measures the page and its surroundings anew. */
    ":layout/recalculate-format": {
      readonly "reanalyze-draft?"?: boolean;
      readonly "zoom-changed?"?: boolean;
      readonly "zoom-old-level"?: number | string;
      readonly "zoom-new-level"?: number | string;
      /** Where the pointer is while it drags the edge of the auxiliary view. */
      readonly x?: number;
    };
    /** Opens the auxiliary view in a mode; closing acts only while it is in that mode. */
    ":aux-view/set-mode": { readonly mode?: AuxMode; readonly "close?"?: boolean };
  }
}
