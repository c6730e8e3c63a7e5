import type { State } from "@client/core/state/state";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import { clipboardContents } from "./copy";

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
