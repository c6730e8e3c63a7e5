import type { AppEvent } from "@client/core/loop/events";
import { type Dict, entries, type Keyword } from "@model/data";
import type { KeyboardEvent, MouseEvent, ReactNode } from "react";
import type { Action } from "../buttons/action";
import type { IconId } from "../icons/Icon";
import type { KeyChord } from "../inputs/key-chord";
import { fuzzySearchByKeys } from "../lists/fuzzy-searches";
import type { Color } from "../styles/colors";
import type { MenuOptions } from "./Menu";
import type { Corner } from "./position";

type Submenu = {
  readonly items: MenuItems;
  readonly "menu-opts"?: Partial<MenuOptions>;
  readonly "icon-color"?: Color;
};

/** One entry of a menu, also as events carry it. */
export type MenuItem = {
  /** `":separator"` is a line. */
  readonly label: ReactNode;
  readonly key?: string;
  readonly icon?: IconId;
  readonly "icon-color"?: Color;
  readonly "icon-size"?: number;
  readonly "icon-variant"?: string;
  readonly "on-click"?: Action<MouseEvent | KeyboardEvent>;
  /** Makes the entry a switch, on while `active?`. */
  readonly toggle?: () => void;
  readonly "active?"?: boolean;
  /** One of several, of which the active one is marked. */
  readonly "select?"?: boolean;
  readonly popover?: Submenu | (() => ReactNode);
  readonly "popover-anchor"?: Corner;
  readonly "disabled?"?: boolean;
  readonly "loading?"?: boolean;
  readonly "header?"?: boolean;
  readonly description?: ReactNode;
  readonly "description-class"?: string;
  readonly "beta?"?: boolean;
  readonly class?: string;
  readonly "label-color"?: Color;
  readonly "label-class"?: string;
  readonly "shortcut-id"?: Keyword;
  readonly shortcut?: KeyChord;
  readonly "on-hover"?: AppEvent;
  /** The entry copies this value, or the address of the open topic. */
  readonly "copy-value"?: string | ":topic-url";
  readonly "clipboard-events"?: readonly AppEvent[];
  readonly "clipboard-query"?: Readonly<Record<string, string>>;
};

/** What is missing is left out. One dictionary alone gives an entry for each of its labels. */
export type MenuItems =
  | readonly (MenuItem | null | undefined | false)[]
  | readonly [Dict<string | null, Action<MouseEvent | KeyboardEvent>>];

type Entry = Pick<MenuItem, "label" | "description">;

export const isSeparator = (entry: Entry): boolean => entry.label === ":separator";

/** The entries of a menu or a select that a filter leaves, best first; all of them while it is blank. */
export function matchingEntries<Item extends Entry>(query: string, all: readonly Item[]): readonly Item[] {
  if (query.trim() === "") return all;
  const searched = all.filter((entry) => !isSeparator(entry));
  return fuzzySearchByKeys(query, [":label", ":description"], searched).map(({ item }) => item);
}

export function menuEntries(items: MenuItems): readonly MenuItem[] {
  const [first] = items;
  if (items.length === 1 && first && !("label" in first)) {
    return Array.from(entries(first), ([label, action]) => ({ label, "on-click": action })).filter(
      ({ label }) => label !== null,
    );
  }
  return (items as readonly (MenuItem | null | undefined | false)[]).filter((item) =>
    Boolean(item),
  ) as MenuItem[];
}
