// What a branch copy did to each paragraph. It is read from the documents, so it holds whatever way led there.
import { entries, equal, finishAtOnce, indexOfId, lookup, values } from "@model/data";
import { type ChangeKind, type DiffInfo, emptySummary } from "@model/diff/diff-info";
import { foldSnapshotAnalyses } from "@model/diff/fold";
import { type TextGroups, textGroups } from "@model/diff/hunks";
import { movesKnowing } from "@model/diff/order-diff";
import { bookkeepingMarks, withFields } from "@model/diff/summary";
import { childOrder, type Document, type OrderPath, type Paragraph } from "@model/document/paragraph";
import {
  emptyRichText,
  isRichText,
  type MarkKey,
  mergeMarkRanges,
  type ParagraphId,
  type RichText,
  stripRevisionMarks,
} from "@model/document/rich-text";
import type { Snapshot } from "@model/snapshots/snapshots";
import { leftTogether, movedPassages, removedPassages, writtenBehind } from "./belonging";
import { dualReplacements } from "./duals";
import type { ExcerptConfig } from "./excerpt";
import { doubledCards } from "./links";
import { joinedOn, splitOff } from "./main-seams";
import { isNamesake } from "./names";
import {
  footnotesOf,
  holdersOf,
  homeOf,
  idsAt,
  linksOf,
  markedWith,
  type Order,
  type OrderKey,
  orderKey,
  ownerOf,
  type Places,
  partsOf,
  placesIn,
} from "./places";

/** What only the way of the edits can tell: which of two paragraphs moved, and between which ones text went. */
export type Hints = Partial<Pick<DiffInfo, "moved" | "pairs" | "touched">>;

export type Versions = {
  /** The copy's own first document. */
  readonly base: Document;
  readonly main: Document;
  readonly branch: Document;
  readonly "branch-hints"?: Hints;
  readonly "main-hints"?: Pick<DiffInfo, "pairs"> & Partial<Pick<DiffInfo, "set-keys">>;
  /** The copy holds only a stretch of the text. */
  readonly "partial?"?: boolean;
  /** The note with the message to the copy's writers, which is never merged. */
  readonly "brief-note-id"?: ParagraphId;
};

/** What the logs of both drafts tell, by their snapshots up to the compared versions, newest first. */
export function logHints(
  ofBranch: readonly Snapshot[],
  ofMain: readonly Snapshot[],
  forkedFrom = 0,
): Pick<Versions, "branch-hints" | "main-hints"> {
  const { moved, pairs, touched } = foldSnapshotAnalyses(ofBranch.slice(0, -1));
  const since = ofMain.filter((each) => each["change-id"] > forkedFrom);
  const changes = since.map(({ analysis }) => ({ ...emptySummary, ...analysis?.paragraphs }));
  const set = changes.flatMap((each) => [...entries(each["set-keys"])]);
  return {
    "branch-hints": { moved, pairs, touched },
    "main-hints": {
      pairs: changes.flatMap((each) => each.pairs),
      "set-keys": set.reduce((sets, [id, fields]) => withFields(sets, id, fields), emptySummary["set-keys"]),
    },
  };
}

/** What a copy's info says about its merge. */
export function copyTraits(
  info: { readonly "excerpt-config"?: ExcerptConfig | null; readonly [key: string]: unknown } = {},
): Pick<Versions, "partial?" | "brief-note-id"> {
  const brief = info["brief-note-id"];
  return {
    "partial?": Boolean(info["excerpt-config"]?.["focus-beat-id"]),
    ...(typeof brief === "string" && { "brief-note-id": brief }),
  };
}

/** By an order, the ids that changed their place in it. */
export type Moves = ReadonlyMap<OrderKey, ReadonlySet<ParagraphId>>;

