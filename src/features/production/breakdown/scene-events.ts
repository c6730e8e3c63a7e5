// What the panel changes about one scene.
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { setOf } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { asTyped } from "@model/operations/making/paragraph-ops";
import { typedText } from "@model/operations/making/typed-text";
import { changeFields } from "@model/production/set-fields";
import {
  acceptProposalOp,
  addToSceneOps,
  elementTitled,
  insertAutoTaggingsOps,
  insertTaggingOp,
  newTagging,
  startSceneOps,
} from "@model/production/tagging-ops";
import { taggingById } from "@model/production/taggings";
import type { BreakdownStatus, SceneHeading, TagId } from "@model/production/types";
import { breakdownOf, edited, focusSceneId } from "../modes/state";

type OfScene = { readonly "scene-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    ":breakdown-mode/set-scene-status": OfScene & { readonly status: BreakdownStatus };
    ":scenes/set-script-day": OfScene & { readonly "script-day": string };
    /** What was typed is joined with what others have changed since then. */
    ":scenes/set-synopsis": OfScene & { readonly synopsis: string; readonly "typed-from"?: string };
    /** Accepts the proposals of the scene that the panel shows, or one of them. */
    ":breakdown-mode/add-auto-taggings": null;
    ":breakdown-mode/add-auto-tagging": { readonly "tagging-id": ParagraphId };
    ":breakdown-mode/add-tagging-to-scene": OfScene & { readonly "tagging-id": ParagraphId };
    ":breakdown-mode/open-create-tagging-modal": { readonly title: string };
    ":breakdown-mode/create-tagging-for-scene": { readonly title: string; readonly "tag-id": TagId };
  }
}

function headingOf(state: State, id: ParagraphId): SceneHeading | undefined {
  const heading = paragraphById(state, id);
  // Safe: the kind says so.
  return heading?.kind === ":scene" ? (heading as SceneHeading) : undefined;
}

function headingOps(state: State, id: ParagraphId, fields: Partial<SceneHeading>) {
  const heading = headingOf(state, id);
  return heading ? changeFields(heading, fields) : [];
}

handle(":breakdown-mode/set-scene-status", ({ state }, { "scene-id": id, status }) =>
  edited(headingOps(state, id, { "breakdown-status": status })),
);

handle(":scenes/set-script-day", ({ state }, { "scene-id": id, "script-day": day }) =>
  edited(headingOps(state, id, { "script-day": day.trim() || null })),
);

handle(":scenes/set-synopsis", ({ state }, { "scene-id": id, synopsis, "typed-from": from }) => {
  const stored = headingOf(state, id)?.synopsis;
  const joined = from === undefined ? synopsis : typedText(from, stored, synopsis);
  return { "document-ops": asTyped(headingOps(state, id, { synopsis: joined || null })) };
});

handle(":breakdown-mode/add-auto-taggings", ({ state }) => {
  const sceneId = focusSceneId(state);
  return sceneId ? edited(insertAutoTaggingsOps(breakdownOf(state), sceneId)) : undefined;
});

handle(":breakdown-mode/add-auto-tagging", ({ state }, { "tagging-id": id }) => {
  const [sceneId, proposal] = [focusSceneId(state), breakdownOf(state)["auto-taggings"].get(id)];
  return sceneId && proposal ? edited([acceptProposalOp(proposal)]) : undefined;
});

handle(":breakdown-mode/add-tagging-to-scene", ({ state }, { "tagging-id": id, "scene-id": sceneId }) => {
  const tagging = taggingById(state, id);
  return tagging && edited([...addToSceneOps(tagging, sceneId), ...startSceneOps(state, sceneId)]);
});

handle(":breakdown-mode/open-create-tagging-modal", (_, info) => ({
  dispatch: [event(":main-modal/open", { component: ":breakdown-create-tagging", "shadow?": true, info })],
}));

handle(":breakdown-mode/create-tagging-for-scene", ({ state, newId }, { title, "tag-id": tagId }) => {
  const sceneId = focusSceneId(state);
  const known = elementTitled(state, tagId, title);
  const adding = (id: ParagraphId) =>
    known
      ? addToSceneOps(known, id)
      : [insertTaggingOp(newTagging(newId(), tagId, title.trim(), { "scene-ids": setOf([id]) }))];
  return mergeEffects(sceneId ? edited([...adding(sceneId), ...startSceneOps(state, sceneId)]) : undefined, {
    dispatch: [event(":main-modal/close")],
  });
});
