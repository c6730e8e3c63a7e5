// @vitest-environment happy-dom

import { type Command, command } from "@client/core/loop/commands";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { openFieldCommands } from "@client/core/loop/field-commands";
import { testSystem } from "@client/core/test-system";
import { dictById } from "@model/data";
import { marked } from "@model/document/fixtures/marked";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, paragraphById } from "@model/document/paragraph";
import type { Marks, RichText } from "@model/document/rich-text";
import { applyTextChange, deletionOf, invertTextChange } from "@model/operations/text/text-change";
import { transformTextOps } from "@model/operations/text/transform-text";
import type { TextChange } from "@model/operations/types";
import { NodeSelection } from "prosemirror-state";
import { afterEach, expect, test, vi } from "vitest";
import type { FieldProps } from "../field-props";
import { paragraphKeyHandler } from "../keys/paragraph-key-handler";
import { mountedEditors } from "../mounted-editors";
import { Portals } from "../portals";
import { documentOf } from "./editor-document";
import { FieldEditor } from "./field-editor";
import {
  beatFieldSelectionHandler,
  commentInputKeyHandler,
  commentTextChangeHandler,
  noteRefKey,
} from "./input-handlers";
import { select } from "./select-in-field";

const contentPath = [":document", ":paragraphs", "p", ":content"];
let edits: TextChange[] = [];
let isRefusing = false;

handle(":change-content", (_, { change, "remote?": isRemote, "writer-at": at }) => {
  if (!isRemote) edits.push(change);
  if (isRefusing) return;
  return {
    "apply-ops": [{ p: contentPath, "change-text": change }],
    "send-commands": [
      isRemote ? { "paragraph-id": "p", command: command(":quill/change-text", change, at) } : null,
    ],
  };
});
handle(":focus/selection-changed", () => undefined);
handle(":spellcheck/suggest", () => undefined);
handle(":set-fields", (_, { to }) => ({ "apply-ops": [{ p: contentPath, set: to }] }));

afterEach(() => {
  for (const editor of mountedEditors) editor.destroy();
  mountedEditors.clear();
  edits = [];
  isRefusing = false;
});

function open(content: RichText, props: Partial<FieldProps> = {}) {
  const commands = openFieldCommands(() => undefined);
  const system = testSystem({
    state: {
      document: { paragraphs: dictById([{ id: "p", kind: ":action", content }]), "paragraph-order": ["p"] },
    },
    run: ["send-commands", "server-events"],
    given: { ":paragraph-command-pub": commands },
  });
  const editor = new FieldEditor(
    document.body.appendChild(document.createElement("div")),
    { content, paragraphId: "p", orderPath: mainOrder, docKind: ":document", ...props },
    system.dispatch,
    new Portals(),
  );
  mountedEditors.add(editor);
  commands.mount("p", undefined, (sent) => editor.run(sent));
  const { view } = editor;
  const stored = () => paragraphById(system.state, "p")!.content!;
  return {
    system,
    view,
    stored,
    run: (sent: Command) => editor.run(sent),
    select: (anchor: number, head = anchor) => view.dispatch(select(view.state.tr, { anchor, head })),
    remote: (change: TextChange) =>
      system.dispatch(event(":change-content", { "paragraph-id": "p", change, "remote?": true })),
    type(text: string) {
      for (const letter of text) editor.type(letter);
    },
    /** As keyboards with suggestions do. */
    typeAtOnce: (text: string) => editor.type(text),
    isInStep: () => view.state.doc.eq(documentOf(view.state.schema, stored())),
    shownWith: (name: string) => [...view.dom.querySelectorAll(`.${name}`)].map((span) => span.textContent),
  };
}

