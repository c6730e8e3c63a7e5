// The merge itself. The preview and the service run the same code.
import {
  dict,
  entries,
  finishAtOnce,
  getIn,
  lookup,
  newId,
  putAll,
  removeIn,
  setIn,
  setOf,
} from "@model/data";
import { textGroups } from "@model/diff/hunks";
import { fieldTextOps, resetInSteps, withoutChildren } from "@model/diff/reset";
import { withStrayedMarks } from "@model/diff/strayed-marks";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { inOneLine, withoutLockedPage } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { exactInSteps } from "@model/operations/making/exact-operations";
import { flagged } from "@model/operations/making/flagged";
import type { DocumentOperation } from "@model/operations/types";
import { withActs } from "./acts";
import { keptWordings, withAlternates } from "./alternates";
import { settleSeams } from "./astray";
import {
  type BranchChanges,
  changesInSteps,
  differingTexts,
  goneWith,
  textsOf,
  type Versions,
} from "./changes";
import {
  type Decisions,
  type MergeAction,
  type Strategy,
  settledActions,
  takesBranch,
  takesPlace,
} from "./decisions";
import { withDefinitions } from "./definitions";
import { dualReplacements } from "./duals";
import { keepLinks } from "./links";
import { mainSeams, wentAcross } from "./main-seams";
import { type Arrangement, arrange } from "./merge-orders";
import { mergedParagraph, unknownBase } from "./merge-paragraph";
import { withNames } from "./names";
import { strayedFromPage, unlockingOps } from "./page-locks";
import { cardsPath, markedWith, type Order, ownerOf, placesIn } from "./places";
import { settleTranslations } from "./translations";

type Operations = readonly DocumentOperation[];
type Actions = ReadonlyMap<ParagraphId, MergeAction>;
type Paragraphs = Map<ParagraphId, Paragraph>;

/** Every paragraph of either side as it would be after the merge. */
function* mergedParagraphs(
  { base, main, branch, "main-hints": hints }: Versions,
  { joined, kinds, leaders }: BranchChanges,
  actions: Actions,
): Generator<undefined, Paragraphs> {
  const cameOrWent = (id: ParagraphId) => kinds.get(id) === ":insert" || kinds.get(id) === ":remove";
  const isDiscarded = (id: ParagraphId) =>
    cameOrWent(id) && !leaders.has(id) && !takesBranch(actions.get(id));
  const merged: Paragraphs = new Map(entries(main.paragraphs));
  const hosts = new Set(joined.values());
  const [inMain, inBranch] = [placesIn(main).homes, placesIn(branch).homes];
  for (const [id, own] of entries(branch.paragraphs)) {
    const theirs = merged.get(id);
    const [before, action] = [lookup(base.paragraphs, id), actions.get(id)];
    if (!own?.id || !(before || inBranch.has(id))) continue;
    if (theirs?.id && inMain.has(id)) {
      // What main joined to it returns as a line of its own.
      const isParted = takesBranch(action) && hosts.has(id);
      const apart = isParted ? { ...theirs, ...Object.fromEntries(textsOf(before)) } : theirs;
      const start = before ?? unknownBase(theirs, own, lookup(hints?.["set-keys"], id));
      merged.set(id, mergedParagraph(start, apart, own, action, isDiscarded));
    } else if (inBranch.has(id)) {
      // It may come back without what the branch wrote in it.
      const old = before ?? own;
      merged.set(id, withoutLockedPage(withoutChildren(mergedParagraph(old, old, own, action, isDiscarded))));
    }
    yield;
  }
  return merged;
}

