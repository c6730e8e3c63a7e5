import { lookup } from "@model/data";
import { version } from "@model/product/build";
import { log } from "../errors/log";
import { component, type System } from "../loop/components";
import type { Effects } from "../loop/effects";
import { event, type HandlerContext, handle, receivedEvent } from "../loop/events";
import { type Topic, topic } from "../routes/topics";
import { isGuest, isOnboarded } from "../state/account";
import { setAt } from "../state/set-at";
import type { Platform } from "./platform";
import { StartError, startSystem } from "./start-system";

declare module "../loop/components" {
  interface Components {
    /** What a visitor wanted to do before there was an account, put back on the queue. */
    readonly ":editor.system/auth-intent": null;
  }
}

declare module "../loop/events" {
  interface Events {
    /** The first event after the start: everything else follows from it. */
    ":init": { readonly topic: Topic | undefined };
  }
}

component(":editor.system/auth-intent", {
  uses: [":main-events", ":editor.system/storage"],
  after: [":dispatcher"],
  start(parts) {
    const intent = receivedEvent(lookup(parts[":editor.system/storage"].startData, "auth-intent"));
    if (intent) parts[":main-events"].put(event(":set-auth-intent", { event: intent }));
    return null;
  },
});

const LATER = 30_000;

const browserWarning = "browser--warn";

export const unsupportedBrowser = {
  title: "Browser not supported",
  message: "Download the app or upgrade your browser.",
};

/** With an intent waiting, the desk is the wrong place to start. */
function entryEvent({ state }: Pick<HandlerContext, "state">, first: Topic | undefined) {
  const account = state["current-account"];
  const target = first ?? topic(":desk");
  if (!state["auth-intent"] || target[0] !== ":desk")
    return event(":transition", { topic: target, "init?": true });
  const isReady = isGuest(account) || isOnboarded(account);
  return isReady
    ? event(":handle-auth-intent")
    : event(":transition", { topic: topic(":welcome"), "init?": true });
}

handle(":init", (context, payload): Effects => {
  const info = context.state["env-info"] ?? {};
  const account = context.state["current-account"];
  const isUnsupported = Boolean(info["unsupported-browser?"]);
  const browser = {
    "unsupported?": isUnsupported,
    browser: info.browser,
    "browser-version": info["browser-version"],
    platform: info.platform,
  };
  const crash = {
    "unsupported-browser?": true,
    "error-message": browserWarning,
    "crash-details": browser,
    ...unsupportedBrowser,
  };
  const systemConfig = info["app?"] ? [] : [event(":app/system-config", { "app-store?": false })];
  return {
    "error-tracker": (isUnsupported || info["warn-browser?"]) && {
      "error-msg": browserWarning,
      severity: "warning",
      ...browser,
    },
    identify: account?.id ? account : null,
    "apply-ops": isUnsupported ? [setAt([":crash"], crash)] : [],
    "host/events": [[":app/ready", { "account-id": account?.id ?? null, locale: info.locale ?? null }]],
    connect: true,
    dispatch: [
      event(":keyboard/compile-shortcut-table"),
      entryEvent(context, payload.topic),
      { event: event(":after-init"), "delay-ms": LATER },
      ...(account?.id ? [event(":signed-in-start")] : []),
      ...systemConfig,
    ],
  };
});

handle(":after-init", () => {});

const failureText = "Kestrane could not start. Reload the page to try again.";

/** Tells the visitor and the error tracker, and gives back the error that the page is to show. */
function reportFailure(error: unknown, { window }: Platform): unknown {
  const cause = error instanceof StartError ? error.cause : error;
  const tracker = error instanceof StartError ? error.started[":editor.system/error-tracker"] : undefined;
  if (tracker) tracker.report(cause, { context: "system-start" });
  else log.error("editor.core", cause);
  const page = window.document.getElementById("app");
  if (page) page.textContent = failureText;
  return cause;
}

/** Starts the client. `beforeEvents` runs before the first event. Throws when a component can't start. */
export function start(platform: Platform, beforeEvents?: (system: System) => void): System {
  log.info("editor.core", "Starting system", version);
  let system: System;
  try {
    system = startSystem(platform);
  } catch (error) {
    throw reportFailure(error, platform);
  }
  beforeEvents?.(system);
  system.dispatch(event(":init", { topic: system[":editor.system/topic"] }));
  const draftId = lookup(system[":editor.system/storage"].startData, "clean-wip");
  if (typeof draftId === "string") {
    log.info("editor.core", "Cleaning WIP", draftId);
    system.dispatch(event(":drafts/clean-wip", { "draft-id": draftId }));
  }
  system[":dispatcher"].open();
  return system;
}
