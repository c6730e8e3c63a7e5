import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { getIn } from "@model/data";
import { topicToSend } from "./guest-work";

// What a guest left unsent leaves with the next login. That may never come, so they are offered to send it first.

declare module "@client/core/loop/events" {
  interface Events {
    ":sharing/guest-sign-up": null;
    /** Once the guest is signed out. */
    ":sharing/sign-up-for-guest": { readonly "guest-id": string };
    ":sharing/guest-work-listed": { readonly data?: readonly unknown[] };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "sign-up-for-guest"?: string;
  }
}

handle(":sharing/guest-sign-up", () => ({
  "dispatch-first": [event(":sync/store-rescued-work")],
  db: [{ event: [":db/list", { store: "wip" }], then: event(":sharing/guest-work-listed", {}) }],
}));

// Their new account takes the guest's place by accepting the invitation that let the guest in.
effect("sign-up-for-guest", (guestId, system) => {
  const tokens = system[":editor.system/storage"].readLocal("guest-account-tokens");
  const token = getIn(tokens, [guestId]);
  const invitation =
    typeof token === "string" && event(":transition", { topic: topic(":collaborate", token) });
  system.dispatch(
    invitation
      ? event(":request-signup-then-event", { event: invitation })
      : event(":transition", { topic: topic(":signup") }),
  );
});

handle(":sharing/sign-up-for-guest", (_, { "guest-id": id }) => ({ "sign-up-for-guest": id }));

handle(":sharing/guest-work-listed", ({ state, text }, { data = [] }) => {
  const signUp = event(":sharing/sign-up-for-guest", { "guest-id": state["current-account"]?.id ?? "" });
  const [unsent] = data.flatMap(topicToSend);
  if (!unsent) return { dispatch: [event(":logout/complete", { next: signUp })] };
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