/** What went from one paragraph to another keeps its marks there, whichever draft has made them. */
function keepStrayedMarks(paragraphs: Paragraphs, versions: Versions): void {
  const { base, main, branch } = versions;
  const duals = [main, branch].flatMap((each) => dualReplacements(base, each));
  const pairs = [
    ...(versions["main-hints"]?.pairs ?? []),
    ...(versions["branch-hints"]?.pairs ?? []),
    ...duals.flatMap(({ old, fresh }) => [...old, ...fresh].map((id) => [fresh[0]!, id] as const)),
  ];
  const isGone = (id: string) =>
    !paragraphs.has(id) && [main, branch].some((each) => lookup(each.paragraphs, id));
  for (const ids of new Set(textGroups(pairs, () => true).values())) {
    const [before, ...sides] = [base, main, branch].map(({ paragraphs: all }) =>
      ids.flatMap((id) => lookup(all, id) ?? []),
    );
    for (const side of sides) {
      const now = ids.flatMap((id) => paragraphs.get(id) ?? []);
      for (const each of withStrayedMarks(before!, side, now, isGone)) paragraphs.set(each.id, each);
    }
  }
}

/** A link to a beat that is gone, or that an earlier paragraph heads, is taken away. */
function mendBeatLinks(paragraphs: Paragraphs, main: Document, { orders }: Arrangement): void {
  for (const { ids } of orders) {
    const headed = new Set<ParagraphId>();
    for (const id of ids) {
      const paragraph = paragraphs.get(id);
      const beatId = paragraph?.["beat-id"];
      if (!beatId) continue;
      const wasBroken =
        lookup(main.paragraphs, id)?.["beat-id"] === beatId && !lookup(main.paragraphs, beatId);
      if (headed.has(beatId) || (!paragraphs.has(beatId) && !wasBroken))
        paragraphs.set(id, { ...paragraph, "beat-id": null });
      headed.add(beatId);
    }
  }
}

function assembled(main: Document, paragraphs: Paragraphs, { orders, standing }: Arrangement): Document {
  let state = { document: { ...main, paragraphs: dict(paragraphs) } };
  const owners = new Map<ParagraphId, Order>();
  const isWithin = (id: ParagraphId, other: ParagraphId): boolean =>
    id === other || Boolean(owners.get(id)?.some((each) => isWithin(each, other)));
  for (const { path, ids: all } of orders) {
    const owner = ownerOf(path);
    // Odd edits may have put each of two into the other, one in each draft.
    const ids = owner ? all.filter((id) => !isWithin(owner, id)) : all;
    if ((owner && !standing.has(owner)) || (ids.length === 0 && !getIn(state, path))) continue;
    if (owner) for (const id of ids) owners.set(id, [...(owners.get(id) ?? []), owner]);
    state = setIn(state, path, path === cardsPath ? setOf(ids) : ids);
    // An alternate names its line, which may be another one in each draft.
    for (const each of owner ? orderParagraphs(state, null, ids) : [])
      if (each["parent-id"] && each["parent-id"] !== owner)
        state = setIn(state, [":document", ":paragraphs", each.id, ":parent-id"], owner);
  }
  return state.document;
}

/** A draft always has a line to write on. */
function withLine(document: Document, main: Document, makeId: () => ParagraphId): Document {
  const [first] = orderParagraphs({ document: main });
  if (document["paragraph-order"].length > 0 || !first) return document;
  const blank = { ...newParagraph(first.kind === ":dual" ? ":action" : first.kind), id: makeId() };
  return setIn({ ...document, "paragraph-order": [blank.id] }, [":paragraphs", blank.id], blank);
}

/** Late edits of a removed paragraph leave a remnant without an id, which is none. */
function withoutRemnants(document: Document): Document {
  const all = [...entries(document.paragraphs)];
  const whole = all.filter(([, { id }]) => id);
  return whole.length < all.length ? { ...document, paragraphs: dict(whole) } : document;
}

