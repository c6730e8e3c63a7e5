import type { Keyword } from "../data";
import type { Field, ParagraphId } from "../document/rich-text";

declare module "../core/events" {
  interface Events {
    /** Ends a selection over several paragraphs. */
    ":selection/clear": null;
    /** Shift with an arrow key has led out of a field; the offset is that of its selection's moving end. */
    ":selection/shift-start": {
      readonly "anchor-id": ParagraphId;
      readonly direction: ":up" | ":down" | ":left" | ":right";
      readonly offset: number;
      readonly pos: { readonly x: number; readonly y: number };
    };
    /** The mark is named by its format flag, such as `:bold?`. */
    ":selection/toggle-mark": {
      readonly field?: Field;
      readonly mark?: Keyword;
      readonly highlight?: string;
      readonly "text-color"?: string | null;
    };
    ":selection/set-kind": { readonly kind: Keyword; readonly "from-menu?"?: boolean };
    ":selection/mark-revised": null;
    ":selection/hide-marks": null;
    ":selection/hide-all-marks": null;
    ":stash/selection": null;
    ":clipboard/copy-paragraphs": { readonly "cut?"?: boolean; readonly "system-clipboard?"?: boolean };
  }
}
