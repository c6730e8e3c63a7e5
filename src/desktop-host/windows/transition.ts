import { type LoopState, type WindowRecord, windowWith, withWindow } from "@desktop-host/loop/loop-state";
import { fieldsOf, type TopicContext, topic } from "@desktop-host/loop/topics";
import { type WindowEvent, windowEvent } from "@desktop-host/loop/window-events";
import { equal, isKeyword, type Keyword } from "@model/data";

type Topic = readonly [kind: Keyword, ...elements: unknown[]];

/** A new window lies this far to the right of the one that asked for it, and below it. */
const OFFSET = 24;

const isTopic = (value: unknown): value is Topic => Array.isArray(value) && isKeyword(value[0]);

/** A draft is written in one window; of anything else there may be several. */
const shows = ({ topic: shown }: WindowRecord, wanted: Topic): boolean =>
  wanted[0] === ":drafts" && shown?.[0] === ":drafts" && shown[1] === wanted[1];

/** What was to follow the transition. Safe: a window's client wrote it, and it goes back to one. */
const eventsIn = (values: readonly unknown[]) =>
  values.filter((value) => Array.isArray(value) && isKeyword(value[0])) as WindowEvent[];

/** Tells a window to go there. The other window was the host's part, and would open a browser's tab now. */
function go(window: WindowRecord, payload: Readonly<Record<string, unknown>>): void {
  const { "new-window?": _, ...transition } = payload;
  // Safe: a window's client wrote the transition, and this goes back to one.
  window.send(windowEvent(":transition", { ...transition, "app-ok?": true } as never));
}

function openWindow(
  context: TopicContext,
  wanted: Topic,
  payload: Readonly<Record<string, unknown>>,
): LoopState {
  const { parts, state, event } = context;
  const place = windowWith(state, event.windowId)?.window.bounds();
  const isPlaced = place?.x !== undefined && place.y !== undefined;
  const { then, dispatch, "url-query": query, "ephemeral-window?": isEphemeral } = payload;
  const opened = parts[":app.system/new-window"]({
    topic: wanted,
    ...(isPlaced && { x: place.x! + OFFSET, y: place.y! + OFFSET }),
    ...(typeof query === "string" && { query }),
    ...(isEphemeral === true && { carried: { "ephemeral-window?": true } }),
  });
  opened.window.focus();
  return { ...state, windows: [...state.windows, { ...opened, waiting: { then, dispatch } }] };
}

const withoutNothing = (fields: Readonly<Record<string, unknown>> = {}) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value !== null));

/** The window that asked goes there itself. */
function goThere(
  { state, parts }: TopicContext,
  sender: WindowRecord,
  wanted: Topic,
  payload: Readonly<Record<string, unknown>>,
): LoopState {
  const menu = { topic: wanted[0] };
  // Most have gone there by themselves, and only tell where they are.
  if (payload["app-ok?"] !== true)
    go(sender, { ...payload, topic: wanted, ...withoutNothing(sender.waiting) });
  parts[":app.system/menu"].rebuild(sender, menu);
  return withWindow(state, sender.id, { topic: wanted, menu, waiting: {} });
}

topic(":transition", (context, sent) => {
  const { state, event } = context;
  const payload = fieldsOf(sent);
  const wanted = payload["topic"];
  if (!isTopic(wanted)) throw new Error("A transition without a topic");
  const sender = windowWith(state, event.windowId);

  // A window that starts or reloads is known to show its topic already, and must get its answer.
  const isThere = payload["app-ok?"] === true || (sender && shows(sender, wanted));
  const isOwn = isThere && payload["new-window?"] !== true;
  const other = isOwn
    ? undefined
    : state.windows.find((window) => window !== sender && shows(window, wanted));
  if (other) {
    if (payload["close-current?"] === true) sender?.window.close();
    other.window.focus();
    // A window that has just opened, or can't stay where it is, as after a login, needs a screen of its own.
    const { "init?": isNew, "force?": isForced } = payload;
    const left =
      sender && (isNew || isForced) ? goThere(context, sender, [":desk"], { "init?": isNew }) : state;
    if (!isForced && !payload["url-query"] && equal(other.topic, wanted)) {
      other.send(...eventsIn([payload["dispatch"], [payload["then"]]].flat()));
      return left;
    }
    go(other, { ...payload, "init?": false });
    return withWindow(left, other.id, { topic: wanted });
  }
  if (payload["new-window?"] === true || !sender) return openWindow(context, wanted, payload);

  return goThere(context, sender, wanted, payload);
});
