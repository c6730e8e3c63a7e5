// Beats that leave one script of a series for another, with their text.

import { descendantParagraphIds } from "@model/document/containers";
import {
  childOrder,
  type HoldsDocument,
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { footnoteIds } from "@model/document/paragraph-text";
import { type ParagraphId, stripProductionTaggingMarks } from "@model/document/rich-text";
import { endOfSections, type HoldsOutline, insertOp, newHeading, type Operations } from "./beat-ops";
import { beatsPath } from "./cards";
import { beatHeadedBy, type Ids, isOnBoard, sectionsOf } from "./outline";

type TravellingBeats = {
  readonly beats: readonly Paragraph[];
  readonly text: readonly Paragraph[];
  readonly footnotes: readonly Paragraph[];
  /** What the footnotes hold. */
  readonly sources: readonly Paragraph[];
};

/** Numbers, locks, alternates and breakdown tags mean nothing in another script. */
function lineToTravel(state: HoldsDocument, paragraph: Paragraph): Paragraph {
  const {
    alts,
    "scene-number": number,
    "breakdown-status": status,
    "locked-page": page,
    "lock-split-from": split,
    "beat-id": link,
    ...kept
  } = paragraph;
  const texts = richTextKeys(kept).flatMap((key) => {
    const text = kept[key];
    return text ? [[key, stripProductionTaggingMarks(text)] as const] : [];
  });
  return {
    ...kept,
    ...Object.fromEntries(texts),
    ...(beatHeadedBy(state, paragraph.id) && { "beat-id": link }),
  };
}

/** The name of the first one's act and all notes stay behind. */
export function travellingBeats(state: HoldsOutline, ids: Ids): TravellingBeats {
  const beats = orderParagraphs(state, null, ids).map(
    ({ "act-name": _act, "note-id": _note, ...beat }) => beat,
  );
  const text = [
    ...orderParagraphs(state, null, sectionsOf(state, ids)).map((line) => lineToTravel(state, line)),
    ...beats.filter(({ id }) => !isOnBoard(state, id)).map((beat) => newHeading(state, beat)),
  ];
  const footnotes = orderParagraphs(state, null, footnoteIds(text));
  const sources = footnotes.flatMap(({ id }) =>
    orderParagraphs(state, null, [...descendantParagraphIds(state, id)]),
  );
  return { beats, text, footnotes, sources };
}

export const allParagraphsOf = ({
  beats,
  text,
  footnotes,
  sources,
}: TravellingBeats): readonly Paragraph[] => [...beats, ...text, ...footnotes, ...sources];

/** Puts them after a beat of this script; without one, at its end. */
export function arrivalOps(
  state: HoldsDocument,
  travelling: TravellingBeats,
  afterId: ParagraphId | undefined,
): Operations {
  const footnotesPath = [":document", ":footnotes"];
  const anchor =
    afterId && isOnBoard(state, afterId) ? endOfSections(state, [afterId]) : orderIds(state).at(-1);
  const known = new Set(orderIds(state, footnotesPath));
  const footnotes = travelling.footnotes.filter(({ id }) => !known.has(id));
  return [
    insertOp(beatsPath, orderIds(state, beatsPath).at(-1), travelling.beats),
    ...footnotes.flatMap((footnote) => {
      const held = (footnote["paragraph-order"] ?? []).flatMap(
        (id) => travelling.sources.find((source) => source.id === id) ?? [],
      );
      if (held.length === 0) return [insertOp(footnotesPath, null, [footnote])];
      return [
        insertOp(footnotesPath, null, [{ ...footnote, "paragraph-order": [] }]),
        insertOp(childOrder(footnote.id), null, held),
      ];
    }),
    insertOp(mainOrder, anchor, travelling.text),
  ];
}
