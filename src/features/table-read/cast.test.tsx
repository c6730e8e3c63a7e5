// @vitest-environment happy-dom
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import { dict } from "@model/data";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import "../../features";
import "./late";
import { CharactersList } from "./Cast";

// An author may choose voices for the narrator and for Mara; without a role on the script only
// Mara's row is enabled.
test.each([
  ["the script", "author", ["Narrator", "Mara"]],
  ["one of its drafts", null, ["Mara"]],
])("who writes in %s chooses the voices that are kept there", (_, role, names) => {
  // The role is the one value that differs between the two cases.
  const state = {
    topic: [":drafts", "d"],
    "current-account": { id: "ann" },
    edit: { draft: { id: "d", "script-id": "s" }, analysis: { characters: dict([["MARA", {}]]) } },
    scripts: dict([["s", { id: "s", "master-id": "d", role }]]),
  };
  const { dispatch, subscribe } = testSystem({ state: state as unknown as State });
  // Returns the English fallback, so the expected names do not depend on translations.
  const app = { dispatch, subscribe, text: (_key, english) => english } as Partial<App> as App;
  const element = window.document.body.appendChild(window.document.createElement("div"));
  const root = createRoot(element);
  // Renders synchronously, so the rows exist before they are queried.
  flushSync(() =>
    root.render(
      <AppContext value={app}>
        <CharactersList />
      </AppContext>,
    ),
  );
  // Disabled rows are left out; the bold element holds the name alone, without the voice line.
  const rows = element.querySelectorAll("button:not([disabled]) b");
  expect(Array.from(rows, (row) => row.textContent)).toEqual(names);
  root.unmount();
});
