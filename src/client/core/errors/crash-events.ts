import { dict, getIn, type Path, print } from "@model/data";
import { isDevelopment, version } from "@model/product/build";
import { type Effects, effect } from "../loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "../loop/events";
import { action } from "../records/mutations";
import { topic } from "../routes/topics";
import { uiSetting } from "../state/accessors";
import { setAt } from "../state/set-at";
import type { State } from "../state/state";
import type { ErrorReport } from "./error-tracker";
import { log } from "./log";

/** What the crash screen shows. While it is in the state, the screen covers every topic. */
export type CrashData = {
  readonly "error-message"?: string | undefined;
  readonly "crash-details"?: CrashDetails | undefined;
  readonly title?: string | undefined;
  readonly message?: string | undefined;
  /** Offers the download in place of the desk. */
  readonly "unsupported-browser?"?: boolean;
  readonly "support-form-open?"?: boolean;
  readonly "support-message-sent?"?: boolean;
  /** It waits where the service runs. */
  readonly "support-message-kept?"?: boolean;
};

type CrashDetails = { readonly [entry: string]: unknown };

type Crash = Pick<CrashData, "error-message" | "crash-details" | "title" | "message"> & {
  /** An edit of a co-writer failed: what this window holds can't be trusted. */
  readonly "remote?"?: boolean;
  readonly "clear-doc?"?: boolean;
  /** The draft's stored work fails as well and must not be loaded again. */
  readonly "clean-wip?"?: boolean;
  readonly error?: unknown;
  readonly report?: ErrorReport;
};

declare module "../state/state" {
  interface State {
    readonly crash?: CrashData | null;
    /** What the service hadn't answered when the event loop gave up, for the report. */
    readonly "crashed-outbox"?: unknown;
  }
}

declare module "../loop/events" {
  interface Events {
    ":crashed": Crash;
    /** A failure that is told here after the fact. It ends on the crash screen unless it was dealt with. */
    ":errored": Crash & { readonly report: ErrorReport; readonly "handled?"?: boolean };
    ":track-warning": ErrorReport;
    ":track-metrics": { readonly event: string; readonly [property: string]: unknown };
    ":crash/console-support-draft": { readonly crash: CrashData };
    ":crash/toggle-support-form": null;
    ":crash/send-support-message": null;
    ":crash/support-message-sent": SupportAnswer;
    ":support/set-body": { readonly value: string };
    ":crash/back-to-desk": null;
  }
}

export type SupportRequest = {
  readonly topic: unknown;
  readonly title: string | null;
  readonly body: unknown;
  readonly crash?: object;
  readonly "env-info": object;
  readonly "urgent?"?: boolean;
};

export type SupportAnswer = {
  /** Otherwise the message is kept where the service runs, until somebody looks. */
  readonly "mailed?"?: boolean;
};

declare module "../loop/effects" {
  interface Effects {
    /** A text for whoever has the browser's console open. */
    readonly "log/info"?: string;
  }
}

effect("log/info", (text) => log.info("editor.events.core", text));

declare module "../records/mutations" {
  interface Mutations {
    ":support/create-request": (request: SupportRequest) => SupportAnswer;
  }
}

const at = (state: State, ...path: Path): unknown => getIn(state, path);

const textOf = (error: unknown): string | undefined => {
  try {
    return (error as Error | undefined)?.message || undefined;
  } catch {
    return "message-crashed";
  }
};

const errorText = ({ report, error, "error-message": message }: Crash): string | undefined =>
  message ??
  (report?.["error-message"] as string | undefined) ??
  report?.["error-msg"] ??
  textOf(error ?? report?.["error-obj"]);

/** Developers keep the page as it is, to look at what failed. */
function crashInDevelopment(crash: CrashData): Effects {
  return {
    "dispatch-after": [
      event(":notifications/show", { message: "crashed", kind: ":error", "disappear-after": 3000 }),
      event(":crash/console-support-draft", { crash }),
    ],
  };
}

