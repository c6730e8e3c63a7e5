import { equal, print } from "@model/data";
import { expect, test } from "vitest";
import { applyDocumentOperations } from "./applying/document-operations";
import { withoutOrigins } from "./pairs/origins";
import { transformPair } from "./pairs/transform-pair";
import { randomOf } from "./random";
import { type Holder, newSource, randomDocument, randomStep } from "./simulation/random-edits";
import { touchedBy } from "./touched-by";
import { transformOpList, transformOpLists } from "./transform";
import type { DocumentOperation } from "./types";
import { inverse } from "./undoing/inverse";

/** What two writers do to one document, each with an undo now and then. */
function twoWriters(seed: number) {
  const [random, source] = [randomOf(seed), newSource()];
  const start = randomDocument(random, source);
  const write = () => {
    const done: DocumentOperation[] = [];
    let state: Holder = start;
    while (done.length < 6) {
      const last = done.at(-1);
      const step = last && random.once(5) ? [inverse(last)] : randomStep(random, state, source);
      state = applyDocumentOperations(state, step);
      done.push(...step);
    }
    return done;
  };
  return [write(), write()] as const;
}

test.each([undefined, { "undoes?": true }])(
  "operations that share nothing may skip the rules (%o)",
  (options) => {
    for (let seed = 1; seed <= 1500; seed++) {
      const [theirs, ours] = twoWriters(seed);
      for (const a of theirs) {
        for (const b of ours.filter((each) => !touchedBy(each).some((name) => touchedBy(a).includes(name)))) {
          if (!equal(transformPair(a, b, options), [[a], [b]])) expect.fail(`${seed}: ${print([a, b])}`);
        }
      }
    }
  },
);

test("lists come out as they do pair by pair", () => {
  for (let seed = 1; seed <= 1500; seed++) {
    const [theirs, ours] = twoWriters(seed);
    let remote: readonly DocumentOperation[] = theirs;
    const local = ours.flatMap((operation) => {
      const [after, rebased] = transformOpList(remote, operation);
      remote = after;
      return rebased;
    });
    const [fastRemote, fastLocal] = transformOpLists(theirs, ours);
    expect(equal([fastRemote, fastLocal.flat()], [remote, withoutOrigins(local)]), `seed ${seed}`).toBe(true);
  }
});
