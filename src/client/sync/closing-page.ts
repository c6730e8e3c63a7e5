import { withEntry } from "@client/core/channels/backend-request";
import { log } from "@client/core/errors/log";
import type { System } from "@client/core/loop/components";
import { effect } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { workOwner } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import { isForeignWork, type LeftWork, replacesRecord } from "@client/core/storage/database-commands";
import { leftWorkPrefix } from "@client/core/storage/local-storage";
import { listenOnPage } from "@client/core/window/page-listeners";
import { equal, getIn } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { handOver, type RescuedWork, rescueOf, worksOnWayToDisk } from "./left-work";
import { hasUnsentWork, wholeOutbox } from "./outbox";
import { isRecordInHand } from "./stored-work";

// The browser database finishes no write for a page that is being closed. Local storage does, so the last edits
// wait there until the next page takes them in as left work.

declare module "@client/core/loop/events" {
  interface Events {
    /** `storing?`: edits are still on their way into the browser database. */
    ":sync/page-closing": { readonly "storing?": boolean };
    /** The browser had kept the closed page and shows it again. */
    ":sync/page-restored": null;
    /** Takes in what other tabs have left as they closed, so that a logout sees it. */
    ":sync/store-rescued-work": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** With `hand-over?` the service gets it at once as well, if it can be reached. */
    readonly "rescued-work/add"?: { readonly works: readonly RescuedWork[]; readonly "hand-over?"?: boolean };
    /** Moves that of one draft or of all into the browser database, before anything that is asked of it later. */
    readonly "rescued-work/store"?: Topic | ":all";
    /** Reads a draft's stored work; `then` gets it as `wip`, and nothing there when none can be read. */
    readonly "db/load-wip"?: { readonly topic: Topic; readonly then: AppEvent } | null | false;
    /** Makes left work of a draft's own record. */
    readonly "db/leave-record"?: { readonly topic: Topic; readonly then: AppEvent } | null | false;
  }
}

const keyOf = (topic: Topic): string => leftWorkPrefix + topic[1];

const rescuedTopics = (system: System): readonly Topic[] =>
  system[":editor.system/storage"]
    .keys()
    .filter((key) => key.startsWith(leftWorkPrefix))
    .map((key) => topicOf(":drafts", key.slice(leftWorkPrefix.length) as DraftId));

function rescuedWork(system: System, topic: Topic): readonly LeftWork[] {
  try {
    // Safe: only this file writes these keys.
    return (system[":editor.system/storage"].read(keyOf(topic)) ?? []) as readonly LeftWork[];
  } catch (error) {
    log.warn("editor.events.db", "Unreadable rescued work", error);
    return [];
  }
}

function keep(system: System, topic: Topic, works: readonly LeftWork[]): boolean {
  const storage = system[":editor.system/storage"];
  try {
    if (works.length > 0) storage.write(keyOf(topic), works);
    else storage.clear(keyOf(topic));
    return true;
  } catch (error) {
    log.warn("editor.events.db", "Rescued work not stored", error);
    return false;
  }
}

effect("rescued-work/add", ({ works, "hand-over?": handsOver }, system) => {
  for (const work of works) {
    const isKept = keep(system, work.topic, [...rescuedWork(system, work.topic), work]);
    // Where it isn't kept, its record would bring the same edits again.
    if (handsOver && (isKept || !work["replaces-record?"])) system[":channel"].publish(handOver(work));
  }
});

const askerOf = (system: System) => workOwner(system[":app-state"].value["current-account"]);

