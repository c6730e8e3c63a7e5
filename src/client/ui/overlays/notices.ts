import { event, handle } from "@client/core/loop/events";
import { isNarrowWindow } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { query } from "@client/core/views/queries";
import { type Dict, entries, getIn, lookup, type PathSegment } from "@model/data";
import type { Notice } from "./notice-events";

export type ShownNotice = Notice & { readonly id: PathSegment; readonly "shown-at": Date };

declare module "@client/core/state/state" {
  interface EditState {
    readonly notifications?: Dict<PathSegment, ShownNotice>;
    /** Notices that the pointer was over wait until somebody sends them away. */
    readonly "notifications/held"?: Dict<PathSegment, { readonly "disappear-cancelled?": boolean }>;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":notifications": () => Dict<PathSegment, ShownNotice> | undefined;
  }
}

const shown = [":edit", ":notifications"] as const;
const held = [":edit", ":notifications/held"] as const;

query(":notifications", () => shown);

handle(":notifications/show", ({ state, newId, now, text }, notice) => {
  const { "text-key": key, message: english } = notice;
  // What the service tells by itself comes in English.
  const message =
    typeof english !== "string"
      ? english
      : key
        ? text(key, english)
        : text(`refusals/${english}`, "") || english;
  const id = notice["notification-id"] ?? newId();
  const delay = notice["disappear-after"];
  // What it offers would be gone before its reader is back.
  const isMissed = Boolean(notice.button && state["env-info"]?.window?.["hidden?"]);
  const words = notice.title ?? (typeof english === "string" ? english : "notice");
  const dismiss = event(":notifications/dismiss", { "notification-id": id, "shown-at": now });
  // Who tries something again and again would have the text covered with the same answer.
  const repeated = Array.from(entries(state.edit?.notifications), ([, other]) => other).filter(
    (other) =>
      other.message === message &&
      other.title === notice.title &&
      other.shortcut === notice.shortcut &&
      !(other["notification-id"] || other.button || other["other-button"]),
  );
  return {
    "apply-ops": [
      ...repeated.map((other) => ({ p: shown, unset: other.id })),
      setAt([...shown, id], { ...notice, message, id, "shown-at": new Date(now) }),
    ],
    dispatch: typeof delay === "number" && !isMissed ? [{ event: dismiss, "delay-ms": delay }] : [],
    "error-tracker": Boolean(notice["report?"] || notice.report) && {
      "error-msg": words,
      severity: "warning",
      ...notice.report,
    },
  };
});

handle(":notifications/flash", (_, notice) => ({
  dispatch: [event(":notifications/show", { "flash?": true, "disappear-after": 2000, ...notice })],
}));

handle(":notifications/shortcut-hint", ({ state, text }, { shortcut }) => {
  if (isNarrowWindow(state)) return undefined;
  const message = text("notifications/try-next-time", "Next time try");
  return {
    "dispatch-after": [
      event(":notifications/show", {
        "flash?": true,
        emoji: "💡",
        shortcut,
        message,
        "disappear-after": 3000,
      }),
    ],
  };
});

handle(":notifications/cancel-disappear", (_, { "notification-id": id }) => ({
  "apply-ops": [setAt([...held, id, ":disappear-cancelled?"], true)],
}));

handle(":notifications/dismiss", ({ state }, asked) => {
  const { "notification-id": id, "force?": isForced, "shown-at": shownAt } = asked;
  const notice = lookup(state.edit?.notifications, id);
  if (!notice || (!isForced && getIn(state, [...held, id]))) return undefined;
  if (shownAt !== undefined && shownAt !== +notice["shown-at"]) return undefined;
  return { "apply-ops": [{ p: shown, unset: id }] };
});
