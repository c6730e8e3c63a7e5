import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { topicToSend } from "./guest-work";

// What a guest left unsent leaves with the next login. That may never come, so they are offered to send it first.

declare module "@client/core/loop/events" {
  interface Events {
    ":sharing/guest-sign-up": null;
    ":sharing/guest-work-listed": { readonly data?: readonly unknown[] };
  }
}

handle(":sharing/guest-sign-up", () => ({
  "dispatch-first": [event(":sync/store-rescued-work")],
  db: [{ event: [":db/list", { store: "wip" }], then: event(":sharing/guest-work-listed", {}) }],
}));

handle(":sharing/guest-work-listed", ({ text }, { data = [] }) => {
  const signUp = event(":transition", { topic: topic(":signup") });
  const [unsent] = data.flatMap(topicToSend);
  if (!unsent) return { dispatch: [event(":logout/complete", {}), signUp] };
  const prompt = event(":ui.prompt/open", {
    message: text("share/guest-unsynced", "You have unsynced changes."),
    info: text(
      "share/guest-unsynced-info",
      "What you wrote as a guest is only on this device. Open the document to sync it now, or it will be synced once you have signed up here.",
    ),
    "ok-label": text("share/guest-sync-first", "Open document"),
    then: event(":transition", { topic: unsent }),
    buttons: [
      {
        label: text("share/guest-sign-up-anyway", "Sign up anyway"),
        // As when a login ends: the work stays on the device, and support gets a copy.
        events: [event(":logout", { "force?": true, next: signUp })],
      },
    ],
  });
  return { dispatch: [prompt] };
});
