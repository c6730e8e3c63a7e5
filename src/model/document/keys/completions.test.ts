import { dict, dictById, type Keyword, setOf } from "@model/data";
import { expect, test } from "vitest";
import { analyseDocument } from "../analysis/analyse-document";
import type { ParagraphAnalysis } from "../analysis/analysis";
import { mergeAnalysis } from "../analysis/merge-analysis";
import { newParagraph } from "../new-paragraph";
import type { ParagraphId } from "../rich-text";
import { autocompleteCompletionRest, writtenRest } from "./autocompleter";
import { completions, type HoldsCompletions, sceneHeadingCompletionPart } from "./completions";

const line = (id: string, kind: Keyword, text = "") =>
  newParagraph(kind, { "force-id": id, content: { t: text } });

const paragraphs = [
  line("s", ":scene", "INT. HOUSE - DAY"),
  line("m", ":character", "MARA"),
  line("t", ":character", "TOBIAS"),
  line("new", ":character"),
];
const cue = (name: string) => ({
  "scene-id": "s",
  parts: { "character/name": name, "character/direction": "" },
});
const report = (lines: number) => ({ lines, "scene-ids": setOf(["s"]) });

const state: HoldsCompletions = {
  document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
  edit: {
    analysis: {
      paragraphs: dict<ParagraphId, ParagraphAnalysis>([
        ["m", cue("mara")],
        ["t", cue("tobias")],
        ["new", { "scene-id": "s" }],
      ]),
      outline: dict([["s", paragraphs.map(({ id }) => id)]]),
      characters: dict([
        ["mara", report(3)],
        ["tobias", report(1)],
        ["anna", report(1)],
      ]),
      locations: dict([["house", { "scene-ids": setOf(["s"]) }]]),
      parts: {
        "character/name": setOf(["mara", "tobias", "anna"]),
        "scene/location": setOf(["house", "joe’s diner"]),
        "scene/sub-location": dict([["house", setOf(["kitchen"])]]),
      },
      "recent-cues": { last: "new", butlast: "t" },
    },
  },
};

const offer = (kind: Keyword, text: string, id = "new") => completions(line(id, kind, text), text, state);

test("a new cue offers who spoke before, then the scene, then everyone", () => {
  expect(offer(":character", "").suggestions).toEqual(["TOBIAS", "MARA", "ANNA"]);
  expect(offer(":character", "m")).toEqual({ suggestions: ["MARA"], query: "m", offset: 0 });
  // The cue that is being typed is no character yet.
  expect(offer(":character", "tob", "t").suggestions).toEqual([]);
  expect(offer(":character", "MARA (v")).toEqual({ suggestions: ["(V.O.)"], query: "(v", offset: 4 });
});

test("a name that isn't to be offered stays as it was typed beside a longer one", () => {
  const edit = { analysis: { parts: { "character/name": setOf(["guard", "guard 2"]) } } };
  const settings = { "completion-exclusions": { character: setOf(["guard"]) } };
  const offers = (typed: string) =>
    completions(line("new", ":character", typed), typed, { ...state, edit, "current-account": { settings } });
  expect(offers("gua").suggestions).toEqual(["GUARD 2"]);
  expect(offers("guard").suggestions).toEqual(["GUARD", "GUARD 2"]);
});

test.each([
  ["", [":ie", "", 0]],
  ["ex", [":ie", "ex", 0]],
  ["INT. ", [":location", "", 5]],
  ["INT. HOU", [":location", "HOU", 5]],
  ["INT. HOUSE -", [":time-of-day", "", 12, "house"]],
  ["INT. HOUSE - KI", [":time-of-day", "ki", 13, "house"]],
  ["INT. HOUSE - KITCHEN - D", [":time-of-day", "d", 23, undefined]],
])("in the heading %j the end is %j", (text, part) => {
  expect(sceneHeadingCompletionPart(text)).toEqual(part);
});

test("a heading offers places, their rooms and times of day", () => {
  expect(offer(":scene", "INT. HO").suggestions).toEqual(["HOUSE"]);
  // It has only a card.
  expect(offer(":scene", "INT. JOE'S").suggestions).toEqual(["JOE’S DINER"]);
  expect(offer(":scene", "INT. HOUSE - ").suggestions.slice(0, 2)).toEqual(["KITCHEN", "DAY"]);
  expect(offer(":scene", "INT. HOUSE -").suggestions.slice(0, 2)).toEqual([" KITCHEN", " DAY"]);
  expect(offer(":transition", "jump").suggestions).toEqual(["JUMP CUT TO:"]);
  expect(offer(":action", "jump").suggestions).toEqual([]);
});

test("a name typed in full doesn't complete to itself when a longer one is offered", () => {
  const typed = { suggestions: ["BOB", "BOBBY"], query: "bob", "selected-index": 0 };
  expect(autocompleteCompletionRest({ ...typed, "skip-exact-match?": true })).toBe("BY");
  expect(autocompleteCompletionRest(typed)).toBe("");
  expect(writtenRest({ ...typed, "skip-exact-match?": true })).toBe("by");
});

test("a Turkish name is completed as it is spelt", () => {
  const edit = { analysis: { parts: { "character/name": setOf(["ALİ İSMET".toLowerCase()]) } } };
  const { suggestions } = completions(line("new", ":character", "ALİ"), "ALİ", { ...state, edit });
  expect(suggestions).toEqual(["ALİ İSMET"]);
  const [, query, offset] = sceneHeadingCompletionPart("INT. EV - İ");
  expect([offset, autocompleteCompletionRest({ suggestions: ["İÇ ODA"], query })]).toEqual([10, "Ç ODA"]);
});

test("a cue is finished with its closing bracket, also where others go on behind it", () => {
  const cues = ["1", "2"].map((id) => line(id, ":character", "MARA (V.O.) (CONT'D)"));
  const document = { paragraphs: dictById(cues), "paragraph-order": cues.map(({ id }) => id) };
  const edit = { analysis: mergeAnalysis(null, analyseDocument({ document })) };
  const offers = (typed: string) =>
    completions(line("new", ":character", typed), typed, { document, edit }).suggestions;
  expect(["MARA (v", "MARA (v.o.)", "MARA (v.o.) ("].map(offers)).toEqual([
    ["(V.O.) (CONT'D)", "(V.O.)"],
    [],
    ["(V.O.) (CONT'D)"],
  ]);
});

test("a time of day that is typed in full comes before a longer one", () => {
  expect(offer(":scene", "int. pub - same").suggestions).toEqual(["SAME", "SAME TIME"]);
});
