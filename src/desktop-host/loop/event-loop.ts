import { type Components, component } from "@desktop-host/start/components";
import type { Host } from "@desktop-host/start/host";
import { equal } from "@model/data";
import { errorEvent, type HostEvent } from "./host-events";
import { type LoopState, windowWith } from "./loop-state";
import { type TopicContext, topicHandler } from "./topics";
import { windowEvent } from "./window-events";

declare module "@desktop-host/start/components" {
  interface Components {
    /** For the host's tests. */
    readonly ":app.system/event-loop": { state(): LoopState };
  }
}

function contextOf(host: Host, parts: Components, state: LoopState, event: HostEvent): TopicContext {
  const asker = windowWith(state, event.windowId);
  const reply: TopicContext["reply"] = (...events) =>
    asker ? asker.send(...events) : parts[":app.system/broadcast"](events);
  return {
    host,
    parts,
    state,
    event,
    reply,
    window() {
      if (!asker) throw new Error(`${event.payload[0]} needs a window, and this one is closed`);
      return asker;
    },
    inBackground(work) {
      work().catch((error: unknown) => {
        host.log.error(event.payload[0], error);
        reply(errorEvent(error, [event.payload[0]]));
      });
    },
  };
}

const draftsBeside = ({ windows }: LoopState, own: number) =>
  windows.flatMap(({ id, topic }) => (id !== own && topic?.[0] === ":drafts" ? [String(topic[1])] : []));

/** Windows change their screens by themselves, but for drafts that another one shows. */
function tellOfDrafts(before: LoopState, now: LoopState): void {
  for (const { id, isReady, send } of now.windows) {
    const ids = draftsBeside(now, id);
    const known = windowWith(before, id)?.isReady ? draftsBeside(before, id) : [];
    if (isReady && !equal(ids, known)) send(windowEvent(":transition/drafts-elsewhere", { ids }));
  }
}

/** One event after the other; an error is told to the window that asked, and the loop goes on. */
function startLoop(parts: Components, host: Host): { state(): LoopState } {
  let state: LoopState = { windows: [parts[":app.system/first-window"]], isReady: false };
  parts[":app.system/events"].handOn((event) => {
    const [name, payload] = event.payload;
    host.log[name === ":spellcheck" ? "debug" : "info"](name);
    const context = contextOf(host, parts, state, event);
    try {
      const handler = topicHandler(name);
      if (!handler) throw new Error(`No matching clause: ${name}`);
      const before = state;
      state = handler(context, payload) ?? state;
      tellOfDrafts(before, state);
    } catch (error) {
      host.log.error(name, error);
      context.reply(errorEvent(error, [name]));
    }
  });
  return { state: () => state };
}

component(":app.system/event-loop", {
  uses: [":app.system/events", ":app.system/broadcast", ":app.system/new-window", ":app.system/first-window"],
  after: [
    ":app.system/!can-close",
    ":app.system/export",
    ":app.system/translation",
    ":app.system/spellchecker",
    ":app.system/updates",
    ":app.system/menu",
    ":app.system/video-viewer",
  ],
  start(parts, host) {
    host.log.info("booting :app.system/event-loop");
    // Safe: topics are handled after the start, when all components are there.
    return startLoop(parts as Components, host);
  },
});
