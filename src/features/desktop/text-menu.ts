import { event } from "@client/core/loop/events";
import { type App, answerNow, useApp } from "@client/core/views/view";
import { size } from "@model/data";
import type { AppMenuItem } from "@model/desktop/app-menu";
import { useEffect } from "react";
import { eventsOf, menuItems } from "./app-menu";

const isInField = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest("input, textarea, [contenteditable=true]") !== null;

const isTextSelected = (app: App): boolean =>
  getSelection()?.isCollapsed === false || size(answerNow(app, ":selection/selected")) > 0;

/** What the host does with the browser's own commands works in each field, also where the menu above has no use for it. */
const forField = (items: readonly AppMenuItem[]) =>
  items.map((item) => ("path" in item && item.path ? { ...item, "disabled?": false } : item));

/** Where a right click is left to the browser, whose own menu the application doesn't show. */
export function useTextMenu(items: readonly AppMenuItem[] | undefined): void {
  const app = useApp();
  useEffect(() => {
    const offer = (click: MouseEvent) => {
      const isField = isInField(click.target);
      if (!items || click.defaultPrevented || !(isField || isTextSelected(app))) return;
      const entries = menuItems(isField ? forField(items) : items, (item) => {
        for (const each of eventsOf(item)) app.dispatch(each);
      });
      app.dispatch(event(":ui/context-menu", { position: [click.clientX, click.clientY], items: entries }));
    };
    // The host prevents the browser's menu on the window, which hears of the click after the document.
    document.addEventListener("contextmenu", offer);
    return () => document.removeEventListener("contextmenu", offer);
  }, [app, items]);
}
