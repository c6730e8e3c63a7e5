// @vitest-environment happy-dom
import { event } from "@client/core/loop/events";
import { type App, AppContext } from "@client/core/views/view";
import { comingBack, giveKeyboardBack } from "@client/core/window/keyboard-back";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { NameInput } from "./NameInput";

/**
 * Dispatch does nothing here, so the value stays the same and only the selection can change.
 */
const context = { dispatch: () => {}, text: (_, english) => english } as Partial<App> as App;
const change = () => event(":focus/blur");

test("who comes back to a name that they were typing goes on at the caret", () => {
  const page = document.body.appendChild(document.createElement("div"));
  // Rendering synchronously makes sure that the input exists when it is looked up below.
  flushSync(() =>
    createRoot(page).render(
      <AppContext value={context}>
        <NameInput value="The long ni" placeholder="Act" isEditable change={change} />
      </AppContext>,
    ),
  );
  const name = page.querySelector("input")!;
  const selected = () => [name.selectionStart, name.selectionEnd];
  name.focus();
  // The name has 11 characters, so 0 to 11 is all of it: a first focus selects the whole name.
  expect(selected()).toEqual([0, 11]);

  // Puts the caret at the end, moves the focus to another input, lets the callback bring it back
  // and returns the resulting selection.
  const visit = (comeBack: (from: HTMLElement) => void) => {
    name.setSelectionRange(11, 11);
    const other = document.body.appendChild(document.createElement("input"));
    other.focus();
    comeBack(other);
    other.remove();
    return selected();
  };
  // The focused element is removed first, as when a menu closes, and only then is the keyboard
  // handed back.
  const fromMenu = (menu: HTMLElement) => {
    menu.remove();
    giveKeyboardBack();
  };
  expect(visit(fromMenu)).toEqual([11, 11]);
  expect(visit(() => comingBack(() => name.focus()))).toEqual([11, 11]);
  // By a key or a command one enters it anew.
  expect(visit(() => name.focus())).toEqual([0, 11]);

  // Another window leaves the field the active one.
  name.setSelectionRange(11, 11);
  // The events are sent without moving the focus, so the input remains the active element
  // throughout. Scripted events have isTrusted false, which is why it is overridden.
  for (const type of ["focusout", "focusin"]) {
    const told = new FocusEvent(type, { bubbles: true });
    Object.defineProperty(told, "isTrusted", { value: true });
    name.dispatchEvent(told);
  }
  expect(selected()).toEqual([11, 11]);
});
