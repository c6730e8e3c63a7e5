// A window closes in two steps, so that its client can store and send what the writer has just typed: the first
// try only tells the client, and its answer lets the second one through.

import { setTimeout } from "node:timers/promises";
import { type LoopState, type WindowRecord, windowWith, withWindow } from "@desktop-host/loop/loop-state";
import { fieldsOf, type TopicContext, topic } from "@desktop-host/loop/topics";
import type { ShellWindow } from "@desktop-host/shell/shell";
import { reportCrash } from "@desktop-host/start/crash-reports";

const PATIENCE_MS = 15_000;
const LAST_CHANCE_MS = 1500;

/** Closes a window for good. */
function closeNow({ parts, state }: TopicContext, id: number): void {
  parts[":app.system/!can-close"].add(id);
  windowWith(state, id)?.window.close();
}

topic(":window/close-requested", (context) => {
  const { id, window, isReady } = context.window();
  // Nobody would answer, and there is nothing yet to be lost.
  if (!isReady) return closeNow(context, id);
  window.send("will-quit");
  const asked = Date.now();
  const check = () =>
    context.parts[":app.system/events"].put({ payload: [":window/close-unanswered", { id, asked }] });
  void setTimeout(PATIENCE_MS, undefined, { ref: false }).then(check);
});

/** Those about which the writer is being asked. */
const inQuestion = new WeakSet<ShellWindow>();

function askToClose({ host, parts, inBackground }: TopicContext, { id, window }: WindowRecord): void {
  if (inQuestion.has(window)) return;
  inQuestion.add(window);
  inBackground(async () => {
    const question = host.shell.dialogs.ask({
      title: host.appName,
      message: "The window does not respond. What you typed in the last seconds may be lost if you close it.",
      buttons: ["Wait", "Close anyway"],
    });
    const choice = await question.finally(() => inQuestion.delete(window));
    if (choice !== 1) return;
    // A page that has come to itself meanwhile keeps its last words and closes by itself.
    window.send("will-quit");
    await setTimeout(LAST_CHANCE_MS);
    parts[":app.system/!can-close"].add(id);
    window.close();
  });
}

topic(":window/close-unanswered", (context, payload) => {
  const { id, asked } = fieldsOf(payload);
  const window = context.state.windows.find((each) => each.id === id);
  if (context.event.windowId !== undefined || !window || window.lastHeard() >= Number(asked)) return;
  askToClose(context, window);
});

topic(":window/hangs", (context) => askToClose(context, context.window()));

topic(":window/close", (context) => closeNow(context, context.window().id));

topic(":window/closed", ({ state, parts, event }): LoopState => {
  parts[":app.system/!can-close"].delete(event.windowId!);
  return { ...state, windows: state.windows.filter(({ id }) => id !== event.windowId) };
});

topic(":window/loading", (context) => withWindow(context.state, context.window().id, { isReady: false }));

/** A page that crashes again so soon would do so for ever. */
const RETRY_MS = 30_000;

topic(":window/crashed", (context) => {
  const { host, state } = context;
  const { id, window, crashedAt = 0 } = context.window();
  host.log.error("A window's page has crashed");
  void reportCrash(host, { message: "A window's page has crashed", account_id: state.accountId });
  const now = Date.now();
  // What the writer typed is stored, so the window simply comes back.
  if (now - crashedAt > RETRY_MS) window.reload();
  return withWindow(state, id, { isReady: false, crashedAt: now });
});
