import { event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import { setAt } from "@client/core/state/set-at";
import { testSystem } from "@client/core/test-system";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { watchDelivery } from "./health";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// The first edit is at 0; times are milliseconds after it.
test.each([
  ["the first edit", { acked: -500, sent: 0 }, 2000],
  ["the last acknowledgement", { acked: 300, sent: 0 }, 2300],
  ["an edit that ends a pause", { acked: 10, sent: 1990 }, 3990],
])("work is stored when the service has been silent for two seconds after %s", (_, { acked, sent }, due) => {
  const start = Date.now();
  const at = (time: number) => new Date(start + time);
  const system = testSystem({
    now: () => Date.now(),
    state: {
      topic: [":drafts", "d1"],
      outbox: { "in-flight": {}, "acked-at": at(acked) },
      edit: { outbox: { "in-flight-since": at(sent) } },
    } as never,
  });
  const isStored = () => system.events().some(([id]) => id === ":db.wip/init");
  setTimeout(() => system.dispatch(event(":sync/store-if-slow", { since: at(0) })), 2000);
  vi.advanceTimersByTime(due - 1);
  expect(isStored()).toBe(false);
  vi.advanceTimersByTime(1);
  expect(isStored()).toBe(true);
});

test("an edit that nobody acknowledges is noticed behind one that was", () => {
  const at = (time: number) => new Date(Date.now() + time);
  const system = testSystem({
    now: () => Date.now(),
    state: {
      topic: [":drafts", "d1"],
      "env-info": { channel: { "connected?": true } },
      outbox: { "in-flight": {}, "acked-at": at(10_000) },
      edit: { "change-content-checkpoint": { id: "c", "acked-at": null } },
    } as never,
  });
  setTimeout(() => system.dispatch(event(":sync-checkpoint", { id: "c", due: at(0) })), 30_000);
  vi.advanceTimersByTime(59_999);
  expect(system.effects).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(system.effects).toEqual([["connect", true]]);
});

test.each([
  ["an edit that arrives doesn't count as lost", true, []],
  ["one that doesn't arrive is noticed", false, [["connect", true]]],
])("when the clock is set back, %s", (_, arrives, expected) => {
  const { system, effects } = testSystem({
    now: () => Date.now(),
    state: {
      topic: [":drafts", "d1"],
      "env-info": { channel: { "connected?": true } },
      outbox: { "in-flight": {}, "acked-at": new Date() },
      edit: { wip: { "persisted?": true } },
    } as never,
  });
  vi.advanceTimersByTime(1000);
  watchDelivery(system);
  vi.setSystemTime(Date.now() - 3_600_000);
  if (arrives) applyToState(system, [setAt([":outbox", ":acked-at"], new Date())]);
  vi.advanceTimersByTime(30_000);
  expect(effects).toEqual(expected);
});
