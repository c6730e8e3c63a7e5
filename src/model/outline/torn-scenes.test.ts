// Whatever is dragged, added or removed: no line goes or comes under another heading, and no scene into another act,
// unless it was moved itself.
import { ACT_REACH, reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { SeededRandom } from "@model/document/fixtures";
import { mainOrder, orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { omitScene } from "@model/production/numbers";
import { expect, test } from "vitest";
import {
  type HoldsOutline,
  kindBelow,
  newBeatOps,
  type Operations,
  removeBeatsOps,
  removeColumnOps,
} from "./beat-ops";
import { dropBeatsOps, dropColumnOps } from "./board-drops";
import { contentsItems, dropContentsItemOps } from "./contents-drops";
import {
  actsOf,
  beatHeadedBy,
  beatOrder,
  columnTexts,
  type Ids,
  linkedParagraph,
  subBeatIds,
} from "./outline";
import { after, scriptOf, written } from "./test-outline";

type Cards = "headings" | "lines" | "both";

function randomScript(seed: number, cards: Cards, hasActs: boolean, isNovel: boolean): string {
  const random = new SeededRandom(seed);
  const mark = (isHeading: boolean) => {
    if (cards !== "both" && isHeading !== (cards === "headings")) return "";
    return random.pick(["", "", "*", "*", isNovel && !isHeading ? "*" : "+"]);
  };
  const words = isNovel ? ["T", "by"] : random.chance(0.5) ? ["FADE"] : [];
  for (const letter of "ABCDEFGH".slice(random.between(0, 4))) {
    if (hasActs && random.chance(0.3))
      words.push(...["END", "ACT"].slice(random.between(0, 1)).map((act) => act + words.length));
    words.push((isNovel ? random.pick(["P", "C", "S"]) + words.length : letter) + mark(true));
    for (let line = random.between(0, 3); line > 0; line--)
      words.push(
        letter.toLowerCase() + line + (mark(false) || (isNovel ? "" : random.pick(["", "", "", "#"]))),
      );
  }
  return words.join(" ");
}

const reachAt = (state: HoldsOutline, id: ParagraphId) => reachOf(paragraphById(state, id)?.kind);

/** The heading over each line, and the act over each scene. */
function holders(state: HoldsOutline): ReadonlyMap<ParagraphId, ParagraphId | undefined> {
  let [heading, act]: (ParagraphId | undefined)[] = [];
  const found = new Map<ParagraphId, ParagraphId | undefined>();
  for (const id of orderIds(state)) {
    const reach = reachAt(state, id);
    if (reach < SCENE_REACH) found.set(id, heading);
    else heading = id;
    if (reach === SCENE_REACH) found.set(id, act);
    else if (reach >= ACT_REACH) act = id;
  }
  return found;
}

/** What these paragraphs take along: up to the next card or heading that isn't a part of them. */
function textUnder(state: HoldsOutline, heads: Ids): ReadonlySet<ParagraphId> {
  let reach = 0;
  return new Set(
    orderIds(state).filter((id) => {
      const own = reachAt(state, id);
      const hasCard = Boolean(beatHeadedBy(state, id));
      const isHigher = own > reach || (own === reach && own > SCENE_REACH);
      if (heads.includes(id)) reach = Math.max(reach, own);
      else if (own < SCENE_REACH ? reach < SCENE_REACH && hasCard : hasCard || isHigher) reach = 0;
      return reach > 0;
    }),
  );
}

type Deed = readonly [what: string, operations: Operations, moved: ReadonlySet<ParagraphId>];

function* deedsIn(state: HoldsOutline): Generator<Deed> {
  const now = new Date(0);
  const board = beatOrder(state);
  const headingOver = holders(state);
  const placeOf = (beat: ParagraphId) => linkedParagraph(state, beat)!.id;
  const under = (beats: Ids) => textUnder(state, beats.map(placeOf));
  for (const id of board) {
    const ids = [id, ...subBeatIds(state, id)];
    const place = { "previous-beat-id": id, "connect?": true, "scene-kind": kindBelow(state, id) };
    yield [`a card behind ${id}`, newBeatOps(state, place).ops, new Set()];
    yield [`${id} removed`, removeBeatsOps(state, [id]), under([id])];
    yield [`${id} to the inbox`, dropBeatsOps(state, { "beat-ids": ids, "inbox?": true, now }), under(ids)];
    for (const to of board)
      for (const isAbove of [false, true]) {
        const drop = { "beat-ids": ids, "to-id": to, "new-column?": isAbove, now };
        yield [`${id} ${isAbove ? "above" : "on"} ${to}`, dropBeatsOps(state, drop), under(ids)];
      }
  }
  const columns = actsOf(state);
  for (const column of columns) {
    // The first card in a scene that has none of its own stands for all of it.
    const heads = column.map((beat) => {
      const heading = reachAt(state, placeOf(beat)) < SCENE_REACH && headingOver.get(placeOf(beat));
      const isFirst = board.find((each) => headingOver.get(placeOf(each)) === heading) === beat;
      return heading && isFirst && !beatHeadedBy(state, heading) ? heading : placeOf(beat);
    });
    const moved = textUnder(state, heads);
    // Its question names what stands in its acts without a card.
    const text = new Set([...moved, ...columnTexts(state, column)[0]!]);
    yield [`column ${column[0]} removed`, removeColumnOps(state, column), text];
    for (const to of [null, ...columns.map(([first]) => first!)])
      yield [`column ${column[0]} behind ${to}`, dropColumnOps(state, column[0]!, to), moved];
  }
  const rows = [...contentsItems(state).values()];
  for (const row of rows)
    for (const to of rows)
      yield [
        `row ${row.id} on ${to.id}`,
        dropContentsItemOps(state, row.id, to.id),
        new Set(row["paragraph-ids"]),
      ];
  for (const id of orderIds(state))
    if (paragraphById(state, id)?.kind === ":scene")
      yield [`${id} omitted`, omitScene(state, id, mainOrder, now)!.operations, textUnder(state, [id])];
}

test.each<[string, string, boolean]>([
  ["a film", "kestranepro", false],
  ["a television script", "kestranepro", true],
  ["a novel", "plumetta", false],
])("nothing in %s is torn by what is done beside it", (_, app, hasActs) => {
  const faults: string[] = [];
  for (const cards of ["headings", "lines", "both"] as const)
    for (let seed = 0; seed < 15; seed++) {
      const script = randomScript(seed, cards, hasActs, app === "plumetta");
      const state = written(script, app);
      const before = holders(state);
      for (const [what, operations, moved] of deedsIn(state)) {
        const result = after(state, operations);
        const now = holders(result);
        const isTorn = [...before].some(([id, old]) =>
          now.has(id) ? now.get(id) !== old && (!moved.has(id) || (old && moved.has(old))) : !moved.has(id),
        );
        if (isTorn) faults.push(`${script}: ${what} gives ${scriptOf(result)}`);
      }
    }
  expect(faults).toEqual([]);
});
