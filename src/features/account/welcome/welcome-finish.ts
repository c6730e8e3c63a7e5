/*
 * Ends the onboarding and sends the writer on to the desk, a new script, the app or an interrupted
 * sign-in. The finish event may first offer to connect Zotero; then it starts a spinner and asks
 * the service to complete the account, and the answer leads to the done or the failed event. The
 * "finishing?" flag in the welcome state spans that request and keeps a second one from starting.
 * Accounts that got past the questions by another way are completed without spinner or navigation
 * by the ensure-complete events.
 */
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { topic } from "@client/core/routes/topics";
import { isGuest, isOnboarded } from "@client/core/state/account";
import { accountSettingPath } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { serviceFacts } from "@model/product/service-facts";
import { changeWelcome } from "./welcome";

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":accounts/complete-onboarding": () => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":welcome/finish": { readonly "skip-zotero?"?: boolean };
    /**
     * Work waits on the desk: an invitation, or a script of their own for who has answered in another tab, such as the
     * one that the email's link opened.
     */
    ":welcome/finish-done": { readonly "has-work?"?: boolean } | null;
    ":welcome/finish-failed": { readonly "mutation/error"?: string | null };
    ":welcome/connect-zotero": null;
    /** For accounts that have come to the desk or a draft past the questions. */
    ":welcome/ensure-complete": null;
    ":welcome/ensure-complete-done": null;
    ":welcome/offer-app": null;
    ":zotero/start-setup": null;
  }
}

const completion = action(":accounts/complete-onboarding");
const toDesk = event(":transition", { topic: topic(":desk") });
/**
 * Builds an op that sets the flag in the local copy of the account's settings; it sends nothing to
 * the service by itself.
 */
const markOnboarding = (flag: ":done?" | ":completed?") => ({
  p: accountSettingPath([":onboarding", flag]),
  set: true,
});

/** As the service says of every account that has finished its welcome. */
const becomeShowrunner = setAt([":current-account", ":info", ":showrunner?"], true);

/** Whether Zotero can be asked for access; without that, its page shows a key to type. */
const canApprove = (state: State) => Boolean(serviceFacts(state["extra-data"])["zotero-approval?"]);

handle(":welcome/finish", ({ state, text }, payload): Effects | undefined => {
  const account = state["current-account"];
  // Must come before anything else, as a repeated event would otherwise open the prompt or send
  // the request again.
  if (state.welcome?.["finishing?"]) return undefined;
  // Nothing is left to tell the service, so the writer just moves on, to the interrupted sign-in
  // if there is one.
  if (isOnboarded(account))
    return { "dispatch-after": [state["auth-intent"] ? event(":handle-auth-intent") : toDesk] };

  const usesZotero = account?.settings?.onboarding?.["zotero-user"] === ":yes";
  // Nothing is marked as finishing here, because both ways out of the prompt come back to this
  // event later: "Maybe later" at once, "Connect" through the Zotero step. Both pass the skip
  // flag, without which the prompt would open in a circle.
  if (usesZotero && !payload?.["skip-zotero?"]) {
    const prompt = event(":ui.prompt/open", {
      message: text("zotero/connect", "Connect Zotero"),
      info: canApprove(state)
        ? text(
            "zotero/connect-info",
            "To start syncing your Zotero reference library,  you have to connect your Zotero account. We will redirect you to a screen  where you have to approve access to your library.  This takes less than a minute.",
          )
        : text(
            "zotero/connect-with-key-info",
            "To start syncing your Zotero reference library, you need your user ID and a key. You find both in the security settings of your Zotero account.",
          ),
      "ok-label": text("zotero/connect-button", "Connect"),
      then: event(":welcome/connect-zotero"),
      "cancel-label": text("ui/maybe-later", "Maybe later"),
      "cancel-event": event(":welcome/finish", { "skip-zotero?": true }),
    });
    return { dispatch: [prompt] };
  }

  // It loops until it is stopped, so the done and the failed handler both have to send the stop
  // event.
  const spinner = event(":spinner/start", {
    title: text("welcome/finishing", "Finishing setup"),
    messages: [
      text("welcome/saving-preferences", "Saving preferences"),
      text("welcome/setting-up", "Setting up account"),
      text("welcome/selecting-guides", "Selecting onboarding guides"),
    ],
    "loop?": true,
    "modal?": true,
  });
  return {
    "apply-ops": changeWelcome({ "finishing?": true }),
    dispatch: [spinner],
    mutate: [
      {
        action: completion,
        then: event(":welcome/finish-done"),
        "on-error": event(":welcome/finish-failed"),
      },
    ],
  };
});

