// Names and other texts of records can be typed without a line. The newest change of each place waits on this device,
// also through a reload, and is sent with the next connection.
import { equal, print } from "@model/data";
import type { System } from "../loop/components";
import { effect } from "../loop/effects";
import { event, handle } from "../loop/events";
import { afterChangesOf } from "../loop/path-watchers";
import { isChannelConnected } from "../state/accessors";
import { unsentActionPrefix } from "../storage/local-storage";
import type { MutationRequest } from "./mutate";

type Unsent = Pick<MutationRequest, "action" | "queue" | "keep-as"> & { readonly "asked-at": number };

declare module "../loop/events" {
  interface Events {
    ":mutate/send-unsent": null;
    ":mutate/unsent-found": { readonly unsent: readonly Unsent[] };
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

const keyOf = (system: System, request: MutationRequest) => prefixOf(system) + print(request["keep-as"]);

/** Safe: only this file writes these keys. */
const read = (system: System, key: string) => system[":editor.system/storage"].read(key) as Unsent | null;

effect("unsent-actions/keep", (request, system) => {
  const { action, queue, "keep-as": place } = request;
  const unsent: Unsent = { action, "keep-as": place, "asked-at": Date.now(), ...(queue && { queue }) };
  try {
    system[":editor.system/storage"].write(keyOf(system, request), unsent);
  } catch {
    // The store is full. Should the service not take the change either, the writer hears of it.
  }
});

effect("unsent-actions/drop", (request, system) => {
  const key = keyOf(system, request);
  // A newer change of the same place stays.
  if (equal(read(system, key)?.action, request.action)) system[":editor.system/storage"].clear(key);
});

effect("unsent-actions/check", (request, system) => {
  const { "keep-as": _, queue: __, ...unkept } = request;
  if (!read(system, keyOf(system, request))) system.dispatch(event(":mutate/error", unkept));
});

effect("unsent-actions/find", (_, system) => {
  const keys = system[":editor.system/storage"].keys().filter((key) => key.startsWith(prefixOf(system)));
  const unsent = keys.flatMap((key) => read(system, key) ?? []);
  if (unsent.length > 0) system.dispatch(event(":mutate/unsent-found", { unsent }));
});

afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":mutate/send-unsent"));

/** For a request that failed while the line stands, so that no connection will follow. In milliseconds. */
export const RETRY_AFTER = 5000;

handle(":mutate/send-unsent", ({ state }) =>
  isChannelConnected(state) && state["current-account"] ? { "unsent-actions/find": true } : undefined,
);

handle(":mutate/unsent-found", ({ text }, { unsent }) => {
  const message = text("mutation/late-refusal", "A change that you made offline could not be saved.");
  return {
    mutate: unsent
      .toSorted((a, b) => a["asked-at"] - b["asked-at"])
      .map(({ "asked-at": _, ...request }) => ({
        ...request,
        "error-notice": { "default-message": message },
      })),
  };
});
