import { getIn } from "@model/data";
import { component } from "../loop/components";
import type { Effects } from "../loop/effects";
import { event, handle } from "../loop/events";
import { mergeEffects } from "../loop/merge-effects";
import { setAt } from "../state/set-at";
import type { State } from "../state/state";

declare module "../loop/components" {
  interface Components {
    readonly ":editor.system/window-dimensions": null;
    /** Tells this run of the client from others. */
    readonly ":session-id": string;
  }
}

declare module "../loop/events" {
  interface Events {
    ":no-op": unknown;
    ":window/resized": { readonly dimensions: readonly [width: number, height: number] };
    /** The page came into sight or went out of it. */
    ":window/focus-changed": { readonly "hidden?": boolean };
    /** The writer types here, perhaps beside another window of the same draft. */
    ":window/typed-in": null;
    ":window/focused": null;
    ":window/blurred": null;
    ":window/mouse-left": null;
    ":keyboard/meta-held": null;
    ":catch-up/dismiss": null;
    ":edit/touch": null;
  }
}

declare module "../state/state" {
  interface EditState {
    /** This window speaks for the draft among the windows that show it. */
    readonly "leader?"?: boolean;
    /** When the writer last did something here that was no edit. */
    readonly "last-touched-at"?: Date;
  }
  interface EnvInfo {
    readonly window?: {
      /** Width and height in pixels. */
      readonly dimensions?: readonly [width: number, height: number];
      readonly "narrow?"?: boolean;
      readonly "hidden?"?: boolean;
    };
    readonly channel?: {
      readonly "connected?"?: boolean;
      readonly "check-ran?"?: boolean;
    };
  }
}

component(":session-id", { start: (_, platform) => platform.newId(), resume: (previous) => previous });

component(":editor.system/window-dimensions", {
  uses: [":main-events"],
  after: [":dispatcher"],
  start(parts, { window }) {
    const { document } = window;
    const { put } = parts[":main-events"];
    const resized = () =>
      put(event(":window/resized", { dimensions: [window.innerWidth, window.innerHeight] }));
    const seen = () => put(event(":window/focus-changed", { "hidden?": document.hidden }));
    resized();
    seen();
    window.addEventListener("resize", resized);
    window.addEventListener("orientationchange", resized);
    document.addEventListener("visibilitychange", seen);
    // On the root element the event doesn't come for each element inside.
    document.documentElement.addEventListener("mouseleave", () => {
      // Who writes in the sidebar that this closes goes on there.
      if (!document.activeElement?.matches("#sidebar :read-write")) put(event(":window/mouse-left"));
    });
    return null;
  },
  resume: () => null,
});

handle(":no-op", () => {});
handle(":keyboard/meta-held", () => {});

const lead = ({ topic }: State): Effects =>
  topic?.[0] === ":drafts"
    ? {
        "apply-ops": [setAt([":edit", ":leader?"], true)],
        "broadcast/lead-draft": { "draft-id": topic[1] },
      }
    : {};

handle(":window/typed-in", ({ state }) => lead(state));
handle(":window/focus-changed", ({ state }, { "hidden?": isHidden }) =>
  mergeEffects(
    { "apply-ops": [setAt([":env-info", ":window", ":hidden?"], isHidden)] },
    isHidden ? undefined : lead(state),
  ),
);

const hideHovered = () => ({
  "dispatch-after": [event(":focus/expand-hover", false), event(":ui/tooltip-hide-all")],
});
handle(":window/focused", hideHovered);
handle(":window/blurred", hideHovered);
handle(":window/mouse-left", () => ({ dispatch: [event(":sidebar/close")] }));

handle(":catch-up/dismiss", () => ({ "apply-ops": [setAt([":edit", ":catch-up"], null)] }));
handle(":edit/touch", ({ now }) => ({
  "apply-ops": [setAt([":edit", ":last-touched-at"], new Date(now))],
}));

const CHECK_PAUSE = 600_000;

handle(":check-connection", ({ state }) => {
  const channel = getIn(state, [":env-info", ":channel"]);
  const isFirst = !getIn(channel, [":check-ran?"]);
  const isDue = !isFirst && !getIn(channel, [":connected?"]);
  const next = { "delay-ms": CHECK_PAUSE, event: event(":check-connection") };
  return {
    "apply-ops": isFirst ? [setAt([":env-info", ":channel", ":check-ran?"], true)] : [],
    dispatch: isDue ? [next, event(":backup/create-maybe")] : [next],
    connect: isDue,
  };
});

handle(":reconnect", () => ({ connect: true }));
