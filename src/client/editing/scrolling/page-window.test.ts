import { event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { pageWindowOpsOf } from "@client/core/window/page-window-ops";
import { dict, dictById, lookup, setIn } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import { pageBreaks } from "@model/document/analysis/analysis-readers";
import { emptyAnalysis, mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { pageLabelAt } from "@model/document/analysis/page-label";
import { makeScript } from "@model/document/fixtures";
import { mainOrder, orderIds, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { applyDocumentOperations, toPathOperations } from "@model/operations/applying/document-operations";
import { applyPathOperations } from "@model/operations/applying/path-operations";
import type { DocumentOperation } from "@model/operations/types";
import { lockPages } from "@model/production/page-locks";
import { expect, test } from "vitest";
import "@client/selection/select-events";
import "@client/shell/layout/layout-metrics";
import "@client/shell/layout/screen-keyboard";
import "../focus/focus-events";
import "../paragraphs/history-panel";
import "../modes/page-mask";
import "./page-window";
import { linesAbove, linesOf } from "./page-window-lines";
import "./scroll";
import "@features/commands/go-to";

const paragraph = (id: string): Paragraph => ({ id, kind: ":action", content: { t: "Rain." } });

/** Paragraphs "1" to "1000" of one line each, 20 px high, in a window of 800 px. */
function thousandLines(app: string) {
  const ids = Array.from({ length: 1000 }, (_, index) => `${index + 1}`);
  const system = testSystem({
    state: {
      "env-info": { app },
      "current-account": { id: "me", settings: setIn({}, [":view", ":page-zoom"], "4") },
      document: { paragraphs: dictById(ids.map(paragraph)), "paragraph-order": ids },
      edit: {
        analysis: {
          ...emptyAnalysis,
          heights: dict(ids.map((id) => [id, 1])),
          "total-lines": 1000,
          pages: 18,
        },
      },
    },
  });
  system.dispatch(event(":window/resized", { dimensions: [1600, 800] }));
  const scroll = (top: number) => {
    system.dispatch(event(":page/update-window", { "scroll-top": top }));
    const { "rendered-ids": shown = [], "top-paragraph-id": topId } =
      system.state.edit?.["page/window"] ?? {};
    return [shown[0], shown.at(-1), topId];
  };
  return { system, scroll };
}

test.each([
  ["plumetta", ["101", "290", "202"]],
  ["kestranepro", ["89", "278", "190"]],
])("%s: the window is the same from wherever the page comes, and ignores small moves", (app, expected) => {
  const { scroll } = thousandLines(app);
  expect(scroll(4000)).toEqual(expected);
  expect(scroll(4150)).toEqual(expected);
  expect(scroll(90_000)).toEqual(["1000", "1000", null]);
  expect(scroll(4000)).toEqual(expected);
});

test("the caret stays while its paragraph is drawn; going to one that isn't draws it at once", () => {
  const { system, scroll } = thousandLines("plumetta");
  const focusId = () => system.state.edit?.selection?.["focus-id"];
  system.dispatch(event(":focus/set", { "paragraph-id": "900", "order-path": mainOrder, "scroll?": true }));
  expect(system.effect("scroll-into-view")).toMatchObject({ "scroll-top": 899 * 20 });
  expect(system.state.edit?.["page/window"]?.["rendered-ids"]).toContain("900");
  scroll(17_000);
  expect(focusId()).toBe("900");
  scroll(0);
  expect(focusId()).toBeFalsy();
});

test("the written line comes back into sight, though lines of another length have taken it far away", () => {
  const { system } = thousandLines("plumetta");
  system.dispatch(event(":focus/set", { "paragraph-id": "900", "order-path": mainOrder, "scroll?": true }));
  system.dispatch(event(":page/update-window", { "scroll-top": 0, "passing?": true }));
  const drawn = () => system.state.edit?.["page/window"]?.["rendered-ids"];
  expect(drawn()).not.toContain("900");
  system.dispatch(event(":page/reveal-caret"));
  expect(drawn()).toContain("900");
});

test("the page finds a paragraph that was just moved, though the analysis knows its old place", () => {
  const state = analysed(60);
  const ids = orderIds(state);
  const system = testSystem({ state });
  system.dispatch(event(":window/resized", { dimensions: [1600, 800] }));
  system.dispatch(event(":focus/set", { "paragraph-id": ids.at(-1)!, "scroll?": true }));
  const moved = ids.slice(-300);
  const move: DocumentOperation = [":paragraphs/move", { "paragraph-ids": moved, "to-id": ids[9] }];
  applyToState(system.system, [...pageWindowOpsOf(system.state, [move]), ...toPathOperations(move)]);
  system.dispatch(event(":focus/scroll-to", { "paragraph-id": moved[0], "order-path": mainOrder }));
  expect(system.state.edit?.["page/window"]?.["rendered-ids"]).toContain(moved[0]);
});

function analysed(pages: number, made: State = makeScript({ pages })): State {
  return { ...made, edit: { analysis: mergeAnalysis(undefined, analyseDocument(made)) } };
}

test("the sums of sections give the same heights as adding up every paragraph, also past unanalysed ones", () => {
  const before = analysed(20);
  const order = orderIds(before).toSpliced(200, 0, "new");
  const state = setIn(setIn(before, mainOrder, order), [":document", ":paragraphs", "new"], paragraph("new"));
  let lines = 0;
  for (const [index, id] of order.entries()) {
    // Later sections learn of the new paragraph's two lines with the next analysis.
    expect([0, 2]).toContain(lines - linesAbove(state, order, index));
    lines += linesOf(state, id);
  }
});

test("going to a page or scene that isn't there lands on the nearest; there is no scene 0", () => {
  const state = analysed(6);
  const scenes = state.edit!.analysis!["outline-order"];
  const goTo = (number: number, isScene = false) => {
    const system = testSystem({ state });
    system.dispatch(event(":focus/go-to", { number, "scene?": isScene }));
    return system.events()[1]?.[1];
  };
  expect(goTo(0)).toMatchObject({ "paragraph-id": orderIds(state)[0] });
  expect(goTo(999)).toEqual(goTo(state.edit!.analysis!.pages! + 1));
  expect(goTo(99, true)).toMatchObject({ "paragraph-id": scenes.at(-1) });
  expect(goTo(0, true)).toMatchObject({ message: "Scene not found", "disappear-after": 1000 });
});

test("a narrow window, which shows no pages, goes to the same place", () => {
  const state = analysed(6);
  const narrow = {
    ...state,
    "env-info": { ...state["env-info"], window: { "narrow?": true } },
    edit: { analysis: { ...emptyAnalysis, "total-lines": 300 } },
  };
  const [there, here] = [state, narrow].map((each) => {
    const system = testSystem({ state: each });
    system.dispatch(event(":focus/go-to", { number: 4 }));
    return system.events()[1]?.[1];
  });
  expect(here).toMatchObject({ "paragraph-id": expect.any(String) });
  expect(here).toEqual(there);
});

test.each([
  ["2a", true],
  ["2B", false],
])("of scenes with letters, only the one that has it is found by %s", (number, isThere) => {
  const before = analysed(6);
  const [, second = ""] = before.edit!.analysis!["outline-order"];
  const path = [":document", ":paragraphs", second, ":scene-number"];
  const system = testSystem({ state: analysed(6, setIn(before, path, { base: 2, sub: [0] })) });
  system.dispatch(event(":focus/go-to", { number, "scene?": true }));
  const found = isThere ? { "paragraph-id": second } : { message: "Scene not found" };
  expect(system.events()[1]?.[1]).toMatchObject(found);
});

test("a scene is found by its own number before its place", () => {
  const before = analysed(6);
  const [, second = ""] = before.edit!.analysis!["outline-order"];
  const path = [":document", ":paragraphs", second, ":scene-number"];
  const system = testSystem({ state: analysed(6, setIn(before, path, { base: 4 })) });
  system.dispatch(event(":focus/go-to", { number: 4, "scene?": true }));
  expect(system.events()[1]?.[1]).toMatchObject({ "paragraph-id": second });
});

test("a locked page is found by each number that it stands for", () => {
  const loose = makeScript({ pages: 10 });
  const locking = lockPages(loose);
  const locked = applyDocumentOperations(loose, locking.status === ":locked" ? locking.operations : []);
  const paragraphs = orderParagraphs(locked).filter((line) =>
    [5, 6].includes(line["locked-page"]?.base ?? 0),
  );
  const cut = applyDocumentOperations(locked, [
    [":remove-paragraphs-after", { path: mainOrder, paragraphs }],
  ]);
  const state = analysed(10, cut);
  const labels = pageBreaks(state.edit!.analysis!).map((_, page) =>
    pageLabelAt(state.edit!.analysis!, page, state.document?.format, null),
  );
  expect(labels.slice(0, 6)).toEqual(["1", "2", "3", "4", "5-7", "8"]);
  const found = [4, 5, 6, 7, 8].map((number) => {
    const system = testSystem({ state });
    system.dispatch(event(":focus/go-to", { number }));
    const to = system.events()[1]?.[1] as { readonly "paragraph-id": string };
    return labels[pageBreaks(state.edit!.analysis!).indexOf(to["paragraph-id"])];
  });
  expect(found).toEqual(["4", "5-7", "5-7", "5-7", "8"]);
});

test("a mask shows one scene, with what is written into it, until it is lifted", () => {
  const state = analysed(6);
  const system = testSystem({ state });
  const { "nav-items": items, "nav-items-order": order } = state.edit!.analysis!;
  const shown = () => system.state.edit?.["page/window"]?.["rendered-ids"];
  const idsOf = (item: string) => lookup(items, item)!["paragraph-ids"];
  const short = order.slice(1).find((item) => idsOf(item).length < 40)!;
  const scene = idsOf(short);
  system.dispatch(event(":window/resized", { dimensions: [1600, 800] }));
  system.dispatch(event(":page/mask", { "item-id": "gone" }));
  expect(system.state.edit?.["page/mask"]).toBeUndefined();
  const selected = { "anchor-id": orderIds(state)[0]!, "focus-id": scene[1]!, "order-path": mainOrder };
  system.dispatch(event(":selection/select-paragraphs", selected));
  system.dispatch(event(":page/mask", { "item-id": short }));
  expect(shown()).toEqual(scene);
  // No key removes what isn't shown.
  expect(system.state.edit?.selection).toMatchObject({ "macro?": false, "focus-id": scene[1] });
  system.dispatch(event(":focus/set", { "paragraph-id": orderIds(state)[0]! }));
  expect(system.state.edit?.selection?.["focus-id"]).toBe(scene[0]);
  applyToState(system.system, toPathOperations(insert("new", scene.at(-1)!)));
  system.dispatch(event(":page/refit-window"));
  expect(shown()).toEqual([...scene, "new"]);
  // A co-writer goes on elsewhere.
  applyToState(system.system, toPathOperations(insert("elsewhere", orderIds(state).at(-1)!)));
  system.dispatch(event(":page/refit-window"));
  expect(shown()).toEqual([...scene, "new"]);
  // What was written in it stays in sight when its old paragraphs go.
  applyToState(system.system, toPathOperations(remove(...scene)));
  system.dispatch(event(":page/refit-window"));
  expect(shown()).toContain("new");
  system.dispatch(event(":page/unmask"));
  expect(shown()?.[0]).toBe(orderIds(state)[0]);
});

const insert = (id: string, after: string | null): DocumentOperation => [
  ":insert-paragraphs-after",
  { paragraphs: [paragraph(id)], "after-paragraph-id": after },
];
const remove = (...ids: string[]): DocumentOperation => [
  ":remove-paragraphs-after",
  { paragraphs: ids.map(paragraph) },
];

test.each([
  ["an insertion after an insertion", "cd", [insert("x", "c"), insert("y", "x")], "cxyd"],
  ["nothing from outside", "cd", [insert("x", "a"), insert("y", null), remove("e")], "cd"],
  ["the front while it is at the front", "ab", [insert("x", null)], "xab"],
  ["what replaces all that it held", "cd", [remove("c", "d"), insert("x", "b")], "x"],
  ["a move", "bcd", [[":paragraphs/move", { "paragraph-ids": ["b"], "to-id": "d" }]], "cdb"],
] satisfies [string, string, DocumentOperation[], string][])(
  "the window takes %s",
  (_, shown, operations, expected) => {
    const state: State = {
      document: { paragraphs: dict(), "paragraph-order": [..."abcde"] },
      edit: { "page/window": { "rendered-ids": [...shown] } },
    };
    const after = applyPathOperations(state, pageWindowOpsOf(state, operations));
    expect(after.edit?.["page/window"]?.["rendered-ids"]?.join("")).toBe(expected);
  },
);

test("the history takes room beside the page, and gives it back when it is asked for again", () => {
  const { system } = thousandLines("kestranepro");
  const open = () => system.dispatch(event(":history/open", { "paragraph-id": "1" }));
  open();
  system.dispatch(event(":aux-view/set-mode", { mode: ":stash", "close?": true }));
  expect(system.state.edit?.["aux-view"]).toMatchObject({ mode: ":history", width: 640 });
  open();
  expect(system.state.edit?.["aux-view"]).toMatchObject({ mode: null, width: 0 });
});
