import { isKeyword, isUuid } from "@model/data";
import { between, isIds, isPlain, isText, listOf, recordOf } from "@model/data/shapes";
import type { DocumentShapes } from "@model/document/field-shapes";

const isDate = (value: unknown) => value instanceof Date;

export default {
  paragraph: {
    "ai-answer?": isPlain,
    "fact-ids": isIds,
    "reference/kind": isKeyword,
    "reference-ids": listOf(isText),
    "source-content-id": isUuid,
  },
  kinds: {
    ":document/note": {
      "note-type": isKeyword,
      "category-id": isText,
      "card-id": isUuid,
      "source-id": isUuid,
      "parent-note-id": isUuid,
      color: isText,
      origin: recordOf({ "note-id": isUuid, "paragraph-id": isUuid }),
      source: recordOf({ "content-id": isUuid }, isPlain),
      info: recordOf({ "draft-info": recordOf({ status: isKeyword, "accepted-at": isDate }) }),
    },
    ":source/page": { page: between(0, 1_000_000) },
    ":citation": { pages: listOf((page) => page === null || isPlain(page)) },
  },
  document: { settings: recordOf({ notes: recordOf({ "readme-id": isUuid }) }) },
} satisfies DocumentShapes;
