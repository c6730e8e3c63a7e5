/*
 * Runs the comments' events and queries against a test system without drawing anything.
 * `draftWith` builds a small draft with stored comments and indexes it; a test then dispatches
 * events and looks at the state, at the answers to queries, or at the effects and events that came
 * out. The bare imports register the handlers and queries, so a test of another module's events
 * needs its import here. Since timers are faked, news from the service that is worked off later
 * needs `vi.runOnlyPendingTimers()` before the result can be checked.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import type { MutationRequest } from "@client/core/records/mutate";
import { uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { memoryStore, openLocalStorage } from "@client/core/storage/local-storage";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import type { EditDecorations } from "@client/richtext/editor/edit-decorations";
import { commentFieldId } from "@client/richtext/editor/input-handlers";
import type { CommentNews, CommentRecord } from "@model/comments/records";
import { commentContexts, highlightCopy } from "@model/comments/records";
import { dict, dictById, lookup, type Path, setIn, setOf, size, values } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import type { CommentFilter } from "./state";
import { commentById, commentsOf, indexEntryOf, replyPath } from "./state";
import "@client/core/loop/dispatch-effects";
import "@client/core/views/query-table/document";
import "@client/ui/interface-state";
import { beforeEach, expect, test, vi } from "vitest";
import "./anchors/queries";
import "./chat/events";
import "./composer/write-events";
import "./index/reindex";
import "./loading";
import "./queries";
import "./sidebar/events";
import "./thread/change-events";
import "./thread/open-events";
import "./unfinished";
import "./unsent";

// Fake timers let a test decide when delayed work happens, and warnings are kept out of the
// output.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
});

/**
 * Each paragraph has its own trap: "a" has the pen's highlight on "One", "dual" has four texts,
 * "cited" ends in a footnote sign at offset 9, and "changed" has the deleted word "red" from 4 to
 * 7.
 */
const paragraphs: readonly Paragraph[] = [
  {
    id: "a",
    kind: ":action",
    content: { t: "One two", ms: [{ start: 0, end: 3, marks: { highlight: "yellow" } }] },
  },
  { id: "b", kind: ":action", content: { t: "Three" } },
  {
    id: "dual",
    kind: ":dual",
    character: { t: "ANN" },
    content: { t: "Yes." },
    "right-character": { t: "BEN" },
    "right-content": { t: "No me." },
  },
  {
    id: "cited",
    kind: ":quote",
    content: { t: "own day.”*", ms: [{ start: 9, end: 10, marks: { footnote: "f" } }] },
  },
  {
    id: "changed",
    kind: ":action",
    content: { t: "the redgreen door", ms: [{ start: 4, end: 7, marks: { del: true } }] },
  },
];

/**
 * Counts on through the whole file, and its values stay far below the mark 1000 that tests give to
 * deletions.
 */
let serial = 0;

/**
 * A comment by bob on draft "d" whose text is its own id. Time, serial and mark rise together with
 * each call, so a comment made later in a test is also the newer one. `fields` comes last and can
 * replace any of this.
 */
function stored(id: string, fields: Partial<CommentRecord> = {}): CommentRecord {
  serial += 1;
  const time = new Date(serial);
  return {
    id,
    "account-id": "bob",
    "draft-id": "d",
    content: { t: id },
    info: {},
    "inserted-at": time,
    serial,
    mark: serial,
    ...fields,
  };
}

/**
 * Places a comment on the first three characters of each paragraph named. The copied text is "One
 * two" whatever the paragraph really says; the tests that use it look at the paragraph's id.
 */
const on = (...ids: string[]) => ({
  info: { paragraphs: ids.map((id) => highlightCopy(id, "One two", [0, 3])) },
});

/**
 * The reader is ada, the author, with "two" selected in paragraph "a" (offset 4, length 3). Only
 * "a" and "b" are in the paragraph order; the other paragraphs are in the document but have no
 * place in the text.
 */
function draftWith(...comments: CommentRecord[]) {
  const state: State = {
    topic: [":drafts", "d"],
    "current-account": { id: "ada" },
    document: { paragraphs: dictById(paragraphs), "paragraph-order": ["a", "b"] },
    comments: dictById(comments),
    edit: {
      "my-role": "author",
      comments: { "draft-id": "d", mark: 0 },
      tfm: { "paragraph-id": "a", offset: 4, length: 3 },
    },
  };
  const window = testSystem({ state });
  // The queries answer from the index, which has to be built once before a test asks.
  window.dispatch(event(":comments/reindex"));
  return window;
}

