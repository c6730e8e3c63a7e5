// What belongs to a scene, card, act or chapter in scripts as people write them, and where it goes.
import { lookup } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import { navigationItem } from "@model/document/analysis/analysis-readers";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { mainOrder, orderIds, orderParagraphs } from "@model/document/paragraph";
import { passageIds } from "@model/document/passages";
import { filterBranchDocument } from "@model/merge/excerpt";
import { scenesOf } from "@model/production/breakdown";
import { omitScene } from "@model/production/numbers";
import { playlist } from "@model/table-read/reading";
import { expect, test } from "vitest";
import { type HoldsOutline, newBeatOps, type Operations, removeBeatsOps, removeColumnOps } from "./beat-ops";
import { dropBeatsOps, dropColumnOps } from "./board-drops";
import { contentsItems, dropContentsItemOps, headingIds, itemAt } from "./contents-drops";
import { beatOrder, columnOf, subBeatIds } from "./outline";
import { after, boardOf, card, id, scriptOf, written } from "./test-outline";

const scripts = {
  television: written("OPEN A+ a END0 ACT1 FADE B+ b C* c END1 ACT2 D+ d E* e CUT END2"),
  film: written("FADE A+ a B* b1 b2* b3 C c D* d CUT E+ e"),
  shots: written("FADE A a1 a2# a3 B* b1 b2# b3 C* c"),
  moments: written("FADE A a1 a2+ B b1 b2* C c D d E* e"),
  "in pieces": written("A+ a1* a2* a3 B* b C c"),
  "acts in parts": written("ACT1 A+ a B+ b END1 ACT2 C* c END2 ACT3 X x D+ d END3"),
  "a scene in two acts": written("ACT1 A* a1 END1 ACT2 a2 B b"),
  "cards on lines": written("FADE A a1+ a2 B b1* b2 C c1+ c2 D d"),
  "chapters without cards": written("P1+ p C1* c1 S1* s1 C2 c2 S2* s2 C3* c3", "plumetta"),
  novel: written("T by P1+ p C1* c1 S1* s1 C2 c2 C3* c3 P2+ p2 C4* c4", "plumetta"),
  "a column with a new chapter": written("P1+ a S1* b S2* c P2 d S3* e", "plumetta"),
  "a column with two chapters": written("P1+ a P2* b C1* c", "plumetta"),
};
type Script = keyof typeof scripts;

const analysed = (state: HoldsOutline) => mergeAnalysis(undefined, analyseDocument(state));
const shown = (ids: Iterable<string> | null | undefined) => [...(ids ?? [])].join(" ");

type Lines = (state: HoldsOutline, heading: string) => Iterable<string> | undefined;
const ofHeadings: Readonly<Record<string, Lines>> = {
  passage: (state, heading) => passageIds(state, id(heading)),
  contents: (state, heading) => itemAt(contentsItems(state), id(heading))?.["paragraph-ids"],
};
const omission: Readonly<Record<string, Lines>> = {
  omitted: (state, heading) => omitScene(state, id(heading), mainOrder, new Date())?.ids,
};
/** For these a scene may go on in the next act without a new heading. */
const ofScenes: Readonly<Record<string, Lines>> = {
  "table read": (state, heading) => playlist(state, { start: id(heading), staysInScene: true }),
  breakdown: (state, heading) =>
    scenesOf(orderParagraphs(state))
      .find((scene) => scene.heading.id === heading)
      ?.paragraphs.map((each) => each.id),
  sides: (state, heading) =>
    orderIds(state).filter((each) => lookup(analysed(state).paragraphs, each)?.["scene-id"] === heading),
};

test.each<[Script, string, typeof ofScenes]>([
  ["television", "A a|B b|C c|D d|E e CUT", { ...ofHeadings, ...omission, ...ofScenes }],
  ["a scene in two acts", "A a1|B b", { ...ofHeadings, ...omission }],
  ["a scene in two acts", "A a1 a2|B b", ofScenes],
  ["film", "A a|B b1 b2 b3|C c|D d CUT|E e", { ...ofHeadings, ...omission, ...ofScenes }],
  ["shots", "A a1 a2 a3|B b1 b2 b3|C c", { ...ofHeadings, ...omission, ...ofScenes }],
  ["novel", "P1 p C1 c1 S1 s1 C2 c2 C3 c3|C1 c1 S1 s1|S1 s1|C2 c2|C3 c3|P2 p2 C4 c4|C4 c4", ofHeadings],
])("in %s all agree about what belongs to a heading", (name, expected, lists) => {
  const state = scripts[name];
  for (const [what, linesOf] of Object.entries(lists)) {
    const found = headingIds(state).map((heading) => shown(linesOf(state, heading)));
    expect([what, found.join("|")]).toEqual([what, expected]);
  }
});

