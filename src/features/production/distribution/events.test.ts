import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { getIn } from "@model/data";
import { expect, test } from "vitest";
import "./events";

test.each([
  ["whoever has closed the window hears that all mails have gone", false, [], [":success"]],
  ["the open window shows it by itself", true, [], []],
  ["a refused address is told in any case", false, ["jon@example.com"], [":warn"]],
])("%s", (_, isOpen, failed, told) => {
  const system = testSystem({ state: { edit: { distribution: { "open?": isOpen } } } as State });
  system.dispatch(event(":production.distro/sent", { "distro-id": "one", failed }));
  const kinds = system
    .events()
    .flatMap(([id, notice]) => (id === ":notifications/show" ? [getIn(notice, [":kind"])] : []));
  expect(kinds).toEqual(told);
});