test.each<[string, RichText]>([
  ["a *b c* d", marked("A b c d", [2, 5, { b: true }])],
  ["1 _b_ ~~cd~~!", marked("1 b cd!", [2, 3, { i: true }], [4, 6, { s: true }])],
  ["2*3*4 * 5 * 6 snake_case_", { t: "2*3*4 * 5 * 6 snake_case_" }],
  ["hello. world?  yes... no", { t: "Hello. World?  Yes… no" }],
  ["am 12. und 13. mai 1999. dann", { t: "Am 12. und 13. mai 1999. Dann" }],
  ["sam Jr. brings nails, etc. and waits", { t: "Sam Jr. brings nails, etc. and waits" }],
  [`"it's--ok"`, { t: "“it’s—ok”" }],
  [`"I know"--she paused--"that."`, { t: "“I know”—she paused—“that.”" }],
  [`'tis the '80s, '94, rock 'n' roll`, { t: "’tis the ’80s, ’94, rock ’n’ roll" }],
  [`l'"affaire" des "dogs'"`, { t: "L’“affaire” des “dogs’”" }],
  [`'I don't--' he said`, { t: "‘I don’t—’ he said" }],
  [`"Get 'em"`, { t: "“Get ’em”" }],
  ["--- ----", { t: "--- ----" }],
  ["a) first", { t: "a) first" }],
  ["A) First", { t: "A) First" }],
  [`"_id", "_rev"`, { t: "“_id”, “_rev”" }],
  ["Price (*) and tax (*)", { t: "Price (*) and tax (*)" }],
  [`"_Never_," he said`, marked("“Never,” he said", [1, 6, { i: true }])],
])("typing %s, and a quote over all of it", (typed, expected) => {
  const field = open({ t: "" }, { autoCapitalize: true, smartQuotes: "en" });
  field.type(typed);
  expect(field.stored()).toEqual(expected);
  expect(field.isInStep()).toBe(true);
  field.select(0, expected.t.length);
  field.type('"');
  expect(field.stored().t).toBe("“");
});

test.each([
  ["We got '", "em ", "We got ’em "],
  ["Rock '", "n'", "Rock ’n’"],
])("%s and a suggested %s", (typed, suggested, expected) => {
  const field = open({ t: "" }, { smartQuotes: "en" });
  field.type(typed);
  field.typeAtOnce(suggested);
  expect(field.stored().t).toBe(expected);
  expect(field.isInStep()).toBe(true);
});

// "<" is Backspace, and "+" what a co-writer adds in front.
test.each([
  ["d<đi", "Đi"],
  ["hm. d+<đi", "See! Hm. Đi"],
  ["a<â<ấy", "Ấy"],
  ["Anh. an<<án", "Anh. Án"],
  ["i<Phone", "iPhone"],
  ["a<öl", "aöl"],
])("programs that help to type send Backspace and the right letter: %s", (keys, expected) => {
  const field = open({ t: "" }, { autoCapitalize: true });
  for (const key of keys) {
    const { from } = field.view.state.selection;
    if (key === "+") field.remote([{ p: 0, i: "See! " }]);
    else if (key !== "<") field.type(key);
    else if (pressKey(field, "Backspace")) field.view.dispatch(field.view.state.tr.delete(from - 1, from));
  }
  expect(field.stored().t).toBe(expected);
});

test("a delimiter rule keeps the author of the enclosed text", () => {
  const field = open(marked("*ab", [0, 3, { by: "ann" }]));
  field.select(3);
  field.type("*");
  expect(field.stored()).toEqual(marked("ab", [0, 2, { by: "ann", b: true }]));
});

test("typing over a selection records the marks that the editor doesn't know, and names the author", () => {
  const before = marked("abcde", [0, 2, { by: "ann" }], [2, 5, { comment: "c1" }]);
  const field = open(before, { isTracking: true, authorId: "bob" });
  field.select(1, 3);
  field.type("X");
  expect(field.shownWith("changemark-ins.by-bob")).toEqual(["X"]);
  const [, typedBehind] = transformTextOps(edits[0]!, [{ p: 3, i: "Z" }]);
  expect(applyTextChange(field.stored(), typedBehind).t).toBe("aXZde");
  field.select(3);
  field.type("Y");
  expect(field.stored()).toEqual(
    marked(
      "aXdYe",
      [0, 1, { by: "ann" }],
      [1, 2, { by: "bob" }],
      [2, 3, { comment: "c1" }],
      [3, 4, { comment: "c1", by: "bob" }],
      [4, 5, { comment: "c1" }],
    ),
  );
  expect(applyTextChange(field.stored(), invertTextChange(edits.flat()))).toEqual(before);
});

