// The three versions laid side by side for a review: the text, the board, and each container that changed.
import { type Dict, dict, lookup, putAll, setOf } from "@model/data";
import type { ChangeKind } from "@model/diff/diff-info";
import { documentHunks, type Hunk, withTextGroups } from "@model/diff/hunks";
import { markParagraphDiff } from "@model/diff/text-diff";
import { citationItem, citationReference } from "@model/document/citations/citations";
import { type Document, mainOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";
import {
  type BranchChanges,
  branchChanges,
  differingTexts,
  goneWith,
  isReworded,
  type Versions,
} from "./changes";
import { type Decisions, decidedAction } from "./decisions";
import { isNamesake } from "./names";
import { type Entry, threeWayOrder } from "./one-order";
import { homeOf, idsAt, type Order, orderKey, ownerOf, placesIn } from "./places";

/** Null is the text; an id is that of a note, a stash item or a paragraph with alternates. */
export type SubdocId = ParagraphId | ":board" | ":production" | null;

export type Subdoc = {
  readonly id: SubdocId;
  readonly kind: Exclude<ChangeKind, ":move">;
  readonly entries: readonly Entry[];
  readonly isAlternates?: boolean;
};

export type Comparison = BranchChanges & {
  readonly subdocs: ReadonlyMap<SubdocId, Subdoc>;
  /** By a paragraph in conflict: what main has written in its alternates, its beat and the like, which would go too. */
  readonly goingAlong: ReadonlyMap<ParagraphId, Order>;
};

/** Of the main draft only the stretch that a partial copy holds. */
function withinExcerpt(entries: readonly Entry[], base: Document): readonly Entry[] {
  const isHeld = ({ id, inBranch }: Entry) => inBranch || Boolean(lookup(base.paragraphs, id));
  return entries.slice(Math.max(0, entries.findIndex(isHeld)), entries.findLastIndex(isHeld) + 1);
}

export function compareForMerge(versions: Versions): Comparison {
  const changes = branchChanges(versions);
  const { kinds, leaders } = changes;
  const [base, main, branch] = [placesIn(versions.base), placesIn(versions.main), placesIn(versions.branch)];
  const gathered = new Map<SubdocId, Entry[]>([[null, []]]);
  /** What the main draft has written in a removed scene is shown beside the line that it stands behind. */
  const writtenBehind = (id: ParagraphId): Order =>
    kinds.get(id) === ":remove" ? (changes.companions.main.get(id) ?? []) : [];
  const goes = new Set([...changes.contested].flatMap(writtenBehind));
  const add = (id: SubdocId, entries: readonly Entry[]) => {
    const own = entries.filter((each) => !goes.has(each.id));
    if (own.length > 0) gathered.set(id, (gathered.get(id) ?? []).concat(own));
  };
  const alone = (id: ParagraphId, path: OrderPath): Entry => ({
    id,
    path,
    inMain: main.homes.has(id),
    inBranch: kinds.get(id) !== ":remove",
  });
  const alternates = new Set<SubdocId>();

  for (const [key, { path }] of new Map([...base.orders, ...branch.orders])) {
    const changed = [...new Set([...idsAt(branch, key), ...idsAt(base, key)])].filter((id) => kinds.has(id));
    const own = changed.filter((id) => !leaders.has(id)).map((id) => alone(id, path));
    const owner = ownerOf(path);
    const holder =
      owner && (lookup(versions.branch.paragraphs, owner) ?? lookup(versions.base.paragraphs, owner));
    if (key === orderKey(mainOrder)) {
      const entries = threeWayOrder(versions, changes, path);
      add(null, versions["partial?"] ? withinExcerpt(entries, versions.base) : entries);
    } else if (path[1] === ":notes" || path[1] === ":stash") {
      // A container's own row is its title.
      for (const id of changed) add(id, [alone(id, path)]);
    } else if (!owner) {
      if (path[1] === ":footnotes") add(null, own);
      else if (path[1] === ":outline" || path[1] === ":cards") add(":board", own);
      else if (path[1] === ":production") add(":production", own);
    } else if (path[3] === ":shot-order") {
      add(":production", own);
    } else if (holder?.kind === ":footnote" || holder?.kind === ":citation") {
      // What a footnote cites and what a quotation quotes is read with the text around it.
      add(ownerOf((homeOf(branch, owner) ?? homeOf(base, owner))?.path) ?? null, own);
    } else if (path[3] === ":alts" ? own.length > 0 : path[3] === ":paragraph-order" && changed.length > 0) {
      if (path[3] === ":alts") alternates.add(owner);
      add(owner, threeWayOrder(versions, changes, path));
    }
  }
  for (const id of changes.edited)
    if (!branch.homes.has(id)) add(":board", [alone(id, [":document", ":outline", ":beats"])]);
  // The text of a source goes with that.
  for (const id of gathered.keys()) {
    const source = leaders.get(id ?? "");
    if (source && gathered.has(source) && kinds.get(source) === kinds.get(id!)) gathered.delete(id);
  }

  const subdocs = [...gathered].map(([id, entries]): readonly [SubdocId, Subdoc] => {
    const own = id && !alternates.has(id) && kinds.get(id);
    const kind = own === ":insert" || own === ":remove" ? own : ":change";
    return [id, { id, kind, entries, isAlternates: alternates.has(id) }];
  });
  const inRows = new Set([...gathered.values()].flatMap((entries) => entries.map(({ id }) => id)));
  const goingAlong = [...changes.contested].map((id): readonly [ParagraphId, Order] => [
    id,
    [id, ...writtenBehind(id)]
      .flatMap((each) => goneWith(versions, each))
      .filter((each) => !inRows.has(each) && isReworded(versions, each)),
  ]);
  return { ...changes, subdocs: new Map(subdocs), goingAlong: new Map(goingAlong) };
}

/** What moved as one is one hunk, whatever was written in it, but for words that are decided by themselves. */
function withWholeMoves(changes: BranchChanges, runs: readonly Order[], decisions: Decisions) {
  const joined = new Map<unknown, ParagraphId[]>();
  for (const run of runs) {
    const passage = changes.conflicts.has(run[0]!) ? undefined : changes.passages.get(run[0]!);
    const key = passage ? `${passage[0]} ${decidedAction(changes, decisions, run[0]!)}` : run;
    const known = joined.get(key);
    if (known) known.push(...run);
    else joined.set(key, [...run]);
  }
  return [...joined.values()];
}

/** The halves of a split or a join are one hunk, whatever stands between them. */
export function subdocHunks(
  { branch, base, "branch-hints": hints }: Versions,
  comparison: Comparison,
  subdocId: SubdocId,
  decisions: Decisions = dict(),
): readonly Hunk[] {
  const { kinds, edited, groups, conflicts, passages, returning } = comparison;
  const entries = comparison.subdocs.get(subdocId)?.entries ?? [];
  const order = [...new Set(entries.filter(({ isDuplicate }) => !isDuplicate).map(({ id }) => id))];
  const changed = order.filter((id) => kinds.has(id));
  const changeIdOf = (id: ParagraphId) => lookup(hints?.touched, id)?.["change-id"] ?? 0;
  const single = changed.filter((id) => !groups.has(id));
  const ofKind = (kind: ChangeKind) => setOf(single.filter((id) => kinds.get(id) === kind));
  const info = {
    inserted: ofKind(":insert"),
    removed: ofKind(":remove"),
    moved: ofKind(":move"),
    edited: ofKind(":change"),
    touched: dict(single.map((id) => [id, { kind: kinds.get(id)! }])),
  };
  /** A speech that became a dual one isn't removed, a scene isn't new because a line in it is, and words don't move. */
  const kindOf = (ids: Order): ChangeKind => {
    const first = ids[0]!;
    const isMixed = groups.has(first) && new Set(ids.map((id) => kinds.get(id))).size > 1;
    const isPart = ids.length < (passages.get(first)?.length ?? 0);
    const isWording = isPart && ids.every((id) => edited.has(id));
    return isMixed || isWording || returning.has(first) ? ":change" : kinds.get(first)!;
  };
  const removed = [...info.removed].map((id) => [id, lookup(base.paragraphs, id)!] as const);
  const runs = documentHunks({ ...branch, paragraphs: putAll(branch.paragraphs, removed) }, info, {
    "paragraph-order": order,
    conflicts: dict(single.filter((id) => conflicts.has(id)).map((id) => [id, true])),
    decisions: dict(
      single.map((id) => [[id, kinds.get(id)!], { action: decidedAction(comparison, decisions, id) }]),
    ),
  }).map((hunk) => hunk["paragraph-ids"]);
  return withTextGroups(
    order,
    withWholeMoves(comparison, runs, decisions),
    new Map([...groups].filter(([id]) => kinds.has(id))),
  ).map((ids: Order) => ({
    kind: kindOf(ids),
    "change-id": ids.reduce((newest, id) => Math.max(newest, changeIdOf(id)), 0),
    "first-paragraph-id": ids[0]!,
    "last-paragraph-id": ids.at(-1)!,
    "paragraph-ids": ids,
  }));
}

/** A cited work has no text of its own; it is shown as the text cites it. */
export const asRead = (paragraph: Paragraph): Paragraph =>
  paragraph.kind === ":reference"
    ? { ...paragraph, content: { t: citationReference(citationItem(paragraph), undefined) } }
    : paragraph;

/** The paragraph with its changes since the base marked. */
export function markedParagraph(
  before: Paragraph | undefined,
  now: Paragraph,
  hidesDeleted: boolean,
): Paragraph {
  const current = asRead(now);
  if (!before) return { ...current, ins: true };
  if (differingTexts(before, now).length === 0) return current;
  const base = asRead(before);
  const mark = (marked: Paragraph, key: string) =>
    markParagraphDiff(base, marked, { field: `:${key}`, "hide-del?": hidesDeleted });
  return { ...richTextKeys(current).reduce(mark, current), "edited?": true };
}

/** What a paragraph of the branch is compared with. The name that a card has from its heading is no change of the card. */
export function comparedBase({ base, branch }: Versions, id: ParagraphId): Paragraph | undefined {
  const before = lookup(base.paragraphs, id);
  return before && isNamesake(branch, id)
    ? { ...before, title: lookup(branch.paragraphs, id)?.title }
    : before;
}

/** The branch's paragraphs with marks. Without deletions they have exactly its texts. */
export function markedBranch(
  versions: Versions,
  { kinds }: BranchChanges,
  hidesDeleted: boolean,
): Dict<ParagraphId, Paragraph> {
  const { branch } = versions;
  const marked = [...kinds].flatMap(([id, kind]): (readonly [ParagraphId, Paragraph])[] => {
    const [before, now] = [comparedBase(versions, id), lookup(branch.paragraphs, id)];
    if (kind === ":remove") return hidesDeleted || !before ? [] : [[id, { ...asRead(before), del: true }]];
    return now ? [[id, markedParagraph(before, now, hidesDeleted)]] : [];
  });
  return putAll(branch.paragraphs, marked);
}
