// What joins a card to its line and its note goes with whatever it leads to.
import { lookup } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { Versions } from "./changes";

type Paragraphs = Map<ParagraphId, Paragraph>;

const links = ["beat-id", "note-id", "card-id"] as const;

/** Cards that both drafts have made of the same lines. Of those of the branch, on which nobody has written, none is missed. */
export function doubledCards({ main, branch }: Versions): readonly ParagraphId[] {
  return [...beatLinksOf(branch).links].flatMap(([id, line]) => {
    const theirs = lookup(main.paragraphs, line)?.["beat-id"];
    const isDoubled = theirs && lookup(main.paragraphs, theirs)?.id && !lookup(branch.paragraphs, theirs)?.id;
    const card = isDoubled && lookup(branch.paragraphs, id);
    if (!card || lookup(main.paragraphs, id)) return [];
    const { id: _, kind: __, title, content, "act-name": ___, ...more } = card;
    const name = lookup(branch.paragraphs, line)?.content?.t ?? "";
    const isNamed = title?.t && title.t.toLowerCase() !== name.toLowerCase();
    return isNamed || content?.t || Object.values(more).some((value) => value !== null) ? [] : [id];
  });
}

/** The branch can't take away a link to what only the main draft has, or what it was to remove and stays. */
export function keepLinks(
  paragraphs: Paragraphs,
  { main, branch }: Versions,
  standing: ReadonlySet<ParagraphId>,
): void {
  for (const [id, paragraph] of paragraphs) {
    const theirs = lookup(main.paragraphs, id);
    for (const field of theirs === paragraph ? [] : links) {
      const target = theirs?.[field];
      if (target && standing.has(target) && !lookup(branch.paragraphs, target)?.id)
        paragraphs.set(id, { ...paragraphs.get(id)!, [field]: target });
    }
  }
}
