import type { ErrorSource } from "./error-tracker";

export type ErrorProperties = Readonly<Record<string, unknown>>;

/** Sends exceptions to the error-tracking service and, on its own, nothing else. */
export interface ErrorClient {
  capture(error: unknown, properties: ErrorProperties): void;
  distinctId(): string | undefined;
  identify(id: string): void;
}

type ExceptionEvent = {
  readonly event: string;
  readonly properties: ErrorProperties;
  readonly exceptions: readonly Exception[];
};

type Exception = {
  readonly type: string;
  readonly value: string;
  readonly stack?: string;
  readonly mechanism?: { readonly handled: boolean; readonly type: string };
};

/** Addresses and referrers may hold tokens of invitations and logins. */
const LEFT_OUT = [
  "$current_url",
  "$pathname",
  "$host",
  "$referrer",
  "$referring_domain",
  "$initial_current_url",
  "$initial_referrer",
  "$initial_referring_domain",
];

const MECHANISMS: Readonly<Record<ErrorSource, string>> = {
  "window.onerror": "onuncaughtexception",
  unhandledrejection: "onunhandledrejection",
  explicit: "generic",
};

/** The last look at an event before it leaves: null drops it. */
export function beforeSend(event: ExceptionEvent): ExceptionEvent | null {
  if (event.event !== "$exception") return null;
  const properties = Object.fromEntries(
    Object.entries(event.properties).filter(([name]) => !LEFT_OUT.includes(name)),
  );
  const [first, ...others] = event.exceptions;
  if (!properties.kest_unhandled || !first) return { ...event, properties };
  const type = MECHANISMS[properties.kest_capture_source as ErrorSource] ?? "generic";
  return { ...event, properties, exceptions: [{ ...first, mechanism: { handled: false, type } }, ...others] };
}

const exceptionOf = (error: unknown): Exception =>
  error instanceof Error
    ? { type: error.name, value: error.message, ...(error.stack ? { stack: error.stack } : {}) }
    : { type: "Error", value: String(error) };

/** An exception as it leaves the client. */
export type SentException = ExceptionEvent & { readonly "distinct-id": string | null; readonly at: string };

export function openErrorClient(
  distinctId: string | undefined,
  send: (exception: SentException) => Promise<unknown>,
): ErrorClient {
  let id = distinctId;
  return {
    capture(error, properties) {
      const event = beforeSend({ event: "$exception", properties, exceptions: [exceptionOf(error)] });
      if (!event) return;
      send({ "distinct-id": id ?? null, at: new Date().toISOString(), ...event }).catch((failure: unknown) =>
        console.error("Error report not sent", failure),
      );
    },
    distinctId: () => id,
    identify(newId) {
      id = newId;
    },
  };
}
