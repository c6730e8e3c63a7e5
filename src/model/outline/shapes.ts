import { isKeyword, isUuid } from "@model/data";
import { between, dictOf, isFlag, isPlain, isText, orNothing, recordOf } from "@model/data/shapes";
import type { DocumentShapes } from "@model/document/field-shapes";
import type { Suggestion, WordTarget } from "./cards";

const flags = dictOf(orNothing(isFlag));

const isSuggestion = recordOf<Suggestion>({
  change: (value) => value === ":add" || value === ":remove",
  "accepted-at": (value) => value instanceof Date,
});

const card = { refs: flags, images: flags, color: isText, "note-id": isUuid };

export default {
  paragraph: { sequence: recordOf({ name: isText }), role: isText, "act-name": isText, refs: flags },
  kinds: {
    ":outline/beat": {
      ...card,
      assignees: flags,
      status: isText,
      "heading-id": isUuid,
      "heading-name": isText,
      minute: between(-1e6, 1e6),
      "key-beat?": isFlag,
      "story-values": dictOf(orNothing(between(-100, 100))),
      "word-target": recordOf<WordTarget>({ num: between(1, Number.MAX_SAFE_INTEGER), unit: isKeyword }),
      info: recordOf({ "ai/suggestion": isSuggestion }),
    },
    ":outline/plot": card,
    ":outline/character": { ...card, gender: isText, "script-name": isText },
    ":outline/location": { ...card, ie: isPlain },
  },
} satisfies DocumentShapes;
