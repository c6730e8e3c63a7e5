import { dictOf, isNothing, isText, recordOf } from "@model/data/shapes";
import type { DocumentShapes } from "@model/document/field-shapes";

const voices = { "voice-id": isText, "murf-voice-id": isText };
const isAudioRecord = recordOf({ ...voices, "audio-id": isText, text: isText, parens: isText });

export default {
  paragraph: { tts: dictOf((record) => isNothing(record) || isAudioRecord(record)) },
  kinds: { ":outline/character": { tts: recordOf(voices) } },
} satisfies DocumentShapes;
