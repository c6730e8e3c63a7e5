/*
 * Searches the product for faults by playing sessions of random steps, by playing a saved session
 * again or by going through a table of fixed cases. The options choose one of the three. Random
 * sessions depend on their seed, and one that fails is saved as a file that `--replay` takes and
 * `--shrink` shortens. Faults set the exit code and don't end the process, so the service, the
 * browser and the temporary folder are still cleared away.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { parseArgs } from "node:util";
import type { Flavour } from "../scripts/flavours.js";
import { play, type Session } from "../test/monkey/session";
import { modes, randomSteps } from "../test/monkey/steps";
import { floods } from "../test/monkey/tables/floods";
import { lineEnds } from "../test/monkey/tables/line-ends";
import { Desk, losses } from "../test/monkey/tables/losses";
import { meetings } from "../test/monkey/tables/meeting";
import { merges } from "../test/monkey/tables/merges";
import { oddRequests } from "../test/monkey/tables/odd-values";
import { Pair } from "../test/monkey/tables/pair";
import { removals } from "../test/monkey/tables/removals";
import { type Case, type Open, runCases } from "../test/monkey/tables/run";
import { steps } from "../test/monkey/tables/steps";
import { undoing } from "../test/monkey/tables/undoing";
import { Room, waysToText } from "../test/monkey/tables/ways";
import type { Product } from "../test/product";
import { withProduct } from "./browser";

/**
 * The numbers arrive as text and are converted where they are used. An option not listed here
 * makes parseArgs throw.
 */
const { values } = parseArgs({
  options: {
    flavour: { type: "string", default: "plumetta" },
    /** One of `modes`; without it they take turns. */
    mode: { type: "string" },
    from: { type: "string", default: "0" },
    sessions: { type: "string", default: "30" },
    steps: { type: "string", default: "150" },
    /** Plays the file of a failed session again. */
    replay: { type: "string" },
    /** And leaves out steps as long as the same fault shows. */
    shrink: { type: "boolean" },
    /** Goes through one of `tables` in place of random steps. */
    table: { type: "string" },
    /** Only the cases whose names match. */
    only: { type: "string", default: "" },
    /** How many cases are tried at the same time, each with a service and a browser of its own. */
    jobs: { type: "string", default: "4" },
    /** With "Mark changes". */
    marks: { type: "boolean", default: false },
  },
});

// The channel tells of every connection.
console.info = () => {};

const FOLDER = ".cache/monkey";
mkdirSync(FOLDER, { recursive: true });

/**
 * The part before the first colon is the kind, so two faults that differ in their details count as
 * the same. No fault stays undefined.
 */
const kindOf = (fault: string | undefined) => fault?.split(":")[0];
/**
 * Puts steps on lines of their own, by a break before each bracket, digit and inner list that
 * match. Breaks between JSON values don't matter when the file is read again.
 */