test("a co-writer's text has exactly its own marks, stands after the caret and never comes back", () => {
  const field = open(marked("ab", [0, 2, { b: true }]));
  field.select(1);
  field.remote([{ p: 1, i: "X", m: { i: true } }]);
  field.remote([{ p: 0, i: "*", m: { footnote: "f" } }]);
  expect(edits).toEqual([]);
  expect(field.isInStep()).toBe(true);
  field.type("Y");
  expect(field.stored().t).toBe("*aYXb");
});

// "*" is a footnote's marker.
test.each([
  ["behind it when the caret went forward", 2, "ab*!cd"],
  ["before it when the caret went back", 3, "ab!*cd"],
] as const)(
  "what is typed or pasted at a marker that an arrow has selected stands %s",
  (_, from, expected) => {
    for (const isPasted of [false, true]) {
      const field = open(marked("ab*cd", [2, 3, { footnote: "f" }]));
      field.select(from);
      const { tr, doc } = field.view.state;
      field.view.dispatch(tr.setSelection(NodeSelection.create(doc, 2)));
      if (isPasted) field.view.pasteText("!");
      else {
        pressKey(field, "!");
        field.type("!");
      }
      expect(field.stored().t).toBe(expected);
    }
  },
);

test("a space behind a citation that begins a paragraph makes no list", () => {
  const sent: string[] = [];
  const place = { "order-path": mainOrder, field: ":content", paragraph: newParagraph(":general") } as const;
  const field = open(marked("*", [0, 1, { footnote: "f" }]), {
    onKey: paragraphKeyHandler(([id]) => sent.push(id), place),
  });
  field.select(1);
  pressKey(field, " ");
  expect(sent).toEqual([]);
});

test.each([
  ["reads on over words of a source", ":source/page", 5, "Trees cool.", [":focus/scroll-by"]],
  ["writes a blank at a caret there", ":source/page", 0, " Trees cool.", []],
  ["replaces words of a note", ":general", 5, "  cool.", []],
] as const)("Space %s", (_, kind, end, expected, asked) => {
  const sent: string[] = [];
  const place = { "order-path": mainOrder, field: ":content", paragraph: newParagraph(kind) } as const;
  const field = open({ t: "Trees cool." }, { onKey: paragraphKeyHandler(([id]) => sent.push(id), place) });
  field.select(0, end);
  if (pressKey(field, " ")) field.type(" ");
  expect([field.stored().t, sent]).toEqual([expected, asked]);
});

test("Enter begins a line also while Option and Shift are still down from the dash before it", () => {
  const sent: string[] = [];
  const place = { "order-path": mainOrder, field: ":content", paragraph: newParagraph(":dialogue") } as const;
  const field = open({ t: "I was—" }, { onKey: paragraphKeyHandler(([id]) => sent.push(id), place) });
  field.select(6);
  pressKey(field, "Enter", { altKey: true, shiftKey: true });
  expect(sent).toEqual([":focus/catch-up", ":insert-next-after"]);
});

const mac = "MacIntel";
const windows = "Win32";

test.each<[string, string, string, KeyboardEventInit, string | undefined]>([
  [mac, "ab^", "ArrowRight", { metaKey: true }, undefined],
  [mac, "^ab", "ArrowLeft", { metaKey: true, shiftKey: true }, undefined],
  [mac, "ab^", "ArrowRight", { altKey: true }, ":focus/move-to-adjacent"],
  [windows, "ab^", "ArrowRight", { ctrlKey: true }, ":focus/move-to-adjacent"],
  [windows, "^ab", "Backspace", { ctrlKey: true }, ":paragraphs/join"],
  [windows, "ab^", "Delete", { ctrlKey: true }, ":paragraphs/join"],
  [windows, "^", "Backspace", { ctrlKey: true }, ":paragraphs/delete"],
  [windows, "a^b", "Backspace", { ctrlKey: true }, undefined],
  [windows, "^ab", "Backspace", { altKey: true }, undefined],
  [mac, "^ab", "Backspace", { altKey: true }, ":paragraphs/join"],
  [mac, "^ab", "Backspace", { metaKey: true }, ":paragraphs/join"],
  [mac, "ab^", "Delete", { altKey: true }, ":paragraphs/join"],
  [mac, "a^b", "Delete", { metaKey: true }, undefined],
])("on %s at %j, %s with %j is %s", (platform, text, key, held, expected) => {
  vi.stubGlobal("navigator", { platform, userAgent: "" });
  const sent: string[] = [];
  const place = { "order-path": mainOrder, field: ":content", paragraph: newParagraph(":action") } as const;
  const field = open(
    { t: text.replace("^", "") },
    { onKey: paragraphKeyHandler(([id]) => sent.push(id), place) },
  );
  field.select(text.indexOf("^"));
  pressKey(field, key, held);
  expect(sent).toEqual(expected ? [expected] : []);
  vi.unstubAllGlobals();
});

