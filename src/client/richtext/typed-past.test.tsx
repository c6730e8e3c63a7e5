// @vitest-environment happy-dom
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { useTypedPast } from "./typed-past";

function Picker({ leave }: { readonly leave: (typed: string) => void }) {
  const { holding, pressedBeside } = useTypedPast(leave);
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
