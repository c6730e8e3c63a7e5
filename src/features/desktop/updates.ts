// A newer version of the desktop application: the host looks for it and fetches it.

import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { appName } from "@model/product/build";

declare module "@client/core/loop/events" {
  interface Events {
    ":app.updates/checking": null;
    ":app.updates/progress": { readonly percent: number };
    ":app.updates/not-found": { readonly "found?"?: boolean };
    /** Nobody has told the host where newer versions are. */
    ":app.updates/no-source": null;
    ":app.updates/error": { readonly message: string; readonly error?: object };
    ":app.updates/downloaded": null;
  }
}

const path = [":app-update"] as const;
const notice = (kind: ":info" | ":warn", message: string) =>
  event(":notifications/show", {
    "notification-id": ":app.updates",
    kind,
    message,
    "disappear-after": 6000,
  });

handle(":app.updates/check", ({ state }) => ({
  "host/events": state["env-info"]?.["desktop?"] && [[":updates/check"]],
  "apply-ops": [setAt([...path, ":user-check?"], true)],
}));

handle(":app.updates/checking", ({ state, text }) =>
  state["app-update"]?.["user-check?"]
    ? { dispatch: [notice(":info", text("update/checking", "Checking for updates..."))] }
    : undefined,
);

handle(":app.updates/progress", (_, { percent }) => ({
  "apply-ops": [setAt([...path, ":percent"], percent)],
}));

/** Only the window whose writer asked tells how it went, or one that can't go on without a newer version. */
function ended({ "app-update": update }: State, kind: ":info" | ":warn", message: string): Effects {
  return {
    "apply-ops": [
      setAt([...path, ":user-check?"], false),
      setAt([...path, ":percent"], 0),
      ...(update?.["forced?"] ? [setAt([...path, ":reason"], message)] : []),
    ],
    dispatch: update?.["user-check?"] ? [notice(kind, message)] : [],
  };
}

handle(":app.updates/not-found", ({ state, text }) =>
  ended(state, ":info", text("update/none", "%1 is up to date.", [appName])),
);
handle(":app.updates/no-source", ({ state, text }) =>
  ended(state, ":info", text("update/no-source", "No source for updates is set on this computer.")),
);
handle(":app.updates/error", ({ state, text }, { message }) =>
  ended(state, ":warn", text("update/failed", "The update failed: %1", [message])),
);

handle(":app.updates/downloaded", ({ state }) => ({
  "apply-ops": [setAt([...path, ":ready?"], true)],
  // The screen that waits for it has no button.
  dispatch: state["app-update"]?.["forced?"] ? [event(":app.updates/show-dialog")] : [],
}));
handle(":app.updates/hide-ready", () => ({ "apply-ops": [setAt([...path, ":ready?"], false)] }));
handle(":app.updates/show-dialog", () => ({ "host/events": [[":updater/show-dialog"]] }));
