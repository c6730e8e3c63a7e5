// @vitest-environment happy-dom
import { handle } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { holdKeys } from "@client/core/window/held-keys";
import { installPageListeners } from "@client/core/window/page-listeners";
import { expect, test } from "vitest";
import "./keys-ahead";

test("a letter that still waits is in its field before that hands over what was typed, and Back leads away", () => {
  const done: unknown[] = [];
  document.execCommand = (_command, _showUi, text) => done.push(text) > 0;
  handle(":transition", (_, { topic }) => void done.push(topic));
  handle(":address/view-revisited", () => undefined);
  const { system } = testSystem({ given: { platform: { window, now: Date.now, newId: () => "" } } });
  installPageListeners(system);
  document.body.innerHTML = "<input />";
  const field = document.querySelector("input")!;
  field.addEventListener("blur", () => done.push("left"));
  field.focus();
  const typeAhead = (key: string) => {
    holdKeys(window)();
    const pressed = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    Object.defineProperty(pressed, "isTrusted", { value: true });
    field.dispatchEvent(pressed);
  };
  typeAhead("a");
  expect(done).toEqual([]);
  window.dispatchEvent(new PopStateEvent("popstate", { state: "[:desk]" }));
  expect(done.splice(0)).toEqual(["a", "left", [":desk"]]);
  typeAhead("b");
  window.dispatchEvent(new Event("pagehide"));
  expect(done).toEqual(["b", "left"]);
});
