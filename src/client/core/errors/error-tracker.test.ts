import { print } from "@model/data";
import { expect, test } from "vitest";
import type { AppEvent } from "../loop/events";
import { beforeSend, type ErrorProperties } from "./error-client";
import { openErrorTracker, trimBreadcrumbs } from "./error-tracker";

const eventOf = (length: number): AppEvent => {
  const empty = print([":typed", ""]).length;
  return [":typed", "x".repeat(length - empty)] as unknown as AppEvent;
};

test("a trail keeps the newest events that fit and names the long ones", () => {
  const trail = trimBreadcrumbs([eventOf(20_000), ...Array.from({ length: 64 }, () => eventOf(1000))]);
  expect(trail).toHaveLength(65);
  expect(trail.at(-1)).toEqual([":typed", ":editor.system.error-tracker/elided"]);
  expect(trimBreadcrumbs(Array.from({ length: 100 }, () => eventOf(1000)))).toHaveLength(65);
});

function tracker(key = "k") {
  const sent: [unknown, ErrorProperties][] = [];
  const identified: string[] = [];
  let id: string | undefined;
  const client = {
    capture: (error: unknown, properties: ErrorProperties) => void sent.push([error, properties]),
    distinctId: () => id,
    identify(next: string) {
      identified.push(next);
      id = next;
    },
  };
  const open = openErrorTracker({
    app: "plumetta",
    environment: "prod",
    version: "1",
    account: null,
    breadcrumbs: () => [],
    openClient: () => (key ? client : undefined),
  });
  return { ...open, sent, identified };
}

test.each([
  ["without a severity", {}, { level: "error", kest_capture_source: "explicit", kest_unhandled: false }],
  [
    "with its own",
    { severity: "warning" as const, "error-msg": "x-y" },
    { level: "warning", error_msg: "x-y" },
  ],
  ["of the page", { "window-error?": true }, { kest_capture_source: "window.onerror", kest_unhandled: true }],
  [
    "of a promise",
    { "error-msg": "promise--unhandled-rejection" },
    { kest_capture_source: "unhandledrejection", kest_unhandled: true },
  ],
])("a report %s", (_, data, expected) => {
  const { report, sent } = tracker();
  report(new Error("broken"), data);
  expect(sent[0]?.[1]).toMatchObject(expected);
  expect(sent[0]?.[1]).not.toHaveProperty("error-msg");
});

test("what a caller adds to a report loses its secrets", () => {
  const { report, sent } = tracker();
  report(new Error("broken"), { topic: [":collaborate", "sesame"], form: { password: "sesame" } });
  expect(JSON.stringify(sent)).toContain(":collaborate");
  expect(JSON.stringify(sent)).not.toContain("sesame");
});

test("an account is identified once; without a client nothing is sent", () => {
  const { identify, identified } = tracker();
  identify({ id: "a1" });
  identify({ id: "a1" });
  expect(identified).toEqual(["a1"]);
  const silent = tracker("");
  silent.report(new Error("broken"));
  expect(silent.sent).toEqual([]);
});

test("addresses never leave, nor does anything but exceptions", () => {
  const event = {
    event: "$exception",
    properties: {
      $current_url: "/invite/secret",
      kest_unhandled: true,
      kest_capture_source: "unhandledrejection",
    },
    exceptions: [{ type: "Error", value: "broken" }],
  };
  expect(beforeSend(event)).toMatchObject({
    exceptions: [{ mechanism: { handled: false, type: "onunhandledrejection" } }],
  });
  expect(beforeSend(event)?.properties).not.toHaveProperty("$current_url");
  expect(beforeSend({ ...event, event: "$pageview" })).toBeNull();
});
