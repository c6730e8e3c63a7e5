import { isRecord, isUuid } from "@model/data";
import { dictOf, isNothing, isText, recordOf } from "@model/data/shapes";
import type { DocumentShapes } from "@model/document/field-shapes";
import type { Translation } from "./translations";

const isTranslation = recordOf<Translation>({
  id: isUuid,
  label: isText,
  "created-at": (value) => value instanceof Date,
});

export default {
  document: { translations: dictOf((each) => isNothing(each) || (isRecord(each) && isTranslation(each))) },
} satisfies DocumentShapes;
