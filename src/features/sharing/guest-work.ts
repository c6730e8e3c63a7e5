import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import type { LeftWork, WorkInProgress } from "@client/core/storage/database-commands";
import { handOver } from "@client/sync/left-work";
import { unlockRequest } from "@client/sync/stored-work";
import { type Dict, decode, entries, equal, setOf } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

// A guest who has signed up or logged in never comes back as the guest. Their key stays in this browser, so
// whoever is signed in next carries their work to the service with it. The work stays the guest's and is never shown.

type Guest = { readonly "account-id": string; readonly "guest-token": string };
type Place = { readonly guest: Guest; readonly topic: Topic };

declare module "@client/core/loop/events" {
  interface Events {
    ":sharing/send-guest-work": null;
    ":sharing/list-work-of-guest": { readonly guest: Guest };
    ":sharing/work-of-guest-listed": { readonly guest: Guest; readonly data?: readonly unknown[] };
    ":sharing/lock-work-of-guest": Place;
    ":sharing/work-of-guest-locked": Place;
    ":sharing/work-of-guest-in-use": Place;
    ":sharing/work-of-guest-read": { readonly guest: Guest; readonly data?: readonly LeftWork[] };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "find-former-guests"?: { readonly except: string };
  }
}

/** Where a stored text of work has to go; nowhere when no draft will take it. */
export function topicToSend(text: unknown): readonly Topic[] {
  try {
    const work = decode(String(text)) as WorkInProgress;
    return work.topic && !work["uploaded?"] ? [work.topic] : [];
  } catch {
    return []; // it stays where it is, and goes to support with a logout
  }
}

effect("find-former-guests", ({ except }, system) => {
  // Safe: only a guest's login writes it.
  const tokens = system[":editor.system/storage"].readLocal("guest-account-tokens") as Dict<
    string,
    string
  > | null;
  for (const [id, token] of tokens ? entries(tokens) : []) {
    const guest = { "account-id": id, "guest-token": token };
    if (id !== except) system.dispatch(event(":sharing/list-work-of-guest", { guest }));
  }
});

handle(":sharing/send-guest-work", ({ state }) => {
  const id = state["current-account"]?.id;
  return id ? { "find-former-guests": { except: id } } : undefined;
});

handle(":sharing/list-work-of-guest", (_, { guest }) => ({
  "dispatch-first": [event(":sync/store-rescued-work")],
  db: [
    {
      event: [":db/list", { store: "wip", "account-id": guest["account-id"] }],
      then: event(":sharing/work-of-guest-listed", { guest }),
    },
  ],
  // What they had to leave behind when they lost access is in scripts of the guest's own.
  backend: [[":sharing/bring-guest", { "guest-token": guest["guest-token"] }]],
}));

const readLeftWork = ({ guest, topic }: Place) =>
  ({
    event: [":db/read-left-wips", { topic, "account-id": guest["account-id"] }],
    then: event(":sharing/work-of-guest-read", { guest }),
  }) as const;

handle(":sharing/work-of-guest-listed", (_, { guest, data = [] }) => ({
  dispatch: [...setOf(data.flatMap(topicToSend))].map((topic) =>
    event(":sharing/lock-work-of-guest", { guest, topic }),
  ),
}));

// The guest may still be writing in another tab, which would send the same edits under another id. The opening
// of a draft takes the lock itself, and asks again afterwards.
handle(":sharing/lock-work-of-guest", ({ state }, place) =>
  equal(place.topic, state.topic)
    ? { db: [readLeftWork(place)] }
    : {
        "draft-lock/take": {
          "draft-id": place.topic[1] as DraftId,
          then: event(":sharing/work-of-guest-locked", place),
          "on-busy": event(":sharing/work-of-guest-in-use", place),
          // For the draft, should it be opened here meanwhile.
          "on-lost": event(":db.wip/lock-lost", { topic: place.topic }),
        },
      },
);

// The record stays with the window that writes it.
handle(":sharing/work-of-guest-in-use", (_, place) => ({
  db: [unlockRequest(place.topic), readLeftWork(place)],
}));

handle(":sharing/work-of-guest-locked", (_, place) => ({
  "dispatch-first": [event(":sync/store-rescued-work")],
  // Asking for one's own record makes left work of another account's.
  db: [{ event: [":db/read-wip", { topic: place.topic }] }, readLeftWork(place), unlockRequest(place.topic)],
}));

handle(":sharing/work-of-guest-read", (_, { guest, data = [] }) => ({
  backend: data
    .filter((work) => work["account-id"] === guest["account-id"] && !work["unreadable?"])
    .map((work) => handOver(work, guest["guest-token"])),
}));
