// The main draft may have split a paragraph (locking pages does that too) or joined the next one to it. Where the
// branch's wording takes its place, the words that went across the seam would stand twice, or nowhere.
import { lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { BranchChanges, Versions } from "./changes";
import { type MergeAction, takesBranch } from "./decisions";
import { idsAt, type Order, placesIn } from "./places";

const textOf = (document: Document, id: ParagraphId): string =>
  lookup(document.paragraphs, id)?.content?.t.trim() ?? "";

/** The run right after the paragraph that the other version lacks. */
function followersOnlyIn(own: Document, other: Document, id: ParagraphId): Order {
  const order = idsAt(placesIn(own), placesIn(own).homes.get(id)?.[0] ?? "");
  const after = order.slice(order.indexOf(id) + 1);
  const end = after.findIndex((each) => placesIn(other).homes.has(each));
  return end < 0 ? after : after.slice(0, end);
}

/** The words of `part` stand in the paragraph in `whole`, and not in `cut`. */
const wentAcross = (part: string, id: ParagraphId, whole: Document, cut: Document): boolean =>
  part !== "" && textOf(whole, id).includes(part) && !textOf(cut, id).includes(part);

/** Only a half that holds nothing of its own goes. */
function splitOff({ base, main, branch }: Versions, id: ParagraphId): Order {
  return followersOnlyIn(main, base, id).filter((half) => {
    const part = textOf(main, half);
    const isBare = !lookup(main.paragraphs, half)?.alts?.length && !placesIn(branch).homes.has(half);
    return isBare && wentAcross(part, id, base, main) && textOf(branch, id).includes(part);
  });
}

function joinedOn({ base, main, branch }: Versions, id: ParagraphId): Order {
  return followersOnlyIn(base, main, id).filter(
    (half) => placesIn(branch).homes.has(half) && wentAcross(textOf(base, half), id, main, base),
  );
}

export function mainSeams(
  versions: Versions,
  { conflicts }: BranchChanges,
  actions: ReadonlyMap<ParagraphId, MergeAction>,
): { readonly doubled: Order; readonly missing: Order } {
  const replaced = [...conflicts].filter((id) => takesBranch(actions.get(id)));
  return {
    doubled: replaced.flatMap((id) => splitOff(versions, id)),
    missing: replaced.flatMap((id) => joinedOn(versions, id)),
  };
}
