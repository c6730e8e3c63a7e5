/*
 * Plays a list of steps in real browser windows, one or two, on a new draft, and gives back the
 * first thing that went wrong. The steps are cut into sections at each "rest". Within a section
 * the writers act side by side, and after it the windows are polled until they agree with the
 * service's document. Players, polling and the service's crashes share one list of faults, and a
 * fault ends the session early. Depending on the mode, the typed letters are also counted, or the
 * whole session is undone and compared with its start.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { entries, equal, getIn, lookup, print } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import type { Flavour } from "../../scripts/flavours.js";
import type { Product } from "../product";
import { type Given, paragraphsOf, Writer } from "../writer";
import { isIntended, Player, type Stage } from "./player";
import { look } from "./probe";
import { ELSEWHERE, type Mode, type Step } from "./steps";

export type Session = {
  readonly flavour: Flavour;
  readonly mode: Mode;
  /** How often the draft holds its flavour's sample at the start. */
  readonly size: number;
  /**
   * The number that opens a step is the writer's place in the list of players, so with a lone
   * writer it has to be 0.
   */
  readonly steps: readonly Step[];
  readonly marksChanges?: boolean;
};

const long =
  "Rain ticks on the roof of the tide house, and the lamp swings over the table where the maps lie.";
/**
 * Old text is known by its small Latin letters, since miscounted looks for a-z between letters
 * typed in a row. The empty line gives the steps a paragraph without text to start from.
 */
const samples: Readonly<Record<Flavour, readonly Given[]>> = {
  kestrane: [
    [":scene", "INT. HALL - DAY"],
    [":action", long],
    [":character", "Nora"],
    [":parens", "(softly)"],
    [":dialogue", "Late again, and the road went under an hour ago."],
    [":character", "Ivo"],
    [":dialogue", "Twice a day."],
  ],
  plumetta: [
    [":heading-1", "Plan"],
    [":general", `${long} ${long}`],
    [":list", "Tea"],
    [":list", "Milk"],
    [":general", ""],
    [":quote", "Twice a day."],
  ],
};

/**
 * In milliseconds: the longest wait for one rest. A quarter of it, ten seconds, is what windows
 * get once they say they are saved.
 */
const PATIENCE = 40_000;

/** Where a window differs from the service's document. */
function difference(seen: ReturnType<typeof look>, document: Document): string | undefined {
  const order = document["paragraph-order"];
  // The order of the checks matters: a window that isn't saved would also differ in order or text,
  // and the first answer names the fault.
  if (!seen.isSaved) return "Never saved";
  if (seen.untyped > 0) return "Keys never let go";
  if (!equal(seen.order, order)) return "Another order than the service's";
  if (order.length === 0) return "No line to write in";
  if (seen.isBlank) return "Blank space in place of text";
  // A window may draw just a part of a long draft, so the comparison starts at the first paragraph
  // drawn and takes as many as are drawn. With nothing drawn, start is -1 and the slice is empty.
  const start = order.indexOf(seen.drawn[0]?.[0] ?? "");
  const due = paragraphsOf(document).slice(start, start + seen.drawn.length);
  const paragraphs = due.map(({ id, kind }) => [id, kind]);
  if (!equal(seen.drawn, paragraphs))
    return `Other paragraphs drawn: ${print(seen.drawn)}, not ${print(paragraphs)}`;
  for (const [id, field, text] of seen.fields) {
    // A field without stored text counts as an empty one.
    const stored = getIn(document, [":paragraphs", id ?? "", field ?? "", ":t"]) ?? "";
    if (text !== stored) return `Another text drawn: ${print(text)}, not ${print(stored)}`;
  }
  return undefined;
}

/** All that was written, also what went into the stash with its beat. */
const textOf = (document: Document): string =>
  [
    document["paragraph-order"],
    ...(document.stash ?? []).map((id) => lookup(document.paragraphs, id)?.["paragraph-order"] ?? []),
  ]
    .flat()
    .flatMap((id) => {
      const paragraph = lookup(document.paragraphs, id)!;
      return richTextKeys(paragraph).map((key) => paragraph[key]?.t);
    })
    .join("\n");