function store(which: Topic | ":all", system: System): void {
  const asker = askerOf(system);
  const ask = system[":editor.system/persist-buffer"];
  for (const topic of which === ":all" ? rescuedTopics(system) : [which]) {
    for (const work of rescuedWork(system, topic)) {
      const isSame = (other: LeftWork) => other["work-id"] === work["work-id"];
      const change = (works: readonly LeftWork[]) =>
        keep(system, topic, [...rescuedWork(system, topic).filter((other) => !isSame(other)), ...works]);
      // Without a database the service gets it from here, each time the draft is opened.
      const send = () => isForeignWork(work, asker) || system[":channel"].publish(handOver(work));
      const replaces = work["replaces-record?"];
      ask({ event: [":db/leave-wip", work], then: () => change([]), "on-error": replaces ? () => {} : send });
      if (!replaces) continue;
      const dropped = () => {
        if (!rescuedWork(system, topic).some(isSame)) return;
        change([{ ...work, "replaces-record?": false }]);
        send();
      };
      // Before anything that is asked of the disk later: whoever found the record would send its edits once more.
      ask({ event: [":db/drop-replaced", work], then: dropped, "on-error": () => {} });
    }
  }
}

effect("rescued-work/store", store);

/**
 * Reads a draft's record, unless there is work that replaces it. Twice, since while it is read the window that lost the
 * draft's lock may leave such work, and any other one may take that to the disk.
 */
function readRecord(topic: Topic, system: System, then: (record: unknown) => void, last?: unknown): void {
  store(topic, system);
  const found = (record: unknown) => {
    const isSame = last && equal(getIn(last, [":persisted-at"]), getIn(record, [":persisted-at"]));
    if (record && !isSame && !getIn(record, [":unreadable?"])) {
      readRecord(topic, system, then, record);
      return;
    }
    const isReplaced = record && rescuedWork(system, topic).some((work) => replacesRecord(work, record));
    if (isReplaced) store(topic, system);
    then(isReplaced ? null : record);
  };
  system[":editor.system/persist-buffer"]({
    event: [":db/read-wip", { ...askerOf(system), topic }],
    then: found,
    // Without a browser database the draft opens all the same.
    "on-error": () => then(null),
  });
}

effect("db/load-wip", ({ topic, then }, system) =>
  readRecord(topic, system, (wip) => system.dispatch(withEntry(then, ":wip", wip))),
);

effect("db/leave-record", ({ topic, then }, system) => {
  const done = () => system.dispatch(then);
  readRecord(topic, system, (record) => {
    // A window that has taken the lock by force has read it too, and sends it.
    if (!record || !isRecordInHand(system[":app-state"].value, topic)) done();
    else
      system[":editor.system/persist-buffer"]({
        event: [":db/leave-record", { topic }],
        then: done,
        "on-error": done,
      });
  });
});

handle(":sync/store-rescued-work", () => ({ "rescued-work/store": ":all" }));

handle(":sync/page-closing", (context, { "storing?": isStoring }) => {
  const { state } = context;
  const { topic, edit } = state;
  const left = worksOnWayToDisk(state);
  const isOpen = topic?.[0] === ":drafts" && wholeOutbox(state) && hasUnsentWork(state);
  const wip = edit?.wip;
  const hasRecord = Boolean(wip?.["persisted?"] || wip?.["init-id"]);
  if (!isOpen || (hasRecord && !isStoring && !wip?.["init-id"] && !wip?.["outdated?"]))
    return { "rescued-work/add": { works: left, "hand-over?": true } };
  return {
    "apply-ops": [
      { p: [], unset: ":outbox" },
      { p: [":edit"], unset: ":wip" },
      setAt([":edit", ":opened?"], false),
      setAt([":edit", ":readonly?"], true),
    ],
    "rescued-work/add": { works: [...left, rescueOf(context, hasRecord)], "hand-over?": true },
  };
});

handle(":sync/page-restored", ({ state }) =>
  state.topic?.[0] === ":drafts" && !state.outbox ? { reload: { "same-page?": true } } : undefined,
);

export const closePage = (system: System): void =>
  system.dispatch(
    event(":sync/page-closing", { "storing?": system[":editor.system/persist-buffer"].isBusy() }),
  );

listenOnPage((system) => {
  const { window } = system.platform;
  window.addEventListener("pagehide", () => closePage(system));
  window.addEventListener(
    "pageshow",
    (shown) => shown.persisted && system.dispatch(event(":sync/page-restored")),
  );
});