const save = (file: string, session: Session) =>
  writeFileSync(file, JSON.stringify(session).replace(/\[\d,\["/g, "\n$&"));

async function shrink(product: Product, whole: Session, fault: string, file: string): Promise<void> {
  let { steps } = whole;
  // Tries ever smaller pieces: for 150 steps 75, then 37, 18, 9, 4, 2 and 1.
  for (let size = steps.length >> 1; size > 0; size >>= 1) {
    // Going from the end to the beginning keeps `end` right after a piece is taken out, because
    // the steps before that piece don't move.
    for (let end = steps.length; end > 0; end -= size) {
      // The limits cut the last piece to what is left: with `end` at 10 and a size of 18 it takes
      // out steps 0 to 9. `toSpliced` makes a copy, so a failed attempt leaves `steps` as it was.
      const fewer = { ...whole, steps: steps.toSpliced(Math.max(0, end - size), Math.min(end, size)) };
      const found = await play(product, fewer);
      // No fault, or one of another kind, means that the piece was needed, and it stays in.
      if (kindOf(found) !== kindOf(fault)) continue;
      steps = fewer.steps;
      // Saved after each success, so stopping early still leaves the shortest session found so
      // far.
      save(file, fewer);
      console.log(`${steps.length} steps in ${file}: ${found?.split("\n")[0]}`);
    }
  }
}

const flavourOf = (name: string): Flavour => {
  if (name !== "plumetta" && name !== "kestrane") throw new Error(`No such flavour: ${name}`);
  return name;
};

async function runTable<Stage extends Open>(
  flavour: Flavour,
  table: readonly Case<Stage>[],
  open: (product: Product) => Promise<Stage>,
): Promise<void> {
  // An empty `only` matches every name.
  const cases = table.filter(({ name }) => new RegExp(values.only).test(name));
  const faults: string[] = [];
  let count = 0;
  const tell = (name: string, fault: string | undefined) => {
    count++;
    if (fault) faults.push(`${name}\n    ${fault}`);
    if (fault) console.log(`${count}/${cases.length} ${faults.at(-1)}`);
  };
  // All jobs get this one list. It is a copy, so `cases` keeps the total for the counts that are
  // printed.
  const left = [...cases];
  // More jobs than cases would start services and browsers with nothing to do.
  const jobs = Math.min(Number(values.jobs), cases.length);
  await withProduct(flavour, (product) => runCases(() => open(product), left, tell), jobs);
  console.log(`${flavour}: ${faults.length} of ${cases.length} failed`);
  if (faults.length > 0) process.exitCode = 1;
}

const tables: Readonly<Record<string, (flavour: Flavour) => Promise<void>>> = {
  meetings: (flavour) => runTable(flavour, meetings(flavour, values.marks), Pair.open),
  "line-ends": (flavour) => runTable(flavour, lineEnds(flavour), Pair.open),
  steps: (flavour) => runTable(flavour, steps(flavour), Pair.open),
  undoing: (flavour) => runTable(flavour, undoing(flavour), Pair.open),
  ways: (flavour) => runTable(flavour, waysToText(flavour), Room.open(flavour)),
  losses: (flavour) => runTable(flavour, losses(flavour), Desk.open),
  floods: (flavour) =>
    withProduct(flavour, async (product) => {
      if ((await floods(product, values.only)) > 0) process.exitCode = 1;
    }),
  // This table and `merges` take no product, so nothing is built or started for them here.
  removals: async (flavour) => {
    if (removals(flavour, new RegExp(values.only)) > 0) process.exitCode = 1;
  },
  "odd-values": (flavour) =>
    withProduct(flavour, async (product) => {
      if ((await oddRequests(product, values.only)) > 0) process.exitCode = 1;
    }),
  // Several edits on each side with `--from` and `--sessions`.
  merges: async (flavour) => {
    const first = Number(values.from);
    // The default of 0 gives no seeds. With `--from 5 --sessions 3` they are 5, 6 and 7.
    const seeds = first > 0 ? Array.from({ length: Number(values.sessions) }, (_, k) => first + k) : [];
    if (merges(flavour, new RegExp(values.only), seeds) > 0) process.exitCode = 1;
  },
};

// A table goes before a replay, and a replay before random sessions, if several are given.
if (values.table) {
  const table = tables[values.table];
  if (!table) throw new Error(`No such table: ${values.table}. There are ${Object.keys(tables).join(", ")}`);
  await table(flavourOf(values.flavour));
} else if (values.replay) {
  const name = values.replay.replace(/\.json$/, "");
  const session: Session = JSON.parse(readFileSync(values.replay, "utf8"));
  // The flavour comes from the saved session, not from the options, so the same product is tried
  // again.
  await withProduct(session.flavour, async (product) => {
    const fault = await play(product, session, name);
    console.log(fault ?? "No fault");
    if (fault && values.shrink) await shrink(product, session, fault, `${name}-short.json`);
    if (fault) process.exitCode = 1;
  });
} else {
  const flavour = flavourOf(values.flavour);
  await withProduct(flavour, async (product) => {
    let clean = 0;
    for (let seed = Number(values.from); seed < Number(values.from) + Number(values.sessions); seed++) {
      // A missing or unknown mode falls back to the seed's turn, which gives a seed the same mode
      // in each run.
      const mode = modes.find((each) => each === values.mode) ?? modes[seed % modes.length]!;
      const steps = randomSteps(seed, mode, Number(values.steps));
      // Size and marks follow from the seed too: 3, 7 and 11 get the size 40, while 1, 6 and 11
      // mark changes. Seed 11 has both.
      const session: Session = {
        flavour,
        mode,
        size: seed % 4 === 3 ? 40 : 1,
        steps,
        marksChanges: seed % 5 === 1,
      };
      const name = `${FOLDER}/${flavour}-${seed}`;
      const fault = await play(product, session, name);
      if (fault) {
        save(`${name}.json`, session);
        // The loop goes on with the next seed, on the same running product.
        process.exitCode = 1;
      } else clean += steps.length;
      // The count adds up over the sessions without a fault: two of 150 steps make 300.
      console.log(
        `seed ${seed}, ${mode}: ${fault ? `${name}.json\n${fault}` : `${clean} steps without a fault`}`,
      );
    }
  });
}