function* mergedInSteps(
  given: Versions,
  decisions: Decisions,
  strategy: Strategy,
  makeId: () => ParagraphId = newId,
): Generator<undefined, Document> {
  const main = withoutRemnants(given.main);
  const versions = {
    ...given,
    base: withoutRemnants(given.base),
    main,
    branch: withoutRemnants(given.branch),
  };
  const changes = yield* changesInSteps(versions);
  yield;
  const actions = settledActions(changes, decisions, strategy);
  yield;
  const paragraphs = yield* mergedParagraphs(versions, changes, actions);
  yield;
  const seams = mainSeams(versions, changes, actions);
  // With a removed scene goes what the main draft has written in it, unless that is to be kept.
  const isTaken = (id: ParagraphId) => changes.kinds.get(id) === ":remove" && actions.get(id) === ":keep";
  const going = [...changes.companions.main].flatMap(([id, run]) => (isTaken(id) ? run : []));
  const doubled = [...seams.doubled.keys(), ...going.flatMap((id) => goneWith(versions, id))];
  let needed = seams.missing;
  yield;
  let decided = yield* arrange(versions, changes, actions, needed, doubled);
  yield;
  const { lost, twice, heirs } = settleSeams(paragraphs, versions, decided, actions);
  if (lost.length > 0 || twice.length > 0) {
    needed = [...needed.filter((id) => !twice.includes(id)), ...lost];
    doubled.push(...twice);
    decided = yield* arrange(versions, changes, actions, needed, doubled);
    yield;
  }
  const { alternates, missing, parts } = keptWordings(
    versions,
    changes,
    actions,
    seams,
    heirs,
    decided.standing,
    makeId,
  );
  yield;
  const texts = [...decided.standing].map((id) => paragraphs.get(id)!);
  for (const id of [...texts, ...alternates].flatMap(markedWith))
    if (!decided.standing.has(id)) missing.add(id);
  const isSettled = missing.size === 0 && parts.every((id) => !decided.standing.has(id));
  const arrangement = isSettled
    ? decided
    : yield* arrange(versions, changes, actions, [...needed, ...missing], [...doubled, ...parts]);
  yield;
  settleTranslations(paragraphs, versions, arrangement.standing);
  const inMain = placesIn(main).homes;
  for (const id of paragraphs.keys()) {
    if (arrangement.standing.has(id)) continue;
    const remnant = !inMain.has(id) && lookup(main.paragraphs, id);
    if (remnant) paragraphs.set(id, remnant);
    else paragraphs.delete(id);
  }
  keepStrayedMarks(paragraphs, versions);
  keepLinks(paragraphs, versions, arrangement.standing);
  mendBeatLinks(paragraphs, main, arrangement);
  yield;
  let document = assembled(main, paragraphs, arrangement);
  yield;
  const moved = [...actions.keys()].filter((id) => takesPlace(changes, actions, id));
  for (const id of strayedFromPage(document, new Set(moved)))
    document = removeIn(document, [":paragraphs", id, ":locked-page"]);
  // What had to come back may have brought some along.
  document = withAlternates(
    document,
    alternates.filter(({ id }) => !arrangement.standing.has(id)),
  );
  document = withNames(withActs(document, versions, changes, actions), versions);
  return withDefinitions(withLine(document, main, makeId), versions);
}

type Wanted = Parameters<typeof mergedInSteps>;

/** The main draft with the branch's changes as they were decided. The rest of its format stays. */
export const mergedDocument = (...wanted: Wanted): Document => finishAtOnce(mergedInSteps(...wanted));

/** Exact operations that make the merged document of the main draft. */
export const mergeOps = (...wanted: Wanted): Operations => finishAtOnce(mergeInSteps(...wanted));

/**
 * Takes back what the main draft typed where the branch's wording stands instead. Letters that both have would else be
 * kept, and go when their first writer undoes the typing.
 */
