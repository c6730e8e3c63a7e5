import type { HostEvent } from "@desktop-host/loop/host-events";
import type { WindowRecord } from "@desktop-host/loop/loop-state";
import { fieldsOf } from "@desktop-host/loop/topics";
import type { Bounds, ShellWindow } from "@desktop-host/shell/shell";
import { component } from "@desktop-host/start/components";
import type { Host } from "@desktop-host/start/host";
import { encode, type Keyword } from "@model/data";
import { receivedMessage } from "./messages";

type NewWindow = {
  readonly topic?: readonly unknown[];
  readonly x?: number;
  readonly y?: number;
  /** Part of the page's address, such as "?view=board". */
  readonly query?: string;
  /** Fields of a transition that the new window's client goes on with. */
  readonly carried?: Readonly<Record<string, unknown>>;
};

declare module "@desktop-host/start/components" {
  interface Components {
    /** The windows that may close without asking their client. */
    readonly ":app.system/!can-close": Set<number>;
    readonly ":app.system/new-window": (options?: NewWindow) => WindowRecord;
    readonly ":app.system/first-window": WindowRecord;
  }
}

component(":app.system/!can-close", { start: () => new Set<number>() });

const defaultSize: Bounds = { width: 1200, height: 800 };

const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);

/** The place of the window that was last asked to close. */
function storedBounds({ store }: Host): Bounds {
  const { x, y, width, height } = fieldsOf(store.get("winBounds"));
  if (!isNumber(width) || !isNumber(height)) return defaultSize;
  return { width, height, ...(isNumber(x) && isNumber(y) ? { x, y } : {}) };
}

function fragmentOf({ topic, carried }: NewWindow): string {
  return topic ? encode({ topic, ...carried }) : "";
}

component(":app.system/new-window", {
  uses: [":app.system/!can-close", ":app.system/events"],
  start: (parts, host) => {
    host.log.info("booting :app.system/new-window");
    const canClose = parts[":app.system/!can-close"];
    const put = (windowId: number, payload: HostEvent["payload"]) =>
      parts[":app.system/events"].put({ windowId, payload });

    return (options = {}) => {
      let lastHeard = 0;
      const { topic, x, y } = options;
      host.log.info("opening new window", topic?.[0] ?? "");
      const stored = storedBounds(host);
      const window: ShellWindow = host.shell.openWindow({
        bounds: x === undefined || y === undefined ? stored : { ...stored, x, y },
        query: options.query ?? "",
        fragment: fragmentOf(options),
        listeners: {
          message(text) {
            lastHeard = Date.now();
            const payload = receivedMessage(text);
            if (payload) put(window.id, payload);
            else host.log.warn("A message that is none was dropped");
          },
          focused() {
            put(window.id, [":window/focused"]);
            window.send("focused");
          },
          blurred: () => window.send("blured"),
          mayClose() {
            host.store.set("winBounds", window.bounds());
            if (canClose.has(window.id)) return true;
            put(window.id, [":window/close-requested"]);
            return false;
          },
          closed: () => put(window.id, [":window/closed"]),
          crashed: () => put(window.id, [":window/crashed"]),
          hangs: () => put(window.id, [":window/hangs"]),
          loading: () => put(window.id, [":window/loading"]),
        },
      });
      host.log.info("new window opened", window.id);
      return {
        id: window.id,
        window,
        lastHeard: () => lastHeard,
        send: (...events) => window.send("app-dispatch", encode(events)),
        ...(topic ? { topic, menu: { topic: topic[0] as Keyword } } : {}),
      };
    };
  },
});

component(":app.system/first-window", {
  uses: [":app.system/new-window"],
  start: (parts) => parts[":app.system/new-window"](),
});
