// Whatever is done to a line and taken back by hand: what belongs to it is still there, since its words are.
import { expect, test, vi } from "vitest";
import "@client/clipboard/copy";
import "@client/clipboard/paste";
import { type AppEvent, type Events, event } from "@client/core/loop/events";
import "@client/core/records/remote-data";
import { applyToState } from "@client/core/state/app-state";
import { testSystem } from "@client/core/test-system";
import "@client/editing/focus/focus-events";
import { writeWithoutEditor } from "@client/editing/focus/without-editor";
import "@client/editing/paragraphs/insert-events";
import "@client/editing/paragraphs/kind-events";
import "@client/editing/paragraphs/operation-events";
import { remoteOpEvents } from "@client/sync/remote-events";
import "@client/sync/undo";
import "@client/ui/interface-state";
import "@features/outline/board/board-events";
import "@features/outline/elements/rename-together";
import "@features/production/pages/number-events";
import { dict, dictById, getIn, type Keyword } from "@model/data";
import { revertParagraphs } from "@model/diff/revert";
import {
  childOrder,
  type Document,
  mainOrder,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { transformOpLists } from "@model/operations/transform";
import { actsOf } from "@model/outline/outline";
import "./delete-selection";
import "./select-events";
import "./stash-item-events";

vi.useFakeTimers();
vi.stubGlobal("navigator", { platform: "", userAgent: "" });

type Kinds = {
  readonly app: string;
  readonly heading: Keyword;
  readonly plain: Keyword;
  readonly line: Keyword;
};

const kestrane: Kinds = { app: "kestranepro", heading: ":scene", plain: ":action", line: ":dialogue" };
const plumetta: Kinds = { app: "plumetta", heading: ":heading-1", plain: ":general", line: ":list-check" };

/** "^" is a heading, "-" a line of another kind, and all of them but "_" have what a line can have. */
function editor({ app, heading, plain, line }: Kinds, script: readonly string[]) {
  const paragraphs = script.map((text, index): Paragraph => {
    const id = `p${index}` as ParagraphId;
    const t = text.replace(/^[\^_-]+/, "");
    const kind = text.startsWith("^") ? heading : text.startsWith("-") ? line : plain;
    const own = {
      ...(kind === heading && { "beat-id": `beat${index}`, synopsis: `about ${t}` }),
      ...(kind === line && { "checked?": true }),
      ...(t && { translations: dict([["fr", { t: `fr ${t}` }]]) }),
    };
    const tagged = { start: 0, end: 2, marks: { "production-tagging": "tag" } };
    const content = { t, ...(t && { ms: [tagged] }) };
    return { id, kind, content, ...(!text.includes("_") && own) };
  });
  const beats = paragraphs.flatMap(({ "beat-id": id, content }) =>
    id ? [{ id, kind: ":outline/beat", title: { t: content!.t } } as const] : [],
  );
  const document = {
    paragraphs: dictById<Paragraph>([...paragraphs, ...beats]),
    "paragraph-order": paragraphs.map(({ id }) => id),
    outline: { beats: beats.map(({ id }) => id) },
  };
  const system = testSystem({ state: { document, topic: [":drafts", "draft"], "env-info": { app } } });
  const idOf = (index: number) => paragraphs[index]!.id;
  const at = (index: number, offset: number | ":end") => {
    const place = { "paragraph-id": idOf(index), "order-path": mainOrder, offset };
    system.dispatch(event(":selection/clear"));
    system.dispatch(event(":focus/set", place));
  };
  const press = (...keys: readonly string[]) => {
    for (const key of keys) writeWithoutEditor(system.system, { key } as KeyboardEvent, undefined);
  };
  const select = (from: number, to: number, end: number, offset = 0) => {
    const place = { "order-path": mainOrder };
    system.dispatch(event(":selection/start", { ...place, "anchor-id": idOf(from), offset }));
    system.dispatch(event(":selection/extend", { ...place, "focus-id": idOf(to), offset: end }));
    system.dispatch(event(":selection/end"));
  };
  const copy = (cuts: boolean) => system.dispatch(event(":clipboard/copy-paragraphs", { "cut?": cuts }));
  const pasteAt = (index: number, offset: number) => {
    const { text } = system.state.edit!.clipboard!;
    const place = { "paragraph-id": idOf(index), "order-path": mainOrder, selection: { offset, length: 0 } };
    system.dispatch(event(":paste", { text: text!, ...place }));
  };
  const pasteOver = (text = system.state.edit!.clipboard!.text!) =>
    system.dispatch(event(":paste", { text, "document-paste?": true }));
  const lines = () => orderParagraphs(system.state);
  return { system, paragraphs, at, press, select, copy, pasteAt, pasteOver, lines };
}

type Editor = ReturnType<typeof editor>;

const TARGET = 2;
const BELOW = "Waves roll on.";

const keysAt =
  (offset: number | ":end", ...keys: readonly string[]) =>
  ({ at, press }: Editor) => {
    at(TARGET, offset);
    press(...keys);
  };

/** What is done to the line and taken back by hand, or leaves it as it is. */
const edits: readonly (readonly [string, (editor: Editor) => void])[] = [
  ["Enter before it, and Backspace", keysAt(0, "Enter", "Backspace")],
  ["Enter in it, and Backspace", keysAt(2, "Enter", "Backspace")],
  ["Backspace before it, and Enter", keysAt(0, "Backspace", "Enter")],
  ["Delete behind it, and Enter", keysAt(":end", "Delete", "Enter")],
  ["Backspace before it, a letter and Enter", keysAt(0, "Backspace", "x", "Enter")],
  ["another line typed in front of it", keysAt(0, "N", "e", "w", "Enter")],
  ["the same, taken back and typed again", keysAt(0, "N", "Enter", "Backspace", "e", "w", "Enter")],
  ["the same, taken back twice", keysAt(0, "N", "Enter", "Backspace", "Enter", "Backspace", "Enter")],
  ["the same, taken back letter by letter", keysAt(0, "N", "Enter", "Backspace", "Backspace")],
  [
    "deleting from the middle of a line to its start, and Enter",
    (at) => {
      at.select(0, TARGET, 0, 2);
      at.system.dispatch(event(":selection/delete"));
      at.press("Enter");
    },
  ],
  [
    "cutting it with a part of the next one, and pasting",
    ({ select, copy, pasteAt }) => {
      select(TARGET, TARGET + 1, BELOW.length - 1);
      copy(true);
      pasteAt(0, 2);
    },
  ],
  [
    "cutting and pasting it twice, then with the ends of its neighbours",
    ({ select, copy, pasteAt }) => {
      select(TARGET, TARGET + 1, BELOW.length);
      copy(true);
      pasteAt(0, "Top.".length);
      select(0, TARGET + 1, 5, 2);
      copy(true);
      pasteAt(0, 2);
    },
  ],
  [
    "pasting a copy over it",
    ({ select, copy, pasteOver }) => {
      select(TARGET, TARGET + 1, BELOW.length);
      copy(false);
      pasteOver();
    },
  ],
];

/** A translation that was begun stays behind without words, which nobody can see. */
const seen = (lines: readonly Paragraph[]) =>
  JSON.stringify(lines).replaceAll(`,"translations":{"map":{"fr":{"t":""}}}`, "");

const neighbours = ["Rain.", "^INT. HALL", "-Late.", "_", "^_", "-_", "^"];
const cells = [kestrane, plumetta].flatMap((kinds) =>
  ["^EXT. PIER", "Lamps.", "-Twice a day."].flatMap((line) =>
    neighbours.flatMap((above) => edits.map(([name, edit]) => ({ kinds, line, above, name, edit }))),
  ),
);

test("a line keeps what belongs to it, and undo brings all back", () => {
  const lost = cells.flatMap(({ kinds, line, above, name, edit }) => {
    const at = editor(kinds, ["Top.", above, line, BELOW, "End."]);
    edit(at);
    const own = at.paragraphs[TARGET]!;
    const found = at.lines().filter(({ content }) => content?.t === own.content?.t);
    const where = `${kinds.app}: ${name}, ${line} below ${above || "nothing"}`;
    // An item below other words loses its sign before it would join them.
    const losesSign = name.startsWith("Backspace") && own.kind === ":list-check" && /[a-z]/i.test(above);
    const expected = losesSign ? { ...own, kind: kinds.plain } : own;
    const isKept = JSON.stringify(found) === JSON.stringify([expected]);
    while (at.system.state.edit?.history?.undos?.length) at.system.dispatch(event(":undo"));
    const isBack = seen(at.lines()) === seen(at.paragraphs);
    return [...(isKept ? [] : [where]), ...(isBack ? [] : [`undone: ${where}`])];
  });
  expect(lost).toEqual([]);
});

test.each<readonly [string, readonly string[], readonly string[], string]>([
  ["first loses its sign", ["Milk", "-Bread"], ["Backspace"], "Milk|Bread"],
  ["then its line", ["Milk", "-Bread"], ["Backspace", "Backspace"], "MilkBread"],
  ["goes up at once into an empty line", ["_", "-Bread"], ["Backspace"], "-Bread"],
  ["joins again what Enter has parted", ["Milk", "-Bread"], ["B", "Enter", "Backspace"], "Milk|-BBread"],
  ["loses it in the first line, too", ["-Bread"], ["Backspace"], "Bread"],
])("an item with the caret before it %s", (_, script, keys, expected) => {
  const { at, press, lines } = editor(plumetta, script);
  at(script.length - 1, 0);
  press(...keys);
  const shown = lines().map(({ kind, content }) => `${kind === plumetta.line ? "-" : ""}${content?.t}`);
  expect(shown.join("|")).toBe(expected);
});

test("an item loses its sign also below one that was just typed", () => {
  const { at, press, lines, paragraphs } = editor(plumetta, ["-Milk", "-Bread"]);
  at(0, ":end");
  press("Enter", "Y");
  at(1, 0);
  press("Backspace");
  expect(lines().map(({ content }) => content?.t)).toEqual(["Milk", "Y", "Bread"]);
  expect(lines().at(-1)).toMatchObject({ id: paragraphs[1]!.id, kind: plumetta.plain });
});

const SCENES = ["^INT. HALL", "Rain.", "^EXT. PIER", BELOW, "^_INT. BOAT", "Rows."];
const PLANNED = SCENES.with(TARGET, "^");
const beatsAfter = (kinds: Kinds, edit: (editor: Editor) => void, scenes: readonly string[]) => {
  const at = editor(kinds, scenes);
  edit(at);
  return at.lines().map(({ kind, content, "beat-id": beat }) => {
    const text = `${kind === kinds.heading ? "^" : ""}${content?.t}`;
    return beat ? `${text} (${beat})` : text;
  });
};
/** As the keys do where all words of one line are selected. */
const cutLine = ({ system, lines }: Editor, index = TARGET) => {
  const line = lines()[index]!;
  const cut = { paragraphs: [line], "cut?": true, "full-paragraph-id": line.id };
  system.dispatch(event(":clipboard/copy-paragraphs", cut));
};
const stashLine = ({ system, at, lines }: Editor) => {
  at(TARGET, 0);
  const { id, content } = lines()[TARGET]!;
  const selection = { "paragraph-id": id, "order-path": mainOrder, offset: 0, length: content!.t.length };
  system.dispatch(event(":focus/set", selection));
  system.dispatch(event(":stash/selection"));
};
/** As Shift+Down and Backspace do. */
const deleteHeading = ({ system, select }: Editor) => {
  select(TARGET, TARGET + 1, 0);
  system.dispatch(event(":selection/delete"));
};
const writeHeading = ({ system, at, press }: Editor, words: string) => {
  at(TARGET - 1, ":end");
  press("Enter");
  system.dispatch(event(":paragraphs/set-kind-num", { "use-focus?": true, "kind-num": 1 }));
  press(...words);
};
const whole = ({ select }: Editor) => select(TARGET, TARGET + 1, BELOW.length);
const returning = ({ system }: Editor) =>
  system.dispatch(event(":stash/return-to-script", { "stash-id": system.state.document!.stash![0]! }));
const stashAndReturn = (at: Editor) => {
  at.system.dispatch(event(":stash/selection"));
  returning(at);
};
const nameActs = ({ system }: Editor, names: Readonly<Record<string, string>>) => {
  for (const [id, name] of Object.entries(names)) {
    const [from, to] = [null, name].map((each) => dict<Field, unknown>([[":act-name", each]]));
    system.dispatch(event(":set-fields", { "paragraph-id": id as ParagraphId, from, to }));
  }
};
/** "One: beat0 | Two: beat3 beat6" */
const actsNow = ({ system }: Editor) =>
  actsOf(system.state)
    .map((beats) => `${paragraphById(system.state, beats[0])?.["act-name"] ?? ""}: ${beats.join(" ")}`)
    .join(" | ");

test.each<readonly [string, (editor: Editor) => void, readonly string[], scenes: readonly string[]]>([
  [
    "stays with a heading that is typed over",
    (at) => {
      at.select(TARGET, TARGET + 1, 0);
      at.system.dispatch(event(":selection/delete", { typed: "X" }));
      at.press("Y");
    },
    ["^XY (beat2)", BELOW, "^INT. BOAT"],
    SCENES,
  ],
  [
    "comes back with its heading out of the stash",
    (at) => {
      at.select(TARGET, TARGET + 1, 0);
      stashAndReturn(at);
    },
    ["^EXT. PIER (beat2)", BELOW, "^INT. BOAT"],
    SCENES,
  ],
  [
    "comes back with its whole scene out of the stash",
    (at) => {
      whole(at);
      stashAndReturn(at);
    },
    ["^EXT. PIER (beat2)", BELOW, "^INT. BOAT"],
    SCENES,
  ],
  [
    "stays with its line when that is pasted over the one that got the card meanwhile",
    (at) => {
      at.select(TARGET - 1, TARGET, "EXT. PIER".length);
      at.copy(true);
      const selection = { offset: 0, length: BELOW.length };
      const place = { "paragraph-id": at.paragraphs[TARGET + 1]!.id, "order-path": mainOrder, selection };
      at.system.dispatch(event(":paste", { text: at.system.state.edit!.clipboard!.text!, ...place }));
    },
    ["^EXT. PIER (beat2)", "^INT. BOAT"],
    SCENES,
  ],
  [
    "goes with a scene that is pasted away, and not to the text of the next one",
    (at) => {
      const { kind, content } = at.paragraphs[TARGET + 2]!;
      at.select(TARGET, TARGET + 2, "INT. BOAT".length);
      const replacement = [{ id: "new" as ParagraphId, kind, content }];
      at.system.dispatch(event(":selection/delete", { replacement }));
    },
    ["^INT. BOAT"],
    SCENES,
  ],
  [
    "passes to the line below when the words of its heading are cut",
    cutLine,
    [`${BELOW} (beat2)`, "^INT. BOAT"],
    SCENES,
  ],
  [
    "comes back with the words of its heading",
    (at) => {
      cutLine(at);
      at.pasteAt(TARGET + 1, 0);
    },
    ["^EXT. PIER (beat2)", BELOW, "^INT. BOAT"],
    SCENES,
  ],
  [
    "passes to the line below when the words of its heading are stashed",
    stashLine,
    [`${BELOW} (beat2)`, "^INT. BOAT"],
    SCENES,
  ],
  [
    "comes back out of the stash with the words of its heading",
    (at) => {
      stashLine(at);
      at.system.dispatch(
        event(":stash/return-to-script", { "stash-id": at.system.state.document!.stash![0]! }),
      );
    },
    ["^EXT. PIER (beat2)", BELOW, "^INT. BOAT"],
    SCENES,
  ],
  [
    "stays with the line for which it was chosen when a heading is made above",
    (at) => {
      const [from, to] = [null, "beat2"].map((beat) => dict<Field, unknown>([[":beat-id", beat]]));
      at.system.dispatch(event(":set-fields", { "paragraph-id": at.paragraphs[TARGET + 1]!.id, from, to }));
      at.at(TARGET, 0);
      at.system.dispatch(event(":paragraphs/set-kind-num", { "use-focus?": true, "kind-num": 1 }));
    },
    ["^Gulls.", `${BELOW} (beat2)`, "^INT. BOAT"],
    SCENES.with(TARGET, "Gulls."),
  ],
  [
    "stays with its planned scene, which gets the words below it as a heading",
    (at) => {
      at.at(TARGET + 1, 0);
      at.press("Backspace");
    },
    [`^${BELOW} (beat2)`, "^INT. BOAT"],
    PLANNED,
  ],
  [
    "stays with its planned scene when the line above is cut and pasted right there",
    (at) => {
      at.select(TARGET - 1, TARGET, 0);
      at.copy(true);
      at.pasteAt(TARGET, 0);
    },
    ["^ (beat2)", BELOW, "^INT. BOAT"],
    PLANNED,
  ],
  [
    "stays with its planned scene when the lines below are cut and pasted right there",
    (at) => {
      at.select(TARGET + 1, TARGET + 2, "INT. BOAT".length);
      at.copy(true);
      at.pasteAt(TARGET, 0);
    },
    ["^ (beat2)", BELOW, "^INT. BOAT"],
    PLANNED,
  ],
  [
    "stays with its planned scene when another one is pasted there",
    (at) => {
      at.select(TARGET + 2, TARGET + 3, 0);
      at.copy(true);
      at.pasteAt(TARGET, 0);
    },
    ["^ (beat2)", "^INT. BOAT (beat4)", BELOW],
    PLANNED.with(TARGET + 2, "^INT. BOAT"),
  ],
  [
    "stays with its planned scene when Enter parts the words from that, where writing goes on",
    (at) => {
      at.at(TARGET + 1, 0);
      at.press("Backspace", "Enter", "X");
    },
    ["^ (beat2)", `X${BELOW}`, "^INT. BOAT"],
    PLANNED,
  ],
  [
    "stays with the line that got it when its planned scene was deleted, and Enter doesn't bring that back",
    (at) => {
      const line = { "paragraph-id": at.paragraphs[TARGET]!.id, "order-path": mainOrder };
      at.system.dispatch(event(":paragraphs/delete", { ...line, direction: ":down", "remove-beat?": true }));
      at.at(TARGET + 1, 0);
      at.press("Enter");
    },
    ["", `${BELOW} (beat2)`, "^INT. BOAT"],
    PLANNED,
  ],
  [
    "goes to the heading that was typed above its own, when that is deleted as a line",
    (at) => {
      at.at(TARGET, 0);
      at.press(..."ATTIC", "Enter");
      deleteHeading(at);
    },
    ["^ATTIC (beat2)", BELOW, "^INT. BOAT"],
    SCENES,
  ],
  [
    "goes to the heading that was typed above its own, when that is deleted letter by letter",
    (at) => {
      at.at(TARGET, 0);
      at.press(..."ATTIC", "Enter");
      at.at(TARGET, ":end");
      at.press(...Array.from("EXT. PIER", () => "Backspace"));
      while (at.lines().length > SCENES.length) at.press("Backspace");
    },
    ["^ATTIC (beat2)", BELOW, "^INT. BOAT"],
    SCENES,
  ],
  [
    "goes to the heading that is written in the place of its own, which was deleted as a line",
    (at) => {
      deleteHeading(at);
      writeHeading(at, "ATTIC");
    },
    ["^ATTIC (beat2)", BELOW, "^INT. BOAT"],
    SCENES,
  ],
  [
    "goes to no new scene in the place of its own, of which nothing was left",
    (at) => {
      deleteHeading(at);
      writeHeading(at, "ATTIC");
    },
    ["^ATTIC", `^${BELOW} (beat3)`, "^INT. BOAT"],
    SCENES.with(TARGET + 1, `^${BELOW}`),
  ],
])("a card %s", (_, edit, expected, scenes) => {
  for (const kinds of [kestrane, plumetta])
    expect(beatsAfter(kinds, edit, scenes)).toEqual(["^INT. HALL (beat0)", "Rain.", ...expected, "Rows."]);
});

test.each([
  ["above", ["Rain.", "Wind.", "^", "Rows."], [0, 1, 2]],
  ["below", ["^", "Rain.", "Wind.", "Rows."], [1, 2, 0]],
] as const)(
  "lines that are cut %s a planned scene at the top come back there",
  (_, script, [from, to, at]) => {
    const { paragraphs, select, copy, pasteAt, lines } = editor(kestrane, script);
    select(from, to, "Wind.".length);
    copy(true);
    pasteAt(at, 0);
    expect(lines()).toEqual(paragraphs);
  },
);

test("a card comes back with its planned scene, up to which was cut", () => {
  const { select, copy, pasteAt, lines } = editor(kestrane, PLANNED);
  select(0, TARGET, 0, 4);
  copy(true);
  pasteAt(0, 4);
  const found = lines().flatMap(({ content, "beat-id": beat }) => (beat ? [[content?.t, beat]] : []));
  expect(found).toEqual([
    ["INT.", "beat0"],
    ["", "beat2"],
  ]);
});

test.each<readonly [string, (editor: Editor) => void]>([
  [
    "letter by letter",
    (at) => {
      at.at(TARGET, ":end");
      at.press(...Array.from("EXT. PIER", () => "Backspace"));
      while (at.lines().length > 4) at.press("Backspace");
    },
  ],
  ["as a line", deleteHeading],
])("a heading that is deleted %s and written anew is the same one", (_, deleting) => {
  for (const kinds of [kestrane, plumetta])
    for (const above of ["Rain.", "^INT. HALL", "-Late."]) {
      const at = editor(kinds, ["Top.", above, "^EXT. PIER", BELOW, "End."]);
      deleting(at);
      writeHeading(at, "NEW");
      const { id, "beat-id": beat, ...heading } = at.paragraphs[TARGET]!;
      const same = { id, "beat-id": beat, content: { t: "NEW" } };
      const synopsis = getIn(heading, [":synopsis"]);
      expect(at.lines()[TARGET]).toMatchObject(kinds === kestrane ? { ...same, synopsis } : same);
      expect(at.lines()).toHaveLength(5);
    }
});

const own = [5, "about EXT. PIER", "beat2"];
test.each<readonly [string, string, readonly Keyword[], readonly unknown[]]>([
  ["stays away from a line of action", "Rain.", [], ["NEW", ":action"]],
  ["comes back with it", "Rain.", [":scene"], ["NEW", ":scene", ...own]],
  ["comes back below a transition", "-CUT TO:", [], ["NEW", ":scene", ...own]],
])("what belongs to a heading that is deleted letter by letter %s", (_, above, kinds, expected) => {
  const at = editor({ ...kestrane, line: ":transition" }, SCENES.with(TARGET - 1, above));
  const [from, to] = [null, { base: 5 }].map((number) => dict<Field, unknown>([[":scene-number", number]]));
  at.system.dispatch(event(":set-fields", { "paragraph-id": "p2" as ParagraphId, from, to }));
  at.at(TARGET, ":end");
  at.press(...Array.from("EXT. PIER", () => "Backspace"), "Backspace", "Enter", "N");
  for (const kind of kinds)
    at.system.dispatch(event(":paragraphs/set-kind", { "paragraph-id": "p2" as ParagraphId, kind }));
  at.press("E", "W");
  const { content, kind, "scene-number": number, "beat-id": beat, ...others } = at.lines()[TARGET]!;
  const found = [content?.t, kind, number?.base, getIn(others, [":synopsis"]), beat];
  expect(found.filter((each) => each !== undefined)).toEqual(expected);
});

test("words that are typed at the top of a page stay there, with a line to themselves or without", () => {
  const { system, at, press, lines } = editor(kestrane, SCENES);
  const page = { "page-break?": true, top: 0 };
  const [from, to] = [null, page].map((format) => dict<Field, unknown>([[":format", format]]));
  system.dispatch(event(":set-fields", { "paragraph-id": "p2" as ParagraphId, from, to }));
  const pages = () =>
    lines().flatMap(({ content, format }) => (format?.["page-break?"] ? [[content?.t, format]] : []));
  at(TARGET, 0);
  press("N", "Enter");
  expect(pages()).toEqual([["N", page]]);
  press("Backspace");
  expect(pages()).toEqual([["NEXT. PIER", page]]);
  expect(lines()[TARGET]).toMatchObject({ id: "p2", synopsis: "about EXT. PIER" });
});

test("a part of an item that is cut with whole lines is pasted as a kind that a document has", () => {
  const bullets: Kinds = { ...plumetta, line: ":list-bullet" };
  const { select, copy, pasteAt, lines } = editor(bullets, ["Top.", "-Late.", "^PIER", BELOW]);
  const kinds = new Set(lines().map(({ kind }) => kind));
  select(1, 3, 0, 2);
  copy(true);
  pasteAt(0, 0);
  expect(lines().map(({ content }) => content?.t)).toEqual(["te.", "PIER", "Top.", `La${BELOW}`]);
  expect(lines().filter(({ kind }) => !kinds.has(kind))).toEqual([]);
});

test("a heading that is typed in front of another one takes nothing from it while somebody writes there", () => {
  const { system, at, press, lines } = editor(kestrane, SCENES);
  const elsewhere = () => {
    const heading = lines()[TARGET]!;
    const change = [{ p: heading.content!.t.length, i: "!" }];
    const events = remoteOpEvents([[":change-content", { "paragraph-id": heading.id, change }]]);
    for (const each of events) system.dispatch(each);
  };
  at(TARGET, 0);
  for (const letter of "NEW") {
    press(letter);
    elsewhere();
  }
  press("Enter");
  expect(lines().slice(TARGET, TARGET + 2)).toMatchObject([
    { id: expect.not.stringMatching("p2"), content: { t: "NEW" } },
    { id: "p2", synopsis: "about EXT. PIER", content: { t: "EXT. PIER!!!" } },
  ]);
});

test("the caret stays before a heading when undo brings back the empty line above", () => {
  const { system, at, press } = editor(kestrane, ["Top.", "_", "^EXT. PIER"]);
  at(TARGET, 0);
  press("Backspace");
  for (const step of [":undo", ":redo", ":undo"] as const) {
    system.dispatch(event(step));
    expect(system.state.edit?.tfm).toMatchObject({ "paragraph-id": "p2", offset: 0 });
  }
});

test.each([
  ["passes to the next scene that it holds", kestrane, "^INT. BOAT (beat2)"],
  ["passes to no other chapter", plumetta, "^INT. BOAT"],
])("the card of what is deleted %s", (_, kinds, next) => {
  const deleting = (at: Editor) => {
    whole(at);
    at.system.dispatch(event(":selection/delete"));
  };
  expect(beatsAfter(kinds, deleting, SCENES)).toEqual(["^INT. HALL (beat0)", "Rain.", next, "Rows."]);
});

/** PIER begins act Two, with BOAT behind it. */
const ACTS = ["^INT. HALL", "Rain.", "-END OF ACT ONE", "^EXT. PIER", BELOW, "Gulls.", "^INT. BOAT", "Rows."];
const [HALL, PIER] = ["beat0", "beat3"] as readonly ParagraphId[];
const dropPier = ({ system }: Editor, where: Partial<Events[":board/drop-beat"]>) =>
  system.dispatch(event(":board/drop-beat", { "from-id": PIER!, ...where }));
const scene = ({ select }: Editor) => select(3, 5, "Gulls.".length);
const leavings = {
  "cut whole": (at: Editor) => {
    scene(at);
    at.copy(true);
  },
  "cut in part": (at: Editor) => {
    at.select(3, 4, BELOW.length);
    at.copy(true);
  },
  stashed: (at: Editor) => {
    scene(at);
    at.system.dispatch(event(":stash/selection"));
  },
  "dragged to the inbox": (at: Editor) => dropPier(at, { "inbox?": true }),
  deleted: (at: Editor) => {
    scene(at);
    at.system.dispatch(event(":selection/delete"));
  },
};
type Leaving = keyof typeof leavings;
const anyWay = Object.keys(leavings) as readonly Leaving[];
const [INTO_ONE, BACK] = ["One: beat0 beat3 | Two: beat6", "One: beat0 | Two: beat3 beat6"] as const;

test.each<readonly [string, string, readonly Leaving[], (editor: Editor, base: Document) => void]>([
  [
    "pasted above the end of the act before",
    INTO_ONE,
    ["cut whole", "cut in part"],
    (at) => at.pasteAt(1, "Rain.".length),
  ],
  ["pasted below that", BACK, ["cut whole", "cut in part"], (at) => at.pasteAt(6, 0)],
  [
    "pasted further down",
    "One: beat0 | Two: beat6 beat3",
    ["cut whole", "cut in part"],
    (at) => at.pasteAt(7, "Rows.".length),
  ],
  ["returned", BACK, ["stashed", "dragged to the inbox"], returning],
  ["dropped on the last card of the act before", INTO_ONE, anyWay, (at) => dropPier(at, { "to-id": HALL! })],
  [
    "dropped into the column of the act before",
    INTO_ONE,
    anyWay,
    ({ system }) =>
      system.dispatch(event(":board/drop-beat-in-column", { "from-id": PIER!, "column-index": 0 })),
  ],
  [
    "dropped on the title of its own",
    BACK,
    anyWay.filter((each) => each !== "cut in part"),
    (at) => dropPier(at, { "to-id": "beat6" as ParagraphId, "new-column?": true }),
  ],
  [
    "brought back in the comparison",
    BACK,
    ["cut whole", "cut in part", "deleted"],
    ({ system }, base) => {
      const { "paragraph-order": order } = base;
      const { document } = revertParagraphs(base, system.state.document!, order, order);
      applyToState(system.system, [{ p: [":document"], set: document }]);
    },
  ],
])("where an act's first scene is %s, the acts are %s", (_, acts, ways, coming) => {
  const found = ways.map((leaving) => {
    const at = editor({ ...kestrane, line: ":end-act" }, ACTS);
    nameActs(at, { [HALL!]: "One", [PIER!]: "Two" });
    const base = at.system.state.document!;
    leavings[leaving](at);
    coming(at, base);
    return [leaving, actsNow(at)];
  });
  expect(found).toEqual(ways.map((leaving) => [leaving, acts]));
});

test("an act that begins above an act line still does when its first scene is cut and pasted back", () => {
  const at = editor({ ...kestrane, line: ":start-act" }, [
    "Fade in.",
    "^EXT. PIER",
    BELOW,
    "-ACT ONE",
    "^INT. BOAT",
  ]);
  nameActs(at, { beat1: "One" });
  at.select(1, 2, BELOW.length);
  at.copy(true);
  at.pasteAt(0, "Fade in.".length);
  expect(actsNow(at)).toBe("One: beat1 beat4");
});

test.each<readonly [string, (item: ParagraphId) => AppEvent]>([
  ["“Un-omit”", (item) => event(":scenes/un-omit", { "stash-id": item })],
  ["the arrow above its text", (item) => event(":stash/return-to-script", { "stash-id": item })],
  [
    "a drop on the page",
    (item) => {
      const onto = { "order-path": mainOrder, "after-paragraph-id": "p0" as ParagraphId };
      return event(":stash/return", { "stash-id": item, ...onto });
    },
  ],
])("scenes that were omitted one after the other come back the same by %s", (_, bringingBack) => {
  const { system, lines } = editor(kestrane, SCENES);
  for (const [index, id] of ["p0", "p2", "p4"].entries()) {
    const to = dict<Field, unknown>([[":scene-number", { base: index }]]);
    system.dispatch(event(":set-fields", { "paragraph-id": id as ParagraphId, to }));
  }
  const before = lines();
  for (const id of ["p2", "p4"] as ParagraphId[])
    system.dispatch(event(":scenes/omit", { "paragraph-id": id, "order-path": mainOrder }));
  expect(lines().map(({ content }) => content?.t)).toEqual(["INT. HALL", "Rain.", "OMITTED", "OMITTED"]);
  for (const item of system.state.document!.stash!.toReversed()) system.dispatch(bringingBack(item));
  expect(lines()).toEqual(before);
  expect(system.state.document!.stash).toEqual([]);
});

test("who drops an omitted scene elsewhere is led to where it has come back", () => {
  const { system } = editor(kestrane, SCENES);
  system.dispatch(event(":scenes/omit", { "paragraph-id": "p2" as ParagraphId, "order-path": mainOrder }));
  const onto = { "order-path": mainOrder, "after-paragraph-id": "p5" as ParagraphId };
  system.dispatch(event(":stash/return", { "stash-id": system.state.document!.stash![0]!, ...onto }));
  const scrolls = system.events().filter(([id]) => id === ":focus/scroll-to");
  expect(getIn(scrolls.at(-1), [1, ":paragraph-id"])).toBe("p2");
});

test("who writes in an item of the stash goes on there when an omitted scene is dropped on the page", () => {
  const { system } = editor(kestrane, SCENES);
  for (const id of ["p2", "p4"] as ParagraphId[])
    system.dispatch(event(":scenes/omit", { "paragraph-id": id, "order-path": mainOrder }));
  const [dropped, written] = system.state.document!.stash!;
  system.dispatch(event(":stash/edit", { id: written! }));
  const caret = () => {
    const { "focus-id": id, "order-path": path } = system.state.edit!.selection!;
    return [id, path];
  };
  const before = caret();
  expect(before[1]).toEqual(childOrder(written!));
  const onto = { "order-path": mainOrder, "after-paragraph-id": "p1" as ParagraphId };
  system.dispatch(event(":stash/return", { "stash-id": dropped!, ...onto }));
  expect(system.state.document!.stash).toEqual([written]);
  expect(caret()).toEqual(before);
});

test("a scene that is pasted over in other words is the same one, and so are its lines that stay", () => {
  const text = `EXT. PIER - DAWN\n\nGulls.\n\n${BELOW}`;
  const scene = { id: "p2", synopsis: "about EXT. PIER", content: { t: "EXT. PIER - DAWN" } };
  const at = editor(kestrane, SCENES);
  whole(at);
  at.pasteOver(text);
  expect(at.lines()[TARGET]).toMatchObject(scene);
  expect(at.lines()[TARGET + 2]).toEqual(at.paragraphs[TARGET + 1]);

  const styled = editor(kestrane, SCENES);
  whole(styled);
  styled.pasteOver("EXT. PIER\n\nWaves **roll** on.");
  const { id, content } = styled.lines()[TARGET + 1]!;
  expect([id, content?.ms?.map(({ marks }) => Object.keys(marks))]).toEqual([
    "p3",
    [["production-tagging"], ["b"]],
  ]);

  const all = editor(kestrane, SCENES);
  all.select(0, SCENES.length - 1, "Rows.".length);
  all.pasteOver(`INT. HALL\n\nRain.\n\n${text}\n\nINT. SHIP\n\nRows.`);
  expect(all.lines().map(({ id }) => id)).toEqual(["p0", "p1", "p2", expect.anything(), "p3", "p4", "p5"]);

  const { system, lines } = editor(kestrane, SCENES);
  const selection = { offset: 0, length: "EXT. PIER".length };
  system.dispatch(event(":paste", { text, "paragraph-id": scene.id, "order-path": mainOrder, selection }));
  expect(lines()[TARGET]).toMatchObject(scene);
});

const speeches: Kinds = { ...kestrane, plain: ":dialogue", line: ":character" };
const outline = ["^INT. HALL", "^EXT. PIER", "^INT. BOAT"];
test.each<readonly [string, Kinds, readonly string[], readonly string[], readonly string[]]>([
  [
    "a deleted scene above them, and speakers of the same name",
    speeches,
    ["^EXT. QUAY", "-IVO", "Late again.", "^INT. BAR", "-IVO", "One more."],
    ["INT. BAR", "IVO\nOne more."],
    ["p3", "p4", "p5"],
  ],
  [
    "another place",
    kestrane,
    ["^INT. HALL", "Rain.", "^EXT. PIER", BELOW, "^INT. BOAT", "Rows."],
    ["INT. BOAT", "Rows.", "INT. HALL", "Rain.", "EXT. PIER", BELOW],
    ["p4", "p5", "p0", "p1", "p2", "p3"],
  ],
  [
    "another place in an outline",
    kestrane,
    outline,
    ["EXT. PIER", "INT. BOAT", "INT. HALL"],
    ["p1", "p2", "p0"],
  ],
  [
    "a new scene above them and a heading in other words",
    kestrane,
    ["^INT. HALL", "Rain.", "^EXT. PIER", BELOW],
    ["INT. HALL", "Rain.", "INT. CELLAR", "Dark.", "INT. SHIP", BELOW],
    ["p0", "p1", "new", "new", "p2", "p3"],
  ],
  [
    "the heading of another scene",
    kestrane,
    ["^INT. HALL", "Rain.", "Wind.", "^EXT. PIER", BELOW, "Gulls."],
    ["EXT. PIER", "Rain.", "Wind.", "INT. HALL", BELOW, "Gulls."],
    ["p0", "p1", "p2", "p3", "p4", "p5"],
  ],
  [
    "a heading of its own for the longer part of a scene",
    kestrane,
    ["^INT. HALL", "Rain.", BELOW, "Gulls."],
    ["INT. HALL", "Rain.", "EXT. PIER", BELOW, "Gulls."],
    ["p0", "p1", "new", "p2", "p3"],
  ],
  [
    "a scene that is joined to a shorter one",
    kestrane,
    ["^INT. HALL", "Rain.", "^EXT. PIER", BELOW, "Gulls."],
    ["INT. HALL", "Rain.", BELOW, "Gulls."],
    ["p0", "p1", "p3", "p4"],
  ],
  [
    "a scene that was written anew",
    kestrane,
    ["^INT. HALL", "Rain.", "^EXT. PIER", BELOW, "^INT. BOAT"],
    ["INT. HALL", "Rain.", "EXT. STREET", "Cars.", "A horn.", "INT. BOAT"],
    ["p0", "p1", "p2", "new", "new", "p4"],
  ],
  [
    "a new scene in place of an omitted one",
    kestrane,
    ["^OMITTED", "^INT. HALL", "Rain.", "^OMITTED", "^EXT. PIER", BELOW],
    ["INT. CELLAR", "Dark.", "INT. HALL", "Rain.", "OMITTED", "EXT. PIER", BELOW],
    ["new", "new", "p1", "p2", "p3", "p4", "p5"],
  ],
  [
    "other words in each line, as of a translation,",
    kestrane,
    ["^INT. HALL - DAY", "Rain.", "^EXT. PIER - NIGHT", BELOW, "^INT. BOAT - DAY"],
    ["INT. HALLE - TAG", "Regen.", "EXT. STEG - NACHT", "Wellen.", "INT. SCHIFF - TAG"],
    ["p0", "new", "p2", "new", "p4"],
  ],
  [
    "corrections in each line and a new one between them",
    plumetta,
    ["The rain fals on the roof.", "Nobody are in the boat.", "He rows."],
    ["The rain falls on the roof.", "Gulls.", "Nobody is in the boat.", "He rows!"],
    ["p0", "new", "p1", "p2"],
  ],
])("lines that are pasted over with %s are the same ones", (_, kinds, script, pasted, expected) => {
  const { system, paragraphs, select, pasteOver, lines } = editor(kinds, script);
  const known = new Set(paragraphs.map(({ id }) => id));
  select(0, script.length - 1, script.at(-1)!.replace(/^[\^-]/, "").length);
  pasteOver(pasted.join("\n\n"));
  expect(lines().map(({ content }) => content?.t)).toEqual(pasted.flatMap((text) => text.split("\n")));
  expect(lines().map(({ id }) => (known.has(id) ? id : "new"))).toEqual(expected);
  system.dispatch(event(":undo"));
  expect(seen(lines())).toBe(seen(paragraphs));
});

const story = ["Gulls", "Rain.", "Wind."];
test.each([
  ["a heading on top is the title", "", "# Gulls\n\nRain.\n\nWind.", story],
  ["other text comes below the title line", "", "Rain.\n\nWind.", ["", "Rain.", "Wind."]],
  ["so it does where the title had words", "Gulls", "Rain.\n\nWind.", ["", "Rain.", "Wind."]],
  ["a corrected title is still one", "Guls", "# Gulls\n\nRain.\n\nWind.", story],
  ["so is one without a sign", "Gulls", "Gulls\n\nRain.\n\nWind.", story],
])("where a text is pasted over a document's title, %s", (_, title, text, expected) => {
  const kinds = { ...plumetta, line: ":title" } as const;
  const inField = editor(kinds, [`-${title}`, "End."]);
  const selection = { offset: 0, length: title.length };
  const place = { "paragraph-id": "p0" as ParagraphId, "order-path": mainOrder, selection };
  inField.system.dispatch(event(":paste", { text, ...place }));
  const overAll = editor(kinds, [`-${title}`, "End."]);
  overAll.select(0, 1, "End.".length);
  overAll.pasteOver(text);
  for (const { lines } of [inField, overAll]) {
    const found = lines().filter(({ content }) => content?.t !== "End.");
    expect(found.map(({ content }) => content?.t)).toEqual(expected);
    expect(found.map(({ kind }) => kind)).toEqual([":title", ":general", ":general"]);
  }
});

test.each<readonly [string, readonly string[], (editor: Editor) => void, readonly string[]]>([
  ["a single line is the title", ["-", "Rain.", "Gulls"], (at) => cutLine(at), ["-Gulls", "Rain."]],
  ["so is the only one", ["-", "Gulls"], (at) => cutLine(at, 1), ["-Gulls"]],
  [
    "several lines stay below the title",
    ["-", "Rain.", "Wind.", "End."],
    ({ select, copy }) => {
      select(1, 2, "Wind.".length);
      copy(true);
    },
    ["-", "Rain.", "Wind.", "End."],
  ],
  [
    "all of a text without a title is back",
    ["Rain.", "Wind."],
    ({ select, copy }) => {
      select(0, 1, "Wind.".length);
      copy(true);
    },
    ["Rain.", "Wind."],
  ],
])("where lines that were cut are pasted into a document's empty title, %s", (_, script, cut, expected) => {
  const at = editor({ ...plumetta, line: ":title" }, script);
  cut(at);
  const [title] = at.lines();
  const place = { "paragraph-id": title!.id, "order-path": mainOrder };
  at.system.dispatch(event(":paste", { text: at.system.state.edit!.clipboard!.text!, ...place }));
  const found = at.lines().map(({ kind, content }) => `${kind === ":title" ? "-" : ""}${content?.t}`);
  expect(found).toEqual(expected);
  while (at.system.state.edit?.history?.undos?.length) at.system.dispatch(event(":undo"));
  expect(at.lines()).toEqual(at.paragraphs);
});

test.each([
  ["a title", ":title"],
  ["a picture", ":image"],
] as const)("%s stays one when it gets words that were copied from a text", (_, line) => {
  const { system, lines } = editor({ ...plumetta, line }, ["-Gulls", "End."]);
  const place = { "paragraph-id": "p0" as ParagraphId, "order-path": mainOrder };
  system.dispatch(event(":clipboard/take-kind", { ...place, kind: ":general" }));
  expect(lines()[0]!.kind).toBe(line);
});

test("what a co-writer types meanwhile stays in its line, which was corrected and moved", () => {
  const { system, select, pasteOver, lines } = editor(kestrane, [
    "^INT. HALL",
    "Rain fals.",
    "^EXT. PIER",
    BELOW,
  ]);
  select(0, 3, BELOW.length);
  pasteOver(`EXT. PIER\n\n${BELOW}\n\nINT. HALL\n\nRain falls.`);
  const typing = [
    ":change-content",
    { "paragraph-id": "p1" as ParagraphId, change: [{ p: 4, i: "water" }] },
  ] as const;
  const [remote] = transformOpLists([typing], system.state.edit!.history!.undos!.at(-1)!.change);
  for (const each of remoteOpEvents(remote)) system.dispatch(each);
  const texts = lines().map(({ content }) => content?.t);
  expect(texts).toEqual(["EXT. PIER", BELOW, "INT. HALL", "Rainwater falls."]);
});

test("an item of a list that is pasted over has the level and the tick of the new one", () => {
  const { select, pasteOver, lines } = editor(plumetta, ["Top.", "-Buy bread.", "-Buy milk."]);
  select(0, 2, "Buy milk.".length);
  pasteOver("Top.\n\n- [x] Buy breads.\n    - [ ] Buy milk.");
  expect(lines().map((line) => [line.id, line["indent-level"] ?? 0, line["checked?"] ?? false])).toEqual([
    ["p0", 0, false],
    ["p1", 0, true],
    ["p2", 1, false],
  ]);
});

test("a line that is pasted over is centred where the new one is, and keeps how else it looks", () => {
  const { system, select, pasteOver, lines } = editor(kestrane, ["Rain.", "The end."]);
  const to = dict<Field, unknown>([[":format", { "page-break?": true }]]);
  system.dispatch(event(":set-fields", { "paragraph-id": "p1" as ParagraphId, to }));
  select(0, 1, "The end.".length);
  pasteOver("Rain.\n\n> The end. <");
  expect(lines()[1]).toMatchObject({ id: "p1", format: { "page-break?": true, align: ":center" } });
});

test("a line that comes in other words from another draft brings its translation", () => {
  const [other, here] = ["Rain falls.", "Rain fals."].map((line) => editor(kestrane, [line, "End."]));
  applyToState(other!.system.system, [{ p: [":topic"], set: [":drafts", "other"] }]);
  for (const { select } of [other!, here!]) select(0, 1, "End.".length);
  other!.copy(false);
  const set = other!.system.state.edit!.clipboard;
  applyToState(here!.system.system, [{ p: [":edit", ":clipboard"], set }]);
  here!.pasteOver();
  expect(here!.lines()[0]).toMatchObject({ id: "p0", translations: dict([["fr", { t: "fr Rain falls." }]]) });
});

test("a line that is pasted over in other words has the footnotes of the new one", () => {
  const { system, select, pasteOver, lines } = editor(plumetta, ["Rain fals.", "End."]);
  for (const [line, note] of [
    ["Rain fals.", "See Hail."],
    ["Rain falls.", "See Hale."],
  ]) {
    select(0, 1, "End.".length);
    pasteOver(`${line}[^1]\n\nEnd.\n\n[^1]: ${note}`);
  }
  const [id] = footnoteIds(lines());
  expect(paragraphById(system.state, id)?.content?.t).toBe("See Hale.");
});

test.each([
  ["Space leaves lines of a source", ":source/page", " ", ["Trees cool.", "They went."]],
  ["a letter replaces them", ":source/page", "x", ["Trees x."]],
  ["Space replaces those of a note", ":list", " ", ["Trees  ."]],
] as const)("over a selection %s", (_, line, typed, expected) => {
  const { system, select, lines } = editor({ ...plumetta, line }, ["-Trees cool.", "-They went."]);
  select(0, 1, "They went".length, "Trees ".length);
  system.dispatch(event(":selection/delete", { typed }));
  expect(lines().map(({ content }) => content?.t)).toEqual(expected);
  expect(system.events().some(([id]) => id === ":focus/scroll-by")).toBe(expected.length === 2);
});

test("a letter that is typed over lines begins a new one, whatever their words are", () => {
  const { system, select, lines } = editor(kestrane, ["Top.", "I know.", "I wait."]);
  select(1, 2, "I wait.".length);
  system.dispatch(event(":selection/delete", { typed: "I" }));
  expect(lines()[1]).not.toHaveProperty("translations");
});

test("a comment stays with its words while those around them are corrected", () => {
  const { system, select, pasteOver, lines } = editor(plumetta, ["The rain fals on the old roof.", "End."]);
  const change = [{ p: 14, l: 10, m: { comment: "c" } }];
  system.dispatch(event(":change-content", { "paragraph-id": "p0" as ParagraphId, change }));
  select(0, 1, "End.".length);
  pasteOver("The rain falls on the old rooves.\n\nEnd.");
  const { t, ms } = lines()[0]!.content!;
  const commented = ms!.flatMap(({ start, end, marks }) => (marks.comment ? [t.slice(start, end)] : []));
  expect(commented).toEqual(["on the old"]);
});

test("what was cut up to the middle of a line comes back whole where the rest of that line was deleted", () => {
  const { system, at, press, select, copy, pasteAt, lines } = editor(kestrane, [
    "Top.",
    "Rain falls.",
    "End.",
  ]);
  select(0, 1, 5);
  copy(true);
  const rest = lines()[0]!;
  expect(rest.content?.t).toBe("falls.");
  system.dispatch(event(":focus/set", { "paragraph-id": rest.id, "order-path": mainOrder, offset: ":end" }));
  press(..."falls.".split("").map(() => "Backspace"));
  const index = Number(rest.id.slice(1));
  at(index, 0);
  pasteAt(index, 0);
  expect(lines().map(({ content }) => content?.t)).toEqual(["Top.", "Rain ", "End."]);
});
