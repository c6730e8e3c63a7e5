import type { Keyword } from "@model/data";
import { expect, test } from "vitest";
import { newParagraph } from "../new-paragraph";
import { mainOrder } from "../paragraph";
import type { Marks } from "../rich-text";
import type { Autocompleter } from "./autocompleter";
import { type FieldView, type KeyContext, paragraphKey } from "./paragraph-keys";

/** A field whose text holds "^" at the caret, or at both ends of the selection. */
function field(shown: string, marksAtCaret: Marks = {}): FieldView {
  let text = shown.replaceAll("^", "");
  const start = shown.indexOf("^");
  let selection = { offset: start, length: Math.max(0, shown.lastIndexOf("^") - 1 - start) };
  return {
    get text() {
      return text;
    },
    get selection() {
      return selection;
    },
    marksAtCaret,
    insertText(inserted) {
      const { offset, length } = selection;
      text = text.slice(0, offset) + inserted + text.slice(offset + length);
      selection = { offset: offset + inserted.length, length: 0 };
    },
    replaceText(replacement) {
      text = replacement;
      selection = { offset: text.length, length: 0 };
    },
  };
}

type Setup = Partial<KeyContext> & {
  readonly suggestions?: readonly string[];
  readonly query?: string;
  readonly hasArrived?: boolean;
};

/** What the key leaves in the field, and what it asks for: the event and the payload that tells it apart. */
function press(
  key: string,
  kind: Keyword,
  shown: string,
  { suggestions, query = "", hasArrived, ...setup }: Setup = {},
) {
  const events: string[] = [];
  const view = setup.view ?? field(shown);
  const autocompleter: Autocompleter | undefined = suggestions && {
    suggestions,
    query,
    "arrived?": hasArrived,
  };
  const goesOn = paragraphKey(key, {
    "order-path": mainOrder,
    field: ":content",
    paragraph: { ...newParagraph(kind), autocompleter },
    view,
    send: (id, payload) => {
      if (id === ":focus/catch-up") return;
      const told = payload as Record<string, unknown>;
      const detail = told.kind ?? told.offset ?? told.direction ?? told["completed-cue"] ?? told.field;
      events.push(
        id === ":focus/set" ? `${id} ${told.field} ${told.offset}` : `${id} ${detail ?? ""}`.trim(),
      );
    },
    ...setup,
  });
  const { offset } = view.selection;
  const text = `${view.text.slice(0, offset)}^${view.text.slice(offset)}`;
  return [
    goesOn ? "typed" : "handled",
    text,
    ...events.filter((event) => !event.startsWith(":autocompleter")),
  ];
}

const kind = ":paragraphs/set-kind";

