import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { Topic } from "@client/core/routes/topics";
import type { AccountId } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { type Place, placeAfter } from "@client/editing/focus/text-place";
import { type Dict, dict, entries, equal, mapValues, put, setOf } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { cursor } from "@model/operations/cursor";
import { transformOpLists } from "@model/operations/transform";
import type { OperationList } from "@model/operations/undoing/squash";
import { rebaseUnsent } from "@model/operations/unsent";
import { implies, type Role } from "@model/sharing/roles";
import { reloadEffects } from "./check-document";
import { hasUnsentWork } from "./outbox";
import { caretsOfGone, type SessionKey } from "./presence";
import { remoteOpEvents } from "./remote-events";

type RemoteOperations = {
  readonly topic: Topic;
  readonly opss: readonly OperationList[];
  /** The changes of the draft before and after the operations. */
  readonly "base-id": number;
  readonly "change-id": number;
  readonly "doc-hash"?: string;
  readonly account?: AccountId | null;
  readonly "no-cursor?"?: boolean;
  /** They came before this envelope, which is in flight, and belong to the answer to it. */
  readonly "envelope-id"?: string;
  /** So much has happened that the service doesn't list it. */
  readonly "far-behind?"?: boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "pending-import?"?: boolean;
    /** What others did while the writer was away. */
    readonly "catch-up"?: { readonly "open?": boolean } | null;
    /** Where co-writers' carets go with the text that the next acknowledgement brings. */
    readonly "coming-carets"?: Dict<AccountId, WriterCaret> | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":backend/remote-ops": RemoteOperations;
    /** The answer to joining, with everything that happened after the window's base. */
    ":backend/subscribed": RemoteOperations & {
      readonly sessions: Iterable<SessionKey>;
      readonly "alt-draft-sessions"?: Dict<DraftId, Iterable<SessionKey>>;
      readonly "catch-up"?: object | null;
      readonly role?: Role;
      readonly "tracking-base-id"?: string | null;
      readonly "pending-import?"?: boolean;
      readonly meeting?: object | null;
      readonly "ai-edits-running?"?: boolean;
    };
  }
}

/** The document with the operations; nothing when they don't fit it. */
export function tryApplyOps(document: Document | undefined, operations: OperationList): Document | undefined {
  try {
    return applyDocumentOperations({ document }, operations).document;
  } catch {
    return undefined; // what follows from it is up to the caller
  }
}

/** Shows co-writers' operations, which fit the shown document, and tells all who keep track of its changes. */
export function showRemoteOps(state: State, ops: OperationList): Effects {
  if (ops.length === 0) return {};
  return {
    "apply-ops": noteRemoteOps(state, ops),
    analyzer: [[":analyzer/remote-ops", ops]],
    "dispatch-after": [...remoteOpEvents(ops)],
  };
}

type WriterCaret = Events[":collab/cursor"];

/** To be handled right after the operations: other letters that come before it would push the caret off its word. */
function followWriter({ account, opss, "no-cursor?": stays }: RemoteOperations): WriterCaret | undefined {
  if (!account || stays) return undefined;
  const ops = opss.flat();
  const carets = ops.map(cursor);
  const last = carets.at(-1);
  if (!last) return undefined;
  const orderPath = carets
    .map((at) => (at && "offset" in at ? at["order-path"] : undefined))
    .findLast(Boolean);
  const { "paragraph-id": id, field, offset = 0, length } = "offset" in last ? last : {};
  const at = id ? { "paragraph-id": id, "order-path": orderPath, field, offset, length } : null;
  return { account, cursor: at };
}

/** Where the caret is after edits that its writer didn't have. */
export function caretThrough(state: State, caret: WriterCaret, operations: OperationList): WriterCaret {
  const { cursor: at, account } = caret;
  if (typeof at?.offset !== "number") return caret;
  const start: Place = {
    "paragraph-id": at["paragraph-id"],
    field: at.field ?? undefined,
    offset: at.offset,
  };
  const place = operations.reduce<Place | undefined>(
    (before, operation) => before && placeAfter(() => state, before, operation, false),
    start,
  );
  return { account, cursor: { ...at, ...place } };
}

/**
 * Takes in what came before the envelope in flight. That stays in flight, rebased: sent again it is known by its id.
 * Whatever hinders it is left to the acknowledgement, which then finds another base here.
 */
function takeBelow({ state, now }: HandlerContext, payload: RemoteOperations): Effects | undefined {
  const { outbox, edit } = state;
  const { "base-id": baseId, "change-id": changeId, "envelope-id": id } = payload;
  const sent = outbox?.["in-flight"];
  if (!sent || sent["envelope-id"] !== id || outbox["base-id"] !== baseId) return undefined;
  // The edits of a record follow its own base.
  if (edit?.wip?.["init-id"] || edit?.wip?.["persisted?"] || edit?.["forking?"]) return undefined;
  try {
    const ops = payload.opss.flat();
    const { document } = applyDocumentOperations({ document: edit?.["base-document"] }, ops);
    const [afterSent, opss] = transformOpLists(ops, sent.opss.flat());
    const { remote, unsent: buffer } = rebaseUnsent({
      // Safe: an envelope in flight has a base.
      base: edit!["base-document"]!,
      sent: sent.opss.flat(),
      buffer: (outbox.buffer ?? []).flat(),
      earlier: ops,
      own: opss.flat(),
      later: [],
      missed: afterSent,
    });
    const inFlight = { ...sent, opss, "base-id": changeId };
    const time = new Date(now);
    return mergeEffects(
      {
        "apply-ops": [
          setAt([":outbox"], { "in-flight": inFlight, buffer, "base-id": changeId, "acked-at": time }),
          setAt([":edit", ":base-document"], document),
        ],
      },
      tryApplyOps(state.document, remote) && showRemoteOps(state, remote),
    );
  } catch {
    return undefined;
  }
}

