// Each action that removes or moves a part of the story, beside headings that have no card and a card that a filter
// leaves out. Nothing may go or come elsewhere that wasn't marked or named, and one undo brings back all.
import "@client/clipboard/client";
import "@client/editing/client";
import "@client/selection/client";
import "@client/sync/undo";
import "@features/outline/beats/beat-events";
import "@features/outline/board/board-events";
import "@features/outline/contents/contents-events";
import "@features/outline/elements/rename-together";
import "@features/production/pages/number-events";
import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, equal } from "@model/data";
import { headingLevel } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { type HoldsOutline, insertOp } from "@model/outline/beat-ops";
import { beatsPath, listPath, setFieldOps } from "@model/outline/cards";
import { actsOf, beatsIn, headingsWithin, type Ids, sectionsOf } from "@model/outline/outline";
import { after, boardOf, id, outline, scriptOf } from "@model/outline/test-outline";
import type { Flavour } from "../../../scripts/flavours.js";

/** Each beat has a heading "A1" and a line "A2". In a document the first beat of an act is its title. */
const LEVELS = { A: 1, B: 2, C: 2, D: 1, E: 2, F: 2 };

function story(flavour: Flavour): HoldsOutline {
  const plain = outline("One: A B C | Two: D E F", flavour === "kestrane" ? "kestranepro" : flavour);
  if (flavour === "kestrane") return plain;
  const kinds = Object.entries(LEVELS).flatMap(([name, level]) => [
    ...setFieldOps(paragraphById(plain, id(`${name}1`)), ":kind", `:heading-${level}`),
    ...setFieldOps(paragraphById(plain, id(name)), ":title", { t: `${name}1` }),
  ]);
  return after(plain, kinds);
}

const columnOf = (state: HoldsOutline, beat: string): Ids =>
  actsOf(state).find((act) => act.includes(id(beat))) ?? [];
const behind = (state: HoldsOutline, beat: string): Ids => {
  const column = columnOf(state, beat);
  return column.slice(column.indexOf(id(beat)));
};

type Beside = (state: HoldsOutline, beat: string) => HoldsOutline & Pick<State, "edit">;

const heading =
  (level: number): Beside =>
  (state, beat) => {
    const kind = state["env-info"]?.app === "plumetta" ? `:heading-${level}` : ":scene";
    const lines = [kind, ":general"].map((each, k) =>
      newParagraph(each as (typeof mainOrder)[1], { content: { t: `N${k + 1}` } }),
    );
    return after(state, [insertOp(mainOrder, id(`${beat}2`), lines)]);
  };

const beside: Readonly<Record<string, Beside>> = {
  nothing: (state) => state,
  "a chapter without a card": heading(1),
  "a section without a card": heading(2),
  "a part without a card": heading(3),
  "a card on its line": (state, beat) => {
    const moment = newParagraph(":outline/beat", { title: { t: "M" } });
    return after(state, [
      insertOp(beatsPath, null, [moment]),
      ...setFieldOps(paragraphById(state, id(`${beat}2`)), ":beat-id", moment.id),
    ]);
  },
  "a card that the filter leaves out": (state, beat) => {
    const plot = newParagraph(":outline/plot");
    const others = actsOf(state)
      .flat()
      .filter((each) => each !== behind(state, beat)[1]);
    const refs = dict([[plot.id, true]]);
    const ops = others.flatMap((each) => setFieldOps(paragraphById(state, each), ":refs", refs));
    const marked = after(state, [insertOp(listPath("plots"), null, [plot]), ...ops]);
    return { ...marked, edit: { cards: { filter: { refs } } } };
  },
};

type Action = {
  readonly does: (state: HoldsOutline, beat: string) => readonly AppEvent[];
  /** Without it, the beat alone. */
  readonly marks?: (state: HoldsOutline, beat: string) => Ids;
  /** All its words stay in the text. */
  readonly "keeps?"?: boolean;
};

const drop = (how: object) => (_: HoldsOutline, beat: string) => [
  event(":board/drop-beat", { "from-id": id(beat), ...how }),
];
const dropColumn = (to: string | null): Action => ({
  does: (state, beat) => [
    event(":board/drop-act", { "from-id": columnOf(state, beat)[0]!, "to-id": to && id(to) }),
  ],
  marks: columnOf,
  "keeps?": true,
});
const lines = (state: HoldsOutline, beat: string) =>
  orderParagraphs(state, null, [id(`${beat}1`), id(`${beat}2`)]);