/** Shows the crash screen over the desk, with the open draft cached for later or dropped. */
function crashEffects(
  { state }: Pick<HandlerContext, "state">,
  payload: Crash,
  inDevelopment: boolean,
): Effects {
  const { "crash-details": details, title, message } = payload;
  const crash: CrashData = { "error-message": errorText(payload), "crash-details": details, title, message };
  const cleansWork = Boolean(payload["clean-wip?"]);
  const clearsDocument = cleansWork || Boolean(payload["remote?"] || payload["clear-doc?"]);
  const simulatesFailure = cleansWork && payload["remote?"] && at(state, ":edit", ":sync-recovery-test?");
  if (inDevelopment && !simulatesFailure) return crashInDevelopment(crash);

  const current = state.topic;
  const draftId = current?.[0] === ":drafts" ? current[1] : undefined;
  const draftPath = draftId === undefined ? undefined : [":drafts", draftId];
  const items: [string, unknown][] = [["last-topic", topic(":desk")]];
  if (cleansWork && draftId) items.push(["clean-wip", draftId]);
  const toDesk = event(":transition", { topic: topic(":desk") });
  // The writer's unsent edits are in the outbox, which leaving the draft stores.
  return {
    "apply-ops": [
      setAt([":crash"], crash),
      setAt([":edit", ":subscribed?"], false),
      ...(draftPath && clearsDocument
        ? [
            { p: [":drafts"], unset: draftId },
            { p: [], unset: ":document" },
          ]
        : []),
    ],
    // A document that is kept is cached when the way to the desk leaves its draft.
    "cache-write": draftPath && clearsDocument ? { content: dict([[draftPath, null]]) } : undefined,
    storage: { items: dict(items) },
    "dispatch-after":
      cleansWork && draftId ? [event(":drafts/clean-wip", { "draft-id": draftId }), toDesk] : [toDesk],
  };
}

handle(":crashed", (context, payload) => crashEffects(context, payload, isDevelopment));

handle(":errored", (_, payload) => ({
  "error-tracker": payload.report,
  "dispatch-after": payload["handled?"] ? [] : [event(":crashed", payload)],
}));

handle(":track-warning", (_, report) => ({ "error-tracker": { ...report, severity: "warning" } }));

handle(":track-metrics", (_, { event: name, ...properties }) => ({ metrics: [[name, properties]] }));

handle(":crash/console-support-draft", (_, { crash }) => {
  const lines = ["Support Message", "", "---", `Error: ${crash["error-message"] ?? ""}`];
  if (crash["crash-details"]) lines.push(`Details: ${print(crash["crash-details"])}`);
  return { "log/info": lines.join("\n") };
});

const emptyForm = event(":ui/reset-values", { settings: [":support/body"] });

handle(":crash/toggle-support-form", ({ state }) => {
  const isOpen = !state.crash?.["support-form-open?"];
  return {
    "apply-ops": [setAt([":crash", ":support-form-open?"], isOpen)],
    "dispatch-after": isOpen ? [emptyForm] : [],
  };
});

handle(":support/set-body", (_, { value }) => ({
  dispatch: [event(":ui/set-value", { setting: ":support/body", value })],
}));

/** What support has to know about the client. */
export function reportedEnvironment(state: State): object {
  const env = (key: `:${string}`) => at(state, ":env-info", key);
  const client = env(":ios?") ? "iOS" : env(":desktop?") ? "Desktop" : env(":browser");
  return {
    "app-version": env(":version") ?? version,
    browser: env(":browser"),
    platform: env(":platform"),
    "app?": env(":ios?") || env(":desktop?"),
    client,
    "browser-version": env(":browser-version"),
    "tz-offset": env(":tz-offset"),
  };
}

/** Says where a message to support has gone. */
export const supportNotice = ({ "mailed?": isMailed }: SupportAnswer): AppEvent =>
  event(":notifications/show", {
    kind: ":success",
    "disappear-after": isMailed === false ? 6000 : 3000,
    ...(isMailed === false
      ? { message: "Saved for whoever runs this service.", "text-key": "support/message-kept" }
      : { message: "Message sent to support", "text-key": "support/message-sent" }),
  });

function supportRequest(state: State): SupportRequest {
  return {
    topic: state.topic,
    title: "Crash Report - Support Requested",
    body: uiSetting(state, ":support/body"),
    crash: {
      "error-message": state.crash?.["error-message"],
      "crash-details": state.crash?.["crash-details"],
    },
    "env-info": reportedEnvironment(state),
    "urgent?": true,
  };
}

handle(":crash/send-support-message", ({ state }) => {
  const { "support-form-open?": _, "support-message-sent?": __, ...crash } = state.crash ?? {};
  const request = supportRequest(state);
  return {
    "error-tracker": {
      "error-msg": "support-requested",
      severity: "warning",
      "crash-info": crash,
      "message-body": request.body,
    },
    mutate: [
      {
        action: action(":support/create-request", request),
        then: event(":crash/support-message-sent", {}),
      },
    ],
  };
});

handle(":crash/support-message-sent", (_, answer) => ({
  "apply-ops": [
    setAt([":crash", ":support-form-open?"], false),
    setAt([":crash", ":support-message-sent?"], true),
    setAt([":crash", ":support-message-kept?"], answer["mailed?"] === false),
  ],
  "dispatch-after": [emptyForm],
  dispatch: [supportNotice(answer)],
}));

handle(":crash/back-to-desk", ({ state }) =>
  // An outdated page can only wait there for an update that a reload would bring.
  at(state, ":app-update", ":forced?")
    ? { reload: true }
    : {
        "apply-ops": [setAt([":crash"], null)],
        dispatch: [event(":transition", { topic: topic(":desk") })],
      },
);
