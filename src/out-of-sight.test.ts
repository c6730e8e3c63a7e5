// @vitest-environment happy-dom
// An action changes what it shows, and what several places show has one name in all of them.
import type { System } from "@client/core/loop/components";
import { type AppEvent, type Events, event } from "@client/core/loop/events";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import { currentOrder } from "@client/editing/focus/focus-ops";
import { stepListOf } from "@client/shell/palette-steps";
import { CallSheetModal } from "@features/call-sheets/editor/CallSheetModal";
import { applicableEntries } from "@features/commands/applicable-commands";
import { eventsOf } from "@features/commands/command-entry";
import { allEntries } from "@features/commands/command-groups";
import { choicesFor } from "@features/outline/search/choices";
import { chosen, type ViewMode } from "@features/schedule/state";
import { TableReadDialogs } from "@features/table-read/Dialogs";
import {
  dict,
  dictById,
  equal,
  isUuid,
  type Keyword,
  keys,
  lookup,
  merge,
  nameOf,
  put,
  setOf,
  values,
} from "@model/data";
import { containerKind } from "@model/document/containers";
import { effectiveFormat } from "@model/document/document-format";
import { type NewFields, newParagraphOfKind } from "@model/document/new-paragraph";
import type { Document, Paragraph } from "@model/document/paragraph";
import { orderParagraphs, paragraphById } from "@model/document/paragraph";
import { layMarks, type ParagraphId } from "@model/document/rich-text";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { outlineText } from "@model/files/draft-text";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { documentOf } from "@model/files/test-script";
import { isBeat, isElementKind } from "@model/outline/cards";
import { headingIds } from "@model/outline/contents-drops";
import { printAnalysis } from "@model/print/lay-out-pages";
import { printScript } from "@model/print/print-script";
import { productionTagCounts, taggingsByScene } from "@model/production/breakdown";
import { newTagging } from "@model/production/tagging-ops";
import { boardDayIds, inboxOrder, scheduleResources } from "@model/schedule/document";
import { duplicateBoardOps } from "@model/schedule/operations/versions";
import { after, scheduleOf, taggedScript, testTags } from "@model/schedule/test-schedule";
import { createElement } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import "./features";
import "./late";

/**
 * A plain cast without a check, so that ids can be readable words. They return in the expected
 * strings, such as "line: content", while paragraphs that a handler creates are told apart in
 * `changes` by having a UUID.
 */
const id = (name: string) => name as ParagraphId;

/** A paragraph whose id tells what it is. */
const made = (name: string, kind: Paragraph["kind"], fields: NewFields = {}): Paragraph => ({
  ...newParagraphOfKind(kind, fields),
  id: id(name),
});

/**
 * The end of a range is exclusive: 0 to 3 marks "One" without its full stop. The source page below
 * adds 10 to 15, "Three", to the same text. "One." is already quoted in the note, so importing
 * again has one highlight left to add.
 */
const highlighted = layMarks({ t: "One. Two. Three." }, [0, 3], { highlight: "red" });

/**
 * The paragraphs hang on one another by id, so that an action on one can harm another. The scene
 * belongs to a card, the mark on "gun" (13 to 16) points to the prop, and the wording that can
 * replace that line has no such mark. The parked scene is held by the stash and by a card at once.
 * Renaming an id here means renaming it wherever it is referred to, and in the expected rows.
 */