export type BranchChanges = {
  /** The one kind under which all that happened to a paragraph is shown and decided. */
  readonly kinds: ReadonlyMap<ParagraphId, ChangeKind>;
  /** Those whose text the branch changed. */
  readonly edited: ReadonlySet<ParagraphId>;
  readonly conflicts: ReadonlySet<ParagraphId>;
  /** Conflicts in which one side removed what the other reworded: neither can be an alternate of the other. */
  readonly contested: ReadonlySet<ParagraphId>;
  /** Paragraphs that the branch reworded and the main draft joined to another one, with that one. */
  readonly joined: ReadonlyMap<ParagraphId, ParagraphId>;
  /** What each side moved inside an order. */
  readonly moves: Readonly<Record<"main" | "branch", Moves>>;
  /** By each paragraph that moved, all that moved with it: a chapter, a scene or neighbouring lines. */
  readonly passages: ReadonlyMap<ParagraphId, Order>;
  /** What each side has written in passages that the other one moved or removed, by the line that it stands behind. */
  readonly companions: Readonly<Record<"main" | "branch", ReadonlyMap<ParagraphId, Order>>>;
  /** What either side cut off a line, and what stands between. */
  readonly rests: ReadonlySet<ParagraphId>;
  /** By what returns after the main draft has removed its speech, scene or chapter: all of that. */
  readonly returning: ReadonlyMap<ParagraphId, Order>;
  /** Paragraphs between which splits, joins or a dual dialogue moved text, by each of them. They are decided as one. */
  readonly groups: TextGroups;
  /** Removals that never happen: the main draft has put the paragraph elsewhere, or removed what it was joined to. */
  readonly spared: ReadonlySet<ParagraphId>;
  /** What came or went with another paragraph follows it, unless it has a decision of its own. */
  readonly leaders: ReadonlyMap<ParagraphId, ParagraphId>;
  /** New notes and stash items, which are listed as added. They come unless somebody has discarded them. */
  readonly containers: ReadonlySet<ParagraphId>;
};

/** A paragraph's fields of rich text. */
export function textsOf(paragraph: Partial<Paragraph> | undefined): ReadonlyMap<string, RichText> {
  const fields: [string, unknown][] = Object.entries(paragraph ?? {});
  return new Map(fields.flatMap(([key, value]) => (isRichText(value) ? [[key, value] as const] : [])));
}

export function seenMarks(value: RichText) {
  const { ms = [] } = stripRevisionMarks(value);
  // Safe: the keys of marks.
  const keys = ms.flatMap(({ marks }) => Object.keys(marks)) as MarkKey[];
  return mergeMarkRanges(ms, { "keep-ms": keys.filter((key) => !bookkeepingMarks.has(key)) }) ?? [];
}

export const readsAlike = (a: RichText = emptyRichText, b: RichText = emptyRichText): boolean =>
  a === b || (a.t === b.t && equal(seenMarks(a), seenMarks(b)));

/** The fields in which a reader sees a difference. */
export function differingTexts(a: Paragraph | undefined, b: Paragraph | undefined): readonly string[] {
  if (a === b) return [];
  const [first, second] = [textsOf(a), textsOf(b)];
  const keys = new Set([...first.keys(), ...second.keys()]);
  return [...keys].filter((key) => !readsAlike(first.get(key), second.get(key)));
}

/**
 * What the branch moved and main has behind the same line. Main moved that, too, and not what stood there before: the
 * branch may have put more behind it.
 */
function movedAlike(main: Order, branch: Order, moved: ReadonlySet<ParagraphId> = new Set()): Order {
  if (moved.size === 0) return [];
  const aboveIn = (order: Order, other: ReadonlySet<ParagraphId>) => {
    const shared = order.filter((id) => other.has(id));
    return new Map(shared.map((id, k) => [id, shared[k - 1]]));
  };
  const [inMain, inBranch] = [aboveIn(main, new Set(branch)), aboveIn(branch, new Set(main))];
  return [...moved].filter((id) => inMain.has(id) && inMain.get(id) === inBranch.get(id));
}

const isSameHomes = (a: readonly OrderKey[] = [], b: readonly OrderKey[] = []): boolean =>
  a.length === b.length && a.every((key) => b.includes(key));

/** Whether the branch has the words of a removed paragraph in another one. */
const livesOn = ({ branch }: Versions, groups: TextGroups, id: ParagraphId): boolean =>
  Boolean(groups.get(id)?.some((other) => placesIn(branch).homes.has(other)));

