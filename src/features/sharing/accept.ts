/*
 * Takes an invitation from its link or from the desk to the place it opens. Entering a
 * ":collaborate" topic fetches the invitation by token; once loaded, a guest invitation may go
 * straight to login, while others wait for ":invitations/accept". That mutation leads to
 * ":invitations/accepted", which marks the record, tells the user and moves to the project or
 * draft. Declining goes through the service as well and then reloads the desk. The modules
 * declared here add these names to the client's typed events, queries and mutations.
 */
import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { onTopic, type Topic, topic } from "@client/core/routes/topics";
import { type Account, isGuest } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import { type Answer, query, question } from "@client/core/views/queries";
import { type Dict, dict, getIn, lookup, type Path } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { failureNotice } from "./failure-notice";
import type { Invitation } from "./share-target";

/**
 * Either a token or an id, told apart with "in"; both handlers that need a status key or a
 * follow-up rely on that.
 */
type Named = { readonly token: string } | { readonly id: string };

/** Without an `info` it is no longer valid. */
export type LoadedInvitation = Partial<Invitation> & { readonly "remote/loading?"?: boolean };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":invitations/accept": (invitation: Named) => object;
    ":invitations/reject": (invitation: { readonly id: string }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":invitations/loaded": { readonly token: string };
    /** By its token, or by its id when it was sent to this account. Its status key has the same. */
    ":invitations/accept": Named;
    /** The service adds both; the draft is the one to open, for a copy the new one. */
    ":invitations/accepted": { readonly id?: string; readonly "draft-id"?: string; readonly token?: string };
    ":invitations/decline": { readonly id: string };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":invitations/by-token": (token: string) => LoadedInvitation | null | undefined;
    ":invitations/all": () => Dict<string, Invitation | null> | undefined;
    ":invitations/received": () => readonly Invitation[];
  }
}

/**
 * The query and the fetch share this path, so what is fetched lands where the view and the loaded
 * handler look.
 */
const byToken = (token: string): Path => [":invitations/by-token", token];

query(":invitations/by-token", byToken);
query(":invitations/all", () => [":invitations"]);
// Lists the invitations named by the desk's data, in that order. Ids whose record is missing or
// null are dropped, and so are those already accepted, which is why stamping "accepted-at" removes
// one from the list.
query(":invitations/received", () => ({
  inputs: [question(":desk/data"), question(":invitations/all")],
  derive: (desk: Answer<":desk/data">, all: Answer<":invitations/all">) =>
    (desk?.["invitation-ids"] ?? [])
      .flatMap((id) => lookup(all, id) ?? [])
      .filter((invitation) => !invitation["accepted-at"]),
}));

/** A guest has one draft and can accept nothing more. */
export const canAccept = (account: Account | null | undefined): boolean =>
  Boolean(account?.id) && !isGuest(account);

/**
 * A project invitation opens the project on the desk, whatever draft is given. Otherwise the given
 * draft is used, and the invitation's first draft only when the argument is undefined.
 */
export const invitedTopic = (
  invitation: Partial<Invitation>,
  draftId = invitation["first-draft-id"],
): Topic =>
  invitation["project-id"]
    ? topic(":desk", ":projects", invitation["project-id"])
    : topic(":drafts", draftId as DraftId);

onTopic(":collaborate", {
  transition(_, entered): Effects {
    const [, token] = entered;
    // The address was cut off on its way.
    if (!token) return { dispatch: [event(":transition", { topic: topic(":desk") })] };
    // Sets the address and the loading mark along with the fetch. The fetch is forced and
    // uncached, so that an earlier answer for the same token doesn't stand in for the invitation's
    // present state.
    return {
      "set-browser-path": { path: `/collaborate/${token}`, topic: entered },
      "apply-ops": [setAt([":edit", ":loading"], ":invitation")],
      dispatch: [
        event(":remote/fetch", {
          path: byToken(token),
          remote: question(":invitations/by-token", token),
          "force?": true,
          "no-cache?": true,
          then: event(":invitations/loaded", { token }),
          "on-error": errorNotice("Error loading invitation.", "invitation/load-error"),
        }),
      ],
    };
  },
});

// Goes on by itself only for a valid guest invitation that hasn't been accepted; in the other
// cases it does nothing and the screen stays.
handle(":invitations/loaded", ({ state }, { token }) => {
  const invitation = getIn(state, byToken(token)) as LoadedInvitation | undefined;
  // The answer may arrive after the user has moved on, or opened another token, and must not pull
  // them away then.
  const isShown = state.topic?.[0] === ":collaborate" && state.topic[1] === token;
  if (!isShown || !invitation?.info?.["guest?"] || invitation["accepted-at"]) return undefined;
  // Someone with a full account isn't logged in as a guest; they are left to accept the invitation
  // themselves.
  if (canAccept(state["current-account"])) return undefined;
  return { dispatch: [event(":login/submit", { token, "next-topic": invitedTopic(invitation) })] };
});

// The token or id is also the last part of the key, so the state of one invitation's request can
// be told from another's. Only a token is passed on to the follow-up event, where it marks that
// the invitation came by link.
handle(":invitations/accept", (context, named) => ({
  mutate: [
    {
      action: action(":invitations/accept", named),
      key: [":invitations/accept", "token" in named ? named.token : named.id],
      then: event(":invitations/accepted", "token" in named ? { token: named.token } : {}),
      ...failureNotice(context),
    },
  ],
}));

// Looks the record up by the id that came with the answer and does nothing if it isn't in the
// state. For a copy, the draft id in the event is the new draft, so it takes precedence over the
// invitation's first draft.
handle(":invitations/accepted", ({ state, now, text }, { id = "", "draft-id": draftId, token }) => {
  const path = [":invitations", id];
  const invitation = getIn(state, path) as Invitation | undefined;
  if (!invitation) return undefined;
  // The same stamped record goes into the state and the cache, which keeps the two in step.
  const accepted = { ...invitation, "accepted-at": new Date(now) };
  const message = invitation.info["copy?"]
    ? text("invitations/copy-done", "Copy done")
    : text("invitations/accepted", "Invitation accepted");
  const then = event(":notifications/flash", { message, emoji: "✅" });
  // For a board invitation the entry view is set together with the record, ahead of opening the
  // draft. With a token, the guest's comments are asked for under "dispatch-first", apart from the
  // transition. The desk is fetched anew because what it lists has changed.
  return {
    "apply-ops": [
      { p: path, set: accepted },
      ...(invitation.info["board?"] ? [setAt([":entry-state", ":view"], ":board")] : []),
    ],
    "cache-write": { content: dict([[path, accepted]]) },
    "dispatch-first": token ? [event(":comments/take-from-guest", { token })] : [],
    dispatch: [
      event(":transition", { topic: invitedTopic(invitation, draftId), "leaves?": true, then }),
      event(":desk/fetch", { "force?": true }),
    ],
  };
});

// The record isn't touched here. The list of received invitations starts from the desk's ids, so
// the forced fetch is what brings it up to date.
handle(":invitations/decline", (context, { id }) => ({
  mutate: [
    {
      action: action(":invitations/reject", { id }),
      key: [":invitations/reject", id],
      then: event(":desk/fetch", { "force?": true }),
      ...failureNotice(context),
    },
  ],
}));
