import { type AppEvent, event, handle } from "@client/core/loop/events";
import type { TopicOf } from "@client/core/routes/topics";
import type { AccountId } from "@client/core/state/account";
import type { State } from "@client/core/state/state";
import { type Dict, entries, lookup, type ValueSet } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

/** One window of one writer. */
export type SessionKey = readonly [accountId: AccountId, connectionId: string];

type Session = { readonly "session-id": SessionKey };
type AlternateSession = Session & { readonly "alt-topic": TopicOf<":drafts"> };

declare module "@client/core/state/state" {
  interface EditState {
    /** The windows that show the draft. */
    readonly collab?: { readonly sessions?: ValueSet<SessionKey> };
    /** Those of the script's other drafts. */
    readonly "alt-draft-sessions"?: Dict<DraftId, ValueSet<SessionKey>>;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":backend/collab-joined": Session;
    ":backend/collab-left": Session;
    /** The same for another draft of the open script. */
    ":backend/alt-collab-joined": AlternateSession;
    ":backend/alt-collab-left": AlternateSession;
  }
}

const sessions = [":edit", ":collab", ":sessions"] as const;
const alternateSessions = ({ "alt-topic": topic }: AlternateSession) => [
  ":edit",
  ":alt-draft-sessions",
  topic[1],
];

/** Takes away the carets of those who left while this window was away. */
export function caretsOfGone(state: State, present: Iterable<SessionKey>): readonly AppEvent[] {
  const accounts = new Set(Array.from(present, ([account]) => account));
  const carets = entries(state.edit?.["collab-state"]?.["remote-selections"]?.accounts);
  return Array.from(carets).flatMap(([account, cursor]) =>
    cursor && !accounts.has(account) ? [event(":collab/cursor", { account, cursor: null })] : [],
  );
}

handle(":backend/collab-joined", ({ state }, { "session-id": key }) => {
  const { id, "script-id": scriptId } = state.edit?.draft ?? {};
  const isKnown = lookup(state.edit?.collabs?.["by-account"], key[0]);
  return {
    "apply-ops": [{ p: sessions, add: key }],
    dispatch: [
      // Whoever comes sees also those who rest.
      event(":selection/show-co-writers"),
      ...(isKnown || !id || !scriptId
        ? []
        : [event(":backend/draft-updated", { "script-id": scriptId, "draft-id": id })]),
    ],
  };
});

handle(":backend/collab-left", (_, { "session-id": key }) => ({
  "apply-ops": [{ p: sessions, rem: key }],
  dispatch: [event(":collab/cursor", { account: key[0], cursor: null })],
}));

handle(":backend/alt-collab-joined", (_, session) => ({
  "apply-ops": [{ p: alternateSessions(session), add: session["session-id"] }],
}));

handle(":backend/alt-collab-left", (_, session) => ({
  "apply-ops": [{ p: alternateSessions(session), rem: session["session-id"] }],
}));
