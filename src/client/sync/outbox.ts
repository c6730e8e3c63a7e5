import type { Effects } from "@client/core/loop/effects";
import type { Topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Document } from "@model/document/paragraph";
import type { PathOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";

/** What is sent at one time. Sent again it keeps its id, by which the service knows that it has it already. */
export type Envelope = {
  readonly "envelope-id": string;
  readonly opss: readonly OperationList[];
  readonly "base-id": number;
  readonly topic: Topic;
  /** Subscribes the window as well. */
  readonly "join?"?: boolean;
  /** Of the document at the base, by which the service knows whether its log is the one that the window has followed. */
  readonly "base-hash"?: string | undefined;
  /** Of a long answer, what came before the envelope may come part by part. Joining brings it whole. */
  readonly "in-parts?"?: boolean;
};

/** The shown document is always the one at `base-id`, then what is in flight, then the buffer. */
export type Outbox = {
  readonly "in-flight"?: Envelope | null;
  readonly buffer?: readonly OperationList[] | null;
  /** The last change of the draft that the service and this window agree on. */
  readonly "base-id"?: number;
  readonly "acked-at"?: Date | null;
};

/** How sending goes, for the interface. */
export type OutboxStatus = {
  readonly "in-flight"?: boolean;
  readonly "in-flight-since"?: Date | null;
  readonly "last-acked-at"?: Date | null;
};

declare module "@client/core/state/state" {
  interface State {
    readonly outbox?: Outbox;
  }
  interface EditState {
    readonly outbox?: OutboxStatus;
    /** The document at the outbox's base, exactly as the service has it. */
    readonly "base-document"?: Document;
    /** The service sends this window what co-writers do. */
    readonly "subscribed?"?: boolean;
    /** The unsent edits fit nowhere; the service is making a copy of the draft for them. */
    readonly "forking?"?: boolean;
  }
}

export const makeOpsEnvelope = (
  id: string,
  opss: readonly OperationList[],
  baseId: number,
  topic: Topic,
): Envelope => ({ "envelope-id": id, opss, "base-id": baseId, topic, "in-parts?": true });

export const pendingLists = (state: State): readonly OperationList[] =>
  state.edit?.wip?.["pending-opss"] ?? [];

/** The outbox with the edits that wait for a record to be written; nothing while no draft is installed. */
export function wholeOutbox(state: State): Outbox | undefined {
  const { outbox } = state;
  if (outbox?.["base-id"] === undefined) return undefined;
  const pending = pendingLists(state);
  return pending.length === 0 ? outbox : { ...outbox, buffer: [...(outbox.buffer ?? []), ...pending] };
}

/** Everything that the service has not acknowledged, in its order. */
export const unsentOperations = (outbox: Outbox | undefined): OperationList =>
  [...(outbox?.["in-flight"]?.opss ?? []), ...(outbox?.buffer ?? [])].flat();

export const hasUnsentWork = (state: State): boolean =>
  Boolean(state.outbox?.["in-flight"] || state.outbox?.buffer?.length || pendingLists(state).length);

/** Closes the draft in this window once its unsent edits are kept elsewhere. */
export const handOverOps: readonly PathOperation[] = [
  { p: [], unset: ":outbox" },
  setAt([":edit", ":opened?"], false),
  setAt([":edit", ":wip", ":pending-opss"], null),
  setAt([":edit", ":wip", ":init-id"], null),
];

export const markSentOps = (state: State, now: number): readonly PathOperation[] =>
  state.edit?.outbox?.["in-flight"]
    ? []
    : [
        setAt([":edit", ":outbox", ":in-flight"], true),
        setAt([":edit", ":outbox", ":in-flight-since"], new Date(now)),
      ];

export const sendEffects = (state: State, now: number, envelope: Envelope): Effects => ({
  "apply-ops": markSentOps(state, now),
  backend: [[":editor/opss", envelope]],
});
