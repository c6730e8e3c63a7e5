// One goes behind a sentence that a co-writer is still writing, and begins the next line there.
import { setTimeout as sleep } from "node:timers/promises";
import type { Flavour } from "../../../scripts/flavours.js";
import { misplaced, OTHER, PACE, pieces, piecesIn, SENTENCE } from "./meeting";
import { type Hands, type Pair, pathOf } from "./pair";
import { places } from "./places";
import { type Case, isHere } from "./run";
import type { Scene } from "./subjects";

/** In milliseconds: the sentence has begun when the other one comes. */
const LEAD = 1200;

/** Two lines that were copied elsewhere. */
async function paste({ page }: Hands): Promise<void> {
  // The event is built in the page and sent straight to the focused element, so the system
  // clipboard plays no part. It has to bubble to reach a listener on an element further out.
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", "Gulls.\nTerns.");
    const given = { clipboardData, bubbles: true, cancelable: true };
    document.activeElement!.dispatchEvent(new ClipboardEvent("paste", given));
  });
}

/**
 * Each name is both the key to press and a part of the case's name. isWriting matches on that
 * text, so a renamed key may slip past its filter.
 */
const keys: readonly { readonly name: string; readonly press: (hands: Hands) => Promise<void> }[] = [
  ...["Enter", "Shift+Enter", "Control+Enter", "Delete", "Tab", "("].map((name) => ({
    name,
    press: (hands: Hands) => hands.press(name),
  })),
  { name: "paste of two lines", press: paste },
];

/** They write where the caret is, as letters do. */
const isWriting = (name: string): boolean =>
  /^dual speech × Shift|(footnote|work|translation).* × paste/.test(name) ||
  (/ × (Tab|\()$/.test(name) && !name.startsWith("speech"));

const moments = ["at rest there", "having just come"] as const;

/** The text that has the keyboard. */
const placeOf = ({ page }: Hands) =>
  page.evaluate(() => {
    const { dataset } = document.activeElement as HTMLElement;
    return `${dataset["textOf"]} ${dataset["field"]}`;
  });

/**
 * Gives undefined when both sentences came out right, otherwise what went wrong. At 70 ms a letter
 * the 42 letters of SENTENCE take about 2.9 s, so a key pressed 1.5 s after the start falls near
 * the middle of the sentence.
 */
async function meet(
  pair: Pair,
  scene: Scene,
  press: (hands: Hands) => Promise<void>,
  moment: (typeof moments)[number],
): Promise<string | undefined> {
  const { a, b } = pair;
  const draft = await a.writer.newDraft(scene.lines);
  if (scene.ops) await a.writer.edit(draft, ...scene.ops);
  await pair.enter(draft);
  for (const hands of pair.hands) {
    await scene.show?.(hands);
    await hands.goTo(scene.field, 0);
    await hands.press("End");
    await hands.lag(true);
  }
  // Not awaited here, since the other one must act while this still runs; the wait comes further
  // down, before the result is read.
  const typed = b.page.keyboard.type(SENTENCE, { delay: PACE });
  await sleep(LEAD);
  // Brings the caret back to where it already stood, so that only the time since its last move
  // differs from the other moment.
  if (moment === "having just come") await a.press("Home", "End");
  await sleep(LEAD / 4);
  const before = await placeOf(a);
  await press(a);
  // Who stays in the line writes among the other's words.
  const leaves = (await placeOf(a)) !== before;
  if (leaves) await a.page.keyboard.type(OTHER, { delay: PACE });
  await typed;
  const written = await pair.rest(draft);
  const { field } = scene;
  // Both carets went to the end of the line, so the whole text of the scene counts as standing
  // before the sentence.
  const wrong = misplaced(written, {
    field,
    before: scene.before + scene.behind,
    behind: "",
    sentence: SENTENCE,
  });
  // Someone whose key did not move the focus to another text has typed nothing, so the check of
  // the first sentence is all there is.
  if (pair.faults[0] || wrong || !leaves) return pair.faults[0] ?? wrong;
  // With no piece found, path and text are empty and the case ends as mixed. A second text holding
  // even six letters of OTHER fails it too.
  const [[path, text] = ["", ""], ...more] = piecesIn(written, OTHER);
  const isApart =
    text.toLowerCase().includes(OTHER.toLowerCase()) && more.length === 0 && !path.startsWith(pathOf(field));
  return isApart ? undefined : `Mixed: ${pieces(written, OTHER)}`;
}

/**
 * The place goes into the name before the filter runs, because isWriting judges the pair of place
 * and key.
 */
export const lineEnds = (flavour: Flavour): readonly Case<Pair>[] =>
  places.filter(isHere(flavour)).flatMap(({ name, scene }) =>
    keys
      .map((key) => ({ ...key, name: `${name} × ${key.name}` }))
      .filter((key) => !isWriting(key.name))
      .flatMap((key) =>
        moments.map((moment) => ({
          name: `${key.name}, ${moment}`,
          run: (pair: Pair) => meet(pair, scene(flavour), key.press, moment),
        })),
      ),
  );