test.each([
  ["Lamps glow.", "candles", "Candles glow."],
  ["Lamps glow.", "lights", "lights glow."],
  ["IPhone rings.", "iPhone", "iPhone rings."],
  ["five wait.", "six", "six wait."],
])("a first word typed over in %j begins as it should", (text, typed, expected) => {
  const field = open({ t: text }, { autoCapitalize: true });
  field.select(0, text.indexOf(" "));
  field.type(typed);
  expect(field.stored().t).toBe(expected);
});

test("Delete goes to the end of what a co-writer is writing behind the caret, and later takes their letters", () => {
  const now = vi.spyOn(performance, "now").mockReturnValue(5000);
  const field = open({ t: "ab" });
  const askedForEnd = () => field.system.events().filter(([name]) => name === ":focus/catch-up").length;
  field.select(2);
  field.remote([{ p: 2, i: " cd" }]);
  pressKey(field, "Delete");
  expect(askedForEnd()).toBe(1);
  now.mockReturnValue(9000);
  pressKey(field, "Delete");
  expect(askedForEnd()).toBe(1);
  now.mockRestore();
});

test("a word that comes back before the caret stands before it again", () => {
  const field = open({ t: "The old  waits." });
  field.select(8);
  const change = [{ p: 8, i: "boat" }];
  field.system.dispatch(
    event(":change-content", { "paragraph-id": "p", "remote?": true, "writer-at": ":end", change }),
  );
  field.type("s");
  expect(field.stored().t).toBe("The old boats waits.");
});

test("the field follows a value that changed without a command, and gives up an edit that was refused", () => {
  const field = open({ t: "one two" });
  field.select(7);
  field.system.dispatch(event(":set-fields", { to: { t: "zero one two" } as never }));
  field.type("!");
  expect(field.stored().t).toBe("zero one two!");
  isRefusing = true;
  field.type("?");
  expect(field.view.dom.textContent).toBe("zero one two!");
});

test("a change for a field without an editor doesn't wait for one, which starts from the state", () => {
  const commands = openFieldCommands(() => undefined);
  const got: string[] = [];
  commands.send({ "paragraph-id": "p", command: command(":quill/change-text", [{ p: 0, i: "a" }]) });
  commands.send({ "paragraph-id": "p", command: command(":quill/focus", 1) });
  commands.mount("p", ":content", ([id]) => got.push(id));
  expect(got).toEqual([":quill/focus"]);
});

const link = "https://a.example";
const partlyBold = marked("ab @d", [0, 1, { b: true }], [1, 2, { link }]);

test.each<[string, Command, RichText]>([
  [
    "a style comes unless all of the selection has it",
    command(":quill/toggle-formats", [":b"], { offset: 0, length: 2 }),
    marked("ab @d", [0, 1, { b: true }], [1, 2, { link, b: true }]),
  ],
  [
    "and goes otherwise",
    command(":quill/toggle-formats", [":b"], { anchor: 1, head: 0 }),
    marked("ab @d", [1, 2, { link }]),
  ],
  [
    "a highlight up to the end",
    command(":quill/format", { kind: "highlight", value: "red", offset: 3, length: ":end" }),
    marked("ab @d", [0, 1, { b: true }], [1, 2, { link }], [3, 5, { highlight: "red" }]),
  ],
  [
    "a link goes at the caret",
    command(":quill/link", null, { offset: 2 }),
    marked("ab @d", [0, 1, { b: true }]),
  ],
  [
    "a mention takes the place of its sign",
    command(":pm/insert-mention", { offset: 3, "account-id": "ann" }),
    marked("ab  d", [0, 1, { b: true }], [1, 2, { link }], [3, 4, { mention: "ann" }]),
  ],
])("commands edit as the writer would: %s", (_, sent, expected) => {
  const field = open(partlyBold);
  field.run(sent);
  expect(field.stored()).toEqual(expected);
  expect(field.isInStep()).toBe(true);
  expect(applyTextChange(expected, invertTextChange(edits.flat()))).toEqual(partlyBold);
});