const paragraphs: readonly Paragraph[] = [
  made("scene", ":scene", {
    content: { t: "INT. HALL - DAY" },
    "beat-id": id("card"),
    "scene-number": { base: 6, sub: [0] },
  }),
  made("line", ":action", {
    content: layMarks({ t: "He takes the gun." }, [13, 16], { "production-tagging": id("prop") }),
    alts: [id("wording")],
  }),
  made("wording", ":action", { content: { t: "The gun is gone." }, "alt?": true, "parent-id": id("line") }),
  newTagging(id("prop"), "tag-Props", "Gun", {}) as Paragraph,
  made("card", ":outline/beat", { title: { t: "Calm" } }),
  made("parked card", ":outline/beat", { title: { t: "Storm" } }),
  made("parked scene", ":scene", { content: { t: "EXT. SEA - NIGHT" }, "beat-id": id("parked card") }),
  made("stashed", ":stash-item", {
    "beat-ids": setOf([id("parked card")]),
    "paragraph-order": [id("parked scene")],
  }),
  made("note", ":document/note", {
    "note-type": ":source",
    "paragraph-order": [id("quotation"), id("thought"), id("last line")],
  }),
  made("quotation", ":citation", {
    "prompt-key": ":highlights",
    "source-content-id": id("source"),
    "source-paragraph-ids": [id("page")],
    "paragraph-order": [id("quoted")],
  }),
  made("quoted", ":general", { content: { t: "One." } }),
  made("thought", ":general", { content: { t: "Why one?" } }),
  made("last line", ":general", { content: { t: "" } }),
  made("source", ":document/note", {
    "note-type": ":source-content",
    "source-id": id("note"),
    "paragraph-order": [id("page")],
  }),
  made("page", ":general", { content: layMarks(highlighted, [10, 15], { highlight: "red" }) }),
];

/**
 * Only the scene and its line are in the order of the text. The alternate is reached through the
 * line's `alts`, the parked scene through the stash, and the quotation through its note.
 */
const project: Document = {
  paragraphs: dictById(paragraphs),
  "paragraph-order": [id("scene"), id("line")],
  production: { taggings: [id("prop")] },
  stash: [id("stashed")],
  notes: [id("note"), id("source")],
  outline: { beats: [id("card"), id("parked card")] },
};

/** What readers and the production know of the script. */
function facts(state: { readonly document: Document }): readonly string[] {
  // The number is written with the scene format in effect, not a fixed one, so a template that
  // changes how numbers look makes the old fact untrue even though the paragraph is the same.
  const format = lookup(effectiveFormat(state).elements, ":scene");
  // A paragraph without a number gives an empty list, which `flatMap` drops, so only numbered
  // scenes become facts.
  const numbers = orderParagraphs(state).flatMap(({ id: scene, "scene-number": number }) =>
    number ? `${scene} is ${formatSceneNumber(number, format)}` : [],
  );
  // The ids of the scenes are joined with commas: a prop in scenes a and b reads "prop is in a,b".
  // Losing or gaining a scene therefore changes the sentence, and `changes` reports the old one.
  const props = Array.from(
    taggingsByScene(testTags, state).taggings,
    ([prop, { "scene-ids": scenes }]) => `${prop} is in ${[...scenes]}`,
  );
  return [...numbers, ...props];
}

/** "name: field" for what is different, "+ kind" for what is new and "- name" for what has gone; "!" is no longer true. */
function changes(before: Document, after: Document): readonly string[] {
  // Goes through the paragraphs as they are afterwards. Those that were not there before are named
  // by kind, as their ids can't be known in advance. Those that have disappeared can't turn up in
  // this loop and are gathered in `gone`.
  const changed = Array.from(values(after.paragraphs)).flatMap((paragraph) => {
    const old = lookup(before.paragraphs, paragraph.id);
    if (!old) return [`+ ${paragraph.kind}`];
    // The fields of both versions together, so that a field that was removed is noticed as well as
    // one that was added.
    const fields = new Set([...Object.keys(old), ...Object.keys(paragraph)]) as Set<keyof Paragraph>;
    // A missing field and one that is null count as the same, so clearing a field that was never
    // set is no change.
    return [...fields]
      .filter((field) => !equal(old[field] ?? null, paragraph[field] ?? null))
      .map((field) => `${isUuid(paragraph.id) ? paragraph.kind : paragraph.id}: ${field}`);
  });
  // The comparison goes one way: facts that no longer hold are reported, new ones are not. A scene
  // that gets another number shows up once, as its old number with "!".
  const known = facts({ document: after });
  const untrue = facts({ document: before }).filter((fact) => !known.includes(fact));
  // Of the document's own fields these two are compared, and a missing one equals an empty one.
  // Setting an empty format where there was none is therefore no change.
  const settings = (["format", "custom-elements"] as const)
    .filter((name) => !equal(before[name] ?? dict(), after[name] ?? dict()))
    .map((name) => `document: ${name}`);
  const gone = Array.from(keys(before.paragraphs)).filter((each) => !lookup(after.paragraphs, each));
  // Sorted so that the order of the dictionaries doesn't matter. Expected rows must be in this
  // order too: "!" comes before "+", then "-", then names.
  return [
    ...changed,
    ...settings,
    ...gone.map((each) => `- ${each}`),
    ...untrue.map((fact) => `! ${fact}`),
  ].sort();
}

