import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { expect, test } from "vitest";
import "./prompt";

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
