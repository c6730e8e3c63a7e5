import type { State } from "@client/core/state/state";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import { choicesFor } from "./choices";

test("a typed filter finds elements and beats, and offers neither notes nor new ones", () => {
  const cards = (["plot", "character", "beat"] as const).map((kind) =>
    newParagraph(`:outline/${kind}`, { title: { t: `The ${kind} Rain` } }),
  );
  const note = newParagraph(":document/note", { title: { t: "Rain" } });
  const [plots, characters, beats] = cards.map(({ id }) => [id]);
  const document = {
    paragraphs: dictById([...cards, note]),
    "paragraph-order": [],
    outline: { plots, characters, beats },
    notes: [note.id],
  };
  const found = (typed: string) =>
    choicesFor({ document } as State, (_, text) => text, { "filter?": true }, typed).map(
      ({ label }) => label,
    );
  expect(found("rain")).toEqual(["The plot Rain", "The character Rain", "The beat Rain"]);
  expect(found("snow")).toEqual([]);
});
