// What the browser's database holds of the desk's drafts.

import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { isDeskTopic } from "@client/core/records/desk-records";
import { hasDraft, type Script } from "@client/core/records/script-records";
import { type Topic, topic } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, values } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

declare module "./desk-state" {
  interface DeskState {
    readonly "db-index"?: {
      /** The drafts with stored work. */
      readonly wip?: readonly DraftId[];
      /** The last change of each copy in the offline cache. */
      readonly "state-cache"?: Dict<DraftId, number | null>;
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** `pause` is how long to wait before the next look. */
    ":desk/index-database": { readonly pause?: number };
    ":desk/line-changed": null;
    ":desk/work-found": { readonly pause: number; readonly data?: readonly Topic[] };
    /** The offline cache may have another copy of the draft now. */
    ":db/add-cache": { readonly item: readonly [":drafts", DraftId] };
    ":desk/cached-draft-read": {
      readonly "draft-id": DraftId;
      readonly data?: { readonly "change-id"?: number } | null;
    };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":desk/drafts-with-work": () => readonly DraftId[] | undefined;
    /** Scripts with edits on this device that the service doesn't have yet. */
    ":desk/unsynced-scripts": () => readonly { readonly script: Script; readonly draftId: DraftId }[];
    /** Of the copy in the offline cache, once somebody has asked for it with `:db/add-cache`. */
    ":desk/cached-change-id": (id: DraftId) => number | null | undefined;
    ":desk/fetching-draft?": (id: DraftId) => boolean | undefined;
  }
}

const workPath = [":desk/state", ":db-index", ":wip"] as const;
const cachedPath = (id: DraftId) => [":desk/state", ":db-index", ":state-cache", id] as const;

pathQueries({
  ":desk/drafts-with-work": workPath,
  ":desk/cached-change-id": cachedPath,
  ":desk/fetching-draft?": (id) => [":drafts", id, ":remote/loading?"],
});

query(":desk/unsynced-scripts", () => ({
  inputs: [question(":desk/scripts"), question(":desk/drafts-with-work")],
  derive: (scripts: readonly Script[], ids: readonly DraftId[] | undefined) =>
    scripts.flatMap((script) => {
      const draftId = ids?.find((id) => hasDraft(script, id));
      return draftId && !script["archived?"] ? [{ script, draftId }] : [];
    }),
}));

/** With a line, another window that shows a draft has sent its edits about then. */
const LOOK_AGAIN = 2000;
const LONGEST_PAUSE = 3_600_000;

handle(":desk/index-database", ({ state }, payload) => {
  const scripts = [...values(state["scripts/stale"])];
  const topics = scripts.flatMap((script) =>
    Array.from(script["draft-ids"] ?? [], (id) => topic(":drafts", id)),
  );
  return {
    db: [
      {
        event: [":db/find-work", { topics }],
        then: event(":desk/work-found", { pause: payload?.pause ?? LOOK_AGAIN }),
      },
    ],
  };
});

handle(":desk/work-found", ({ state }, { pause, data: topics = [] }) => {
  // Some of it may be another window's to send, and one that sleeps may need hours.
  const next = {
    event: event(":desk/index-database", { pause: Math.min(2 * pause, LONGEST_PAUSE) }),
    "delay-ms": pause,
  };
  const looksAgain = isDeskTopic(state.topic) && isChannelConnected(state);
  return {
    "apply-ops": [
      setAt(
        workPath,
        topics.map((found) => found[1] as DraftId),
      ),
    ],
    dispatch: topics.length > 0 ? [event(":sync/send-unopened-work"), ...(looksAgain ? [next] : [])] : [],
  };
});

afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":desk/line-changed"));

handle(":desk/line-changed", ({ state }) =>
  isChannelConnected(state) && isDeskTopic(state.topic)
    ? { dispatch: [event(":desk/index-database")] }
    : undefined,
);

handle(":db/add-cache", (_, { item }) => ({
  db: [
    {
      event: [":db/read-cache", { path: item }],
      then: event(":desk/cached-draft-read", { "draft-id": item[1] }),
    },
  ],
}));

handle(":desk/cached-draft-read", (_, { "draft-id": id, data }) => ({
  "apply-ops": [setAt(cachedPath(id), data?.["change-id"] ?? null)],
}));