test("a style chosen at the caret outlasts a co-writer's edit", () => {
  const field = open({ t: "ab" });
  field.run(command(":quill/toggle-formats", [":i"], { offset: 2, length: 0 }));
  field.remote([{ p: 0, d: "a" }]);
  field.type("c");
  expect(field.stored()).toEqual(marked("bc", [1, 2, { i: true }]));
});

test("an edit takes the spelling and search marks that it touches, and moves the others", () => {
  const field = open(
    { t: "teh cat szt" },
    {
      decorations: {
        misspellings: [
          [0, 3],
          [8, 11],
        ],
        "search-results": [[[0, 2], false]],
        comments: [[[0, 7], "c1"]],
      },
    },
  );
  field.select(1);
  field.type("x");
  expect([field.shownWith("spelling"), field.shownWith("found")]).toEqual([["szt"], []]);
  expect(field.shownWith("comment-c1").join("")).toBe("txeh cat");
});

test("a link that would run a script is plain text", () => {
  const field = open(
    marked("ab", [0, 1, { link: " java\nscript:alert(1)" }], [1, 2, { link: "a.example/b" }]),
  );
  expect([...field.view.dom.querySelectorAll("a")].map((a) => a.href)).toEqual(["https://a.example/b"]);
});

/** Answers whether the browser is left to do something. */
const pressKey = ({ view }: ReturnType<typeof open>, key: string, init: KeyboardEventInit = {}): boolean =>
  view.dom.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init }));

test.each<[string, string, KeyboardEventInit, object, string[], RichText?]>([
  ["a", "Enter", {}, {}, [], { t: "a\n" }],
  ["a", "Enter", { shiftKey: true }, {}, [], { t: "a\n" }],
  ["a", "Enter", { ctrlKey: true }, {}, ["submit"]],
  ["a", "Enter", {}, { "enter-submits?": true }, ["submit"]],
  ["a", "Enter", { shiftKey: true }, { "enter-submits?": true }, [], { t: "a\n" }],
  ["a—", "Enter", { altKey: true, shiftKey: true }, {}, [], { t: "a—\n" }],
  ["a", "Escape", {}, {}, ["escape"]],
  ["a", "@", { shiftKey: true }, {}, [":comments/start-mention"], { t: "a@" }],
  ["a", "#", { shiftKey: true }, { "no-pickers?": true }, []],
  ["a", "/", {}, {}, []],
  ["a ", "/", {}, {}, [":container-ref/open-picker"], { t: "a /" }],
])("in a comment after %j, %s with %j and %j", (text, key, held, options, expected, changed) => {
  const done: string[] = [];
  let value: RichText | undefined;
  const input = { "input-path": [":comments", "c"], ...options };
  const field = open(
    { t: text },
    {
      docKind: ":comment",
      isMultiline: true,
      onTextChange: commentTextChangeHandler(
        () => undefined,
        (next) => {
          value = next;
        },
      ),
      onKey: commentInputKeyHandler(([id]) => done.push(id), {
        ...input,
        submit: () => done.push("submit"),
        escape: () => done.push("escape"),
      }),
    },
  );
  field.select(text.length);
  pressKey(field, key, held);
  expect([done, value]).toEqual([expected, changed]);
});

test("a tag that comes late leaves its writer behind the words that they have typed on", () => {
  const field = open({ t: "Loud #" }, { docKind: ":comment" });
  field.select(6);
  field.type(" here");
  field.run(command(":pm/insert-tag", { offset: 5, "tag-id": "t" }));
  field.type(", #");
  expect(field.stored().t.slice(6)).toBe(" here, #");
  field.run(command(":pm/insert-tag", { offset: 13, "tag-id": "t" }));
  field.type("!");
  expect(field.stored().t.slice(14)).toBe("!");
  // They may write in another text by then.
  expect(field.view.hasFocus()).toBe(false);
});

