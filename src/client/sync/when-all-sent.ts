import { afterEachEvent } from "@client/core/loop/event-loop";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { DraftId } from "@model/document/paragraph";
import { hasUnsentWork } from "./outbox";

/** A step that needs the service to have every word: a snapshot, a copy, a merge, a reload. */
type AllSentRequest = {
  readonly then: AppEvent;
  /** Further drafts whose stored work counts; that of the open draft always does. */
  readonly "draft-ids"?: readonly DraftId[];
  /** Follows in place of `then` when a draft has work that doesn't arrive, such as that of another window. */
  readonly "on-stored-work": AppEvent;
  /** How often left work was sent and waited for. */
  readonly tries?: number;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Waits as long as it takes, also offline. Leaving the draft gives the step up. */
    ":when-all-sent": AllSentRequest;
    ":sync/all-sent": null;
    ":sync/stored-work-found": { readonly request: AllSentRequest; readonly data?: readonly Topic[] };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "when-all-sent"?: readonly AllSentRequest[] | null;
  }
}

const MOST_TRIES = 5;
const PAUSE = 400;

const isAllSent = (state: State): boolean => {
  const { wip, loading } = state.edit ?? {};
  if (state.topic?.[0] === ":drafts" && loading !== ":done") return false;
  return !state.outbox || !(hasUnsentWork(state) || wip?.["persisted?"] || wip?.["init-id"]);
};

handle(":when-all-sent", (_, request) => ({
  "apply-ops": [{ p: [":edit", ":when-all-sent"], push: request }],
}));

afterEachEvent((system) => {
  const state = system[":app-state"].value;
  if (state.edit?.["when-all-sent"] && isAllSent(state)) system.dispatch(event(":sync/all-sent"));
});

handle(":sync/all-sent", ({ state }) => ({
  "apply-ops": [setAt([":edit", ":when-all-sent"], null)],
  db: (state.edit?.["when-all-sent"] ?? []).map((request) => {
    const open = state.topic?.[0] === ":drafts" ? [state.topic] : [];
    const topics = [...open, ...(request["draft-ids"] ?? []).map((id) => topic(":drafts", id))];
    return { event: [":db/find-work", { topics }], then: event(":sync/stored-work-found", { request }) };
  }),
}));

handle(":sync/stored-work-found", ({ state }, { request, data: topics = [] }) => {
  if (topics.length === 0)
    return { "dispatch-after": [isAllSent(state) ? request.then : event(":when-all-sent", request)] };
  const tries = (request.tries ?? 0) + 1;
  if (tries > MOST_TRIES) return { "dispatch-after": [request["on-stored-work"]] };
  return {
    dispatch: [
      event(":sync/send-unopened-work"),
      ...topics.map((found) => event(":sync/send-left-work", { topic: found })),
      { event: event(":when-all-sent", { ...request, tries }), "delay-ms": PAUSE },
    ],
  };
});