test.each<[Script, string]>([
  ["television", "A a|B b|C c|D d|E e CUT"],
  ["film", "A a|B b1 b2 b3 C c|b2 b3|D d CUT|E e"],
  ["novel", "P1 p C1 c1 S1 s1 C2 c2 C3 c3|C1 c1 S1 s1|S1 s1|C3 c3|P2 p2 C4 c4|C4 c4"],
  ["a column with a new chapter", "P1 a S1 b S2 c|S1 b|S2 c|S3 e"],
  ["a column with two chapters", "P1 a|P2 b C1 c|C1 c"],
])("in %s a copy of one card has all of its text", (name, expected) => {
  const { document } = scripts[name];
  const copies = beatOrder({ document }).map((beat) =>
    filterBranchDocument(document!, { "focus-beat-id": beat }),
  );
  expect(copies.map((copy) => shown(copy["paragraph-order"])).join("|")).toBe(expected);
});

type Edit = (state: HoldsOutline) => Operations;
const row =
  (from: string, to: string): Edit =>
  (state) =>
    dropContentsItemOps(state, id(from), id(to));
const drop =
  (from: string, to: string, how: "on" | "above" | "inbox" = "on"): Edit =>
  (state) =>
    dropBeatsOps(state, {
      "beat-ids": [card(from), ...subBeatIds(state, card(from))],
      "to-id": how === "inbox" ? null : card(to),
      "new-column?": how === "above",
      "inbox?": how === "inbox",
      now: new Date(),
    });
const column =
  (from: string, to: string | null): Edit =>
  (state) =>
    dropColumnOps(state, card(from), to && card(to));
const add =
  (above: string): Edit =>
  (state) =>
    newBeatOps(state, { "previous-beat-id": card(above), "connect?": true }).ops;
const remove =
  (name: string): Edit =>
  (state) =>
    removeBeatsOps(state, [card(name)]);
const removeColumn =
  (name: string): Edit =>
  (state) =>
    removeColumnOps(state, columnOf(state, card(name)));
const omit =
  (name: string): Edit =>
  (state) =>
    omitScene(state, id(name), mainOrder, new Date())!.operations;

