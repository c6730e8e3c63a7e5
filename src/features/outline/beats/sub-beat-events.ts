import { handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { entries, type Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { beatOrder, type Ids, linkedParagraph, subBeatIds } from "@model/outline/outline";
import { hiddenSubBeats } from "../queries";
import { editInfoOps } from "../state";

declare module "@client/core/loop/events" {
  interface Events {
    ":outline.beats/toggle-sub-beats": { readonly "beat-id": ParagraphId };
    ":outline.beats/toggle-hide-all-sub-kinds": { readonly kind: Keyword };
    ":outline.beats/unhide-all-beats": null;
  }
}

export const hiddenUnder = (state: State, id: ParagraphId): Ids =>
  hiddenSubBeats(state.edit?.paragraphs, state.document, id);

const hideOps = (id: ParagraphId, hidden: Ids | null) =>
  editInfoOps(id, { board: { "hidden-sub-beats": hidden } });

handle(":outline.beats/toggle-sub-beats", ({ state }, { "beat-id": id }) => {
  const hidden = hiddenUnder(state, id);
  return {
    "apply-ops":
      hidden.length > 0
        ? [id, ...hidden].flatMap((each) => hideOps(each, null))
        : hideOps(id, subBeatIds(state, id)),
  };
});

handle(":outline.beats/toggle-hide-all-sub-kinds", ({ state }, { kind }) => ({
  "apply-ops": beatOrder(state)
    .filter((id) => linkedParagraph(state, id)?.kind === kind)
    .flatMap((id) => hideOps(id, subBeatIds(state, id))),
}));

handle(":outline.beats/unhide-all-beats", ({ state }) => ({
  "apply-ops": Array.from(entries(state.edit?.paragraphs)).flatMap(([id, info]) =>
    info.board?.["hidden-sub-beats"] ? hideOps(id, null) : [],
  ),
}));
