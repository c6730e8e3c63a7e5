// A window closes only after its client has said so: by then every word is with the service or on the disk.

import { afterEachEvent } from "@client/core/loop/event-loop";
import { event, handle } from "@client/core/loop/events";
import { isChannelConnected, isUiToggled, pageWindowTopParagraphId } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { hasUnsentWork } from "@client/sync/outbox";
import { backupRequest, openDraftCopy } from "@features/backups/request";
import { draftCacheOnExit } from "@features/drafts/session";
import { dict, type Path } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    /** The window is asked to close. `cache-written?`: everything is kept, so it may. */
    ":app/will-quit": { readonly "cache-written?"?: boolean };
    ":app/close-timeout": { readonly id: string };
    /** Stores what the service has not yet taken, if the window still waits for that. */
    ":app/store-before-closing": { readonly id: string };
    ":app/work-kept": null;
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** The window waits for its last edits to be kept, and then closes. */
    readonly "closing?"?: boolean | null;
  }
  interface EditState {
    /** Tells the present try to close the window from an earlier one. */
    readonly "closing-id"?: string | null;
  }
}

const TIMEOUT_MS = 9000;
/** The service mostly has the last letters sooner than the disk has the whole draft. */
const SERVICE_FIRST_MS = 300;

/** Edits that would be gone with the window. */
const hasLooseWork = (state: State): boolean => {
  const { wip } = state.edit ?? {};
  return hasUnsentWork(state) && (!wip?.["persisted?"] || Boolean(wip["init-id"]));
};

const positionOf = (state: State) =>
  state.topic?.[0] === ":drafts" && state.document
    ? [
        event(":settings/remember-focus-exit", {
          "draft-id": state.topic[1],
          "paragraph-id": pageWindowTopParagraphId(state) ?? undefined,
          "board-id": state.edit?.schedule?.["board-id"],
          "board?": isUiToggled(state, ":outline/board?"),
        }),
      ]
    : [];

handle(":app/will-quit", ({ state, newId }, { "cache-written?": isKept }) => {
  const copy = openDraftCopy(state);
  if (copy && !isKept) {
    const id = newId();
    return {
      "dispatch-first": positionOf(state),
      "apply-ops": [setAt([":closing?"], true), setAt([":edit", ":closing-id"], id)],
      dispatch: [
        {
          event: event(":app/store-before-closing", { id }),
          "delay-ms": isChannelConnected(state) ? SERVICE_FIRST_MS : 0,
        },
        { event: event(":app/close-timeout", { id }), "delay-ms": TIMEOUT_MS },
      ],
    };
  }
  // The disk has answered after all, but the window did not wait for it any more.
  if (copy && !state.edit?.["closing-id"]) return;
  return {
    "apply-ops": [setAt([":closing?"], null), setAt([":edit", ":closing-id"], null)],
    "host/events": [copy ? backupRequest(state, copy, { "close?": true }) : [":window/close"]],
  };
});

handle(":app/store-before-closing", ({ state }, { id }) =>
  id === state.edit?.["closing-id"] && hasLooseWork(state)
    ? { dispatch: [event(":db.wip/init", { topic: state.topic!, context: "closing" })] }
    : undefined,
);

afterEachEvent((system) => {
  const state = system[":app-state"].value;
  if (state["closing?"] && !hasLooseWork(state)) system.dispatch(event(":app/work-kept"));
});

const close = event(":app/will-quit", { "cache-written?": true });

handle(":app/work-kept", ({ state }) => {
  if (!state["closing?"]) return;
  const cached = state.edit?.exit?.["no-cache?"] ? undefined : draftCacheOnExit(state);
  return {
    "apply-ops": [setAt([":closing?"], null)],
    // The next start can open the draft without the service, from this copy or from the stored work.
    ...(cached
      ? { "cache-write": { content: dict([[state.topic as Path, cached]]), then: close } }
      : { db: [{ event: [":db/flush"], then: close, "on-error": close }] }),
  };
});

// The disk does not answer. As its page goes, the window still leaves its edits in the local storage.
handle(":app/close-timeout", ({ state }, { id }) =>
  id === state.edit?.["closing-id"] ? { dispatch: [close] } : undefined,
);

handle(":window/close-from-host", () => ({ dispatch: [event(":app/will-quit", {})] }));
