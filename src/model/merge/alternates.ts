// The alternates that a merge makes, and where those go whose paragraph is another one now.
import { indexByPosition, indexOfId, lookup, remembered, setIn } from "@model/data";
import { withoutChildren } from "@model/diff/reset";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { isDialoguePart, joinDialogueContent } from "@model/document/screenplay/dual-dialogue";
import { type Heir, heirsAmong } from "@model/operations/making/dual-alternates";
import { type BranchChanges, differingTexts, isReworded, joinedTo, textsOf, type Versions } from "./changes";
import { keepsWording, type MergeAction, takesBranch } from "./decisions";
import { dualReplacements } from "./duals";
import { holdersOf, homeOf, type Order, placesIn } from "./places";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** An alternate that holds the other side of a conflict. */
    readonly "merge-alt?"?: boolean;
  }
}

type Actions = ReadonlyMap<ParagraphId, MergeAction>;
export type Alternate = Paragraph & { readonly "parent-id": ParagraphId };

const bareText = (paragraph: Paragraph): string =>
  [...textsOf(paragraph).values()].map(({ t }) => t.replace(/\s/g, "")).join(" ");

export const hasWordsOf = (paragraph: Paragraph, other: Paragraph): boolean =>
  bareText(paragraph).includes(bareText(other));

/** A paragraph's wording as an alternate of another one. */
export function alternateOf(paragraph: Paragraph, parentId: ParagraphId, id: ParagraphId): Alternate {
  const texts = Object.fromEntries(textsOf(paragraph));
  const links = { "alt?": true, "merge-alt?": true, "parent-id": parentId };
  return { id, kind: paragraph.kind, content: emptyRichText, ...texts, ...links };
}

/** The same alternate, where the words of its paragraph are now. Only what stands in the text heads a beat. */
function handedTo({ heir, "right?": isRight }: Heir, paragraph: Paragraph): Alternate {
  const { "right?": _, "beat-id": __, ...alternate } = withoutChildren(paragraph);
  return { ...alternate, "parent-id": heir.id, ...(isRight && { "right?": true }) };
}

export const isTakenAway = ({ kinds }: BranchChanges, actions: Actions, id: ParagraphId): boolean =>
  kinds.get(id) === ":remove" && takesBranch(actions.get(id));

type SpeechHeirs = ReadonlyMap<ParagraphId, (version: Paragraph) => Heir>;

/**
 * Where a version of a speech goes that the main draft has put into a dual dialogue, or taken out of one. `doubled`
 * names paragraphs that won't be there.
 */
export function speechHeirs({ base, main }: Versions, doubled: Order): SpeechHeirs {
  const found = dualReplacements(base, main).flatMap(({ old, fresh }) => {
    const left = fresh.filter((id) => !doubled.includes(id));
    if (left.length === 0) return [];
    const speeches = orderParagraphs({ document: base }, null, old);
    const heirOf = heirsAmong(speeches, orderParagraphs({ document: main }, null, left));
    return speeches.map((speech) => [speech.id, (version: Paragraph) => heirOf(speech, version)] as const);
  });
  return new Map(found);
}

const positionsIn = remembered((document: Document) => indexByPosition([...placesIn(document).homes.keys()]));

function inReadingOrder(document: Document, ids: Order): readonly Paragraph[] {
  const positions = positionsIn(document);
  const standing = ids.filter((id) => positions.has(id));
  const sorted = standing.sort((a, b) => positions.get(a)! - positions.get(b)!);
  return orderParagraphs({ document }, null, sorted);
}

const heirsIn = remembered((group: Order, own: Document, other: Document) => {
  const old = group.filter((id) => !placesIn(other).homes.has(id));
  const fresh = inReadingOrder(other, group);
  return fresh.length > 0 ? heirsAmong(inReadingOrder(own, old), fresh) : undefined;
});

/**
 * Where a version of a paragraph goes that one side has removed, or made: to what has its words on the other side,
 * after a split, a join or a dual dialogue.
 */
function heirAcross(
  { main, branch }: Versions,
  { kinds, groups }: BranchChanges,
  id: ParagraphId,
  version: Paragraph,
): Heir | undefined {
  const [kind, group] = [kinds.get(id), groups.get(id)];
  if (!group || (kind !== ":insert" && kind !== ":remove")) return undefined;
  const [own, other] = kind === ":insert" ? [branch, main] : [main, branch];
  return heirsIn(group, own, other)?.(lookup(own.paragraphs, id)!, version);
}

/** A wording beside its paragraph, or beside what has the words of that where it won't be there. */
export function alternateBeside(
  versions: Versions,
  changes: BranchChanges,
  id: ParagraphId,
  wording: Paragraph,
  newId: ParagraphId,
): Alternate {
  const alternate = alternateOf(wording, id, newId);
  const heir = heirAcross(versions, changes, id, wording);
  return heir ? handedTo(heir, alternate) : alternate;
}

/**
 * A line as the branch has it, with what it cut off or wrote on in the same speech. The main draft has the line in
 * another one, where the rest can't stand.
 */
export function wholeLine(
  { branch }: Versions,
  { kinds, groups }: BranchChanges,
  actions: Actions,
  id: ParagraphId,
): readonly Paragraph[] {
  const order = homeOf(placesIn(branch), id)?.ids ?? [];
  const start = indexOfId(order, id);
  if (start < 0) return [];
  const belongs = (each: ParagraphId) => {
    const paragraph = lookup(branch.paragraphs, each)!;
    const isHalf = paragraph.kind !== ":dual" && groups.get(id)?.includes(each);
    return kinds.get(each) === ":insert" && (isDialoguePart(paragraph) || isHalf);
  };
  let end = start + 1;
  while (end < order.length && belongs(order[end]!)) end++;
  const rest = order.slice(start + 1, end).filter((each) => keepsWording(actions.get(each)));
  return orderParagraphs({ document: branch }, null, [id, ...rest]);
}

