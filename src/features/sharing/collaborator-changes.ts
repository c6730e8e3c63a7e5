/*
 * Changes what a collaborator may do, their colour, or whether they have access at all, and
 * follows up on the result. Role changes and removals of others end in ":collaborators/changed",
 * which reloads the share modal and asks the backend to renew its view of rights in the open
 * draft. That request is remembered under its own id until the backend confirms it or a timer runs
 * out, whichever comes first. Leaving by oneself goes to the desk instead.
 */
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import { type Dict, type Keyword, lookup, print } from "@model/data";
import type { Role } from "@model/sharing/roles";
import { failureNotice } from "./failure-notice";

/**
 * The service's actions name the record "collaborator-id", the events "collab-id"; the handlers
 * translate between them.
 */
type Grant = { readonly "collaborator-id": string };
type Removal = { readonly "collab-id": string; readonly "self?": boolean };
type Refresh = { readonly "request-id": string };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":collaborators/set-role": (change: Grant & { readonly role: Role }) => object;
    ":collaborators/set-color": (change: Grant & { readonly color: string }) => object;
    ":collaborators/remove": (grant: Grant) => object;
    ":collaborators/leave": (grant: Grant) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":collaborators/set-role": { readonly "collab-id": string; readonly role: Role };
    ":collaborators/set-color": { readonly "collab-id": string; readonly color: string };
    ":collaborators/remove": Removal;
    ":collaborators/removed": Removal;
    ":collaborators/changed": null;
    /** Has the service confirm that changed rights hold in the open draft. */
    ":collaborators/invalidate-authorization-cache": null;
    ":backend/authorization-cache-invalidated": Refresh;
    ":collaborators/authorization-cache-timeout": Refresh;
  }
}

/**
 * Holds the ids of requests awaiting confirmation. It is optional, as it doesn't exist before the
 * first one.
 */
declare module "@client/core/state/state" {
  interface EditState {
    readonly "access-refreshes"?: Dict<string, boolean>;
  }
}

/**
 * In milliseconds, so a confirmation has 20 seconds to arrive before the user is warned.
 */
const CONFIRMED_WITHIN = 20_000;
const refreshes = [":edit", ":access-refreshes"] as const;

export const colorFlag = (id: string): Keyword => `:collab-color/${id}`;
/**
 * Shared by the mutation and whatever shows its progress; building it here keeps the key the same
 * on both sides.
 */
export const roleChangeKey = (id: string) => [":share-modal/role-change", id];

handle(":collaborators/set-role", (context, { "collab-id": id, role }) => ({
  mutate: [
    {
      action: action(":collaborators/set-role", { "collaborator-id": id, role }),
      key: roleChangeKey(id),
      then: event(":collaborators/changed"),
      ...failureNotice(context),
    },
  ],
}));

// Closes the colour picker at once, without waiting for the answer. A colour has no bearing on
// rights, so success just reloads the modal and skips the authorization step.
handle(":collaborators/set-color", (context, { "collab-id": id, color }) => ({
  dispatch: [event(":ui/toggle-off", { flag: colorFlag(id) })],
  mutate: [
    {
      action: action(":collaborators/set-color", { "collaborator-id": id, color }),
      then: event(":share-modal/reload"),
      ...failureNotice(context),
    },
  ],
}));

// Removing oneself is a different action from removing someone else, though both take the same
// grant. The whole removal is passed on, because the next handler needs "self?" to choose what
// follows.
handle(":collaborators/remove", ({ text }, removal) => {
  const grant = { "collaborator-id": removal["collab-id"] };
  const message = text("share/remove-failed", "Error removing collaborator");
  return {
    mutate: [
      {
        action: removal["self?"]
          ? action(":collaborators/leave", grant)
          : action(":collaborators/remove", grant),
        key: [":collaborators/removal", removal["collab-id"]],
        then: event(":collaborators/removed", removal),
        "on-error": event(":notifications/show", { kind: ":error", message, "contact-support?": true }),
      },
    ],
  };
});

// The answer has brought the record as revoked.
handle(":collaborators/removed", ({ text }, removal) => {
  // For someone else the modal stays open and is refreshed, and the open draft's rights are
  // renewed.
  if (!removal["self?"]) return { "dispatch-after": [event(":collaborators/changed")] };
  const message = text("share/removed-yourself", "You removed yourself as collaborator");
  // After leaving, the user may no longer see what is open, so the app moves to the desk, closes
  // the modal and fetches the desk again. The message goes away after 3 seconds.
  return {
    dispatch: [
      event(":transition", { topic: topic(":desk") }),
      event(":share-modal/toggle", { "close?": true }),
      event(":desk/fetch", { "force?": true }),
      event(":notifications/show", { kind: ":success", message, "disappear-after": 3000 }),
    ],
  };
});

handle(":collaborators/changed", () => ({
  "dispatch-after": [event(":share-modal/reload"), event(":collaborators/invalidate-authorization-cache")],
}));

// Matters only while a draft is open; on other topics nothing is sent. The id is recorded, sent to
// the backend and given to the timer in one step, so the confirmation and the timeout speak of the
// same request even when several overlap.
handle(":collaborators/invalidate-authorization-cache", ({ state, newId }) => {
  if (state.topic?.[0] !== ":drafts") return undefined;
  const refresh = { "request-id": newId() };
  return {
    "apply-ops": [setAt([...refreshes, refresh["request-id"]], true)],
    backend: [[":authorization/invalidate-topic-cache", { ...refresh, topic: state.topic }]],
    dispatch: [
      { event: event(":collaborators/authorization-cache-timeout", refresh), "delay-ms": CONFIRMED_WITHIN },
    ],
  };
});

// Forgets the request, which silences its timer. An id that isn't waiting, such as one that has
// already timed out, is ignored.
handle(":backend/authorization-cache-invalidated", ({ state }, { "request-id": id }) =>
  lookup(state.edit?.["access-refreshes"], id) ? { "apply-ops": [{ p: refreshes, unset: id }] } : undefined,
);

// The timer isn't cancelled on confirmation; it still fires, finds its id gone and stops here.
handle(":collaborators/authorization-cache-timeout", ({ state, text }, { "request-id": id }) => {
  if (!lookup(state.edit?.["access-refreshes"], id)) return undefined;
  const message = text(
    "collaborators/authorization-cache-invalidation-failed",
    "Access was updated, but we couldn't confirm that it took effect in the open document. Reload the document to ensure the change is applied.",
  );
  // Clearing the id means a late confirmation changes nothing. The change itself has gone through
  // by now, so the user gets a warning rather than an error, and the tracker gets the topic as
  // text.
  return {
    "error-tracker": {
      "error-msg": "authorization-cache-invalidation--timeout",
      "request-id": id,
      topic: print(state.topic),
    },
    "apply-ops": [{ p: refreshes, unset: id }],
    dispatch: [event(":notifications/show", { kind: ":warn", message })],
  };
});
