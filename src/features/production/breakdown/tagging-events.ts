// A co-writer may delete a tagging while a menu shows it. Then these do nothing.
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import {
  changeCategoryOps,
  elementTitled,
  mergeTaggingsOps,
  type Reach,
  removeTaggingOps,
  splitTaggingOps,
} from "@model/production/tagging-ops";
import { taggingById, taggingTitle } from "@model/production/taggings";
import type { TagId } from "@model/production/types";
import { warning } from "../modes/refusals";
import { breakdownOf, edited, focusSceneId, modeOps } from "../modes/state";

type OfTagging = { readonly "tagging-id": ParagraphId };

export type MergeRequest = {
  readonly "from-ids": readonly ParagraphId[];
  /** Only the marks in this paragraph move. */
  readonly "paragraph-id"?: ParagraphId | undefined;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":breakdown-mode/set-tag-id": {
      readonly "tagging-ids": readonly ParagraphId[];
      readonly "tag-id": TagId;
    };
    /** From one paragraph, from the scene that the panel shows, or as a whole. */
    ":breakdown-mode/remove-tagging": OfTagging & {
      readonly "paragraph-id"?: ParagraphId;
      readonly "from-scene?"?: boolean;
    };
    /** Gives the marks in one paragraph to a new tagging. */
    ":breakdown-mode/split-tagging": OfTagging & { readonly "paragraph-id": ParagraphId };
    ":breakdown-mode/open-merge-tagging-modal": MergeRequest;
    ":breakdown-mode/merge-taggings": MergeRequest & { readonly "to-id": ParagraphId };
  }
}

handle(":breakdown-mode/set-tag-id", ({ state }, { "tagging-ids": ids, "tag-id": tagId }) => {
  const taggings = [...new Set(ids)]
    .flatMap((id) => taggingById(state, id) ?? [])
    .filter((tagging) => tagging["tag-id"] !== tagId);
  // A category has one element of a name, so whoever comes to their namesake becomes one with it.
  const joined = taggings.flatMap((tagging) => {
    const known = elementTitled(state, tagId, taggingTitle(tagging));
    return known ? [{ "from-ids": [tagging.id], "to-id": known.id }] : [];
  });
  const moved = taggings.filter(({ id }) => !joined.some(({ "from-ids": [from] }) => from === id));
  const isInBubble = ids.includes(state.edit?.["breakdown-mode"]?.["tagging-params"]?.["tagging-id"] ?? "");
  return mergeEffects(edited(moved.flatMap((tagging) => changeCategoryOps(tagging, tagId))), {
    "apply-ops": isInBubble ? modeOps(state, { "active-tag-id": tagId }) : [],
    "dispatch-after": joined.map((merge) => event(":breakdown-mode/merge-taggings", merge)),
  });
});

export const oneParagraph = (state: State, id: ParagraphId) => ({
  "paragraph-ids": [id],
  breakdown: breakdownOf(state),
});

/** What the tagging has in the scene that the panel shows; nothing when that is all of it. */
function sceneReach(state: State, id: ParagraphId): Reach | undefined {
  const sceneId = focusSceneId(state);
  const breakdown = breakdownOf(state);
  const ids = sceneId && breakdown["nav-items"].get(sceneId)?.["paragraph-ids"];
  if (!ids) return undefined;
  const scenes = [...(breakdown.taggings.get(id)?.["scene-ids"] ?? [])];
  // Omitted scenes count, too.
  const marked = (taggingById(state, id)?.marks ?? []).map((entry) => entry["paragraph-id"]);
  const isElsewhere =
    scenes.some((each) => each !== sceneId) ||
    marked.some((each) => !ids.includes(each) && paragraphById(state, each));
  return isElsewhere ? { "scene-id": sceneId, "paragraph-ids": ids } : undefined;
}

handle(
  ":breakdown-mode/remove-tagging",
  ({ state, text }, { "tagging-id": id, "paragraph-id": paragraphId, "from-scene?": isFromScene }) => {
    const reach: Reach | undefined = isFromScene
      ? sceneReach(state, id)
      : paragraphId
        ? oneParagraph(state, paragraphId)
        : {};
    if (!reach) {
      const prompt = event(":ui.prompt/open", {
        message: text("breakdown/remove-question", "Remove tagging?"),
        info: text("breakdown/remove-last", "It goes as a whole, with its description and its images."),
        "ok-label": text("delete", "Delete"),
        then: event(":breakdown-mode/remove-tagging", { "tagging-id": id }),
      });
      return { dispatch: [prompt] };
    }
    const operations = removeTaggingOps(state, id, reach);
    if (operations.length === 0 && reach["scene-id"])
      return warning(
        text(
          "breakdown-mode/named-in-scene",
          "The scene's heading or a cue names this element, so it stays in the scene.",
        ),
      );
    const isInBubble = state.edit?.["breakdown-mode"]?.["tagging-params"]?.["tagging-id"] === id;
    return mergeEffects(edited(operations), {
      "dispatch-after": isInBubble ? [event(":breakdown-mode/hide-popover", { "confirm?": true })] : [],
    });
  },
);

const reopenBubble = (state: State, taggingId: ParagraphId, paragraphId: ParagraphId | undefined) => ({
  "dispatch-after":
    paragraphId && state.edit?.["breakdown-mode"]?.["open?"]
      ? [
          event(":breakdown-mode/start-edit-tagging", {
            "tagging-id": taggingId,
            "paragraph-id": paragraphId,
          }),
        ]
      : [],
});

handle(
  ":breakdown-mode/split-tagging",
  ({ state, newId }, { "tagging-id": id, "paragraph-id": paragraphId }) => {
    const splitId = newId();
    return mergeEffects(
      edited(splitTaggingOps(state, breakdownOf(state), id, [paragraphId], splitId)),
      reopenBubble(state, splitId, paragraphId),
    );
  },
);

handle(":breakdown-mode/open-merge-tagging-modal", (_, info) => ({
  dispatch: [event(":main-modal/open", { component: ":breakdown-merge", "shadow?": true, info })],
}));

handle(
  ":breakdown-mode/merge-taggings",
  ({ state }, { "from-ids": fromIds, "to-id": toId, "paragraph-id": paragraphId }) => {
    const only = paragraphId ? oneParagraph(state, paragraphId) : undefined;
    const operations = mergeTaggingsOps(state, fromIds, toId, only);
    if (operations.length === 0) return;
    const isInspected = fromIds.includes(state.edit?.["breakdown-mode"]?.["inspected-tagging-id"] ?? "");
    const isActive = fromIds.includes(state.edit?.["breakdown-taggings"]?.["active-tagging-id"] ?? "");
    return mergeEffects(
      edited(operations),
      {
        "apply-ops": modeOps(state, {
          "tagging-params": null,
          ...(isInspected && { "inspected-tagging-id": toId }),
        }),
        "dispatch-after": isActive
          ? [event(":breakdown-taggings/set-active-tagging", { "tagging-id": toId })]
          : [],
      },
      reopenBubble(state, toId, paragraphId),
    );
  },
);