/** Where nothing is deleted, each letter is there once, and nothing old stands between two that were typed in a row. */
function miscounted(document: Document, steps: readonly Step[], offers: string): string | undefined {
  const text = textOf(document);
  // The blank that may end a typed run is trimmed, as it can't be told from others.
  const runs = steps.flatMap(([, ...actions]) =>
    actions.flatMap((action) => (action[0] === "type" || action[0] === "compose" ? action[1].trim() : [])),
  );
  // Splitting at a letter gives one piece more than there are letters: three pieces mean that it
  // is there twice.
  const count = (letter: string) => text.split(letter).length - 1;
  const lost = runs.filter((run) => [...run].some((letter) => count(letter) === 0));
  if (lost.length > 0) return `Letters lost: of ${lost.join(", ")}`;
  // An Enter may have cut a run in two, whose halves then went different ways.
  const isRearranged = steps.some(([, ...actions]) =>
    actions.some((action) => action[0] === "deed" && /^(drop|move|make dual)/.test(action[1])),
  );
  for (const run of runs) {
    const letters = [...run];
    // A completion may have repeated these letters, so their number and places prove nothing.
    // Their loss has been looked for above.
    if (letters.some((letter) => offers.includes(letter))) continue;
    if (letters.some((letter) => count(letter) > 1)) return `Letters doubled: of ${run}`;
    const places = letters.map((letter) => text.indexOf(letter));
    // The slice starts at the second letter, so index points to the letter before it. For places
    // 4, 5, 9 the last check reads the text from 5 up to 9.
    const isWhole = places.slice(1).every((place, index) => {
      const before = places[index]!;
      const between = text.slice(Math.min(before, place), Math.max(before, place));
      // After a deed that moves text, a line break between two letters excuses whatever order they
      // have. Otherwise they must ascend without old text between them.
      return (isRearranged && between.includes("\n")) || (place > before && !/[a-z]/.test(between));
    });
    if (!isWhole)
      return `Letters scattered: ${run} in ${print(text.slice(Math.min(...places), Math.max(...places) + 1).slice(0, 200))}`;
  }
  return undefined;
}

/** Undoing leaves empty settings behind where there were none, and a table read its recordings. */
const ownSteps = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value), (name, item) =>
    name === "tts" || item === null || (typeof item === "object" && Object.keys(item).length === 0)
      ? undefined
      : item,
  );

function changed(from: Document, to: Document): string | undefined {
  if (!equal(from["paragraph-order"], to["paragraph-order"])) return "another order";
  // Paragraphs of both sides are gone through, so that one which has vanished is noticed as well
  // as one which has been added.
  for (const [id] of [...entries(from.paragraphs), ...entries(to.paragraphs)]) {
    // A table read gives speakers their cards, which is no step of the writer's.
    if (!lookup(from.paragraphs, id) && lookup(to.paragraphs, id)?.kind === ":outline/character") continue;
    const [before, after] = [from, to].map(({ paragraphs }) => ownSteps(lookup(paragraphs, id) ?? null));
    if (!equal(before, after)) return `${print(after)}, not ${print(before)}`;
  }
  return undefined;
}

