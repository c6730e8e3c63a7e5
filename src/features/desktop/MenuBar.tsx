/*
 * Draws one button and one popover for each menu that the ":app-menu" query gives, with `open`
 * holding the index of the menu that is down. The mouse never takes the focus from the text, while
 * F10 moves it to the first button and remembers in `before` where it was. From there the arrows,
 * Escape and the menu's own items take over. Choosing an item calls `leave` before its events are
 * worked out, because `eventsOf` looks at the focused element.
 */
import { useApp, useQuery } from "@client/core/views/view";
import { Menu } from "@client/ui/overlays/Menu";
import { Popover } from "@client/ui/overlays/Popover";
import { classes } from "@client/ui/styles/colors";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { eventsOf, menuItems } from "./app-menu";
import { useTextMenu } from "./text-menu";
import "./menu-bar.css";

const focusOf = (element: Element | null | undefined) =>
  element instanceof HTMLElement && element.focus({ preventScroll: true });

/** The application's menu. A click leaves the focus in the text, so that what is chosen acts there. */
export function MenuBar() {
  const { dispatch, text } = useApp();
  const menus = useQuery(":app-menu") ?? [];
  // Undefined means that no menu is down. Index 0 is a menu too, so test against undefined and not
  // for truth.
  const [open, setOpen] = useState<number>();
  const buttons = useRef<(HTMLButtonElement | null)[]>([]);
  const before = useRef<Element | null>(null);

  /** Gives the caret back to the text that had it before F10. */
  const leave = () => {
    setOpen(undefined);
    const focused = document.activeElement;
    // Nothing had it when the body did, which can't take it back.
    if (before.current && focused instanceof HTMLElement) focused.blur();
    focusOf(before.current);
    before.current = null;
  };

  // Listens in the capture phase, ahead of handlers deeper in the page. It touches only refs, so
  // the one listener doesn't go stale.
  useEffect(() => {
    const enter = (press: globalThis.KeyboardEvent) => {
      if (press.key !== "F10" || press.shiftKey || press.ctrlKey || press.altKey || press.metaKey) return;
      press.preventDefault();
      // A second F10 within the bar must not overwrite the remembered text with a menu button.
      if (!document.activeElement?.matches(".menu-bar-item")) before.current = document.activeElement;
      focusOf(buttons.current[0]);
    };
    window.addEventListener("keydown", enter, { capture: true });
    return () => window.removeEventListener("keydown", enter, { capture: true });
  }, []);

  const press = (key: KeyboardEvent) => {
    const focused = buttons.current.indexOf(document.activeElement as HTMLButtonElement);
    // An open menu counts before the focus, which a click leaves in the text. With neither, the
    // index is -1 and the key passes on.
    const current = open ?? focused;
    if (current < 0) return;
    const step = { ArrowLeft: -1, ArrowRight: 1 }[key.key];
    if (step !== undefined) {
      // Adding the length keeps the remainder from going negative: with 4 menus, left from 0 gives
      // (0 - 1 + 4) % 4 = 3, and right from 3 gives 0.
      const next = (current + step + menus.length) % menus.length;
      focusOf(buttons.current[next]);
      if (open !== undefined) setOpen(next);
    } else if (key.key === "ArrowDown" && open === undefined) {
      // At once: the next key must already find the menu.
      flushSync(() => setOpen(current));
    } else if (key.key === "Escape" && open === undefined) leave();
    else return;
    // Only keys that were handled above get here; the others keep their default action.
    key.preventDefault();
    key.stopPropagation();
  };

  // As a hook this must stay above the early return, or the order of hooks would change once the
  // menus arrive.
  useTextMenu(menus.find((menu) => menu["for-text?"])?.items);

  if (menus.length === 0) return null;
  return (
    <div
      className="menu-bar"
      role="menubar"
      tabIndex={-1}
      aria-label={text("app-menu", "Application menu")}
      onKeyDown={press}
    >
      {menus.map(({ label, items }, index) => {
        // Closes only its own menu. If the pointer has moved from menu 0 to 1, a late close from 0
        // finds 1 open and leaves it.
        const close = () => setOpen((current) => (current === index ? undefined : current));
        return (
          <div key={label} className="contents">
            <button
              ref={(button) => {
                buttons.current[index] = button;
              }}
              type="button"
              role="menuitem"
              aria-haspopup="menu"
              aria-expanded={open === index}
              tabIndex={-1}
              className={classes("menu-bar-item", open === index && "is-open")}
              onMouseDown={(click) => {
                // Without this the press would move the focus to the button. An element remembered
                // by an earlier F10 is forgotten, unless the bar still has the focus.
                click.preventDefault();
                if (!document.activeElement?.matches(".menu-bar-item")) before.current = null;
              }}
              onMouseEnter={() => open !== undefined && setOpen(index)}
              onClick={() => setOpen(open === index ? undefined : index)}
            >
              {label}
            </button>
            <Popover
              open={open === index}
              anchor={buttons.current[index] ?? null}
              anchorCorner="bottom left"
              popoverCorner="top left"
              transitionClass=":none"
              shadowEvent={close}
              useLegacy
            >
              <Menu
                items={menuItems(items, (item) => {
                  leave();
                  for (const each of eventsOf(item)) dispatch(each);
                })}
                shadowEvent={close}
                compact
              />
            </Popover>
          </div>
        );
      })}
    </div>
  );
}
