// Where the words of a paragraph are that isn't there after a merge.
import { indexByPosition, lookup, remembered } from "@model/data";
import { withoutChildren } from "@model/diff/reset";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type Heir, heirsAmong } from "@model/operations/making/dual-alternates";
import { type BranchChanges, joinedTo, type Versions } from "./changes";
import { dualReplacements } from "./duals";
import { holdersOf, type Order, placesIn } from "./places";

export type Alternate = Paragraph & { readonly "parent-id": ParagraphId };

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

/** Only what stands in the text heads a beat. */
function handedTo({ heir, "right?": isRight }: Heir, paragraph: Paragraph): Alternate {
  const { "right?": _, "beat-id": __, ...alternate } = withoutChildren(paragraph);
  return { ...alternate, "parent-id": heir.id, ...(isRight && { "right?": true }) };
}

/**
 * Gives an alternate to what has the words of its paragraph, if anything has: the line that this is a version or a part
 * of, or was joined to, or what the other draft has in its place after a split, a join or a dual dialogue.
 */
export function placing(
  versions: Versions,
  { kinds, groups }: BranchChanges,
  parts: ReadonlyMap<ParagraphId, ParagraphId>,
  stands: (id: ParagraphId) => boolean,
): (alternate: Alternate) => Alternate | undefined {
  const { base, main, branch } = versions;
  const duals = new Map(
    dualReplacements(base, main).flatMap(({ old, fresh }) => {
      const group = [...old, ...fresh.filter(stands)];
      return old.map((id) => [id, group] as const);
    }),
  );

  function heirOf(id: ParagraphId, version: Paragraph): Heir | undefined {
    const [line] = [branch, main].flatMap((document) => holdersOf(placesIn(document), id).slice(1));
    const whole = parts.get(id) ?? line ?? joinedTo(versions, id);
    const host = whole && (lookup(main.paragraphs, whole) ?? lookup(branch.paragraphs, whole));
    if (host) return { heir: host, "right?": version["right?"] ? true : null };
    const kind = kinds.get(id);
    const others = kind === ":insert" ? [branch, main] : kind === ":remove" ? [main, branch] : undefined;
    const across = (group: Order | undefined, [own, other]: readonly Document[] = []) =>
      group && own && other && heirsIn(group, own, other)?.(lookup(own.paragraphs, id)!, version);
    return across(duals.get(id), [base, main]) ?? across(groups.get(id), others);
  }

  return function placed(alternate, tried: Order = []): Alternate | undefined {
    const id = alternate["parent-id"];
    if (stands(id)) return alternate;
    const found = tried.includes(id) ? undefined : heirOf(id, alternate);
    return found && placed(handedTo(found, alternate), [...tried, id]);
  };
}
