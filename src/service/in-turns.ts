// Work in steps. Between any two of them messages and requests are taken in, and those in whose name it is done take
// turns: however much one of them has asked for, everybody else's next step comes before theirs.
import { AsyncLocalStorage } from "node:async_hooks";
import { fairQueue } from "@engines/jobs/fair-queue";
import { encodeInPieces } from "@model/data";
import { PIECE_LENGTH } from "@model/product/realtime-protocol";
import { countTime, isResting, onRested, spentLately } from "./thread-time";

const asking = new AsyncLocalStorage<string>();

/** All that the work does in turns, now or later, is done for this account, or for a visitor's address. */
export const inNameOf = <Result>(id: string, work: () => Result): Result => asking.run(id, work);

/** Nobody for the service's own work. */
export const asker = (): string | undefined => asking.getStore();

type Waiting = { readonly id: string; readonly goOn: () => void };

const waiting = fairQueue<Waiting>();
let isPlanned = false;

function plan(): void {
  if (isPlanned) return;
  isPlanned = true;
  let start = 0;
  let next: Waiting | undefined;
  setImmediate(() => {
    start = performance.now();
    next = waiting.next((id) => !isResting(id), spentLately);
    next?.goOn();
  });
  // By now it has gone as far as it does at once.
  setImmediate(() => {
    isPlanned = false;
    if (!next) return;
    countTime(next.id, performance.now() - start);
    plan();
  });
}
onRested(plan);

/** Settles when the work may go on. */
export const othersTurn = (): Promise<void> =>
  new Promise((goOn) => {
    const id = asker() ?? "";
    waiting.add(id, { id, goOn });
    plan();
  });

const LONGEST_STEP_MS = 5;

/** Goes through the items in steps, which count what the caller does with them. In between others are answered. */
export async function* inTurns<Item>(items: Iterable<Item>): AsyncGenerator<Item> {
  let since = performance.now();
  for (const item of items) {
    yield item;
    if (performance.now() - since < LONGEST_STEP_MS) continue;
    await othersTurn();
    since = performance.now();
  }
}

/** `encode` for what may hold a long document, in parts of about the same length. */
export async function encodeInParts(value: object): Promise<readonly string[]> {
  const parts: string[] = [];
  let pieces: string[] = [];
  let length = 0;
  for await (const piece of inTurns(encodeInPieces(value))) {
    pieces.push(piece);
    length += piece.length;
    if (length < PIECE_LENGTH) continue;
    parts.push(pieces.join(""));
    pieces = [];
    length = 0;
  }
  return [...parts, pieces.join("")];
}

export const encodeInTurns = async (value: object): Promise<string> => (await encodeInParts(value)).join("");

/** Takes short steps together, as many as fit into a turn. */
export function* longerSteps<Result>(steps: Generator<undefined, Result>): Generator<undefined, Result> {
  for (let since = performance.now(); ; ) {
    const step = steps.next();
    if (step.done) return step.value;
    if (performance.now() - since < LONGEST_STEP_MS) continue;
    yield;
    since = performance.now();
  }
}

/** Works the steps off, between which others are answered, and gives what comes out. */
export async function finishInTurns<Result>(steps: Generator<undefined, Result>): Promise<Result> {
  const turns = longerSteps(steps);
  for (;;) {
    const turn = turns.next();
    if (turn.done) return turn.value;
    await othersTurn();
  }
}