// Clearing the flag is what allows another try: while it is set, both the finish and the answer
// event are ignored. The service's own message is preferred to the general one.
handle(":welcome/finish-failed", ({ text }, { "mutation/error": error }) => ({
  "apply-ops": changeWelcome({ "finishing?": false }),
  dispatch: [
    event(":spinner/stop"),
    event(":notifications/show", {
      kind: ":error",
      message: error ?? text("errors/set-up-account", "Error setting up account, reload to try again."),
    }),
  ],
}));

/**
 * The first case that fits wins. Being sent from the app outranks an interrupted sign-in, and both
 * outrank the desk. For the rest, experience decides: ":dabbled" opens the desk and creates a
 * script at that level, while ":professional" or no experience at all opens the desk and then the
 * dialogue event for a new script.
 */
function wayOn(state: State, hasWork: boolean | undefined): readonly AppEvent[] {
  const { experience, onboarding } = state["current-account"]?.settings ?? {};
  if (serviceFacts(state["extra-data"])["from-app?"]) return [event(":hand-over-to-app")];
  if (state["auth-intent"]) return [event(":handle-auth-intent")];
  if (onboarding?.["skipped?"] || hasWork) return [toDesk];
  // The desk comes first, so that a script that couldn't be made leaves nobody on the last question.
  if (experience === ":first-script" || experience === ":dabbled")
    return [toDesk, event(":scripts.new/create", { level: experience })];
  return [toDesk, event(":scripts.new/open")];
}

handle(":welcome/finish-done", ({ state }, payload) => {
  const { vertical, "ai-usage": aiUsage } = state["current-account"]?.settings?.onboarding ?? {};
  // Just these two answers keep the AI features from being switched on here. No answer, as after a
  // skipped question, counts as consent to the default.
  const declinesAi = aiUsage === ":never" || aiUsage === ":ethical-concerns";
  const id =
    vertical === ":academic" ? ":edu-intro" : vertical === ":creative" ? ":creative-intro" : undefined;
  // Needs both a matching vertical and the document flavour; otherwise the value is falsy and no
  // video is added below. When there is one, it is delayed so that it follows the events of the
  // way on.
  const video = id && state.app === "plumetta" && event(":videos/open", { id, "confirm-close?": true });
  // The local "done?" mark also stops the ensure-complete event from asking the service a second
  // time.
  return {
    "apply-ops": [markOnboarding(":done?"), becomeShowrunner, ...changeWelcome({ "finishing?": false })],
    metrics: [["signup-completed", { vertical }]],
    "dispatch-after": [
      event(":spinner/stop"),
      event(":settings/toggle", { path: [":onboarding", ":completed?"], "on?": true }),
      ...(declinesAi ? [] : [event(":settings/toggle", { path: [":ai-features?"], "on?": true })]),
    ],
    dispatch: [
      ...wayOn(state, payload?.["has-work?"]),
      ...(video ? [{ event: video, "delay-ms": 1024 }] : []),
    ],
  };
});

// The prompt's text and this step go by the same check, so what the writer was told matches what
// happens next.
handle(":welcome/connect-zotero", ({ state }) => ({
  "apply-ops": changeWelcome({ stage: ":zotero" }),
  dispatch: canApprove(state) ? [event(":zotero/start-setup")] : [],
}));

// Does nothing without an account, for guests and for accounts already completed or marked as
// done. There is no error handler: a failed request leaves the marks unset, so the next such event
// tries again.
handle(":welcome/ensure-complete", ({ state }) => {
  const account = state["current-account"];
  if (!account?.id || isGuest(account) || isOnboarded(account) || account.settings?.onboarding?.["done?"])
    return;
  return { mutate: [{ action: completion, then: event(":welcome/ensure-complete-done") }] };
});

// The account may be gone by the time the answer comes, and then there are no settings to mark.
handle(":welcome/ensure-complete-done", ({ state }) =>
  state["current-account"]?.id
    ? { "apply-ops": [markOnboarding(":done?"), markOnboarding(":completed?")] }
    : undefined,
);

// Offers the download where the service has one and the writer isn't in the app already. Platforms
// other than the three named, or an unknown one, get no offer.
handle(":welcome/offer-app", ({ state }) => {
  const { platform, "app?": isApp } = state["env-info"] ?? {};
  if (!serviceFacts(state["extra-data"])["download?"]) return;
  if (isApp || (platform !== ":ios" && platform !== ":mac" && platform !== ":win")) return;
  return { "dispatch-after": [event(":main-modal/open", { component: ":download", "shadow?": true })] };
});
