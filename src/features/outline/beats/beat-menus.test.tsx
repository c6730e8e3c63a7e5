// @vitest-environment happy-dom
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { menuOpener } from "./beat-menus";

test("a long touch in a card's field opens the system's menu, which alone can paste there", () => {
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  flushSync(() =>
    root.render(
      <article onContextMenu={menuOpener(() => {}, "b", ":card")}>
        <input />
      </article>,
    ),
  );
  const leavesMenu = (selector: string, pointerType: string) =>
    page
      .querySelector(selector)!
      .dispatchEvent(new PointerEvent("contextmenu", { pointerType, bubbles: true, cancelable: true }));
  expect(leavesMenu("input", "touch")).toBe(true);
  expect(leavesMenu("input", "mouse")).toBe(false);
  expect(leavesMenu("article", "touch")).toBe(false);
  root.unmount();
});