/**
 * Its id is the value that the template row selects before it applies the format. It sets a number
 * format for scenes, which is what could alter the number of the scene above; the row expects the
 * format to change and the fact to stay true.
 */
const template = {
  id: "t",
  kind: ":format",
  format: { page: { lines: 50 }, elements: dict([[":scene", { "numbers-format": ":pre-sub" }]]) },
};

/**
 * One scene with one character is enough for a strip, a day and a cast member. The tests of
 * undoing further down start from this same schedule.
 */
const published = scheduleOf(taggedScript([["INT. HALL - DAY", "NORA"]]));
/**
 * A fixed date keeps the copy the same on every run. The operations are only made here; the next
 * line applies them.
 */
const copy = duplicateBoardOps(published.state, published.boardId, new Date(0))!;
const withCopy = after(published.state, copy.ops);
/**
 * A strip of the copy, not of the published board. If typing also reached the original, the row
 * would list a second changed strip.
 */
const [tried] = inboxOrder(withCopy, copy["board-id"]) as [ParagraphId];

// Safe, here and below: the handlers of these events read no more.
const given = { ":analyzer": { post() {} }, ":channel": { dropCursor() {} } } as unknown as Partial<System>;

/**
 * `changed` holds the questions that were asked, marked "?", followed by the sorted result of
 * `changes`. A row that expects only a question thereby also says that nothing was changed yet.
 */
type Row = readonly [
  action: string,
  events: readonly AppEvent[],
  changed: readonly string[],
  document: Document,
];

// Each row names all that changes in a project where other work hangs on the same words.
test.each<Row>([
  [
    "deleting a parked scene from the stash asks first",
    [event(":stash/ask-to-delete", { id: id("stashed") })],
    ["? Delete the text of Storm?"],
    project,
  ],
  [
    "importing highlights again adds the new one",
    [event(":sources/import-highlights", { "source-content-id": id("source") })],
    ["+ :citation", "+ :general", "note: paragraph-order"],
    project,
  ],
  [
    "choosing an alternate leaves the prop in its scene",
    [event(":alts/switch-into-document", { "paragraph-id": id("line"), "alt-id": id("wording") })],
    ["line: content", "wording: content"],
    project,
  ],
  [
    "a format template leaves the numbers of the scenes",
    [event(":ui/set-value", { setting: ":template-to-apply", value: "t" }), event(":templates/apply-format")],
    ["document: format"],
    project,
  ],
  [
    "what is typed on a copy of the schedule stays there",
    [event(":schedule/edit-field", { "strip-id": tried, col: ":shots", value: "12" })],
    [":schedule/strip: shots"],
    withCopy.document,
  ],
])("%s", (_, events, changed, document) => {
  // What the handlers look up besides the document. The template has to be here, because the row
  // about it sends only its id.
  const common = {
    topic: [":drafts", "d"],
    "env-info": { app: "kestranepro" },
    "desk/state": { templates: { format: [template] } },
  };
  const state = { ...common, document } as unknown as State;
  const window = testSystem({ state, given });
  for (const each of events) window.dispatch(each);
  // Reads the prompts from the events the window has recorded. Nobody answers them, so the
  // deletion that asks first leaves the document as it was.
  const asked = window.events().flatMap(([name, prompt]) => (name === ":ui.prompt/open" ? [prompt] : []));
  const questions = (asked as { readonly message: string }[]).map(({ message }) => `? ${message}`);
  // Compares with the row's own document, which for the schedule is the one with the copy and not
  // `project`. The questions stay in front, outside the sorting.
  expect([...questions, ...changes(document, window.state.document!)]).toEqual(changed);
});