test.each<[string, string, Keyword, string, string[], Setup?]>([
  ["Enter", "at the end", ":action", "ab^", ["ab^", ":insert-next-after :content"]],
  [":", "after CUT TO", ":action", "CUT TO^", ["CUT TO^", ":change-to-transition 6"]],
  [":", "after cut to", ":action", "cut to^", ["cut to^", ":change-to-transition 6"]],
  [":", "after a kind of cut", ":action", "smash cut to^", ["smash cut to^", ":change-to-transition 12"]],
  [
    ":",
    "after a speech, where Enter makes a cue",
    ":character",
    "cut to^",
    ["cut to^", ":change-to-transition 6"],
  ],
  [":", "after FADE IN in a heading", ":scene", "FADE IN^", ["FADE IN^", ":change-to-transition 7"]],
  [".", "after Fade out", ":action", "Fade out^", ["Fade out^", ":change-to-transition 8"]],
  ["Enter", "before spaces only", ":action", "ab^ ", ["ab^ ", ":insert-next-after :content"]],
  ["Enter", "at the start", ":action", "^ab", ["^ab", ":insert-same-before :content"]],
  ["Enter", "in the middle", ":action", "a^b", ["a^b", ":split-paragraph-at 1"]],
  ["Enter", "over a selection", ":action", "a^bc^d", ["a^d", ":split-paragraph-at 1"]],
  ["Enter", "in an empty line", ":action", "^", ["^", ":element-mode/activate"]],
  [
    "Enter",
    "with a completion",
    ":character",
    "ma^",
    ["mara^", ":insert-next-after MARA"],
    { suggestions: ["MARA"], query: "ma" },
  ],
  [
    "Enter",
    "at a finished text",
    ":scene",
    "INT. BAR^",
    ["INT. BAR^", ":insert-next-after :content"],
    { suggestions: ["BAR, LATER"], query: "BAR", hasArrived: true },
  ],
  ["Enter", "before the bracket", ":parens", "(a^)", ["(a^)", ":insert-next-after"]],
  ["S-Enter", "behind the bracket", ":parens", "(a)^", ["(a)^", ":insert-next-after"]],
  ["S-Enter", "behind a bracket", ":character", "A (V.O.)^", ["A (V.O.)^", ":insert-next-after :content"]],
  ["S-Enter", "behind a bracket", ":scene", "A (1986)^", ["A (1986)^", ":insert-next-after :content"]],
  ["S-Enter", "keeps the kind", ":action", "ab^", ["ab^", ":insert-kind-after :action"]],
  ["S-Enter", "in speech", ":dialogue", "ab^", ["ab^", ":insert-kind-after :dialogue"]],
  ["Enter", "in an empty item", ":list", "^", ["^", `${kind} :general`]],
  [
    "Enter",
    "at the name of a block",
    ":heading-2",
    "^",
    ["Weeds^", ":insert-next-after"],
    { "shown-name": "Weeds" },
  ],
  ["Tab", "at the name of a block", ":heading-2", "^", ["Weeds^"], { "shown-name": "Weeds" }],
  ["Enter", "in an empty text", ":general", "^", ["^", ":insert-next-after"]],
  ["Mod-Enter", "at the end", ":action", "ab^", ["ab^", ":insert-next-after :content"]],
  ["Mod-Enter", "at the start", ":action", "^ab", ["^ab", ":paragraphs/page-break"]],
  ["Tab", "in an empty line", ":action", "^", ["^", `${kind} :character`]],
  ["Tab", "in an empty cue", ":character", "^", ["^", `${kind} :action`], { suggestions: ["MARA"] }],
  [
    "Tab",
    "after a name",
    ":character",
    "MARA^",
    ["MARA^", ":insert-kind-after :parens"],
    { suggestions: ["MARA"], query: "mara" },
  ],
  ["Tab", "with a completion", ":character", "MA^", ["MARA^"], { suggestions: ["MARA"], query: "MA" }],
  ["Tab", "in a heading", ":scene", "INT. HOUSE^", ["INT. HOUSE - ^"]],
  ["Tab", "after a space", ":scene", "INT. HOUSE ^", ["INT. HOUSE - ^"]],
  ["Tab", "after a dash", ":scene", "INT. HOUSE - ^", ["INT. HOUSE - ^"]],
  ["Tab", "in a list", ":list", "a^", ["a^", ":set-fields"]],
  ["Tab", "in speech", ":dialogue", "ab^c", ["ab^c", ":paragraph/tabbed-dialogue 2"]],
  ["(", "behind a sentence", ":dialogue", "ab. ^", ["ab. ^", ":insert-kind-after :parens"]],
  ["Space", "behind the bracket", ":parens", "(beat)^", ["(beat)^", ":insert-next-after"]],
  ["S-Space", "behind the bracket", ":parens", "(beat)^", ["(beat)^", ":insert-next-after"]],
  ["*", "between scenes", ":list", "* ^", ["* * *^", `${kind} :general`], { "list-order": 1 }],
  ["#", "between scenes", ":heading-1", "# ^", ["# # #^", `${kind} :general`]],
  [
    "Enter",
    "behind stars in a list",
    ":list",
    "* * *^",
    ["* * *^", ":insert-next-after"],
    { "list-order": 2 },
  ],
  [
    "Enter",
    "behind stars below a list",
    ":list",
    "* *^",
    ["* * *^", `${kind} :general`, ":insert-next-after"],
    { "list-order": 2 },
  ],
  ["Space", "behind brackets in brackets", ":parens", "(to (x) y)^", ["(to (x) y)^", ":insert-next-after"]],
  ["Enter", "behind stars in a quotation", ":quote", "* *^", ["* *^", ":insert-next-after"]],
  ["Backspace", "behind the bracket", ":parens", "(^a)", ["(^a)", `${kind} :dialogue`]],
  ["Backspace", "in empty brackets", ":parens", "(^)", ["(^)", ":paragraphs/delete :up"]],
  ["Backspace", "at the start", ":action", "^ab", ["^ab", ":paragraphs/join :up"]],
  ["S-Backspace", "at the start", ":action", "^ab", ["^ab", ":paragraphs/join :up"]],
  ["Delete", "at the end", ":action", "ab^", ["ab^", ":paragraphs/join :down"]],
  ["Backspace", "in an empty heading", ":heading-1", "^", ["^", `${kind} :general`]],
  ["Space", "after a marker in a cue", ":character", "EXT.^", ["ext. ^", `${kind} :scene`]],
  ["Space", "after both markers", ":action", "int./ext.^", ["int./ext. ^", `${kind} :scene`]],
  ["Space", "after a sign at the start", ":general", "##^Rivers", ["## ^Rivers", `${kind} :heading-2`]],
  ["S-Space", "after a sign at the start", ":general", "*^", ["* ^", `${kind} :list`]],
  ["Space", "after a marker", ":action", "Ext.^", ["ext. ^", `${kind} :scene`]],
])("%s %s of %s", (key, _, paragraphKind, shown, expected, setup) => {
  expect(press(key, paragraphKind, shown, setup)).toEqual(["handled", ...expected]);
});

