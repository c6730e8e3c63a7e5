/*
 * Runs the production model on whole documents: taggings, automatic breakdowns, shots, scene
 * numbers, omitted scenes, revisions and page locks. The usual path is to build a script with
 * scriptOf or makeScript, let the function under test make operations, apply them with after, and
 * compare short extracts such as marks, titles, numbers or pageLabels. Where two writers work at
 * once, both lists are made exact on the same state, and rebaseEnvelope moves one behind the
 * other. States are replaced rather than changed, so a test can go back to an earlier one and try
 * something else from there.
 */
import { dictById, keys, newId } from "@model/data";
import { compareDocuments } from "@model/diff/compare";
import { withLaterCuts } from "@model/diff/later-cuts";
import { resetToDocumentOps } from "@model/diff/reset";
import { revertParagraphs } from "@model/diff/revert";
import { pageBreaks, pageEntriesOf, pageOf } from "@model/document/analysis/analysis-readers";
import { makeScript } from "@model/document/fixtures/make-script";
import { newParagraph } from "@model/document/new-paragraph";
import { withoutPageCuts } from "@model/document/page-cuts";
import {
  childOrder,
  type Document,
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { plainTextFile } from "@model/files/draft-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { rebaseEnvelope } from "@model/operations/transform";
import type { DocumentOperation } from "@model/operations/types";
import { inverse } from "@model/operations/undoing/inverse";
import { undoStep } from "@model/operations/undoing/undo";
import { missingTaggingsOps } from "@model/schedule/publishing/missing-taggings";
import { expect, test } from "vitest";
import { autoTagScenes, undoAutoTaggingOps } from "./auto-tagging";
import { taggingSceneIds, taggingsByScene } from "./breakdown";
import { changelogBetween } from "./distribution";
import { assignSceneNumbersOps, omitScene, unOmitScene } from "./numbers";
import { lockPages, unlockPagesOps } from "./page-locks";
import { printAnalysis } from "./print-analysis";
import { scriptReport } from "./reports";
import { nextRevision, revisionColourDefaults } from "./revisions";
import { changeFields } from "./set-fields";
import { sceneTargets } from "./shot-targets";
import { createShotOps } from "./shots";
import {
  changeCategoryOps,
  createTaggingOps,
  insertAutoTaggingsOps,
  insertTaggingOp,
  mergeTaggingsOps,
  removeTaggingOps,
  tagWordsOps,
} from "./tagging-ops";
import { documentTaggings, keptNameOps, taggedRanges, taggingTitle } from "./taggings";
import { defaultTags, tagLabelOf, tagName } from "./tags";
import type { Tagging } from "./types";

type Held = { readonly document: Document };

/**
 * A default tag gets its label as its id, so that the tests can write "Props" or "Extra" where a
 * tag id is wanted.
 */
const tags = defaultTags.map((tag) => ({ ...tag, id: tag.label! }));
const heading = (t: string, fields: Partial<Paragraph> = {}) =>
  newParagraph(":scene", { content: { t }, ...fields });
const action = (t: string) => newParagraph(":action", { content: { t } });
/**
 * Nora has one word to say and Ivo three, numbers that the cast report is checked against further
 * down.
 */
const dual = () =>
  newParagraph(":dual", {
    character: { t: "NORA" },
    content: { t: "Now." },
    "right-character": { t: "IVO" },
    "right-content": { t: "Mind the rope." },
  });

/**
 * The paragraphs keep their own ids, so a test can hold on to the objects it passes in and find
 * them again by id after any number of edits.
 */
const scriptOf = (...paragraphs: readonly Paragraph[]): Held => ({
  document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
});

/**
 * The whole list is made exact against the state that it is then applied to. Operations made for
 * another state go through here only where a test means to do that.
 */
const after = <State extends Held>(state: State, ops: readonly DocumentOperation[]): State =>
  applyDocumentOperations(state, exactOperations(state, ops));

const inserted = <State extends Held>(state: State, afterId: string, ...paragraphs: Paragraph[]) =>
  after(state, [[":insert-paragraphs-after", { "after-paragraph-id": afterId, paragraphs }]]);

function tagged(
  state: Held,
  id: string,
  paragraph: Paragraph,
  text: string,
  field: "content" | "right-content" = "content",
) {
  // The first occurrence counts, and it is looked up in the paragraph that the test holds, whose
  // text must still be that of the state. A text that doesn't occur would give the offset -1.
  const offset = paragraph[field]!.t.indexOf(text);
  const words = {
    "paragraph-id": paragraph.id,
    field: `:${field}`,
    offset,
    length: text.length,
    text,
  } as const;
  return after(state, createTaggingOps(id, "Props", words));
}

/**
 * Pairs of marked words and tagging id in script order. An element that is marked in two places
 * shows up twice.
 */
const marks = (state: Held) =>
  orderParagraphs(state)
    .flatMap(taggedRanges)
    .map((range) => [range.text, range["tagging-id"]]);
/**
 * The plain sort puts capitals before small letters, so "Pier" comes before "crate" in what the
 * tests expect.
 */
const titles = (state: Held) => documentTaggings(state).map(taggingTitle).sort();

test("a tagging that Enter has cut in two is removed from both paragraphs", () => {
  const line = action("She lifts the bread knife.");
  const state = tagged(scriptOf(heading("INT. KITCHEN"), line), "knife", line, "bread knife");
  // The words begin at 14, and 19 is the space after "bread": that space goes to the lower
  // paragraph, which is why its mark reads " knife". The paragraph is read from the state, since
  // the object in line is from before the tagging.
  const cut = after(state, [splitParagraphOp(mainOrder, orderParagraphs(state)[1]!, 19)]);
  expect(marks(cut)).toEqual([
    ["bread", "knife"],
    [" knife", "knife"],
  ]);
  const removed = after(cut, removeTaggingOps(cut, "knife"));
  expect([marks(removed), titles(removed)]).toEqual([[], []]);
});

test("a scene keeps an element that its heading names, with nothing to undo", () => {
  const [first, second] = [heading("INT. KITCHEN - DAY"), heading("INT. KITCHEN - NIGHT")];
  const state = scriptOf(first, second);
  const added = after(state, insertAutoTaggingsOps(taggingsByScene(tags, state), first.id));
  const { id } = documentTaggings(added)[0]!;
  // The element was added from the first scene only. The second has it through the word KITCHEN in
  // its own heading, so there is no mark that could be taken away, and an empty list gives undo no
  // step.
  expect(removeTaggingOps(added, id, { "scene-id": second.id, "paragraph-ids": [second.id] })).toEqual([]);
});

test("a merge keeps every mark, also two in a paragraph and one on the right of a dual dialogue", () => {
  const [first, line, second, speeches] = [
    heading("INT. SHED"),
    action("A cord and a line."),
    heading("EXT. PIER"),
    dual(),
  ];
  let state = tagged(scriptOf(first, line, second, speeches), "cord", line, "cord");
  state = tagged(tagged(state, "line", line, "line"), "rope", speeches, "rope", "right-content");
  // The last argument is the element that stays. The marks of the other two take over its id, and
  // their titles disappear.
  state = after(state, mergeTaggingsOps(state, ["line", "rope"], "cord"));
  expect(marks(state)).toEqual([
    ["cord", "cord"],
    ["line", "cord"],
    ["rope", "cord"],
  ]);
  expect(titles(state)).toEqual(["cord"]);
  // The second scene counts only through the mark on "rope", in the right column of the dual
  // dialogue.
  expect(taggingSceneIds(taggingsByScene(tags, state), "cord")).toEqual([first.id, second.id]);
});

test("two who tag the same words at once see one element", () => {
  const line = action("She lifts the bread knife.");
  const state = scriptOf(heading("INT. KITCHEN"), line);
  const words = { "paragraph-id": line.id, field: ":content", offset: 20, length: 5, text: "knife" } as const;
  // Both lists are made from the same state, so neither writer knows of the other's element.
  const [own, late] = ["own", "late"].map((id) =>
    exactOperations(state, createTaggingOps(id, "Props", words)),
  );
  // The own list is applied as it is, and the late one after it has been moved behind the own.
  const both = applyDocumentOperations(state, [...own!, ...rebaseEnvelope(own!, [late!]).lists.flat()]);
  const listed = (now: Held) => taggingsByScene(tags, now)["taggings-by-tag"].get("Props");
  // The later mark takes the words over. The other element is still in the document, but it has no
  // words left and the same title, and so isn't listed beside its twin.
  expect(listed(both)?.map(({ id }) => [id, marks(both)])).toEqual([["late", [["knife", "late"]]]]);
  // An element is a paragraph under the tagging's id, so its title is changed like any text. As
  // "Mara's knife" it is no longer a twin, and both are listed.
  const named = [":change-content", { "paragraph-id": "own", change: [{ p: 0, i: "Mara's " }] }] as const;
  expect(listed(applyDocumentOperations(both, [named]))).toHaveLength(2);
  // One whose words are gone can still be given to another scene.
  const cut = after(state, createTaggingOps("own", "Props", words));
  expect(listed(after(cut, [[":remove-paragraphs-after", { paragraphs: [line] }]]))).toHaveLength(1);
});

test("whoever speaks stays in the scenes under a new title, in another category and after a merge", () => {
  const cue = (t: string) => newParagraph(":character", { content: { t } });
  const [first, second] = [heading("INT. SHED"), heading("EXT. PIER")];
  let state = scriptOf(first, cue("JON"), second, cue("MAN IN COAT"));
  // A function, because state is replaced several times below and a breakdown describes only the
  // one that it was made from.
  const breakdown = () => taggingsByScene(tags, state);
  state = after(state, missingTaggingsOps(breakdown()));
  // Finds an element by its present title, so the same element has to be asked for by its new name
  // after the renaming.
  const named = (title: string) => documentTaggings(state).find((each) => taggingTitle(each) === title)!;
  const jon = named("Jon").id;
  // The second speaker's element goes into the first one's, whose id stays the same through all
  // that follows.
  state = after(state, mergeTaggingsOps(state, [named("Man in Coat").id], jon));
  state = after(state, changeFields(named("Jon"), { content: { t: "Jon Berg" } }));
  state = after(state, changeCategoryOps(named("Jon Berg"), "Extra"));
  // Neither cue spells the new title, and one of them belonged to the element that was merged
  // away. Both scenes are still found.
  expect(taggingSceneIds(breakdown(), jon)).toEqual([first.id, second.id]);
  // Nothing is proposed again for the old cues, which would bring back a speaker under the former
  // name.
  expect(breakdown()["auto-taggings"].size).toBe(0);
});

test("an element from before its names were stored stays in its scenes when it is renamed", () => {
  const first = heading("INT. SHED");
  // Made by hand and not through the functions that add elements, so that it has a title but no
  // stored names.
  const known = newParagraph(":production/tagging", { content: { t: "Jon" } });
  let state = scriptOf(first, newParagraph(":character", { content: { t: "JON" } }));
  const cast = tags.find(({ kind }) => kind === ":tag/cast")!.id;
  state = after(state, [insertTaggingOp({ ...known, "tag-id": cast } as Tagging)]);
  // Taking the J away leaves "on", which the cue JON doesn't match.
  const typing: DocumentOperation = [
    ":change-content",
    { "paragraph-id": known.id, change: [{ p: 0, d: "J" }] },
  ];
  // The operations that keep the name are made while the title still is "Jon", and have to stand
  // before the typing that changes it.
  state = after(state, [...keptNameOps(state, [typing]), typing]);
  // Once the name is kept, the same typing asks for nothing more, so going on writing doesn't pile
  // up operations.
  expect(keptNameOps(state, [typing])).toEqual([]);
  expect(taggingSceneIds(taggingsByScene(tags, state), known.id)).toEqual([first.id]);
});

// These titles hold more than the bare place: an abbreviation in front, with or without its dot,
// or the time of day behind. The second also has to match a heading that goes on after the time.
test.each([
  ["Est. Spiaggia", "EST. SPIAGGIA - NOTTE"],
  ["Cuisine - Nuit", "INT. CUISINE - NUIT - FLASHBACK"],
  ["Int/ext. Car", "INT/EXT. CAR - DAY"],
  ["Int Kitchen", "INT KITCHEN - DAY"],
])("a set that was accepted as %s keeps its scene", (title, text) => {
  const scene = heading(text);
  const set = tags.find(({ kind }) => kind === ":tag/set")!.id;
  const known = newParagraph(":production/tagging", { content: { t: title } });
  const state = after(scriptOf(scene), [insertTaggingOp({ ...known, "tag-id": set } as Tagging)]);
  const found = taggingsByScene(tags, state);
  expect(taggingSceneIds(found, known.id)).toEqual([scene.id]);
  // The set that is there already is enough: no second one is proposed under a shorter title.
  expect(missingTaggingsOps(found)).toEqual([]);
});

test("the words that name a set and a speaker are found to the letter, also in Turkish", () => {
  const cue = newParagraph(":character", { content: { t: "ALİ (V.O.)" } });
  const state = scriptOf(heading("INT. İZMİR LİMANI - DAY"), cue);
  const { names } = taggingsByScene(tags, after(state, missingTaggingsOps(taggingsByScene(tags, state))));
  // Lowercasing İ makes two code units out of one, so "İZMİR LİMANI" grows from 12 to 15 and
  // positions found in the lowered text would no longer fit the original. The comparison is exact
  // for that reason. The (V.O.) behind the speaker isn't part of the name.
  expect([...names.values()].flat().map(({ text }) => text)).toEqual(["İZMİR LİMANI", "ALİ"]);
});

test("a set is proposed once for all its scenes, and both speakers of a dual dialogue are cast", () => {
  const state = scriptOf(heading("INT. KITCHEN - DAY"), dual(), heading("INT. Kitchen - NIGHT"));
  const added = after(state, missingTaggingsOps(taggingsByScene(tags, state)));
  // KITCHEN and Kitchen make one set, and each column of the dual dialogue gives one speaker.
  expect(titles(added)).toEqual(["Ivo", "Kitchen", "Nora"]);
  const found = taggingsByScene(tags, added);
  expect(missingTaggingsOps(found)).toEqual([]);
  // Headings and cues show it, though no word is marked.
  expect([...found.names.values()].flat().map(({ field, text }) => [field, text])).toEqual([
    [":content", "KITCHEN"],
    [":character", "NORA"],
    [":right-character", "IVO"],
    [":content", "Kitchen"],
  ]);
  // Taken from the bare script, not from the one with the elements added: the report finds the
  // speakers by itself, also the one in the right column.
  expect(scriptReport(state.document, printAnalysis(state), null).cast).toMatchObject([
    { character: "ivo", scenes: 1, words: 3 },
    { character: "nora", scenes: 1, words: 1 },
  ]);
});

test("a heading that only says that its scene is omitted is no scene", () => {
  const state = scriptOf(heading("INT. SHED"), heading("Omitted"), heading("INT. HALL"));
  const { "nav-items": scenes } = taggingsByScene(tags, state);
  // This script consists of headings only, so the scenes must be its whole paragraph order without
  // the second id.
  expect([...scenes.keys()]).toEqual(state.document["paragraph-order"].toSpliced(1, 1));
});

test("an automatic breakdown tags only words of the scene, and its undo leaves what a writer tagged", () => {
  const [scene, line] = [heading("EXT. PIER"), action("A lantern swings over the crate.")];
  const state = tagged(scriptOf(scene, line), "crate", line, "crate");
  // One finding is new, one is tagged already, and one doesn't occur in the scene at all.
  const findings = ["lantern", "crate", "helicopter"].map((words) => ({ "tag-id": "Props", words }));
  // The run is kept as a whole, since the undo is worked out from it together with the document as
  // it is by then.
  const run = autoTagScenes(state, tags, [scene.id], findings);
  const done = after(state, run.operations);
  // Pier comes from the heading and not from the findings. There is still only one crate, and no
  // helicopter.
  expect(titles(done)).toEqual(["Pier", "crate", "lantern"]);
  const undone = after(done, undoAutoTaggingOps(done, run));
  // Pier and lantern go with the run, while the crate that was there before keeps both its mark
  // and its title.
  expect([marks(undone), titles(undone)]).toEqual([[["crate", "crate"]], ["crate"]]);
});

test("what a writer has given to an element of an automatic breakdown outlasts its undo", () => {
  const [scene, found, other] = [heading("EXT. PIER"), action("A lantern."), action("Her lantern, a crate.")];
  const state = scriptOf(scene, found, heading("INT. SHED"), other);
  // Only the first scene is given to the run, so the lantern in the shed stays unmarked until the
  // writer tags it.
  const run = autoTagScenes(state, tags, [scene.id], [{ "tag-id": "Props", words: "lantern" }]);
  let current = after(state, run.operations);
  const words = {
    "paragraph-id": other.id,
    field: ":content",
    offset: 4,
    length: 7,
    text: "lantern",
  } as const;
  // This mark is the writer's own, made after the run and in a scene that the run hasn't touched.
  current = after(current, tagWordsOps(current, newId(), "Props", words));
  const pier = documentTaggings(current).find((each) => taggingTitle(each) === "Pier")!;
  // Pier gets no further mark, just a description. That alone has to be enough to keep it.
  current = after(current, changeFields(pier, { description: { t: "Closed on Mondays" } }));
  const undone = after(current, undoAutoTaggingOps(current, run));
  expect(titles(undone)).toEqual(["Pier", "lantern"]);
  // The run's mark in "A lantern." is gone although the element stays. What is left is the
  // writer's mark in the last paragraph.
  expect(orderParagraphs(undone).map((each) => taggedRanges(each).length)).toEqual([0, 0, 0, 1]);
});

test("a word that a set or a speaker is called by, too, sends no scene to another set or to the actor", () => {
  const [street, kitchen] = [heading("EXT. STREET - DAY"), heading("INT. KITCHEN - DAY")];
  // Both speak in the street only, so a wrong match in the kitchen's lines would send that scene
  // to them.
  const speakers = ["WILL", "علي"].map((t) => newParagraph(":character", { content: { t } }));
  const lines = ["The street is loud. He will go.", "Then Will comes.", "يدخل علي"].map(action);
  const state = scriptOf(street, ...speakers, kitchen, ...lines);
  // Without findings, whatever gets marked comes from the names of sets and speakers alone.
  const done = after(state, autoTagScenes(state, tags, [street.id, kitchen.id], []).operations);
  // Neither "street" nor the small "will" is marked, but the capitalised Will is. Arabic has no
  // capitals to tell a name by, so there the word itself is enough.
  expect(marks(done).map(([words]) => words)).toEqual(["Will", "علي"]);
});

test("two writers who each add the first shot both keep it, and shots outlive their scene", () => {
  const scene = heading("EXT. PIER");
  const state = scriptOf(heading("INT. SHED"), scene, action("Fog."));
  // Made from the original state each time, with fresh ids for the shot and its list, just as a
  // writer would who doesn't yet see the other's shot.
  const firstShot = () =>
    createShotOps(state, taggingsByScene(tags, state), { id: newId(), listId: newId(), sceneId: scene.id });
  const both = after(after(state, firstShot()), firstShot());
  // One pair for each group of shots: what it belongs to, and how many rows it has.
  const counts = (now: Held) =>
    sceneTargets(now, taggingsByScene(tags, now), "No scene").map(({ kind, rows }) => [kind, rows.length]);
  expect(counts(both)).toEqual([
    [":scene", 0],
    [":scene", 2],
  ]);
  // Made exact once and used twice below, to compare a scene that is deleted in the script with
  // one that is deleted in the stash.
  const gone = exactOperations(both, [
    [":remove-paragraphs-after", { path: mainOrder, paragraphs: [scene] }],
  ]);
  // The deleted scene leaves its two shots behind in a group without a scene.
  expect(counts(after(both, gone))).toEqual([
    [":scene", 0],
    [":no-scene", 2],
  ]);
  const { operations, placeholder } = omitScene(both, scene.id, mainOrder, new Date(0))!;
  const omitted = after(both, operations);
  // While the scene lies in the stash its shots are hidden with it, and don't show up as shots
  // without a scene. Only the shed's empty group is left.
  expect(counts(omitted)).toEqual([[":scene", 0]]);
  const stashId = placeholder["placeholder-for-stash"]!;
  expect(counts(after(omitted, unOmitScene(omitted, stashId)!.operations))).toEqual(counts(both));
  // Deleted in the stash, the scene takes none of them along.
  const path = childOrder(stashId);
  const emptying = [
    ":remove-paragraphs-after",
    { path, paragraphs: orderParagraphs(omitted, path) },
  ] as const;
  expect(counts(after(omitted, [emptying]))).toEqual(counts(after(both, gone)));
});

// Two ways to take the middle scene out. Deleting has to name the heading and its line, so it uses
// both ids; omitting finds the rest of the scene from its heading and uses only the first.
test.each<readonly [string, (state: Held, ids: readonly string[]) => readonly DocumentOperation[]]>([
  [
    "deleted",
    (state, ids) => {
      const paragraphs = ids.map((id) => paragraphById(state, id)!);
      return exactOperations(state, [[":remove-paragraphs-after", { path: mainOrder, paragraphs }]]);
    },
  ],
  [
    "omitted",
    (state, ids) => exactOperations(state, omitScene(state, ids[0]!, mainOrder, new Date(0))!.operations),
  ],
])("a %s scene comes back in the script while a co-writer omits the one above or below it", (_, takeAway) => {
  // Wrapped in a function, since map would otherwise pass its index to heading as the second
  // parameter, the fields.
  const headings = ["INT. A", "INT. B", "INT. C"].map((t) => heading(t));
  const lines = ["a", "b", "c"].map(action);
  const state = scriptOf(...headings.flatMap((each, k) => [each, lines[k]!]));
  const own = takeAway(state, [headings[1]!.id, lines[1]!.id]);
  // The co-writer omits a neighbour on the same state, and that omission is moved behind the own
  // step. Then the own step is taken back, although the paragraphs it was next to are no longer in
  // the script.
  const textsBeside = (omitted: number) => {
    const omission = omitScene(state, headings[omitted]!.id, mainOrder, new Date(0))!.operations;
    const { lists } = rebaseEnvelope(own, [exactOperations(state, omission)]);
    const both = applyDocumentOperations(state, [...own, ...lists.flat()]);
    // The undo gets the present document, the step itself and what has come after it, which it
    // needs in order to find the place again.
    const undone = applyDocumentOperations(both, undoStep(both, own, lists.flat()).operations);
    return orderParagraphs(undone).map(({ content }) => content?.t);
  };
  // Scene B has to land behind the placeholder for A, and in the next case before the one for C,
  // with its line still below its heading.
  expect(textsBeside(0)).toEqual(["OMITTED", "INT. B", "b", "INT. C", "c"]);
  expect(textsBeside(2)).toEqual(["INT. A", "a", "INT. B", "b", "OMITTED"]);
});

/**
 * A number as a flat list, its base first: base 2 with the sub 0 gives [2, 0]. Paragraphs without
 * a number are left out.
 */
const numbers = (state: Held) =>
  orderParagraphs(state).flatMap(({ "scene-number": number }) =>
    number ? [[number.base, ...(number.sub ?? [])]] : [],
  );
const numbered = (state: Held) => after(state, assignSceneNumbersOps(state));

test("new scenes get letters, and never a number that a moved scene has", () => {
  const [one, two, three] = [heading("INT. A"), heading("INT. B"), heading("INT. C")];
  const state = numbered(scriptOf(one, two, three));
  // Read back from the state, because the objects above have no numbers yet.
  const [a, b, c] = orderParagraphs(state) as [Paragraph, Paragraph, Paragraph];
  // Two new scenes after the second get 2 with the subs 0 and 1, so that the third can keep its 3.
  expect(numbers(numbered(inserted(state, two.id, heading("INT. D"), heading("INT. E"))))).toEqual([
    [1],
    [2],
    [2, 0],
    [2, 1],
    [3],
  ]);
  // The order is now 1, 3, 2 and a new scene. Counting on from the 2 would give 3, which is taken
  // by the scene that moved up. The numbers become strings, because a Set would take two equal
  // arrays for different values.
  expect(new Set(numbers(numbered(scriptOf(a, c, b, heading("INT. D")))).map(String)).size).toBe(4);
});

test("whoever gets a new version reads which scenes are revised, and who speaks otherwise there", () => {
  const say = (name: string, t: string) => [
    newParagraph(":character", { content: { t: name } }),
    newParagraph(":dialogue", { content: { t } }),
  ];
  const hall = [
    heading("INT. HALL"),
    ...say("O’DAY", "Hello."),
    ...say("BOB (V.O.)", "Bye."),
    ...say("CAL", "So?"),
  ];
  const shed = [heading("INT. SHED"), ...say("ANN", "Rain.")];
  // The first entry is a cue in which only the shape of the apostrophe changes, the second is what
  // Bob says. The map goes by object, so these must be the very paragraphs from above.
  const texts = new Map([
    [hall[1], "O'DAY"],
    [hall[4], "No."],
  ]);
  // The last two, Cal's cue and his line, are left out: dialogue that is gone counts as revised,
  // too.
  const revised = hall
    .slice(0, -2)
    .map((each) => (texts.has(each) ? { ...each, content: { t: texts.get(each)! } } : each));
  // The shed also moves in front of the hall. Its text is the same, so neither the scene nor its
  // speaker is reported, and nor is the cue with the other apostrophe.
  const log = changelogBetween(scriptOf(...hall, ...shed).document, scriptOf(...shed, ...revised).document);
  expect(log.split("\n\n")).toEqual([
    "The following characters' dialogue was revised:",
    "- BOB\n- CAL",
    "The following scenes were revised:",
    "- INT. HALL",
  ]);
});

test("an omitted scene leaves its number behind, and comes back as it was", () => {
  const scene = heading("EXT. PIER");
  const state = numbered(scriptOf(heading("INT. SHED"), scene, action("Fog."), heading("INT. HALL")));
  const { operations, placeholder } = omitScene(state, scene.id, mainOrder, new Date(0))!;
  const omitted = after(state, operations);
  expect(orderParagraphs(omitted).map(({ content }) => content?.t)).toEqual([
    "INT. SHED",
    "OMITTED",
    "INT. HALL",
  ]);
  // The placeholder carries the 2 of the scene that it stands for, so the hall keeps its 3.
  expect(numbers(omitted)).toEqual(numbers(state));
  expect(changelogBetween(state.document, omitted.document)).toBe(
    "The following sluglines were deleted:\n\n- 2 EXT. PIER",
  );
  const bringBack = (held: Held) =>
    after(held, unOmitScene(held, placeholder["placeholder-for-stash"]!)!.operations);
  expect(orderParagraphs(bringBack(omitted))).toMatchObject(orderParagraphs(state));

  // Somebody who was writing in one of its lines has brought that back.
  const from = childOrder(placeholder["placeholder-for-stash"]!);
  // Two rounds that both start from the omitted script: one moves the heading alone out of the
  // stash, the other the line below it. In either case the scene must come back whole and in its
  // old order.
  for (const id of orderIds(omitted, from)) {
    const move = { "from-path": from, "to-id": placeholder.id, "paragraph-ids": [id] };
    expect(orderParagraphs(bringBack(after(omitted, [[":paragraphs/move", move]])))).toMatchObject(
      orderParagraphs(state),
    );
  }

  // Position 7 is the end of "OMITTED", so the writer goes on behind the word.
  const change = [{ p: 7, i: " for now" }];
  const written = after(omitted, [[":change-content", { "paragraph-id": placeholder.id, change }]]);
  const both = orderParagraphs(bringBack(written)).slice(1, 3);
  // A placeholder with words of its own isn't thrown away. It stays as a plain paragraph, no
  // longer flagged as omitted, and the scene follows it with its number.
  expect(both).toMatchObject([
    { content: { t: "OMITTED for now" }, "omitted?": null },
    { content: { t: "EXT. PIER" }, "scene-number": { base: 2 } },
  ]);

  const scenesIn = (held: Held) =>
    [...taggingsByScene(tags, held)["nav-items"].keys()].map((id) => paragraphById(held, id)?.content?.t);
  // Here the placeholder is overwritten by a real heading and gets a line below it, and so turns
  // into a scene of its own.
  const over = [
    { p: 0, d: "OMITTED" },
    { p: 0, i: "INT. GARAGE - NIGHT" },
  ];
  const below = { path: mainOrder, "after-paragraph-id": placeholder.id, paragraphs: [action("A car.")] };
  const another = after(omitted, [
    [":change-content", { "paragraph-id": placeholder.id, change: over }],
    [":insert-paragraphs-after", below],
  ]);
  // "OMITTED for now" still counts as no scene, whereas the overwritten heading does.
  expect(scenesIn(written)).toEqual(["INT. SHED", "INT. HALL"]);
  expect(scenesIn(another)).toEqual(["INT. SHED", "INT. GARAGE - NIGHT", "INT. HALL"]);
  expect(scenesIn(bringBack(another))).toEqual([
    "INT. SHED",
    "INT. GARAGE - NIGHT",
    "EXT. PIER",
    "INT. HALL",
  ]);
  // The scene comes back after the last line of the new one. Straight after the heading, it would
  // have taken "A car." for itself.
  expect(orderParagraphs(bringBack(another)).map(({ content }) => content?.t)).toEqual([
    "INT. SHED",
    "INT. GARAGE - NIGHT",
    "A car.",
    "EXT. PIER",
    "Fog.",
    "INT. HALL",
  ]);
});

test("a new revision takes the next free name", () => {
  // With one name taken out, a choice by the length of the list could hit a name that is still in
  // use.
  const revisions = revisionColourDefaults().order.filter(({ label }) => label !== "Yellow");
  const labels = revisions.map(({ label }) => label);
  // The second call already has the first result in its list, and so goes on to the following
  // name.
  const next = [
    nextRevision(revisions, "a"),
    nextRevision([...revisions, nextRevision(revisions, "a")], "b"),
  ];
  expect(next.map(({ label }) => label)).toEqual(["Blue 4", "Pink 4"]);
  expect(labels).not.toContain(next[0]!.label);
});

test("a scene that two writers omit at once leaves one heading, and can be omitted again", () => {
  const scene = heading("EXT. PIER");
  const state = numbered(scriptOf(heading("INT. SHED"), scene, action("Fog."), heading("INT. HALL")));
  // Account and time differ between the two writers, so their operations aren't simply the same
  // list twice.
  const omit = (accountId: string, minute: number) =>
    exactOperations(
      state,
      omitScene(
        { ...state, "current-account": { id: accountId } },
        scene.id,
        mainOrder,
        new Date(minute * 60_000),
      )!.operations,
    );
  const [first, second] = [omit("ada", 0), omit("ben", 1)];
  // One envelope gives both directions: lists is the second omission moved behind the first, and
  // since is the first moved behind the second.
  const { since, lists } = rebaseEnvelope(first, [second]);
  const omitted = applyDocumentOperations(state, [...first, ...lists.flat()]);
  // The other writer applies the lists the other way round and must end up with the very same
  // document.
  expect(applyDocumentOperations(state, [...second, ...since])).toEqual(omitted);
  const texts = (held: Held) => orderParagraphs(held).map(({ content }) => content?.t);
  expect(texts(omitted)).toEqual(["INT. SHED", "OMITTED", "INT. HALL"]);
  // Both omissions share one item in the stash. A second would hold a copy of the scene, or
  // nothing.
  const [item, ...more] = omitted.document.stash!;
  expect(more).toEqual([]);
  const back = after(omitted, unOmitScene(omitted, item!)!.operations);
  expect(orderParagraphs(back)).toMatchObject(orderParagraphs(state));
  const again = after(back, omitScene(back, scene.id, mainOrder, new Date(0))!.operations);
  expect(texts(again)).toEqual(texts(omitted));

  // Only one operation of the first omission is taken back, which leaves the script between two
  // states. Bringing the scene back from there must still give the script without doubled or lost
  // lines.
  const halfUndone = after(omitted, [inverse(first[1]!)]);
  expect(texts(halfUndone)).toContain("OMITTED");
  expect(texts(after(halfUndone, unOmitScene(halfUndone, item!)!.operations))).toEqual(texts(state));
});

/**
 * Throws on a refusal, so that no test goes on with loose pages and passes by accident.
 */
function locked<State extends Held>(state: State): State {
  const locking = lockPages(state);
  if (locking.status !== ":locked") throw new Error("The pages were not locked.");
  return after(state, locking.operations);
}

const unlocked = <State extends Held>(state: State): State => after(state, unlockPagesOps(state));

/**
 * Labels of the breaks, so the first page has none: a script of two pages gives just "1". Base 2
 * with the sub 0 reads "2.0", a page put in after 2.
 */
function pageLabels(state: Held) {
  const analysis = printAnalysis(state);
  return [...new Set(pageBreaks(analysis))]
    .flatMap((id) => pageEntriesOf(analysis, id))
    .map(({ "page*": { base, sub = [] } }) => [base, ...sub].join("."));
}

test("locking a feature moves nothing to another page, and more text makes lettered pages", () => {
  const loose = makeScript({ pages: 120 });
  const state = locked(loose);
  // Asks for the ids of the loose script in either state. The parts that locking has added have
  // ids of their own and are left out of the comparison.
  const pagesOf = (now: Held) => {
    const analysis = printAnalysis(now);
    return orderIds(loose).map((id) => pageOf(analysis, id));
  };
  expect(pagesOf(state)).toEqual(pagesOf(loose));
  expect(pageLabels(state)).toEqual(pageLabels(loose));

  // Leaves the locks out on purpose, to compare what a writer sees: ids, kinds and text.
  const textOf = (now: Held) => orderParagraphs(now).map(({ id, kind, content }) => [id, kind, content]);
  // The tenth id is at index 9, so the long paragraph stands at index 10, which is the one that
  // toSpliced takes out again below.
  const twice = locked(inserted(state, orderIds(state)[9]!, action("Far out at sea. ".repeat(40))));
  // Makes sure that something was cut; otherwise the comparisons after unlocking would prove
  // little.
  expect(orderIds(state).length).toBeGreaterThan(orderIds(loose).length);
  expect(textOf(after(state, unlockPagesOps(state)))).toEqual(textOf(loose));
  expect(textOf(after(twice, unlockPagesOps(twice))).toSpliced(10, 1)).toEqual(textOf(loose));

  // The lower part names the paragraph that it was cut from, so this is the id of the upper one.
  const { "lock-split-from": cut } = orderParagraphs(state).find((line) => line["lock-split-from"])!;
  const { t } = paragraphById(state, cut)!.content!;
  // Deletes the white space at the end of the upper part, as a writer may do. Unlocking has to put
  // it back, or two words would run together.
  const end = [{ p: t.trimEnd().length, d: t.slice(t.trimEnd().length) }];
  const trimmed = after(state, [[":change-content", { "paragraph-id": cut!, change: end }]]);
  // Guards the step above: without white space at the cut there would be nothing to trim or to
  // restore.
  expect(trimmed).not.toEqual(state);
  expect(textOf(after(trimmed, unlockPagesOps(trimmed)))).toEqual(textOf(loose));

  // Bases count from 0, so base 2 is the third page.
  const onThird = orderParagraphs(state).find(
    ({ kind, "locked-page": page }) => kind === ":action" && page?.base === 2,
  )!;
  const longer = inserted(state, onThird.id, ...Array.from({ length: 12 }, () => action("More rain.")));
  // The twelve lines overflow into one added page, 2.0, and the labels after it stay as they were.
  const labels = pageLabels(state).flatMap((label) => (label === "2" ? [label, "2.0"] : [label]));
  expect(pageLabels(longer)).toEqual(labels);
  const again = locked(longer);
  expect(pageLabels(again)).toEqual(labels);
  // Once unlocked, the pages are counted through again and none has a sub.
  expect(pageLabels(after(again, unlockPagesOps(again))).filter((label) => label.includes("."))).toEqual([]);
});

test("what locking has cut, and cut again, is one paragraph in files and once unlocked", () => {
  const sentences = (word: string) => Array.from({ length: 40 }, (_, k) => `${word} number ${k}.`).join(" ");
  const [waves, gulls] = ["Wave", "Gull"].map(sentences) as [string, string];
  const long = action(waves);
  const loose = scriptOf(...Array.from({ length: 24 }, () => action("Rain.")), long, action("Sun."));
  // The new sentences go in front of the upper part, which keeps the id of the whole paragraph,
  // and push its end over the break once more.
  const change = [{ p: 0, i: `${gulls} ` }];
  const twice = locked(after(locked(loose), [[":change-content", { "paragraph-id": long.id, change }]]));
  // The loose script has 26 paragraphs, so the long one now consists of three.
  expect(orderIds(twice)).toHaveLength(28);
  const whole = [`${gulls} ${waves}`, "Sun."];
  // The first 24 are the lines of rain. After them, the file must show the long paragraph in one
  // piece.
  expect(plainTextFile(twice, orderParagraphs(twice)).split("\n\n").slice(24)).toEqual(whole);
  const free = orderParagraphs(after(twice, unlockPagesOps(twice)));
  expect(free.slice(24).map(({ content }) => content?.t)).toEqual(whole);
});

test("locking marks no line as changed since an earlier version, and what is written on either side of a cut is", () => {
  const loose = makeScript({ pages: 30 });
  const state = locked(loose);
  // The ids that a comparison with the loose script marks in some way: inserted, deleted or
  // edited.
  const changedIn = ({ document }: Held) => {
    const compared = compareDocuments(loose.document, document, null);
    if (compared === ":error") throw new Error("The versions could not be compared.");
    return orderParagraphs(compared).flatMap(({ id, ins, del, "edited?": edited }) =>
      ins || del || edited ? id : [],
    );
  };
  const overleaf = orderParagraphs(state).find((line) => line["lock-split-from"])!;
  const typed = (id: string) =>
    [":change-content", { "paragraph-id": id, change: [{ p: 2, i: "x" }] }] as const;
  const above = overleaf["lock-split-from"]!;
  // A cut alone marks nothing. Typing on one side of it marks that part and not the other, though
  // the earlier version knows them as one paragraph.
  expect([state, after(state, [typed(overleaf.id)]), after(state, [typed(above)])].map(changedIn)).toEqual([
    [],
    [overleaf.id],
    [above],
  ]);
  const { document } = after(state, [typed(overleaf.id)]);
  const reverted = revertParagraphs(loose.document, document, orderIds(state), [overleaf.id]);
  // Reverting the lower part takes the typing back but keeps the cut, so the result is the locked
  // script once more.
  expect(orderParagraphs(reverted)).toEqual(orderParagraphs(state));
});

// Each case gives an earlier version to compare with and a present one that differs from it only
// in its locks.
test.each<readonly [string, (loose: Held) => readonly [base: Held, current: Held]]>([
  ["locked", (loose) => [loose, locked(loose)]],
  ["unlocked", (loose) => [locked(loose), unlocked(locked(loose))]],
  [
    "unlocked and locked again",
    (loose) => {
      const base = locked(loose);
      return [base, locked(unlocked(base))];
    },
  ],
])("pages that were %s since mark nothing, and keep their text when that is taken back", (_, versions) => {
  const [{ document: base }, current] = versions(makeScript({ pages: 30 }));
  const comparedTo = ({ document }: Held) => {
    const compared = compareDocuments(base, document, null);
    if (compared === ":error") throw new Error("The versions could not be compared.");
    return compared;
  };
  expect([...keys(comparedTo(current).info.touched)]).toEqual([]);

  // Texts are listed paragraph by paragraph, so a cut that is lost or added shows here as well as
  // a page that moves.
  const looks = (state: Held) => ({
    pages: pageLabels(state),
    texts: orderParagraphs(state).map(({ content }) => content?.t),
  });
  // The earlier version goes through withLaterCuts before it becomes the target, and what the
  // reset leaves must look like the present script, cuts and pages included.
  const reset = (state: Held) =>
    after(state, resetToDocumentOps(state.document, withLaterCuts(base, state.document)));
  expect(looks(reset(current))).toEqual(looks(current));
  // A text from before the first lock has no pages.
  if (!base.production?.["page-lock-level"]) return;
  // A long passage of 170 paragraphs, from index 30 on, so that whole pages go with it.
  const passage = orderParagraphs(current).slice(30, 200);
  const cut = after(current, [[":remove-paragraphs-after", { path: mainOrder, paragraphs: passage }]]);
  // Taken from the comparison, because the order of the shortened script no longer has the removed
  // ids.
  const shown = orderIds(comparedTo(cut));
  expect(looks(reset(cut))).toEqual(looks(current));
  expect(looks(revertParagraphs(base, cut.document, shown, shown))).toEqual(looks(current));
});

test.each([
  ["locked", (state: Held) => state],
  ["unlocked", (state: Held) => unlocked(state)],
])("a scene that was omitted on locked pages comes back without a word twice, on %s ones", (_, since) => {
  const state = locked(makeScript({ pages: 30 }));
  const lines = orderParagraphs(state);
  const cut = lines.findIndex((each) => each["lock-split-from"]);
  // The last heading above the first cut, so that the scene that is omitted has a paragraph in two
  // parts.
  const scene = lines.slice(0, cut).findLast(({ kind }) => kind === ":scene")!;
  const { operations, placeholder } = omitScene(state, scene.id, mainOrder, new Date(0))!;
  // In the second case the pages are unlocked while the scene lies in the stash, so its parts must
  // be joined there.
  const { document } = since(after(state, operations));
  const compared = compareDocuments(state.document, document, null);
  if (compared === ":error") throw new Error("The versions could not be compared.");
  // Compares without regard to cuts, as they may differ between locked and unlocked pages while
  // the words may not.
  const textsOf = (held: Held) => withoutPageCuts(orderParagraphs(held)).map(({ content }) => content?.t);
  // Once only the placeholder is reverted, and once all that the comparison shows. Both ways must
  // give the text without repeating a part.
  for (const ids of [[placeholder.id], orderIds(compared)])
    expect(textsOf(revertParagraphs(state.document, document, orderIds(compared), ids))).toEqual(
      textsOf(state),
    );
});

test("what locking cuts stays on its page, though nothing of its kind may end one", () => {
  const long = newParagraph(":shot", {
    content: { t: "Along the pier, past every boat there is. ".repeat(12) },
  });
  const loose = scriptOf(...Array.from({ length: 24 }, () => action("Rain.")), long, action("Sun."));
  expect(pageLabels(loose)).toEqual(["1"]);
  // After the cut, a shot ends the first page. Were it moved on for that, it would need an added
  // page besides 1.
  expect(pageLabels(locked(loose))).toEqual(["1"]);
});

test("no locked page begins twice", () => {
  const lines = Array.from({ length: 60 }, (_, k) => action(`Rain ${k}.`));
  const state = locked(scriptOf(...lines));
  // Two breaks, so the sixty lines fill three pages.
  expect(pageLabels(state)).toEqual(["1", "2"]);
  const top = newParagraph(":action", { content: { t: "Above it all." } });
  // Takes a line from a later page up among the first lines, together with the page that is stored
  // on it.
  const move = {
    "from-path": mainOrder,
    "to-path": mainOrder,
    "from-id": lines[39]!.id,
    "to-id": lines[10]!.id,
  };
  const edits: readonly DocumentOperation[] = [
    [":insert-paragraphs-after", { "after-paragraph-id": null, paragraphs: [top] }],
    [":paragraphs/move", { ...move, "paragraph-ids": [lines[40]!.id] }],
    ...changeFields(paragraphById(state, lines[5]!.id)!, { "locked-page": null }),
  ];
  // The edits are tried one by one on the same locked script. The first two make the first page
  // overflow into 0.0, and the third leaves one line without a page amid locked ones. In none of
  // them may 1 or 2 show up a second time.
  expect(edits.map((edit) => pageLabels(after(state, [edit])).join(" "))).toEqual([
    "0.0 1 2",
    "0.0 1 2",
    "1 2",
  ]);
});

test("a default category that is named as before in another language counts as before", () => {
  // Translates a single name and gives the others back in English.
  const french = (_: string, english: string) => (english === "Stunt" ? "Cascades" : english);
  expect(tagName(french, { label: "Stunt" })).toBe("Cascades");
  // The translated name leads back to the default label, while a name that belongs to no default
  // stays as it is.
  expect(["Cascades", "Chutes"].map((name) => tagLabelOf(french, name))).toEqual(["Stunt", "Chutes"]);
});
