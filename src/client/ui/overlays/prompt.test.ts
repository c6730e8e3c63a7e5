import { type HttpRequest, withEntry } from "@client/core/channels/backend-request";
import { event } from "@client/core/loop/events";
import { registerIndexes } from "@client/core/loop/path-watchers";
import { action } from "@client/core/records/mutations";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { getIn, type Path } from "@model/data";
import { expect, test } from "vitest";
import "./prompt";
import "@client/core/records/mutate";

test("a switch that has to be turned on is off whenever its question is asked", () => {
  const system = testSystem();
  const flag = ":test/understood?";
  const ask = event(":ui.prompt/open", {
    message: "Delete it all?",
    "required-toggle": { label: "I understand", "toggle-key": flag },
  });
  system.dispatch(ask);
  system.dispatch(event(":ui/toggle-on", { flag }));
  system.dispatch(event(":ui.prompt/close", {}));
  system.dispatch(ask);
  expect(system.ask(question(":ui/toggled?", flag))).toBe(false);
});

test("what is typed into a prompt stays until the service has taken it", () => {
  const system = testSystem({ run: ["mutate"] });
  registerIndexes(system.system);
  const open = () => system.ask(question(":ui.prompt/open")) !== null;
  const then = event(":mutate", { action: action(":accounts/edit", { name: "Ada" }) });
  const choose = event(":ui.prompt/choose", { events: [then] });
  const answer = (status: number) => {
    const [, request] = system.effects.findLast(([key]) => key === "http")!;
    const { then, "on-error": failed } = request as HttpRequest;
    system.dispatch(withEntry((status === 200 ? then : failed)!, ":reply", { status }));
  };
  system.dispatch(event(":ui.prompt/open", { message: "Name", then, "closed-by": ":accounts/edit" }));
  system.dispatch(choose);
  // The next keys wait while the service has it.
  expect([open(), getIn(system.state, system.effect("hold-keys") as Path)]).toEqual([true, true]);
  answer(422);
  expect(open()).toBe(true);
  system.dispatch(choose);
  answer(200);
  expect(open()).toBe(false);
});

test("a name that is refused on the spot can be typed anew at once", () => {
  const system = testSystem({ run: ["mutate"] });
  registerIndexes(system.system);
  const then = event(":notifications/show", { message: "Folder name already exists" });
  system.dispatch(event(":ui.prompt/open", { message: "Name", then, "closed-by": ":folders/create" }));
  system.dispatch(event(":ui.prompt/choose", { events: [then] }));
  expect(system.effect("hold-keys")).toBeUndefined();
});