function replacedWordings({ base, main }: Versions, merged: Document) {
  return [...entries(merged.paragraphs)].flatMap(
    ([id, to]): (readonly [from: Paragraph, to: Paragraph])[] => {
      const [before, from] = [lookup(base.paragraphs, id), lookup(main.paragraphs, id)];
      if (!before?.id || !from?.id || from === to) return [];
      const [old, wanted] = [textsOf(before), differingTexts(from, to)];
      const keys = differingTexts(before, from).filter((key) => wanted.includes(key));
      const texts = Object.fromEntries(keys.map((key) => [key, old.get(key) ?? emptyRichText]));
      return keys.length > 0 ? [[from, { ...from, ...texts }]] : [];
    },
  );
}

/** What the main draft has removed comes back as it was. Its new wording follows, or an undo would bring the old one, too. */
function returningWordings({ base, main }: Versions, merged: Document) {
  return [...entries(merged.paragraphs)].flatMap(
    ([id, to]): (readonly [from: Paragraph, to: Paragraph])[] => {
      const before = lookup(base.paragraphs, id);
      if (!before?.id || lookup(main.paragraphs, id)?.id) return [];
      const from = { ...to, ...Object.fromEntries(textsOf(before)) };
      // Lines that odd edits have left are joined as it comes back.
      return [from, to].every((each) => inOneLine(each) === each) ? [[from, to]] : [];
    },
  );
}

/**
 * What the main draft has removed, and the copy has joined to another line or cut: its words come back there. It is only
 * named, so that no undo brings it back as well.
 */
function goneIntoOthers({ base, main, "branch-hints": hints }: Versions, merged: Document): Operations {
  const [inMain, inMerged] = [placesIn(main).homes, placesIn(merged).homes];
  return [...textGroups(hints?.pairs ?? [], () => true)].flatMap(([id, group]): Operations => {
    const words = lookup(base.paragraphs, id)?.content?.t.trim() ?? "";
    const isElsewhere =
      !inMain.has(id) && !inMerged.has(id) && group.some((other) => wentAcross(words, other, merged, main));
    return isElsewhere ? [[":set-fields", { "paragraph-id": id, "reverts?": true }]] : [];
  });
}

/** Tells the main draft's log, for the next merge, between which paragraphs text went in the copy as one came or went. */
function pairsOfCopy({ main, "branch-hints": hints }: Versions, merged: Document): Operations {
  const [before, after] = [placesIn(main).homes, placesIn(merged).homes];
  const groups = textGroups(hints?.pairs, (id) => before.has(id) || after.has(id));
  const cameOrWent = (id: ParagraphId) => before.has(id) !== after.has(id);
  return [...new Set(groups.values())]
    .filter((group) => group.some(cameOrWent))
    .flatMap(([first, ...others]) =>
      others.map((id): DocumentOperation => [":no-op", { "first-id": first!, "second-id": id }]),
    );
}

const withParagraphs = (document: Document, changed: readonly Paragraph[]): Document => ({
  ...document,
  paragraphs: putAll(
    document.paragraphs,
    changed.map((each) => [each.id, each]),
  ),
});

export function* mergeInSteps(...wanted: Wanted): Generator<undefined, Operations> {
  const main = wanted[0].main;
  const merged = yield* mergedInSteps(...wanted);
  yield;
  const replaced = replacedWordings(wanted[0], merged);
  const returning = returningWordings(wanted[0], merged);
  const operations = [
    ...flagged(
      replaced.flatMap(([from, to]) => fieldTextOps(from, to)),
      "reverts?",
    ),
    ...(yield* resetInSteps(
      withParagraphs(
        main,
        replaced.map(([, to]) => to),
      ),
      withParagraphs(
        merged,
        returning.map(([from]) => from),
      ),
    )),
    ...returning.flatMap(([from, to]) => fieldTextOps(from, to)),
    ...goneIntoOthers(wanted[0], merged),
    ...pairsOfCopy(wanted[0], merged),
  ];
  const unlocking = unlockingOps(main, merged);
  return unlocking.length > 0
    ? yield* exactInSteps({ document: main }, [...operations, ...unlocking])
    : operations;
}
