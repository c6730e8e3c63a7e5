import type { AppMenu } from "@model/desktop/app-menu";
import { expect, test } from "vitest";
import { heardLaunch } from "../start/main-dispatch";
import { settingsInMemory } from "../start/settings-store";
import { testHost } from "../test-host";

const ready = [":app/ready", { locale: ":en", "account-id": "a1" }] as const;
const draft = (id: string) => [":drafts", id];

/** The events that a window got, without those that every window gets. */
const asked = (host: ReturnType<typeof testHost>, index = 0) =>
  host.events(index).filter(([id]) => [":transition", ":app/deeplink", ":app/error"].includes(id));

test("a window closes once its client has answered, and its place is kept", async () => {
  const store = settingsInMemory({ winBounds: { width: 900, height: 700 } });
  const { say, shell, settle, parts } = testHost({ store });
  const window = shell.windows[0]!;
  expect(window.options.bounds).toEqual({ width: 900, height: 700 });
  await say(ready);
  window.moveTo({ x: 5, y: 6, width: 800, height: 600 });
  window.close();
  await settle();
  expect([window.isClosed(), window.sent.at(-1)]).toEqual([false, ["will-quit"]]);
  expect(store.get("winBounds")).toEqual({ x: 5, y: 6, width: 800, height: 600 });
  await say([":window/close"]);
  expect(window.isClosed()).toBe(true);
  expect(parts[":app.system/event-loop"].state().windows).toEqual([]);
});

test.each([
  ["has not started", () => {}],
  ["has crashed", (host: ReturnType<typeof testHost>) => host.shell.windows[0]!.options.listeners.crashed()],
])("a window whose page %s closes at once", async (_, happen) => {
  const host = testHost();
  if (happen.length > 0) await host.say(ready);
  happen(host);
  await host.settle();
  host.shell.windows[0]!.close();
  await host.settle();
  expect(host.shell.windows[0]!.isClosed()).toBe(true);
});

test("a window whose page hangs is closed when its writer wants that", async () => {
  const { say, settle, shell } = testHost();
  const [window] = shell.windows;
  await say(ready);
  for (const choice of [0, 1]) {
    shell.answers.push(choice);
    expect(window!.isClosed()).toBe(false);
    // The second notice comes while the question is open.
    for (const _ of [1, 2]) window!.options.listeners.hangs();
    await settle();
  }
  // It may have come to itself.
  expect([window!.isClosed(), window!.sent.at(-1)]).toEqual([false, ["will-quit"]]);
  await expect.poll(() => window!.isClosed()).toBe(true);
  expect(shell.asked.filter(([name]) => name === "ask")).toHaveLength(2);
});

test("a crashed page is loaded again, but not for ever", async () => {
  const { say, settle, shell } = testHost();
  const [window] = shell.windows;
  await say(ready);
  for (const _ of [1, 2]) {
    window!.options.listeners.crashed();
    await settle();
  }
  expect(window!.done).toEqual(["reload"]);
});

test("a link waits for the first window, and a later one takes its place", async () => {
  const host = testHost({ args: ["--dev", "plumetta://drafts/1"] });
  heardLaunch(host.parts[":app.system/events"], ["plumetta://drafts/2/"]);
  await host.say(ready);
  expect(asked(host)).toEqual([[":app/deeplink", { path: "drafts/2", params: null }]]);
  heardLaunch(host.parts[":app.system/events"], ["plumetta://drafts/3"]);
  await host.settle();
  expect(asked(host).at(-1)).toEqual([":app/deeplink", { path: "drafts/3", params: null }]);
  expect(host.shell.windows[0]!.done).toContain("focus");
});

test("a new window lies beside the one that asked and gets what was to follow", async () => {
  const host = testHost();
  await host.say(ready);
  host.shell.windows[0]!.moveTo({ x: 100, y: 50, width: 800, height: 600 });
  const then = [":no-op"];
  await host.say([
    ":transition",
    { topic: draft("d1"), "new-window?": true, then, "url-query": "?view=board" },
  ]);
  const { bounds, query } = host.shell.windows[1]!.options;
  expect([bounds, query]).toEqual([{ x: 124, y: 74, width: 1200, height: 800 }, "?view=board"]);
  await host.say([":transition", { topic: draft("d1"), "init?": true }], 1);
  expect(asked(host, 1)).toEqual([
    [":transition", { topic: draft("d1"), "init?": true, "app-ok?": true, then }],
  ]);
});