test.each<[CommentFilter, string[]]>([
  [{}, ["answered", "mentioning", "tagged"]],
  [{ "show-resolved?": true }, ["answered", "resolved", "mentioning", "tagged"]],
  [{ "mentioning-me?": true }, ["answered", "mentioning"]],
  [{ tag: { id: "props" } }, ["tagged"]],
  [{ "account-id": "ada" }, ["answered"]],
])("the list with %j", (filter, expected) => {
  // The list runs from the latest activity to the oldest. The reply is stored last and lifts
  // "answered" to the top, then come "resolved", "mentioning" and "tagged". The reply's mention of
  // ada also makes its root count as mentioning her.
  const window = draftWith(
    stored("answered", { "account-id": "ada" }),
    stored("tagged", { "tag-ids": setOf(["props"]) }),
    stored("mentioning", { info: { mentions: setOf(["ada"]) } }),
    stored("resolved", { "resolved-at": new Date() }),
    stored("reply", { "reply-to": "answered", info: { mentions: setOf(["ada"]) } }),
  );
  window.dispatch(event(":comments/filter", filter));
  expect(window.ask(question(":comments/sidebar-ids"))).toEqual(expected);
});

/**
 * A path and its value, to be spread into `setIn` or listed among a test's changes.
 */
const narrow: [Path, unknown] = [[":env-info", ":window", ":narrow?"], true];

test("in half a window an open comment closes before something else takes the text's place", () => {
  const { state } = draftWith(stored("c", on("a")));
  // A second system is started from the changed state, since the first one was built for a wide
  // window.
  const window = testSystem({ state: setIn(state, ...narrow) });
  window.dispatch(event(":comments/open", { "comment-id": "c" }));
  const shown = () => [
    uiSetting(window.state, ":mobile/editor-tab"),
    commentsOf(window.state)["open-comment-id"],
  ];
  // Runs in one window, step by step: the comments' tab leaves "c" open, and only the notes then
  // close it.
  for (const tab of [":comments", ":notes"] as const) {
    window.dispatch(event(":ui.mobile/set-editor-tab", { tab }));
    expect(shown()).toEqual([tab, tab === ":notes" ? null : "c"]);
  }
});

// What the list leaves out, its panel counts.
test.each<[string, [Path, unknown][], string[], string[]]>([
  ["a draft", [], ["general", "open card", "text"], ["open card"]],
  ["a draft on a phone", [narrow], ["text"], ["open card"]],
  [
    "a draft whose list is narrowed to others' comments",
    [[[":edit", ":comments", ":filter"], { "account-id": "eve" }]],
    [],
    ["open card"],
  ],
  [
    "a schedule, which has no list",
    [[[":edit", ":schedule?"], true]],
    ["general", "open card", "text"],
    ["resolved card", "open card"],
  ],
  [
    "a review on a phone",
    [narrow, [[":topic"], [":reviews", "r", "d"]]],
    ["general", "open card", "text"],
    ["resolved card", "open card"],
  ],
])("in %s the list and a card show what is there", (_, changes, list, row) => {
  // "dual" is a paragraph outside the order, so its comments show what a card gets, while "text"
  // belongs to a paragraph of the text and "general" to none.
  const { state } = draftWith(
    stored("resolved card", { ...on("dual"), "resolved-at": new Date() }),
    stored("text", on("a")),
    stored("open card", on("dual")),
    stored("general"),
  );
  // The changes are laid over the state one after the other, each as a path with its value.
  const window = testSystem({
    state: changes.reduce((all, [path, value]) => setIn(all, path, value), state),
  });
  // The index made by `draftWith` knows nothing of these changes and has to be built again.
  window.dispatch(event(":comments/reindex"));
  expect(window.ask(question(":comments/sidebar-ids"))).toEqual(list);
  expect(window.ask(question(":comments/roots-for-paragraph-id", "dual"))).toEqual(row);
  // Whatever the list and the card leave out, all four stay known.
  expect(window.ask(question(":comments/all-ids"))).toHaveLength(4);
});

