// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { testSystem } from "../test-system";
import { installPageListeners } from "./page-listeners";

const { system } = testSystem({ given: { platform: { window, now: Date.now, newId: () => "" } } });
installPageListeners(system);

/** Whether what lies in front, the last <i>, gets the press. */
function press(detail: number): boolean {
  const front = [...document.querySelectorAll("i")].at(-1)!;
  return front.dispatchEvent(new MouseEvent("mousedown", { detail, bubbles: true, cancelable: true }));
}

const ok = "<button><i>OK</i></button>";

test.each<[string, string, string, boolean]>([
  ["a text behind the menu that it closes", '<i></i><p role="menuitem"><i></i></p>', "<i></i>", false],
  ["the ground of a dialog that it opens", "<i></i>", "<i></i><dialog><i></i></dialog>", false],
  ["the answer to the next question", `<dialog>${ok}</dialog>`, `<dialog>${ok}</dialog>`, false],
  ["a button beside a closed menu", `${ok}<p><i></i></p>`, ok, true],
  ["an editor in the place of its text", "<i></i>", "<p contenteditable><i></i></p>", true],
])("a double click and %s", (_, before, after, arrives) => {
  document.body.innerHTML = before;
  expect(press(1)).toBe(true);
  document.body.innerHTML = after;
  expect([press(2), press(3), press(1)]).toEqual([arrives, true, true]);
});

test("a button takes quick presses, unless it has become a question or waits for its answer", () => {
  document.body.innerHTML = ok;
  expect([press(1), press(2), press(3)]).toEqual([true, true, true]);
  press(1);
  document.querySelector("i")!.textContent = "Sure?";
  expect([press(2), press(1)]).toEqual([false, true]);
  press(1);
  document.querySelector("button")!.disabled = true;
  expect(press(2)).toBe(false);
});

test.each([
  ["a word", 0, 5, [false, true]],
  ["a letter", 0, 1, [true, true]],
])("a press that marks %s beside the text; whether it and the next one click", (_, from, to, expected) => {
  document.body.innerHTML = "<p>Hello there</p>";
  const row = document.querySelector("p")!;
  let clicks = 0;
  row.addEventListener("click", () => clicks++);
  const clicked = (marks: () => void) => {
    const before = clicks;
    row.dispatchEvent(new MouseEvent("mousedown", { detail: 1, bubbles: true }));
    marks();
    row.dispatchEvent(new MouseEvent("click", { detail: 1, bubbles: true }));
    return clicks > before;
  };
  const mark = () => getSelection()!.setBaseAndExtent(row.firstChild!, from, row.firstChild!, to);
  expect([clicked(mark), clicked(() => undefined)]).toEqual(expected);
});
