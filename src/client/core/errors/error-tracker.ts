import { isMap, print } from "@model/data";
import "../state/account";
import { type Environment, environment, flavourId, version } from "@model/product/build";
import { component } from "../loop/components";
import { effect } from "../loop/effects";
import type { AppEvent } from "../loop/events";
import { withoutSecrets } from "../loop/recorded-events";
import { type ErrorClient, type ErrorProperties, openErrorClient } from "./error-client";
import { exceptionSender } from "./error-senders";

type Severity = "error" | "warning" | "info";

/** What a report says besides its error. */
type ReportData = {
  /** A hyphenated id such as "browser--warn". */
  readonly "error-msg"?: string | undefined;
  readonly severity?: Severity;
  readonly context?: string;
  readonly "window-error?"?: boolean;
  readonly [entry: string]: unknown;
};

export type ErrorReport = ReportData & { readonly "error-obj"?: unknown };

export type Report = (error: unknown, data?: ReportData, severity?: Severity) => void;

export type ErrorSource = "window.onerror" | "unhandledrejection" | "explicit";

type Account = { readonly id?: unknown; readonly "admin?"?: unknown };

interface ErrorTracker {
  report: Report;
  /** Later reports belong to this account. */
  identify(account: Account | null | undefined): void;
}

type ErrorTrackerOptions = {
  readonly app: string;
  readonly environment: Environment;
  readonly version: string;
  readonly account: Account | null | undefined;
  /** The last events, newest last. */
  readonly breadcrumbs: () => readonly AppEvent[];
  /** Without a client, reports stay here. */
  readonly openClient: (distinctId: string | undefined) => ErrorClient | undefined;
};

const ELIDED = ":editor.system.error-tracker/elided";
const LONGEST_EVENT = 10_000;
const LONGEST_TRAIL = 65_535;

/** The newest events that fit into a report, newest first. */
export function trimBreadcrumbs(events: readonly AppEvent[]): readonly (readonly unknown[])[] {
  const kept: (readonly unknown[])[] = [];
  let total = 0;
  for (let index = events.length - 1; index >= 0; index--) {
    const event = events[index]!;
    let text = print(event);
    const short = text.length >= LONGEST_EVENT ? [event[0], ELIDED] : event;
    if (short !== event) text = print(short);
    total += text.length;
    if (total >= LONGEST_TRAIL) break;
    kept.push(short);
  }
  return kept;
}

const reduce = (account: Account | null | undefined): Account => ({
  ...(account?.id === undefined ? {} : { id: account.id }),
  ...(account?.["admin?"] === undefined ? {} : { "admin?": account["admin?"] }),
});

/** The values that an error of our own carries. */
const dataOf = (error: unknown): ErrorProperties => {
  const data = error instanceof Error ? (error as { data?: unknown }).data : undefined;
  return isMap(data) ? (data as ErrorProperties) : {};
};

/** Reports travel as JSON: whatever isn't plain goes as its printed form. */
const plain = (value: unknown): unknown =>
  value === null || typeof value !== "object" ? value : value instanceof Error ? String(value) : print(value);

export function openErrorTracker(options: ErrorTrackerOptions): ErrorTracker {
  const { app, breadcrumbs } = options;
  let account = reduce(options.account);
  const idText = () => (account.id === undefined || account.id === null ? undefined : String(account.id));

  if (options.environment === "dev" || options.environment === "test") {
    return {
      report(error, data, severity) {
        const events = breadcrumbs();
        const trimmed = trimBreadcrumbs(events);
        console.warn(data, `(${severity ?? data?.severity ?? "error"})`);
        console.debug("Breadcrumbs in", print(events).length, events);
        console.debug("Breadcrumbs out", print(trimmed).length, trimmed);
        if (options.environment === "test") throw error;
        console.error(error);
      },
      identify(next) {
        account = reduce(next);
      },
    };
  }

  let client: ErrorClient | undefined;
  try {
    client = options.openClient(idText());
  } catch (error) {
    console.error("No error tracking", error);
  }
  return {
    report(error, data = {}, severity) {
      try {
        const { "error-msg": message, severity: ownSeverity, ...others } = data;
        const source: ErrorSource = data["window-error?"]
          ? "window.onerror"
          : message === "promise--unhandled-rejection"
            ? "unhandledrejection"
            : "explicit";
        const level = severity ?? ownSeverity ?? "error";
        if (level === "error") console.error(error);
        // Safe: a record stays one.
        const told = withoutSecrets({ ...dataOf(error), ...others }) as ErrorProperties;
        const own = Object.entries(told).map(([key, value]) => [key, plain(value)]);
        client?.capture(error, {
          ...Object.fromEntries(own),
          breadcrumbs: print(trimBreadcrumbs(breadcrumbs())),
          account: print(account),
          account_admin: account["admin?"] ?? null,
          source: "editor",
          app_version: options.version,
          kest_unhandled: source !== "explicit",
          account_id: account.id ?? null,
          release: options.version,
          exception_origin: "client",
          app,
          environment: options.environment,
          kest_capture_source: source,
          level,
          ...(message ? { error_msg: message } : {}),
        });
      } catch (failure) {
        console.error("Error report failed", failure);
      }
    },
    identify(next) {
      account = reduce(next);
      const id = idText();
      if (client && id !== undefined && id !== client.distinctId()) client.identify(id);
    },
  };
}

let running: ErrorTracker | undefined;

/** Reports from code that holds no system: start-up and the model. Before the start they go to the console. */
export const reportError: Report = (error, data, severity) =>
  running ? running.report(error, data, severity) : console.error(error, data);

/** Makes the tracker the page's own and reports errors and promises that nobody caught. */
function installErrorTracker(tracker: ErrorTracker, window: Window): void {
  running = tracker;
  window.addEventListener("error", ({ error }) => {
    // What comes without an error is the browser's own remark, or of another origin's script.
    if (error) running?.report(error, { "window-error?": true });
  });
  window.addEventListener("unhandledrejection", (event) => {
    event.preventDefault();
    const message = "promise--unhandled-rejection";
    running?.report(event.reason ?? new Error(message), {
      "error-msg": message,
      severity: "warning",
      "browser-event": event,
      promise: event.promise,
    });
  });
}

declare module "../loop/components" {
  interface Components {
    readonly ":editor.system/error-tracker": ErrorTracker;
  }
}

declare module "../loop/effects" {
  interface Effects {
    readonly "error-tracker"?: ErrorReport | Error | null | false;
    readonly identify?: Account | null | false;
  }
}

component(":editor.system/error-tracker", {
  uses: [":editor.system/!breadcrumbs", ":initial-account"],
  start(parts, { window }) {
    const tracker = openErrorTracker({
      app: flavourId,
      environment,
      version,
      account: parts[":initial-account"],
      breadcrumbs: parts[":editor.system/!breadcrumbs"].events,
      openClient: (distinctId) => openErrorClient(distinctId, exceptionSender(parts, window)),
    });
    installErrorTracker(tracker, window);
    return tracker;
  },
});

effect("error-tracker", (value, system) => {
  const { report } = system[":editor.system/error-tracker"];
  if (value instanceof Error) report(value);
  else report(value["error-obj"] ?? new Error(value["error-msg"] ?? "unnamed-error"), value);
});
effect("identify", (account, system) => system[":editor.system/error-tracker"].identify(account));
