import { watchThread } from "./watch-thread";

function countOn(): never {
  for (;;);
}

await watchThread({ roundMs: 50, rounds: 20 });
process.once("message", countOn);
process.send?.("watched");