// The row above shows that the citation is added; this shows that the view goes to it. The id of
// the new paragraph is generated, so it is looked up through "note-place" and known by its fields.
test("highlights that are imported again are shown", () => {
  const state = { topic: [":drafts", "d"], document: project, edit: {} } as unknown as State;
  const window = testSystem({ state, given });
  window.dispatch(event(":sources/import-highlights", { "source-content-id": id("source") }));
  const shown = paragraphById(window.state, window.state.edit?.["note-place"]);
  expect(shown).toMatchObject({ kind: ":citation", "source-paragraph-ids": ["page"] });
});

// Both rows drop the same file at the same paragraph and differ only in the toggle of the board.
// The last value says whether an upload may start.
test.each([
  ["the text", false, true],
  ["the board, which hides the text", true, false],
])("a picture that is dropped on %s", (_, isOnBoard, isAdded) => {
  const edit = { ui: { toggles: dict([[":outline/board?", isOnBoard]]) } };
  const window = testSystem({ state: { document: project, edit } as unknown as State, given });
  const place = { "order-path": [":document", ":paragraph-order"], "paragraph-id": id("line") } as const;
  // The contents can be empty, as the test ends at the request to prepare the upload and never
  // reads the picture.
  const file = new File([""], "sea.png", { type: "image/png" });
  window.dispatch(event(":notes/drop-file", { file, "mime-type": file.type, ...place }));
  expect(window.events().some(([name]) => name === ":image/prep-upload")).toBe(isAdded);
});

/** Of a script with an omitted scene and one that is only planned, whose card has a part to play and no title. */
const planned = documentOf(
  [
    made("first", ":scene", { content: { t: "INT. HALL - DAY" }, "beat-id": id("opening") }),
    made("omitted", ":scene", { content: { t: "OMITTED" }, "omitted?": true }),
    made("action", ":action", { content: { t: "Rain." } }),
    made("plan", ":scene", { content: { t: "" }, "beat-id": id("catalyst"), "auto-added?": true }),
  ],
  { outline: { beats: [id("catalyst"), id("opening")] } },
);
/**
 * Each beat has one gap to fill. The empty act name is expected as "Unnamed", and the beat without
 * a title is expected under its role, "Catalyst". The outline lists the catalyst first, but its
 * scene comes last in the script, so the expected "Rain", "Catalyst" is the order of the scenes.
 */
const beats = [
  made("opening", ":outline/beat", { title: { t: "Rain" }, "act-name": "" }),
  made("catalyst", ":outline/beat", { title: { t: "" }, role: "Catalyst" }),
];
/**
 * The beats are merged in after the text is built, so the list given to `documentOf` holds only
 * what belongs to the script itself.
 */
const script = { ...planned, paragraphs: merge(planned.paragraphs, dictById(beats)) };
const shown = { document: script, "env-info": { app: "kestranepro" } } as unknown as State;
const written = documentOf([
  made("chapter", ":heading-1", { content: { t: "Tide" }, "beat-id": id("block") }),
  made("prose", ":general", { content: { t: "It comes." } }),
]);
/**
 * The act name "New column" must not reach the file of a document: the row below expects the
 * heading "Blocks" above the title of the card.
 */
const block = made("block", ":outline/beat", { title: { t: "Tide" }, "act-name": "New column" });
const withBlock = {
  ...written,
  paragraphs: put(written.paragraphs, block.id, block),
  outline: { beats: [block.id] },
};
/**
 * Sixty, so that planned scenes would add sheets if they took up room in print. With the single
 * line of action before them, the expected result is one sheet.
 */
