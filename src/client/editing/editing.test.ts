import "@client/core/routes/transition";
import "@client/clipboard/paste";
import { type AppEvent, event, receivedEvent } from "@client/core/loop/events";
import { isUiToggled } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { remoteOpEvents } from "@client/sync/remote-events";
import { dict, dictById, getIn, type Keyword, lookup, mergeDeep, print } from "@model/data";
import {
  childOrder,
  mainOrder,
  type OrderPath,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { Field, ParagraphId, RichText } from "@model/document/rich-text";
import { breakDualDialogue, makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exchangeDualOps } from "@model/operations/making/dual-ops";
import { exactOperations } from "@model/operations/making/exact-operations";
import { joinOps, splitParagraphOp } from "@model/operations/making/paragraph-ops";
import { swapTextsOps } from "@model/operations/making/transfer-ops";
import { transformOpLists } from "@model/operations/transform";
import type { DocumentOperation } from "@model/operations/types";
import { inverseOf } from "@model/operations/undoing/inverse";
import { undoStep } from "@model/operations/undoing/undo";
import { describe, expect, test, vi } from "vitest";
import "@client/core/records/remote-data";
import "@client/ui/interface-state";
import "./paragraphs/alternates";
import "./focus/adjacent-focus";
import "./focus/click-events";
import "./doc-infos";
import "./doc-menu";
import "./paragraphs/dual-events";
import "./paragraphs/history-panel";
import "./modes/element-mode";
import "./focus/focus-events";
import "./format-events";
import "./paragraphs/images";
import "./paragraphs/insert-events";
import "./paragraphs/remove-events";
import "@client/selection/select-events";
import { focusedId } from "./focus/focus-ops";
import { type Place, placeAfter, statesBefore } from "./focus/text-place";
import { writeWithoutEditor } from "./focus/without-editor";

// Scrolling follows on a timer, which must not outlive the tests.
vi.useFakeTimers();

type Operations = readonly DocumentOperation[];

const id = (index: number) => `p${index}` as ParagraphId;
const path = mainOrder;

type Extras = { readonly fields?: readonly Partial<Paragraph>[]; readonly state?: object };

/** "|" parts paragraphs, each of them "kind:text"; "^" is the caret. */
function editor(script: string, { fields = [], state }: Extras = {}) {
  const lines = script.split("|").map((line) => /^([\w-]+):(.*)$/s.exec(line)!);
  const paragraphs = lines.map(
    ([, kind, text], index): Paragraph => ({
      id: id(index),
      kind: `:${kind}`,
      content: { t: text!.replace("^", "") },
      ...fields[index],
    }),
  );
  const document = { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map((each) => each.id) };
  const system = testSystem({
    state: mergeDeep<State>({ document, "env-info": { app: "kestranepro" } }, state),
  });
  const at = lines.findIndex(([line]) => line.includes("^"));
  const offset = lines[at]?.[2]?.indexOf("^") ?? 0;
  if (at >= 0) system.dispatch(event(":focus/set", { "paragraph-id": id(at), "order-path": path, offset }));
  const show = () =>
    orderParagraphs(system.state)
      .map((paragraph) => {
        const position = lookup(system.state.edit?.selection?.focused, paragraph.id);
        const names: readonly Keyword[] =
          paragraph.kind === ":dual"
            ? [":character", ":content", ":right-character", ":right-content"]
            : [":content"];
        const texts = names.map((field) => {
          const { t } = fieldValue(paragraph, field);
          if (!position || (position.field ?? ":content") !== field) return t;
          const caret = typeof position.offset === "number" ? position.offset : t.length;
          return `${t.slice(0, caret)}^${t.slice(caret)}`;
        });
        return `${paragraph.kind.slice(1)}:${texts.join("/")}`;
      })
      .join("|");
  const run = (...events: readonly AppEvent[]) => {
    for (const each of events) system.dispatch(each);
    return show();
  };
  const told = (name: Keyword) => system.events().findLast(([each]) => each === name)?.[1];
  return { system, document, offset, here: { "paragraph-id": id(at), "order-path": path }, run, told };
}

type Editor = ReturnType<typeof editor>;
type Key = (editor: Editor) => AppEvent;

const after = ({ here }: Editor) => ({ "after-paragraph-id": here["paragraph-id"], "order-path": path });
const enter: Key = (at) => event(":insert-next-after", after(at));
const writeOn: Key = (at) => event(":insert-next-after", { ...after(at), "writes-on?": true });
const split: Key = ({ here, offset }) => event(":split-paragraph-at", { ...here, offset });
const pushDown: Key = ({ here }) =>
  event(":insert-same-before", { "before-paragraph-id": here["paragraph-id"], "order-path": path });
const join =
  (direction: ":up" | ":down"): Key =>
  ({ here }) =>
    event(":paragraphs/join", { ...here, direction });
const remove =
  (direction: ":up" | ":down"): Key =>
  ({ here }) =>
    event(":paragraphs/delete", { ...here, direction });
const kind =
  (to: Keyword): Key =>
  ({ here }) =>
    event(":paragraphs/set-kind", { ...here, kind: to });
const switchSpeaker: Key = ({ here }) => event(":paragraphs/toggle-action-character", here);
const tab =
  (length = 0): Key =>
  (at) =>
    event(":paragraph/tabbed-dialogue", { ...after(at), offset: at.offset, length });
const dual: Key = ({ here }) => event(":dual/create", here);
const splitRight: Key = ({ here }) =>
  event(":split-paragraph-at", { ...here, field: ":right-content", offset: 1 });
const addPicture: Key = (at) =>
  event(":image/uploaded", { ...after(at), "image-id": "picture", dimensions: [4, 3] });
const removeFirst: Key = () =>
  event(":paragraphs/delete", { "paragraph-id": id(0), "order-path": path, direction: ":down" });
const pushDownAfterwards: Key = (at) => {
  at.run(removeFirst(at));
  return pushDown(at);
};
const removePicture: Key = () => event(":image/remove", { "paragraph-id": id(0), "order-path": path });
const pasteLines: Key = ({ system }) =>
  event(":paste", { text: "x\n\ny", "paragraph-id": focusedId(system.state)!, "order-path": path });
const colon: Key = ({ here, offset }) => event(":change-to-transition", { ...here, offset, sign: ":" });

const undone = ({ system: { state } }: Editor) => {
  const done = (state.edit?.history?.undos ?? []).flatMap(({ change }) => change);
  return orderParagraphs(applyDocumentOperations(state, inverseOf(done)));
};

test.each<readonly [string, Key, string]>([
  ["character:ANN^", enter, "character:ANN|dialogue:^"],
  ["dialogue:Hi^|action:x", enter, "dialogue:Hi|character:^|action:x"],
  ["parens:(beat)^|action:x", writeOn, "parens:(beat)|dialogue:^|action:x"],
  ["parens:(beat)^|dialogue:Hi", writeOn, "parens:(beat)|dialogue:^Hi"],
  ["transition:CUT TO:^", enter, "transition:CUT TO:|scene:^"],
  ["general:a^", enter, "general:a|action:^"],
  ["action:ab^cd", split, "action:ab|action:^cd"],
  ["action:a^b\ncd", split, "action:a|action:^b cd"],
  ["scene:^INT. X", pushDown, "scene:|scene:^INT. X"],
  ["image:|action:^ab", pushDownAfterwards, "action:|action:^ab"],
  ["dual:|action:^cd", pushDownAfterwards, "action:|action:^cd"],
  ["action:ab|dialogue:^cd", join(":up"), "action:ab^cd"],
  ["action:ab^|dialogue:cd", join(":down"), "action:ab^cd"],
  ["action:^ab", join(":up"), "action:^ab"],
  ["action:|scene:^ab", join(":up"), "scene:^ab"],
  ["action:ab^|scene:", join(":down"), "action:ab^"],
  ["dual:ab|action:^cd", join(":up"), "dual:/ab//|action:^cd"],
  ["image:|action:^cd", join(":up"), "image:|action:^cd"],
  ["action:a|action:^|action:b", remove(":up"), "action:a^|action:b"],
  ["action:^|action:b", remove(":down"), "action:^b"],
  ["action:^|action:b", remove(":up"), "action:^|action:b"],
  ["parens:(^)|action:b", remove(":up"), "action:^b"],
  ["image:|action:^|action:b", remove(":up"), "image:|action:^b"],
  ["action:a|action:^", remove(":down"), "action:a^"],
  ["action:a|image:|action:^", remove(":up"), "action:a^|image:"],
  ["dual:ab|action:^", remove(":up"), "dual:/ab//^"],
  ["action:^", remove(":up"), "action:^"],
  ["dialogue:wa^lks", kind(":parens"), "parens:(wa^lks)"],
  ["parens:(wa^lks)", kind(":dialogue"), "dialogue:wa^lks"],
  ["parens:(walks)^", kind(":dialogue"), "dialogue:walks^"],
  ["dialogue:^", kind(":parens"), "parens:(^)"],
  ["action:Mara^ waits", switchSpeaker, "character:Mara^ waits"],
  ["dialogue:Hi^", tab(), "dialogue:Hi|parens:(^)"],
  ["dialogue:Hi ^there", tab(), "dialogue:Hi |parens:(^)|dialogue:there"],
  ["dialogue:Hi ^soft there", tab(4), "dialogue:Hi |parens:(soft^)|dialogue: there"],
  ["character:A|dialogue:^Hi", tab(), "character:A|parens:(^)|dialogue:Hi"],
  ["action:CUT TO^", colon, "transition:CUT TO:|scene:^"],
  ["scene:FADE IN^|action:a", colon, "transition:FADE IN:|scene:^|action:a"],
  ["action:CUT TO^|scene:INT. X", colon, "transition:CUT TO:|scene:^|scene:INT. X"],
  ["action:CUT TO^|scene:|action:a", colon, "transition:CUT TO:|scene:^|action:a"],
  [
    "character:A|dialogue:a^|parens:(b)|character:B|dialogue:c|action:d",
    dual,
    "dual:A/a\n    (b)/B/c^|action:d",
  ],
  ["character:A^|character:B", dual, "dual:A/^//|character:B"],
  ["character:A|dialogue:a|character:B|dialogue:b^|action:c", dual, "dual:A/a/B/b^|action:c"],
  ["character:A|dialogue:a|character:B|dialogue:b^|character:", dual, "dual:A/a/B/b^|character:"],
  ["action:a^", dual, "action:a^"],
  ["dual:ab^", splitRight, "dual:/ab//|action:^"],
  ["action:a|action:^|action:b", addPicture, "action:a|image:|action:^|action:b"],
  ["action:a^b|action:c", addPicture, "action:a^b|image:|action:c"],
  ["action:ab^", addPicture, "action:ab|image:|action:^"],
  ["action:ab^|action:c", addPicture, "action:ab|image:|action:^|action:c"],
  ["image:|action:a^", removePicture, "action:a^"],
  ["image:|image:", removePicture, "action:^|image:"],
])("%j becomes what the key makes of it (%#), and undo brings it back", (before, key, expected) => {
  const at = editor(before);
  expect(at.run(key(at))).toBe(expected);
  expect(undone(at)).toEqual(orderParagraphs({ document: at.document }));
});

test.each([
  [remove, "action:ab^"],
  [join, "action:ab^c\nd"],
])("a paragraph comes back also if odd edits have left a line break in it (%#)", (key, expected) => {
  const at = editor("action:ab|action:^c\nd");
  expect(at.run(key(":up")(at))).toBe(expected);
  expect(undone(at).map(({ content }) => content?.t)).toEqual(["ab", "c d"]);
});

test("what a co-writer types in a line with a break in it goes along when that is joined", () => {
  const at = editor("action:ab|action:^c\nd");
  at.run(join(":up")(at));
  const joined = (at.system.state.edit?.history?.undos ?? []).flatMap(({ change }) => change);
  const typed: DocumentOperation = [":change-content", { "paragraph-id": id(1), change: [{ p: 3, i: "!" }] }];
  expect(at.run(...remoteOpEvents(transformOpLists(joined, [typed])[1].flat()))).toBe("action:ab^c\nd!");
});

describe("at the end of a line in which a co-writer writes on,", () => {
  const types = (p: number, i: string) =>
    event(":change-content", { "paragraph-id": id(0), change: [{ p, i }] });
  const writes = (p: number, i: string) =>
    remoteOpEvents([[":change-content", { "paragraph-id": id(0), change: [{ p, i }] }]]);
  const told = (offset: number, isOvertaken?: boolean) =>
    event(":focus/selection-changed", {
      "paragraph-id": id(0),
      "order-path": path,
      offset,
      ...(isOvertaken && { "overtaken?": true }),
    });
  const cut = remoteOpEvents([
    splitParagraphOp(path, { id: id(0), kind: ":action", content: { t: "ab cd" } }, 4),
  ]);
  const joined = event(":paragraphs/join", { "paragraph-id": id(0), "order-path": path, direction: ":down" });
  const pressed = event(":selection/start", {
    "anchor-id": id(0),
    "order-path": path,
    offset: 2,
    "in-editor?": true,
  });

  test.each<readonly [string, string, string, readonly AppEvent[], string]>([
    ["Enter", "comes behind all of it", "ab^", [...writes(2, " c"), ...writes(4, "d")], "ab cd|^|xy"],
    ["Enter", "also does where the line was empty", "^", writes(0, "cd"), "cd|^|xy"],
    ["Enter", "also does before a blank", "ab^ ", writes(3, "cd"), "ab cd|^|xy"],
    [
      "Enter",
      "also does after more words of one's own",
      "ab^",
      [...writes(2, " cd"), types(2, "!")],
      "ab! cd|^|xy",
    ],
    [
      "Enter",
      "also does when words come before the caret",
      "ab^",
      [...writes(2, "cd"), ...writes(0, "0")],
      "0abcd|^|xy",
    ],
    ["Enter", "also does when they cut what is theirs", "ab^", [...writes(2, " cd"), ...cut], "ab c|^|d|xy"],
    [
      "Enter",
      "also does when the caret is told late",
      "^ab",
      [...writes(2, "cd"), told(2, true)],
      "abcd|^|xy",
    ],
    ["Enter", "cuts where there was text already", "a^b", writes(1, "cd"), "a|^cdb|xy"],
    [
      "Enter",
      "cuts where the caret came back to",
      "ab^",
      [...writes(2, "cd"), told(1), told(2)],
      "ab|^cd|xy",
    ],
    ["Enter", "cuts where one has pressed since", "ab^", [...writes(2, "cd"), pressed], "ab|^cd|xy"],
    ["Delete", "joins the next line behind all of it", "ab^", writes(2, "cd"), "abcd^xy"],
    [
      "Delete",
      "takes letters of a line that one has joined to it",
      "ab^",
      [...writes(0, "0"), joined],
      "0ab^y",
    ],
  ])("%s %s", (key, _, shown, events, expected) => {
    vi.stubGlobal("navigator", { platform: "", userAgent: "" });
    const at = editor(`action:${shown}|action:xy`);
    at.run(...events);
    writeWithoutEditor(at.system.system, { key } as KeyboardEvent, undefined);
    expect(at.run().replaceAll("action:", "")).toBe(expected);
  });
});

test("a picture stays in the text when its line has been moved elsewhere while it was on its way", () => {
  const at = editor("action:a|action:b^", { state: { document: { "paragraph-order": [id(0)] } } });
  expect(at.run(addPicture(at))).toBe("action:a|image:|action:^");
});

test("a picture goes into a text, not among the cards of the outline, and nowhere without a line", () => {
  const file = { "image-file": new File([""], "a.png"), "mime-type": "image/png", "paragraph-id": id(0) };
  const isTaken = (path: OrderPath, isConnected = true) => {
    const state = { "env-info": { channel: { "connected?": isConnected } } } as unknown as State;
    const { system } = editor("action:a^", { state });
    system.dispatch(event(":image/prep-upload", { ...file, "order-path": path }));
    return system.effects.some(([key]) => key === "resize-image");
  };
  expect([path, childOrder(id(0)), [":document", ":outline", ":beats"]].map((each) => isTaken(each))).toEqual(
    [true, true, false],
  );
  expect(isTaken(path, false)).toBe(false);
});

test("the writer's own next kinds win, those for the script first", () => {
  const choose = (to: Keyword) => dict<Keyword, Keyword>([[":dialogue", to]]);
  const state = (script: string) =>
    ({
      edit: { draft: { "script-id": script } },
      "current-account": {
        settings: { "next-kinds": { default: choose(":action"), custom: dict([["own", choose(":shot")]]) } },
      },
    }) as unknown as State;
  const kinds = ["own", "other"].map((script) => {
    const at = editor("dialogue:a^", { state: state(script) });
    return at.run(enter(at));
  });
  expect(kinds).toEqual(["dialogue:a|shot:^", "dialogue:a|action:^"]);
});

test("a list goes on at its level, and what leaves the list has none", () => {
  const at = editor("list-numbered:a^", { fields: [{ "indent-level": 2 }] });
  at.run(enter(at));
  expect(orderParagraphs(at.system.state)[1]).toMatchObject({ kind: ":list-numbered", "indent-level": 2 });

  at.run(kind(":general")(at));
  expect(paragraphById(at.system.state, id(0))?.["indent-level"]).toBeFalsy();
});

test.each([
  ["answers a speech", "general:- Tu viens ?|general:Il se tait.|general:- ^", "general:- ^"],
  ["begins a list", "general:Il se tait.|general:- ^", "list:^"],
  ["begins a list below a motto", "general:— Oscar Wilde|general:- ^", "list:^"],
  ["goes on with a list", "general:- Non.|list:du pain|general:Et :|general:- ^", "list:^"],
])("a typed dash %s", (_, script, expected) => {
  const { run, here } = editor(script);
  const typed = { ...here, kind: ":list", "typed-text": "- ", "force-clear?": true } as const;
  expect(run(event(":paragraphs/set-kind", typed)).split("|").at(-1)).toBe(expected);
});

test("paragraphs on different locked pages stay apart, and new ones join the page that they are on", () => {
  const fields = [{ "locked-page": { base: 1 } }, {}, { "locked-page": { base: 2 } }];
  const state = { document: { production: { "page-lock-level": 1 } } };
  const at = editor("action:a|action:b|action:^c", { fields, state });
  expect(at.run(join(":up")(at))).toBe("action:a|action:b|action:^c");
  expect(at.told(":notifications/show")).toMatchObject({ kind: ":warn" });

  const added = editor("action:a|action:^b|action:c", { fields, state });
  expect(added.run(join(":up")(added))).toBe("action:a^b|action:c");

  const first = { ...fields[2], format: { "page-break?": true } };
  const emptied = editor("action:a|action:|action:^c", { fields: [fields[0]!, first], state });
  emptied.run(join(":up")(emptied));
  expect(orderParagraphs(emptied.system.state)[1]).toMatchObject({ id: id(2), ...first });

  // It was moved here from a page further back, and its lock begins none.
  const pages = [1, 5, 1, 2].map((base) => ({ "locked-page": { base } }));
  const moved = editor("action:a|action:^b|action:c|action:d", { fields: pages, state });
  expect(moved.run(join(":up")(moved))).toBe("action:a^b|action:c|action:d");
});

test("a joined paragraph brings its alternates, and undo gives them back", () => {
  const at = editor("action:a|action:^b");
  const alternate = { id: id(5), kind: ":action", "alt?": true, "parent-id": id(1) } as const;
  at.run(
    event(":insert-paragraphs-after", {
      path: childOrder(id(1), ":alts"),
      paragraphs: [alternate],
      "remote?": true,
    }),
  );
  const alternates = (state: State) =>
    orderParagraphs(state).map((each) =>
      orderParagraphs(state, childOrder(each.id, ":alts")).map((alt) => alt["parent-id"]),
    );
  at.run(join(":up")(at));
  expect(alternates(at.system.state)).toEqual([[id(0)]]);
  const done = at.system.state.edit?.history?.undos?.at(-1)?.change ?? [];
  expect(alternates(applyDocumentOperations(at.system.state, inverseOf(done)))).toEqual([[], [id(1)]]);
});

test("Enter behind a translation leads to that of the next line, and behind the last one makes a line", () => {
  const french = (t: string) => ({ translations: dict([["fr", { t }]]) });
  const at = editor("action:^ab|action:cd", { fields: [french("AB"), french("CD")] });
  const field = [":translations", "fr"] as const;
  const counts = [0, 1].map((index) => {
    const place = { "after-paragraph-id": id(index), "order-path": path, field };
    at.run(event(":insert-next-after", place));
    return [orderParagraphs(at.system.state).length, focusedId(at.system.state) === id(1)];
  });
  expect(counts).toEqual([
    [2, true],
    [3, false],
  ]);
});

test("paragraphs are joined with their translations, and undo parts them again", () => {
  const french = (t: string) => ({ translations: dict([["fr", { t }]]) });
  const at = editor("action:ab|action:^cd", { fields: [french("AB"), french("CD")] });
  const translations = (state: State) =>
    orderParagraphs(state).map((paragraph) => fieldValue(paragraph, [":translations", "fr"]).t);
  // A co-writer in the middle of one goes along with it, and doesn't part it.
  const cursor = { "paragraph-id": id(1), field: [":translations", "fr"] as const, offset: 1 };
  at.run(event(":collab/cursor", { account: "ada", cursor }));
  at.run(join(":up")(at));
  expect(translations(at.system.state)).toEqual(["ABCD"]);
  const done = (at.system.state.edit?.history?.undos ?? []).flatMap(({ change }) => change);
  expect(done.filter(([, params]) => "other-id" in params)).toHaveLength(2);
  expect(translations(applyDocumentOperations(at.system.state, inverseOf(done)))).toEqual(["AB", "CD"]);
});

test("whoever writes in a translation goes on in it when a co-writer joins its line to another one", () => {
  const french = (t: string) => ({ translations: dict([["fr", { t }]]) });
  const at = editor("action:ab|action:^cd", { fields: [french("AB"), french("CD")] });
  const state = at.system.state;
  const operations = joinOps(state, mainOrder, paragraphById(state, id(0))!, paragraphById(state, id(1))!);
  const before = statesBefore(state, operations);
  const field = [":translations", "fr"] as const;
  const place = operations.reduce<Place | undefined>(
    (known, operation, k) => known && placeAfter(() => before(k), known, operation, false),
    { "paragraph-id": id(1), field, offset: 1 },
  );
  expect(place).toEqual({ "paragraph-id": id(0), field, offset: 3 });
});

test("whoever writes in a line goes along when a co-writer puts an alternate in its place, and comes back with it", () => {
  const at = editor("action:ab^|action:c");
  const alternate = { id: id(5), kind: ":action", "parent-id": id(0), content: { t: "new" } } as const;
  const beside = childOrder(id(0), ":alts");
  at.run(...remoteOpEvents([[":insert-paragraphs-after", { path: beside, paragraphs: [alternate] }]]));
  const swap = () => {
    const [line, other] = [id(0), id(5)].map((each) => paragraphById(at.system.state, each)!);
    return remoteOpEvents(swapTextsOps(":content", line!, other!));
  };
  const type = (to: number, p: number) =>
    event(":change-content", { "paragraph-id": id(to), change: [{ p, i: "!" }] });
  expect(at.run(...swap())).toBe("action:^new|action:c");
  expect(at.run(...swap())).toBe("action:^ab|action:c");

  at.run(event(":focus/set", { "paragraph-id": id(0), offset: 2 }), type(0, 2));
  expect(at.run(...swap())).toBe("action:new|action:c");
  const { selection } = at.system.state.edit ?? {};
  expect(selection).toMatchObject({ "focus-id": id(5), "order-path": beside });
  expect(lookup(selection?.focused, id(5))?.offset).toBe(3);
  expect(at.system.state.edit?.["history/paragraph"]).toMatchObject({ "paragraph-id": id(0), tab: ":alts" });
  expect(at.run(...swap())).toBe("action:ab!^|action:c");
  at.run(...swap(), type(5, 3));
  expect(at.run(...swap())).toBe("action:ab!!^|action:c");

  // At the start of their text they are beside the other one for a moment.
  expect(at.run(event(":focus/set", { "paragraph-id": id(0), offset: 0 }), type(0, 1))).toBe(
    "action:^a!b!!|action:c",
  );
  expect(at.run(...swap())).toBe("action:new|action:c");
  at.run(type(5, 5));
  expect(at.run(...swap())).toBe("action:^a!b!!!|action:c");

  // Who has left the text comes back to the page.
  at.run(type(0, 4), event(":focus/blur"));
  at.run(...swap());
  expect(at.run(event(":focus/restore"))).toMatch(/^action:.*\^.*\|/);
});

test("whoever writes in the second speech of a dual dialogue goes along into the text of its alternate", () => {
  const alternate = { id: id(5), kind: ":dialogue", content: { t: "new" } } as const;
  const at = editor("dual:a", { fields: [{ "right-content": { t: "b" }, alts: [id(5)] }] });
  at.run(
    ...remoteOpEvents([
      [":insert-paragraphs-after", { path: childOrder(id(0), ":alts"), paragraphs: [alternate] }],
    ]),
  );
  const place = { "paragraph-id": id(0), "order-path": path, field: ":right-content" } as const;
  at.run(
    event(":focus/set", { ...place, offset: 1 }),
    event(":change-content", { ...place, change: [{ p: 1, i: "!" }] }),
  );
  const dual = paragraphById(at.system.state, id(0))!;
  at.run(...remoteOpEvents(swapTextsOps(":right-content", dual, alternate, ":content")));
  const caret = lookup(at.system.state.edit?.selection?.focused, id(5));
  expect(caret).toMatchObject({ field: ":content", offset: 2 });
});

test("a deleted paragraph hands its beat on, or the writer is asked", () => {
  const free = editor("action:^|action:b", { fields: [{ "beat-id": id(9) }] });
  free.run(remove(":down")(free));
  expect(paragraphById(free.system.state, id(1))?.["beat-id"]).toBe(id(9));

  const taken = editor("action:^|action:b", { fields: [{ "beat-id": id(9) }, { "beat-id": id(8) }] });
  expect(taken.run(remove(":down")(taken))).toBe("action:^|action:b");
  expect(taken.run(getIn(taken.told(":ui.prompt/open"), [":then"]) as AppEvent)).toBe("action:^b");
});

test.each([
  ["to the new heading", [{ "beat-id": id(9) }], [null, id(9)]],
  ["to an empty one below", [{ "beat-id": id(9) }, {}], [null, id(9)]],
  ["to a new one above the next card's", [{ "beat-id": id(9) }, { "beat-id": id(8) }], [null, id(9), id(8)]],
] as const)("the card of a heading that becomes a transition goes %s", (_, fields, beats) => {
  const at = editor(`scene:FADE IN^${"|scene:".repeat(fields.length - 1)}`, { fields });
  at.run(colon(at));
  expect(orderParagraphs(at.system.state).map((line) => line["beat-id"] ?? null)).toEqual(beats);
});

test("the number and the synopsis of a heading that becomes a transition go to the heading below", () => {
  const own = { "scene-number": { base: 5 }, synopsis: "Gulls." };
  for (const [script, below] of [
    ["scene:CUT TO^", [own]],
    ["scene:CUT TO^|scene:", [own, {}]],
  ] as const) {
    const at = editor(script, { fields: below });
    at.run(colon(at));
    const [transition, heading, ...others] = orderParagraphs(at.system.state);
    expect([transition, others]).toMatchObject([{ kind: ":transition", "scene-number": null }, []]);
    expect(heading).toMatchObject(own);
  }
});

test("two speeches come apart with their marks, and an empty pair leaves a line to type in", () => {
  const content: RichText = { t: "Go\n    (low)\nnow", ms: [{ start: 8, end: 11, marks: { b: true } }] };
  const at = editor("dual:^", { fields: [{ character: { t: "A" }, content }] });
  expect(at.run(event(":dual/break", at.here))).toBe(
    "character:A|dialogue:Go|parens:(low)|dialogue:now|character:|dialogue:^",
  );
  expect(orderParagraphs(at.system.state)[2]?.content?.ms).toEqual([
    { start: 1, end: 4, marks: { b: true } },
  ]);

  const empty = editor("dual:^");
  expect(empty.run(event(":dual/maybe-remove", empty.here))).toBe("action:^");
});

test("alternates go into a dual dialogue and out again to their speakers, and undo gives them back to their paragraphs", () => {
  const at = editor("character:A|dialogue:a^|character:B|dialogue:b");
  const { system } = at;
  for (const [index, t] of [
    [1, "a2"],
    [2, "B2"],
    [3, "b2"],
  ] as const)
    at.run(event(":alts/create", { "paragraph-id": id(index), content: { t } }));
  const alternates = (state: State = system.state) =>
    orderParagraphs(state).map((parent) =>
      orderParagraphs(state, childOrder(parent.id, ":alts"))
        .map((alternate) => (alternate["parent-id"] === parent.id ? alternate.content?.t : "stray"))
        .join(),
    );
  const edits = () => (system.state.edit?.history?.undos ?? []).flatMap(({ change }) => change);
  const before = edits().length;
  at.run(dual(at));
  expect(alternates()).toEqual(["a2,B2,b2"]);
  at.run(event(":dual/break", { "order-path": path }));
  expect(alternates()).toEqual(["", "a2", "B2", "b2"]);
  const undone = applyDocumentOperations(system.state, inverseOf(edits().slice(before)));
  expect(alternates(undone)).toEqual(["", "a2", "B2", "b2"]);
});

test("another wording of a dual dialogue goes to the words of its speech, and not to a parenthetical", () => {
  const at = editor("dual:    (low)\nStay^", { fields: [{ character: { t: "A" } }] });
  at.run(event(":alts/create", { "paragraph-id": id(0) }), event(":dual/break", at.here));
  const holders = orderParagraphs(at.system.state).filter(({ alts }) => alts?.length);
  expect(holders.map(({ content }) => content?.t)).toEqual(["Stay"]);
});

test("the alternate of an alternate stands beside it, and the caret stays", () => {
  const at = editor("dialogue:Stay^");
  at.run(event(":alts/create", { "paragraph-id": id(0), content: { t: "Go" }, "focus-alt?": true }));
  const written = at.system.state.edit?.selection?.["focus-id"];
  at.run(event(":alts/create", { "paragraph-id": written! }));
  const alternates = orderParagraphs(at.system.state, childOrder(id(0), ":alts"));
  expect(alternates.map((each) => [each.content?.t, each["parent-id"]])).toEqual([
    ["Go", id(0)],
    ["Go", id(0)],
  ]);
  expect(at.system.state.edit?.selection?.["focus-id"]).toBe(written);
  // Its history hides it, and has the caret back on the page.
  at.run(event(":history/open", { "paragraph-id": written! }));
  at.run(event(":alts/create", { "paragraph-id": written!, content: { t: "Leave" } }));
  expect(at.system.state.edit?.selection?.["focus-id"]).toBe(id(0));
});

test("the alternate of an alternate is a version of the same speech of a dual dialogue", () => {
  const at = editor("dual:a", { fields: [{ "right-content": { t: "b" } }] });
  const own = { "alt?": true, "parent-id": id(0), "right?": true };
  const version: Paragraph = { id: id(5), kind: ":dialogue", content: { t: "new" }, ...own };
  at.run(event(":insert-paragraphs-after", { path: childOrder(id(0), ":alts"), paragraphs: [version] }));
  at.run(event(":alts/create", { "paragraph-id": id(5) }));
  const alternates = orderParagraphs(at.system.state, childOrder(id(0), ":alts"));
  expect(alternates.map((each) => each["right?"])).toEqual([true, true]);
});

describe("a co-writer's edit", () => {
  const remote = { "remote?": true };
  const paragraph = (at: Editor, index: number) => paragraphById(at.system.state, id(index))!;
  const typed =
    (p: number, of = 0): Key =>
    () =>
      event(":change-content", { ...remote, "paragraph-id": id(of), change: [{ p, i: "X" }] });
  const cut =
    (offset: number): Key =>
    (at) =>
      event(":split", { ...remote, ...splitParagraphOp(path, paragraph(at, 0), offset)[1] });
  const merged: Key = (at) =>
    event(":merge", {
      ...remote,
      "base-id": id(0),
      paragraph: paragraph(at, 1),
      insertion: [{ p: 2, i: paragraph(at, 1).content!.t }],
      "order-path": path,
    });
  const removed =
    (index: number, how = {}): Key =>
    (at) =>
      event(":remove-paragraphs-after", { ...remote, ...how, path, paragraphs: [paragraph(at, index)] });

  test.each<readonly [string, Key, string]>([
    ["action:ab^", typed(0), "action:Xab^"],
    ["action:ab^", typed(2), "action:ab^X"],
    ["action:abc^d", cut(2), "action:ab|action:c^d"],
    ["action:ab^cd", cut(2), "action:ab^|action:cd"],
    ["action:ab|action:c^d", merged, "action:abc^d"],
    ["scene:ab|action:c^d", merged, "scene:abc^d"],
    ["action:a^b|action:cd", removed(1), "action:a^b"],
  ])("keeps the caret of %j with its text, also while it is scrolled away (%#)", (before, edit, expected) => {
    const at = editor(before);
    expect(at.run(edit(at))).toBe(expected);

    const away = editor(before);
    expect(away.run(event(":focus/blur", { "scrolled?": true }), edit(away), event(":focus/restore"))).toBe(
      expected,
    );
  });

  test("leaves a link's bubble open at the caret, and closes the tools of a selection that it deletes", () => {
    const at = editor("action:ab^cd");
    const isOpenAfter = (length: number, edit: Key) => {
      const place = { ...at.here, field: ":content", offset: 2, length } as const;
      at.run(event(":focus/set", place), event(":text-format-menu/show", place), edit(at));
      return at.system.state.edit?.tfm?.["open?"];
    };
    expect(isOpenAfter(0, typed(0))).toBe(true);
    const deleted = { ...remote, "paragraph-id": id(0), change: [{ p: 2, d: "bc" }] };
    expect(isOpenAfter(2, () => event(":change-content", deleted))).toBe(false);
  });

  test("that makes a dual dialogue of a speech, or breaks it up, takes the caret along", () => {
    const at = editor("character:A|dialogue:a|parens:(b^)|action:d");
    const exchange = (old: readonly Paragraph[], fresh: readonly Paragraph[]) =>
      exchangeDualOps({ path, "after-paragraph-id": null }, old, fresh).map(
        ([kind, params]) => receivedEvent([kind, { ...params, ...remote }])!,
      );
    const [dual, old] = makeDualDialogue(orderParagraphs(at.system.state))!;
    expect(at.run(...exchange(old, [dual]))).toBe("dual:A/a\n    (b^)//|action:d");
    expect(at.run(...exchange([dual], breakDualDialogue(dual)))).toBe(
      "character:A|dialogue:a|parens:(b^)|character:|dialogue:|action:d",
    );
  });

  test.each<readonly [string, ParagraphId, Field]>([
    ["a translation", id(1), [":translations", "de"]],
    ["an alternate", id(5), ":content"],
  ])(
    "that makes a dual dialogue of a speech leaves it there once for who writes in %s",
    (_, written, field) => {
      const beside = childOrder(id(1), ":alts");
      const alternate: Paragraph = { id: id(5), kind: ":dialogue", "parent-id": id(1), content: { t: "b2" } };
      const [at, other] = [1, 2].map(() => {
        const each = editor("character:A|dialogue:b|action:d");
        each.run(
          ...remoteOpEvents([[":insert-paragraphs-after", { path: beside, paragraphs: [alternate] }]]),
        );
        return each;
      });
      const place = { "paragraph-id": written, field, "order-path": written === id(5) ? beside : path };
      const typing = event(":change-content", { ...place, change: [{ p: 0, i: "X" }] });
      at!.run(event(":focus/set", place), typing);
      other!.run(typing, event(":dual/create", { "paragraph-id": id(0), "order-path": path }));
      const making = other!.system.state.edit!.history!.undos!.at(-1)!.change;
      at!.run(...remoteOpEvents(making));
      expect(at!.run(event(":focus/write-on"))).toBe("dual:A/b//|action:d");
      const made = orderParagraphs(at!.system.state)[0]!;
      const alternates = orderParagraphs(at!.system.state, childOrder(made.id, ":alts"));
      expect(alternates.map(({ content }) => content?.t)).toEqual([written === id(5) ? "Xb2" : "b2"]);
      expect(focusedId(at!.system.state)).toBe(written === id(5) ? written : undefined);
    },
  );

  const inserted =
    (...paragraphs: readonly Paragraph[]): Key =>
    () =>
      event(":insert-paragraphs-after", { ...remote, path, paragraphs });
  test.each<readonly [string, readonly Key[], string]>([
    ["scene:ab|action:c^d", [removed(1)], "scene:ab|action:^"],
    ["scene:ab|action:c^d", [removed(1, { "undo?": true })], "scene:ab|action:^"],
    ["scene:a^b|action:cd", [removed(0)], "scene:^|action:cd"],
    ["scene:a|action:b|action:c^|scene:d", [removed(2), removed(1)], "scene:a|action:^|scene:d"],
    ["action:a^b|action:", [removed(0)], "action:^"],
    ["scene:ab|action:cd^", [merged], "scene:ab|action:cd^"],
    ["scene:ab|action:cd^", [merged, typed(0), typed(3)], "scene:XabX|action:cd^"],
    ["scene:ab|action:cd^", [merged, removed(0)], "action:^"],
    [
      "action:a^b",
      [removed(0), inserted({ id: id(5), kind: ":scene", content: { t: "New" } })],
      "scene:New|action:^",
    ],
  ])(
    "that takes the line of %j away leaves what is typed on a paragraph of its own",
    (before, edits, expected) => {
      const at = editor(before);
      const events = edits.map((edit) => edit(at));
      expect(at.run(...events)).not.toContain("^");
      expect(at.run(event(":focus/restore"), event(":focus/write-on"))).toBe(expected);
    },
  );

  test.each([
    ["title", []],
    ["lines", [{ kind: ":general" }]],
  ])(
    "that deletes a note in whose %s somebody writes leaves them the note for what they type on",
    (part, lines) => {
      const at = editor("action:a");
      const notes = [":document", ":notes"] as const;
      const line: Paragraph = { id: id(5), kind: ":general", content: { t: "old" } };
      const note: Paragraph = {
        id: id(6),
        kind: ":document/note",
        title: { t: "Ideas" },
        "paragraph-order": [],
      };
      const within = childOrder(id(6));
      const operations: readonly DocumentOperation[] = [
        [":insert-paragraphs-after", { path: notes, paragraphs: [note] }],
        [":insert-paragraphs-after", { path: within, paragraphs: [line] }],
      ];
      at.run(
        ...remoteOpEvents(operations),
        part === "title"
          ? event(":focus/set", { "paragraph-id": id(6), "order-path": notes, field: ":title" })
          : event(":focus/set", { "paragraph-id": id(5), "order-path": within }),
      );
      at.run(...remoteOpEvents(inverseOf(operations)));
      expect(orderParagraphs(at.system.state, notes)).toEqual([]);
      at.run(event(":focus/write-on"));
      expect(orderParagraphs(at.system.state, notes)).toMatchObject([{ title: { t: "Ideas" } }]);
      expect(orderParagraphs(at.system.state, within)).toMatchObject(lines);
      // Now it is there, as after a co-writer's undo.
      at.run(event(":focus/write-on"));
      expect(orderParagraphs(at.system.state, notes)).toHaveLength(1);
    },
  );

  test.each([
    ["written", "action:^", []],
    ["pasted", "action:x|action:y^", [pasteLines]],
  ])("that deletes the text and is taken back has what was %s meanwhile in its place", (_, lines, more) => {
    const at = editor("scene:a|action:b^|scene:c", { state: { topic: [":drafts", "draft"] } });
    const removal: readonly DocumentOperation[] = [
      [":remove-paragraphs-after", { path, paragraphs: orderParagraphs(at.system.state) }],
      [
        ":insert-paragraphs-after",
        { path, paragraphs: [{ id: id(5), kind: ":scene", content: { t: "New" } }] },
      ],
    ];
    at.run(...remoteOpEvents(removal));
    at.run(event(":focus/write-on"));
    expect(at.run(...more.map((key) => key(at)))).toBe(`scene:New|${lines}`);
    const written = (at.system.state.edit?.history?.undos ?? []).flatMap(({ change }) => change);
    const { operations } = undoStep(at.system.state, removal, written);
    expect(at.run(...remoteOpEvents(operations))).toBe(`scene:a|action:b|${lines}|scene:c`);
  });

  test("that deletes the line of a paste whose pictures are being fetched leaves that a place", () => {
    const at = editor("scene:a|action:^|scene:c", { state: { topic: [":drafts", "draft"] } });
    const paragraphs = [{ kind: ":action", content: { t: "x" } }];
    const paste = event(":paste", { ...at.here, paragraphs, "uploaded?": true });
    expect(at.run(removed(1)(at), paste)).toBe("scene:a|action:x^|scene:c");
  });

  const removedAll: Key = (at) =>
    event(":remove-paragraphs-after", { ...remote, path, paragraphs: orderParagraphs(at.system.state) });
  const toStash: Key = () =>
    event(":paragraphs/move", { ...remote, "paragraph-ids": [id(1)], "to-path": childOrder(id(7)) });
  const stash = [":document", ":stash"] as const;
  const item: Paragraph = { id: id(7), kind: ":stash-item", "paragraph-order": [] };
  const newItem: Key = () =>
    event(":insert-paragraphs-after", { ...remote, path: stash, paragraphs: [item] });
  test.each<readonly [string, string, readonly Key[], string]>([
    ["deletes", "scene:ab|action:c^d|shot:e", [removed(1)], "scene:ab|action:c12^d|shot:e"],
    ["deletes it and all others", "scene:ab|action:c^d", [removedAll], "action:c12^d"],
    ["stashes", "scene:ab|action:c^d|shot:e", [toStash], "scene:ab|action:c12^d|shot:e"],
    [
      "stashes, in which a third one goes on,",
      "scene:ab|action:c^d|shot:e",
      [newItem, toStash, typed(0, 1)],
      "scene:ab|action:Xc12^d|shot:e",
    ],
    ["joins to a heading", "scene:ab|action:cd^", [merged], "scene:ab|action:cd12^"],
  ])("that %s the line of somebody who writes leaves them their sentence", (_, before, edits, expected) => {
    const at = editor(before);
    const type = (i: string) => {
      const { offset } = lookup(at.system.state.edit?.selection?.focused, id(1)) ?? {};
      const p = typeof offset === "number" ? offset : paragraph(at, 1).content!.t.length;
      return event(":change-content", { "paragraph-id": id(1), change: [{ p, i }] });
    };
    at.run(type("1"));
    for (const edit of edits) at.run(edit(at));
    at.run(event(":focus/write-on"));
    expect(at.run(type("2"))).toBe(expected);
    // What the window did by itself is no step.
    const done = at.system.state.edit?.history?.undos?.flatMap(({ change }) => change) ?? [];
    expect(new Set(done.map(([kind]) => kind))).toEqual(new Set([":change-content"]));
  });

  const footnotes = [":document", ":footnotes"] as const;
  const inner = childOrder(id(7));
  const alternates = childOrder(id(7), ":alts");
  type Standing = readonly [order: OrderPath, paragraph: Paragraph];
  const translated: Standing = [
    path,
    { id: id(8), kind: ":action", translations: dict([["de", { t: "x" }]]) },
  ];
  const line: Standing = [path, { id: id(7), kind: ":action" }];
  const note: Standing = [footnotes, { id: id(8), kind: ":footnote" }];
  const footnote: Standing = [footnotes, { id: id(7), kind: ":footnote" }];
  const reference: Standing = [inner, { id: id(8), kind: ":reference", suffix: { t: "x" } }];
  test.each<readonly [string, Field, readonly Standing[], readonly Standing[]]>([
    ["line of a translation", [":translations", "de"], [translated], [translated]],
    ["line of an alternate", ":content", [line, [alternates, { id: id(8), kind: ":action" }]], [line]],
    ["footnote", ":content", [note], [note]],
    ["reference", ":suffix", [footnote, reference], [reference]],
    ["footnote with the reference", ":suffix", [footnote, reference], [reference, footnote]],
  ])("that deletes the %s in which somebody writes leaves them that", (_, field, all, taken) => {
    const { system, run } = editor("action:a");
    for (const [order, each] of all)
      run(...remoteOpEvents([[":insert-paragraphs-after", { path: order, paragraphs: [each] }]]));
    run(event(":focus/set", { "paragraph-id": id(8), "order-path": all.at(-1)![0], field, offset: 0 }));
    const { document } = system.state;
    const removals = taken.map(
      ([order, each]): DocumentOperation => [":remove-paragraphs-after", { path: order, paragraphs: [each] }],
    );
    run(...remoteOpEvents(exactOperations(system.state, removals)));
    expect(focusedId(system.state)).toBeUndefined();
    run(event(":focus/write-on"));
    expect(print(system.state.document)).toBe(print(document));
    expect(system.state.edit?.tfm).toMatchObject({ "paragraph-id": id(8), field, offset: 0 });
  });

  test("that takes a line of a note into the text takes along who writes in it", () => {
    const { system, run } = editor("action:a");
    const note: Standing = [[":document", ":notes"], { id: id(7), kind: ":document/note" }];
    const written: Standing = [inner, { id: id(8), kind: ":general", content: { t: "xy" } }];
    for (const [order, each] of [note, written])
      run(...remoteOpEvents([[":insert-paragraphs-after", { path: order, paragraphs: [each] }]]));
    const caret = { "paragraph-id": id(8), "order-path": inner, offset: 1 };
    run(event(":focus/set", caret));
    const move = { "from-path": inner, "from-id": null, "to-path": path, "to-id": id(0) };
    run(...remoteOpEvents([[":paragraphs/move", { ...move, "paragraph-ids": [id(8)] }]]));
    // Its field in the note is still there for a moment.
    run(event(":focus/selection-changed", caret));
    expect(system.state.edit?.selection).toMatchObject({ "focus-id": id(8), "order-path": path });
  });

  const thirdTypes: DocumentOperation = [
    ":change-content",
    { "paragraph-id": id(0), change: [{ p: 1, i: "X" }] },
  ];
  test.each<readonly [string, (state: State, since: Operations) => Operations, string]>([
    [
      "a third writes in it too",
      (_, since) => transformOpLists(since, [thirdTypes])[1].flat(),
      "action:aXb|action:1^d|shot:e",
    ],
    [
      "its removal is undone",
      (state, [removal, ...since]) => undoStep(state, [removal!], since).operations,
      "action:ab|action:1^d|shot:e",
    ],
  ])(
    "that deletes a line while somebody cuts it and writes on leaves its text once when %s",
    (_, edit, expected) => {
      const at = editor("action:ab^cd|shot:e", { state: { topic: [":drafts", "draft"] } });
      const removal = exactOperations(at.system.state, [
        [":remove-paragraphs-after", { path, paragraphs: [paragraph(at, 0)] }],
      ]);
      at.run(split(at));
      const half = { "paragraph-id": focusedId(at.system.state)! };
      at.run(event(":change-content", { ...half, change: [{ p: 0, d: "c" }] }));
      const steps = () => at.system.state.edit?.history?.undos ?? [];
      const own = steps().flatMap(({ change }) => change);
      at.run(...remoteOpEvents(transformOpLists(removal, own)[0]), event(":focus/write-on"));
      const back = steps().at(-1)!["remote-opss"]!.flat();
      at.run(event(":change-content", { ...half, change: [{ p: 0, i: "1" }] }));
      const since = [...removal, ...back, ...steps().at(-1)!.change];
      expect(at.run(...remoteOpEvents(edit(at.system.state, since)))).toBe(expected);
    },
  );

  test("that deletes a line while somebody cuts it, and is undone before they write on, leaves them their place", () => {
    const at = editor("action:ab^cd|shot:e");
    const removal = exactOperations(at.system.state, [
      [":remove-paragraphs-after", { path, paragraphs: [paragraph(at, 0)] }],
    ]);
    at.run(split(at));
    const half = { "paragraph-id": focusedId(at.system.state)! };
    at.run(event(":change-content", { ...half, change: [{ p: 0, d: "c" }] }));
    at.run(event(":focus/set", { ...half, "order-path": path, offset: 1 }));
    const own = (at.system.state.edit?.history?.undos ?? []).flatMap(({ change }) => change);
    at.run(...remoteOpEvents(transformOpLists(removal, own)[0]), ...remoteOpEvents(inverseOf(removal)));
    expect(at.run(event(":focus/restore"), event(":focus/write-on"))).toBe("action:abcd^|shot:e");
  });

  test("that is taken back gives the line its caret again", () => {
    const at = editor("action:a^b");
    const line = paragraph(at, 0);
    at.run(removed(0)(at), inserted(line)(at));
    expect(at.run(event(":focus/restore"))).toBe("action:a^b");

    const joined = editor("scene:ab|action:cd^");
    // Safe: an operation's event has its parameters.
    const merge = merged(joined) as unknown as DocumentOperation;
    joined.run(...remoteOpEvents([merge]), ...remoteOpEvents(inverseOf([merge])));
    expect(joined.run(event(":focus/restore"))).toBe("scene:ab|action:cd^");
  });

  test.each([
    ["drops the rest of the word", [], true],
    ["drops nothing that is written elsewhere by now", [event(":focus/blur")], undefined],
  ])("that takes a card away %s", (_, between, drops) => {
    const { system, run } = editor("action:a");
    const card = { id: id(9), kind: ":outline/beat", title: { t: "Dusk" } } as const;
    const cards = [":document", ":outline", ":beats"] as const;
    run(...remoteOpEvents([[":insert-paragraphs-after", { path: cards, paragraphs: [card] }]]));
    run(event(":focus/set", { "paragraph-id": card.id, "order-path": cards, field: ":title" }), ...between);
    run(...remoteOpEvents([[":remove-paragraphs-after", { path: cards, paragraphs: [card] }]]));
    expect(system.effect("drop-typing")).toBe(drops);
  });

  test("moves the caret also while its writer looks for another element", () => {
    const { run, here } = editor("action:ab^cd");
    const before = remoteOpEvents([
      [":change-content", { "paragraph-id": here["paragraph-id"], change: [{ p: 0, i: "xx" }] }],
    ]);
    const toggle = event(":element-mode/toggle");
    expect(run(toggle, ...before, toggle)).toBe("action:xxab^cd");
  });

  test("that makes a parenthetical of a speech closes it behind what its writer types", () => {
    const { run, system, document } = editor("dialogue:soft^");
    run(event(":paragraphs/set-kind", { "paragraph-id": id(0), kind: ":parens" }));
    const changing = (system.state.edit?.history?.undos ?? []).flatMap(({ change }) => change);
    const typing: DocumentOperation = [
      ":change-content",
      { "paragraph-id": id(0), change: [{ p: 4, i: "ly" }] },
    ];
    for (const [first, second] of [
      [[typing], changing],
      [changing, [typing]],
    ] as const) {
      const all = [...first, ...transformOpLists(first, second)[1].flat()];
      expect(paragraphById(applyDocumentOperations({ document }, all), id(0))?.content?.t).toBe("(softly)");
    }
  });

  test.each([1, 200])("in one of %i paragraphs at once keeps the caret at its word", (count) => {
    const line = "Anna waits^ and then Anna leaves";
    const at = editor(
      Array.from({ length: count }, (_, index) => `action:${index ? "Anna" : line}`).join("|"),
    );
    const replacing = Array.from({ length: count }, (_, index) =>
      (index ? [0] : [20, 0]).map((p): DocumentOperation => {
        const change = [
          { p, d: "Anna" },
          { p, i: "Maria" },
        ];
        return [":change-content", { "paragraph-id": id(index), change }];
      }),
    ).flat();
    expect(at.run(...remoteOpEvents(replacing)).split("|")[0]).toBe(
      "action:Maria waits^ and then Maria leaves",
    );
    const told = at.system.effects.flatMap(([, sent]) => sent);
    expect(told).toContainEqual({
      "paragraph-id": id(0),
      command: [
        ":quill/change-text",
        [
          { p: 20, d: "Anna" },
          { p: 20, i: "Maria" },
        ],
      ],
    });
  });

  test.each([
    [":start", "action:a^boatb"],
    [":end", "action:aboat^b"],
  ] as const)("that brings back words leaves the caret at their %s", (at, expected) => {
    const change = [{ p: 1, i: "boat" }];
    const back = event(":change-content", { ...remote, "paragraph-id": id(0), "writer-at": at, change });
    expect(editor("action:a^b").run(back)).toBe(expected);
  });

  test("reaches the field's editor, which the writer's own typing must not", () => {
    const at = editor("action:ab");
    at.run(event(":change-content", { "paragraph-id": id(0), change: [{ p: 0, i: "a" }] }));
    expect(at.system.effect("send-commands")).toBeUndefined();
    at.run(typed(0)(at));
    expect(at.system.effect("send-commands")).toMatchObject([
      { command: [":quill/change-text", [{ p: 0, i: "X" }]] },
    ]);
  });

  test("keeps the page lock of what it inserts", () => {
    const at = editor("action:a^");
    const locked: Paragraph = { id: id(5), kind: ":action", "locked-page": { base: 2 } };
    expect(at.run(event(":insert-paragraphs-after", { ...remote, path, paragraphs: [locked] }))).toBe(
      "action:|action:a^",
    );
    expect(paragraph(at, 5)).toEqual(locked);
  });
});

test.each([
  ["t", "transition:^"],
  ["3", "character:^"],
  ["z", "action:^"],
  ["Enter", "action:|action:^"],
])("%s ends the choice of a kind", (key, expected) => {
  const at = editor("action:^");
  expect(at.run(event(":element-mode/activate", at.here), event(":element-mode/key", { key }))).toBe(
    expected,
  );
  expect(at.system.state.edit?.["element-mode"]?.["active?"]).toBeFalsy();
});

test("a format goes to where typing has moved the selection, after the kind's own have become marks", () => {
  const at = editor("scene:abc^");
  const selected = { ...at.here, offset: 1, length: 2 };
  at.run(
    event(":focus/selection-changed", selected),
    event(":change-content", { "remote?": true, "paragraph-id": id(0), change: [{ p: 0, i: "X" }] }),
    event(":focus/format", { format: [":upper-case"] }),
  );
  expect(at.system.effect("send-commands")).toMatchObject([
    { command: [":quill/change-text", [{ p: 0, l: 4, m: { "upper-case": true } }]] },
    { command: [":quill/toggle-formats", [":upper-case"], { offset: 2, length: 2 }] },
  ]);
  const change = [{ p: 2, l: 2, m: { "upper-case": null } }];
  at.run(event(":change-content", { "paragraph-id": id(0), change }));
  // Undone as a whole: a paragraph that kept these marks would follow its kind no more.
  expect(at.system.state.edit?.history?.undos).toHaveLength(1);
});

test("the caret comes back once to where typing had left it", () => {
  const at = editor("action:a^b");
  const typing = event(":change-content", { "paragraph-id": id(0), change: [{ p: 1, i: "xy" }] });
  expect(at.run(typing, event(":focus/blur"))).toBe("action:axyb");
  expect(at.run(event(":focus/restore"))).toBe("action:axy^b");
  expect(at.run(event(":focus/unset"), event(":focus/restore"))).toBe("action:axyb");
});

test("nothing that closes over the board gives a caret to the page behind it", () => {
  const at = editor("action:a^b");
  const flag = ":outline/board?";
  at.run(event(":focus/blur"), event(":ui/toggle", { flag, "open?": true }));
  for (const back of [event(":focus/restore"), event(":focus/regain", { "order-path": path, index: 0 })])
    expect(at.run(back)).toBe("action:ab");
  expect(at.run(event(":ui/toggle", { flag, "close?": true }), event(":focus/restore"))).toBe("action:a^b");
});

test("what was selected from its end comes back that way round, also when others write before it", () => {
  const at = editor("action:abcd^");
  at.run(
    event(":focus/selection-changed", { ...at.here, offset: 1, length: 2, "backwards?": true }),
    event(":change-content", { "remote?": true, "paragraph-id": id(0), change: [{ p: 0, i: "X" }] }),
    event(":focus/blur"),
    event(":focus/restore", { "selected?": true }),
  );
  expect(at.system.effect("send-commands")).toMatchObject([
    { command: [":richtext/focus", { anchor: 4, head: 2 }] },
  ]);
});

test("a new note is known as a document of its own", () => {
  const at = editor("action:a");
  const note: Paragraph = { id: id(7), kind: ":document/note" };
  at.run(
    event(":insert-paragraphs-after", { "remote?": true, path: [":document", ":notes"], paragraphs: [note] }),
  );
  const order = [":document", ":paragraphs", id(7), ":paragraph-order"];
  expect(lookup(at.system.state["doc-infos"], order)?.["doc-kind"]).toBe(":document/note");
});

test("alternates go first without a text and last with one, even an empty one, and leave the caret alone", () => {
  const at = editor("dialogue:a^b");
  const create = (content?: RichText) =>
    event(":alts/create", { "paragraph-id": id(0), content, "focus-pos": { offset: 1 } });
  expect(at.run(create({ t: "one" }), create({ t: "" }), create())).toBe("dialogue:a^b");
  const alternates = orderParagraphs(at.system.state, childOrder(id(0), ":alts"));
  expect(alternates).toMatchObject(
    ["ab", "one", ""].map((t) => ({ content: { t }, "alt?": true, "parent-id": id(0) })),
  );

  at.run(event(":alts/create", { "paragraph-id": id(0), content: { t: "" }, "focus-alt?": true }));
  expect(focusedId(at.system.state)).toBe(paragraphById(at.system.state, id(0))?.alts?.[3]);
});

test("numbers are assigned in the main draft only", () => {
  const opened = (master: boolean, closes = false) => {
    const at = editor("action:a", { state: { edit: { draft: { master } } } as State });
    at.run(event(":doc-menu/open-panel", { kind: ":numbers", "close?": closes }));
    return [isUiToggled(at.system.state, ":settings/modal-open?"), Boolean(at.told(":notifications/show"))];
  };
  expect([opened(true), opened(false), opened(false, true)]).toEqual([
    [true, false],
    [false, true],
    [false, false],
  ]);
});

test("a script from a mail, with an empty line below each paragraph, keeps its speeches", () => {
  const at = editor("action:^", { state: { topic: [":drafts", "draft"] } });
  const text = "ANN\n\nWho is it?\n\nANN\n\nNobody.";
  expect(at.run(event(":paste", { ...at.here, text, "recalled?": true }))).toBe(
    "character:ANN|dialogue:Who is it?|character:ANN|dialogue:Nobody.^",
  );
});

test("two pastes that wait for their pictures at once both come", () => {
  const at = editor("action:a^");
  const topic = at.system.state.topic!;
  const pictures = [4, 5].map((n) => ({ id: id(n), kind: ":image" }) as const);
  const goOn = event(":insert-paragraphs-after", { ...after(at), path, paragraphs: [] });
  at.run(
    ...pictures.map((each) =>
      event(":paste/upload-remote-images", { "paste-params": goOn, paragraphs: [each] }),
    ),
    ...pictures.map((each) => event(":paste/remote-images-uploaded", { topic, paragraphs: [each] })),
  );
  expect(at.run()).toBe("action:a|image:^|image:");
});

test("a paste that waits in vain for its pictures goes on without them", () => {
  const at = editor("action:a^");
  const picture = { id: id(4), kind: ":image", "__image-src": "https://example.com/a.png" } as const;
  const topic = at.system.state.topic!;
  const goOn = event(":insert-paragraphs-after", { ...after(at), path, paragraphs: [] });
  at.run(
    event(":paste/upload-remote-images", { "paste-params": goOn, paragraphs: [picture] }),
    event(":paste/remote-images-uploaded", { topic, paragraphs: [{ id: id(5), kind: ":image" }] }),
  );
  expect(at.run()).toBe("action:a^");
  vi.advanceTimersByTime(60_000);
  expect(orderParagraphs(at.system.state)[1]).toEqual({
    id: id(4),
    kind: ":image",
    "source-url": "https://example.com/a.png",
  });
});

test("who no longer waits for pasted pictures has the text at once, and the pictures later", () => {
  const at = editor("action:a^");
  const picture = { id: id(4), kind: ":image", "__image-src": "https://example.com/a.png" } as const;
  const topic = at.system.state.topic!;
  const goOn = event(":insert-paragraphs-after", { ...after(at), path, paragraphs: [] });
  const answer = { id: id(4), kind: ":image", "image-id": "i", "dims-px": [30, 20] } as const;
  at.run(
    event(":paste/upload-remote-images", { "paste-params": goOn, paragraphs: [picture] }),
    event(":paste/remote-images-uploaded", { topic, paragraphs: [picture], "closed?": true }),
  );
  expect(orderParagraphs(at.system.state)[1]).not.toHaveProperty("image-id");
  expect(at.told(":notifications/show")).toBeUndefined();
  at.run(event(":paste/remote-images-uploaded", { topic, paragraphs: [answer] }));
  expect(orderParagraphs(at.system.state)[1]).toMatchObject(answer);
});

test("paragraphs that move to another order leave the caret behind and take it back, and a removed card loses it", () => {
  const at = editor("action:a|action:b^|action:c");
  const item: Paragraph = { id: id(7), kind: ":stash-item", "paragraph-order": [] };
  const moved = at.run(
    event(":insert-paragraphs-after", { "remote?": true, path: [":document", ":stash"], paragraphs: [item] }),
    event(":paragraphs/move", { "paragraph-ids": [id(1)], "from-path": path, "to-path": childOrder(id(7)) }),
  );
  expect(moved).toBe("action:a^|action:c");
  const returned = at.run(
    event(":focus/set", { "paragraph-id": id(1), "order-path": childOrder(id(7)), offset: 0 }),
    event(":paragraphs/move", { "paragraph-ids": [id(1)], "from-path": childOrder(id(7)), "to-path": path }),
  );
  expect(returned).toBe("action:^b|action:a|action:c");

  const card: Paragraph = { id: id(8), kind: ":action" };
  at.run(event(":cards/add", { paragraph: card }), event(":focus/set", { "paragraph-id": id(8) }));
  expect(focusedId(at.system.state)).toBe(id(8));
  at.run(event(":cards/remove", { paragraph: card }));
  expect(focusedId(at.system.state)).toBeUndefined();

  const beats = [":document", ":outline", ":beats"] as const;
  const [beat, next] = [9, 10].map((each): Paragraph => ({ id: id(each), kind: ":outline/beat" }));
  at.run(
    event(":insert-paragraphs-after", { path: beats, paragraphs: [beat!, next!] }),
    event(":focus/set", { "paragraph-id": id(9), "order-path": beats, field: ":title" }),
    event(":remove-paragraphs-after", { "remote?": true, path: beats, paragraphs: [beat!] }),
  );
  expect(focusedId(at.system.state)).toBeUndefined();
});

test("while changes are tracked, the place of a deleted paragraph is flagged", () => {
  const state = { edit: { draft: { "tracking-base-id": "base" } } } as State;
  const at = editor("action:a|action:^", { state });
  at.run(enter(at), remove(":up")(at));
  expect(orderParagraphs(at.system.state)).toMatchObject([{ "del-after?": true }, {}]);

  const marked = editor("action:a|action:^", { fields: [{}, { ins: true }], state });
  marked.run(event(":paragraphs/delete", { ...marked.here, "paragraph-id": id(1), direction: ":up" }));
  expect(orderParagraphs(marked.system.state)[0]).not.toHaveProperty("del-after?");
});

test.each([
  ["Enter behind words in front of it", "scene:^EXT. PIER", ["N", "Enter"], "scene:N|scene:^EXT. PIER"],
  ["Backspace below it when it is empty", "action:|action:^Rain.", ["Backspace"], "action:^Rain."],
])("the first line of a copy about one beat stays the first: %s", (_, script, keys, expected) => {
  vi.stubGlobal("navigator", { platform: "", userAgent: "" });
  const config = { "focus-beat-id": "beat", "focus-paragraph-id": id(1) };
  const at = editor(`action:Above.|${script}`, {
    fields: [{}, { "beat-id": "beat" }],
    state: { edit: { draft: { info: { "excerpt-config": config } } } },
  });
  for (const key of keys) writeWithoutEditor(at.system.system, { key } as KeyboardEvent, undefined);
  expect(at.run()).toBe(`action:Above.|${expected}`);
  expect(paragraphById(at.system.state, id(1))?.["beat-id"]).toBe("beat");
});

test("Enter goes on where an older step no longer fits the line", () => {
  const change = [{ p: 5, i: "Rain" }];
  const undos = [{ change: [[":change-content", { "paragraph-id": id(0), change }]] }] as const;
  const at = editor("action:Night^Ann", { state: { edit: { history: { undos } } } });
  expect(at.run(split(at))).toBe("action:Night|action:^Ann");
});
