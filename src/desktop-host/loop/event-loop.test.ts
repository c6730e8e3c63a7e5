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

test("what is no message is dropped", async () => {
  const { shell, settle, events } = testHost();
  for (const text of ["", "{", '"~:app/ready"', "[1]"]) shell.windows[0]!.options.listeners.message(text);
  await settle();
  expect(events()).toEqual([]);
});