test("a draft that another window shows comes forward there; after a reload a window finds itself", async () => {
  const host = testHost();
  await host.say([":transition", { topic: draft("d1") }]);
  await host.say([":transition", { topic: [":desk"], "new-window?": true }]);
  await host.say([":transition", { topic: draft("d1"), "close-current?": true }], 1);
  expect(asked(host)).toHaveLength(1);
  expect([host.shell.windows[0]!.done, asked(host, 1)]).toEqual([["focus"], []]);
  expect(host.shell.windows[1]!.isClosed()).toBe(true);

  await host.say([":transition", { topic: draft("d1"), "init?": true }]);
  expect(asked(host).at(-1)).toEqual([":transition", { topic: draft("d1"), "init?": true, "app-ok?": true }]);
});

test("a draft opens elsewhere once the window that showed it has been signed out", async () => {
  const host = testHost();
  await host.say([":transition", { topic: draft("d1") }]);
  await host.say([":transition", { topic: [":desk"], "new-window?": true }]);
  await host.say([":transition", { topic: [":login"], "app-ok?": true }]);
  await host.say([":transition", { topic: draft("d1") }], 1);
  expect([asked(host).length, asked(host, 1)]).toEqual([
    1,
    [[":transition", { topic: draft("d1"), "app-ok?": true }]],
  ]);
});

test("a window that signs in for a draft that another one shows has the desk", async () => {
  const host = testHost();
  await host.say([":transition", { topic: [":login"], "app-ok?": true }]);
  await host.say([":transition", { topic: draft("d1"), "new-window?": true }]);
  await host.say([":transition", { topic: draft("d1"), "force?": true }]);
  expect(asked(host)).toEqual([[":transition", { topic: [":desk"], "app-ok?": true }]]);
  expect(host.shell.windows[1]!.done).toContain("focus");
});

test("a second window that is wanted for the same draft shows it too", async () => {
  const host = testHost();
  await host.say([":transition", { topic: draft("d1") }]);
  await host.say([":transition", { topic: draft("d1"), "new-window?": true, "url-query": "?view=board" }]);
  await host.say([":transition", { topic: draft("d1"), "init?": true }], 1);
  expect(asked(host, 1)).toEqual([[":transition", { topic: draft("d1"), "init?": true, "app-ok?": true }]]);
});

test("only links of the web and of mail are opened", async () => {
  const { say, shell } = testHost();
  for (const href of [
    "file:///etc/passwd",
    "javascript:1",
    "https://a.example/?b",
    "mailto:a@b.example",
    "x",
  ])
    await say([":app/open-link", { href }]);
  expect(shell.asked.filter(([name]) => name === "openAddress")).toEqual([
    ["openAddress", "https://a.example/?b"],
    ["openAddress", "mailto:a@b.example"],
  ]);
});

test("the theme follows the writer's choice, and every window hears of a change", async () => {
  const host = testHost();
  await host.say([":settings/display-mode", { mode: "day", "source-mode": "system" }]);
  await host.say([":settings/display-mode", { mode: "sepia", "source-mode": "sepia" }]);
  expect(host.shell.asked.at(-1)).toEqual(["setTheme", "system"]);
  expect(asked(host)).toMatchObject([[":app/error", { error: { message: "No matching clause: sepia" } }]]);
  host.shell.makeDark(true);
  await host.settle();
  expect(host.events().at(-1)).toEqual([":app/theme-changed", { theme: "night" }]);
});

test("the menu follows what the window shows", async () => {
  const host = testHost();
  const menus = () => (host.events().at(-1)![1] as { menu: AppMenu }).menu.map(({ label }) => label);
  await host.say([":window/focused"]);
  expect(menus()).toEqual(["File", "Edit", "Window", "Help"]);
  await host.say([":transition", { topic: draft("d1") }]);
  expect(menus()).toEqual(["File", "Edit", "View", "Format", "Document", "Window", "Help"]);
  await host.say([":menu/formatting-context", { "element-kind": ":list" }]);
  const sent = host.events().length;
  await host.say([":menu/formatting-context", { "element-kind": ":list" }]);
  expect(host.events()).toHaveLength(sent);
});

test("a reset is asked for once, so that a reload takes no newer words", async () => {
  const { say, events } = testHost({ isReset: true });
  await say(ready);
  await say([":window/loading"]);
  await say(ready);
  const configs = events().filter(([id]) => id === ":app/system-config");
  expect(configs).toMatchObject([
    [":app/system-config", { "reset?": true }],
    [":app/system-config", { "reset?": false }],
  ]);
});
