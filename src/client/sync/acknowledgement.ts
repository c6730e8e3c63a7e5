import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { Topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal, print, setOf, values } from "@model/data";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { OperationList } from "@model/operations/undoing/squash";
import { rebaseUnsent } from "@model/operations/unsent";
import { carriedByAnswer } from "@model/schedule/operations/carry-over";
import { forkEffects } from "./forks";
import { hasUnsentWork, makeOpsEnvelope, sendEffects } from "./outbox";
import { caretsOfGone, type SessionKey } from "./presence";
import { caretThrough, showRemoteOps, tryApplyOps } from "./remote-operations";

type Acknowledgement = {
  readonly "envelope-id": string;
  readonly topic: Topic;
  /** Where the lists begin: at the envelope's base, or after what was sent ahead as remote operations. */
  readonly "base-id": number;
  /** What co-writers did since the envelope's base, rebased to follow the envelope. */
  readonly opss: readonly OperationList[];
  /** The same changes and the envelope, as the service ordered and applied them. */
  readonly "ordered-opss": readonly OperationList[];
  /** Where among their operations the envelope's stand. */
  readonly "own-place": readonly [from: number, to: number];
  readonly "change-id": number;
  readonly "doc-hash"?: string;
  readonly "joined?"?: boolean;
  readonly sessions?: Iterable<SessionKey>;
  readonly meeting?: object | null;
  readonly "send-crumbs?"?: boolean;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":backend/ack": Acknowledgement;
    /** What the writer did to something that a co-writer has replaced meanwhile, or the other way round. */
    ":sync/carry-over": { readonly ops: OperationList };
    /** Runs the events when the envelope after the one in flight, with what is buffered now, is acknowledged. */
    ":register-on-buffer-ack": { readonly events: readonly AppEvent[] };
    ":run-on-buffer-ack": null;
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "on-buffer-ack"?: {
      readonly "in-flight-envelope-id": string | null;
      readonly events: readonly AppEvent[];
    } | null;
  }
}

/** Throws when the buffer has no place in the document as the service has it now. */
function rebaseBuffer(state: State, ack: Acknowledgement) {
  const { outbox, edit } = state;
  const ordered = ack["ordered-opss"].flat();
  const [from, to] = ack["own-place"];
  const answered = {
    // Safe: an envelope in flight has a base.
    base: edit!["base-document"]!,
    sent: outbox!["in-flight"]!.opss.flat(),
    buffer: (outbox!.buffer ?? []).flat(),
    earlier: ordered.slice(0, from),
    own: ordered.slice(from, to),
    later: ordered.slice(to),
    missed: ack.opss.flat(),
  };
  const { remote, unsent: buffer } = rebaseUnsent(answered);
  const base = applyDocumentOperations({ document: edit!["base-document"] }, ordered);
  applyDocumentOperations(base, buffer.flat());
  const carried = carriedByAnswer(state.document, answered);
  return { remote, own: [...answered.own, ...buffer.flat()], buffer, base: base.document, carried };
}

handle(":sync/carry-over", ({ state }, { ops }) =>
  tryApplyOps(state.document, ops) ? { "document-ops": ops } : undefined,
);

function followUp(state: State, { topic, "envelope-id": id }: Acknowledgement): readonly AppEvent[] {
  const { wip, "on-buffer-ack": waiting } = state.edit ?? {};
  // There may be no later acknowledgement that could run them.
  const awaited = waiting && waiting["in-flight-envelope-id"] !== id ? [event(":run-on-buffer-ack")] : [];
  if (wip?.["buffer-dirty?"])
    return [event(":db.wip/init", { topic, context: ":editor.events.backend/ack" }), ...awaited];
  return wip?.["persisted?"] ? [event(":db.wip/release", { topic }), ...awaited] : awaited;
}

const unexpected = (state: State, ack: Acknowledgement): Effects => ({
  "error-tracker": {
    "error-msg": "backend--unexpected-ack",
    "expected-envelope-id": state.outbox?.["in-flight"]?.["envelope-id"],
    "expected-topic": state.topic,
    "envelope-id": print(ack["envelope-id"]),
    "received-topic": ack.topic,
    "joined?": ack["joined?"],
    "change-id": ack["change-id"],
    severity: "warning",
  },
});

