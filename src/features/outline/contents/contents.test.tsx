// @vitest-environment happy-dom
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import { dict } from "@model/data";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import "../../../features";
import { Contents } from "./Contents";

test("a script whose scenes are hidden isn't called one without scenes", () => {
  const shown = (sceneIds: readonly string[], document?: object) => {
    const items = dict(sceneIds.map((id) => [id, { id, kind: ":scene" }] as const));
    const edit = { analysis: { "nav-items": items, "nav-items-order": sceneIds } };
    const account = { settings: { "sidebar-nav": { "hide-scenes?": true } } };
    const { dispatch, subscribe } = testSystem({
      state: { document, edit, "current-account": account } as unknown as State,
    });
    const app = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
    const element = window.document.createElement("div");
    const root = createRoot(element);
    flushSync(() =>
      root.render(
        <AppContext value={app}>
          <Contents />
        </AppContext>,
      ),
    );
    const text = element.textContent;
    root.unmount();
    return text;
  };
  expect(shown([])).toContain("No scenes");
  expect(shown(["A"])).not.toContain("No scenes");
  const blank = (t: string) => ({
    paragraphs: dict([["A", { id: "A", kind: ":scene", content: { t } }]]),
    "paragraph-order": ["A"],
  });
  expect(shown(["A"], blank(""))).toContain("No scenes");
  expect(shown(["A"], blank("I"))).not.toContain("No scenes");
});