test.each([":reviews", ":snapshots"])("an address in %s that names a comment is followed there", (kind) => {
  // Only the parts that the event reads are given, hence the cast. The draft's id is the third
  // entry of these topics.
  const state = {
    topic: [kind, "x", "d"],
    "url-target": { "comment-id": "c" },
    document: { paragraphs: dict(), "paragraph-order": [] },
    edit: {},
  } as unknown as State;
  const window = testSystem({ state });
  window.dispatch(event(":comments/reload-for-draft"));
  expect(commentsOf(window.state)).toMatchObject({ "draft-id": "d", "wanted-id": "c" });
  // Else the next draft would look for it.
  expect(window.state["url-target"]).toBeUndefined();
});

test("a reply changes the entry of its own thread only, and a late record brings nothing back", () => {
  // The paragraph "gone" isn't in the document, so the first thread has one origin that is lost
  // and one that is present.
  const [first, second] = [stored("first", on("gone", "a")), stored("second", on("b"))];
  const window = draftWith(first, second);
  const before = indexEntryOf(window.state, "first");
  expect(before).toMatchObject({ "present-paragraph-ids": ["a"], "gone-origin-ids": ["gone"] });
  // The news is followed by the pending timers, so that its effect is there when the next line
  // checks it.
  const arrive = (...comments: CommentNews[]) => {
    window.dispatch(event(":backend/comments", { "draft-id": "d", comments }));
    vi.runOnlyPendingTimers();
  };
  arrive(stored("reply", { "reply-to": "second", unread: true }));
  expect(indexEntryOf(window.state, "second")?.["unread-replies"]).toBe(1);
  // `toBe` asks for the very same object. An equal copy would fail, as whoever compares by
  // identity would take the untouched thread for changed.
  expect(indexEntryOf(window.state, "first")).toBe(before);
  // The deletion has the mark 1000 and the record that arrives after it a much lower one, so the
  // older news must not bring the comment back.
  arrive({ id: "first", mark: 1000, "gone?": true });
  arrive(first);
  expect(window.ask(question(":comments/sidebar-ids"))).toEqual(["second"]);
});

test("what was said of a resource is said of the one that it was merged into", () => {
  // "john" has no paragraph of his own any more and lives on only in the merged ids of "mary".
  const kept = { id: "mary", kind: ":schedule/resource", "merged-ids": setOf(["john"]) } as Paragraph;
  const window = testSystem({
    state: {
      document: { paragraphs: dictById([kept]), "paragraph-order": [], schedule: { resources: [kept.id] } },
      comments: dictById([stored("said", on("john"))]),
      edit: { comments: { "draft-id": "d", mark: 0 } },
    },
  });
  window.dispatch(event(":comments/reindex"));
  expect(window.ask(question(":comments/roots-for-paragraph-id", kept.id))).toEqual(["said"]);
  // Through the merge "john" counts as found, so the thread isn't listed as one that has lost its
  // place.
  expect(indexEntryOf(window.state, "said")?.["gone-origin-ids"]).toEqual([]);
});

test("a refused comment returns to its composer, on the selected words and not the pen's", () => {
  const window = draftWith();
  // The selection covers "two", while the pen's highlight in the same paragraph covers "One". The
  // context checked below shows that the selection decides.
  window.dispatch(event(":comments/start-focused"));
  window.dispatch(event(":comments/set-new-content", { content: { t: "Why?" } }));
  window.dispatch(event(":comments/submit", {}));
  // Sent but not confirmed: the comment waits among the unsent ones under a temporary id, by which
  // the refusal names it.
  const [{ id }] = [...values(window.state["unsent-comments"])] as [CommentRecord];
  expect(commentById(window.state, id)?.["paragraph-contexts"]).toEqual([{ id: "a", context: "two" }]);
  window.dispatch(event(":comments/refused", { "temp-id": id, reason: "No." }));
  // The refusal has to clear both places, or the comment would be in the text and in the composer
  // at once.
  expect([commentById(window.state, id), size(window.state["unsent-comments"])]).toEqual([undefined, 0]);
  expect(commentsOf(window.state)["new-comment"]).toMatchObject({
    content: { t: "Why?" },
    "paragraph-id": "a",
  });
});