test("a new tag comes in place of its label, where that is by then, and nowhere once the comment is sent", () => {
  const field = open({ t: "Loud #Big Sound here" }, { docKind: ":comment" });
  field.select(0);
  field.type("Very ");
  const tag = command(":pm/insert-tag", { offset: 5, "tag-id": "t", label: "Big Sound" });
  field.run(tag);
  expect(field.stored().t).toMatch(/^Very Loud . here$/);
  field.run(tag);
  expect(field.stored().t).toMatch(/^Very Loud . here$/);
});

test.each(["z", "я", "ז"])("Control and %s take back what was typed in a comment", (key) => {
  const field = open({ t: "a" }, { docKind: ":comment", onTextChange: () => undefined });
  field.type("b");
  pressKey(field, key, { ctrlKey: true, code: "KeyZ", keyCode: 90 });
  expect(field.view.state.doc.textContent).toBe("a");
});

test("a field outside the document brings its own words back before Control and z mean anything else", () => {
  vi.useFakeTimers();
  const taken: string[] = [];
  const isElsewhere = (chord: string) => chord === "Mod-Z" && Boolean(taken.push(chord));
  const field = open({ t: "" }, { onTextChange: () => undefined, onKey: (chord) => !isElsewhere(chord) });
  const undone = () => {
    vi.advanceTimersByTime(1000);
    pressKey(field, "z", { ctrlKey: true });
    return field.view.state.doc.textContent;
  };
  field.type("Shorter");
  vi.advanceTimersByTime(1000);
  field.view.dispatch(field.view.state.tr.delete(0, 7));
  expect([undone(), undone(), taken.length, undone(), taken.length]).toEqual(["Shorter", "", 0, "", 1]);
  // What was sent has gone from the field, and isn't taken back in a press of its own.
  field.type("Shorter");
  field.view.dispatch(field.view.state.tr.delete(0, 7).setMeta("addToHistory", false));
  vi.advanceTimersByTime(1000);
  field.type("Longer");
  expect([undone(), taken.length, undone(), taken.length]).toEqual(["", 1, "", 2]);
  vi.useRealTimers();
});

test("lines that are dropped from another window come as if they were pasted there", () => {
  const pasted: unknown[] = [];
  const field = open(
    { t: "One four" },
    {
      onPaste: (_, { state }, { clipboardData }) => {
        pasted.push(state.selection.from, clipboardData?.getData("text/plain"));
        return true;
      },
    },
  );
  vi.spyOn(field.view, "posAtCoords").mockReturnValue({ pos: 4, inside: -1, affinity: 1 });
  const drop = (text: string) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData("text/plain", text);
    const dropped = new Event("drop", { bubbles: true, cancelable: true });
    field.view.dom.dispatchEvent(Object.assign(dropped, { dataTransfer }));
  };
  drop("two\nthree");
  expect([pasted, field.stored().t]).toEqual([[4, "two\nthree"], "One four"]);
  drop("two ");
  expect(field.stored().t).toBe("One two four");
});

test.each<[string, Partial<FieldProps>, string[], string]>([
  ["begins a line in a paragraph", { onPaste: () => true }, ["Enter"], "One"],
  ["stays in a speech beside another", { onPaste: () => true, isMultiline: true }, ["S-Enter"], "One"],
  ["closes no field that Enter closes, such as a footnote", {}, [], "One "],
  ["is one in a card", { isMultiline: true }, [], "One\n"],
])("a new line that is dictated %s", (_, props, expected, text) => {
  const keys: string[] = [];
  const onKey = (chord: string) => {
    keys.push(chord);
    return false;
  };
  const { view, select } = open({ t: "One" }, { ...props, onKey });
  select(3);
  const input = { inputType: "insertText", data: "\n", bubbles: true, cancelable: true };
  expect(view.dom.dispatchEvent(new InputEvent("beforeinput", input))).toBe(false);
  expect([keys, view.state.doc.textContent]).toEqual([expected, text]);
});

