import { expect, test } from "vitest";
import { testHost } from "../test-host";

test("an unknown topic is told to the window that sent it, and the host goes on", async () => {
  const { say, events, shell } = testHost();
  await say([":no/such-topic"]);
  expect(events()).toMatchObject([
    [":app/error", { error: { message: "No matching clause: :no/such-topic" } }],
  ]);
  await say([":windows/focus"]);
  expect(shell.windows[0]!.done).toEqual(["focus"]);
});

test("a window closes once its client has answered", async () => {
  const { say, shell, settle, parts } = testHost();
  const window = shell.windows[0]!;
  window.close();
  await settle();
  expect([window.isClosed(), window.sent]).toEqual([false, [["will-quit"]]]);
  await say([":window/close"]);
  expect(window.isClosed()).toBe(true);
  expect(parts[":app.system/event-loop"].state().windows).toEqual([]);
});
