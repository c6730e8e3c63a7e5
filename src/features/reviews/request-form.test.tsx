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
import { RequestForm } from "./RequestForm";

test.each([
  ["author", ":drafts", true],
  ["author", ":snapshots", true],
  ["readonly", ":drafts", false],
  [null, ":drafts", false],
])("whose role in the script is %s is offered in %s to change its title: %s", (role, kind, isOffered) => {
  const state = {
    topic: kind === ":drafts" ? [kind, "d"] : [kind, "n", "d"],
    "env-info": { app: "plumetta" },
    "current-account": { id: "ann" },
    edit: { draft: { id: "d", "script-id": "s" }, "review-request": { "requesting?": true } },
    scripts: dict([["s", { id: "s", title: "Harbor", role }]]),
  };
  const { dispatch, subscribe } = testSystem({ state: state as unknown as State });
  const app = { dispatch, subscribe, text: (_key, english) => english } as Partial<App> as App;
  const element = window.document.body.appendChild(window.document.createElement("div"));
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <AppContext value={app}>
        <RequestForm />
      </AppContext>,
    ),
  );
  const names = Array.from(element.querySelectorAll("button"), (button) => button.textContent);
  root.unmount();
  expect(names.includes("Make changes")).toBe(isOffered);
});
