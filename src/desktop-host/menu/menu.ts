/*
 * Sends a window its menu and carries out what is chosen there. Both ways go through the same
 * `menus` tree: `rebuild` builds from it what fits the window's context and posts that as an
 * event, and a choice comes back to the topic as a path, which is looked up in the tree again. An
 * item's role and `onClick` are so run on this side.
 */
import type { MenuContext, WindowRecord } from "@desktop-host/loop/loop-state";
import { fieldsOf, topic } from "@desktop-host/loop/topics";
import { windowEvent } from "@desktop-host/loop/window-events";
import type { ShellWindow } from "@desktop-host/shell/shell";
import { component } from "@desktop-host/start/components";
import type { MenuRole } from "@model/desktop/app-menu";
import { flavourId } from "@model/product/build";
import { buildMenu, itemAt, type MenuSettings } from "./build-menu";
import { menus } from "./templates";

declare module "@desktop-host/start/components" {
  interface Components {
    readonly ":app.system/menu": {
      /** Shows a window the menu for what it shows now. */
      rebuild(window: Pick<WindowRecord, "send">, context: MenuContext | undefined): void;
    };
  }
}

component(":app.system/menu", {
  uses: [":app.system/broadcast", ":app.system/translation"],
  after: [":app.system/updates"],
  start(parts, host) {
    const settings: MenuSettings = {
      translation: parts[":app.system/translation"],
      flavour: flavourId,
      isMac: host.platform === "darwin",
    };
    return {
      rebuild: (window, context = {}) =>
        window.send(windowEvent(":app/menu", { menu: buildMenu(menus, context, settings) })),
    };
  },
});

/**
 * Each `MenuRole` must have an entry, so `quit` has an empty one; the topic below gives that role
 * to the shell before it would look here.
 */
const roles: Readonly<Record<MenuRole, (window: ShellWindow) => void>> = {
  undo: (window) => window.edit("undo"),
  redo: (window) => window.edit("redo"),
  cut: (window) => window.edit("cut"),
  copy: (window) => window.edit("copy"),
  paste: (window) => window.edit("paste"),
  selectAll: (window) => window.edit("selectAll"),
  minimize: (window) => window.minimise(),
  quit: () => {},
};

topic(":menu/choose", (context, payload) => {
  const { path } = fieldsOf(payload);
  const item = Array.isArray(path) ? itemAt(menus, path) : undefined;
  // The role is carried out before `onClick`, and an item may have both. A path that is no array
  // gives no item, and then nothing happens.
  if (item?.role === "quit") context.host.shell.quit();
  else if (item?.role) roles[item.role](context.window().window);
  item?.onClick?.(context);
});
