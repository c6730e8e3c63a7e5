import { type LoopState, type WindowRecord, windowWith, withWindow } from "@desktop-host/loop/loop-state";
import { fieldsOf, textOf, topic } from "@desktop-host/loop/topics";
import { type WindowEvent, windowEvent } from "@desktop-host/loop/window-events";
import type { DeepLink } from "@desktop-host/start/deep-links";
import { isKeyword } from "@model/data";

const sendAll = (windows: readonly WindowRecord[], events: readonly WindowEvent[]) => {
  for (const window of windows) window.send(...events);
};

topic(":app/ready", (context, payload): LoopState => {
  const { host, parts, state } = context;
  const window = context.window();
  const locale = textOf(payload, "locale");
  if (locale) parts[":app.system/translation"].setLocale(locale.replace(/^:/, ""));
  parts[":app.system/menu"].rebuild(window, window.menu);
  const accountId = textOf(payload, "account-id");
  const isFirst = window.id === parts[":app.system/first-window"].id;
  if (isFirst && state.deeplink) window.send(windowEvent(":app/deeplink", state.deeplink));
  const path = host.store.get("backups.path");
  window.send(
    windowEvent(":app/system-config", {
      "app-store?": host.isAppStore,
      // Once: after a reload it would take what has been written since.
      "reset?": host.isReset && !state.isReady,
      ...(host.osInfo && { "os-info": host.osInfo }),
      theme: host.shell.isDark() ? "night" : "day",
    }),
    windowEvent(":app/after-ready"),
    windowEvent(":backup/path-set", { path: typeof path === "string" ? path : null }),
  );
  return {
    ...withWindow(state, window.id, { isReady: true }),
    isReady: true,
    deeplink: isFirst ? undefined : state.deeplink,
    accountId: accountId ?? state.accountId,
  };
});

topic(":app/changed-locale", (context, payload) => {
  const locale = textOf(payload, "locale");
  if (!locale) return;
  context.parts[":app.system/translation"].setLocale(locale.replace(/^:/, ""));
  const window = context.window();
  if (window.menu) context.parts[":app.system/menu"].rebuild(window, window.menu);
});

topic(":deeplink", ({ state, event }, payload) => {
  if (event.windowId !== undefined) return; // no page has links from outside
  // Safe: the host has read the link itself.
  const link = payload as DeepLink;
  const [earliest] = state.windows;
  if (!state.isReady || !earliest) return { ...state, deeplink: link };
  earliest.send(windowEvent(":app/deeplink", link));
  earliest.window.focus();
  return;
});

topic(":window/focused", (context) => {
  const window = context.window();
  context.parts[":app.system/menu"].rebuild(window, window.menu);
});

topic(":menu/formatting-context", (context, payload) => {
  const { id, menu = {}, ...window } = context.window();
  const kind = fieldsOf(payload)["element-kind"];
  const next = { ...menu, "element-kind": isKeyword(kind) ? kind : null };
  if (next["element-kind"] !== menu["element-kind"]) context.parts[":app.system/menu"].rebuild(window, next);
  return withWindow(context.state, id, { menu: next });
});

topic(":window/close-all-others", ({ state, event }) =>
  sendAll(
    state.windows.filter(({ id }) => id !== event.windowId),
    [windowEvent(":window/close-from-host")],
  ),
);

topic(":windows/broadcast", ({ state }, events) => {
  if (Array.isArray(events)) sendAll(state.windows, events as readonly WindowEvent[]);
});

topic(":renderer/log", ({ state }, value) => sendAll(state.windows, [windowEvent(":app/log", value)]));

topic(":windows/focus", ({ state, event }) => {
  const asker = windowWith(state, event.windowId);
  for (const { window } of asker ? [asker] : state.windows) window.focus();
});

topic(":expand-win", (context) => context.window().window.toggleMaximised());
topic(":console", (context) => context.window().window.toggleTools());
topic(":refresh", (context) => context.window().window.reload());