test.each([
  ["opens beside the text", {}, {}, ":sidebar/open"],
  [
    "lies over no text of who has unpinned it",
    { sidebar: { "unpinned?": true } },
    {},
    ":notifications/flash",
  ],
  ["lies over none in focus mode", { view: { "focus-mode?": true } }, {}, ":notifications/flash"],
  ["lies over none in a small window", {}, { "narrow?": true }, ":notifications/flash"],
])("the list with a comment on the whole draft %s", (_, edit, size, expected) => {
  const { state } = draftWith();
  // The case's settings replace whole entries of `edit`, and its window replaces the one in
  // `:env-info`.
  const wide = { ...state, edit: { ...state.edit, ...edit } };
  const window = testSystem({ state: setIn(wide, [":env-info", ":window"], size) });
  // Starts a thread without a paragraph, so after sending only the list could show it.
  window.dispatch(event(":comments/start-thread"));
  window.dispatch(event(":comments/set-new-content", { content: { t: "Why?" } }));
  window.dispatch(event(":comments/submit", {}));
  const shown = window.events().filter(([id]) => id === ":sidebar/open" || id === ":notifications/flash");
  // Exactly one of the two events may come: the list opens, or a notice stands in for it.
  expect(shown.map(([id]) => id)).toEqual([expected]);
});

test("an answer that is typed before the service has the comment waits for the input that comes then", () => {
  // The comment is open while it is still pending, and so has only its temporary id.
  const { state } = draftWith(stored("sent", { "pending?": true }));
  const window = testSystem({ state: setIn(state, [":env-info", ":channel", ":connected?"], true) });
  window.dispatch(event(":comments/open", { "comment-id": "sent" }));
  // The service's record has another id and names the old one in `temp-id`, which ties the two
  // together.
  const comments = [stored("first", { info: { "temp-id": "sent" } })];
  window.dispatch(event(":backend/comments", { "draft-id": "d", comments }));
  const open = commentById(window.state, commentsOf(window.state)["open-comment-id"]);
  // The open comment has moved on to the new id without being opened again.
  expect(open?.id).toBe("first");
  // The focus has to go to the field of the confirmed comment, whose path is made from the new
  // record.
  expect(window.effect("focus-field")).toEqual({ "paragraph-id": commentFieldId(replyPath(open!)) });
});

test.each([
  ["opens when they pause", [], "late"],
  ["gives way to one that they open first", [event(":comments/open", { "comment-id": "other" })], "other"],
])(
  "a comment for which the draft was opened, and that comes while somebody writes, %s",
  (_, first, shown) => {
    // "late" is created first, so that its mark is at hand for the state that counts as loaded.
    const [late, place] = [stored("late", on("b")), [":edit", ":comments"]];
    const { state } = draftWith(stored("other", on("a")));
    // Replaces the comments' state by one without a mark, that is, from before they are loaded.
    const window = testSystem({ state: setIn(state, place, { "draft-id": "d" }) });
    // Asks for a comment that isn't there yet, so the request has to be remembered.
    const asked = event(":comments/open", { "comment-id": "late", "scroll?": true });
    for (const each of [event(":comments/reindex"), asked]) window.dispatch(each);
    // The record and the mark are put straight into the state, as if loading had just finished,
    // and the reindexing then notices them.
    const loaded = setIn(window.state, [...place, ":mark"], late.mark);
    window.system[":app-state"].value = setIn(loaded, [":comments", "late"], late);
    window.dispatch(event(":comments/reindex"));
    // Taking the focus now would pull it away from whoever is typing. The opening waits in
    // `after-typing`.
    expect(window.effect("focus-field")).toBeUndefined();
    // Safe: the effect takes an event.
    for (const each of [...first, window.effect("after-typing") as AppEvent]) window.dispatch(each);
    // The second case opens "other" before the waiting event runs, and that choice has to win.
    expect(commentsOf(window.state)["open-comment-id"]).toBe(shown);
  },
);

/**
 * In "No me." offset 3 and length 2 cover "me", the range from 3 to 5.
 */
const right = { field: ":right-content", offset: 3, length: 2 } as const;

