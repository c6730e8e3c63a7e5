// One writes a sentence while a co-writer does something to that very place.
import { setTimeout as sleep } from "node:timers/promises";
import type { Paragraph } from "@model/document/paragraph";
import type { Flavour } from "../../../scripts/flavours.js";
import { deeds } from "./co-writer";
import { outline } from "./outline";
import { difference, type Pair, type Plain, pathOf, plain, textsIn } from "./pair";
import { places } from "./places";
import { type Case, isHere } from "./run";
import type { Deed, Scene, Subject } from "./subjects";

const SENTENCE = "Rain falls over the quay, nobody sings now";
/** A person's pace, in milliseconds a letter. */
const PACE = 70;
/** How many letters stand there when the other one begins. */
const LEAD = 12;
/** So long one waits for a deed that may well do nothing. */
const IN_VAIN = 1000;

/** A letter that is on its way while a line is taken away keeps that line. After a pause none is. */
const moments = ["while typing", "in a pause"] as const;

const subjects: readonly Subject[] = [{ places, deeds }, outline];

const holds = (text: string, part: string) => text.toLowerCase().includes(part.toLowerCase());

/** What stands where the sentence, or a piece of it, has come to. */
const pieces = (document: Plain): string =>
  textsIn(document)
    .filter(([, text]) => SENTENCE.match(/.{6}/g)?.some((part) => holds(text, part)))
    .map(([, text]) => JSON.stringify(text))
    .join(" and ");

/** The heading of a block has its name as well. */
function isNamesake(document: Plain, path: string): boolean {
  // Safe: these are the document's own keys.
  const paragraphs = document["paragraphs"] as Readonly<Record<string, Paragraph>>;
  const { "beat-id": beat, content } = paragraphs[path.split("/")[1]!] ?? {};
  return Boolean(beat && paragraphs[beat]?.title?.t === content?.t);
}

/** The sentence whole, once, and where its writer was. */
function misplaced(
  document: Plain,
  { field, before, behind }: Scene,
  { "joins?": isJoined }: Deed,
): string | undefined {
  const found = textsIn(document).filter(([, text]) => holds(text, SENTENCE));
  if (found.length === 0) return `Torn: ${pieces(document) || "nothing is left"}`;
  const [[, text] = ["", ""]] = found;
  const isDoubled = found.filter(([path]) => !isNamesake(document, path)).length > 1;
  if (isDoubled || text.split(SENTENCE).length > 2) return `Doubled: ${pieces(document)}`;
  const neighbours = [before.slice(-3) + SENTENCE, SENTENCE + behind.slice(0, 3)];
  const isThere =
    found.some(([path]) => path.startsWith(pathOf(field))) ||
    (isJoined && !before && !behind) ||
    neighbours.some((each) => each !== SENTENCE && holds(text, each));
  return isThere ? undefined : `Elsewhere: ${pieces(document)}`;
}

const without = (document: Plain) =>
  plain(JSON.parse(JSON.stringify(document).replace(new RegExp(SENTENCE, "gi"), "")));

/** What stays different. The service unites two names that belong together once their writers rest. */
async function leftFrom(pair: Pair, draft: string, expected: unknown): Promise<string | undefined> {
  let left = difference(await pair.rest(draft), expected);
  for (let turn = 0; turn < 20 && left; turn++) {
    await sleep(100);
    left = difference(await pair.rest(draft), expected);
  }
  return left;
}

async function meet(
  pair: Pair,
  scene: Scene,
  deed: Deed,
  moment: (typeof moments)[number],
  marksChanges: boolean,
): Promise<string | undefined> {
  const { a, b } = pair;
  const draft = await a.writer.newDraft(scene.lines);
  const ops = [...(scene.ops ?? []), ...(deed.given?.(scene) ?? [])];
  if (ops.length > 0) await a.writer.edit(draft, ...ops);
  if (marksChanges) await a.writer.trackChanges(draft);
  await pair.enter(draft);
  await scene.show?.(a);
  if (scene["inside?"] || deed["inside?"]) await scene.show?.(b);
  await a.goTo(scene.field, scene.before.length);
  const start = await pair.rest(draft);

  await Promise.all(pair.hands.map((hands) => hands.lag(true)));
  const type = (text: string) => a.page.keyboard.type(text, { delay: PACE });
  await type(SENTENCE.slice(0, LEAD));
  if (moment === "in a pause") await pair.inStep();
  const seen =
    moment === "in a pause" ? a.othersEdit(deed["idle?"] ? IN_VAIN : undefined) : Promise.resolve();
  await Promise.all([deed.act(b, scene), seen.then(() => type(SENTENCE.slice(LEAD)))]);
  if ((await b.undos()) === undefined && !deed["idle?"])
    return pair.faults[0] ?? "Nothing done: the co-writer's deed has changed nothing";
  const written = await pair.rest(draft);
  const wrong = pair.faults[0] ?? misplaced(written, scene, deed);
  if (wrong && !wrong.startsWith("Torn")) return wrong;
  if (wrong) {
    // What has lost its place is given back at the next pause. What the co-writer has seen was theirs to remove.
    const seenByOther = moment === "in a pause" ? LEAD : 0;
    const left = pieces(written);
    let { text, notices } = await a.shown();
    const isAllThere = () =>
      Array.from(SENTENCE, (_, k) => k).some(
        (k) =>
          text.includes(SENTENCE.slice(k).trim()) &&
          (k <= seenByOther || holds(left, SENTENCE.slice(0, k).trim())),
      );
    for (let turn = 0; turn < 30 && !isAllThere(); turn++) {
      await sleep(100);
      ({ text, notices } = await a.shown());
    }
    return isAllThere() ? undefined : `${wrong}${notices && `; told: ${notices}`}`;
  }

  const expected = without(written);
  const mostPresses = 1 + (await a.rests());
  const unlike: string[] = [];
  for (let left = (await a.undos()) ?? 0; left > 0 && unlike.length < SENTENCE.length; left--) {
    await a.press("Control+z");
    const found = difference(await a.document(), expected);
    if (!found) break;
    unlike.push(found);
  }
  const more = await leftFrom(pair, draft, expected);
  if (more) return `Undo takes more: ${more}, and after the first press ${unlike[0]}`;
  if (unlike.length >= mostPresses) return `Undo takes ${unlike.length + 1} presses`;
  for (let left = (await b.undos()) ?? 0; left > 0; left--) await b.press("Control+z");
  const back = await leftFrom(pair, draft, start);
  return pair.faults[0] ?? (back && `Not undone: ${back}`);
}

export const meetings = (flavour: Flavour, marksChanges: boolean): readonly Case<Pair>[] =>
  subjects.flatMap((subject) =>
    subject.places.filter(isHere(flavour)).flatMap(({ name, scene }) =>
      subject.deeds
        .filter(isHere(flavour))
        .filter((deed) => deed.concerns?.(scene(flavour)) ?? true)
        .flatMap((deed) =>
          moments.map((moment) => ({
            name: `${name} × ${deed.name}, ${moment}`,
            run: (pair: Pair) => meet(pair, scene(flavour), deed, moment, marksChanges),
          })),
        ),
    ),
  );
