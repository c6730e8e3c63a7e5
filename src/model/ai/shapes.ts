import { isKeyword, isUuid } from "@model/data";
import { isText } from "@model/data/shapes";
import { type DocumentShapes, isRichText } from "@model/document/field-shapes";

export default {
  kinds: {
    ":tasks/session": { label: isText },
    ":tasks/step": { "step-id": isKeyword },
    ":tasks/command": { prompt: isRichText },
    ":tasks/action": {
      action: isKeyword,
      "action-id": isKeyword,
      info: isText,
      label: isText,
      "note-id": isUuid,
      "draft-id": isText,
    },
  },
} satisfies DocumentShapes;
