import { parseArgs } from "node:util";
import { simulateSession } from "@model/operations/simulation/session";

const { values } = parseArgs({
  options: {
    conflicts: { type: "string", default: "1000000" },
    from: { type: "string", default: "0" },
    seed: { type: "string" },
  },
});

if (values.seed !== undefined) {
  console.log(`${simulateSession(Number(values.seed))} conflicts, no fault`);
} else {
  const first = Number(values.from);
  let [seed, conflicts, faults] = [first, 0, 0];
  for (; conflicts < Number(values.conflicts) && faults < 20; seed++) {
    try {
      conflicts += simulateSession(seed);
    } catch (error) {
      faults++;
      console.error(`seed ${seed}: ${error}`);
    }
  }
  console.log(`${conflicts} conflicts in ${seed - first} sessions, ${faults} of them with a fault`);
  process.exitCode = faults > 0 ? 1 : 0;
}
