import { withEntry } from "@client/core/channels/backend-request";
import { whenLineIsBack } from "@client/core/channels/line-back";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { editedScript } from "@client/core/records/script-records";
import type { TopicOf } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { type Dict, InvariantError, lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { PathOperation } from "@model/operations/types";
import type { Snapshot } from "@model/snapshots/snapshots";
import { fetchIndex, type OfSnapshot, snapshotRecord } from "../records";
import { notConnected, trackingStartDescription } from "../texts";
import { NAME_FIELD_ID } from "./revision-config";

type SnapshotIntent = ":create" | ":editing" | ":working-copy";

type SnapshotRequest = {
  readonly topic?: TopicOf<":drafts"> | TopicOf<":merge">;
  /** What opens once the snapshot is there, unless `then` follows. */
  readonly intent?: SnapshotIntent;
  /** Gets `snapshot-id` and `draft-id`. */
  readonly then?: AppEvent;
  /** Never replaces the name of a snapshot that is there already. */
  readonly description?: string;
  readonly "describe-snapshot?"?: boolean;
  readonly "revision-color"?: string;
  readonly "tracking-base?"?: boolean;
};

/** The dialog for branch copies adds its fields. */
export interface BranchCopyForm extends Partial<OfSnapshot> {}

declare module "@client/ui/forms" {
  interface Forms {
    ":drafts/alt-draft-form": BranchCopyForm;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Asks for a snapshot as soon as the service has every word. */
    ":snapshots/prepare-adding": SnapshotRequest & {
      /** The id of the field that `then` opens. */
      readonly "opens-field"?: string;
    };
    ":snapshots/request": SnapshotRequest;
    ":snapshots/line-changed": null;
    ":snapshots/add": null;
    ":snapshots/start-working-copy": Pick<SnapshotRequest, "topic"> & { readonly "draft-id"?: DraftId };
    ":snapshots/added": OfSnapshot & { readonly "snapshot-record"?: Snapshot };
    /** Somebody took or named a snapshot of the open draft, or chose another base. */
    ":snapshots/changed": { readonly "draft-id": DraftId; readonly "tracking-base-id": string | null };
    ":snapshots/copy-to-branch": Partial<OfSnapshot> & { readonly "form-values"?: Partial<BranchCopyForm> };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    /** What the service hasn't answered yet. */
    readonly "asked-snapshot"?: SnapshotRequest | null;
    /** For those who wait for snapshots of several drafts. */
    readonly drafts?: Dict<DraftId, { readonly "after-snapshot"?: AppEvent | null }>;
  }
}

/** The name in the dialog for a branch copy. */
export const COPY_NAME_ID = "draft-description";

export const unsentWorkNotice = event(":notifications/show", {
  kind: ":warn",
  message: "Some changes of this draft haven't been saved yet. Try again in a moment.",
  "text-key": "snapshots/unsent-work",
});

handle(":snapshots/prepare-adding", ({ state }, asked = {}) => {
  const { "opens-field": opened, ...request } = asked;
  const topic = request.topic ?? state.topic;
  if (topic?.[0] !== ":drafts" && topic?.[0] !== ":merge")
    throw new InvariantError("Assert failed: a snapshot is taken of a draft or a merge", { topic });
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  const then = event(":snapshots/request", { ...request, topic });
  const own = request.intent === ":working-copy" ? COPY_NAME_ID : NAME_FIELD_ID;
  const field = request.then ? opened : own;
  return {
    dispatch: [event(":when-all-sent", { then, "on-stored-work": unsentWorkNotice })],
    // The name is typed while the service still answers.
    ...(field && { "focus-field": field }),
  };
});

handle(":snapshots/request", ({ state, now }, asked) => {
  if (!isChannelConnected(state)) return { dispatch: [notConnected] };
  const { then, intent, "describe-snapshot?": describes, ...request } = asked;
  const description = request.description?.trim() || (describes ? trackingStartDescription(now) : undefined);
  return {
    "apply-ops": [setAt([":edit", ":asked-snapshot"], asked)],
    backend: [[":snapshots/create", { ...request, description }]],
  };
});

// The answer has gone down with the line. Asked again, the service names the same snapshot.
handle(":snapshots/line-changed", ({ state }) => {
  const asked = state.edit?.["asked-snapshot"];
  if (!asked || !isChannelConnected(state) || state.topic?.[0] !== ":drafts") return;
  const then = event(":snapshots/request", asked);
  return { dispatch: [event(":when-all-sent", { then, "on-stored-work": unsentWorkNotice })] };
});
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":snapshots/line-changed"));

