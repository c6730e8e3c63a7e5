/*
 * Hangs on purpose: once watched, it tells its parent, then starts the endless loop or the
 * exponentially backtracking pattern that the first message chooses.
 */
import { during, mayGoOn } from "./hung-work";
import { watchThread } from "./watch-thread";

function countOn(): never {
  for (;;);
}

const isFound = () => /^(a+)+$/.test(`${"a".repeat(60)}b`);

await watchThread(process.argv[2]!, { roundMs: 50, rounds: 40 });
process.once("message", (name) =>
  during({}, () => {
    mayGoOn(() => `work-of-${name}`);
    return name === countOn.name ? countOn() : isFound();
  }),
);
process.send?.("watched");
