import type { System } from "@client/core/loop/components";
import { afterEachEvent } from "@client/core/loop/event-loop";
import { applyToState } from "@client/core/state/app-state";
import { setAt } from "@client/core/state/set-at";
import { makeOpsEnvelope, markSentOps } from "./outbox";

/**
 * Sends the buffer when nothing else is on its way. While work is stored, an envelope must stand in the record
 * before it leaves, or a restart would send its edits once more under another id; rejoining sees to that.
 */
function publishOutbox(system: System): void {
  const state = system[":app-state"].value;
  const { outbox, edit, topic } = state;
  if (!outbox?.buffer?.length || outbox["in-flight"] || outbox["base-id"] === undefined || !topic) return;
  if (!edit?.["subscribed?"] || edit.wip?.["persisted?"] || edit.wip?.["init-id"]) return;
  const { newId, now } = system.platform;
  const envelope = makeOpsEnvelope(newId(), outbox.buffer, outbox["base-id"], topic);
  system[":channel"].publish([":editor/opss", envelope]);
  applyToState(system, [
    ...markSentOps(state, now()),
    setAt([":outbox", ":in-flight"], envelope),
    setAt([":outbox", ":buffer"], []),
  ]);
}

afterEachEvent(publishOutbox);