// The last two columns are the ranges marked in the left and right text; undefined means none. In
// "the redgreen door" the selection from 2 to 17 keeps its whole range, but its quotation leaves
// out the deleted "red" and reads "e green door". When the deleted word is all that is selected,
// it is quoted after all.
test.each([
  ["the second speaker's words, which are marked there alone", "dual", right, ["me"], undefined, [[3, 5]]],
  [
    "a dual dialogue whole, without a selection",
    "dual",
    {},
    ["ANN", "Yes.", "BEN", "No me."],
    [[0, 4]],
    [[0, 6]],
  ],
  [
    "deleted words that are all it is about",
    "changed",
    { offset: 4, length: 3 },
    ["red"],
    [[4, 7]],
    undefined,
  ],
  ["no deleted words", "changed", { offset: 2, length: 15 }, ["e green door"], [[2, 17]], undefined],
  ["no sign of a footnote", "cited", { offset: 4, length: 5 }, ["day.”"], [[4, 9]], undefined],
])("a new comment quotes %s", (_, id, selection, contexts, left, marked) => {
  const window = draftWith();
  // A selection without offset and length stands for the cursor alone, and the comment then takes
  // the whole paragraph.
  const tfm = { "paragraph-id": id, ...selection };
  const asked = testSystem({ state: { ...window.state, edit: { ...window.state.edit, tfm } } });
  asked.dispatch(event(":comments/start-focused"));
  const copies = commentsOf(asked.state)["new-comment"]!.info.paragraphs;
  expect(commentContexts(copies).map(({ context }) => context)).toEqual(contexts);
  // Asks for the decorations that the editor would draw in a field and keeps only their ranges.
  const rangesIn = (field: ":content" | ":right-content") =>
    (asked.ask(question(":paragraph/comment-ms", id, field)) as EditDecorations["comments"])?.map(
      ([range]) => range,
    );
  expect([rangesIn(":content"), rangesIn(":right-content")]).toEqual([left, marked]);
});

// Follows two unfinished texts through one shared storage: to another draft and back, to another
// account and back, into a new window, and finally out of the storage by being sent. Each step
// relies on what the one before has left there.
test("half a comment and an answer come back with their draft, and not once they are sent", () => {
  // Both windows and the later ones get this same storage, like windows of one browser.
  const storage = openLocalStorage(memoryStore(), memoryStore());
  const run = ["storage", "comments/find-unfinished", "comments/move-unfinished", "comments/take-from-guest"];
  // Each call is a fresh window that knows nothing but the draft and what it finds in the storage.
  const open = () => {
    const { state } = draftWith(stored("root"));
    const window = testSystem({ state, run, given: { ":editor.system/storage": storage } });
    window.dispatch(event(":comments/find-unfinished"));
    return window;
  };
  const [first, other] = [open(), open()];
  first.dispatch(event(":comments/start-focused"));
  first.dispatch(event(":comments/set-new-content", { content: { t: "Why" } }));
  const answer = { "comment-id": "root", "reply?": true, content: { t: "Bec" } };
  // The comment and the answer are kept apart, which makes two entries in the storage.
  first.dispatch(event(":comments/set-new-content", answer));
  // What is sent from another window takes nothing from this one.
  other.dispatch(event(":comments/set-new-content", { "paragraph-id": "b", content: { t: "Who" } }));
  other.dispatch(event(":comments/submit", { "paragraph-id": "b" }));

  // A merge takes them from the copy to the main draft.
  other.dispatch(event(":comments/take-unfinished", { from: "d", to: "main" }));
  // A new window on "d" finds nothing while the texts belong to "main", so they were moved and not
  // copied.
  expect(commentsOf(open().state)["new-comment"]).toBeUndefined();
  other.dispatch(event(":comments/take-unfinished", { from: "main", to: "d" }));

  // Who wrote as a guest and has an account now finds them, too.
  storage.writeLocal("guest-account-tokens", dict([["ada", "token"]]));
  // The same draft seen by another account, "bea", while the storage ties the token to "ada".
  const member = testSystem({
    state: setIn(first.state, [":current-account", ":id"], "bea"),
    run,
    given: { ":editor.system/storage": storage },
  });
  member.dispatch(event(":comments/take-from-guest", { token: "token" }));
  // Both of ada's texts have to be under bea's name now, the comment as well as the answer.
  expect(storage.keys().filter((key) => key.startsWith("unfinished-comment/bea/d/"))).toHaveLength(2);
  // Turns the tie round, so that the same event gives the texts back to ada for the rest of the
  // test.
  storage.writeLocal("guest-account-tokens", dict([["bea", "token"]]));
  other.dispatch(event(":comments/take-from-guest", { token: "token" }));

  const second = open();
  const { "new-comment": written, replies } = commentsOf(second.state);
  // Besides the words, the place has survived: the comment still belongs to paragraph "a" and the
  // answer to "root".
  expect([written?.content.t, written?.["paragraph-id"], lookup(replies, "root")?.t]).toEqual([
    "Why",
    "a",
    "Bec",
  ]);
  // Sent from the window that found the text, not from the one where it was written.
  second.dispatch(event(":comments/submit", {}));
  // Both may go on with the same beginning, and the service takes each id once.
  first.dispatch(event(":comments/submit", {}));
  const [sent, own] = [second, first].map(({ state }) => [...values(state["unsent-comments"])]);
  // Two windows that continue one stored text must not send it under one id, or the second comment
  // would be taken for the first.
  expect(sent?.map(({ id }) => id)).not.toEqual(own?.map(({ id }) => id));
  second.dispatch(event(":comments/submit", answer));
  // Only after the answer is sent as well may nothing unfinished be left.
  expect(storage.keys().filter((key) => key.startsWith("unfinished"))).toEqual([]);
});

