// @vitest-environment happy-dom
import "./key-order";
import { expect, test } from "vitest";

test("a field's view doesn't hear the Enter that only confirms a word", () => {
  const heard: boolean[] = [];
  const field = document.body.appendChild(document.createElement("input"));
  field.addEventListener("keydown", ({ isComposing }) => heard.push(isComposing));
  const inWord = { keyCode: 13, isComposing: true };
  const enter = (how: KeyboardEventInit) =>
    field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, ...how }));
  // Safari sends it when the word is there, and some on Linux with its own code.
  for (const how of [{ isComposing: true }, { keyCode: 229 }, inWord]) enter(how);
  expect(heard).toEqual([]);
  // These are real: Android composes every word until its space.
  Object.defineProperty(navigator, "maxTouchPoints", { value: 5 });
  for (const how of [{ keyCode: 13 }, inWord]) enter(how);
  expect(heard).toEqual([false, true]);
});
