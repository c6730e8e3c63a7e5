import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { entries } from "@model/data";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "./notices";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function notices() {
  const client = testSystem();
  const shown = () =>
    Array.from(entries(client.state.edit?.notifications), ([, { message }]) => message).sort();
  return { client, shown };
}

test("notices go after their time, except those that were pointed at or have none", () => {
  const { client, shown } = notices();
  client.dispatch(
    event(":notifications/show", { "notification-id": ":read", message: "read", "disappear-after": 3000 }),
  );
  client.dispatch(event(":notifications/flash", { message: "short" }));
  client.dispatch(
    event(":notifications/flash", {
      "notification-id": [":work", 1],
      message: "work",
      "disappear-after": null,
    }),
  );
  client.dispatch(event(":notifications/cancel-disappear", { "notification-id": ":read" }));
  expect(shown()).toEqual(["read", "short", "work"]);
  vi.advanceTimersByTime(4000);
  expect(shown()).toEqual(["read", "work"]);
  client.dispatch(event(":notifications/dismiss", { "notification-id": ":read", "force?": true }));
  client.dispatch(event(":notifications/show", { "notification-id": [":work", 1], message: "done" }));
  expect(shown()).toEqual(["done"]);
});

test("a notice that takes another one's place stays for its whole time", () => {
  const { client, shown } = notices();
  const show = (message: string) =>
    client.dispatch(
      event(":notifications/show", { "notification-id": ":ai", message, "disappear-after": 3000 }),
    );
  show("first");
  vi.advanceTimersByTime(2000);
  show("second");
  vi.advanceTimersByTime(2000);
  expect(shown()).toEqual(["second"]);
  vi.advanceTimersByTime(1000);
  expect(shown()).toEqual([]);
});

test("a message that comes again is shown once, but each question by itself", () => {
  const { client, shown } = notices();
  const button = { label: "Undo", event: event(":undo") };
  for (const notice of [{ message: "No" }, { message: "Gone", button }])
    for (const _ of [1, 2]) client.dispatch(event(":notifications/show", notice));
  expect(shown()).toEqual(["Gone", "Gone", "No"]);
});

test("a notice is reported by its title, unless the report has a name of its own", () => {
  const { client } = notices();
  client.dispatch(event(":notifications/show", { title: "T", message: "M", "report?": true }));
  expect(client.effect("error-tracker")).toEqual({ "error-msg": "T", severity: "warning" });
  client.dispatch(event(":notifications/show", { title: "T", report: { "error-msg": "save--failed" } }));
  expect(client.effect("error-tracker")).toMatchObject({ "error-msg": "save--failed" });
});

test("what offers something in a hidden window is still there when its reader is back", () => {
  const client = testSystem({ state: { "env-info": { window: { "hidden?": true } } } as never });
  const button = { label: "Download", event: event(":undo") };
  for (const more of [{ button }, {}])
    client.dispatch(event(":notifications/show", { message: "Ready", "disappear-after": 3000, ...more }));
  vi.advanceTimersByTime(4000);
  expect([...entries(client.state.edit?.notifications)]).toMatchObject([[expect.anything(), { button }]]);
});