handle(":snapshots/add", () => ({ dispatch: [event(":snapshots/prepare-adding", { intent: ":create" })] }));

handle(":snapshots/start-working-copy", (_, request) => ({
  dispatch: [event(":snapshots/prepare-adding", { topic: request?.topic, intent: ":working-copy" })],
}));

/** The record comes without the colour in which work went on, which the window may have already. */
export function storeRecordOps(
  state: State,
  of: OfSnapshot,
  record: Snapshot | undefined,
): readonly PathOperation[] {
  const p = [":snapshots", ":drafts", of["draft-id"], ":by-id", of["snapshot-id"]];
  return record ? [{ p, set: { ...snapshotRecord(state, of), ...record } }] : [];
}

function followUp({ edit }: State, of: OfSnapshot): AppEvent | undefined {
  const asked = edit?.["asked-snapshot"];
  if (asked && !asked.then)
    return asked.intent === ":working-copy"
      ? event(":snapshots/copy-to-branch", of)
      : event(":snapshots/open-revision-config", { ...of, intent: asked.intent ?? ":create" });
  const waiting = lookup(edit?.drafts, of["draft-id"])?.["after-snapshot"] ?? asked?.then;
  if (!waiting) return undefined;
  return withEntry(withEntry(waiting, ":snapshot-id", of["snapshot-id"]), ":draft-id", of["draft-id"]);
}

handle(
  ":snapshots/added",
  ({ state }, { "snapshot-id": id, "draft-id": draftId, "snapshot-record": record }) => {
    const of = { "snapshot-id": id, "draft-id": draftId };
    const next = followUp(state, of);
    // A dialog must not take the next words of somebody who has gone back to the text meanwhile.
    const asked = state.edit?.["asked-snapshot"];
    const isDialog = asked && !asked.then;
    return {
      "apply-ops": [
        ...storeRecordOps(state, of, record),
        setAt([":edit", ":asked-snapshot"], null),
        { p: [":edit", ":drafts", draftId], unset: ":after-snapshot" },
      ],
      ...(record && isDialog && next && { "after-typing": next }),
      dispatch: record
        ? eventList(!isDialog && next)
        : [fetchIndex(draftId, { then: next, "on-error": notConnected })],
    };
  },
);

handle(":snapshots/changed", ({ state }, { "draft-id": id, "tracking-base-id": baseId }) => {
  if (state.topic?.[0] !== ":drafts" || state.topic[1] !== id) return;
  return {
    dispatch: [fetchIndex(id), event(":backend/new-tracking-base-id", { "tracking-base-id": baseId })],
  };
});

whenLineIsBack(({ topic }) => [topic?.[0] === ":drafts" && fetchIndex(topic[1])]);

handle(":snapshots/copy-to-branch", ({ state, text }, payload) => {
  const { "snapshot-id": id, "form-values": given } = payload ?? {};
  const draftId = payload?.["draft-id"] ?? state.edit?.draft?.id;
  if (!id || !draftId || draftId !== editedScript(state)?.["master-id"])
    return {
      dispatch: [
        event(":notifications/show", {
          kind: ":error",
          "report?": true,
          message: text("snapshots/copy-error", "Error starting branch copy."),
        }),
      ],
    };
  // It begins anew: people and a message of an earlier one would get this copy.
  const value = { ...given, "snapshot-id": id, "draft-id": draftId };
  return {
    dispatch: [
      event(":forms/set", { form: ":drafts/alt-draft-form", value }),
      event(":ui/toggle-on", { flag: ":drafts/alt-draft-modal?" }),
    ],
    "focus-field": COPY_NAME_ID,
  };
});
