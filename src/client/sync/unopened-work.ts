import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { signedInAccount } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { unlockRequest } from "./stored-work";

// Work of drafts that no window shows, such as one that was written offline and closed. It leaves this device from
// any screen, as soon as there is a line.

type OfTopic = { readonly topic: Topic };

declare module "@client/core/loop/events" {
  interface Events {
    ":sync/send-unopened-work": null;
    ":sync/list-unopened-work": null;
    ":sync/unopened-work-listed": { readonly data?: readonly Topic[] };
    ":sync/take-record": OfTopic;
    /** No other window shows the draft, so its record can go. */
    ":sync/record-held": OfTopic;
    ":sync/record-left": OfTopic;
    ":sync/record-in-use": OfTopic & { readonly tries?: number };
  }
}

afterChangesOf([[":topic"]], event(":sync/send-unopened-work"));

handle(":sync/send-unopened-work", ({ state }) =>
  isChannelConnected(state) && state.topic && signedInAccount(state)
    ? {
        "rescued-work/store": ":all",
        db: [{ event: [":db/flush"], then: event(":sync/list-unopened-work") }],
      }
    : undefined,
);

handle(":sync/list-unopened-work", () => ({
  db: [{ event: [":db/work-topics"], then: event(":sync/unopened-work-listed", {}) }],
}));

handle(":sync/unopened-work-listed", (_, { data: topics = [] }) => ({
  dispatch: topics.map((topic) => event(":sync/take-record", { topic })),
}));

/** Not when the disk was too slow for the draft's opening, or was closed. */
const isOfThisWindow = ({ topic: open, edit }: State, topic: Topic): boolean => {
  const wip = edit?.wip;
  const isUnread = wip?.["not-found?"] && !wip["persisted?"] && !wip["init-id"] && !wip.lock;
  return equal(topic, open) && !isUnread;
};

handle(":sync/take-record", ({ state }, { topic }) =>
  isOfThisWindow(state, topic)
    ? undefined
    : {
        "draft-lock/take": {
          "draft-id": topic[1] as DraftId,
          "exclusive?": true,
          then: event(":sync/record-held", { topic }),
          "on-lost": event(":db.wip/lock-lost", { topic }),
          "on-busy": event(":sync/record-in-use", { topic }),
        },
      },
);

handle(":sync/record-held", ({ state }, { topic }) => {
  const left = event(":sync/record-left", { topic });
  // It may have been opened here meanwhile, and then sends its edits itself.
  if (isOfThisWindow(state, topic)) return { dispatch: [left] };
  return {
    "apply-ops": [setAt([":records-in-hand", topic[1] as DraftId], true)],
    "rescued-work/store": topic,
    "db/leave-record": { topic, then: left },
  };
});

handle(":sync/record-left", (_, { topic }) => ({
  "apply-ops": [{ p: [":records-in-hand"], unset: topic[1] as DraftId }],
  db: [unlockRequest(topic)],
  dispatch: [event(":sync/send-left-work", { topic })],
}));

handle(":sync/record-in-use", (_, { topic, tries = 1 }) =>
  tries === 1
    ? { db: [unlockRequest(topic)], dispatch: [event(":sync/send-left-work", { topic })] }
    : undefined,
);
