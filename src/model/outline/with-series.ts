// An outline shows more than its own document holds. What is read outside of the series takes that along.

import { dictById, lookup, merge } from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { type ElementKind, elementLists, isElementKind, keysOn, listPath } from "./cards";
import { actsOf, beatAndInboxOrder } from "./outline";
import { type Episode, seasonColumns, shownColumns } from "./season";

/** A season outline with the beats of its episodes as on its board, each episode under its title. It has no text. */
export function withEpisodes(document: Document, episodes: readonly Episode[]): Document {
  const state = { document };
  const beats = shownColumns(seasonColumns(actsOf(state), episodes)).flatMap(
    ({ episode, "beat-ids": ids }) => {
      const found = episodes.find((each) => each["draft-id"] === episode?.["draft-id"]);
      // A script that began as a copy of another has the same ids.
      const own = found?.beats.map(({ "act-name": _, ...beat }) => ({
        ...beat,
        id: `${found["draft-id"]} ${beat.id}`,
      }));
      const name = found && (found.title.trim() || `Episode ${found.number}`);
      return (own ?? orderParagraphs(state, null, ids)).map(
        (beat: Paragraph, index): Paragraph =>
          index === 0 ? { ...beat, "act-name": name ?? beat["act-name"] ?? "" } : beat,
      );
    },
  );
  const heads = beats.map(
    ({ id }): Paragraph => ({ id: `${id} head`, kind: ":action", content: { t: "" }, "beat-id": id }),
  );
  const elements = episodes.flatMap((episode) => episode.elements);
  return {
    ...document,
    paragraphs: merge(merge(dictById(elements), document.paragraphs), dictById([...beats, ...heads])),
    "paragraph-order": heads.map(({ id }) => id),
  };
}

/** What any reader of a beat may see of a card of the season: the rest of it stays in the season outline. */
export const lookOf = ({
  id,
  kind,
  title,
  "script-name": scriptName,
  color,
  gender,
  ie,
}: Paragraph): Paragraph => ({
  id,
  kind,
  ...(title && { title }),
  ...(scriptName && { "script-name": scriptName }),
  ...(color && { color }),
  ...(gender && { gender }),
  ...(ie && { ie }),
});

/**
 * An episode may have a card of its own under the id of the season's, such as for a character's voice. The season's is
 * shown, in the episode's colour, until somebody has written on the other.
 */
export function cardInSeries(own: Paragraph | undefined, season: Paragraph | undefined) {
  if (!own || !season || !isElementKind(own.kind)) return own ?? season;
  const isWritten =
    own.content?.t.trim() ||
    own["image-id"] ||
    own["note-id"] ||
    keysOn(own.images).length + keysOn(own.refs).length;
  return isWritten
    ? own
    : { ...season, color: own.color ?? season.color, gender: own.gender ?? season.gender };
}

/** The season's storylines, characters and locations that the beats of a script name, in the season's order. */
export function seasonCardsIn(document: Document, season: Document): readonly Paragraph[] {
  const beats = orderParagraphs({ document }, null, beatAndInboxOrder({ document }));
  const named = new Set(beats.flatMap(({ refs }) => keysOn(refs)));
  const { plots = [], characters = [], locations = [] } = season.outline ?? {};
  return orderParagraphs({ document: season }, null, [...plots, ...characters, ...locations]).filter(
    ({ id }) => named.has(id) && !lookup(document.paragraphs, id),
  );
}

export function withCards(document: Document, cards: readonly Paragraph[]): Document {
  if (cards.length === 0) return document;
  const { plots = [], characters = [], locations = [] } = document.outline ?? {};
  const added = (kind: ElementKind) => cards.flatMap((card) => (card.kind === kind ? card.id : []));
  return {
    ...document,
    paragraphs: merge(document.paragraphs, dictById(cards)),
    outline: {
      ...document.outline,
      plots: [...plots, ...added(":outline/plot")],
      characters: [...characters, ...added(":outline/character")],
      locations: [...locations, ...added(":outline/location")],
    },
  };
}

/** An episode's outline as its board shows it. */
export function withSeasonCards(document: Document, season: Document): Document {
  const own = Object.values(elementLists).flatMap((list) => orderParagraphs({ document }, listPath(list)));
  const shown = own.flatMap((card) => cardInSeries(card, lookup(season.paragraphs, card.id)) ?? []);
  const cards = seasonCardsIn(document, season);
  return withCards({ ...document, paragraphs: merge(document.paragraphs, dictById(shown)) }, cards);
}
