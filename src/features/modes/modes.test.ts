import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById } from "@model/data";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "./drunk/drunk-events";
import "./sprint/sprint-events";

declare module "@client/core/loop/events" {
  interface Events {
    ":test/set-state": PathOperation;
    ":test/edit": readonly DocumentOperation[];
  }
}

handle(":test/set-state", (_, operation) => ({ "apply-ops": [operation] }));
handle(":test/edit", (_, operations) => ({ "document-ops": operations }));
for (const id of [":focus-mode/toggle", ":ai.edits/start", ":ai.edits/start-fork"] as const)
  handle(id, () => {});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pass = (minutes: number) => vi.advanceTimersByTime(minutes * 60_000);

test("a sprint of 10 minutes that is paused for 5 ends at minute 15, and then starts anew", () => {
  const app = testSystem();
  const sprint = () => app.state.edit?.["target-mode"];
  app.dispatch(event(":target-mode/start", { seconds: 600 }));
  pass(2);
  app.dispatch(event(":target-mode/pause"));
  pass(5);
  app.dispatch(event(":target-mode/resume"));
  pass(7.9);
  expect(sprint()?.["paused-at"]).toBeNull();
  pass(0.2);
  expect(sprint()?.["break-offer?"]).toBe(true);
  app.dispatch(event(":target-mode/take-break", { seconds: 300 }));
  app.dispatch(event(":target-mode/resume"));
  expect(sprint()).toMatchObject({ seconds: 600, "paused-at": null, "break-until": null });
});

test("a sprint whose computer has slept past its end is over when that wakes up", () => {
  const app = testSystem();
  app.dispatch(event(":target-mode/start", { seconds: 1500 }));
  pass(10);
  vi.setSystemTime(Date.now() + 60 * 60_000);
  pass(0.1);
  expect(app.state.edit?.["target-mode"]).toMatchObject({ seconds: 0, "break-offer?": true });
});

test("a word sprint counts from the moment that the whole draft is known, and only the writer's own words", () => {
  const line = { id: "a", kind: ":general", content: { t: "Rain." } } as const;
  const app = testSystem({
    state: { document: { paragraphs: dictById([line]), "paragraph-order": [line.id] } },
  });
  function analysed(words: number) {
    const set = { "word-count": words, "total-lines": 9 };
    app.dispatch(event(":test/set-state", { p: [":edit", ":analysis"], set }));
    pass(0.1);
    return app.state.edit?.["target-mode"];
  }
  app.dispatch(event(":target-mode/start", { words: 100 }));
  pass(1);
  expect(analysed(5000)).toMatchObject({ words: 100, "paused-at": null });
  const change = [{ p: 5, i: " Two drops." }];
  app.dispatch(event(":test/edit", [[":change-content", { "paragraph-id": "a", change, "remote?": true }]]));
  expect(analysed(5062)).toMatchObject({ words: 40 });
  expect(analysed(5103)).toMatchObject({ words: 0, "break-offer?": true });
});

test.each([":drunk-mode/exit", ":target-mode/stop"] as const)("%s ends drunk mode with one copy", (id) => {
  const state = {
    "extra-data": { "model?": true },
    "current-account": { settings: { "ai-features?": true } },
  };
  const app = testSystem({ state: state as State });
  app.dispatch(event(":drunk-mode/start"));
  for (const i of "abcdefghij") app.dispatch(event(":drunk-mode/stroke", { i }));
  expect(app.state.edit?.modes?.drunk?.typed?.join("")).toBe("bcdefghij");
  app.dispatch(event(id));
  expect(app.events().filter(([each]) => each === ":ai.edits/start-fork")).toHaveLength(1);
  expect(app.state.edit?.["target-mode"]?.["running?"]).toBe(false);
});
