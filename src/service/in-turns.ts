import { setImmediate as othersTurn } from "node:timers/promises";
import { encodeInPieces } from "@model/data";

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

const PART_LENGTH = 128 * 1024;

/** `encode` for what may hold a long document, in parts of about the same length. */
export async function encodeInParts(value: object): Promise<readonly string[]> {
  const parts: string[] = [];
  let pieces: string[] = [];
  let length = 0;
  for await (const piece of inTurns(encodeInPieces(value))) {
    pieces.push(piece);
    length += piece.length;
    if (length < PART_LENGTH) continue;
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