/**
 * Covers the browser's own `Window` type within this module.
 */
type Window = ReturnType<typeof draftWith>;

/**
 * Reads the four places where a text can be half written. The keys are also the names of the cases
 * below, so the table can only name a field that exists here.
 */
const halfTexts = ({ state }: Window) => {
  const { "new-comment": written, rows, replies, editing } = commentsOf(state);
  return {
    "new comment on the page": written?.content.t,
    "new comment on a card or strip": lookup(rows, "b")?.content.t,
    reply: lookup(replies, "root")?.t,
    "changed comment": editing?.content.t,
  };
};

const half = { content: { t: "Half" } };

// It stays in its field, the writer is asked, or has it in a notice.
test.each<[keyof ReturnType<typeof halfTexts>, AppEvent[], AppEvent, string[]]>([
  [
    "new comment on the page",
    [event(":comments/start-focused"), event(":comments/set-new-content", half)],
    event(":comments/?close"),
    ["asked", "asked", "kept", "kept", "kept"],
  ],
  [
    "new comment on a card or strip",
    [
      event(":comments/open", { "paragraph-id": "b" }),
      event(":comments/set-new-content", { "paragraph-id": "b", ...half }),
    ],
    event(":comments/?close"),
    ["kept", "asked", "kept", "kept", "kept"],
  ],
  [
    "reply",
    [
      event(":comments/open", { "paragraph-id": "b" }),
      event(":comments/set-new-content", { "comment-id": "root", "reply?": true, ...half }),
    ],
    event(":comments/?close", { "comment-id": "root" }),
    ["kept", "asked", "kept", "kept", "noted"],
  ],
  [
    "changed comment",
    [event(":comments/start-edit", { "comment-id": "own" }), event(":comments/set-edit-content", half)],
    event(":comments/?cancel-edit"),
    ["asked", "asked", "noted", "kept", "noted"],
  ],
])("half a %s isn't lost", (field, writing, escaping, expected) => {
  const storage = openLocalStorage(memoryStore(), memoryStore());
  const run = ["storage", "comments/find-unfinished"];
  const open = () => {
    // "root" stands on paragraph "b", "own" answers it, and "x" is somewhere else to go.
    const { state } = draftWith(stored("root", on("b")), stored("own", { "reply-to": "root" }), stored("x"));
    return testSystem({ state, run, given: { ":editor.system/storage": storage } });
  };
  const arrives = (...comments: CommentNews[]) => event(":backend/comments", { "draft-id": "d", comments });
  // The deletions carry a mark above that of the stored records, so they count as newer.
  const gone = ["root", "own"].map((id) => ({ id, mark: 1000, "gone?": true }) as const);
  // The ways in which a text could get lost, in the order of the expected outcomes: opening
  // another comment, escaping, opening the draft anew, a thread resolved by someone else, and one
  // deleted by someone else.
  const fates = [
    event(":comments/open", { "comment-id": "x" }),
    escaping,
    event(":comments/find-unfinished"),
    arrives(stored("root", { ...on("b"), "resolved-at": new Date() })),
    arrives(...gone),
  ].map((then) => {
    // Every fate starts in a window of its own, in which the text is written again.
    let window = open();
    for (const each of writing) window.dispatch(each);
    // The window with the text is dropped for a new one, which can have the words only from the
    // storage.
    if (then[0] === ":comments/find-unfinished") window = open();
    window.dispatch(then);
    vi.runOnlyPendingTimers();
    const told = window.events().map(([id]) => id);
    // Looks at the field first. If the text has left it, a notice must have offered the words;
    // otherwise the result is "lost", which no case expects.
    if (halfTexts(window)[field] !== "Half") return told.includes(":notifications/show") ? "noted" : "lost";
    // The text is still in its field, and a prompt tells whether the writer was asked before going
    // on.
    return told.includes(":ui.prompt/open") ? "asked" : "kept";
  });
  expect(fates).toEqual(expected);
});

