/*
 * Tests comparison from single words up to whole documents: text runs, marks, summaries of
 * operations and folded snapshots. Fixed cases turn results into short strings that can be
 * compared at a glance. Seeded random cases check rules that must hold after any edits, and name
 * the seed on failure so that the same run can be repeated. Where snapshots are folded, they are
 * made oldest first and reversed before use.
 */
import { equal, finishAtOnce, lookup, setOf } from "@model/data";
import { marked } from "@model/document/fixtures/marked";
import { mainOrder, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { markSegments, type RichText } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { randomOf } from "@model/operations/random";
import {
  newSource,
  randomChange,
  randomDocument,
  randomStep,
} from "@model/operations/simulation/random-edits";
import { scriptOf } from "@model/operations/test-documents";
import { applyTextChange } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { inverse } from "@model/operations/undoing/inverse";
import { omitScene } from "@model/production/numbers";
import { taggedScript } from "@model/schedule/test-schedule";
import { expect, test } from "vitest";
import { annotateChangeGaps } from "./change-texts";
import { charDiff, type DiffRun, shownDiff } from "./char-diff";
import { buildDiffDoc } from "./diff-document";
import type { DiffOptions } from "./diff-info";
import { diffInfoBetween, foldSnapshotAnalyses } from "./fold";
import { documentHunks } from "./hunks";
import { snapshotAnalysis } from "./snapshot-analysis";
import { summariseOperations } from "./summary";
import { retextKeepMarksOps, textDiffOps } from "./text-diff";
import { withWriters } from "./writers";

/**
 * Reads one side out of a marked text: without `del` it is the current text, without `ins` the
 * base text. A missing value reads as empty.
 */
const without = (mark: "ins" | "del", value: RichText = { t: "" }) =>
  markSegments((text, marks) => (marks[mark] ? "" : text), value).join("");

// "[gone|come]" in the text that both have.
const written = (runs: readonly DiffRun[]) =>
  runs
    .map(([op, text]) => (op === 0 ? text : op === -1 ? `[${text}|` : `|${text}]`))
    .join("")
    .replaceAll("||", "|");

/**
 * The old line comes back unchanged between two long insertions, so it has to be found in the
 * middle instead of being replaced as a whole.
 */
const [oldLine, newLine] = [
  "The crane on the left still stands at its old place.",
  "It lifts nothing. ".repeat(5),
];

// An insertion alone has no opening bracket, as in `|wide ]`, and a replacement reads
// `[DAY|NIGHT]`. The emoji cases guard against cutting inside a letter: 😀 and 😁 share their first
// UTF-16 unit, and a family or a flag is made of several code points.
test.each([
  ["a word", "a wide word", "a |wide ]word"],
  ["He waits. He leaves.", "He waits. He sighs. He leaves.", "He waits.| He sighs.] He leaves."],
  ["INT. HOUSE - DAY", "INT. HOUSE - NIGHT", "INT. HOUSE - [DAY|NIGHT]"],
  ["We walked anyway.", "We swam.", "We [walked anyway|swam]."],
  ["So he may.", "So I may not.", "So [he|I] may| not]."],
  ["She looked at him.", "She glanced at him.", "She [looked|glanced] at him."],
  ["The tide mill stands.", "The tidal mill stood.", "The [tide|tidal] mill [stands|stood]."],
  ["There were three boats.", "Three boats.", "[There were three|Three] boats."],
  ["Ann walks for 10 miles.", "Anna walked for 12 miles.", "Ann|a] walk[s|ed] for [10|12] miles."],
  [oldLine, `${newLine}${oldLine} ${newLine}`, `|${newLine}]${oldLine}| ${newLine}]`],
  ["a😀b", "a😁b", "a[😀|😁]b"],
  ["👨‍👩‍👧 and 🇩🇪🇫🇷", "👨‍👩‍👦 and 🇩🇪🇮🇹", "[👨‍👩‍👧|👨‍👩‍👦] and 🇩🇪[🇫🇷|🇮🇹]"],
])("what differs reads well and cuts no letter: %s", (a, b, expected) => {
  expect(written(shownDiff(a, b))).toBe(expected);
});

test("whatever follows words through an edit finds each letter that has stayed", () => {
  // `charDiff` keeps the shared letters "tid", where `shownDiff` replaces the whole word in the
  // same pair above.
  expect(written(charDiff("The tide mill.", "The tidal mill."))).toBe("The tid[e|al] mill.");
});

test("unrelated long texts differ as a whole, without a long search", () => {
  // 7919 is prime and larger than 4000, so no word repeats within a text. Both draw on the same
  // range of numbers in another order: after a shared "0" they go on with "v" and "1l". Scattered
  // chance matches are thus plentiful, and a full search would be costly.
  const words = (seed: number) =>
    Array.from({ length: 4000 }, (_, k) => `${((k * seed) % 7919).toString(36)}`).join(" ");
  const diff = charDiff(`Start ${words(31)} end`, `Start ${words(57)} end`);
  // One deletion and one insertion between the common start and end, with none of the chance
  // matches kept.
  expect(diff.map(([op]) => op)).toEqual([0, -1, 1, 0]);
  // A missing text gives null, not an insertion of everything.
  expect(charDiff(undefined, "a")).toBeNull();
});

test("text operations say only what differs, and a deletion keeps its own marks", () => {
  // Positions count in the text as the earlier operations left it: "b" stood at 1, but "X" was
  // inserted there first, so it is deleted at 2. The deletion carries the italic mark of what it
  // takes.
  expect(textDiffOps(marked("abc", [1, 2, { i: true }]), { t: "aXc" })).toEqual([
    { p: 1, i: "X" },
    { p: 2, d: "b", m: { i: true } },
  ]);
  // With equal texts only the mark is left to write, from 4 over 3 letters.
  expect(textDiffOps({ t: "one two" }, marked("one two", [4, 7, { b: true }]))).toEqual([
    { p: 4, l: 3, m: { b: true } },
  ]);
  const bold = marked("Hello world", [0, 5, { b: true }]);
  // The bold range ended at 5, after "Hello". The "s" typed right behind it has to become bold
  // too, which moves the end.
  expect(applyTextChange(bold, retextKeepMarksOps(bold, "Hellos big world")).ms?.[0]?.end).toBeGreaterThan(5);
});

test("the operations turn any marked text into any other", () => {
  for (let seed = 1; seed <= 300; seed++) {
    const [random, source] = [randomOf(seed), newSource()];
    // Four random changes follow one another, each working on the result of the last.
    const edited = (value: RichText) =>
      [1, 2, 3, 4].reduce((text) => applyTextChange(text, randomChange(random, text, source)), value);
    // `b` grows out of `a`, so the two share text and marks, as two versions of a real paragraph
    // would.
    const a = edited({ t: source.newLetters(20) });
    const b = edited(a);
    // The whole values are compared, marks included, so operations that only get the letters right
    // would fail here.
    expect(equal(applyTextChange(a, textDiffOps(a, b) ?? []), b), `seed ${seed}`).toBe(true);
  }
});

/**
 * Writes a diff document as ids in order, each followed by its signs: + inserted, - deleted, ~
 * moved, > something was deleted after it. An error is passed on as it is.
 */
function shown(base: string, current: string, options: DiffOptions = {}) {
  const diff = buildDiffDoc(scriptOf(base), scriptOf(current), options);
  if (diff === ":error") return diff;
  return orderParagraphs(diff)
    .map((each) => [each.id, each.ins && "+", each.del && "-", each.mov && "~", each["del-after?"] && ">"])
    .map((signs) => signs.filter(Boolean).join(""))
    .join(" ");
}

// The first two cases differ only in whether the move of B is known: with it B is marked at its
// new place, without it the orders can't be merged. In the last case B is hidden, yet A still
// shows that something went.
test.each<[string, string, DiffOptions, string]>([
  ["A B C D", "A C D B", { moved: setOf(["B"]) }, "A C D B~"],
  ["A B C D", "A C D B", {}, ":error"],
  ["A B C", "A C", {}, "A> B- C"],
  ["A B", "B", {}, "A- B"],
  ["A B C", "A X C", { "hide-del?": true }, "A> X+ C"],
])("%s to %s", (base, current, options, expected) => {
  expect(shown(base, current, options)).toBe(expected);
});

test("an omitted scene marks the heading in its place, not the line before it", () => {
  const base = {
    document: taggedScript([["INT. PIER - DAY"], ["EXT. BOAT - NIGHT"], ["INT. CHAPEL - DAY"]]),
  };
  // Index 1 is the second scene, the boat, so there is a scene before it that could wrongly get
  // the mark.
  const scene = orderParagraphs(base).filter(({ kind }) => kind === ":scene")[1]!;
  const omission = omitScene(base, scene.id, mainOrder, new Date(0))!;
  const current = applyDocumentOperations(base, omission.operations);
  const diff = buildDiffDoc(base, current, {});
  if (diff === ":error") throw new Error("no diff");
  // Collects both signs of a change, so a `del-after?` on the pier scene would show up as a second
  // id.
  const starred = orderParagraphs(diff).filter((each) => each.ins || each["del-after?"]);
  expect(starred.map(({ id }) => id)).toEqual([omission.placeholder.id]);
});

test("what a summary makes of coming and going", () => {
  const script = scriptOf("Y:yes");
  // X is unknown to the script while Y is in it with the text "yes", so the pairs of operations
  // below each start from a state that fits them.
  const [x, y] = [{ id: "X", kind: ":action" } as const, paragraphById(script, "Y")!];
  const insert = (paragraph: typeof y): DocumentOperation => [
    ":insert-paragraphs-after",
    { paragraphs: [paragraph] },
  ];
  const remove = (paragraph: typeof y): DocumentOperation => [
    ":remove-paragraphs-after",
    { paragraphs: [paragraph] },
  ];
  // Gives the sizes in the order inserted, removed, moved, edited, pairs.
  const sets = (...operations: DocumentOperation[]) => {
    const { inserted, removed, moved, edited, pairs } = summariseOperations(operations);
    return [inserted.size, removed.size, moved.size, edited.size, pairs.length];
  };
  // Coming and going again leaves nothing.
  expect(sets(insert(x), remove(x))).toEqual([0, 0, 0, 0, 0]);
  // The same two operations in the other order count as a move.
  expect(sets(remove(y), insert(y))).toEqual([0, 0, 1, 0, 0]);
  // A split after the "y" of "yes" moves text into the new paragraph, so both halves are edited
  // and form a pair.
  expect(sets(splitParagraphOp(mainOrder, y, 1))).toEqual([0, 0, 0, 2, 1]);
  // Position 3 is the end of "yes". No text moves, so the new paragraph is simply inserted.
  expect(sets(splitParagraphOp(mainOrder, y, 3))).toEqual([1, 0, 0, 0, 0]);
});

test("an unchanged paragraph ends a hunk", () => {
  const hunks = (current: string) => {
    const { document } = scriptOf(current);
    const info = diffInfoBetween(scriptOf("A B D C").document, document);
    return documentHunks(document, info).map((hunk) => hunk["paragraph-ids"].join(""));
  };
  // The digits give A, B and D new texts, and as neighbours they form one hunk.
  expect(hunks("A:1 B:2 D:3 C")).toEqual(["ABD"]);
  // D reads as before and stands between the changes, so C starts a hunk of its own.
  expect(hunks("A:1 B:2 D C:3")).toEqual(["AB", "C"]);
});

test("changes belong to the nearest newer revision", () => {
  const edit = (id: string) => ({ paragraphs: { edited: setOf([id]) } });
  // The list runs from newest to oldest. A is newer than the blue snapshot and gets no colour,
  // while the older, uncoloured C falls to blue.
  const { touched } = foldSnapshotAnalyses([
    { analysis: edit("A") },
    { analysis: edit("B"), "revision-color": "blue", info: { "revision-id": "Blue 2" } },
    { analysis: edit("C") },
  ]);
  const revisionOf = (id: string) => [
    lookup(touched, id)?.["revision-color"],
    lookup(touched, id)?.["revision-id"],
  ];
  const blue = ["blue", "Blue 2"];
  expect(["A", "B", "C"].map(revisionOf)).toEqual([[null, undefined], blue, blue]);
});

test("after any edits and snapshots, a diff document reads as both versions", () => {
  const keepsTexts = ([kind]: DocumentOperation) => kind !== ":set-fields";
  for (let seed = 1; seed <= 400; seed++) {
    const [random, source] = [randomOf(seed), newSource()];
    const base = randomDocument(random, source);
    let current = base;
    // Each round takes `current` before its four changes and again after them, so every analysis
    // covers just its own part of the history. The rounds share `current` and must run in order.
    const snapshots = [1, 2, 3].map(() => {
      const older = current.document;
      const changes = [1, 2, 3, 4].map(() => {
        const ops = randomStep(random, current, source, keepsTexts);
        current = applyDocumentOperations(current, ops);
        return { ops };
      });
      return { analysis: finishAtOnce(snapshotAnalysis(older, current.document, changes)) };
    });
    const documents = { "base-doc": base.document, "current-doc": current.document };
    // The snapshots were made oldest first, and folding needs the newest first.
    const folded = foldSnapshotAnalyses(snapshots.reverse(), documents);
    // Both ways to the information are held to the same rule: the folded analyses and the plain
    // comparison of the two documents.
    for (const info of [folded, diffInfoBetween(base.document, current.document)]) {
      const diff = buildDiffDoc(base, current, info);
      if (diff === ":error") throw new Error(`seed ${seed}`);
      // Without deleted paragraphs and those that left for another container, exactly the current
      // order must remain, with the current texts.
      const now = orderParagraphs(diff).filter((each) => !each.del && !each["mov-out"]);
      expect(
        now.map(({ content }) => without("del", content)),
        `seed ${seed}`,
      ).toEqual(orderParagraphs(current).map(({ content }) => content?.t ?? ""));
      // Inserted paragraphs have no base text to read back, so they are left out.
      for (const { id, content } of now.filter((each) => !each.ins))
        expect(without("ins", content), `seed ${seed}`).toBe(paragraphById(base, id)?.content?.t ?? "");
    }
  }
});

test("what was undone and redone has changed nothing, and what was moved has", () => {
  const older = scriptOf("a b c d");
  const [, b, c] = orderParagraphs(older);
  const change = ([kind, params]: DocumentOperation) => ({ ops: [[kind, params] as DocumentOperation] });
  const erased: DocumentOperation = [":change-content", { "paragraph-id": "a", change: [{ p: 0, d: "a" }] }];
  const removed = { "after-paragraph-id": "a", paragraphs: [b!, c!] };
  // The changes are nested: a letter is erased, two paragraphs go and come back, then the letter
  // returns. The operations alone would make the returning paragraphs moves, as the summary test
  // shows, but the older and newer documents are the same.
  const changes = [
    change(erased),
    change([":remove-paragraphs-after", removed]),
    change([":insert-paragraphs-after", removed]),
    change(inverse(erased)),
  ];
  const moving = change([":paragraphs/move", { "paragraph-ids": ["d"], "to-id": null, "from-id": "c" }]);
  const analysed = (all: typeof changes) => {
    const newer = applyDocumentOperations(
      older,
      all.flatMap(({ ops }) => ops),
    );
    const { edited, moved } = finishAtOnce(snapshotAnalysis(older.document, newer.document, all)).paragraphs;
    return [[...edited], [...moved]];
  };
  expect(analysed(changes)).toEqual([[], []]);
  // After the changes that cancel out, the real move of `d` must still be reported, and alone.
  expect(analysed([...changes, moving])).toEqual([[], ["d"]]);
});

test("added text bears the name of its writer, unless several wrote in its paragraph", () => {
  const older = scriptOf("a b c d");
  // One change by one writer, which inserts the words at position 1 of the paragraph.
  const typing = (writer: string, id: string, words: string) => ({
    "created-by": writer,
    ops: [[":change-content", { "paragraph-id": id, change: [{ p: 1, i: words }] }] as DocumentOperation],
  });
  // Carries the text from one snapshot to the next, so that each is analysed against the state it
  // started from.
  let document = older.document;
  const snapshots = [
    [
      typing("ann", "a", " one"),
      typing("bob", "b", " two"),
      typing("bob", "c", " 3"),
      typing("ann", "c", " 4"),
    ],
    [typing("ann", "a", " more"), typing("ann", "d", " five")],
    [typing("bob", "d", " six")],
  ].map((changes) => {
    const before = document;
    document = applyDocumentOperations(
      { document },
      changes.flatMap(({ ops }) => ops),
    ).document;
    return { analysis: finishAtOnce(snapshotAnalysis(before, document, changes)) };
  });
  const named = orderParagraphs({ document: withWriters(document, snapshots.reverse()) });
  // `a` was written by ann alone, in two snapshots, and keeps her name. Two writers share `c`
  // within one snapshot and `d` across two, and neither paragraph gets a name.
  expect(named.map(({ content }) => content?.ms?.[0]?.marks.by)).toEqual([
    "ann",
    "bob",
    undefined,
    undefined,
  ]);
});

test("gaps between changes", () => {
  // The label is read from the second entry, whose gap reaches back to the first.
  const label = (seconds: number) =>
    annotateChangeGaps(
      [0, seconds].map((at) => ({ "inserted-at": new Date(at * 1000) })),
      () => "time",
    )[1]?.["gap-label"];
  // No gap at all still shows as one second, and 90 seconds round down while 91 round up. 300
  // minutes and 59 seconds make "301min"; one second more, and the label comes from the callback.
  expect([0, 90, 91, 300 * 60 + 59, 301 * 60].map(label)).toEqual(["1sec", "1min", "2min", "301min", "time"]);
});
