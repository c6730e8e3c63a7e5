// One writes a sentence while a co-writer does something to that very place.
import { setTimeout as sleep } from "node:timers/promises";
import type { Paragraph } from "@model/document/paragraph";
import type { Flavour } from "../../../scripts/flavours.js";
import { deeds } from "./co-writer";
import { outline } from "./outline";
import { difference, type Hands, type Pair, type Plain, pathOf, plain, textsIn } from "./pair";
import { places } from "./places";
import { type Case, isHere } from "./run";
import type { Deed, Scene, Subject } from "./subjects";

export const SENTENCE = "Rain falls over the quay, nobody sings now";
export const OTHER = "Fog lies on half of Dunwich town; dogs bark";
/** A person's pace, in milliseconds a letter. */
export const PACE = 70;
/** How many letters stand there when the other one begins. */
const LEAD = 12;
/** So long one waits for a deed that may well do nothing. */
const IN_VAIN = 1000;

/** Who writes, and what stands around that. */
type Typist = Pick<Scene, "field" | "before" | "behind"> & {
  readonly hands: Hands;
  readonly sentence: string;
};

const isLine = ({ field, line, before, behind }: Scene) =>
  field.id === line && !field.name && before + behind !== "";

/** A letter that is on its way while a line is taken away keeps that line. After a pause none is. */
type Moment = {
  readonly name: string;
  readonly concerns?: (scene: Scene) => boolean;
  /** The first writer goes on when the deed shows, or when it is over. */
  readonly waits?: "for it" | "for its end";
  readonly "without-line?"?: boolean;
  /** Somebody else writes at the other end of the line. */
  readonly "with-third?"?: boolean;
};

const moments: readonly Moment[] = [
  { name: "while typing" },
  { name: "in a pause", waits: "for it" },
  { name: "behind it", waits: "for its end" },
  { name: "without a line", "without-line?": true, concerns: isLine },
  { name: "beside a third", "with-third?": true, concerns: isLine },
];

const subjects: readonly Subject[] = [{ places, deeds }, outline];

const holds = (text: string, part: string) => text.toLowerCase().includes(part.toLowerCase());

/** The texts in which the sentence, or a piece of it, stands. What is stashed is called as it was at that moment. */
export const piecesIn = (document: Plain, sentence: string) =>
  textsIn(document).filter(
    ([path, text]) =>
      !path.endsWith("/stash-title") && sentence.match(/.{6}/g)?.some((part) => holds(text, part)),
  );

export const pieces = (document: Plain, sentence: string): string =>
  piecesIn(document, sentence)
    .map(([path, text]) => `${path.split("/").slice(2).join("/")} ${JSON.stringify(text)}`)
    .join(" and ");

/** The heading of a block has its name as well. */
export function isNamesake(document: Plain, path: string): boolean {
  // Safe: these are the document's own keys.
  const paragraphs = document["paragraphs"] as Readonly<Record<string, Paragraph>>;
  const { "beat-id": beat, content } = paragraphs[path.split("/")[1]!] ?? {};
  return Boolean(beat && paragraphs[beat]?.title?.t === content?.t);
}

/** The sentence whole, once, and where its writer was. */
export function misplaced(
  document: Plain,
  { sentence, field, before, behind }: Omit<Typist, "hands">,
  isJoined?: boolean,
): string | undefined {
  const all = piecesIn(document, sentence);
  const found = all.filter(([, text]) => holds(text, sentence));
  if (found.length === 0) return `Torn: ${pieces(document, sentence) || "nothing is left"}`;
  const [[, text] = ["", ""]] = found;
  const isDoubled = all.filter(([path]) => !isNamesake(document, path)).length > 1;
  if (isDoubled || text.split(sentence).length > 2) return `Doubled: ${pieces(document, sentence)}`;
  // No more of them: in a short name somebody else's words stand behind the next letters.
  const neighbours = [before.slice(-2) + sentence, sentence + behind.slice(0, 2)];
  const isThere =
    found.some(([path]) => path.startsWith(pathOf(field))) ||
    (isJoined && !before && !behind) ||
    neighbours.some((each) => each !== sentence && holds(text, each));
  return isThere ? undefined : `Elsewhere: ${pieces(document, sentence)}`;
}

/** What has lost its place is given back at the next pause. What the co-writer has seen was theirs to remove. */
async function isGivenBack(
  { hands, sentence }: Typist,
  document: Plain,
  seenByOther: number,
): Promise<boolean> {
  const left = pieces(document, sentence);
  for (let turn = 0; turn < 30; turn++) {
    const { text } = await hands.shown();
    const isAllThere = Array.from(sentence, (_, k) => k).some(
      (k) =>
        text.includes(sentence.slice(k).trim()) &&
        (k <= seenByOther || holds(left, sentence.slice(0, k).trim())),
    );
    if (isAllThere) return true;
    await sleep(100);
  }
  return false;
}

