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
  const pressed = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, view: window });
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

test("closing writes what waits also while the line with the caret is scrolled away, and the page leads back to it", () => {
  document.body.innerHTML = "";
  const heard: string[] = [];
  const hear = ({ key, isTrusted }: KeyboardEvent) => isTrusted || heard.push(key);
  document.body.addEventListener("keydown", hear);
  holdKeys(window)();
  typeIn(document.body, "a");
  window.dispatchEvent(new Event("pagehide"));
  document.body.removeEventListener("keydown", hear);
  window.dispatchEvent(new Event("pageshow"));
  expect([heard, done.splice(0)]).toEqual([["a"], ["a"]]);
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

test("what an accent or an input method has begun behind a spinner is in the text when that closes", () => {
  vi.useFakeTimers();
  document.body.innerHTML = "<input /><dialog tabindex='-1'></dialog>";
  const [field, dialog] = [document.querySelector("input")!, document.querySelector("dialog")!];
  const written: unknown[] = [];
  const write = vi.spyOn(document, "execCommand").mockImplementation((_command, _showUi, text) => {
    return written.push(`${text} in ${document.activeElement!.localName}`) > 0;
  });
  dialog.focus();
  const close = holdKeys(window);
  typeIn(dialog, "Dead");
  document.querySelector("textarea")!.value = "ê";
  typeIn(document.activeElement as HTMLElement, "t");
  vi.advanceTimersByTime(10_000);
  dialog.dispatchEvent(new Event("pointerdown", { bubbles: true }));
  expect(written).toEqual([]);
  close();
  dialog.remove();
  field.focus();
  vi.runAllTimers();
  vi.useRealTimers();
  write.mockRestore();
  expect(written).toEqual(["ê in input", "t in input"]);
});

test("Back while a spinner covers a text that is still loaded leaves no word for the next one", () => {
  document.body.innerHTML = "<dialog tabindex='-1'></dialog>";
  document.querySelector("dialog")!.focus();
  const pressed = new KeyboardEvent("keydown", { key: "a" });
  const write = ({ key }: KeyboardEvent) => void done.push(key);
  holdForText(window, pressed, new Promise(() => {}), () => {}, write);
  goBack();
  expect(done.splice(0)).toEqual(["a", [":desk"]]);
});
