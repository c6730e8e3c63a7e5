import { type LoopState, type WindowRecord, windowWith } from "@desktop-host/loop/loop-state";
import { topic } from "@desktop-host/loop/topics";
import type { WindowEvent } from "@desktop-host/loop/window-events";

const sendAll = (windows: readonly WindowRecord[], events: readonly WindowEvent[]) => {
  for (const window of windows) window.send(...events);
};

topic(":windows/broadcast", ({ state }, events) => {
  if (Array.isArray(events)) sendAll(state.windows, events as readonly WindowEvent[]);
});

topic(":windows/focus", ({ state, event }) => {
  const asker = windowWith(state, event.windowId);
  for (const { window } of asker ? [asker] : state.windows) window.focus();
});

topic(":window/close-requested", (context) => context.window().window.send("will-quit"));

topic(":window/close", (context) => {
  const { id, window } = context.window();
  context.parts[":app.system/!can-close"].add(id);
  window.close();
});

topic(":window/closed", ({ state, parts, event }): LoopState => {
  parts[":app.system/!can-close"].delete(event.windowId!);
  return { ...state, windows: state.windows.filter(({ id }) => id !== event.windowId) };
});
