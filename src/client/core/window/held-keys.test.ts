// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { holdKeys, holdWords } from "./held-keys";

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
