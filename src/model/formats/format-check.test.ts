import { dict, dictById, type Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { expect, test } from "vitest";
import { checkFormat } from "./format-check";
import { fixesOf, fixOperations } from "./format-fixes";
import { pageTarget, timesOfDayIn } from "./format-values";

const kinds: Record<string, Keyword> = {
  s: ":scene",
  a: ":action",
  c: ":character",
  d: ":dialogue",
  p: ":parens",
};

/** "c:JOHN|d:Hi" is a cue and its speech. */
const parse = (written: string): Paragraph[] =>
  written.split("|").map((each) => newParagraph(kinds[each[0]!]!, { content: { t: each.slice(2) } }));

const stateOf = (paragraphs: readonly Paragraph[], others: readonly Paragraph[] = []) => ({
  document: {
    paragraphs: dictById([...paragraphs, ...others]),
    "paragraph-order": paragraphs.map(({ id }) => id),
    outline: { beats: others.map(({ id }) => id) },
  } as Document,
});

const shown = (state: { document: Document }): string =>
  orderParagraphs(state)
    .map(({ kind, content }) => `${kind[1]}:${content?.t}`)
    .join("|");

function fixed(state: { document: Document }, fixId: Keyword) {
  const issue = checkFormat(state).find((each) => fixId.startsWith(`${each["issue-id"]}/`))!;
  return applyDocumentOperations(state, exactOperations(state, fixOperations(state, issue, fixId)));
}

test.each([
  ["s:|c:JOHN|d:Hi|c:JOHN (V.O.)|d:Ho", []],
  ["c:JOHN|d:Hi|a:Pause.|c:JOHN|d:Ho", []],
  ["a:", []],
  ["a:   |a:  Go", [":blank-line", ":starts-with-space"]],
  ["c:JOHN|d:a (b\nc) d", []],
  ["d:Hi|c:JOHN", [":dialogue-without-char", ":char-without-dialogue"]],
  [
    "c:A|p:(a)|p:(b)",
    [":parens-not-followed-by-dialogue", ":parens-not-followed-by-dialogue", ":parens-invalid-previous"],
  ],
])("the issues of %j", (script, issues) => {
  expect(checkFormat(stateOf(parse(script))).map((issue) => issue["issue-id"])).toEqual(issues);
});

test.each<[Keyword, string, string]>([
  [":blank-line/delete", "a:|a:Go", "a:Go"],
  [":starts-with-space/delete", "a:  Go on", "a:Go on"],
  [":same-subsequent-char/combine", "c:JOHN|d:a|p:(b)|d:c|c:john|d:d", "c:JOHN|d:a|p:(b)|d:c|d:d"],
  [":same-subsequent-char/add-action", "c:A|d:a|c:A|d:b", "c:A|d:a|a:|c:A|d:b"],
  [
    ":contains-parens/create-parenthetical",
    "c:A|d:Hi (softly) there (loud) end",
    "c:A|d:Hi |p:(softly) there (loud)|d: end",
  ],
  [":contains-parens/create-parenthetical", "c:A|d:(softly) ", "c:A|d:|p:(softly)"],
  [":dialogue-without-char/insert-char", "d:Hi", "c:|d:Hi"],
  [":char-without-dialogue/delete-char", "c:A", "a:"],
  [":parens-invalid-previous/add-character", "a:Go|p:(a)|d:Hi", "a:Go|c:|p:(a)|d:Hi"],
  [":parenthetical-not-in-parens/add-parens", "c:A|p:beat|d:Hi", "c:A|p:(beat)|d:Hi"],
])("%s mends %j", (fixId, before, after) => {
  expect(shown(fixed(stateOf(parse(before)), fixId))).toBe(after);
});

test("pictures, a dual with one speech, a line that is only translated and deleted paragraphs are no issues", () => {
  const [cue, speech] = parse("c:A|d:Hi");
  const gone = newParagraph(":action", { del: true });
  const dual = newParagraph(":dual", { "right-content": { t: "Me too" } });
  const translated = newParagraph(":action", { translations: dict([["german", { t: "Regen" }]]) });
  expect(checkFormat(stateOf([cue!, gone, speech!, newParagraph(":image"), dual, translated]))).toEqual([]);
});

test("scenes that are only planned are counted, and no fix takes them off the board", () => {
  const beat = newParagraph(":outline/beat");
  const state = stateOf([newParagraph(":scene", { "beat-id": beat.id }), ...parse("a:Kept|s:")], [beat]);
  const [issue] = checkFormat(state);
  expect([issue?.args, fixesOf(issue!["issue-id"])]).toEqual([[1], []]);
});

test("typed values", () => {
  expect([95, "95 pages", "", -3, undefined].map(pageTarget)).toEqual([95, 95, 110, 110, 110]);
  expect(timesOfDayIn("1 DZIEŃ.\n\nНІЧ\nπρωί", ["DAY"])).toEqual(["DZIEŃ", "НІЧ", "πρωί"]);
});