/** Plays a session in a new draft, and tells its first fault. What stands before a colon names the kind of fault. */
export async function play(
  product: Product,
  session: Session,
  screenshot?: string,
): Promise<string | undefined> {
  const { flavour, mode, size, steps } = session;
  const folder = join(product.dataDir, "reports");
  const reports = () =>
    (existsSync(folder) ? readdirSync(folder).sort() : []).filter(
      (name) => !isIntended(readFileSync(join(folder, name), "utf8")),
    );
  // Reports from earlier sessions are skipped by their number, which relies on new names sorting
  // after the old ones.
  const oldReports = reports().length;
  const [owner, guest] = await writersOf(product);
  const draft = await owner.newDraft(Array.from({ length: size }, () => samples[flavour]).flat());
  if (mode !== "alone") await owner.share(draft, guest);
  if (session.marksChanges) await owner.trackChanges(draft);
  // Read after sharing and after the tracking of changes is set, so that undoAll compares with the
  // state in which the players begin.
  const start = await owner.document(draft);

  // A queue: crashes and work with the service are chained to it and run one after another, so no
  // work handed to withService meets a service that is just being restarted.
  let service = Promise.resolve();
  const faults: string[] = [];
  const stage: Stage = {
    faults,
    offers: [],
    deletions: [],
    crashService() {
      service = service.then(product.kill).then(product.restart);
    },
    withService(work) {
      const done = service.then(work);
      // The failure is the caller's.
      service = done.catch(() => {});
      return done;
    },
  };
  const writers = mode === "alone" ? [owner] : [owner, guest];
  const players = await Promise.all(writers.map((writer) => Player.open(writer, draft, stage)));

  /** Waits until every window shows what the service has. */
  async function rest(): Promise<Document> {
    await Promise.all([service, ...players.map((player) => player.act(["rest"]))]);
    let savedSince = Date.now();
    let before = "";
    // The loop has no condition of its own. It ends by the return below, since differences turn
    // into faults once the time is up.
    for (const end = Date.now() + PATIENCE; ; await sleep(200)) {
      const views = await Promise.all(players.map(({ page }) => page.evaluate(look)));
      const document = await owner.document(draft);
      for (const { alarm, path } of views) {
        if (alarm) faults.push(`Stopped: ${alarm}`);
        if (!path.includes(draft)) faults.push(`Left the draft: ${path}`);
      }
      faults.push(
        ...reports()
          .slice(oldReports)
          .map((name) => `Report kept: ${name}`),
      );
      const differences = views.flatMap((seen) => difference(seen, document) ?? []);
      // The last key may still be on its way to its handler.
      const shown = JSON.stringify(views);
      // The first look is compared with an empty string and so always differs. Rest takes at least
      // two equal looks, 200 ms apart.
      if (shown !== before) differences.push("Never at rest");
      before = shown;
      // What is saved has little left to wait for.
      if (!views.every(({ isSaved }) => isSaved)) savedSince = Date.now();
      // If the windows are saved from second 5 on, time is up at second 15; if from second 35 on,
      // at second 40.
      if (Date.now() > Math.min(end, savedSince + PATIENCE / 4)) faults.push(...differences);
      // The document comes back even with faults, so a caller has to look at the faults.
      if (faults.length > 0 || differences.length === 0) return document;
    }
  }

  async function undoAll(player: Player): Promise<void> {
    await player.act(["press", "Escape", "Escape"]);
    // The number of undos must fall with each round. With 5, five presses follow; if 2 are left
    // then, two more; at 0 the loop ends.
    for (let left = Infinity; left > 0 && faults.length === 0; ) {
      const { undos } = await player.page.evaluate(look);
      if (undos >= left) faults.push(`Undo does nothing: ${undos} steps left`);
      for (let step = 0; step < undos; step++) await player.act(["press", "Control+z"]);
      left = undos;
    }
    const left = changed(start, await rest());
    if (left) faults.push(`Not undone: ${left}`);
  }

  try {
    const ends = steps.flatMap(([, action], index) => (action?.[0] === "rest" ? [index] : []));
    let from = 0;
    // With a rest at index 2 of 5 steps, the sections are 0 to 1 and 2 to 4: the rest opens the
    // later one.
    for (const end of [...ends, steps.length]) {
      const hands = players.map(async (player, index) => {
        for (const [writer, ...actions] of steps.slice(from, end))
          if (writer === index && faults.length === 0) for (const action of actions) await player.act(action);
      });
      await Promise.all(hands);
      const document = await rest();
      // Counts from the first step on, not from this section's, because later steps may also harm
      // what was typed earlier.
      const wrong = mode === "adding" && miscounted(document, steps.slice(0, end), stage.offers.join());
      if (textOf(document).toLowerCase().includes(ELSEWHERE)) faults.push("Typed past a field");
      if (wrong) faults.push([wrong, ...stage.deletions].join("\n"));
      if (faults.length > 0) break;
      from = end;
    }
    if (mode === "alone" && faults.length === 0) await undoAll(players[0]!);
  } catch (error) {
    // A fault found before the error stays first, and so remains the one that is told.
    faults.push(`Stuck: ${error}`);
  }
  // A restart may still be queued, and the next session on this product needs the service.
  await service;
  for (const [index, { page }] of players.entries()) {
    if (screenshot && faults.length > 0) await page.screenshot({ path: `${screenshot}-${index}.png` });
    await page.context().close();
  }
  return faults[0];
}

/**
 * Holds the promise rather than the writers, so that sessions starting at the same time share one
 * sign-up.
 */
const signedUp = new WeakMap<Product, Promise<[Writer, Writer]>>();

function writersOf(product: Product): Promise<[Writer, Writer]> {
  const writers = signedUp.get(product) ?? Promise.all([Writer.signUp(product), Writer.signUp(product)]);
  signedUp.set(product, writers);
  return writers;
}