test("a beat's field tells of its selection, and a second bracket offers notes to link", () => {
  const sent: AppEvent[] = [];
  const dispatch = (each: AppEvent) => void sent.push(each);
  const field = open(
    { t: "a[" },
    {
      onFocus: beatFieldSelectionHandler(dispatch, ":title", "p", [":document", ":outline", ":beats"]),
      onKey: (chord, _, view) => chord !== "[" || noteRefKey(dispatch, view, "p"),
    },
  );
  field.select(1, 2);
  field.view.dom.focus();
  field.select(1);
  pressKey(field, "[");
  field.select(2);
  pressKey(field, "[");
  expect(sent).toMatchObject([
    [":cards/close-autocompleter"],
    [":focus/selection-changed", { field: ":title", offset: 1, length: 1 }],
    [":cards/open-autocompleter", { offset: 1, "focus-offset": 3 }],
  ]);
});

test("outside the document, too, a rule that is undone doesn't come back with the next undo", () => {
  vi.useFakeTimers();
  const field = open({ t: "" }, { onTextChange: () => {} });
  const after = (key: string, init?: KeyboardEventInit) => {
    pressKey(field, key, init);
    vi.advanceTimersByTime(1000);
    return field.view.dom.innerHTML;
  };
  field.type("*b*");
  vi.advanceTimersByTime(1000);
  expect(after("z", { ctrlKey: true })).toContain("*b*");
  expect(after("z", { ctrlKey: true })).not.toContain("<strong");
  vi.useRealTimers();
});

test("the service's messages wait while a composition is open", () => {
  const field = open({ t: "" });
  field.system.dispatch(event(":richtext/composing", true));
  const change = [{ p: 0, i: "X" }];
  field.system.system[":server-events"].put(
    event(":change-content", { "paragraph-id": "p", change, "remote?": true }),
  );
  field.type("a");
  expect(field.stored().t).toBe("a");
  field.system.dispatch(event(":richtext/composing", false));
  expect(field.view.dom.textContent).toBe("Xa");
});

test("nothing is drawn anew under a composition, or the input method would write its letters once more", async () => {
  const field = open({ t: "Tu viens ?" });
  const [editor] = mountedEditors;
  const compose = (type: string) =>
    field.view.dom.dispatchEvent(new CompositionEvent(type, { bubbles: true }));
  compose("compositionstart");
  editor!.update({ ...editor!.props, decorations: { misspellings: [[3, 8]] } });
  editor!.update({ ...editor!.props });
  expect(field.shownWith("spelling")).toEqual([]);
  compose("compositionend");
  await expect.poll(() => field.shownWith("spelling")).toEqual(["viens"]);
});

test.each([1, 2, 3])(
  "editor and state stay in step through random edits of both (seed %i)",
  (seed) => {
    let next = seed;
    const below = (limit: number) => {
      next = (next * 48271) % 2147483647;
      return next % limit;
    };
    const someMarks: Marks[] = [
      {},
      { b: true },
      { by: "ann", i: true },
      { highlight: "red" },
      { comment: "c" },
    ];
    const field = open({ t: "the quick brown fox" });
    for (let round = 0; round < 150; round++) {
      const before = field.stored();
      const from = below(before.t.length + 1);
      const to = Math.min(before.t.length, from + below(4));
      const m = someMarks[below(someMarks.length)]!;
      edits = [];
      [
        () => field.select(from, to),
        () => field.type("ab *_\n"[below(6)]!),
        () => field.run(command(":quill/toggle-formats", [":b", ":u"])),
        () => field.run(command(":pm/insert-tag", { offset: from, "tag-id": "t" })),
        () => field.remote([{ p: from, i: "xy", m }]),
        () => field.remote([{ p: from, i: "*", m: { ...m, footnote: "f" } }]),
        () => field.remote(deletionOf(before, from, to)),
        () => field.remote([{ p: from, l: to - from, m }]),
      ][below(8)]!();
      expect(field.isInStep(), `round ${round}`).toBe(true);
      if (edits.length > 0)
        expect(applyTextChange(field.stored(), invertTextChange(edits.flat()))).toEqual(before);
    }
    expect(field.system.events().filter(([id]) => id === ":errored" || id === ":track-warning")).toEqual([]);
  },
  30_000,
);
