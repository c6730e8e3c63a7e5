import { dict, dictById, type Keyword } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { audioRequest, existingAudioId, playlist, type Reading, spokenText, voiceCheck } from "./reading";

const line = (id: string, kind: Keyword, t: string): Paragraph => ({ id, kind, content: { t } });
const lines = [
  line("s1", ":scene", "INT. KITCHEN - DAY"),
  line("cue", ":character", "ANNA (V.O.)"),
  line("parens", ":parens", "(softly)"),
  line("speech", ":dialogue", "Hello."),
  line("blank", ":action", " "),
  line("cut", ":transition", "CUT TO:"),
  line("s2", ":scene", "EXT. ROAD"),
  {
    ...line("dual", ":dual", "Left."),
    character: { t: "BO" },
    "right-character": { t: "ANNA" },
    "right-content": { t: "Right." },
  },
];
const anna: Paragraph = {
  id: "anna",
  kind: ":outline/character",
  title: { t: "Anna" },
  tts: { "voice-id": "slt" },
};
const document: Document = {
  paragraphs: dictById([...lines, anna]),
  "paragraph-order": lines.map(({ id }) => id),
  outline: { characters: ["anna"] },
};
const reading: Reading = { document, provider: ":eleven-labs", narrator: undefined };

test.each([
  ["INT. KITCHEN - DAY", "interior, kitchen, day"],
  ["I/E CAR - DAY", "interior and exterior, car, day"],
  ["EXT. ROAD", "exterior, road, "],
  ["THE MOON - NIGHT", "the moon, night"],
])("the heading %s", (heading, spoken) => expect(spokenText(line("", ":scene", heading))).toBe(spoken));

test.each([
  [{ start: "s1" }, "s1 speech cut s2 dual"],
  [{ start: "cue", staysInScene: true }, "speech cut"],
  [{ start: "s1", vocalized: ":dialogues" }, "speech dual"],
  [{ start: "cue", isOnce: true }, "speech"],
] as const)("the read %j", (options, ids) => expect(playlist(reading, options).join(" ")).toBe(ids));

test("both speakers of a dual dialogue are heard, and need voices", () => {
  expect(audioRequest(reading, lines[7]!)).toEqual({
    text: "Left.\nRight.",
    parens: null,
    "right-voice-id": "slt",
  });
  expect(voiceCheck(reading, ["speech", "dual"])).toEqual({ missing: ["bo"], voiceless: [] });
});

test.each([
  [{}, true],
  [{ "voice-id": "awb" }, false],
  [{ parens: null }, false],
  [{ error: { message: "", at: new Date() } }, false],
  [{ "voice-id": "awb", "usage-policy-error?": true }, true],
])("a clip that differs by %j is played again: %s", (change, isReused) => {
  const record = { "audio-id": "a", text: "Hello.", parens: "(softly)", "voice-id": "slt", ...change };
  expect(existingAudioId(reading, { ...lines[3]!, tts: dict([["a", record]]) }) === "a").toBe(isReused);
});
