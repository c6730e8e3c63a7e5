import { event } from "@client/core/loop/events";
import { carriedEditState } from "@client/core/state/carried-state";
import { testSystem } from "@client/core/test-system";
import { expect, test } from "vitest";
import "@client/shell/sidebar/sidebar-events";
import "./TranslationPanel";
import "./translation-events";

test("the mode that the sidebar has brought along from another draft can be closed", () => {
  const draft = testSystem({ state: {} });
  draft.dispatch(event(":translation-mode/toggle", {}));
  const next = testSystem({ state: { edit: carriedEditState(draft.state) } });
  const mode = () => next.state.edit?.["sidebar-right"]?.mode;
  expect(mode()).toBe(":translation-mode");
  next.dispatch(event(":translation-mode/toggle", { "close?": true }));
  expect(mode()).toBeNull();
});