/** The alternates that the branch made of these paragraphs. */
export const newAlternates = (
  { branch }: Versions,
  { kinds }: BranchChanges,
  paragraphs: readonly Paragraph[],
): readonly Paragraph[] =>
  paragraphs.flatMap(({ alts = [] }) =>
    orderParagraphs({ document: branch }, null, alts).filter(({ id }) => kinds.get(id) === ":insert"),
  );

/** The wordings that stay beside the chosen ones. */
export function* decidedAlternates(
  versions: Versions,
  changes: BranchChanges,
  actions: Actions,
  heirs: SpeechHeirs,
  makeId: () => ParagraphId,
): Generator<Alternate> {
  const { main, branch } = versions;
  const isNew = (id: ParagraphId) => changes.kinds.get(id) === ":insert";
  // What was split off follows the paragraph that it was split off.
  const ordered = [...actions.keys()].sort((a, b) => Number(isNew(a)) - Number(isNew(b)));
  for (const id of ordered) {
    const [theirs, own] = [lookup(main.paragraphs, id), lookup(branch.paragraphs, id)];
    const action = actions.get(id);
    const isReplaced = changes.kinds.get(id) === ":remove" && changes.conflicts.has(id);
    const differs =
      isNew(id) || isReplaced || (changes.edited.has(id) && differingTexts(theirs, own).length > 0);
    const wording = action === ":alt" ? own : action === ":alt-master" && !isNew(id) && theirs;
    if (!differs || !wording) continue;
    // What is new may have alternates that are.
    for (const each of [wording, ...(isNew(id) ? newAlternates(versions, changes, [wording]) : [])])
      yield alternateBeside(versions, changes, id, each, makeId());
  }
  // A speech in another form hasn't been removed.
  for (const [id, heirOf] of heirs) {
    const [own, ...rest] = wholeLine(versions, changes, actions, id);
    if (!own || (rest.length === 0 && !(changes.edited.has(id) && keepsWording(actions.get(id))))) continue;
    const { heir, ...side } = heirOf(own);
    const whole = rest.length > 0 ? { ...own, content: joinDialogueContent([own, ...rest]) } : own;
    const isKnown = rest.length > 0 && hasWordsOf(heir, whole);
    for (const each of [...(isKnown ? [] : [whole]), ...newAlternates(versions, changes, rest)])
      yield handedTo({ heir, ...side }, alternateOf(each, id, makeId()));
  }
}

/**
 * Alternates that the branch made or reworded, of paragraphs that the main draft has removed, or that were discarded.
 * What holds the words of such a paragraph now gets them; otherwise it has to come back with them.
 */
export function strayAlternates(
  versions: Versions,
  changes: BranchChanges,
  actions: Actions,
  heirs: SpeechHeirs,
) {
  const [base, main, branch] = [placesIn(versions.base), placesIn(versions.main), placesIn(versions.branch)];
  const handed: Alternate[] = [];
  const missing = new Set<ParagraphId>();
  const heirOf = (line: ParagraphId, version: Paragraph): Heir | undefined => {
    if (main.homes.has(line)) return undefined;
    if (!base.homes.has(line)) return heirAcross(versions, changes, line, version);
    const host = lookup(versions.main.paragraphs, joinedTo(versions, line) ?? "");
    return heirs.get(line)?.(version) ?? (host && { heir: host, "right?": null });
  };
  for (const [id, kind] of changes.kinds) {
    const holders = holdersOf(branch, id);
    const line = holders.at(-1)!;
    const isWritten = kind === ":insert" || changes.edited.has(id);
    // It may have gone along with the words already.
    if (line === id || !isWritten || main.homes.has(id) || !takesBranch(actions.get(id))) continue;
    const own = lookup(versions.branch.paragraphs, id)!;
    const found = heirOf(line, own);
    if (found && !isTakenAway(changes, actions, found.heir.id)) handed.push(handedTo(found, own));
    else for (const each of holders) if (each === id || base.homes.has(each)) missing.add(each);
  }
  return { handed, missing };
}

/**
 * The main draft's alternates, but for what the branch deleted unchanged, for what now holds the words of their line in
 * the branch.
 */
export function* handedOn(versions: Versions, changes: BranchChanges): Generator<Alternate> {
  const [main, branch] = [placesIn(versions.main), placesIn(versions.branch)];
  for (const { path, ids } of main.orders.values()) {
    if (path[3] !== ":alts") continue;
    for (const alternate of orderParagraphs({ document: versions.main }, null, ids)) {
      const line = holdersOf(main, alternate.id).at(-1)!;
      const isWanted = branch.homes.has(alternate.id) || isReworded(versions, alternate.id);
      const heir = isWanted && heirAcross(versions, changes, line, alternate);
      if (heir) yield handedTo(heir, alternate);
    }
  }
}

/** Alternates of an alternate would never be seen, so its line gets them, unless it has that wording already. */
export function withAlternates(document: Document, made: readonly Alternate[]): Document {
  let result = document;
  for (const alternate of made.toReversed()) {
    const id = holdersOf(placesIn(document), alternate["parent-id"]).at(-1)!;
    const line = lookup(result.paragraphs, id);
    const wordings = line && [line, ...orderParagraphs({ document: result }, null, line.alts ?? [])];
    if (!wordings || wordings.some((each) => differingTexts(each, alternate).length === 0)) continue;
    result = setIn(result, [":paragraphs", alternate.id], { ...alternate, "parent-id": id });
    result = setIn(result, [":paragraphs", id, ":alts"], [alternate.id, ...(line.alts ?? [])]);
  }
  return result;
}