test.each<[string, Keyword, string]>([
  ["Space", ":action", "Exterior^"],
  ["Space", ":general", "In # ^"],
  ["Space", ":heading-1", "#^"],
  ["(", ":dialogue", "a^b"],
  ["(", ":dialogue", "dog^"],
  ["*", ":list", "* ^"],
  ["-", ":list", "* ^"],
  [":", ":action", "I drove to^"],
  ["Backspace", ":action", "a^b"],
  ["Backspace", ":parens", "(ab^)"],
  ["Backspace", ":action", "^ab^"],
  ["X", ":scene", "^"],
])("%s is typed in %s %s", (key, paragraphKind, shown) => {
  expect(press(key, paragraphKind, shown)).toHaveLength(2);
  expect(press(key, paragraphKind, shown)[0]).toBe("typed");
});

test("a bracket opens a parenthetical below a word that a co-writer is still writing", () => {
  const given = field("We sail.^ Rain fa");
  let { selection } = given;
  const view: FieldView = {
    ...given,
    get selection() {
      return selection;
    },
  };
  const sent: string[] = [];
  const send: KeyContext["send"] = (id) => {
    sent.push(id);
    if (id === ":focus/catch-up") selection = { offset: view.text.length, length: 0 };
  };
  const paragraph = newParagraph(":dialogue");
  paragraphKey("(", { "order-path": mainOrder, field: ":content", paragraph, view, send });
  expect(sent).toEqual([":focus/catch-up", ":insert-kind-after"]);
});

test("Enter and Backspace walk through two speeches side by side", () => {
  const walk = (key: string, shown: string) =>
    ([":character", ":content", ":right-character", ":right-content"] as const).map(
      (place) => press(key, ":dual", shown, { field: place })[2],
    );
  expect(walk("Enter", "ab^")).toEqual([
    ":focus/set :content 0",
    ":focus/set :right-character 0",
    ":focus/set :right-content 0",
    ":insert-next-after",
  ]);
  expect(walk("Backspace", "^ab")).toEqual([
    ":dual/maybe-remove",
    ":focus/set :character :end",
    ":focus/set :content :end",
    ":focus/set :right-character :end",
  ]);
  expect(() => press("Enter", ":dual", "^", { field: ":title" })).toThrow("No matching clause: :title");
});

test.each([
  [":action", ":content", ["Enter", "S-Enter", "Mod-Enter"]],
  [":parens", ":content", ["Enter"]],
  [":dual", ":right-content", ["Enter"]],
] as const)("alternates and the merge view of %s stay whole", (kind, place, keys) => {
  const alternate = { paragraph: { ...newParagraph(kind), "alt?": true } };
  for (const setup of [alternate, { "merge-view?": true }])
    for (const key of keys) expect(press(key, kind, "a^b", { ...setup, field: place })).toHaveLength(2);
});

test("the page break key opens what is under the caret", () => {
  const open = (marks: Marks) => press("Mod-Enter", ":general", "", { view: field("a^b", marks) })[2];
  expect(open({ link: "https://a.example" })).toBe(":open-link");
  expect(open({ footnote: "f" })).toBe(":notes/select");
  expect(open({ "paragraph-link": "p" })).toBe(":notes/open-note-or-card-note");
});
