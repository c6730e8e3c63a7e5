import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { closeOnEscape } from "@client/core/window/escape";
import type { Keyword } from "@model/data";

/** The panels about the whole document. Features add theirs. */
export interface DocMenu {
  readonly "open?"?: boolean;
  readonly "settings-tab"?: Keyword;
}

/** Without a flag the panel changes between open and closed. */
export type PanelToggle = {
  readonly "open?"?: boolean;
  readonly "close?"?: boolean;
  readonly tab?: Keyword;
  readonly "keep-scroll?"?: boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "doc-menu"?: DocMenu;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** The document's menu is the opened title page. */
    ":doc-menu/toggle": PanelToggle;
    /** Opens the menu and shows the title page, also from the board. */
    ":doc-menu/edit-title-page": null;
    ":doc-menu/scroll-to-title": null;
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

type PanelFlag = { [Key in keyof DocMenu]-?: Key extends `${string}open?` ? Key : never }[keyof DocMenu];

export function toggleDocMenuPanel(panel: PanelFlag, state: State, asked?: PanelToggle | null): Effects {
  const how = asked ?? {};
  const isOpen = how["open?"] ?? (!how["close?"] && !state.edit?.["doc-menu"]?.[panel]);
  return {
    "apply-ops": [
      setAt([":edit", ":doc-menu", `:${panel}`], isOpen),
      ...(how.tab ? [setAt([":edit", ":doc-menu", ":settings-tab"], how.tab)] : []),
    ],
    ...(isOpen && !how["keep-scroll?"] && { "scroll-into-view": { "scroll-top": 0 } }),
  };
}

handle(":doc-menu/toggle", ({ state }, how) => toggleDocMenuPanel("open?", state, how));

closeOnEscape("doc-menu", event(":doc-menu/toggle", { "close?": true }));
