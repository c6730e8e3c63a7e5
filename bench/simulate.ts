import { parseArgs } from "node:util";
import {
  dualWorld,
  mixedWorld,
  translatedWorld,
  versionsWorld,
} from "@model/operations/simulation/random-duals";
import {
  alternatesWorld,
  compoundWorld,
  namesWorld,
  partingWorld,
  plainWorld,
} from "@model/operations/simulation/random-edits";
import { simulateSession } from "@model/operations/simulation/session";
import { simulateSchedule } from "@model/schedule/test-simulation";

const { values } = parseArgs({
  options: {
    conflicts: { type: "string", default: "1000000" },
    from: { type: "string", default: "0" },
    seed: { type: "string" },
    /** Only writers who put speeches side by side. */
    duals: { type: "boolean" },
    /** These beside writers who work with notes and cards. */
    mixed: { type: "boolean" },
    /** Writers who also stash, bring back and paste, each in one step of several operations. */
    compound: { type: "boolean" },
    /**
     * Only writers who type and part lines: counts the sessions that end with letters out of order. A few do, where two
     * begin lines in front of the same one at once.
     */
    parting: { type: "boolean" },
    /** Whoever has an edit on its way takes in what came before it change by change. */
    "in-parts": { type: "boolean" },
    /** Writers also write on in what others have just taken away. */
    "writes-on": { type: "boolean" },
  },
});

/**
 * Each seed is a session of writers, one in which they also begin lines in front of others, one beside a translator in
 * which they also join lines with all that those have, change them for their alternates and paste what they have cut, one
 * in which they type in plain texts such as the name of an act, and one of schedulers.
 */
function simulate(seed: number): number {
  const options = { inParts: values["in-parts"] ?? false, writesOn: values["writes-on"] ?? false };
  if (values.parting) return simulateSession(seed, partingWorld, { ...options, parts: true });
  if (values.compound) return simulateSession(seed, compoundWorld, options);
  if (values.mixed) return simulateSession(seed, mixedWorld, options);
  if (values.duals)
    return (
      simulateSession(seed, dualWorld, options) +
      simulateSession(seed, versionsWorld, options) +
      simulateSession(seed, translatedWorld, options)
    );
  return (
    simulateSession(seed, plainWorld, options) +
    simulateSession(seed, plainWorld, { ...options, parts: true }) +
    simulateSession(seed, alternatesWorld, { ...options, pastes: true }) +
    simulateSession(seed, namesWorld, options) +
    simulateSchedule(seed)
  );
}

if (values.seed !== undefined) {
  console.log(`${simulate(Number(values.seed))} conflicts, no fault`);
} else {
  const first = Number(values.from);
  let [seed, conflicts, faults] = [first, 0, 0];
  for (; conflicts < Number(values.conflicts) && faults < 20; seed++) {
    try {
      conflicts += simulate(seed);
    } catch (error) {
      faults++;
      console.error(`seed ${seed}: ${error}`);
    }
  }
  console.log(`${conflicts} conflicts in ${seed - first} sessions, ${faults} of them with a fault`);
  process.exitCode = faults > 0 ? 1 : 0;
}
