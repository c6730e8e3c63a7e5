// What undoing does to the lines that head beats, where co-writers have given those to others.
import { equal, lookup } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import { type HoldsDocument, mainOrder, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { flagged } from "@model/operations/making/flagged";
import { plainOperation, plainParagraph } from "@model/operations/text/strip-change-marks";
import { leavingOut, type Undoing, undoStep } from "@model/operations/undoing/undo";
import { type HoldsOutline, inSteps, newHeading, type Operations, removeOps } from "./beat-ops";
import { wordsOf } from "./namesakes";
import { linkedParagraph, sectionIds } from "./outline";

const withRemote = (undoing: Undoing, operations: Operations, remote: Operations): Undoing =>
  remote.length > 0 ? { operations, remote: [...undoing.remote, ...remote] } : undoing;

/**
 * When a heading goes or comes back, its beat changes lines. Undoing that takes the beat from the new line: where a
 * co-writer has done so already, it stays where it is, with its name.
 */
function withoutTakenBeats(state: HoldsDocument, undoing: Undoing, step: Operations): Undoing {
  /** The beats that the step has given to lines, and whether one of those has it still. */
  const given = new Map<unknown, boolean>();
  const give = (id: ParagraphId | null | undefined, beatId: unknown) => {
    if (beatId) given.set(beatId, given.get(beatId) || paragraphById(state, id)?.["beat-id"] === beatId);
  };
  for (const [kind, params] of step) {
    if (kind === ":insert-paragraphs-after")
      for (const line of params.paragraphs) give(line.id, line["beat-id"]);
    if (kind === ":set-fields") give(params["paragraph-id"], lookup(params.to, ":beat-id"));
  }
  const isTaken = (beatId: unknown) => given.get(beatId) === false;
  const left = undoing.operations.filter(
    ([kind, params]) =>
      (kind === ":set-fields" && isTaken(lookup(params.to, ":beat-id"))) ||
      ("paragraph-id" in params && params["everywhere?"] && isTaken(params["paragraph-id"])),
  );
  const { operations, remote } = leavingOut(undoing.operations, new Set(left));
  return withRemote(undoing, operations, remote);
}

/**
 * A heading that comes back needs no other one for its beat. A co-writer may have put that on the board again since, which
 * made one: it goes as long as it is as the board has made it, with nothing below.
 */
function withOneHeading(state: HoldsOutline, undoing: Undoing): Undoing {
  const after = applyDocumentOperations(state, undoing.operations);
  const [known, spare] = [state, after].map(({ document }) => beatLinksOf(document).spare);
  const doubled = [...spare!].filter((id) => !known!.has(id));
  const removal = inSteps(after, doubled, (current, id) => {
    const second = paragraphById(current, id);
    const first = linkedParagraph(current, second?.["beat-id"]);
    if (!second || !first || first === second) return [];
    const made = [second, first].find((each) => each.id === linkedParagraph(state, first["beat-id"])?.id);
    if (!made) return [];
    const back = made === first ? second : first;
    const beat = { id: first["beat-id"]!, title: { t: wordsOf(back) } };
    const isAsMade = equal(plainParagraph(made), { ...newHeading(state, beat, made.kind), id: made.id });
    return isAsMade && sectionIds(state, beat.id).length === 1
      ? removeOps(current, mainOrder, [made.id])
      : [];
  }).map(plainOperation);
  return withRemote(undoing, [...undoing.operations, ...removal], removal);
}

export const undoneWithLinks = (state: HoldsOutline, undoing: Undoing, step: Operations): Undoing =>
  withOneHeading(state, withoutTakenBeats(state, undoing, step));

/** What undoes the step as an edit of its own. Nothing when it can't be undone any more. */
export function takingBack(
  state: HoldsOutline,
  change: Operations,
  remote: Operations,
): Operations | undefined {
  try {
    return flagged(undoneWithLinks(state, undoStep(state, change, remote), change).operations, "undo?");
  } catch {
    return undefined; // A co-writer has changed what it would need.
  }
}
