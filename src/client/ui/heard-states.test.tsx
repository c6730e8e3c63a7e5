// @vitest-environment happy-dom
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import "./client";
import { FuzzyList } from "./lists/FuzzyList";
import { Menu } from "./overlays/Menu";

function open() {
  const { dispatch, subscribe } = testSystem();
  const app = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  const show = (view: ReactNode) => flushSync(() => root.render(<AppContext value={app}>{view}</AppContext>));
  return {
    dispatch: (...args: Parameters<App["dispatch"]>) => flushSync(() => dispatch(...args)),
    page,
    show,
  };
}

test("a ticked entry says that it is the current one, in a menu and in a list", () => {
  const { page, show } = open();
  const current = () =>
    Array.from(page.querySelectorAll("[aria-current=true]"), (entry) => [
      entry.getAttribute("role"),
      entry.textContent,
    ]);
  const none = () => {};
  show(
    <Menu
      items={[
        { label: "Plain", "on-click": none },
        { label: "Ticked", icon: ":ui/check", "on-click": none },
        { label: "Other icon", icon: ":ui/trash", "on-click": none },
        { label: "Chosen", "select?": true, "active?": true, "on-click": none },
        { label: "Not chosen", "select?": true, "active?": false, "on-click": none },
        { label: "Switch", "active?": true, toggle: none },
      ]}
    />,
  );
  expect(current()).toEqual([
    ["menuitem", "Ticked"],
    ["menuitem", "Chosen"],
  ]);
  const items = [
    { name: "Ann" },
    { name: "Bob", "fuzzy/icon": ":ui/check" },
    { name: "Note", "fuzzy/icon": ":ui/page" },
  ];
  show(<FuzzyList items={items} field=":name" onSelect={none} onDismiss={none} />);
  expect(current()).toEqual([["option", "Bob"]]);
});
