// The merge itself. The preview and the service run the same code.
import { dict, entries, finishAtOnce, getIn, lookup, newId, removeIn, setIn, setOf } from "@model/data";
import { resetInSteps, withoutChildren } from "@model/diff/reset";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { withoutLockedPage } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { handedAlternates } from "@model/operations/making/dual-alternates";
import { exactInSteps } from "@model/operations/making/exact-operations";
import type { DocumentOperation } from "@model/operations/types";
import {
  type BranchChanges,
  changesInSteps,
  differingTexts,
  goneWith,
  isReworded,
  joinedTo,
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
import { definitionOps, withDefinitions } from "./definitions";
import { dualReplacements } from "./duals";
import { mainSeams } from "./main-seams";
import { type Arrangement, arrange } from "./merge-orders";
import { alternateOf, mergedParagraph } from "./merge-paragraph";
import { strayedFromPage, unlockingOps } from "./page-locks";
import { cardsPath, footnotesOf, ownerOf, placesIn } from "./places";

type Operations = readonly DocumentOperation[];
type Actions = ReadonlyMap<ParagraphId, MergeAction>;
type Paragraphs = Map<ParagraphId, Paragraph>;

/** Every paragraph of either side as it would be after the merge. */
function* mergedParagraphs(
  { base, main, branch }: Versions,
  actions: Actions,
): Generator<undefined, Paragraphs> {
  const merged: Paragraphs = new Map(entries(main.paragraphs));
  const [inMain, inBranch] = [placesIn(main).homes, placesIn(branch).homes];
  for (const [id, own] of entries(branch.paragraphs)) {
    const theirs = merged.get(id);
    if (!own?.id) continue;
    if (theirs?.id && inMain.has(id)) {
      const before = lookup(base.paragraphs, id) ?? theirs;
      merged.set(id, mergedParagraph(before, theirs, own, takesBranch(actions.get(id))));
    } else if (inBranch.has(id)) {
      merged.set(id, withoutLockedPage(withoutChildren(own)));
    }
    yield;
  }
  return merged;
}

/** Which of the paragraphs that hold a speech now gets its alternates. */
const heirAmong = (fresh: readonly ParagraphId[], main: Document): ParagraphId =>
  fresh.findLast((id) => lookup(main.paragraphs, id)?.kind !== ":character") ?? fresh[0]!;

/** The wordings that stay beside the chosen ones, by the paragraph that gets them. */
function alternates(
  { base, main, branch }: Versions,
  changes: BranchChanges,
  actions: Actions,
  makeId: () => ParagraphId,
) {
  const made = new Map<ParagraphId, Paragraph[]>();
  const [inMain, inBranch] = [placesIn(main).homes, placesIn(branch).homes];
  for (const [id, action] of actions) {
    const [theirs, own] = [lookup(main.paragraphs, id), lookup(branch.paragraphs, id)];
    const isNew = changes.kinds.get(id) === ":insert";
    const isReplaced = changes.kinds.get(id) === ":remove" && changes.conflicts.has(id);
    const differs = isNew || isReplaced || (changes.edited.has(id) && differingTexts(theirs, own).length > 0);
    const wording = action === ":alt" ? own : action === ":alt-master" && !isNew && theirs;
    // A wording whose paragraph won't be there goes to one of its group that will.
    const stays = (other: ParagraphId) => (isNew ? inMain : inBranch).has(other);
    const parentId = isNew || isReplaced ? changes.groups.get(id)?.find(stays) : id;
    if (!differs || !wording || !parentId) continue;
    const [alternate, others] = [alternateOf(wording, parentId, makeId()), made.get(parentId) ?? []];
    made.set(parentId, isNew ? [...others, alternate] : [alternate, ...others]);
  }
  // A speech that the main draft put into a dual dialogue, or took out of one, hasn't been removed.
  for (const { old, fresh } of dualReplacements(base, main)) {
    const heir = heirAmong(fresh, main);
    for (const id of old.filter((each) => changes.edited.has(each) && takesBranch(actions.get(each)))) {
      const alternate = alternateOf(lookup(branch.paragraphs, id)!, heir, makeId());
      made.set(heir, [...(made.get(heir) ?? []), alternate]);
    }
  }
  return made;
}

const isTakenAway = ({ kinds }: BranchChanges, actions: Actions, id: ParagraphId): boolean =>
  kinds.get(id) === ":remove" && takesBranch(actions.get(id));

/**
 * Alternates that the branch made or reworded, of paragraphs that the main draft has removed. What holds the words of
 * such a paragraph now gets them; otherwise it has to come back with them.
 */
function strayAlternates(versions: Versions, changes: BranchChanges, actions: Actions) {
  const [base, main, branch] = [placesIn(versions.base), placesIn(versions.main), placesIn(versions.branch)];
  const replaced = dualReplacements(versions.base, versions.main);
  const heirs = new Map<ParagraphId, ParagraphId>();
  const missing = new Set<ParagraphId>();
  const pathIn = (id: ParagraphId) => branch.orders.get(branch.homes.get(id)?.[0] ?? "")?.path;
  for (const [id, kind] of changes.kinds) {
    const isWritten = kind === ":insert" || changes.edited.has(id);
    // It may have gone along with the words already.
    if (pathIn(id)?.[3] !== ":alts" || !isWritten || main.homes.has(id) || !takesBranch(actions.get(id)))
      continue;
    let owner = ownerOf(pathIn(id));
    // An alternate may have some itself.
    while (owner && !base.homes.has(owner) && !main.homes.has(owner)) owner = ownerOf(pathIn(owner));
    if (!owner || main.homes.has(owner)) {
      missing.add(id);
      continue;
    }
    const fresh = replaced.find(({ old }) => old.includes(owner))?.fresh;
    const heir = fresh ? heirAmong(fresh, versions.main) : joinedTo(versions, owner);
    if (heir && !isTakenAway(changes, actions, heir)) heirs.set(id, heir);
    else for (let each: ParagraphId | undefined = id; each; each = ownerOf(pathIn(each))) missing.add(each);
  }
  return { heirs, missing };
}

/** Alternates that the main draft made or reworded, for what now holds the words of their paragraph in the branch. */
function* handedOn(versions: Versions, { kinds, groups }: BranchChanges): Generator<Paragraph> {
  const [main, branch] = [{ document: versions.main }, { document: versions.branch }];
  const inOrder = (document: Document, ids: readonly ParagraphId[]) => {
    const wanted = new Set(ids);
    return [...placesIn(document).homes.keys()].filter((id) => wanted.has(id));
  };
  for (const ids of new Set(groups.values())) {
    const removed = ids.filter((id) => kinds.get(id) === ":remove");
    if (!orderParagraphs(main, null, removed).some(({ alts }) => alts?.length)) continue;
    // An alternate may have some itself.
    const gone = inOrder(versions.main, removed).flatMap((id) => goneWith(versions, id));
    const old = orderParagraphs(main, null, gone);
    const fresh = orderParagraphs(branch, null, inOrder(versions.branch, ids));
    if (fresh.length === 0) continue;
    for (const { alternate, heir, "right?": isRight } of handedAlternates(main, old, fresh)) {
      const { "right?": _, ...own } = withoutChildren(alternate);
      if (isReworded(versions, alternate.id))
        yield { ...own, "parent-id": heir.id, ...(isRight && { "right?": true }) };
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
  for (const { path, ids } of orders) {
    const owner = ownerOf(path);
    if ((owner && !standing.has(owner)) || (ids.length === 0 && !getIn(state, path))) continue;
    state = setIn(state, path, path === cardsPath ? setOf(ids) : ids);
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

function withAlternates(document: Document, made: ReadonlyMap<ParagraphId, readonly Paragraph[]>): Document {
  let result = document;
  for (const [id, added] of made) {
    const parent = lookup(result.paragraphs, id);
    if (!parent) continue;
    for (const alternate of added) result = setIn(result, [":paragraphs", alternate.id], alternate);
    result = setIn(
      result,
      [":paragraphs", id, ":alts"],
      [...added.map(({ id }) => id), ...(parent.alts ?? [])],
    );
  }
  return result;
}

function* mergedInSteps(
  versions: Versions,
  decisions: Decisions,
  strategy: Strategy,
  makeId: () => ParagraphId = newId,
): Generator<undefined, Document> {
  const { main } = versions;
  const changes = yield* changesInSteps(versions);
  yield;
  const actions = settledActions(changes, decisions, strategy);
  yield;
  const paragraphs = yield* mergedParagraphs(versions, actions);
  yield;
  const added = alternates(versions, changes, actions, makeId);
  yield;
  const { missing: unjoined, doubled: halves, reworded } = mainSeams(versions, changes, actions);
  yield;
  const strays = strayAlternates(versions, changes, actions);
  const missing = [...unjoined, ...strays.missing];
  const doubled = [...halves.keys()];
  const inBranch = placesIn(versions.branch).homes;
  const addAlternate = (wording: Paragraph, whole: ParagraphId) => {
    // A dual dialogue may have taken its place.
    const isGone = isTakenAway(changes, actions, whole);
    const id = (isGone && changes.groups.get(whole)?.find((each) => inBranch.has(each))) || whole;
    added.set(id, [...(added.get(id) ?? []), alternateOf(wording, id, makeId())]);
  };
  for (const half of reworded) addAlternate(lookup(main.paragraphs, half)!, halves.get(half)!);
  for (const [half, whole] of changes.joined) {
    if (!takesBranch(actions.get(half)) || missing.includes(half)) continue;
    if (isTakenAway(changes, actions, whole)) missing.push(half);
    else addAlternate(lookup(versions.branch.paragraphs, half)!, whole);
  }
  for (const [id, heir] of strays.heirs) addAlternate(lookup(versions.branch.paragraphs, id)!, heir);
  yield;
  const decided = yield* arrange(versions, changes, actions, missing, doubled);
  for (const alternate of handedOn(versions, changes)) {
    const heir = alternate["parent-id"]!;
    if (!decided.standing.has(alternate.id)) added.set(heir, [...(added.get(heir) ?? []), alternate]);
  }
  yield;
  const footnotes = [...decided.standing]
    .flatMap((id) => [paragraphs.get(id)!, ...(added.get(id) ?? [])].flatMap(footnotesOf))
    .filter((id) => !decided.standing.has(id));
  const arrangement =
    footnotes.length > 0
      ? yield* arrange(versions, changes, actions, [...missing, ...footnotes], doubled)
      : decided;
  yield;
  const inMain = placesIn(main).homes;
  for (const id of paragraphs.keys()) {
    if (arrangement.standing.has(id)) continue;
    const remnant = !inMain.has(id) && lookup(main.paragraphs, id);
    if (remnant) paragraphs.set(id, remnant);
    else paragraphs.delete(id);
  }
  mendBeatLinks(paragraphs, main, arrangement);
  yield;
  let document = assembled(main, paragraphs, arrangement);
  yield;
  const moved = [...actions.keys()].filter((id) => takesPlace(changes, actions, id));
  for (const id of strayedFromPage(document, new Set(moved)))
    document = removeIn(document, [":paragraphs", id, ":locked-page"]);
  return withDefinitions(withLine(withAlternates(document, added), main, makeId), versions);
}

type Wanted = Parameters<typeof mergedInSteps>;

/** The main draft with the branch's changes as they were decided. The rest of its format, and its acts, stay. */
export const mergedDocument = (...wanted: Wanted): Document => finishAtOnce(mergedInSteps(...wanted));

/** Exact operations that make the merged document of the main draft. */
export const mergeOps = (...wanted: Wanted): Operations => finishAtOnce(mergeInSteps(...wanted));

export function* mergeInSteps(...wanted: Wanted): Generator<undefined, Operations> {
  const main = wanted[0].main;
  const merged = yield* mergedInSteps(...wanted);
  yield;
  const operations = [...definitionOps(main, merged), ...(yield* resetInSteps(main, merged))];
  const unlocking = unlockingOps(main, merged);
  return unlocking.length > 0
    ? yield* exactInSteps({ document: main }, [...operations, ...unlocking])
    : operations;
}
