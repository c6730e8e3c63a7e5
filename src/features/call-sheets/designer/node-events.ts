import { offlineRefusal } from "@client/core/errors/offline-refusal";
import { event, handle } from "@client/core/loop/events";
import { editedScriptId } from "@client/core/records/script-records";
import { addPicture, imageTypes } from "@client/editing/paragraphs/images";
import { appendCustomRow, buildCustomizedTableBody, resetNode, setFormat } from "@model/call-sheets/palette";
import {
  type Custom,
  changeCustom,
  type Direction,
  deleteNode,
  type Format,
  insertNode,
  moveNode,
  neighbouringPlace,
  type Place,
  placeAfter,
  type Sketch,
} from "@model/call-sheets/tree";
import type { ParagraphId } from "@model/document/rich-text";
import { changingEditor, editorOf, failure, warning } from "../state";
import { changingTree } from "./history";

type OfNode = { readonly "node-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.call-sheet/select": Partial<OfNode>;
    /** Without a place it goes after the selected element. */
    ":schedule.call-sheet/add-node": { readonly sketch: Sketch; readonly place?: Place };
    ":schedule.call-sheet/move-node": OfNode & { readonly place: Place };
    ":schedule.call-sheet/step-node": OfNode & { readonly direction: Direction };
    ":schedule.call-sheet/delete-node": OfNode;
    /** `key` names one of the node's texts, or with `header?` a column. */
    ":schedule.call-sheet/type": OfNode & {
      readonly key: string;
      readonly "header?"?: boolean;
      readonly t: string;
    };
    ":schedule.call-sheet/set-custom": OfNode & { readonly values: Custom };
    ":schedule.call-sheet/set-format": OfNode & { readonly values: Format };
    ":schedule.call-sheet/reset-to-defaults": OfNode;
    ":schedule.call-sheet/add-row": OfNode;
    ":schedule.call-sheet/customize-rows": OfNode & { readonly "row-ids": readonly ParagraphId[] };
    ":schedule.call-sheet/upload-image": OfNode & { readonly file?: File };
    ":schedule.call-sheet/image-uploaded": OfNode &
      Pick<Custom, "image-id" | "script-id" | "dimensions"> & { readonly "load-id": string };
    ":schedule.call-sheet/remove-image": OfNode;
  }
}

handle(":schedule.call-sheet/select", ({ state }, { "node-id": id }) => {
  const editor = editorOf(state);
  return editor && editor["selected-id"] !== id
    ? changingEditor({ "selected-id": id, "typing-in": undefined })
    : undefined;
});

handle(":schedule.call-sheet/add-node", ({ state, newId }, { sketch, place }) => {
  const id = newId();
  const selectedId = editorOf(state)?.["selected-id"];
  return changingTree(
    state,
    (tree) => insertNode(tree, place ?? placeAfter(tree, selectedId, sketch.type), { ...sketch, id }, newId),
    { selects: id },
  );
});

handle(":schedule.call-sheet/move-node", ({ state }, { "node-id": id, place }) =>
  changingTree(state, (tree) => moveNode(tree, id, place), { selects: id }),
);

handle(":schedule.call-sheet/step-node", ({ state }, { "node-id": id, direction }) =>
  changingTree(state, (tree) => {
    const place = neighbouringPlace(tree, id, direction);
    return place ? moveNode(tree, id, place) : tree;
  }),
);

handle(":schedule.call-sheet/delete-node", ({ state }, { "node-id": id }) =>
  changingTree(state, (tree) => deleteNode(tree, id)),
);

handle(":schedule.call-sheet/type", ({ state }, { "node-id": id, key, "header?": isHeader, t }) => {
  const typed = (custom: Custom): Custom =>
    isHeader
      ? { ...custom, cols: { ...custom.cols, [key]: { header: { t } } } }
      : { ...custom, [key]: { t } };
  return changingTree(state, (tree) => changeCustom(tree, id, typed), { typingIn: `${id} ${key}` });
});

handle(":schedule.call-sheet/set-custom", ({ state }, { "node-id": id, values }) =>
  changingTree(state, (tree) => changeCustom(tree, id, (custom) => ({ ...custom, ...values }))),
);

handle(":schedule.call-sheet/set-format", ({ state }, { "node-id": id, values }) =>
  changingTree(state, (tree) => setFormat(tree, id, values)),
);

handle(":schedule.call-sheet/reset-to-defaults", ({ state }, { "node-id": id }) =>
  changingTree(state, (tree) => resetNode(tree, id)),
);

handle(":schedule.call-sheet/add-row", ({ state, newId }, { "node-id": id }) =>
  changingTree(state, (tree) => appendCustomRow(tree, id, newId)),
);

handle(":schedule.call-sheet/customize-rows", ({ state, newId }, { "node-id": id, "row-ids": rowIds }) =>
  changingTree(state, (tree) => buildCustomizedTableBody(tree, id, rowIds, newId)),
);

handle(":schedule.call-sheet/upload-image", (context, { "node-id": id, file }) => {
  const { state, text } = context;
  const loadId = editorOf(state)?.["load-id"];
  if (!file) return;
  if (!id || !loadId)
    return { dispatch: [failure(text("call-sheet/no-image-widget", "Unable to determine image widget."))] };
  if (!editedScriptId(state))
    return { dispatch: [failure(text("shot-list/no-script", "Unable to determine source script."))] };
  if (!imageTypes.has(file.type)) {
    const message = text("image/not-supported", "%1 not supported", [file.type]);
    return { dispatch: [warning(message)], "error-tracker": { "error-msg": message, severity: "warning" } };
  }
  const uploaded = event(":schedule.call-sheet/image-uploaded", { "node-id": id, "load-id": loadId });
  return offlineRefusal(context) ?? addPicture(context, file, uploaded);
});

handle(":schedule.call-sheet/image-uploaded", ({ state }, uploaded) => {
  const values = {
    "image-id": uploaded["image-id"],
    "script-id": uploaded["script-id"],
    dimensions: uploaded.dimensions,
  };
  // Copies of a template share the ids of their nodes, so another sheet could take it.
  const isSameSheet = editorOf(state)?.["load-id"] === uploaded["load-id"];
  const shown = event(":schedule.call-sheet/set-custom", { "node-id": uploaded["node-id"], values });
  return { "dispatch-after": [event(":spinner/stop"), ...(isSameSheet ? [shown] : [])] };
});

handle(":schedule.call-sheet/remove-image", ({ state }, { "node-id": id }) =>
  changingTree(state, (tree) => changeCustom(tree, id, () => ({}))),
);
