import { expect, test } from "vitest";
import { testHost } from "../test-host";

test("the first window opens early, and what reaches the host from outside is heard last", () => {
  expect(Object.keys(testHost().parts)).toEqual([
    ":app.system/!can-close",
    ":app.system/events",
    ":app.system/broadcast",
    ":app.system/export",
    ":app.system/new-window",
    ":app.system/first-window",
    ":app.system/translation",
    ":app.system/updates",
    ":app.system/menu",
    ":app.system/spellchecker",
    ":app.system/video-viewer",
    ":app.system/event-loop",
    ":app.system/main-dispatch",
  ]);
});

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
