// @vitest-environment happy-dom
import "./key-order";
import { expect, test } from "vitest";

test("a field's view doesn't hear the Enter that only confirms a word", () => {
  const heard: boolean[] = [];
  const field = document.body.appendChild(document.createElement("input"));
  field.addEventListener("keydown", ({ isComposing }) => heard.push(isComposing));
  // Safari sends it when the word is there. The last two are real: Android composes every word until its space.
  const real = [{ keyCode: 13 }, { keyCode: 13, isComposing: true }];
  for (const how of [{ isComposing: true }, { keyCode: 229 }, ...real])
    field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, ...how }));
  expect(heard).toEqual([false, true]);
});
