import type { State } from "@client/core/state/state";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { choicesFor, firstChoice } from "./choices";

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

test.each([
  [
    "ann",
    ["Anna", "Ann leaves", "Create storyline 'ann'", "Create character 'ann'", "Create location 'ann'"],
    0,
  ],
  ["anna", ["Joanna", "Anna"], 1],
  ["o'brien ", ["O’Brien"], 0],
  ["zoe", ["ZOË", "Create storyline 'zoe'", "Create character 'zoe'", "Create location 'zoe'"], 0],
  ["zoë", ["Create storyline 'zoë'", "Create character 'zoë'", "Create location 'zoë'"], 0],
])(
  "for %j a card's tags offer what has that in its name, and new ones while nobody is called so",
  (typed, offered, first) => {
    const names = { anna: ["Joanna", "Anna"], zoe: ["ZOË"] }[typed] ?? ["Anna", "O’Brien"];
    const characters = names.map((t) => newParagraph(":outline/character", { title: { t } }));
    const beat = newParagraph(":outline/beat", { title: { t: "Ann leaves" } });
    const document = {
      paragraphs: dictById([...characters, beat]),
      "paragraph-order": [],
      outline: { characters: characters.map(({ id }) => id), beats: [beat.id] },
    };
    const text = (_: string, english: string, args: readonly unknown[] = []) =>
      english.replace("%1", String(args[0]));
    const choices = choicesFor({ document } as State, text as never, {}, typed);
    expect(choices.map(({ label }) => label)).toEqual(offered);
    expect(firstChoice(choices, typed)).toBe(first);
  },
);

test("a link in a note leads to any note but that one", () => {
  const notes = ["Rain", "Snow"].map((t) => newParagraph(":document/note", { title: { t } }));
  const document = { paragraphs: dictById(notes), "paragraph-order": [], notes: notes.map(({ id }) => id) };
  const mode = { "note-link?": true, "order-path": childOrder(notes[0]!.id) };
  const choices = choicesFor({ document } as State, (_, text) => text, mode, "");
  expect(choices.map(({ label }) => label)).toEqual(["Snow"]);
});
