// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { focusField, holdKeys, holdWords } from "./held-keys";

vi.useFakeTimers();
// What this page lacks.
document.execCommand = () => true;
afterEach(() => vi.runAllTimers());

/** Whether the browser does with it what it always does. */
function isLeftToBrowser(key: string): boolean {
  const pressed = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
  Object.defineProperty(pressed, "isTrusted", { value: true });
  return document.activeElement!.dispatchEvent(pressed);
}

test("a key on a button that got the keyboard as something closed presses it; one on the button that opens a field waits", () => {
  document.body.innerHTML = "<button>Add a note</button><button>Custom table</button>";
  const [opener, other] = document.querySelectorAll("button");
  opener!.focus();
  holdKeys(window)();
  expect(["a", " ", "Enter"].map(isLeftToBrowser)).toEqual([false, false, false]);
  vi.runAllTimers();

  holdKeys(window)();
  other!.focus();
  expect(["Tab", "Enter", " "].map(isLeftToBrowser)).toEqual([true, true, true]);
  // The words before it are meant for a field.
  expect(["a", " ", "Enter"].map(isLeftToBrowser)).toEqual([false, false, false]);
});

test("keys that move the caret wait with the words for a text that is being loaded", () => {
  document.body.innerHTML = "";
  let isLoading = true;
  const written: string[] = [];
  holdWords(
    window,
    () => isLoading,
    ({ key }) => written.push(key),
  );
  expect(["a", "Home", "b", "End"].map(isLeftToBrowser)).toEqual([false, false, false, false]);
  isLoading = false;
  vi.runAllTimers();
  expect(written).toEqual(["a", "Home", "b", "End"]);
});

test("an undo doesn't wait for a field that closed as soon as it had the keyboard; one that is drawn anew gets its words", () => {
  const heard: string[] = [];
  document.body.addEventListener("keydown", ({ key, target }) => {
    heard.push(`${key} in ${(target as Element).id || "the page"}`);
  });
  document.body.innerHTML = "<input id='title' />";
  focusField(window, "title");
  document.body.innerHTML = "";
  expect(isLeftToBrowser("z")).toBe(false);
  vi.advanceTimersByTime(100);
  document.body.innerHTML = "<input id='title' />";
  vi.advanceTimersByTime(100);
  expect(heard.splice(0)).toEqual(["z in title"]);

  document.body.innerHTML = "<input id='title' />";
  focusField(window, "title");
  document.body.innerHTML = "";
  expect(isLeftToBrowser("z")).toBe(false);
  vi.advanceTimersByTime(500);
  expect(heard).toEqual(["z in the page"]);
});
