import { sendToHost } from "@client/core/channels/host";
import { afterEachEvent } from "@client/core/loop/event-loop";
import { focusedId } from "@client/editing/focus/focus-ops";
import { paragraphById } from "@model/document/paragraph";

/** The host's menu depends on the kind of the paragraph with the caret, so it hears when that becomes another one. */
let known: { readonly kind?: string; readonly topic?: unknown } = {};

afterEachEvent(({ platform: { window }, ":app-state": { value: state } }) => {
  if (!state["env-info"]?.["app?"]) return;
  const id = focusedId(state);
  const kind = id ? paragraphById(state, id)?.kind : undefined;
  // The host forgets it with each new topic.
  if (!kind || (kind === known.kind && state.topic === known.topic)) return;
  known = { kind, topic: state.topic };
  sendToHost(window, [":menu/formatting-context", { "element-kind": kind }]);
});