// A window with unsent work gets these operations with its next acknowledgement, one with stored work when it
// has joined again.
handle(":backend/remote-ops", (context, payload) => {
  const { state } = context;
  const { edit } = state;
  const baseId = state.outbox?.["base-id"];
  if (!equal(payload.topic, state.topic) || !edit?.["subscribed?"] || baseId === undefined) return;
  if (payload["envelope-id"]) return takeBelow(context, payload);
  if (hasUnsentWork(state) || edit.wip?.["init-id"] || edit.wip?.["persisted?"]) {
    const caret = followWriter(payload);
    const others = mapValues(edit["coming-carets"] ?? dict<AccountId, WriterCaret>(), (each) =>
      caretThrough(state, each, payload.opss.flat()),
    );
    const carets = caret ? put(others, caret.account, caret) : others;
    return { "apply-ops": [setAt([":edit", ":coming-carets"], carets)] };
  }
  if (payload["base-id"] < baseId) return;
  // Something was missed; joining brings it.
  if (payload["base-id"] > baseId)
    return { "apply-ops": [setAt([":edit", ":subscribed?"], false)], dispatch: [event(":rejoin")] };
  if (payload["far-behind?"])
    return { ...reloadEffects(state, "sync--far-behind"), "error-tracker": undefined };
  const ops = payload.opss.flat();
  const base = tryApplyOps(edit["base-document"], ops);
  if (!base) return reloadEffects(state, "sync--remote-ops-misfit");
  const fits = edit["base-document"] === state.document || tryApplyOps(state.document, ops);
  const shown = fits ? showRemoteOps(state, ops) : {};
  const caret = followWriter(payload);
  return {
    ...shown,
    "apply-ops": [
      setAt([":outbox", ":base-id"], payload["change-id"]),
      setAt([":edit", ":base-document"], base),
      ...(shown["apply-ops"] ?? []),
    ],
    "dispatch-after": eventList(
      ...(shown["dispatch-after"] ?? []),
      caret && event(":collab/cursor", caret),
      event(":sync/check-document", { "doc-hash": payload["doc-hash"] }),
    ),
  };
});

/** The role may have changed while there was no line. Unsent edits are refused by themselves. */
function roleNews(state: State, { topic, role }: Events[":backend/subscribed"]): readonly AppEvent[] {
  const known = state.edit?.["my-role"];
  if (!role || !known || hasUnsentWork(state)) return [];
  const [mayWrite, couldWrite] = [implies(role, "author"), implies(known, "author")];
  return [
    ...(couldWrite && !mayWrite ? [event(":backend/access-refused", { topic, "may-read?": true })] : []),
    ...(mayWrite && !couldWrite ? [event(":backend/access-given", { topic })] : []),
  ];
}

handle(":backend/subscribed", ({ state }, payload) => {
  if (!equal(payload.topic, state.topic) || !state.edit?.["opened?"]) return;
  const catchUp = payload["catch-up"];
  const hasOtherBase =
    Boolean(state.edit.diff?.["no-base-rev?"]) ||
    (payload["tracking-base-id"] ?? null) !== (state.edit.draft?.["tracking-base-id"] ?? null);
  return {
    "apply-ops": [
      setAt([":edit", ":collab", ":sessions"], setOf(payload.sessions)),
      setAt([":edit", ":catch-up"], { ...catchUp, "open?": Boolean(catchUp) }),
      setAt([":edit", ":subscribed?"], true),
      setAt([":edit", ":meeting"], payload.meeting ?? null),
      setAt([":edit", ":pending-import?"], Boolean(payload["pending-import?"])),
      setAt([":edit", ":ai.edits/status"], payload["ai-edits-running?"] ? ":active" : null),
      ...Array.from(entries(payload["alt-draft-sessions"]), ([id, sessions]) =>
        setAt([":edit", ":alt-draft-sessions", id], setOf(sessions)),
      ),
    ],
    dispatch: [
      ...caretsOfGone(state, payload.sessions),
      ...(payload["pending-import?"]
        ? [event(":ai.import-url/started")]
        : hasOtherBase
          ? [
              event(":backend/new-tracking-base-id", {
                "tracking-base-id": payload["tracking-base-id"] ?? null,
              }),
            ]
          : []),
    ],
    // Also without operations: a change may have come to nothing, and the next one builds on its id.
    "dispatch-after": [
      event(":backend/remote-ops", payload),
      event(":selection/show-co-writers"),
      ...roleNews(state, payload),
    ],
  };
});
