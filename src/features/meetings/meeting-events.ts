import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { serviceFacts } from "@model/product/service-facts";

declare module "@client/core/state/account" {
  interface Account {
    /** The account is connected to the provider of meetings. */
    readonly "zoom?"?: boolean;
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly meeting?: { readonly "meeting-state"?: ":starting" | ":active" } | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Connects the account in the browser, and then asks for the draft's meeting. */
    ":drafts.zoom/oauth!": null;
    ":drafts.zoom/oauth-started": null;
    ":drafts.zoom/keep-checking": null;
    ":drafts.zoom/request-meeting": null;
    ":drafts.zoom/meeting-created": { readonly url?: string };
    ":drafts.zoom/starting": null;
    ":drafts.zoom/clear": null;
    ":drafts.zoom/ended": null;
  }
}

const PROMPT_ID = "meeting-authentication";
const meeting = [":edit", ":meeting"] as const;

const cleared: Effects = { "apply-ops": [setAt(meeting, null)] };
const inState = (set: ":starting" | ":active") => [setAt([...meeting, ":meeting-state"], set)];

const unavailable: Effects = {
  dispatch: [
    event(":notifications/show", {
      kind: ":info",
      message: "Meetings aren't set up on this service.",
      "text-key": "meetings/not-set-up",
    }),
  ],
};

const hasMeetings = (state: State) => serviceFacts(state["extra-data"])["meetings?"];

handle(":drafts.zoom/oauth!", ({ state }) => {
  if (!hasMeetings(state)) return unavailable;
  const browser = { path: "/oauth/zoom", "follow-up": [event(":drafts.zoom/oauth-started")] };
  return {
    "apply-ops": [setAt([":current-account", ":zoom?"], false)],
    mutate: [{ action: action(":account/login-token"), then: event(":open-browser-with-token", browser) }],
  };
});

handle(":drafts.zoom/oauth-started", ({ text }) => ({
  "dispatch-after": [
    event(":ui.prompt/open", {
      id: PROMPT_ID,
      message: text("zoom/waiting", "Waiting for Zoom authentication..."),
    }),
    event(":drafts.zoom/keep-checking"),
  ],
}));

handle(":drafts.zoom/keep-checking", ({ state }): Effects => {
  if (state.edit?.ui?.prompt?.id !== PROMPT_ID) return cleared;
  if (state["current-account"]?.["zoom?"])
    return { dispatch: [event(":ui.prompt/close"), event(":drafts.zoom/request-meeting")] };
  return {
    dispatch: [
      event(":desk/refresh-current-account"),
      { event: event(":drafts.zoom/keep-checking"), "delay-ms": 1000 },
    ],
  };
});

handle(":drafts.zoom/request-meeting", ({ state }): Effects => {
  if (!hasMeetings(state)) return unavailable;
  const known = state.edit?.meeting?.["meeting-state"] ?? null;
  return { backend: [[":drafts.zoom/request-meeting", { topic: state.topic, "meeting-state": known }]] };
});

handle(":drafts.zoom/meeting-created", ({ text }, { url }) => ({
  "apply-ops": inState(":active"),
  dispatch: [
    url?.startsWith("https://")
      ? event(":open-link", { href: url })
      : event(":notifications/flash", {
          emoji: "🎥",
          message: text("zoom/created", "A Zoom meeting has been created"),
        }),
  ],
}));

handle(":drafts.zoom/starting", () => ({ "apply-ops": inState(":starting") }));
handle(":drafts.zoom/clear", () => cleared);

handle(":drafts.zoom/ended", ({ text }) => ({
  dispatch: [
    event(":notifications/flash", {
      message: text("zoom/ended", "That meeting has ended. Click again to create a new one"),
      "disappear-after": 5000,
    }),
  ],
}));
