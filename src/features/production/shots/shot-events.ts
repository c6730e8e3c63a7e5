// A co-writer may delete a shot while a menu shows it. Then these do nothing.

import { errorNotice } from "@client/core/errors/error-notice";
import { offlineRefusal } from "@client/core/errors/offline-refusal";
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { editedScriptId, type ScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { hasSelectedParagraphs } from "@client/editing/focus/focus-ops";
import { addPicture, imageTypes } from "@client/editing/paragraphs/images";
import { lookup } from "@model/data";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import { changeFields } from "@model/production/set-fields";
import {
  addShotImageOps,
  createShotOps,
  deleteShotOps,
  linkedSceneId,
  moveShotOps,
  removeShotImageOps,
  shotById,
} from "@model/production/shots";
import type { Shot } from "@model/production/types";
import { sheetById } from "@model/schedule/document";
import { warning } from "../modes/refusals";
import { breakdownOf, edited, focusSceneOp } from "../modes/state";
import { shotModeOps } from "./view";

type OfShot = { readonly "shot-id": ParagraphId };
type OfImage = OfShot & { readonly "image-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    /** For a scene or a sheet; or for a paragraph, or the selection that it is part of, whose text becomes the notes. */
    ":shot-list-mode/create-shot!": {
      readonly "scene-id"?: ParagraphId;
      readonly "sheet-id"?: ParagraphId;
      readonly "paragraph-id"?: ParagraphId;
    };
    ":shot-list-mode/set-shot-fields": OfShot & {
      readonly fields: Pick<
        Shot,
        "angle" | "shot-type" | "subjects" | "main-image-id" | "scene-id" | "paragraph-ids"
      >;
    };
    /** Files it under the scene in which its paragraphs lie now. */
    ":shot-list-mode/update-shot-scene!": OfShot;
    ":shot-list-mode/confirm-delete-shot": OfShot;
    ":shot-list-mode/delete-shot!": OfShot;
    ":shot-list-mode/reorder-shot": OfShot & { readonly "after-id": ParagraphId | null };
    ":shot-list-mode/upload-shot-image": OfShot & { readonly file: File };
    ":shot-list-mode/set-shot-image": OfShot & {
      readonly "image-id"?: string;
      readonly "script-id"?: ScriptId;
      readonly dimensions?: readonly [number, number];
    };
    ":shot-list-mode/remove-shot-image": OfImage;
    ":shot-list-mode/toggle-shot-expanded": OfShot & { readonly "focus?"?: boolean };
    ":shot-list-mode/focus-shot-title": OfShot;
  }
}

function coveredParagraphs(state: State, id: ParagraphId | undefined): readonly Paragraph[] {
  const selected = state.edit?.selection?.selected;
  if (id && hasSelectedParagraphs(state) && lookup(selected, id))
    return orderParagraphs(state).filter((paragraph) => lookup(selected, paragraph.id));
  return orderParagraphs(state, null, id ? [id] : []);
}

export const focusTitle = (id: ParagraphId): Effects => ({
  "focus-field": { "paragraph-id": id, field: ":title" },
});

handle(
  ":shot-list-mode/create-shot!",
  ({ state, newId, text }, { "scene-id": named, "sheet-id": sheetId, "paragraph-id": paragraphId }) => {
    const breakdown = breakdownOf(state);
    const covered = coveredParagraphs(state, paragraphId);
    const inScript =
      named ??
      covered.map(({ id }) => breakdown["scene-of"].get(id)).find(Boolean) ??
      breakdown["nav-items"].keys().next().value;
    const sceneId = sheetId ? sheetById(state, sheetId)?.["scene-id"] : inScript;
    if (!sceneId) return warning(text("shot-list/no-scene-yet", "Add a scene before creating shots."));
    const id = newId();
    const mode = state.edit?.["shot-list-mode"];
    const shown = mode?.["modal-open?"]
      ? shotModeOps(state, { "modal-shot-id": id })
      : [focusSceneOp(sceneId), ...shotModeOps(state, { expanded: [...(mode?.expanded ?? []), id] })];
    const [first] = covered;
    // The panel shows the scene that holds the caret.
    const toScene = first && event(":focus/set", { "paragraph-id": first.id, "main-order?": true });
    return mergeEffects(
      {
        "dispatch-first": [toScene ?? event(":selection/clear")],
        "apply-ops": shown,
      },
      edited(createShotOps(state, breakdown, { id, listId: newId(), sceneId, sheetId, covered })),
      focusTitle(id),
    );
  },
);

