// @vitest-environment happy-dom
import { handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import { installPageListeners } from "@client/core/window/page-listeners";
import type { ParagraphId } from "@model/document/rich-text";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { spellcheckOf, spellcheckOps, type Tour } from "./state";
import { TourBox } from "./TourBox";
import "./tour";

const tourAt = (start: number): Tour => ({
  "active?": true,
  current: { id: "p" as ParagraphId, range: [start, start + 3], word: "Bex" },
});
const startOf = (state: State) => spellcheckOf(state).tour?.current?.range[0] ?? 0;

// In place of the checker, which goes on to the next word.
handle(":spellcheck.tour/correct", ({ state }) => ({
  "apply-ops": spellcheckOps({ tour: tourAt(startOf(state) + 4) }),
}));

function boxWith(tour: Tour) {
  const app = testSystem({
    state: { edit: { spellcheck: { tour } } } as unknown as State,
    given: { platform: { window, now: Date.now, newId: () => "" } },
  });
  installPageListeners(app.system);
  const { dispatch, subscribe } = app;
  const context = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
  document.body.replaceChildren();
  const page = document.body.appendChild(document.createElement("div"));
  flushSync(() =>
    createRoot(page).render(
      <AppContext value={context}>
        <TourBox />
      </AppContext>,
    ),
  );
  return { app, page };
}

test("a double click on Learn leaves the next word alone", () => {
  const { app, page } = boxWith(tourAt(0));
  const click = (detail: number) =>
    flushSync(() => {
      const learn = page.querySelector(".tour-choice")!;
      for (const type of ["mousedown", "click"])
        learn.dispatchEvent(new MouseEvent(type, { detail, bubbles: true, cancelable: true }));
    });
  click(1);
  click(2);
  expect(startOf(app.state)).toBe(4);
  click(1);
  expect(startOf(app.state)).toBe(8);
});

test.each([
  ["no word is left", true, ["Stop"]],
  ["no word is left and the text has the keyboard", false, ["Stop", "Continue"]],
])("where %s, Stop closes the box", (_, isActive, labels) => {
  const { page } = boxWith({ "active?": isActive, current: null });
  const buttons = [...page.querySelectorAll("button")];
  expect(buttons.map(({ textContent }) => textContent)).toEqual(labels);
  flushSync(() => buttons[0]!.click());
  expect(page.textContent).toBe("");
});
