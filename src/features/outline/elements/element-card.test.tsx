// @vitest-environment happy-dom
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import { dict, dictById } from "@model/data";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import "../../../features";
import { ElementCard } from "./ElementCard";

test("a picture that is dropped on an open card stays out of the text", () => {
  const card = { id: "Ann", kind: ":outline/character", title: { t: "Ann" } };
  const document = { paragraphs: dictById([card]), outline: { characters: ["Ann"] } };
  const edit = { paragraphs: dict([["Ann", { "card-open?": true, "editing-in": ":board" }]]) };
  const { dispatch, subscribe } = testSystem({
    state: { topic: [":drafts", "d"], document, edit } as unknown as State,
  });
  const app = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
  const element = window.document.body.appendChild(window.document.createElement("div"));
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <AppContext value={app}>
        <ElementCard id="Ann" list="characters" />
      </AppContext>,
    ),
  );
  const toWindow = vi.fn();
  window.addEventListener("drop", toWindow);
  const drop = Object.assign(new Event("drop", { bubbles: true, cancelable: true }), {
    dataTransfer: { types: ["Files"] },
  });
  element.querySelector("header")?.dispatchEvent(drop);
  expect(drop.defaultPrevented).toBe(true);
  expect(toWindow).not.toHaveBeenCalled();
  root.unmount();
});
