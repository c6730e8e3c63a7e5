import { isUuid } from "@model/data";
import {
  dictOf,
  isIdSet,
  isIds,
  isNothing,
  isPlain,
  isText,
  listOf,
  recordOf,
  type Shape,
  setWith,
} from "@model/data/shapes";
import { type DocumentShapes, isPixels, isRichText } from "@model/document/field-shapes";
import type { MarkEntry, ShotImage } from "./types";

const isPicture: Shape = (entry) =>
  isNothing(entry) || isPlain(entry) || recordOf({ "enabled?": isPlain })(entry);
const isShotImage = recordOf<ShotImage>({ "image-id": isText, "script-id": isText, "dims-px": isPixels });
const shot = {
  movement: isRichText,
  equipment: isRichText,
  "scene-id": isUuid,
  "paragraph-ids": isIds,
  "shot-list-id": isUuid,
  subjects: isIdSet,
  "shot-type": isText,
  angle: isText,
  images: listOf(isShotImage),
  "main-image-id": isText,
};

export default {
  paragraph: { "breakdown-status": isPlain },
  kinds: {
    ":scene": { "script-day": isText, synopsis: isText },
    ":production/tagging": {
      "tag-id": isText,
      marks: listOf(recordOf<MarkEntry>({ "paragraph-id": isUuid, "original-text": isText })),
      "scene-ids": isIdSet,
      "script-names": setWith(isText),
      description: isRichText,
      images: dictOf(isPicture),
    },
    ":production/shot-list": { "sheet-id": isUuid, "scene-id": isUuid },
    ":production/shot": { ...shot, published: recordOf(shot) },
  },
} satisfies DocumentShapes;
