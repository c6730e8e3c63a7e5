import { onErrand } from "@client/core/loop/event-loop";
import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { setIn } from "@model/data";
import type { Review } from "@model/reviews/review";
import { expect, test } from "vitest";
import "@features/account/queries";
import "@features/account/settings";
import "./queries";
import "./request-events";

test("half a review request waits for its draft, and one for a re-review doesn't replace it", () => {
  const state = { "current-account": { id: "ada" }, edit: { draft: { id: "first" } } };
  const window = testSystem({ state });
  const kept = () =>
    ["first", "second", "r"].map((id) => window.ask(question(":reviews/unsent-request", id)));
  const write = (context: string) => window.dispatch(event(":doc-menu.review/set-settings", { context }));
  window.dispatch(event(":doc-menu.review/toggle", { "new-review?": true }));
  write("Mind the door");
  window.dispatch(event(":reviews/re-request", { review: { id: "r" } as Review }));
  write("Better now?");
  expect(kept()).toMatchObject([{ context: "Mind the door" }, undefined, { context: "Better now?" }]);

  // Each screen begins with an empty form, but for what is kept.
  const other = testSystem({ state: setIn(window.state, [":edit"], { draft: { id: "second" } }) });
  other.dispatch(event(":doc-menu.review/toggle", { "new-review?": true }));
  other.dispatch(event(":doc-menu.review/toggle", { "close?": true, "clear?": true }));
  expect(other.ask(question(":reviews/unsent-request", "first"))).toMatchObject({
    context: "Mind the door",
  });

  // Nor does a request that arrives late take the words of the next one.
  other.dispatch(event(":doc-menu.review/set-settings", { context: "And this?" }));
  other.dispatch(onErrand(event(":reviews/created", {}), { asked: window.state }));
  expect(["second", "r"].map((id) => other.ask(question(":reviews/unsent-request", id)))).toMatchObject([
    { context: "And this?" },
    undefined,
  ]);
});