const actions: Readonly<Record<string, Action>> = {
  "remove the card": { does: (_, beat) => [event(":outline.beats/remove", { "beat-id": id(beat) })] },
  "remove the card alone": {
    does: (_, beat) => [event(":outline.beats/remove", { "beat-id": id(beat), "keep-script?": true })],
    "keeps?": true,
  },
  "move the card to the inbox": {
    does: (_, beat) => [event(":outline.beats/disconnect", { "beat-id": id(beat) })],
    "keeps?": true,
  },
  "remove the selected cards": {
    does: (state, beat) => [
      event(":board/select", { "beat-id": id(beat) }),
      event(":board/select", { "beat-id": behind(state, beat).at(-1)! }),
      event(":outline.beats/remove-selected", {}),
    ],
    marks: (state, beat) => {
      const hasFilter = "edit" in state;
      return behind(state, beat).filter((_, k) => !(hasFilter && k === 1));
    },
  },
  "remove the column": {
    does: (state, beat) => [event(":board/remove-column", { "beat-ids": columnOf(state, beat) })],
    marks: columnOf,
  },
  "drag the card to the front": { does: drop({ "to-id": id("A") }), "keeps?": true },
  "drag the card to the end": { does: drop({ "to-id": id("F") }), "keeps?": true },
  "drag the column to the front": dropColumn(null),
  "drag the column to the end": dropColumn("D"),
  "delete the heading": {
    does: (state, beat) => [
      event(":remove-paragraphs-after", { path: mainOrder, paragraphs: lines(state, beat).slice(0, 1) }),
    ],
  },
  "delete the heading and its line": {
    does: (state, beat) => [
      event(":remove-paragraphs-after", { path: mainOrder, paragraphs: lines(state, beat) }),
    ],
  },
  "cut the heading": {
    does: (state, beat) => [
      event(":clipboard/copy-paragraphs", {
        paragraphs: lines(state, beat).slice(0, 1),
        "full-paragraph-id": id(`${beat}1`),
        "cut?": true,
      }),
    ],
  },
  "delete the selected lines": {
    does: (_, beat) => [
      event(":selection/select-paragraphs", {
        "order-path": mainOrder,
        "anchor-id": id(`${beat}1`),
        "focus-id": id(`${beat}2`),
      }),
      event(":selection/delete", {}),
    ],
  },
  "drag its row to the end": {
    does: (_, beat) => [
      event(":nav-outline/drag", { "paragraph-id": id(beat) }),
      event(":nav-outline/drop", { "target-id": id("F") }),
    ],
    "keeps?": true,
  },
  "omit the scene": {
    does: (_, beat) => [event(":scenes/omit", { "paragraph-id": id(`${beat}1`), "order-path": mainOrder })],
  },
};

type Line = { readonly word: string; readonly above: string | undefined };

/** With the heading under which each stands. */
function linesOf(state: HoldsOutline): readonly Line[] {
  let above: string | undefined;
  return orderParagraphs(state).map(({ kind, content }) => {
    const word = content?.t ?? "";
    if (kind === ":scene" || headingLevel(kind) > 0) above = word;
    return { word, above };
  });
}

const actNames = (state: HoldsOutline) =>
  new Map(
    actsOf(state).flatMap((act) => act.map((beat) => [beat, paragraphById(state, act[0])?.["act-name"]])),
  );

function faultOf(
  start: HoldsOutline & Pick<State, "edit">,
  action: Action,
  beat: string,
): string | undefined {
  const marked = action.marks?.(start, beat) ?? [id(beat)];
  const own = marked.map((each) => `${each}1`);
  const levels = new Map(orderParagraphs(start).map(({ kind, content }) => [content?.t, headingLevel(kind)]));
  const highest = Math.min(...own.map((each) => levels.get(each) ?? 0));
  // A menu names what goes along. In a document that lies below what is marked.
  const isBelow = (word: string) => highest === 0 || (levels.get(word) ?? 0) > highest;
  const named = new Set([...own, ...headingsWithin(start, sectionsOf(start, marked)).filter(isBelow)]);
  const window = testSystem({ state: { edit: {}, ...start, topic: [":drafts", "d"] } as unknown as State });
  for (const each of action.does(start, beat)) window.dispatch(each);
  const [before, left] = [start, window.state as HoldsOutline].map(linesOf);
  if (equal(before, left) && boardOf(start) === boardOf(window.state as HoldsOutline)) return undefined;
  const found = new Map(left!.map((line) => [line.word, line.above]));
  for (const { word, above } of before!) {
    const isNamed = named.has(above ?? "");
    if (!found.has(word) && (action["keeps?"] || !isNamed)) return `Goes unseen: ${word}`;
    if (found.has(word) && found.has(above ?? "") && found.get(word) !== above)
      return `Comes under another heading: ${word}`;
  }
  const acts = actNames(window.state as HoldsOutline);
  const going = beatsIn(start, sectionsOf(start, marked));
  for (const [each, name] of start["env-info"]?.app === "plumetta" ? [] : actNames(start))
    if (!going.includes(each) && acts.has(each) && acts.get(each) !== name)
      return `Comes into another act: ${each}`;
  window.dispatch(event(":undo"));
  const back = window.state as HoldsOutline;
  const isBack = boardOf(back) === boardOf(start) && scriptOf(back) === scriptOf(start);
  return isBack ? undefined : `Not undone: ${boardOf(back)}, ${scriptOf(back)}`;
}

/** Tells each case with a fault. */
export function removals(flavour: Flavour, only: RegExp): number {
  let [count, failed] = [0, 0];
  for (const [name, action] of Object.entries(actions))
    for (const [what, place] of Object.entries(beside))
      for (const beat of Object.keys(LEVELS)) {
        const title = `${name} of ${beat} beside ${what}`;
        if (!only.test(title)) continue;
        count++;
        const fault = faultOf(place(story(flavour), beat), action, beat);
        if (!fault) continue;
        failed++;
        console.log(`${title}\n    ${fault}`);
      }
  console.log(`${flavour}: ${failed} of ${count} failed`);
  return failed;
}
