// @vitest-environment happy-dom
import { event, handle } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { installPageListeners } from "@client/core/window/page-listeners";
import { keptKeys } from "@client/core/window/waiting-keys";
import { expect, test, vi } from "vitest";
import "./typed-on";

handle(":window/blurred", () => ({ "drop-typing": true }));
handle(":notifications/show", () => undefined);

test("the rest of a sentence comes back in its order, whatever a busy page hadn't written or drawn yet", () => {
  vi.useFakeTimers();
  let now = 0;
  vi.spyOn(performance, "now").mockImplementation(() => now);
  const page = testSystem({
    given: { platform: { window, now: Date.now, newId: () => "" } },
    run: ["drop-typing"],
    state: { "current-account": { id: "a" } },
  });
  installPageListeners(page.system);
  const keyOf = (key: string) => new KeyboardEvent("keydown", { key, bubbles: true });
  keptKeys.push(...Array.from("one ", keyOf));
  page.dispatch(event(":window/blurred"));
  for (const key of "two") {
    document.body.dispatchEvent(keyOf(key));
    // Only one of the timers has its turn meanwhile.
    now += 3000;
    vi.advanceTimersByTime(500);
  }
  vi.runAllTimers();
  vi.useRealTimers();
  vi.restoreAllMocks();
  expect(page.events()).toContainEqual([
    ":notifications/show",
    expect.objectContaining({ message: "“one two”" }),
  ]);
});

test("a sentence whose field goes presses no button that has the keyboard then", async () => {
  const page = testSystem({
    given: { platform: { window, now: Date.now, newId: () => "" } },
    state: { "current-account": { id: "a" } },
  });
  installPageListeners(page.system);
  document.body.innerHTML = "<textarea></textarea><button></button>";
  const [field, close] = document.body.children as unknown as [HTMLElement, HTMLElement];
  const isTaken = (target: HTMLElement, key: string) =>
    !target.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  field.dispatchEvent(new MouseEvent("pointerdown", { bubbles: true }));
  // Whoever goes on by Tab means the button.
  expect([isTaken(field, "a"), isTaken(field, "Tab"), isTaken(close, " ")]).toEqual([false, false, false]);
  expect(isTaken(field, "a")).toBe(false);
  field.remove();
  await new Promise((done) => setTimeout(done));
  expect([isTaken(close, " "), isTaken(close, "b")]).toEqual([true, true]);
});