function leadersOf(
  versions: Versions,
  { kinds, edited, spared, groups }: Pick<BranchChanges, "kinds" | "edited" | "spared" | "groups">,
): BranchChanges["leaders"] {
  const { base, branch } = versions;
  const leaders = new Map<ParagraphId, ParagraphId>();
  const sides = [
    [":insert", branch],
    [":remove", base],
  ] as const;
  for (const [kind, document] of sides) {
    const places = placesIn(document);
    for (const [id, own] of kinds) {
      // What a removed container has left behind leads nothing.
      const paragraph = places.homes.has(id) ? lookup(document.paragraphs, id) : undefined;
      const cameOrWent = own === kind && !(kind === ":remove" && livesOn(versions, groups, id));
      // A line that stays, or whose words do, takes nothing with it but a footnote that main hasn't reworded.
      const isApart = (link: ParagraphId) =>
        !cameOrWent &&
        (!footnotesOf(paragraph!).includes(link) || (kind === ":remove" && takesWordsAlong(versions, link)));
      // What was to be stashed, but stays, leaves no empty card in the stash.
      const stashed = paragraph?.kind === ":stash-item" && paragraph["paragraph-order"]?.[0];
      if (stashed && own === ":insert" && kinds.get(stashed) === ":move") leaders.set(id, stashed);
      for (const link of paragraph ? linksOf(paragraph) : [])
        if (kinds.get(link) === kind && !leaders.has(link) && !isApart(link)) leaders.set(link, id);
      const path = homeOf(places, id)?.path;
      // Where a line becomes a dual dialogue, or is joined to another, its alternates move.
      const wentAlong = own === ":move" && path?.[3] === ":alts" && !edited.has(id);
      const owner = ownerOf(path);
      if (owner && kinds.get(owner) === kind && (own === kind || (wentAlong && !spared.has(owner))))
        leaders.set(id, owner);
    }
  }
  return leaders;
}

function movesOf(
  base: Places,
  now: Places,
  knownIn: (key: OrderKey) => Iterable<ParagraphId> | undefined,
): Moves {
  return new Map(
    [...now.orders].map(([key, { ids }]) => [key, movesKnowing(idsAt(base, key), ids, knownIn(key))]),
  );
}

/** Alternates and footnotes go with their paragraph. */
const standsAlone = (path: OrderPath | undefined): boolean =>
  path?.[3] !== ":alts" && path?.[1] !== ":footnotes";

export const isReworded = ({ base, main }: Versions, id: ParagraphId): boolean =>
  differingTexts(lookup(base.paragraphs, id), lookup(main.paragraphs, id)).length > 0;

/** A paragraph that the branch removed, and what the main draft has of it that went along. */
export function goneWith({ main, branch }: Versions, id: ParagraphId): Order {
  const gone = new Set([id]);
  for (const each of gone) {
    const paragraph = lookup(main.paragraphs, each);
    for (const part of paragraph ? partsOf(paragraph) : [])
      if (!placesIn(branch).homes.has(part)) gone.add(part);
  }
  return [...gone];
}

/** What the main draft has tagged further words with. */
function taggedAnew({ base, main }: Versions): ReadonlySet<ParagraphId> {
  const changed = [...values(main.paragraphs)].filter((each) => each !== lookup(base.paragraphs, each.id));
  return new Set(
    changed.flatMap((paragraph) => {
      const before = lookup(base.paragraphs, paragraph.id);
      const known = before ? markedWith(before) : [];
      return markedWith(paragraph).filter((id) => !known.includes(id));
    }),
  );
}

const takesWordsAlong = (versions: Versions, id: ParagraphId): boolean =>
  goneWith(versions, id).some((each) => isReworded(versions, each));

/** The paragraph that the main draft joined this one to. */
export function joinedTo(versions: Versions, id: ParagraphId): ParagraphId | undefined {
  const [base, main] = [placesIn(versions.base), placesIn(versions.main)];
  const order = homeOf(base, id)?.ids ?? [];
  let at = indexOfId(order, id) - 1;
  while (at >= 0 && !main.homes.has(order[at]!)) at--;
  const above = order[at];
  return above && isReworded(versions, above) && joinedOn(versions, above).includes(id) ? above : undefined;
}

/** What went elsewhere as one, or was removed, on each side, and what the other one has written in it. */
function* passagesOf(
  versions: Versions,
  moves: BranchChanges["moves"],
  branchSide: {
    readonly restOf: (id: ParagraphId) => Order;
    readonly hasLeft: (id: ParagraphId) => boolean;
    /** Whether the main draft has its words in a dual dialogue at the same place. */
    readonly isKept: (id: ParagraphId) => boolean;
  },
) {
  const [base, main, branch] = [placesIn(versions.base), placesIn(versions.main), placesIn(versions.branch)];
  const isGoneInBoth = (id: ParagraphId) => !main.homes.has(id) && !branch.homes.has(id);
  const left = leftTogether(base, branch, (id) => branchSide.hasLeft(id) || isGoneInBoth(id));
  yield;
  const hasLeftInMain = (id: ParagraphId) =>
    !isSameHomes(base.homes.get(id), main.homes.get(id)) ||
    main.homes.get(id)!.some((key) => moves.main.get(key)?.has(id));
  const leftInMain = leftTogether(base, main, (id) => !branchSide.isKept(id) && hasLeftInMain(id));
  yield;
  const restOf = (id: ParagraphId) => splitOff(versions, id);
  const ofMain = writtenBehind(versions, "main", { apart: left, moves: moves.main, restOf });
  yield;
  // A move of the branch may be discarded.
  const moved = [...left].filter(([id]) => branch.homes.has(id));
  const apart = new Map([...moved, ...leftInMain]);
  const ofBranch = writtenBehind(versions, "branch", {
    ...branchSide,
    apart,
    moves: moves.branch,
  });
  const fresh = dualReplacements(versions.base, versions.main).flatMap((each) => each.fresh);
  return {
    left,
    leftInMain,
    companions: { main: ofMain.companions, branch: ofBranch.companions },
    rests: new Set([...ofMain.rests, ...ofBranch.rests, ...fresh]),
  };
}

