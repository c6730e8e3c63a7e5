// @vitest-environment happy-dom
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { isTypedNumber, useTypedPast } from "./typed-past";

type Props = { readonly leave: (typed: string) => void; readonly isNumber?: (typed: string) => boolean };

function Picker({ leave, isNumber }: Props) {
  const { holding, pressedBeside } = useTypedPast(leave, isNumber);
  return (
    <>
      <div {...holding}>
        <input />
      </div>
      <button type="button" onClick={pressedBeside}>
        Beside
      </button>
    </>
  );
}

test("a picker that a sign opened gives back what a phone typed past it, without Escape or a key for the space", () => {
  const left: string[] = [];
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  flushSync(() => root.render(<Picker leave={(typed) => void left.push(typed)} />));
  const field = page.querySelector("input")!;
  for (const typed of [" ", "e", "example.com"]) {
    field.value = typed;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
  page.querySelector("button")!.click();
  expect(left).toEqual([" ", "example.com"]);
  root.unmount();
});

test.each([
  ["12 drags", "12 "],
  ["12A, then", "12A,"],
  ["2nd draft", ""],
  ["2024 rewrite", ""],
])("of %j, typed letter by letter, %j goes back into the text", (words, expected) => {
  const left: string[] = [];
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  const isNumber = (typed: string) => isTypedNumber(typed, ["2024 rewrite"]);
  flushSync(() => root.render(<Picker leave={(typed) => void left.push(typed)} isNumber={isNumber} />));
  const field = [...document.querySelectorAll("input")].at(-1)!;
  for (const letter of words) {
    if (left.length > 0) break;
    field.value += letter;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
  expect(left.join("")).toBe(expected);
  root.unmount();
});
