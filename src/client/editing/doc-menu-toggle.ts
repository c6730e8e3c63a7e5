import { event, handle } from "@client/core/loop/events";
import { query } from "@client/core/views/queries";
import { closeOnEscape } from "@client/core/window/escape";

/** The panels about the whole document. Features add theirs. */
export interface DocMenu {
  readonly "open?"?: boolean;
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "doc-menu"?: DocMenu;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** The document's menu is the opened title page. */
    ":doc-menu/toggle": {
      readonly "open?"?: boolean;
      readonly "close?"?: boolean;
      readonly "keep-scroll?"?: boolean;
    };
    /** Opens the menu and shows the title page, also from the board. */
    ":doc-menu/edit-title-page": null;
    /** Opens the settings of headers and footers. */
    ":doc-menu/toggle-headers": null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":doc-menu/open?": () => boolean | undefined;
  }
}

const openPath = [":edit", ":doc-menu", ":open?"] as const;

query(":doc-menu/open?", () => openPath);

handle(":doc-menu/toggle", ({ state }, how = {}) => {
  const isOpen = how["open?"] ?? (!how["close?"] && !state.edit?.["doc-menu"]?.["open?"]);
  return {
    "apply-ops": [{ p: openPath, set: isOpen }],
    ...(isOpen && !how["keep-scroll?"] && { "scroll-into-view": { "scroll-top": 0 } }),
  };
});

closeOnEscape("doc-menu", event(":doc-menu/toggle", { "close?": true }));
