// @vitest-environment happy-dom
import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import "./client";
import { IconButton } from "./buttons/IconButton";
import { FuzzyList } from "./lists/FuzzyList";
import { Menu } from "./overlays/Menu";
import { NoticeLayer } from "./overlays/NoticeLayer";
import { OverlayHost } from "./overlays/OverlayLayer";

afterEach(() => void vi.useRealTimers());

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

test("a button says the number that stands beside its icon", () => {
  const { page, show } = open();
  show(
    <>
      <IconButton icon=":sidebar/comments" badgeCount={3} />
      <IconButton icon=":sidebar/comments" badgeCount={3} tooltip="Open chat" />
      <IconButton icon=":sidebar/comments" badgeCount={0} tooltip="Open chat" />
    </>,
  );
  const heard = Array.from(page.querySelectorAll("button"), (button) => button.getAttribute("aria-label"));
  expect(heard).toEqual(["Comments 3", "Open chat 3", "Open chat"]);
});

test("an error is an alert when it comes, and not once more with each dialog", () => {
  vi.useFakeTimers();
  const { dispatch, show } = open();
  const alerts = () =>
    Array.from(document.querySelectorAll("[role=alert]"), ({ textContent }) => textContent);
  const page = (dialog?: ReactNode) => (
    <>
      <NoticeLayer />
      {dialog}
    </>
  );
  show(page(<OverlayHost isModal>Review</OverlayHost>));
  dispatch(event(":notifications/show", { kind: ":error", message: "No review" }));
  // The dialog that failed closes at once, and the alert inside it goes unheard.
  show(page());
  expect(alerts()).toEqual([expect.stringContaining("No review")]);
  vi.advanceTimersByTime(5000);
  show(page(<OverlayHost isModal>Export</OverlayHost>));
  expect(document.querySelector(".notice-toast")?.textContent).toContain("No review");
  expect(alerts()).toEqual([]);
  dispatch(event(":notifications/show", { kind: ":error", message: "No export" }));
  expect(alerts()).toEqual([expect.stringContaining("No export")]);
});