const plans = Array.from({ length: 60 }, () => newParagraphOfKind(":scene", { "auto-added?": true }));
const withPlans = documentOf([made("only", ":action", { content: { t: "Rain." } }), ...plans]);
/**
 * Stands in for translation: it ignores the key and gives back the English wording, so the rows
 * can name labels in plain English.
 */
const text = (_: string, english: string) => english;
const labels = (choices: readonly { readonly label: string }[]) => choices.map(({ label }) => label);
/**
 * Only the first scene names a location. The omitted scene and the empty planned one must add
 * none, so "hall" is the whole answer.
 */
const analysis = printAnalysis(script, "kestranepro");

// The answers are worked out while the table is built, before any test runs. An exception in one
// of them therefore stops the whole file from loading instead of failing its own row.
test.each<readonly [what: string, answer: unknown, expected: unknown]>([
  [
    "cards in the palette",
    labels(stepListOf({ name: ":beats", label: "" })!.choices({ state: shown, text }, null)),
    ["Rain", "Catalyst"],
  ],
  [
    "cards behind [[",
    labels(choicesFor(shown, text, { "note-link?": true }, "").filter(({ card }) => card)),
    ["Rain", "Catalyst"],
  ],
  [
    "cards and acts in the outline's file",
    outlineText({ document: script }).match(/Unnamed|(?<=^\*)[^*]+/gm),
    ["Unnamed", "Rain", "Catalyst"],
  ],
  [
    "blocks in a document's file",
    outlineText({ document: withBlock }).match(/^[#*].*/gm),
    ["## Blocks", "*Tide*"],
  ],
  [
    "cards in a file for other applications",
    fdxXml(script, {}).match(/(?<=ListItem [^>]*Title=")[^"]*/g),
    ["Rain", "Catalyst"],
  ],
  ["scenes that could have a card", headingIds(shown), ["first", "plan"]],
  ["places that a heading offers", Array.from(keys(analysis.locations)), ["hall"]],
  [
    "pages with planned scenes at the end",
    printScript({
      app: "kestranepro",
      now: new Date(0),
      document: withPlans,
      settings: {},
      "revision-name": {},
      script: {},
    }).sheets.length,
    1,
  ],
])("%s", (_, answer, expected) => expect(answer).toEqual(expected));

// Counts are kept under fixed keys such as "extra". If those were taken from the label, renaming
// "Extra" to "Extras" would move the count to another key.
test("a category with another name counts as before", () => {
  const heading = made("s", ":scene", { content: { t: "INT. HALL - DAY" } });
  const counts = (rename: (label: string | undefined) => string | undefined) => {
    // Copies the tags and changes only the label; the ids stay, so the taggings below still find
    // their category.
    const tags = testTags.map((tag) => ({ ...tag, label: rename(tag.label) }));
    const taggings = ["Extra", "Stunt", "FX"].map(
      (label) =>
        newTagging(id(label), `tag-${label}`, label, { "scene-ids": setOf([heading.id]) }) as Paragraph,
    );
    // The taggings have to be among the paragraphs to be found, but they are no text. The explicit
    // order keeps just the heading in the script.
    const state = {
      document: documentOf([heading, ...taggings], {
        "paragraph-order": [heading.id],
        production: { taggings: taggings.map((each) => each.id) },
      }),
    };
    return productionTagCounts(tags, taggingsByScene(tags, state), heading.id);
  };
  expect(counts((label) => `${label}s`)).toEqual({ extra: 1, stunt: 1, fx: 1 });
  // The same counts without renaming, to show that the expected keys are the usual ones and not an
  // effect of the new labels.
  expect(counts((label) => label)).toEqual({ extra: 1, stunt: 1, fx: 1 });
});

/** The real dialogs over a window, so that each says itself what is edited in it. */
function showDialogs({ dispatch, subscribe }: ReturnType<typeof testSystem>) {
  // Only these three members are supplied, and the cast hides that from the type checker. A dialog
  // that comes to need more of the app must get it here.
  const app = { dispatch, subscribe, text } as Partial<App> as App;
  // In this function `window` is the browser's global, since the parameter is taken apart. In the
  // tests the same name means the test system.
  const root = createRoot(window.document.createElement("div"));
  const views = [CallSheetModal, TableReadDialogs].map((view) => createElement(view, { key: view.name }));
  // Rendered at once, so that the dialogs are in place before the caller sends its first event.
  // The root is returned because the caller has to unmount it.
  flushSync(() => root.render(createElement(AppContext, { value: app }, views)));
  return root;
}

const { state: planning, boardId } = published;
const [strip] = inboxOrder(planning, boardId) as [ParagraphId];
const [day] = boardDayIds(planning, boardId) as [ParagraphId];
/**
 * The filter may find nothing as far as the types know, hence the `!` where the rows use it.
 */
const [nora] = scheduleResources(planning).filter(({ "tag-kind": kind }) => kind === ":tag/cast");
const role = made("role", ":outline/character", { title: { t: "Nora" }, content: { t: "A captain." } });
const withRole = {
  ...script,
  paragraphs: put(script.paragraphs, role.id, role),
  outline: { ...script.outline, characters: [role.id] },
};
/**
 * The events of the rows below. Switching the view before and after an edit puts the edit out of
 * sight, so that undoing it has to bring its row back.
 */
const view = (mode: ViewMode) => event(":schedule.views/discard-switch", { mode });
const typedOn = (row: ParagraphId, col: Keyword, value: string) =>
  event(":schedule/edit-field", { "strip-id": row, col, value });
/**
 * Inserts "Tired. " at position 0, in front of whatever text the card has.
 */
const described = (card: ParagraphId) =>
  event(":change-content", { "paragraph-id": card, field: ":content", change: [{ p: 0, i: "Tired. " }] });

// `seen` is the place that is selected after undoing, then any notice, joined by a comma. The call
// sheet gives both, since its day stays selected while the dialog is closed; the voice gives only
// a notice; the others only a place.
test.each<readonly [what: string, document: Document, events: readonly AppEvent[], seen: string]>([
  [
    "a time on a call sheet",
    planning.document,
    [
      event(":schedule.call-sheet/open-modal", { "day-id": day }),
      typedOn(day, ":crew-call", "6:30"),
      event(":schedule.call-sheet/close-modal"),
    ],
    `${day}, Undone in “Call Sheet”`,
  ],
  [
    "a strip's synopsis, from the resources",
    planning.document,
    [view(":board"), typedOn(strip, ":scene-synopsis", "She waits."), view(":resource")],
    strip,
  ],
  [
    "a role, from the board",
    planning.document,
    [view(":resource"), typedOn(nora!.id, ":content", "Mara"), view(":board")],
    nora!.id,
  ],
  ["a character's description, from the text", withRole, [described(role.id)], role.id],
  ["a beat's text, from the script", withRole, [described(id("opening"))], "opening"],
  [
    "a voice",
    withRole,
    [
      event(":forms/set", { form: ":table-read/settings", value: { "open?": true } }),
      event(":table-read/pick-voice", { "char-id": role.id, name: "Nora" }),
      event(":table-read/set-voice", { "voice-id": "deep" }),
      event(":forms/reset", { form: ":table-read/settings" }),
    ],
    "Undone in “Table Read”",
  ],
])("undoing %s is seen", (_, document, events, seen) => {
  const state = {
    topic: [":drafts", "d"],
    "env-info": { app: "kestranepro" },
    "current-account": { id: "ada" },
    document,
    edit: { draft: { id: "d", "script-id": "s" } },
  } as unknown as State;
  const window = testSystem({ state, given, run: ["dispatch-after", "dispatch-first", "when-drawn"] });
  const root = showDialogs(window);
  // React draws after each event, before the next is sent. A dialog that the first event opens is
  // thus really mounted during the edit and gone again by the time of undoing.
  for (const each of events) flushSync(() => window.dispatch(each));
  window.dispatch(event(":undo"));
  // Other notifications may be shown as well, so only those with the id "undone-elsewhere" count.
  const notices = window.events().flatMap(([name, notice]) => {
    // Safe: the event has this payload.
    const told = name === ":notifications/show" && (notice as Events[":notifications/show"]);
    return told && told["notification-id"] === "undone-elsewhere" ? String(told.message) : [];
  });
  // A selected row of the schedule comes first; without one, the paragraph that the editor's state
  // points to is taken.
  const place = chosen(window.state).selection?.["row-id"] ?? window.state.edit?.tfm?.["paragraph-id"];
  // Drops a missing place before joining, so a notice alone has no comma in front of it.
  expect([place, ...notices].filter(Boolean).join(", ")).toBe(seen);
  root.unmount();
});

const idea = made("idea", ":document/note", { title: { t: "Storm" }, "paragraph-order": [id("thinking")] });
const withNote = {
  ...withRole,
  paragraphs: merge(withRole.paragraphs, dictById([idea, made("thinking", ":general")])),
  notes: [idea.id],
};
/**
 * A draft that leaves out the script. It repeats both ids because `draftWith` replaces the default
 * draft as a whole and doesn't merge the two.
 */
const partial = { id: "d", "script-id": "s", info: { "excerpt-config": { "script?": false } } };
/**
 * The first item of a start is laid over the default editor state, and the rest are events sent
 * before the way is tried. The answers in the table follow this order, so a new start needs one
 * more place in every row.
 */
const starts: readonly (readonly [edit: object, ...AppEvent[]])[] = [
  [{}],
  [{}, event(":research-mode/open", { "note-id": idea.id })],
  [{ draft: partial }, event(":outline/show-board", { layout: ":treatment" })],
  [{ "bible?": true }, event(":outline/show-board", {})],
  [{ "bible?": true }],
  [{ "readonly?": true }],
];

/** What a way to a card sends; nothing where it isn't offered. */
type Way = (window: ReturnType<typeof testSystem>) => readonly unknown[];

/**
 * Opens the menu of the beat for real and hands back what its item would send, without sending it.
 * A label that isn't in the menu gives an empty list, which the table shows as "-".
 */
const inBeatMenu =
  (label: string): Way =>
  (window) => {
    // Only the board lists the beats of a season outline.
    if (window.state.edit?.["bible?"]) return [];
    const place = { position: [0, 0], "button-height": 0 } as const;
    window.dispatch(event(":outline/open-menu", { "beat-id": id("opening"), menu: ":contents", ...place }));
    const items = window.state.edit?.ui?.["context-menu"]?.items ?? [];
    // Items can be empty or have no label, so both are checked before the comparison.
    return items.flatMap((item) =>
      item && "label" in item && item.label === label ? [item["on-click"]] : [],
    );
  };
/**
 * Asks first which commands apply in this state. A key whose command doesn't apply yields nothing,
 * the same as a menu without the item.
 */
const byKey =
  (name: Keyword): Way =>
  ({ state }) =>
    applicableEntries(state, allEntries)
      .filter((entry) => entry["shortcut-id"] === name)
      .flatMap((entry) => eventsOf(state, entry));
const newBeat = { "note-id": idea.id, "force-connect?": true, title: "Storm" };

/** Where the card is that has the caret or is open; "?" if nobody sees it there. */
function placeOf(state: State): string {
  const { selection, paragraphs: infos, "sidebar-right": sidebar } = state.edit ?? {};
  const infoOf = (card: Paragraph | undefined) => lookup(infos, card?.id ?? id(""));
  const open = Array.from(values(state.document?.paragraphs)).find((each) => infoOf(each)?.["card-open?"]);
  // The caret decides; a card that is merely open counts only when no paragraph has the focus.
  const card = paragraphById(state, selection?.["focus-id"]) ?? open;
  const view = editorView(state);
  // Story elements are shown in the right sidebar, so they are seen only with that tab chosen and
  // outside the research view. This returns in either case: an element never counts as seen on the
  // page or the board.
  if (isElementKind(card?.kind))
    return sidebar?.tab === ":story-elements" && view !== ":research" ? "elements" : "?";
  // Has to come before the check for a note. A beat can be edited in the contents while a note is
  // open beside it, and the answer is then "contents", as the last test expects.
  if (infoOf(card)?.["editing-in"] === ":left-sidebar") return "contents";
  if (containerKind(state, currentOrder(state)) === ":note") return "note";
  // The script shows text and the other views show beats, so the kind of card has to fit the view.
  // A beat with the focus while the script is in view gives false against true, and so "?". With
  // no card at all, any view but the script still fits.
  const isOnPage = card !== undefined && !isBeat(card);
  return view && isOnPage === (view === ":script") ? nameOf(view) : "?";
}

function draftWith(edit: object, before: readonly AppEvent[]) {
  // `edit` is spread last, so a start can override the defaults, but only whole fields at a time.
  const state = {
    topic: [":drafts", "d"],
    "env-info": { app: "kestranepro" },
    "current-account": { id: "ada" },
    document: withNote,
    edit: { loading: ":done", draft: { id: "d", "script-id": "s" }, ...edit },
  } as unknown as State;
  const window = testSystem({ state, given, run: ["when-drawn"] });
  for (const each of before) window.dispatch(each);
  return window;
}

// From the text, from "Develop", from the outline of a copy without its script, in a season outline, from the title page of
// one, and as a reader.
test.each<readonly [string, Way, string]>([
  ["“Open beat in board”", inBeatMenu("Open beat in board"), "board, board, board, -, -, board"],
  ["the key of the board", byKey(":outline/board"), "board, board, -, -, board, board"],
  [
    "a link to a beat",
    () => [event(":outline/open-item", { id: id("opening") })],
    "board, board, board, board, board, board",
  ],
  [
    "a link to a character",
    () => [event(":outline/open-item", { id: role.id })],
    "elements, elements, elements, elements, elements, elements",
  ],
  [
    "a click in the contents",
    () => [event(":outline/jump-to-beat-in-script", { "beat-id": id("opening") })],
    "script, script, treatment, board, board, script",
  ],
  [
    "a name above a beat's note",
    () => [event(":notes/open-note-or-card-note", { "card-or-note-id": role.id })],
    "note, note, note, note, note, elements",
  ],
  [
    "“Create beat from note”",
    ({ state }) => (state.edit?.["readonly?"] ? [] : [event(":outline/add-beat", newBeat)]),
    "script, contents, treatment, board, board, -",
  ],
  ["“Add beat below”", inBeatMenu("Add beat below"), "script, contents, treatment, -, -, -"],
])("%s leads to a card that one sees", async (_, way, seen) => {
  const found: string[] = [];
  for (const [edit, ...before] of starts) {
    // A new window for each start, so that what one way opens or adds can't help the next.
    const window = draftWith(edit, before);
    const sent = way(window);
    // Safe: menus and keys send events.
    for (const each of sent) window.dispatch(each as AppEvent);
    // What waits for the next drawing has run by then.
    await Promise.resolve();
    // "-" means the way isn't offered here, "?" that it was taken and led to something out of
    // sight. Only the first may be expected.
    found.push(sent.length > 0 ? placeOf(window.state) : "-");
  }
  // One string for all six starts, so a failure shows at a glance which of them differ.
  expect(found.join(", ")).toBe(seen);
});

test("undoing a beat that was added beside a developed note leads back to the one above it", async () => {
  const beatAbove = event(":outline/add-beat", newBeat);
  const window = draftWith({}, [event(":research-mode/open", { "note-id": idea.id }), beatAbove]);
  // The id of the new beat is generated, so it is read from the focus, which adding has moved
  // there. It has to be read before the second beat takes the focus.
  const above = window.state.edit?.selection?.["focus-id"];
  window.dispatch(event(":outline/add-beat", { "beat-id": above, "from-sidebar?": true }));
  // Takes back only the second beat. The first must still exist and get the focus again, in the
  // contents and not in the note that is open beside them.
  window.dispatch(event(":undo"));
  await Promise.resolve();
  expect([window.state.edit?.selection?.["focus-id"], placeOf(window.state)]).toEqual([above, "contents"]);
});
