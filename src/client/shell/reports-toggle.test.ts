import { event } from "@client/core/loop/events";
import { expect, test } from "vitest";
import "@client/core/records/remote-data";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, getIn } from "@model/data";
import "@client/ui/overlays/main-modal-events";
import "./reports-toggle";

test("the reports of a bible open in the main modal and ask for its whole project", () => {
  const state = {
    edit: { "bible?": true, draft: { "script-id": "bible" } },
    scripts: dict([["bible", { "project-id": "saltmarsh" }]]),
  };
  const window = testSystem({ state: state as unknown as State });
  const modal = () => getIn(window.state, [":desk/state", ":main-modal"]);
  window.dispatch(event(":reports/toggle", { tab: ":cast-report" }));
  expect(modal()).toMatchObject({ component: ":reports", "open?": true });
  expect(window.effect("http")).toMatchObject({ params: { query: [":reports/bible", "saltmarsh"] } });
  window.dispatch(event(":reports/toggle", { "open?": false }));
  expect(modal()).toEqual({ "open?": false });
});
