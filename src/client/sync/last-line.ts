import { type AppEvent, event, handle } from "@client/core/loop/events";
import { refusalOf } from "@client/core/loop/guards";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { defaultKind } from "@client/editing/paragraphs/kind-choices";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, orderIds } from "@model/document/paragraph";
import type { OperationList } from "@model/operations/undoing/squash";

declare module "@client/core/loop/events" {
  interface Events {
    /** Gives a draft without paragraphs an empty one. Like undoing, that is no step to be undone. */
    ":sync/keep-last-line": { readonly "undo?": true };
  }
}

/** No edit removes the last paragraph, but two can together, and so can undoing after a co-writer's. */
export const keepLastLine: AppEvent = event(":sync/keep-last-line", { "undo?": true });

handle(":sync/keep-last-line", (context) => {
  const { state } = context;
  if (!state.document || orderIds(state).length > 0 || state.edit?.["pending-import?"]) return;
  const paragraphs = [newParagraph(defaultKind(state, mainOrder))];
  const operations: OperationList = [
    [":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": null, paragraphs }],
  ];
  if (refusalOf(context, operations)) return;
  return {
    "document-ops": operations,
    "apply-ops": noteRemoteOps(state, operations),
    "dispatch-after": [event(":focus/regain", { "order-path": mainOrder, index: 0 })],
  };
});
