import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { getIn } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    ":db/re-open": null;
  }
}

declare module "@client/core/state/state" {
  interface EnvInfo {
    readonly db?: {
      readonly "db-open?"?: boolean;
      /** The browser closed it, as it does in tabs that it puts to sleep. */
      readonly "connection-closed?"?: boolean;
      /** Counts the tries to open it, from 1. */
      readonly attempt?: number;
    };
  }
}

const MOST_ATTEMPTS = 3;
const PAUSE = 10_000;

export const isWindowHidden = (state: State): boolean =>
  Boolean(getIn(state, [":env-info", ":window", ":hidden?"]));

const attemptOf = (state: State): number => state["env-info"]?.db?.attempt ?? 1;

handle(":db/opened", ({ state }) => ({
  "apply-ops": [
    { p: [":env-info", ":db", ":db-open?"], set: true },
    { p: [":env-info", ":db", ":connection-closed?"], set: false },
  ],
  "rescued-work/store": ":all",
  dispatch: state.edit?.wip?.["outdated?"] ? [event(":rejoin")] : [],
}));

handle(":db/re-open", ({ state }) => {
  const attempt = attemptOf(state) + 1;
  return {
    "apply-ops": [{ p: [":env-info", ":db", ":attempt"], set: attempt }],
    db: [{ event: [":db/re-open", { attempt }] }],
  };
});

handle(":db/errored", ({ state, text }, error) => {
  const attempt = attemptOf(state);
  const isClosing = Boolean(error["error-msg"]?.includes("The database connection is closing."));
  const isHidden = isWindowHidden(state);
  const isStandby = state.edit?.standby?.["active?"];
  const isAsleep = isClosing && isHidden && !state["env-info"]?.["app?"];
  const notice = event(":notifications/show", {
    kind: ":warn",
    "contact-support?": true,
    title: "No offline support",
    message: text(
      "connection/explain-db-status",
      "The app cannot access your disk, so we cannot offer offline support.",
    ),
  });
  return {
    "apply-ops": [
      { p: [":env-info", ":db", ":db-open?"], set: false },
      { p: [":env-info", ":db", ":connection-closed?"], set: isClosing },
    ],
    "error-tracker": !isStandby && {
      ...error,
      "error-msg": error["error-msg"] ?? "db--down",
      context: "db--down",
      "hidden?": isHidden,
      topic: state.topic,
      severity: "warning",
    },
    dispatch: [
      ...(attempt < MOST_ATTEMPTS ? [{ event: event(":db/re-open"), "delay-ms": PAUSE * attempt }] : []),
      ...(attempt === 1 && !isStandby && state["current-account"]?.id && !isAsleep ? [notice] : []),
    ],
  };
});
