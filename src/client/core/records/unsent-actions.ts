// Names and other texts of records can be typed without a line, and right before the page closes. The newest change
// of each place waits on this device until it is answered, also through a reload, and is sent with the next connection.

import { equal, newId, print } from "@model/data";
import type { System } from "../loop/components";
import { effect } from "../loop/effects";
import { event, handle } from "../loop/events";
import { afterChangesOf } from "../loop/path-watchers";
import { isChannelConnected } from "../state/accessors";
import { signedInAccount } from "../state/account";
import { unsentActionPrefix } from "../storage/local-storage";
import { listenOnPage } from "../window/page-listeners";
import { isMerging, mergedAction, withoutDone } from "./merged-actions";
import { dropKeptWaiting, type MutationRequest } from "./mutate";

export type Unsent = Pick<
  MutationRequest,
  "action" | "queue" | "keep-as" | "kept-by" | "once" | "refetch"
> & {
  readonly "asked-at": number;
};

declare module "../loop/events" {
  interface Events {
    ":mutate/send-unsent": null;
    ":mutate/unsent-found": { readonly unsent: readonly Unsent[] };
    /** The page is closing: what waits behind an earlier action goes now, and stays stored for the next page. */
    ":mutate/send-at-once": { readonly unsent: readonly Unsent[] };
  }
}

declare module "../loop/effects" {
  interface Effects {
    readonly "unsent-actions/keep"?: MutationRequest;
    readonly "unsent-actions/drop"?: MutationRequest;
    /** Tells the caller when the device couldn't keep the change either. */
    readonly "unsent-actions/check"?: MutationRequest;
    readonly "unsent-actions/find"?: true;
  }
}

function prefixOf(system: System): string {
  return `${unsentActionPrefix}${system[":app-state"].value["current-account"]?.id ?? ""}/`;
}

/**
 * Each window keeps its own of what the service joins: typed at one place in two of them, it is no single text. Of
 * anything else the newest takes the place of the others, which would come back over it.
 */
const keeperOf = (system: System, { action, "kept-by": keeper }: MutationRequest) =>
  keeper ?? (isMerging(action) ? system[":broadcast-channel"].tabId : "");

const keyOf = (system: System, request: MutationRequest) =>
  prefixOf(system) + print(request["keep-as"]) + keeperOf(system, request);

/** Safe: only this file writes these keys. */
const read = (system: System, key: string) => system[":editor.system/storage"].read(key) as Unsent | null;

function allUnsent(system: System): readonly Unsent[] {
  const kept = system[":editor.system/storage"].under(prefixOf(system));
  return kept.map(([, value]) => value as Unsent).sort((a, b) => a["asked-at"] - b["asked-at"]);
}

effect("unsent-actions/keep", (request, system) => {
  const { action, queue, "keep-as": place, refetch } = request;
  const key = keyOf(system, request);
  const earlier = read(system, key)?.action;
  if (equal(earlier, action)) return;
  const unsent: Unsent = {
    action: earlier ? mergedAction(earlier, action) : action,
    "keep-as": place,
    "kept-by": keeperOf(system, request),
    once: newId(),
    "asked-at": Date.now(),
    ...(queue && { queue }),
    ...(refetch && { refetch }),
  };
  try {
    system[":editor.system/storage"].write(key, unsent);
  } catch {
    // The store is full. Should the service not take the change either, the writer hears of it.
  }
});

effect("unsent-actions/drop", (request, system) => {
  const storage = system[":editor.system/storage"];
  const key = keyOf(system, request);
  const kept = read(system, key);
  if (!kept) return;
  // A newer change of the same place stays.
  const newer = withoutDone(kept.action, request.action);
  if (!newer || equal(kept.action, request.action)) storage.clear(key);
  else if (!equal(newer, kept.action)) storage.write(key, { ...kept, action: newer, once: newId() });
});

effect("unsent-actions/check", (request, system) => {
  const { "keep-as": _, queue: __, ...unkept } = request;
  if (!read(system, keyOf(system, request))) system.dispatch(event(":mutate/error", unkept));
});

effect("unsent-actions/find", (_, system) => {
  const unsent = allUnsent(system);
  if (unsent.length > 0) system.dispatch(event(":mutate/unsent-found", { unsent }));
});

const sendUnsent = event(":mutate/send-unsent");
afterChangesOf([[":env-info", ":channel", ":connected?"]], sendUnsent);

listenOnPage((system) => {
  system[":dispatcher"].dispatchLater(sendUnsent);
  system.platform.window.addEventListener("pagehide", () => {
    const unsent = allUnsent(system);
    if (unsent.length > 0) system.dispatch(event(":mutate/send-at-once", { unsent }));
  });
});

handle(":mutate/send-unsent", ({ state }) =>
  isChannelConnected(state) && signedInAccount(state) ? { "unsent-actions/find": true } : undefined,
);

// Both send each change by an event of its own, so that one for which the right was lost holds up no other.
handle(":mutate/unsent-found", ({ text }, { unsent }) => {
  const message = text("mutation/late-refusal", "A change that you made offline could not be saved.");
  return {
    "dispatch-after": unsent.map(({ "asked-at": _, ...request }) =>
      event(":mutate", {
        // Earlier versions kept one for all windows.
        "kept-by": "",
        ...request,
        then: request.refetch ?? null,
        "error-notice": { "default-message": message },
      }),
    ),
  };
});

handle(":mutate/send-at-once", ({ state }, { unsent }) => ({
  // The page may live on for a moment, in which older texts would follow the newest ones and replace them.
  "apply-ops": dropKeptWaiting(state),
  "dispatch-after": unsent.map(({ action, once }) => event(":mutate", { action, once })),
}));
