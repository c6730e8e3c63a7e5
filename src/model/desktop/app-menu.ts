import type { Keyword } from "@model/data";

/** What the page itself can't do, or does with the browser's own command. */
export type MenuRole = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll" | "minimize" | "quit";

export type AppMenuItem =
  | { readonly "separator?": true }
  | {
      readonly label: string;
      /** Shown only: the keys work by themselves. */
      readonly accelerator?: string;
      readonly "disabled?"?: boolean;
      /** For the client of the window in which the item is chosen. With a path, too, that is for fields beside the text. */
      readonly events?: readonly (readonly [id: Keyword, payload?: unknown])[];
      /** For the host: the places of the item and of the menus that it is in. */
      readonly path?: readonly number[];
      readonly items?: readonly AppMenuItem[];
    };

/** The application's menu as the host builds it for one window and the window draws it. */
export type AppMenu = readonly {
  readonly label: string;
  readonly items: readonly AppMenuItem[];
  /** A right click on text opens it, too. */
  readonly "for-text?"?: boolean;
}[];
