// Two schedulers edit one board without seeing each other, round after round, and sometimes undo.
import { equal, InvariantError, newId } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { type Random, randomOf } from "@model/operations/random";
import { rebaseEnvelope } from "@model/operations/transform";
import { undoStep } from "@model/operations/undoing/undo";
import {
  boardDayIds,
  boardOrder,
  boardStripIds,
  boardStrips,
  inboxOrder,
  mainBoard,
  rowById,
  scheduleResources,
  stripById,
} from "./document";
import { autoSchedule, autoScheduleOps } from "./operations/auto-schedule";
import type { Ops } from "./operations/basics";
import { carriedOver, undoneOnSuccessors } from "./operations/carry-over";
import { linkResourcesOps, unlinkResourcesOps } from "./operations/resource-links";
import {
  addBannerOps,
  dayBreakOps,
  deleteDayOps,
  deleteSplitOps,
  dropRowsOps,
  splitStripOps,
  unscheduleOps,
} from "./operations/rows";
import { reorderInboxOps } from "./operations/sorting";
import { upgradeBoardOps } from "./operations/versions";
import { type Held, published, scheduleOf, taggedScript } from "./test-schedule";

function randomEdit(random: Random, state: Held, boardId: ParagraphId): Ops {
  const any = (ids: readonly ParagraphId[]) => (ids.length > 0 ? random.pick(ids) : newId());
  const [rows, inbox, strips] = [
    boardOrder(state, boardId),
    inboxOrder(state, boardId),
    boardStripIds(state, boardId),
  ];
  const someStrips = () => strips.filter(() => random.once(3));
  const onBoard = { "board-id": boardId, list: ":board-order", "to-id": any(rows) } as const;
  const resource = () => [random.pick(scheduleResources(state)).id];
  const edits: readonly (() => Ops)[] = [
    () => dropRowsOps(state, [any([...rows, ...inbox])], onBoard),
    () => dropRowsOps(state, someStrips(), onBoard),
    () => dropRowsOps(state, someStrips(), { "board-id": boardId, list: ":inbox-order", "append?": true }),
    () => unscheduleOps(state, any(rows)),
    () => dayBreakOps(state, any(rows)),
    () => addBannerOps(state, any(rows)),
    () => splitStripOps(state, any(strips)),
    () => deleteSplitOps(state, any(strips)),
    () => deleteDayOps(state, any(boardDayIds(state, boardId))),
    () => reorderInboxOps(state, boardId, inbox.toReversed()),
    () => autoScheduleOps(state, autoSchedule(state, boardId), boardId),
    () => linkResourcesOps(state, strips[0]!, resource()),
    () => unlinkResourcesOps(state, strips[0]!, resource()),
  ];
  return exactOperations(state, random.pick(edits)());
}

function check(state: Held, boardId: ParagraphId, originals: readonly ParagraphId[]): void {
  const ids = [...boardOrder(state, boardId), ...inboxOrder(state, boardId)];
  if (new Set(ids).size < ids.length) throw new InvariantError("A row stands twice");
  if (!ids.every((id) => rowById(state, id))) throw new InvariantError("A list names what is gone");
  if (!originals.every((id) => ids.includes(id))) throw new InvariantError("A strip is lost");
  if (!inboxOrder(state, boardId).every((id) => stripById(state, id)))
    throw new InvariantError("The inbox holds a day or banner");
}

const shown = (state: Held, boardId: ParagraphId) => [
  boardOrder(state, boardId),
  inboxOrder(state, boardId),
  boardStrips(state, boardId).map((strip) => [...(strip["linked-resource-ids"] ?? [])].sort()),
];

const script = taggedScript(
  Array.from({ length: 7 }, (_, k) => [`INT. ROOM ${k % 3} - DAY`, `ROLE ${k % 4}`]),
);

const editsOn = (random: Random, base: Held, boardId: ParagraphId) => {
  let [state, ops]: [Held, Ops] = [base, []];
  for (let left = 1 + random.below(4); left > 0; left--) {
    const edit = randomEdit(random, state, boardId);
    [state, ops] = [applyDocumentOperations(state, edit), [...ops, ...edit]];
  }
  return { state, ops };
};

/**
 * One plans on a board while another updates it, and perhaps goes on with the new one. Whoever comes first, the new one
 * has the whole plan. Throws when anything goes wrong.
 */
export function simulateUpdate(seed: number): void {
  const random = randomOf(seed);
  const { state: start, boardId } = scheduleOf(script, { "day-length": 120 });
  const base = published(start, script);
  const update = (state: Held) =>
    exactOperations(state, upgradeBoardOps(state, { "board-id": boardId }, new Date(0), "2027-01-05")!.ops);
  const planned = editsOn(random, base, boardId);
  const updated = applyDocumentOperations(base, update(base));
  const newBoardId = mainBoard(updated)!.id;
  const goesOn = random.once(2);
  const updating = [...update(base), ...(goesOn ? editsOn(random, updated, newBoardId).ops : [])];
  const [first, late] = random.once(2) ? [planned.ops, updating] : [updating, planned.ops];
  const both = applyDocumentOperations(base, [...first, ...rebaseEnvelope(first, [late]).lists.flat()]);
  const state = applyDocumentOperations(both, exactOperations(both, carriedOver(updating, planned.ops)));
  check(state, newBoardId, boardStripIds(updated, newBoardId));
  const wanted = applyDocumentOperations(planned.state, update(planned.state));
  if (!goesOn && !equal(shown(state, newBoardId), shown(wanted, newBoardId)))
    throw new InvariantError("The new board lacks a part of the plan");

  const more = editsOn(random, planned.state, boardId);
  const replacing = update(more.state);
  const replaced = applyDocumentOperations(more.state, replacing);
  const later = goesOn ? editsOn(random, replaced, newBoardId) : { state: replaced, ops: [] };
  let [undone, since]: [Held, Ops] = [later.state, [...replacing, ...later.ops]];
  for (const step of [more.ops, planned.ops]) {
    const { operations, remote } = undoneOnSuccessors(undone, step, since, undoStep(undone, step, since));
    [undone, since] = [applyDocumentOperations(undone, operations), remote];
  }
  check(undone, newBoardId, boardStripIds(updated, newBoardId));
  if (!goesOn && !equal(shown(undone, newBoardId), shown(updated, newBoardId)))
    throw new InvariantError("The new board keeps a part of the plan that was undone");
}

/** Throws when anything goes wrong. Gives the number of crossings. */
export function simulateSchedule(seed: number): number {
  const random = randomOf(seed);
  const { state: start, boardId } = scheduleOf(script, { "day-length": 120 });
  const originals = boardStripIds(start, boardId);
  const rounds = 4;
  let agreed = start;
  for (let round = 0; round < rounds; round++) {
    const [first, late] = [editsOn(random, agreed, boardId), editsOn(random, agreed, boardId)];
    const { since, lists } = rebaseEnvelope(first.ops, [late.ops]);
    agreed = applyDocumentOperations(first.state, lists.flat());
    if (!equal(shown(agreed, boardId), shown(applyDocumentOperations(late.state, since), boardId)))
      throw new InvariantError("The boards differ");
    check(agreed, boardId, originals);
    if (random.once(2))
      agreed = applyDocumentOperations(agreed, undoStep(agreed, first.ops, lists.flat()).operations);
    check(agreed, boardId, originals);
  }
  return rounds;
}
