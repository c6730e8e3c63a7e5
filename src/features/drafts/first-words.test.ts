// @vitest-environment happy-dom
import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { installPageListeners } from "@client/core/window/page-listeners";
import { dict } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { expect, test, vi } from "vitest";
import "@client/richtext/keys/keys-ahead";
import "./kept-caret";

handle(":address/view-revisited", () => undefined);
handle(":transition", () => undefined);
// What this page lacks.
document.execCommand = () => true;

test("in a draft that opens for the first time keys wait from the first letter on, and Back gives the words back", () => {
  // Comes before the system is built, so that timers set from then on are fake and `runAllTimers`
  // can bring them due at once.
  vi.useFakeTimers();
  const page = testSystem({
    given: {
      platform: { window, now: Date.now, newId: () => "" },
      ":editor.system/storage": { readOrNull: () => null, write() {} } as never,
    },
    run: ["hold-words"],
    state: { topic: topic(":drafts", "d" as DraftId), edit: { loading: ":cache" } } as never,
  });
  installPageListeners(page.system);
  // `dispatchEvent` returns false once a listener has called `preventDefault`, so true means the
  // key was left to the browser. That works only because the event is cancelable.
  const isLeftToBrowser = (key: string) => {
    const pressed = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    // Events made by a script carry `isTrusted` false; this makes the key read as one really
    // pressed.
    Object.defineProperty(pressed, "isTrusted", { value: true });
    return document.body.dispatchEvent(pressed);
  };
  page.dispatch(event(":settings/await-caret"));
  // They press a button, or move what is there.
  expect([" ", "Enter", "Tab", "ArrowDown"].map(isLeftToBrowser)).not.toContain(false);
  // The space was let through above, when nothing had been typed, but is held here because letters
  // came before it. It therefore has its place in "Lo b" below.
  expect(["L", "o", " ", "b"].map(isLeftToBrowser)).not.toContain(true);
  window.dispatchEvent(new PopStateEvent("popstate", { state: "[:desk]" }));
  vi.runAllTimers();
  expect(page.events()).toContainEqual([":typing/hand-back", { typed: "Lo b" }]);

  // Who goes on to another draft by keys alone writes nothing there that was for this one, where they may have a caret.
  for (const [key, carets] of [
    ["M", dict([])],
    ["N", dict([["d", {}]])],
  ] as const) {
    // Both rounds begin in draft "d" while it is still loading, once with no kept caret and once
    // with one for "d". The recorded events pile up across rounds, so each uses its own letter;
    // otherwise the second check could be met by the first round's event.
    const opening = { ...page.state, edit: { loading: ":cache" }, "kept-carets": carets } as State;
    page.system[":app-state"].value = { ...opening, topic: topic(":drafts", "d" as DraftId) };
    page.dispatch(event(":settings/await-caret"));
    expect(isLeftToBrowser(key)).toBe(false);
    // The topic moves to "e" with the key still held, and the wait is asked for a second time
    // before loading ends.
    page.system[":app-state"].value = { ...opening, topic: topic(":drafts", "e" as DraftId) };
    page.dispatch(event(":settings/await-caret"));
    page.system[":app-state"].value = { ...page.state, edit: { loading: ":done" } };
    document.body.innerHTML = "<p contenteditable='true' tabindex='0'></p>";
    // The paragraph has to hold the focus before the timers run, as this is the case of a draft
    // where a caret is already in place.
    document.querySelector("p")!.focus();
    vi.runAllTimers();
    expect(page.events()).toContainEqual([":typing/hand-back", { typed: key }]);
    document.body.innerHTML = "";
  }
  // Puts the draft back into loading, since the rounds above left it done and the next wait needs
  // something to wait for.
  page.system[":app-state"].value = { ...page.state, edit: { loading: ":cache" } };

  // Who has typed nothing by the time it is there waits for nothing.
  page.dispatch(event(":settings/await-caret"));
  page.system[":app-state"].value = { ...page.state, edit: { loading: ":done" } };
  vi.runAllTimers();
  // Loading ended with no key held, so the next letter goes straight to the browser.
  expect(isLeftToBrowser("j")).toBe(true);
  vi.useRealTimers();
});
