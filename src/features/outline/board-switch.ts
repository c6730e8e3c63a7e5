// Between the page and the board.

import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { hasScript, isDocumentFlavour, isUiToggled } from "@client/core/state/accessors";
import { editorView, viewInAddress } from "@client/core/state/editor-view";
import { currentOrder, isTextOrder, selectionOps } from "@client/editing/focus/focus-ops";
import { isMasked } from "@client/editing/scrolling/page-window-lines";
import { toText } from "@client/editing/scrolling/to-text";
import { introductionTo } from "@features/help/videos/introductions";
import { beatLinksOf } from "@model/document/beat-links";
import { mainOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { BoardLayout } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":outline/show-board": { readonly layout?: BoardLayout | null };
    ":outline/hide-board": {
      /** For whoever takes the page to another place than the one it was left at. */
      readonly "keep-scroll?"?: boolean;
    };
    ":outline/jump-to-beat-in-script": {
      readonly "beat-id"?: ParagraphId;
      readonly "paragraph-id"?: ParagraphId;
    };
  }
}

const flag = ":outline/board?";

handle(":outline/show-board", ({ state }, payload) => {
  // In a document the board is the outline.
  const layout = isDocumentFlavour(state) && payload?.layout === ":treatment" ? null : payload?.layout;
  const topId = state.edit?.["page/window"]?.["top-paragraph-id"];
  const view = layout === ":arc" ? "arc" : viewInAddress[layout === ":treatment" ? layout : ":board"];
  return {
    // Another view than the text has no caret to keep.
    "dispatch-first": eventList(
      state.edit?.loading === ":done" && editorView(state) === ":script" && event(":settings/keep-caret", {}),
    ),
    "dispatch-after": eventList(
      event(":ui/toggle", { flag, "open?": true }),
      event(":ui/set", { setting: ":board-layout", value: layout ?? ":columns" }),
      event(":selection/clear"),
      // No key may go on writing in the hidden page.
      event(":focus/unset"),
      event(":board/recalc-column-width"),
      introductionTo("outline", state),
      // A note that is being developed would go on standing in front of it.
      event(":research-mode/exit"),
    ),
    "set-url-params": {
      params: [
        { p: "view", v: view },
        { p: "comment-id", v: null },
      ],
    },
    dispatch: [
      event(":layout/recalculate-format"),
      event(":settings/remember-focus-exit", { "paragraph-id": topId ?? undefined, "board?": true }),
    ],
  };
});

handle(":outline/hide-board", ({ state }, payload) => {
  if (!isUiToggled(state, flag)) return;
  const id = state.edit?.draft?.id;
  return {
    // At once: whoever enters a draft may ask for its board next.
    "dispatch-first": [event(":ui/toggle", { flag, "close?": true }), event(":focus/unset")],
    // A card that was left by Escape has gone with it.
    "apply-ops": isTextOrder(state, currentOrder(state)) ? [] : selectionOps(state, { blurred: null }),
    dispatch: [
      event(":layout/recalculate-format"),
      // Who goes on typing does so where they were.
      ...(payload?.["keep-scroll?"]
        ? []
        : [event(":focus/scroll-to-remembered"), event(":settings/back-to-caret")]),
    ],
    "when-drawn": id ? [event(":settings/remember-focus-auto", { "draft-id": id, "init?": true })] : [],
    "set-url-params": { params: [{ p: "view", v: null }] },
  };
});

handle(":outline/jump-to-beat-in-script", ({ state, text }, { "beat-id": beatId, "paragraph-id": named }) => {
  // Who works in the treatment or the arc stays there.
  const opening = beatId && { "card-id": beatId, "show-board?": !isUiToggled(state, flag) };
  if (opening && !hasScript(state)) return { "dispatch-after": [event(":outline/open-card", opening)] };
  const id = named ?? (beatId && beatLinksOf(state.document).links.get(beatId));
  const scroll = event(":focus/scroll-to", {
    "paragraph-id": id,
    "order-path": mainOrder,
    "force-scroll-top?": true,
    "focus?": true,
    "conservative?": false,
  });
  // A beat may have no text yet.
  const way = id ? scroll : toText(state);
  if (!isMasked(state)) return { dispatch: eventList(way) };
  const message = text("outline/masked", "Script is focused on section");
  return {
    "dispatch-after": beatId
      ? eventList(event(":page/mask", { "item-id": beatId }), way)
      : [event(":notifications/flash", { message })],
  };
});
