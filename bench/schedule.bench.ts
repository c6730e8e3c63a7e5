import { encode } from "@model/data";
import { exactOperations } from "@model/operations/making/exact-operations";
import { rebaseEnvelope } from "@model/operations/transform";
import { ScheduleDerivation } from "@model/schedule/derivation/derive";
import {
  boardDayIds,
  boardOrder,
  inboxOrder,
  scheduleBoards,
  scheduleResources,
} from "@model/schedule/document";
import { autoSchedule, autoScheduleOps } from "@model/schedule/operations/auto-schedule";
import { dropRowsOps } from "@model/schedule/operations/rows";
import { sortInboxOps } from "@model/schedule/operations/sorting";
import { appendBoardOps } from "@model/schedule/operations/versions";
import { emptySchedule } from "@model/schedule/publishing/publish";
import { after, type Held, published, taggedScript, testSettings } from "@model/schedule/test-schedule";
import { measure, report } from "./measure";

// Five episodes of 120 scenes in six versions each; five boards of 600 strips.
const episodes = Array.from({ length: 5 }, (_, episode) =>
  taggedScript(
    Array.from({ length: 120 }, (_, k) => [
      `INT. PLACE ${(k * 7 + episode * 31) % 150} - DAY`,
      ...[k % 4, 4 + (k % 9), 13 + ((k + episode * 53) % 237)].map((role) => `ROLE ${role}`),
    ]),
  ),
);
let state: Held = { document: emptySchedule() };
for (let version = 0; version < 6; version++)
  for (const [k, script] of episodes.entries()) state = published(state, script, {}, `episode-${k}`);
for (let k = 0; k < 5; k++)
  state = after(state, appendBoardOps(state, { settings: testSettings }, new Date()).ops);

const unscheduled = state;
const boardId = scheduleBoards(state)[0]!.id;
const planOps = (held: Held, id: string) => autoScheduleOps(held, autoSchedule(held, id)!, id);
for (const { id } of scheduleBoards(state)) state = after(state, planOps(state, id));
console.log(`  ${scheduleResources(state).length} resources, ${boardDayIds(state, boardId).length} days`);

measure("publishing 120 scenes", () => published(state, episodes[0]!, {}, "episode-0"));
measure("automatic scheduling of 600 strips", () => after(unscheduled, planOps(unscheduled, boardId)));
measure("the whole derivation", () => new ScheduleDerivation().run(state));

const derivation = new ScheduleDerivation();
derivation.run(state);
const [times, sizes]: [number[], number[]] = [[], []];
for (let k = 0; k < 40; k++) {
  const order = boardOrder(state, boardId);
  const target = { "board-id": boardId, list: ":board-order", "to-id": order[300 + k] } as const;
  state = after(state, dropRowsOps(state, [order[2 + 3 * k]!], target));
  const start = performance.now();
  const changes = derivation.run(state);
  times.push(performance.now() - start);
  sizes.push(encode(changes).length);
}
report("the derivation after a move", times);
console.log(`  its message: ${Math.round(sizes.toSorted((a, b) => a - b)[20]! / 1000)} kB`);

const sort = exactOperations(unscheduled, sortInboxOps(unscheduled, boardId));
const dropAll = dropRowsOps(unscheduled, inboxOrder(unscheduled, boardId), {
  "board-id": boardId,
  list: ":board-order",
  "append?": true,
});
for (const [name, ops] of [
  ["automatic scheduling", planOps(unscheduled, boardId)],
  ["one move of 600 strips", dropAll],
] as const) {
  const late = exactOperations(unscheduled, ops);
  const start = performance.now();
  rebaseEnvelope(sort, [late]);
  report(`${name} across a co-writer's sort`, [performance.now() - start]);
}
