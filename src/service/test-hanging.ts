import { watchThread } from "./watch-thread";

function countOn(): never {
  for (;;);
}

await watchThread({ roundMs: 50, rounds: 40 });
process.once("message", countOn);
process.send?.("watched");
