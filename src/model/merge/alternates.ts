// The alternates that a merge makes, and where those go whose paragraph is another one now.
import { indexByPosition, lookup, remembered, setIn } from "@model/data";
import { withoutChildren } from "@model/diff/reset";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { type Heir, heirsAmong } from "@model/operations/making/dual-alternates";
import { type BranchChanges, differingTexts, isReworded, joinedTo, textsOf, type Versions } from "./changes";
import { keepsWording, type MergeAction, takesBranch } from "./decisions";
import { dualReplacements } from "./duals";
import { holdersOf, type Order, placesIn } from "./places";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** An alternate that holds the other side of a conflict. */
    readonly "merge-alt?"?: boolean;
  }
}

type Actions = ReadonlyMap<ParagraphId, MergeAction>;
export type Alternate = Paragraph & { readonly "parent-id": ParagraphId };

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

/** The wordings that stay beside the chosen ones. */
export function* decidedAlternates(
  versions: Versions,
  changes: BranchChanges,
  actions: Actions,
  heirs: SpeechHeirs,
  makeId: () => ParagraphId,
): Generator<Alternate> {
  const { main, branch } = versions;
  const [inMain, inBranch] = [placesIn(main).homes, placesIn(branch).homes];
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
    // A wording whose paragraph won't be there goes to one of its group that will.
    const stays = (other: ParagraphId) => (isNew(id) ? inMain : inBranch).has(other);
    const parentId = isNew(id) || isReplaced ? changes.groups.get(id)?.find(stays) : id;
    if (!differs || !wording || !parentId) continue;
    // What is new may have alternates that are.
    const fresh = isNew(id) ? orderParagraphs({ document: branch }, null, wording.alts ?? []) : [];
    for (const each of [wording, ...fresh.filter((alternate) => isNew(alternate.id))])
      yield alternateOf(each, parentId, makeId());
  }
  // A speech in another form hasn't been removed.
  for (const [id, heirOf] of heirs) {
    if (!changes.edited.has(id) || !keepsWording(actions.get(id))) continue;
    const own = lookup(branch.paragraphs, id)!;
    yield handedTo(heirOf(own), alternateOf(own, id, makeId()));
  }
}

/**
 * Alternates that the branch made or reworded, of paragraphs that the main draft has removed. What holds the words of
 * such a paragraph now gets them; otherwise it has to come back with them.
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
    if (!base.homes.has(line) || main.homes.has(line)) return undefined;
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
export function* handedOn(versions: Versions, { kinds, groups }: BranchChanges): Generator<Alternate> {
  const [main, branch] = [placesIn(versions.main), placesIn(versions.branch)];
  const readerOf = (document: Document) => {
    const places = indexByPosition([...placesIn(document).homes.keys()]);
    const inOrder = (ids: Order) =>
      ids.filter((id) => places.has(id)).sort((a, b) => places.get(a)! - places.get(b)!);
    return (ids: Order) => orderParagraphs({ document }, null, inOrder(ids));
  };
  const [readMain, readBranch] = [readerOf(versions.main), readerOf(versions.branch)];
  const heirsIn = remembered((group: Order) => {
    const removed = group.filter((id) => kinds.get(id) === ":remove");
    const fresh = readBranch(group);
    return fresh.length > 0 ? heirsAmong(readMain(removed), fresh) : undefined;
  });
  for (const { path, ids } of main.orders.values()) {
    if (path[3] !== ":alts") continue;
    for (const alternate of orderParagraphs({ document: versions.main }, null, ids)) {
      const line = holdersOf(main, alternate.id).at(-1)!;
      const group = kinds.get(line) === ":remove" && groups.get(line);
      const isWanted = branch.homes.has(alternate.id) || isReworded(versions, alternate.id);
      const heir = group && isWanted && heirsIn(group)?.(lookup(versions.main.paragraphs, line)!, alternate);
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
