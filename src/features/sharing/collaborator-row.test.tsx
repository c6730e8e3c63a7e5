// @vitest-environment happy-dom
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import type { Collaborator } from "@features/drafts/collaborators";
import { dict } from "@model/data";
import type { Role } from "@model/sharing/roles";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import "../../features";
import "./late";
import { CollaboratorRow } from "./CollaboratorRow";

const grantOf = (id: string, role: Role, level: object) =>
  ({ id, "account-id": id, role, ...level }) as unknown as Collaborator;

test.each([
  ["author", { "project-id": "p" }, 0],
  ["admin", { "project-id": "p" }, 1],
  ["author", { "script-id": "s" }, 1],
] as const)("an owner who is %s of the project changes a role given by %j: %i", (role, level, count) => {
  const own = grantOf("ann", role, { "project-id": "p" });
  const other = grantOf("bob", "author", level);
  const target = { "script-id": "s", collabs: [own, other], "hidden-draft-ids": [], "unmerged-by": [] };
  const state = {
    topic: [":drafts", "d"],
    "current-account": { id: "ann" },
    edit: { draft: { id: "d", "script-id": "s" } },
    scripts: dict([["s", { id: "s", "master-id": "d" }]]),
    ui: { "share-modal": { target, "my-role": "owner" } },
  };
  const { dispatch, subscribe } = testSystem({ state: state as unknown as State });
  const app = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
  const element = window.document.body.appendChild(window.document.createElement("div"));
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <AppContext value={app}>
        <CollaboratorRow grants={[other]} isProject={false} canManage isLoading={false} />
      </AppContext>,
    ),
  );
  expect(element.querySelectorAll("[role=combobox]")).toHaveLength(count);
  root.unmount();
});
