/*
 * Checks which words and colour an exported episode gives a character who also has a card in the
 * season. Both documents hold one card under the same id; `withSeasonCards` joins them, and the
 * list of characters is then read back.
 */
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { listPath } from "./cards";
import { withSeasonCards } from "./with-series";

const ann = (fields: Partial<Paragraph>) =>
  newParagraph(":outline/character", { "force-id": "ann", title: { t: "Ann" }, ...fields });

const documentOf = (card: Paragraph): Document => ({
  paragraphs: dictById([card]),
  "paragraph-order": [],
  outline: { characters: [card.id] },
});

test.each([
  ["the season's, though it has a card for a voice", "", "A judge."],
  ["its own", "Retired.", "Retired."],
])("an exported episode has the words on a recurring character that its board shows: %s", (_, own, shown) => {
  const episode = documentOf(ann({ color: ":blue", content: { t: own } }));
  const season = documentOf(ann({ color: ":red", content: { t: "A judge." } }));
  const cards = orderParagraphs({ document: withSeasonCards(episode, season) }, listPath("characters"));
  // A single entry also shows that the shared id is not listed twice. Blue is the episode's colour
  // and stays even where the words are the season's.
  expect(cards.map(({ color, content }) => [color, content?.t])).toEqual([[":blue", shown]]);
});
