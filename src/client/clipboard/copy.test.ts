import type { State } from "@client/core/state/state";
import { dict, dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, type Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { clipboardContents, copiedParagraphs } from "./copy";

test("a part of a title in capitals is copied without a sign", () => {
  const [title, text] = [":title", ":general"].map((kind) =>
    newParagraph(kind as `:${string}`, { content: { t: "THE TIDES" } }),
  ) as [Paragraph, Paragraph];
  const document = { paragraphs: dictById([title, text]), "paragraph-order": [title.id, text.id] };
  const selected = dict<string, unknown>([
    [title.id, { offset: 4 }],
    [text.id, true],
  ]);
  const selection = { "order-path": mainOrder, selected };
  // Safe: nothing else of the state is read for them.
  const state = { document, "env-info": { app: "plumetta" }, edit: { selection } } as unknown as State;
  expect(clipboardContents(state, copiedParagraphs(state))["text/plain"]).toBe("TIDES\n\nTHE TIDES\n");
});

test("other applications get the words of footnotes, too", () => {
  const note = newParagraph(":footnote", { content: { t: "See Hale." } });
  const marks = [{ start: 4, end: 5, marks: { footnote: note.id } }];
  const text = newParagraph(":general", { content: { t: "One.* Two.", ms: marks } });
  const document = {
    paragraphs: dictById([text, note]),
    "paragraph-order": [text.id],
    footnotes: [note.id],
  };
  // Safe: nothing else of the state is read for them.
  const contents = clipboardContents({ document } as unknown as State, [text]);
  expect(contents["text/plain"]).toBe("One.[^1] Two.\n\n[^1]: See Hale.\n");
  expect(contents["text/html"]).toBe("<p>One.[1] Two.</p><p>[1] See Hale.</p>");
});

test("of a comparison the wording that stands is copied, and a line that is gone as a whole", () => {
  const gone = (start: number, end: number) => [{ start, end, marks: { del: true as const } }];
  const lines = [
    newParagraph(":general", { content: { t: "You know itknew.", ms: gone(4, 11) } }),
    newParagraph(":general", { content: { t: "All gone.", ms: gone(0, 9) } }),
  ];
  const document = { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) };
  const selected = dict<string, unknown>(lines.map(({ id }) => [id, true]));
  const selection = { "order-path": mainOrder, selected };
  // Safe: nothing else of the state is read for them.
  const state = { document, "env-info": { app: "plumetta" }, edit: { selection } } as unknown as State;
  expect(copiedParagraphs(state).map(({ content }) => content?.t)).toEqual(["You knew.", "All gone."]);
});
