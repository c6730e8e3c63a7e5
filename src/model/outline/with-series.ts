// An outline shows more than its own document holds. What is read outside of the series takes that along.

import { dictById, lookup, merge } from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { keysOn } from "./cards";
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

/** A script of the series with the season's cards that its beats name. */
export function withSeasonCards(document: Document, season: Document | undefined): Document {
  const beats = orderParagraphs({ document }, null, beatAndInboxOrder({ document }));
  const named = new Set(beats.flatMap(({ refs }) => keysOn(refs)));
  const { plots, characters, locations } = document.outline ?? {};
  const missing = (list: "plots" | "characters" | "locations") =>
    (season?.outline?.[list] ?? []).filter((id) => named.has(id) && !lookup(document.paragraphs, id));
  const outline = {
    plots: [...(plots ?? []), ...missing("plots")],
    characters: [...(characters ?? []), ...missing("characters")],
    locations: [...(locations ?? []), ...missing("locations")],
  };
  const cards = orderParagraphs({ document: season }, null, Object.values(outline).flat());
  return {
    ...document,
    paragraphs: merge(dictById(cards), document.paragraphs),
    outline: { ...document.outline, ...outline },
  };
}
