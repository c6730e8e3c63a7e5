// The alternates that a merge makes, and where those go whose paragraph is another one now.
import { indexOfId, lookup, setIn } from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { isDialoguePart, joinDialogueContent } from "@model/document/screenplay/dual-dialogue";
import { type BranchChanges, differingTexts, isReworded, textsOf, type Versions } from "./changes";
import { keepsWording, type MergeAction, takesBranch } from "./decisions";
import { dualReplacements } from "./duals";
import { type Alternate, placing } from "./heirs";
import type { MainSeams } from "./main-seams";
import { holdersOf, homeOf, placesIn } from "./places";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** An alternate that holds the other side of a conflict. */
    readonly "merge-alt?"?: boolean;
  }
}

type Actions = ReadonlyMap<ParagraphId, MergeAction>;
const bareText = (paragraph: Paragraph): string =>
  [...textsOf(paragraph).values()].map(({ t }) => t.replace(/\s/g, "")).join(" ");

const hasWordsOf = (paragraph: Paragraph, other: Paragraph): boolean =>
  bareText(paragraph).includes(bareText(other));

/** A paragraph's wording as an alternate of another one. */
function alternateOf(paragraph: Paragraph, parentId: ParagraphId, id: ParagraphId): Alternate {
  const texts = Object.fromEntries(textsOf(paragraph));
  const links = { "alt?": true, "merge-alt?": true, "parent-id": parentId };
  return { id, kind: paragraph.kind, content: emptyRichText, ...texts, ...links };
}

/**
 * A line as the branch has it, with what it cut off or wrote on in the same speech. The main draft has the line in
 * another one, where the rest can't stand.
 */
function wholeLine(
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
const newAlternates = (
  { branch }: Versions,
  { kinds }: BranchChanges,
  paragraphs: readonly Paragraph[],
): readonly Paragraph[] =>
  paragraphs.flatMap(({ alts = [] }) =>
    orderParagraphs({ document: branch }, null, alts).filter(({ id }) => kinds.get(id) === ":insert"),
  );

/** The wordings that stay beside the chosen ones. */
function* decidedAlternates(
  versions: Versions,
  changes: BranchChanges,
  actions: Actions,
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
      yield alternateOf(each, id, makeId());
  }
}

/** What the main draft wrote in the rest of a line that the branch's wording replaces. */
function* replacedRests(
  { main }: Versions,
  { doubled, reworded }: MainSeams,
  makeId: () => ParagraphId,
): Generator<Alternate> {
  for (const id of new Set([...reworded].map((half) => doubled.get(half)!))) {
    const rest = [...doubled.keys()].filter((half) => doubled.get(half) === id);
    const own = orderParagraphs({ document: main }, null, [id, ...rest]);
    // A parenthetical is no wording of a speech without its words.
    const wordings = own.some(({ kind }) => kind === ":parens")
      ? [{ ...own[0]!, content: joinDialogueContent(own) }]
      : own.filter((each) => reworded.has(each.id));
    for (const wording of wordings) yield alternateOf(wording, id, makeId());
  }
}

/**
 * All wordings that are to stay beside others, each where the words of its paragraph are. Where there are none, that is
 * missing. `standing` tells what the decisions leave, and `parts` what has no place by itself, with its line.
 */
export function keptWordings(
  versions: Versions,
  changes: BranchChanges,
  actions: Actions,
  seams: MainSeams,
  heirs: ReadonlyMap<ParagraphId, ParagraphId>,
  standing: ReadonlySet<ParagraphId>,
  makeId: () => ParagraphId,
) {
  const { base, main, branch } = versions;
  const [inBase, inMain, inBranch] = [placesIn(base), placesIn(main), placesIn(branch)];
  const parts = new Map([...heirs, ...seams.doubled]);
  const missing = new Set<ParagraphId>();
  const stands = (id: ParagraphId) =>
    standing.has(id) && !holdersOf(inBranch, id).some((each) => parts.has(each));
  const placed = placing(versions, changes, parts, stands);
  const wordings = [...decidedAlternates(versions, changes, actions, makeId)];
  wordings.push(...replacedRests(versions, seams, makeId));
  // What the main draft has in a dual dialogue hasn't been removed.
  for (const id of new Set(dualReplacements(base, main).flatMap(({ old }) => old))) {
    const [own, ...rest] = stands(id) ? [] : wholeLine(versions, changes, actions, id);
    const isKept = changes.edited.has(id) && keepsWording(actions.get(id));
    if (!own || !(isKept || rest.length > 0)) continue;
    const content = rest.length > 0 ? joinDialogueContent([own, ...rest]) : own.content;
    const whole = alternateOf({ ...own, ...(content && { content }) }, id, makeId());
    const heir = lookup(main.paragraphs, placed(whole)?.["parent-id"] ?? "");
    if (heir) for (const each of rest) parts.set(each.id, id);
    else missing.add(id);
    if (heir && !(rest.length > 0 && hasWordsOf(heir, whole))) wordings.push(whole);
  }
  const existing = [inBranch, inMain].flatMap(({ orders }) =>
    [...orders.values()].flatMap(({ path, ids }) => (path[3] === ":alts" ? ids : [])),
  );
  for (const id of new Set(existing)) {
    const isOfMain = inMain.homes.has(id);
    const [, owner, ...others] = holdersOf(isOfMain ? inMain : inBranch, id);
    // Where its line is still there, the branch has deleted it.
    if (stands(id) || (isOfMain && stands(others.at(-1) ?? owner!))) continue;
    const isWritten = changes.kinds.get(id) === ":insert" || changes.edited.has(id);
    const isWanted = isOfMain
      ? inBranch.homes.has(id) || isReworded(versions, id)
      : isWritten && takesBranch(actions.get(id));
    if (!isWanted) continue;
    const own = { ...lookup((isOfMain ? main : branch).paragraphs, id)!, "parent-id": owner! };
    if (!stands(owner!) && placed(own)) wordings.push(own);
    else if (inBranch.homes.has(id))
      for (const each of [id, owner!, ...others])
        if (each === id || inBase.homes.has(each)) missing.add(each);
  }
  return { alternates: wordings.flatMap((each) => placed(each) ?? []), missing, parts: [...parts.keys()] };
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
