// One does something, a co-writer does something to the very same, and the first one presses undo and redo.
import type { Paragraph } from "@model/document/paragraph";
import type { Flavour } from "../../../scripts/flavours.js";
import { deeds } from "./co-writer";
import { isNamesake } from "./meeting";
import { outline } from "./outline";
import { difference, type Hands, type Pair, type Plain, textsIn } from "./pair";
import { places } from "./places";
import { type Case, isHere } from "./run";
import { writing } from "./steps";
import type { Deed, Scene, Subject } from "./subjects";

/** Typed elsewhere before: no press may mean this. */
const OLDER = " Snow since May.";

const inText = /^(middle of a line|heading|alternate)$/;
const subjects: readonly Subject[] = [
  { places: places.filter(({ name }) => inText.test(name)), deeds },
  { ...outline, places: outline.places.filter(({ name }) => /^(block's name|beat's title)/.test(name)) },
];

const steps = [
  ...writing,
  {
    name: "a sentence on a new line",
    act: async ({ page }: Hands) => {
      await page.keyboard.press("End");
      await page.keyboard.press("Enter");
      await page.keyboard.type("He hides the knife");
    },
  },
];

/** How often a document has each word. */
function wordsIn(document: Plain): ReadonlyMap<string, number> {
  const words = new Map<string, number>();
  for (const [path, text] of textsIn(document))
    for (const word of path.endsWith("/t") ? (text.match(/\p{L}{3,}/gu) ?? []) : [])
      words.set(word, (words.get(word) ?? 0) + 1);
  return words;
}

// Safe: these are the document's own keys.
const paragraphsIn = (document: Plain) => document["paragraphs"] as Readonly<Record<string, Paragraph>>;

/** Without the alternates of deleted lines, which only come back with those. */
function seen(document: Plain): Plain {
  const paragraphs = paragraphsIn(document);
  const shown = Object.entries(paragraphs).filter(([, { "parent-id": line }]) => !line || paragraphs[line]);
  return { ...document, paragraphs: Object.fromEntries(shown) };
}

/**
 * Half a line that was cut doesn't come back once a co-writer has deleted the other half, and comes back without what
 * they have replaced in the pasted one. Redo has both again.
 */
const isHalfGone = (step: string, deed: string) =>
  step === "cut several lines, paste them" && /^(delete|replace a word)$/.test(deed);

/** A block of a document whose heading reads otherwise. */
function misnamed(document: Plain, flavour: Flavour): string | undefined {
  const paragraphs = paragraphsIn(document);
  const heading = Object.values(paragraphs).find(
    ({ id, "beat-id": block }) => block && paragraphs[block] && !isNamesake(document, `paragraphs/${id}`),
  );
  return flavour === "plumetta" && heading ? `Another name: ${JSON.stringify(heading)}` : undefined;
}

/** As often as the step has made steps, unless the writer is told that nothing of it can be taken back. */
async function undo(hands: Hands, count: number): Promise<number> {
  for (let pressed = 0; pressed < count; pressed++) {
    const left = await hands.undos();
    await hands.press("Control+z");
    if ((await hands.undos()) === left) return pressed;
  }
  return count;
}

async function meet(
  pair: Pair,
  flavour: Flavour,
  scene: Scene,
  step: (typeof steps)[number],
  deed: Deed,
): Promise<string | undefined> {
  const { a, b } = pair;
  const draft = await a.writer.newDraft(scene.lines);
  const ops = [...(scene.ops ?? []), ...(deed.given?.(scene) ?? [])];
  if (ops.length > 0) await a.writer.edit(draft, ...ops);
  await pair.enter(draft);
  await a.goTo({ id: (await a.lines())[1]!.id }, 0);
  await a.press("End");
  await a.page.keyboard.type(OLDER);
  await a.send(":clipboard/end-step");
  await scene.show?.(a);
  if (scene["inside?"] || deed["inside?"]) await scene.show?.(b);
  await a.goTo(scene.field, scene.before.length);
  const start = wordsIn(await pair.rest(draft));
  const before = (await a.undos()) ?? 0;
  await step.act(a);
  const acted = await pair.rest(draft);
  const done = wordsIn(acted);
  const count = ((await a.undos()) ?? 0) - before;
  // The step may have done nothing, or taken away what the deed is about.
  const isThere = [scene.line, scene.field.id].every((id) => paragraphsIn(acted)[id]);
  if (count <= 0 || !isThere) return undefined;
  await deed.act(b, scene);
  const met = seen(await pair.rest(draft));

  const pressed = await undo(a, count);
  const undone = seen(await pair.rest(draft));
  const left = [...wordsIn(undone).keys()];
  // Letters of the step may have stood at a word, or parted it from another one.
  const isLeft = (word: string) =>
    left.some((each) => word.startsWith(each) || word.endsWith(each) || each.includes(word));
  const isOwn = (word: string, times: number) => times <= (done.get(word) ?? 0) - (start.get(word) ?? 0);
  const lost = [...wordsIn(met)].flatMap(([word, times]) =>
    isLeft(word) || isOwn(word, times) ? [] : [word],
  );
  if (lost.length > 0 && !isHalfGone(step.name, deed.name)) return `Undo takes more: ${lost.join(", ")}`;
  // What stays of a word that was there before is nobody's new one.
  const isNew = (word: string) => ![...start.keys()].some((each) => each.includes(word));
  const own = left.filter((word) => done.has(word) && isNew(word));
  if (pressed < count && own.length > 0) return `Not undone: ${own.join(", ")}`;
  const wrong = misnamed(undone, flavour);
  if (wrong) return wrong;
  for (let redo = 0; redo < pressed; redo++) await a.press("Control+Shift+z");
  const unlike = difference(seen(await pair.rest(draft)), met);
  return pair.faults[0] ?? (unlike && `Not done again: ${unlike}`);
}

export const undoing = (flavour: Flavour): readonly Case<Pair>[] =>
  subjects.flatMap((subject) =>
    subject.places.filter(isHere(flavour)).flatMap(({ name, scene }) =>
      steps.flatMap((step) =>
        subject.deeds
          .filter(isHere(flavour))
          .filter((deed) => deed.concerns?.(scene(flavour)) ?? true)
          // Their words may be in another line by then.
          .filter((deed) => !deed.restores)
          .map((deed) => ({
            name: `${name}: ${step.name} × ${deed.name}`,
            run: (pair: Pair) => meet(pair, flavour, scene(flavour), step, deed),
          })),
      ),
    ),
  );
