// @vitest-environment happy-dom
import { handle } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { holdForText, holdKeys } from "@client/core/window/held-keys";
import { installPageListeners } from "@client/core/window/page-listeners";
import { expect, test, vi } from "vitest";
import "./keys-ahead";

const done: unknown[] = [];
document.execCommand = (_command, _showUi, text) => done.push(text) > 0;
handle(":transition", (_, { topic }) => void done.push(topic));
handle(":address/view-revisited", () => undefined);
const page = testSystem({ given: { platform: { window, now: Date.now, newId: () => "" } } });
installPageListeners(page.system);

const goBack = () => window.dispatchEvent(new PopStateEvent("popstate", { state: "[:desk]" }));

function enterField(): HTMLInputElement {
  document.body.innerHTML = "<input />";
  const field = document.querySelector("input")!;
  field.addEventListener("blur", () => done.push("left"));
  field.focus();
  return field;
}

function typeIn(field: HTMLElement, key: string): void {
  const pressed = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
  Object.defineProperty(pressed, "isTrusted", { value: true });
  field.dispatchEvent(pressed);
}

test("a letter that still waits is in its field before that hands over what was typed, and Back leads away", () => {
  const field = enterField();
  const typeAhead = (key: string) => {
    holdKeys(window)();
    typeIn(field, key);
  };
  typeAhead("a");
  expect(done).toEqual([]);
  goBack();
  expect(done.splice(0)).toEqual(["a", "left", [":desk"]]);
  typeAhead("b");
  window.dispatchEvent(new Event("pagehide"));
  expect(done.splice(0)).toEqual(["b", "left"]);
});

test("Back and closing write what waits for the editor's code", () => {
  document.body.innerHTML = "";
  for (const leave of [goBack, () => window.dispatchEvent(new Event("pagehide"))]) {
    const pressed = new KeyboardEvent("keydown", { key: "a" });
    const write = ({ key }: KeyboardEvent) => void done.push(key);
    holdForText(window, pressed, new Promise(() => {}), () => {}, write);
    leave();
    expect(done.splice(0)[0]).toBe("a");
  }
});

test("words for a new script that the service still makes come back after Back, and aren't written elsewhere", () => {
  vi.useFakeTimers();
  const field = enterField();
  holdKeys(window, undefined, undefined, () => true);
  typeIn(field, "a");
  goBack();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(done.splice(0)).toEqual(["left", [":desk"]]);
  expect(page.events()).toContainEqual([":typing/hand-back", { typed: "a" }]);
});
