import type { OrderPath } from "@model/document/paragraph";
import { isArranging, rearrangementOf } from "./pairs/arrange-paragraphs";
import type { Place } from "./pairs/known-orders";
import { originIds } from "./pairs/origins";
import { addedParagraphs, clearedLinks, orderOf } from "./pairs/pair-basics";
import { heldIds } from "./pairs/removal-pairs";
import type { DocumentOperation, Waiting } from "./types";

/** Stands for the document's own fields. */
const DOCUMENT = "document";

const containerOf = (path: OrderPath): readonly string[] =>
  path.length > 3 && path[1] === ":paragraphs" ? [String(path[2])] : [];

const namesOf = (place: Place | undefined): readonly string[] =>
  place ? [place.after ?? place.path.join("\0"), ...containerOf(place.path)] : [];

/** What waits for a paragraph follows it to whatever order that comes back to. */
const waitingNames = ({ operation, paragraph }: Waiting): readonly string[] => {
  if (operation[0] === ":remove-paragraphs-after") return originIds(operation[1]);
  if (operation[0] !== ":paragraphs/move")
    return [paragraph, ...addedParagraphs(operation)].map(({ id }) => id);
  const { ids, from, to } = rearrangementOf(operation);
  return [...ids, ...containerOf(from!.path), ...namesOf(to)];
};

/**
 * The paragraphs that an operation names in any way, and the orders at whose front it acts. Two operations
 * that share none of these pass each other unchanged, unless one replaces the whole document.
 */
export function touchedBy(operation: DocumentOperation): readonly string[] {
  if (isArranging(operation)) {
    const { ids, from, to } = rearrangementOf(operation);
    const named = [...ids, ...namesOf(from), ...namesOf(to)];
    if (operation[0] === ":paragraphs/move") return named;
    const held = operation[1].paragraphs.flatMap(heldIds);
    return operation[0] === ":remove-paragraphs-after"
      ? [...named, ...held, ...originIds(operation[1])]
      : [...named, ...held];
  }
  switch (operation[0]) {
    case ":change-content":
      return [operation[1]["paragraph-id"], operation[1]["parent-id"]].filter((id) => id !== undefined);
    case ":set-fields": {
      const { "paragraph-id": id = null, "other-id": other } = operation[1];
      return [id ?? DOCUMENT, ...(other ? [other] : []), ...clearedLinks(operation).map(([, link]) => link)];
    }
    case ":hand-over":
      return [operation[1].from, operation[1].to];
    case ":transfer":
      return [operation[1].from["paragraph-id"], operation[1].to["paragraph-id"]];
    case ":exchange": {
      const { old, fresh, path, "after-paragraph-id": after } = operation[1];
      return [...old, ...fresh]
        .flatMap((paragraph) => [paragraph.id, ...heldIds(paragraph)])
        .concat(namesOf({ path, after }));
    }
    case ":split":
      return [operation[1]["paragraph-id"], operation[1].paragraph.id, ...containerOf(orderOf(operation))];
    case ":merge":
      return [operation[1]["base-id"], operation[1].paragraph.id, ...containerOf(orderOf(operation))];
    case ":cards/add":
    case ":cards/remove":
      return [operation[1].paragraph.id];
    case ":no-op": {
      const { "restored-id": id, waiting } = operation[1];
      return [...(id ? [id] : []), ...(waiting ? waitingNames(waiting) : [])];
    }
    case ":start-with":
      return [];
  }
}
