import { errorNotice } from "@client/core/errors/error-notice";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { openDraftId } from "@client/core/state/accessors";
import { imageTypes, unsupportedFile } from "@client/editing/paragraphs/images";
import { getIn, isMap } from "@model/data";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { keysOn, setFieldOps } from "@model/outline/cards";
import { editInfoOps } from "../state";

type OfCard = { readonly "paragraph-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    /** Adds a picture to a card; the first one, and one that is `main?`, becomes its main picture. */
    ":cards/upload-character-pic": OfCard & { readonly file: File; readonly "main?"?: boolean };
    ":cards/image-prepared": OfCard & { readonly "upload-file"?: Blob; readonly "main?"?: boolean };
    ":cards/image-uploaded": OfCard & { readonly "image-id"?: string; readonly "main?"?: boolean };
    ":cards/image-upload-failed": OfCard & { readonly "mutation/error"?: string };
    /** Makes one of a card's pictures the main one. */
    ":cards/set-character-pic": OfCard & { readonly "image-id": string };
    ":cards/remove-character-pic": { readonly "card-id": ParagraphId; readonly "image-id": string };
  }
}

const uploading = (id: ParagraphId, isOn: boolean) => editInfoOps(id, { "uploading-image?": isOn });

const failure = ({ text }: HandlerContext, id: ParagraphId, reason?: string) => ({
  "apply-ops": uploading(id, false),
  dispatch: [errorNotice(reason ?? text("image/failed", "Error uploading image."))],
});

/** The pictures that a card shows. */
export const pictureIds = (card: Paragraph | undefined): readonly string[] =>
  keysOn(card?.images).filter((id) => {
    const entry = getIn(card?.images, [id]);
    return !isMap(entry) || getIn(entry, [":enabled?"]);
  });

/** Elements of the production keep a record for each picture. */
const entryFor = (card: Paragraph, isOn: boolean): unknown =>
  card.kind.startsWith(":outline/") ? isOn : { "enabled?": isOn };

handle(":cards/upload-character-pic", (context, { file, ...card }) => {
  const id = card["paragraph-id"];
  if (!imageTypes.has(file.type)) return { dispatch: [unsupportedFile(context, file)] };
  return {
    "apply-ops": uploading(id, true),
    "resize-image": {
      "image-file": file,
      then: event(":cards/image-prepared", card),
      "on-error": event(":cards/image-upload-failed", { "paragraph-id": id }),
    },
  };
});

handle(":cards/image-prepared", (context, { "paragraph-id": id, "upload-file": file, "main?": isMain }) => {
  const draftId = openDraftId(context.asked);
  if (!draftId || !file) return failure(context, id);
  return {
    mutate: [
      {
        action: action(":scripts/add-image", { "draft-id": draftId }),
        file,
        then: event(":cards/image-uploaded", { "paragraph-id": id, "main?": isMain }),
        "on-error": event(":cards/image-upload-failed", { "paragraph-id": id }),
      },
    ],
  };
});

handle(":cards/image-upload-failed", (context, { "paragraph-id": id, "mutation/error": reason }) =>
  failure(context, id, reason),
);

handle(":cards/image-uploaded", (context, { "paragraph-id": id, "image-id": imageId, "main?": isMain }) => {
  const card = paragraphById(context.state, id);
  if (!card || !imageId) return failure(context, id);
  return {
    "apply-ops": uploading(id, false),
    "document-ops": [
      ...setFieldOps(card, [":images", imageId], entryFor(card, true)),
      ...(isMain || !card["image-id"] ? setFieldOps(card, ":image-id", imageId) : []),
    ],
  };
});

handle(":cards/set-character-pic", ({ state }, { "paragraph-id": id, "image-id": imageId }) => ({
  "document-ops": setFieldOps(paragraphById(state, id), ":image-id", imageId),
}));

handle(":cards/remove-character-pic", ({ state }, { "card-id": id, "image-id": imageId }) => {
  const card = paragraphById(state, id);
  if (!card) return;
  const next = pictureIds(card).find((other) => other !== imageId);
  return {
    "document-ops": [
      ...setFieldOps(card, [":images", imageId], entryFor(card, false)),
      ...(card["image-id"] === imageId ? setFieldOps(card, ":image-id", next) : []),
    ],
  };
});