/**
 * The line broke and came back before the page had taken in an earlier answer to the same envelope. What others did in
 * between comes with the next answer.
 */
function joinedLate(state: State, ack: Acknowledgement): Effects | undefined {
  if (!ack["joined?"] || !equal(ack.topic, state.topic) || state.edit?.["subscribed?"]) return undefined;
  return hasUnsentWork(state)
    ? { "apply-ops": [setAt([":edit", ":subscribed?"], true)] }
    : { dispatch: [event(":rejoin")] };
}

handle(":backend/ack", ({ state, now, newId }, ack) => {
  const { outbox, edit } = state;
  const { topic, "change-id": changeId } = ack;
  const sent = outbox?.["in-flight"];
  if (!outbox || ack["envelope-id"] !== sent?.["envelope-id"] || !equal(topic, state.topic))
    return joinedLate(state, ack) ?? unexpected(state, ack);
  // The record that is being written holds this envelope. It is sent and answered once more after that.
  if (edit?.wip?.["init-id"] || edit?.["forking?"]) return;
  // A part wasn't taken in, or was after this had been asked for. Asked again, the service answers as a whole.
  if (ack["base-id"] !== sent["base-id"]) return { dispatch: [event(":rejoin")] };

  let rebased: ReturnType<typeof rebaseBuffer>;
  try {
    rebased = rebaseBuffer(state, ack);
  } catch (error) {
    const report = {
      "error-obj": error,
      context: "transform-error--fork",
      "base-id": outbox["base-id"],
      "change-id": changeId,
      "envelope-id": print(ack["envelope-id"]),
      opss: print(ack.opss),
      buffer: print(outbox.buffer),
    };
    return { ...forkEffects(state), "error-tracker": report };
  }
  const { remote, own, buffer, base, carried } = rebased;
  const next = buffer.length > 0 ? makeOpsEnvelope(newId(), buffer, changeId, topic) : null;
  const time = new Date(now);
  return mergeEffects(
    {
      "apply-ops": [
        setAt([":outbox"], { "in-flight": next, buffer: null, "base-id": changeId, "acked-at": time }),
        setAt([":edit", ":base-document"], base),
        setAt([":edit", ":outbox", ":last-acked-at"], time),
        ...(next ? [] : [setAt([":edit", ":outbox", ":in-flight"], false)]),
        ...(edit?.["coming-carets"] ? [setAt([":edit", ":coming-carets"], null)] : []),
        ...(ack["joined?"] ? [setAt([":edit", ":subscribed?"], true)] : []),
        ...(ack.sessions ? [setAt([":edit", ":collab", ":sessions"], setOf(ack.sessions))] : []),
        ...(ack.meeting ? [setAt([":edit", ":meeting"], ack.meeting)] : []),
      ],
      "error-tracker": ack["send-crumbs?"] && { "error-msg": "backend--requested-crumbs" },
    },
    // What doesn't fit the shown document comes into it with the check.
    tryApplyOps(state.document, remote) && showRemoteOps(state, remote),
    next && !edit?.wip?.["buffer-dirty?"] ? sendEffects(state, now, next) : undefined,
    {
      dispatch: ack.sessions ? caretsOfGone(state, ack.sessions) : [],
      "dispatch-after": [
        ...Array.from(values(edit?.["coming-carets"]), (caret) =>
          event(":collab/cursor", caretThrough(state, caret, own)),
        ),
        ...(ack["joined?"] ? [event(":selection/show-co-writers")] : []),
        event(":sync/check-document", { "doc-hash": ack["doc-hash"] }),
        ...(carried.length > 0 ? [event(":sync/carry-over", { ops: carried })] : []),
        ...followUp(state, ack),
      ],
    },
  );
});

// Whoever comes second waits together with the first.
handle(":register-on-buffer-ack", ({ state }, { events }) => ({
  "apply-ops": [
    setAt([":edit", ":on-buffer-ack"], {
      "in-flight-envelope-id": state.outbox?.["in-flight"]?.["envelope-id"] ?? null,
      events: [...(state.edit?.["on-buffer-ack"]?.events ?? []), ...events],
    }),
  ],
}));

handle(":run-on-buffer-ack", ({ state }) => ({
  "apply-ops": [setAt([":edit", ":on-buffer-ack"], null)],
  dispatch: state.edit?.["on-buffer-ack"]?.events ?? [],
}));