test("strips have a text each, and one on a resolved thread keeps its field until it is sent", () => {
  const resolved = stored("root", { ...on("b"), "resolved-at": new Date() });
  const window = draftWith(resolved);
  const write = (id: string, t: string) =>
    window.dispatch(event(":comments/set-new-content", { "paragraph-id": id, content: { t } }));
  write("a", "First");
  write("b", "Second");
  window.dispatch(event(":comments/submit", { "paragraph-id": "b" }));
  // The sent comment is in the records at once, and its pending mark sets it apart from the stored
  // one.
  const sent = [...values(window.state.comments)].find((comment) => comment["pending?"]);
  expect([sent?.content.t, sent?.["paragraph-id"]]).toEqual(["Second", "b"]);
  // Sending the text of one strip leaves the one that is being written on the other.
  expect(lookup(commentsOf(window.state).rows, "a")?.content.t).toBe("First");

  const threads = () => window.ask(question(":comments/roots-for-paragraph-id", "b"));
  // The resolved thread is hidden at first, so only the new comment shows.
  expect(threads()).toEqual([sent?.id]);
  window.dispatch(event(":comments/set-new-content", { "comment-id": "root", "reply?": true, ...half }));
  // Typing alone doesn't change the list; the index takes the half answer into account when it is
  // built again.
  window.dispatch(event(":comments/reindex"));
  // The resolved thread is back because its field holds a text that would otherwise be out of
  // reach.
  expect(threads()).toEqual(["root", sent?.id]);
});

test("what is being written in a chat and in a changed reply is offered when a co-writer deletes both", () => {
  const window = draftWith(
    stored("chat", { info: { "chat?": true } }),
    stored("root"),
    stored("own", { "reply-to": "root" }),
  );
  window.dispatch(event(":chat/toggle", { "chat-id": "chat" }));
  // The chat's draft is kept apart from the comments' fields, which is why both kinds are tried in
  // one go.
  window.dispatch(event(":chat/set-content", { content: { t: "Hel" } }));
  window.dispatch(event(":comments/start-edit", { "comment-id": "own" }));
  window.dispatch(event(":comments/set-edit-content", { content: { t: "Bec" } }));
  // All three go in one message, so the changed reply vanishes together with its root.
  const comments = ["chat", "root", "own"].map((id) => ({ id, mark: 1000, "gone?": true }) as const);
  window.dispatch(event(":backend/comments", { "draft-id": "d", comments }));
  vi.runOnlyPendingTimers();
  const offered = window.events().flatMap(([id, notice]) => (id === ":notifications/show" ? [notice] : []));
  // One notice for each text, quoting its words: two losses must not be merged into one.
  expect(offered).toMatchObject([{ message: "“Hel”" }, { message: "“Bec”" }]);
});

test("a refused resolve is taken back", () => {
  const window = draftWith(stored("first"));
  window.dispatch(event(":comments/toggle-complete", { "comment-id": "first" }));
  // The resolve shows at once, before the service has answered.
  expect(window.ask(question(":comments/sidebar-ids"))).toEqual([]);
  // Plays the refusal by dispatching the event that the request carries for its failure.
  window.dispatch((window.effect("mutate") as MutationRequest[])[0]!["on-error"]!);
  expect(window.ask(question(":comments/sidebar-ids"))).toEqual(["first"]);
});

test.each([
  ["of the main draft is gone there, too, and says so", "main", true],
  ["of the copy itself says nothing", "d", false],
])("a thread that is resolved in a copy and %s", (_, draftId, isTold) => {
  // The comment belongs to "main" or to "d", while the open draft is "d" in both cases.
  const { state } = draftWith(stored("first", { "draft-id": draftId }));
  const window = testSystem({ state: setIn(state, [":edit", ":draft"], { id: "d" }) });
  window.dispatch(event(":comments/toggle-complete", { "comment-id": "first" }));
  // Resolving reaches beyond the copy only in the first case, and only then is there something to
  // tell.
  expect(window.events().some(([id]) => id === ":notifications/show")).toBe(isTold);
});

