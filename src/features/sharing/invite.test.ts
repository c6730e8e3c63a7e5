import { type HttpRequest, withEntry } from "@client/core/channels/backend-request";
import { event } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { dict, getIn } from "@model/data";
import { expect, test } from "vitest";
import "@client/core/records/mutate";
import "@client/ui/interface-state";
import "@client/ui/overlays/prompt";
import { chosenPeople } from "./invite";
import "./share-modal";
import { accountsWithin, type ShareTarget } from "./share-target";

test("people who are chosen and what is chosen for a link keep out of each other's way", () => {
  const projects = dict(["p1", "p2"].map((id) => [id, { id, role: "owner" }]));
  const system = testSystem({ state: { projects } as unknown as State, run: ["mutate"] });
  const toggle = (id: string) => system.dispatch(event(":share-modal/toggle", { "project-id": id }));
  const people = () => chosenPeople(system.state).map(({ email }) => email);
  const item = { email: "b@example.org" };

  toggle("p1");
  system.dispatch(event(":ui/add", { setting: ":share-modal/invitees", item }));
  system.dispatch(event(":ui/set-value", { setting: ":share-modal/link-role", value: "admin" }));
  system.dispatch(event(":invitations/create", {}));
  const request = system.effect("http") as HttpRequest;
  expect(getIn(request.params, [":mutation", 1, ":role"])).toBeUndefined();
  system.dispatch(event(":share-modal/reset-invite-form", { "close-link-form?": true }));
  expect([people(), uiSetting(system.state, ":share-modal/link-role")]).toEqual([[item.email], null]);

  // Closed while the mail is on its way, it asks nothing, and who is refused is still there for this project.
  toggle("p1");
  expect(system.ask(question(":ui.prompt/open"))).toBeUndefined();
  toggle("p1");
  expect(people()).toEqual([item.email]);
  toggle("p1");
  system.dispatch(withEntry(request["on-error"]!, ":reply", { status: 422 }));
  toggle("p2");
  expect(people()).toEqual([]);
});

test.each([
  ["project", { "project-id": "p" }, "reader writer scriptReader"],
  ["script", { "script-id": "s" }, "writer scriptReader"],
  ["branch copy", { "draft-id": "d" }, "writer copyReader"],
])("members of a %s aren't offered there, unless it would give them more", (_, level, members) => {
  const collabs = Object.entries({
    reader: { "project-id": "p", role: "readonly" },
    writer: { "project-id": "p", role: "author" },
    scriptReader: { "script-id": "s", role: "readonly" },
    copyReader: { "draft-id": "d", role: "readonly" },
  }).map(([name, grant]) => ({ ...grant, "account-id": name }));
  // The nearer grant counts.
  collabs.push({ "project-id": "p", role: "author", "account-id": "scriptReader" });
  // Safe: the rest of a target isn't asked for.
  expect(accountsWithin({ ...level, collabs } as unknown as ShareTarget).join(" ")).toBe(members);
});
