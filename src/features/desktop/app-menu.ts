import { type AppEvent, event, handle, receivedEvent } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { isInText } from "@client/core/window/keyboard-back";
import type { KeyChord } from "@client/ui/inputs/key-chord";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import type { AppMenu, AppMenuItem } from "@model/desktop/app-menu";

declare module "@client/core/state/state" {
  interface State {
    /** The desktop application's menu for this window. */
    readonly "app-menu"?: AppMenu;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** An item of the menu that is the host's to run. */
    ":app-menu/choose": { readonly path: readonly number[] };
  }
}

handle(":app/menu", (_, { menu }) => ({ "apply-ops": [setAt([":app-menu"], menu)] }));

handle(":app-menu/choose", (_, { path }) => ({ "host/events": [[":menu/choose", { path }]] }));

const modifiers: Readonly<Record<string, keyof KeyChord>> = {
  CmdOrCtrl: "mod?",
  Cmd: "meta?",
  Ctrl: "ctrl?",
  Alt: "alt?",
  Shift: "shift?",
};

/** The keys of "CmdOrCtrl+Shift+S". */
export function chordOf(accelerator: string): KeyChord {
  const names = accelerator.split("+");
  const key = names.pop() ?? "";
  return Object.fromEntries([["key", key], ...names.map((name) => [modifiers[name], true])]);
}

/** What the item does where the keyboard is. A field beside the text has a history of its own. */
export function eventsOf(item: AppMenuItem): readonly AppEvent[] {
  if (!("label" in item)) return [];
  const { path, events } = item;
  const focused = document.activeElement;
  const isBesideText = focused?.matches(":read-write") && !isInText(focused);
  if (path && (!events || isBesideText)) return [event(":app-menu/choose", { path })];
  return (events ?? []).map(receivedEvent).filter((each) => each !== undefined);
}

/** The host leaves out items; a line stays between two of them only. */
export const withoutLooseLines = (items: readonly AppMenuItem[]): readonly AppMenuItem[] =>
  items.filter((item, index) => {
    const next = items[index + 1];
    return "label" in item || (index > 0 && next !== undefined && "label" in next);
  });

/** The items as the client's menus take them. */
export const menuItems = (
  items: readonly AppMenuItem[],
  choose: (item: AppMenuItem) => void,
): readonly MenuItem[] =>
  withoutLooseLines(items).map((item) => {
    if (!("label" in item)) return { label: ":separator" };
    const { label, accelerator, items: inner } = item;
    return {
      label,
      "disabled?": item["disabled?"] ?? false,
      ...(accelerator && { shortcut: chordOf(accelerator) }),
      ...(inner ? { popover: { items: menuItems(inner, choose) } } : { "on-click": () => choose(item) }),
    };
  });
