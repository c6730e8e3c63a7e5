// @vitest-environment happy-dom

import { mainOrder } from "@model/document/paragraph";
import { expect, test, vi } from "vitest";
import { pressOnParagraph } from "./pointer";

test("on a Mac, a press with Control leaves the selection to the menu that it opens", () => {
  vi.stubGlobal("navigator", { platform: "MacIntel", userAgent: "" });
  const dispatch = vi.fn();
  document.body.addEventListener("mousedown", (press) =>
    pressOnParagraph(dispatch, press, { id: "p", path: mainOrder, extendsSelection: false }),
  );
  const press = (ctrlKey: boolean) => {
    document.body.dispatchEvent(new MouseEvent("mousedown", { ctrlKey, bubbles: true, cancelable: true }));
    return dispatch.mock.calls.length;
  };
  expect([press(true), press(false)]).toEqual([0, 1]);
  window.dispatchEvent(new MouseEvent("mouseup"));
});
