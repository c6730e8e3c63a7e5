import { dictById, newId } from "@model/data";
import { footnoteCitation } from "@model/document/citations/citations";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { expect, test } from "vitest";
import { sourceNameOps } from "./cited-works";
import { webpageReference } from "./footnotes";

test("a citation follows the name that a writer gives its source, letter by letter", () => {
  const id = newId() as Document["paragraph-order"][number];
  const metadata = { csljson: { id, title: "final_v3" } };
  const reference = webpageReference(metadata, "1");
  const footnote = newParagraph(":footnote", { "paragraph-order": [reference.id] });
  const note = { ...newParagraph(":document/note", { title: { t: "final_v3" }, source: {} }), id };
  const content = newParagraph(":document/note", {
    "note-type": ":source-content",
    "source-id": id,
    title: { t: "final_v3" },
    metadata,
  });
  let document: Document = {
    "paragraph-order": [],
    footnotes: [footnote.id],
    paragraphs: dictById([note, content, footnote, reference]),
  };
  const typed = [[{ p: 0, d: "final_v3" }], [{ p: 0, i: "T" }], [{ p: 1, i: "ides" }]];
  const citations = typed.map((change) => {
    const rename = [":change-content", { "paragraph-id": id, field: ":title", change }] as const;
    ({ document } = applyDocumentOperations({ document }, [
      ...sourceNameOps({ document }, [rename]),
      rename,
    ]));
    return footnoteCitation({ document }, footnote.id, ":apa")?.t;
  });
  expect(citations).toEqual(["(final_v3, n.d., p. 1)", "(T, n.d., p. 1)", "(Tides, n.d., p. 1)"]);
});
