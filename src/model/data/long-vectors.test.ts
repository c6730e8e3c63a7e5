/*
 * Edits a long vector step by step and compares `spliced` and `indexOfId` with the built-in
 * methods, on each state that arises.
 */
import { expect, test } from "vitest";
import { indexOfId, spliced } from ".";

test("ids are found as `indexOf` finds them, in every state of an edited vector", () => {
  // Some ids end alike, and some stand twice.
  const id = (n: number) => `${n % 3}-${String(n % 301).padStart(6, "0")}`;
  const states: (readonly string[])[] = [Array.from({ length: 700 }, (_, n) => id(n))];
  for (let step = 0; step < 30; step++) {
    const vector = states.at(-1)!;
    // The search makes the row of codes; without one, `spliced` would have none to carry over to
    // its result.
    indexOfId(vector, "");
    const at = [0, vector.length - 3, step * 17][step % 3]!;
    const items = Array.from({ length: step % 4 }, (_, k) => id(step * 53 + k));
    states.push(spliced(vector, at, step % 5, items));
    expect(states.at(-1)).toEqual(vector.toSpliced(at, step % 5, ...items));
  }
  // The endings repeat after 301 and the beginnings after 3, so 903 covers every id, including
  // those a vector lacks.
  const ids = Array.from({ length: 903 }, (_, n) => id(n));
  for (const vector of states)
    for (const from of [0, 350])
      expect(ids.map((each) => indexOfId(vector, each, from))).toEqual(
        ids.map((each) => vector.indexOf(each, from)),
      );
});