test.each([
  ["on the page", event(":comments/open", { "comment-id": "first" })],
  ["on a card", event(":comments/open", { "paragraph-id": "a" })],
  ["on a strip", event(":comments/reindex")],
])(
  "whoever resolves a thread %s with half an answer is asked first, and the answer goes first",
  (_, opening) => {
    const window = draftWith(stored("first", on("a")));
    // Used twice: the first attempt meets the half answer, and the second comes after it is sent.
    const resolve = () => window.dispatch(event(":comments/toggle-complete", { "comment-id": "first" }));
    const isResolved = () => Boolean(commentById(window.state, "first")?.["resolved-at"]);
    // The strip needs no opening, so its case only builds the index again.
    window.dispatch(opening);
    window.dispatch(event(":comments/set-new-content", { "comment-id": "first", "reply?": true, ...half }));
    resolve();
    // The prompt has to be the last event, and the thread must still be unresolved while it waits.
    expect([window.events().at(-1)?.[0], isResolved()]).toEqual([":ui.prompt/open", false]);
    window.dispatch(event(":comments/submit", { "comment-id": "first", "reply?": true }));
    resolve();
    expect(isResolved()).toBe(true);
    // Resolving right after the answer doesn't drop it: it still waits to be sent.
    expect([...values(window.state["unsent-comments"])]).toMatchObject([{ ...half, "to-open?": true }]);
  },
);

test("whoever resolves one after the other and goes on comes to each, and then to what was left", () => {
  // Like `on`, but with a start of its own, so that comments in one paragraph have an order.
  const at = (id: string, offset: number) => ({
    info: { paragraphs: [highlightCopy(id, "One two", [offset, offset + 3])] },
  });
  // In the text the order is "left" (a, 0), "first" (a, 2), "second" (a, 4) and "third" (b, 0).
  // They are stored the other way round, so creation can't pass for position.
  const window = draftWith(
    stored("left", on("a")),
    stored("third", on("b")),
    stored("second", at("a", 4)),
    stored("first", at("a", 2)),
  );
  window.dispatch(event(":comments/open", { "comment-id": "left" }));
  // Each round goes on, gets an answer and resolves the comment, so the next step starts from one
  // that is no longer among the open threads.
  const visited = ["first", "second", "third"].map(() => {
    window.dispatch(event(":comments/next", {}));
    const id = commentsOf(window.state)["open-comment-id"]!;
    // An answer changes the order of the list, but not that of the text.
    window.dispatch(
      event(":backend/comments", { "draft-id": "d", comments: [stored(`${id}+`, { "reply-to": id })] }),
    );
    window.dispatch(event(":comments/toggle-complete", { "comment-id": id }));
    return id;
  });
  // After "third" the walk starts again at the top, where only "left" is still unresolved.
  window.dispatch(event(":comments/next", {}));
  expect([...visited, commentsOf(window.state)["open-comment-id"]]).toEqual([
    "first",
    "second",
    "third",
    "left",
  ]);
});

test("an older link to a comment of a merged copy leads to the main draft, where that is now", () => {
  // The copy "copy" is merged, and its script names "main" as the main draft. No comment "c" is in
  // the state, as after a merge that has taken it along.
  const state = {
    topic: [":snapshots/compare-current", "first", "copy"],
    scripts: dict([["s", { id: "s", "master-id": "main" }]]),
    "draft-infos": dict([["main", { id: "main" }]]),
    document: { paragraphs: dict(), "paragraph-order": [] },
    edit: {
      draft: { id: "copy", "script-id": "s", "merged-at": new Date() },
      comments: { "draft-id": "copy", mark: 0 },
    },
  } as unknown as State;
  const window = testSystem({ state });
  window.dispatch(event(":comments/reindex"));
  window.dispatch(event(":comments/open", { "comment-id": "c" }));
  // The last event is a transition to the main draft, and not a notice that the comment is
  // missing.
  expect(window.events().at(-1)).toMatchObject([":transition", { topic: [":drafts", "main"] }]);
});

test("previous and next go round in the order of the text", () => {
  // "lower" is stored before "upper", so only the order of the text gives the expected walk.
  // "global" has no place in the text and is passed over.
  const window = draftWith(stored("lower", on("b")), stored("global"), stored("upper", on("a")));
  const visited = ([":comments/next", ":comments/next", ":comments/next", ":comments/prev"] as const).map(
    (step) => {
      window.dispatch(event(step, {}));
      return commentsOf(window.state)["open-comment-id"];
    },
  );
  // The third step goes past the end and back to "upper"; the step back from there goes past the
  // beginning to "lower".
  expect(visited).toEqual(["upper", "lower", "upper", "lower"]);
});
