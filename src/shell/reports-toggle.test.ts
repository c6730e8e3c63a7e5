import { expect, test } from "vitest";
import { event } from "../core/events";
import "../core/remote-data";
import type { State } from "../core/state";
import { testSystem } from "../core/test-system";
import { dict, getIn } from "../data";
import "../ui/main-modal-events";
import "./reports-toggle";

test("the reports of a bible open in the main modal and ask for its whole project", () => {
  const state = {
    edit: { "bible?": true, draft: { "script-id": "bible" } },
    scripts: dict([["bible", { "project-id": "saltmarsh" }]]),
  };
  const window = testSystem({ state: state as unknown as State });
  const modal = () => getIn(window.state, [":desk/state", ":main-modal"]);
  window.dispatch(event(":reports/toggle", { tab: ":cast" }));
  expect(modal()).toMatchObject({ component: ":reports", "open?": true });
  expect(window.effect("http")).toMatchObject({ params: { query: [":reports/bible", "saltmarsh"] } });
  window.dispatch(event(":reports/toggle", { "open?": false }));
  expect(modal()).toEqual({ "open?": false });
});
