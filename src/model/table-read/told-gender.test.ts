import { dictById } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { toldGenders } from "./told-gender";

test.each([
  ["Edward", [], ":male"],
  ["Mrs. Kelly", [], ":female"],
  ["Anna's father", [], ":male"],
  ["Robin", [], undefined],
  ["Robin", ["ROBIN (40) wipes her hands.", "Robin waits. She hums."], ":female"],
  ["Robin", ["Robin takes his hand. She hums."], ":female"],
  ["Robin", ["Robin looks at Edward. He smiles."], undefined],
  ["Edward", ["Edward straightens her hat. She is late."], ":female"],
])("%s, of whom %j is told, is %s", (name, action, gender) => {
  const cards = [name, "Edward"].map(
    (title, index): Paragraph => ({ id: `c${index}`, kind: ":outline/character", title: { t: title } }),
  );
  const lines = action.map((t, index): Paragraph => ({ id: `a${index}`, kind: ":action", content: { t } }));
  const document = {
    paragraphs: dictById([...cards, ...lines]),
    "paragraph-order": lines.map(({ id }) => id),
    outline: { characters: cards.map(({ id }) => id) },
  };
  expect(toldGenders({ document })(cards[0]!)).toBe(gender);
});
