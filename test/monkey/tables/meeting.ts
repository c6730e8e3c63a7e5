// One writes a sentence while a co-writer does something to that very place.
import { setTimeout as sleep } from "node:timers/promises";
import { mainOrder } from "@model/document/paragraph";
import type { Flavour } from "../../../scripts/flavours.js";
import { type Deed, deeds } from "./co-writer";
import { difference, type Pair, type Plain, pathOf, plain, textsIn } from "./pair";
import { type Place, places, type Scene } from "./places";
import type { Case } from "./run";

const SENTENCE = "Rain falls over the quay, nobody sings now";
/** A person's pace, in milliseconds a letter. */
const PACE = 70;
/** How many letters stand there when the other one begins. */
const LEAD = 12;
/** Longer than a message and its answer take. */
const PAUSE = 400;

/** A letter that is on its way while a line is taken away keeps that line. After a pause none is. */
const moments = ["while typing", "in a pause"] as const;

const isHere = (row: Place | Deed, flavour: Flavour) => (row.flavour ?? flavour) === flavour;

const holds = (text: string, part: string) => text.toLowerCase().includes(part.toLowerCase());

/** What stands where the sentence, or a piece of it, has come to. */
const pieces = (document: Plain): string =>
  textsIn(document)
    .filter(
      ([path, text]) => path.endsWith("/t") && SENTENCE.match(/.{6}/g)?.some((part) => holds(text, part)),
    )
    .map(([, text]) => JSON.stringify(text))
    .join(" and ");

/** The sentence whole, once, and where its writer was. */
function misplaced(
  document: Plain,
  { field, before, behind }: Scene,
  { "joins?": isJoined }: Deed,
): string | undefined {
  const found = textsIn(document).filter(([, text]) => holds(text, SENTENCE));
  if (found.length === 0) return `Torn: ${pieces(document) || "nothing is left"}`;
  const [[path, text] = ["", ""]] = found;
  if (found.length > 1 || text.split(SENTENCE).length > 2) return `Doubled: ${pieces(document)}`;
  const neighbours = [before.slice(-3) + SENTENCE, SENTENCE + behind.slice(0, 3)];
  const isThere =
    path === pathOf(field) ||
    (isJoined && !before && !behind) ||
    neighbours.some((each) => each !== SENTENCE && holds(text, each));
  return isThere ? undefined : `Elsewhere: ${pieces(document)}`;
}

const without = (document: Plain) =>
  plain(JSON.parse(JSON.stringify(document).replace(new RegExp(SENTENCE, "i"), "")));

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
  if (scene.order !== mainOrder || deed["inside?"]) await scene.show?.(b);
  await a.goTo(scene.field, scene.before.length);
  const start = await pair.rest(draft);

  await Promise.all(pair.hands.map((hands) => hands.lag(true)));
  const type = (text: string) => a.page.keyboard.type(text, { delay: PACE });
  await type(SENTENCE.slice(0, LEAD));
  if (moment === "in a pause") await sleep(PAUSE);
  const seen = moment === "in a pause" ? a.changed() : Promise.resolve();
  await Promise.all([deed.act(b, scene), seen.then(() => type(SENTENCE.slice(LEAD)))]);
  if ((await b.undos()) === undefined && !deed["idle?"])
    return "Nothing done: the co-writer's deed has changed nothing";
  const written = await pair.rest(draft);
  const wrong = pair.faults[0] ?? misplaced(written, scene, deed);
  if (wrong) return wrong;

  let presses = 0;
  for (let left = SENTENCE.length; left > 0 && pieces(await a.document()); left--) {
    await a.press("Control+z");
    presses++;
  }
  const undone = await pair.rest(draft);
  const more = difference(undone, without(written));
  if (more) return `Undo takes more: ${more}`;
  if (presses > 1) return `Undo takes ${presses} presses`;
  for (let left = (await b.undos()) ?? 0; left > 0; left--) await b.press("Control+z");
  const back = difference(await pair.rest(draft), start);
  return pair.faults[0] ?? (back && `Not undone: ${back}`);
}

export const meetings = (flavour: Flavour, marksChanges: boolean): readonly Case[] =>
  places
    .filter((place) => isHere(place, flavour))
    .flatMap((place) =>
      deeds
        .filter((deed) => isHere(deed, flavour) && (deed.concerns?.(place.scene(flavour)) ?? true))
        .flatMap((deed) =>
          moments.map((moment) => ({
            name: `${place.name} × ${deed.name}, ${moment}`,
            run: (pair: Pair) => meet(pair, place.scene(flavour), deed, moment, marksChanges),
          })),
        ),
    );
