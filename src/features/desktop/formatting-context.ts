import { sendToHost } from "@client/core/channels/host";
import { afterEachEvent } from "@client/core/loop/event-loop";
import { focusedId } from "@client/editing/focus/focus-ops";
import { paragraphById } from "@model/document/paragraph";

/** The host's menu depends on the kind of the paragraph with the caret, so it hears when that becomes another one. */
let known: string | undefined;

afterEachEvent(({ platform: { window }, ":app-state": { value: state } }) => {
  if (!state["env-info"]?.["app?"]) return;
  const id = focusedId(state);
  const kind = id ? paragraphById(state, id)?.kind : undefined;
  if (!kind || kind === known) return;
  known = kind;
  sendToHost(window, [":menu/formatting-context", { "element-kind": kind }]);
});