const without = (document: Plain) =>
  plain(JSON.parse(JSON.stringify(document).replace(new RegExp(SENTENCE, "gi"), "")));

/** The service unites two names that belong together once their writers rest: what is wrong until then may pass. */
async function restUntil(
  pair: Pair,
  draft: string,
  isRight: (document: Plain) => boolean,
  hands = pair.hands,
): Promise<Plain> {
  let document = await pair.rest(draft, hands);
  for (let turn = 0; turn < 20 && !isRight(document); turn++) {
    await sleep(100);
    document = await pair.rest(draft, hands);
  }
  return document;
}

/** What stays different. */
const leftFrom = async (pair: Pair, draft: string, expected: unknown): Promise<string | undefined> =>
  difference(await restUntil(pair, draft, (document) => !difference(document, expected)), expected);

async function undoAll(hands: Hands): Promise<void> {
  for (let left = (await hands.undos()) ?? 0; left > 0; left--) await hands.press("Control+z");
}

async function meet(
  pair: Pair,
  scene: Scene,
  deed: Deed,
  { waits, ...moment }: Moment,
  marksChanges: boolean,
): Promise<string | undefined> {
  const { a, b } = pair;
  const draft = await a.writer.newDraft(scene.lines);
  const ops = [...(scene.ops ?? []), ...(deed.given?.(scene) ?? [])];
  if (ops.length > 0) await a.writer.edit(draft, ...ops);
  if (marksChanges) await a.writer.trackChanges(draft);
  const typists: Typist[] = [{ ...scene, hands: a, sentence: SENTENCE }];
  if (moment["with-third?"]) {
    const whole = scene.before + scene.behind;
    const [before, behind] = scene.behind ? [whole, ""] : ["", whole];
    typists.push({ ...scene, before, behind, hands: await pair.third(), sentence: OTHER });
  }
  const everybody = [b, ...typists.map(({ hands }) => hands)];
  await pair.enter(draft, everybody);
  if (scene["inside?"] || deed["inside?"]) await scene.show?.(b);
  for (const { hands, field, before } of typists) {
    await scene.show?.(hands);
    await hands.goTo(field, before.length);
  }
  const start = await pair.rest(draft, everybody);

  await Promise.all(everybody.map((hands) => hands.lag(true)));
  const type = (from: number, to?: number) =>
    Promise.all(
      typists.map(({ hands, sentence }) =>
        hands.page.keyboard.type(sentence.slice(from, to), { delay: PACE }),
      ),
    );
  await type(0, LEAD);
  if (waits || moment["without-line?"]) await pair.inStep();
  if (moment["without-line?"]) await a.player.act(["offline"]);
  const seen = waits === "for it" ? a.othersEdit(deed["idle?"] ? IN_VAIN : undefined) : undefined;
  const done = deed.act(b, scene);
  if (waits === "for its end") await done.then(() => pair.inStep());
  await Promise.all([done, Promise.resolve(seen).then(() => type(LEAD))]);
  if ((await b.undos()) === undefined && !deed["idle?"])
    return pair.faults[0] ?? "Nothing done: the co-writer's deed has changed nothing";
  const wrongIn = (document: Plain, typist: Typist) => misplaced(document, typist, deed["joins?"]);
  const isOnce = (document: Plain) =>
    !typists.some((typist) => wrongIn(document, typist)?.startsWith("Doubled"));
  const written = await restUntil(pair, draft, isOnce, everybody);
  if (pair.faults[0]) return pair.faults[0];
  for (const typist of typists) {
    const wrong = wrongIn(written, typist);
    if (wrong && !(wrong.startsWith("Torn") && (await isGivenBack(typist, written, waits ? LEAD : 0))))
      return `${wrong}; told: ${(await typist.hands.shown()).notices}`;
    if (wrong) return undefined;
  }

  if (deed.restores === "the writer's" || (deed.restores && typists.length > 1)) return undefined;
  // Who undoes first must not matter.
  if (everybody.length > 2 || waits === "for its end") {
    for (const hands of everybody) {
      await undoAll(hands);
      await pair.rest(draft, everybody);
    }
  } else {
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
    await undoAll(b);
  }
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
          moments
            .filter((moment) => moment.concerns?.(scene(flavour)) ?? true)
            .map((moment) => ({
              name: `${name} × ${deed.name}, ${moment.name}`,
              run: (pair: Pair) => meet(pair, scene(flavour), deed, moment, marksChanges),
            })),
        ),
    ),
  );
