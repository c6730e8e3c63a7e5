// @vitest-environment happy-dom
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import { dict } from "@model/data";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import "../../../features";
import { ProjectsHeader } from "./ProjectsTab";

test.each([
  ["admin", "Manage Members"],
  ["author", "Collaborators"],
  ["readonly", "Collaborators"],
])("a project's page offers a member with the role %s: %s", (role, expected) => {
  const project = { id: "p", name: "Harbor", role, scripts: [] };
  const state = {
    topic: [":desk", ":projects", "p"],
    projects: dict([["p", project]]),
    "env-info": { app: "plumetta" },
  };
  const { subscribe } = testSystem({ state: state as unknown as State });
  const app = { dispatch: () => {}, subscribe, text: (_, english) => english } as Partial<App> as App;
  const element = window.document.createElement("div");
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <AppContext value={app}>
        <ProjectsHeader />
      </AppContext>,
    ),
  );
  const names = Array.from(element.querySelectorAll("button"), (each) => each.getAttribute("aria-label"));
  root.unmount();
  expect(names).toContain(expected);
});