export const branchChanges = (versions: Versions): BranchChanges => finishAtOnce(changesInSteps(versions));

export function* changesInSteps(versions: Versions): Generator<undefined, BranchChanges> {
  for (const document of [versions.base, versions.main, versions.branch]) {
    placesIn(document);
    yield;
  }
  const [base, main, branch] = [placesIn(versions.base), placesIn(versions.main), placesIn(versions.branch)];
  const ofBranch = movesOf(base, branch, () => versions["branch-hints"]?.moved);
  const ofBoth = (key: OrderKey) => movedAlike(idsAt(main, key), idsAt(branch, key), ofBranch.get(key));
  const moves = { main: movesOf(base, main, ofBoth), branch: ofBranch };
  yield;
  const kinds = new Map<ParagraphId, ChangeKind>();
  const [edited, conflicts] = [new Set<ParagraphId>(), new Set<ParagraphId>()];
  const contested = new Set<ParagraphId>();
  const joined = new Map<ParagraphId, ParagraphId>();
  const intoDuals = new Set(dualReplacements(versions.base, versions.main).flatMap(({ old }) => old));
  yield;

  function isGoneInMain(id: ParagraphId): boolean {
    const home = homeOf(base, id);
    return !!home && !main.homes.has(id) && !intoDuals.has(id) && standsAlone(home.path);
  }

  function compareTexts(id: ParagraphId, paragraph: Paragraph): void {
    const [before, theirs] = [lookup(versions.base.paragraphs, id), lookup(versions.main.paragraphs, id)];
    const fields = differingTexts(before ?? theirs, paragraph).filter(
      (key) => key !== "title" || !isNamesake(versions.branch, id),
    );
    if (fields.length === 0) return;
    edited.add(id);
    kinds.set(id, ":change");
    const [ofMain, apart] = [differingTexts(before, theirs), differingTexts(theirs, paragraph)];
    if (theirs && fields.some((key) => ofMain.includes(key) && apart.includes(key))) conflicts.add(id);
  }

  for (const [id, paragraph] of entries(versions.branch.paragraphs)) {
    const [from, to] = [base.homes.get(id), branch.homes.get(id)];
    if (!paragraph?.id || (from && !to)) continue;
    if (to && !from && !main.homes.has(id)) kinds.set(id, ":insert");
    // The beat of a partial copy stands in no order.
    else if (to || (main.homes.has(id) && lookup(versions.base.paragraphs, id))) compareTexts(id, paragraph);
    if (from && to && (!isSameHomes(from, to) || to.some((key) => moves.branch.get(key)?.has(id))))
      kinds.set(id, ":move");
    yield;
  }
  // What the branch wrote in a line that the main draft has removed, or in an alternate of it.
  for (const [id, kind] of kinds) {
    const holders = holdersOf(branch, id);
    const line = holders.at(-1)!;
    // An alternate of a new alternate goes with that.
    const isWritten = edited.has(id) || (kind === ":insert" && kinds.get(holders[1] ?? "") !== ":insert");
    if (!isWritten || main.homes.has(id) || !isGoneInMain(line)) continue;
    const host = joinedTo(versions, line);
    if (!host) contested.add(id);
    else if (line === id) joined.set(id, host);
  }
  yield;
  for (const id of base.homes.keys())
    if (!branch.homes.has(id) && main.homes.has(id)) kinds.set(id, ":remove");
  const brief = versions["brief-note-id"];
  const briefing = brief ? [brief, ...idsAt(branch, orderKey(childOrder(brief)))] : [];
  const isElement = (id: ParagraphId) => lookup(versions.main.paragraphs, id)?.kind === ":production/tagging";
  const inUse = [...taggedAnew(versions)].filter((id) => kinds.get(id) === ":remove" && isElement(id));
  for (const id of [...briefing, ...doubledCards(versions), ...inUse]) {
    for (const found of [kinds, edited, conflicts, contested, joined]) found.delete(id);
  }
  const pairs = [...(versions["branch-hints"]?.pairs ?? [])];
  for (const { old, fresh } of dualReplacements(versions.base, versions.branch)) {
    for (const id of [...old, ...fresh]) pairs.push([fresh[0]!, id]);
    // The new paragraphs hold the old wording, and would take the main draft's away unnoticed.
    for (const id of old) if (kinds.has(id) && isReworded(versions, id)) conflicts.add(id);
  }
  yield;
  const isChanged = (id: ParagraphId) => kinds.has(id);
  const halves = textGroups(pairs, isChanged);
  const isLostTarget = (id: ParagraphId) =>
    base.homes.has(id) && branch.homes.has(id) && !main.homes.has(id) && !contested.has(id);
  const isSpared = (id: ParagraphId) =>
    (!isSameHomes(base.homes.get(id), main.homes.get(id)) && !livesOn(versions, halves, id)) ||
    halves.get(id)?.some(isLostTarget);
  const removed = [...kinds.keys()].filter((id) => kinds.get(id) === ":remove");
  const spared = new Set(removed.filter(isSpared));
  const leaders = leadersOf(versions, { kinds, edited, spared, groups: halves });
  // Text may have gone between a line and its alternate before both were removed.
  for (const id of removed) if (spared.has(leaders.get(id) ?? "")) spared.add(id);
  yield;
  for (const id of removed) {
    if (spared.has(id)) continue;
    // Its words, and its alternates, may have gone to another one.
    if (livesOn(versions, halves, id)) {
      if (isReworded(versions, id)) conflicts.add(id);
      // What goes with another paragraph is decided with that one.
    } else if (!leaders.has(id) && takesWordsAlong(versions, id)) contested.add(id);
  }
  yield;
  const isRemoved = (id: ParagraphId) =>
    kinds.get(id) === ":remove" && !spared.has(id) && !livesOn(versions, halves, id);
  const { left, leftInMain, companions, rests } = yield* passagesOf(versions, moves, {
    restOf: (id) => halves.get(id) ?? [],
    hasLeft: (id) => kinds.get(id) === ":move" || isRemoved(id),
    isKept: (id) => intoDuals.has(id),
  });
  yield;
  // A scene that one side removed and the other has written in goes or stays as a whole.
  for (const id of companions.main.keys()) if (isRemoved(id)) contested.add(id);
  const removedWhole = new Set([...contested].filter(isRemoved).map(removedPassages(versions.base, left)));
  for (const passage of removedWhole) for (const id of passage) pairs.push([passage[0]!, id]);
  const returning = new Map<ParagraphId, Order>();
  const isGone = (id: ParagraphId) => !main.homes.has(id) && leftInMain.has(id);
  const around = removedPassages(versions.base, leftInMain);
  for (const id of contested) if (isGone(id)) returning.set(id, around(id));
  for (const [above, run] of companions.branch) {
    if (!isGone(above) || joinedTo(versions, above)) continue;
    for (const id of run.filter((each) => kinds.get(each) === ":insert")) {
      contested.add(id);
      returning.set(id, around(above));
    }
  }
  for (const [id, passage] of returning) pairs.push([passage[0]!, id]);
  const passages = movedPassages(versions, left, kinds);
  // Where a scene is omitted, a heading stands for it. Only a conflict about a line's words is decided apart.
  for (const id of kinds.keys()) {
    const holder = lookup((branch.homes.has(id) ? versions.branch : versions.base).paragraphs, id);
    const scene = passages.get(holder?.["omitted-scene-id"] ?? "") ?? [];
    for (const each of scene) if (!conflicts.has(each)) pairs.push([id, each]);
  }
  // The joined line has the wording of both in main, so it is decided with them.
  for (const [id, host] of joined) {
    pairs.push([host, id]);
    conflicts.add(id);
    if (!branch.homes.has(host)) continue;
    edited.add(host);
    conflicts.add(host);
    if (!kinds.has(host)) kinds.set(host, ":change");
  }
  const groups = textGroups(pairs, isChanged);
  for (const id of contested) conflicts.add(id);
  const lists = [":notes", ":stash"].flatMap((list) => idsAt(branch, orderKey([":document", list])));
  return {
    kinds,
    edited,
    conflicts,
    contested,
    joined,
    moves,
    passages,
    companions,
    rests,
    returning,
    groups,
    spared,
    leaders,
    containers: new Set(lists.filter((id) => kinds.get(id) === ":insert")),
  };
}
