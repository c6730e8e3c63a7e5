import { event, handle } from "@client/core/loop/events";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { getIn } from "@model/data";
import { usesTabStorage } from "./connection";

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
      /** Counts the tries to open it since it last took a draft's work, from 1. */
      readonly attempt?: number;
      /** `:db/re-open` is on its way. */
      readonly "reopens?"?: boolean;
    };
  }
}

const PAUSES = [1000, 10_000, 20_000];

export const isWindowHidden = (state: State): boolean =>
  Boolean(getIn(state, [":env-info", ":window", ":hidden?"]));

const attemptOf = (state: State): number => state["env-info"]?.db?.attempt ?? 1;

handle(":db/opened", ({ state, state: { edit } }) => ({
  "apply-ops": [
    setAt([":env-info", ":db", ":db-open?"], true),
    setAt([":env-info", ":db", ":connection-closed?"], false),
  ],
  "rescued-work/store": ":all",
  // What was stored may have gone with the old database.
  dispatch:
    edit?.["opened?"] && (edit.wip?.["persisted?"] || (!isChannelConnected(state) && !usesTabStorage(state)))
      ? [event(":db.wip/init", { topic: state.topic!, context: ":editor.events.db/opened" })]
      : [event(":sync/send-unopened-work")],
}));

handle(":db/re-open", ({ state }) => {
  const attempt = attemptOf(state) + 1;
  return {
    "apply-ops": [
      setAt([":env-info", ":db", ":attempt"], attempt),
      setAt([":env-info", ":db", ":reopens?"], false),
    ],
    db: [{ event: [":db/re-open", { attempt }] }],
  };
});

handle(":db/errored", ({ state, text }, error) => {
  const attempt = attemptOf(state);
  // Without a line the writer can't go on until it is open.
  const pause = PAUSES[attempt - 1] ?? (isChannelConnected(state) ? undefined : PAUSES.at(-1)!);
  const reopens = pause !== undefined && !state["env-info"]?.db?.["reopens?"];
  const isClosing = Boolean(error["error-msg"]?.includes("The database connection is closing."));
  const isHidden = isWindowHidden(state);
  const isStandby = state.edit?.standby?.["active?"];
  const isAsleep = isClosing && isHidden && !state["env-info"]?.["app?"];
  const notice = event(":notifications/show", {
    kind: ":warn",
    "contact-support?": true,
    title: text("connection/no-offline", "No offline support"),
    message: text(
      "connection/explain-db-status",
      "The app cannot access your disk, so we cannot offer offline support.",
    ),
  });
  return {
    "apply-ops": [
      setAt([":env-info", ":db", ":db-open?"], false),
      setAt([":env-info", ":db", ":connection-closed?"], isClosing),
      ...(reopens ? [setAt([":env-info", ":db", ":reopens?"], true)] : []),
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
      ...(reopens ? [{ event: event(":db/re-open"), "delay-ms": pause }] : []),
      ...(attempt === 2 && !isStandby && state["current-account"]?.id && !isAsleep ? [notice] : []),
    ],
  };
});