function changeShot(
  state: State,
  id: ParagraphId,
  build: (shot: Shot) => readonly DocumentOperation[],
): Effects | undefined {
  const shot = shotById(state, id);
  return shot && edited(build(shot));
}

handle(":shot-list-mode/set-shot-fields", ({ state }, { "shot-id": id, fields }) =>
  changeShot(state, id, (shot) => changeFields(shot, fields)),
);

handle(":shot-list-mode/update-shot-scene!", ({ state }, { "shot-id": id }) =>
  changeShot(state, id, (shot) =>
    changeFields(shot, { "scene-id": linkedSceneId(breakdownOf(state), shot) ?? shot["scene-id"] }),
  ),
);

handle(":shot-list-mode/confirm-delete-shot", ({ text }, shot) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("shot-list/delete-question", "Delete shot?"),
      then: event(":shot-list-mode/delete-shot!", shot),
    }),
  ],
}));

handle(":shot-list-mode/delete-shot!", ({ state }, { "shot-id": id }) => edited(deleteShotOps(state, id)));
handle(":shot-list-mode/reorder-shot", ({ state }, { "shot-id": id, "after-id": after }) =>
  edited(moveShotOps(state, id, after)),
);

handle(":shot-list-mode/upload-shot-image", (context, { "shot-id": id, file }) => {
  const { state, text } = context;
  const failure = (message: string) => ({
    dispatch: [errorNotice(message)],
  });
  if (!shotById(state, id)) return failure(text("shot-list/not-found", "Shot not found."));
  if (!editedScriptId(state))
    return failure(text("shot-list/no-script", "Unable to determine source script."));
  if (!imageTypes.has(file.type))
    return warning(text("image/not-supported", "%1 not supported", [file.type]));
  const uploaded = event(":shot-list-mode/set-shot-image", { "shot-id": id });
  return offlineRefusal(context) ?? addPicture(context, file, uploaded);
});

handle(
  ":shot-list-mode/set-shot-image",
  ({ state }, { "shot-id": id, "image-id": imageId, "script-id": scriptId, dimensions }) => {
    const image = imageId &&
      scriptId && {
        "image-id": imageId,
        "script-id": scriptId,
        ...(dimensions && { "dims-px": dimensions }),
      };
    return mergeEffects(
      { "dispatch-first": [event(":spinner/stop")] },
      image ? changeShot(state, id, (shot) => addShotImageOps(shot, image)) : undefined,
    );
  },
);

handle(":shot-list-mode/remove-shot-image", ({ state }, { "shot-id": id, "image-id": imageId }) =>
  changeShot(state, id, (shot) => removeShotImageOps(shot, imageId)),
);

handle(":shot-list-mode/toggle-shot-expanded", ({ state }, { "shot-id": id, "focus?": focuses }) => {
  const expanded = state.edit?.["shot-list-mode"]?.expanded ?? [];
  if (expanded.includes(id))
    return { "apply-ops": shotModeOps(state, { expanded: expanded.filter((other) => other !== id) }) };
  return mergeEffects(
    { "apply-ops": shotModeOps(state, { expanded: [...expanded, id] }) },
    focuses ? focusTitle(id) : undefined,
  );
});

handle(":shot-list-mode/focus-shot-title", (_, { "shot-id": id }) => focusTitle(id));