test.each<[Script, string, Edit, string]>([
  ["television", "C's row on A", row("C", "A"), "OPEN A a C c END0 ACT1 FADE B b END1 ACT2 D d E e CUT END2"],
  ["television", "card A on E", drop("A", "E"), "OPEN END0 ACT1 FADE B b C c END1 ACT2 D d E e CUT A a END2"],
  [
    "television",
    "card D above A",
    drop("D", "A", "above"),
    "OPEN D d A a END0 ACT1 FADE B b C c END1 ACT2 E e CUT END2",
  ],
  [
    "television",
    "card C above D",
    drop("C", "D", "above"),
    "OPEN A a END0 ACT1 FADE B b END1 ACT2 C c D d E e CUT END2",
  ],
  [
    "television",
    "card C to the inbox",
    drop("C", "", "inbox"),
    "OPEN A a END0 ACT1 FADE B b END1 ACT2 D d E e CUT END2",
  ],
  [
    "television",
    "act D to the front",
    column("D", null),
    "ACT2 D d E e CUT END2 OPEN A a END0 ACT1 FADE B b C c END1",
  ],
  [
    "television",
    "act B to the end",
    column("B", "D"),
    "OPEN A a END0 ACT2 D d E e CUT END2 ACT1 FADE B b C c END1",
  ],
  ["television", "a card behind C", add("C"), "OPEN A a END0 ACT1 FADE B b C c _ END1 ACT2 D d E e CUT END2"],
  ["television", "C omitted", omit("C"), "OPEN A a END0 ACT1 FADE B b OMITTED END1 ACT2 D d E e CUT END2"],
  ["television", "column D removed", removeColumn("D"), "OPEN A a END0 ACT1 FADE B b C c END1"],
  ["television", "C removed", remove("C"), "OPEN A a END0 ACT1 FADE B b END1 ACT2 D d E e CUT END2"],
  ["film", "card B on D", drop("B", "D"), "FADE A a D d CUT B b1 b2 b3 C c E e"],
  ["film", "card D on B", drop("D", "B"), "FADE A a B b1 b2 b3 C c D d CUT E e"],
  ["film", "card b2 on A", drop("b2", "A"), "FADE A a b2 b3 B b1 C c D d CUT E e"],
  ["film", "card D above A", drop("D", "A", "above"), "FADE D d CUT A a B b1 b2 b3 C c E e"],
  ["film", "column E to the front", column("E", null), "FADE E e A a B b1 b2 b3 C c D d CUT"],
  ["film", "a card behind B", add("B"), "FADE A a B b1 b2 b3 C c _ D d CUT E e"],
  ["film", "B removed", remove("B"), "FADE A a D d CUT E e"],
  ["shots", "A's row on C", row("A", "card-C"), "FADE B b1 b2 b3 C c A a1 a2 a3"],
  ["shots", "B's row on C", row("card-B", "card-C"), "FADE A a1 a2 a3 C c B b1 b2 b3"],
  ["in pieces", "C's row on a1", row("C", "card-a1"), "A a1 a2 a3 C c B b"],
  ["moments", "a card behind b2", add("b2"), "FADE A a1 a2 B b1 b2 _ C c D d E e"],
  ["moments", "card E on a2", drop("E", "a2"), "FADE A a1 a2 E e B b1 b2 C c D d"],
  ["moments", "a card behind a2", add("a2"), "FADE A a1 a2 _ B b1 b2 C c D d E e"],
  [
    "acts in parts",
    "column A to the end",
    column("A", "D"),
    "ACT1 B b END1 ACT2 C c END2 ACT3 X x D d A a END3",
  ],
  [
    "acts in parts",
    "act D to the front",
    column("D", null),
    "ACT3 X x D d END3 ACT1 A a B b END1 ACT2 C c END2",
  ],
  ["acts in parts", "act D behind A", column("D", "A"), "ACT1 A a D d B b END1 ACT2 C c END2 ACT3 X x END3"],
  ["cards on lines", "column c1 to the front", column("c1", null), "FADE C c1 c2 D d A a1 a2 B b1 b2"],
  ["cards on lines", "column a1 to the end", column("a1", "c1"), "FADE C c1 c2 D d A a1 a2 B b1 b2"],
  ["cards on lines", "column a1 removed", removeColumn("a1"), "FADE C c1 c2 D d"],
  ["novel", "column P2 to the front", column("P2", null), "T by P2 p2 C4 c4 P1 p C1 c1 S1 s1 C2 c2 C3 c3"],
  ["chapters without cards", "card C1 on C3", drop("C1", "C3"), "P1 p C2 c2 S2 s2 C3 c3 C1 c1 S1 s1"],
  ["novel", "card C1 on C3", drop("C1", "C3"), "T by P1 p C2 c2 C3 c3 C1 c1 S1 s1 P2 p2 C4 c4"],
])("%s: %s", (name, _, edit, expected) => {
  expect(scriptOf(after(scripts[name], edit(scripts[name])))).toBe(expected);
});

test("an act keeps its name when its first scene goes with a card in it", () => {
  const state = written("A+ a1 a2* B* b C+ c");
  expect(boardOf(after(state, remove("A")(state)))).toBe("A: B | C: C | inbox: a2");
  const selected = { "beat-ids": [card("A")], "to-id": card("C"), now: new Date() };
  expect(boardOf(after(state, dropBeatsOps(state, selected)))).toBe("A: B | C: C A a2");
});

test("an act that begins in mid-scene stays there", () => {
  const state = written("A* a1 a2+ a3 B* b C* c");
  expect(boardOf(after(state, drop("C", "a2", "above")(state)))).toBe("A | a2: a2 C B");
  const shared = written("A a1* a2+ B* b");
  expect(boardOf(after(shared, removeColumn("a1")(shared)))).toBe("a2: B | inbox: a2");
});

test("a scene is as long as all that is shot for it", () => {
  const lengths = (state: HoldsOutline) =>
    [card("A"), card("B")].map((item) => navigationItem(analysed(state), item)?.["line-count"]);
  expect(lengths(written("A* a1 a2# a3 B* b1 b2# b3 C* c"))).toEqual(
    lengths(written("A* a1 a2 a3 B* b1 b2 b3 C* c")),
  );
  expect(lengths(written("A* a1 END1 ACT2 FADE a2 B* b"))).toEqual(lengths(written("A* a1 a2 B* b")));
});

test("no scene goes on where an act begins", () => {
  const { paragraphs } = analysed(written("ACT1 A# a END1 ACT2 B# b"));
  const [entry] = lookup(paragraphs, id("ACT2"))?.["page-entries"] ?? [];
  expect([entry?.page, entry?.["current-scene-number"]]).toEqual([1, undefined]);
});

test("a table read of one scene that begins above it reads both", () => {
  expect(shown(playlist(scripts.television, { start: id("FADE"), staysInScene: true }))).toBe("FADE B b");
});
