import { dictById, newId } from "@model/data";
import { type CitationItem, footnoteCitation, formatCitations } from "@model/document/citations/citations";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, paragraphById } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { rebaseEnvelope } from "@model/operations/transform";
import { expect, test } from "vitest";
import { citedWorkOps, sourceNameOps } from "./cited-works";
import { webpageReference } from "./footnotes";
import { correctedWork, shownAuthors } from "./source-work";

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

test("two who correct one work at the same time both do so", () => {
  const reference = webpageReference({
    csljson: { id: "w", title: "Tides", author: [{ literal: "Unknown" }] },
  });
  const state = { document: { "paragraph-order": [], paragraphs: dictById([reference]) } };
  const [remote, local] = [{ author: "Ash, Ann" }, { year: "2021" }].map((typed) =>
    citedWorkOps(state, (_, work) => correctedWork(work, typed)),
  );
  const { lists } = rebaseEnvelope(remote!, [local!]);
  const after = applyDocumentOperations(state, [...remote!, ...lists.flat()]);
  const { metadata } = paragraphById(after, reference.id)!;
  expect(formatCitations([metadata as CitationItem])).toBe("(Ash, 2021)");
});

const three = "Curie, Marie; Meitner, Lise; Noether, Emmy";
const initials = "Curie, M.; Meitner, L.; Noether, E.";

test.each([
  [{ author: "Marie Curie, Lise Meitner, and Emmy Noether" }, "(Curie et al., 2020)", three],
  [{ author: "Marie Curie, Lise Meitner and Emmy Noether" }, "(Curie et al., 2020)", three],
  [{ author: "Curie, M., Meitner, L., & Noether, E." }, "(Curie et al., 2020)", initials],
  [{ author: "Curie, M.; Meitner, L.; and Noether, E." }, "(Curie et al., 2020)", initials],
  [{ author: "King, M. L., Jr., & Ash, A." }, "(King & Ash, 2020)", "King, M. L., Jr.; Ash, A."],
  [{ author: "Ash, A., et al." }, "(Ash, 2020)", "Ash, A., et al."],
  [{ author: "Smith et al." }, "(Smith et al., 2020)", "Smith et al."],
  [{ author: "Court, Margaret" }, "(Court, 2020)", "Court, Margaret"],
  [{ author: "Google, Inc." }, "(Google, Inc., 2020)", "Google, Inc."],
  [{ author: "Barnes and Noble," }, "(Barnes and Noble, 2020)", "Barnes and Noble"],
  [{ author: "Ash, Ann" }, "(Ash, 2020)", "Ash, Ann"],
  [{ author: "Ann Ash and Ben Birch" }, "(Ash & Birch, 2020)", "Ash, Ann; Birch, Ben"],
  [
    { author: "Marie Curie et Irène Joliot-Curie" },
    "(Curie & Joliot-Curie, 2020)",
    "Curie, Marie; Joliot-Curie, Irène",
  ],
  [{ author: "Curie, M., und Meitner, L." }, "(Curie & Meitner, 2020)", "Curie, M.; Meitner, L."],
  [{ author: "García Márquez, Gabriel José" }, "(García Márquez, 2020)", "García Márquez, Gabriel José"],
  [{ author: "Harbour Voices,; Ash, Ann" }, "(Harbour Voices & Ash, 2020)", "Harbour Voices; Ash, Ann"],
  [{ author: "" }, "(Tides, 2020)", ""],
  [{ year: "1999" }, "(Reed, 1999)", "Reed, Tom"],
  [{ year: "" }, "(Reed, n.d.)", "Reed, Tom"],
  [{ year: "in press" }, "(Reed, in press)", "Reed, Tom"],
])("a work that is corrected by %o is cited so", (typed, citation, authors) => {
  const work = {
    title: "Tides",
    author: [{ family: "Reed", given: "Tom" }],
    issued: { "date-parts": [[2020, 3]] },
  };
  const corrected = correctedWork(work, typed);
  expect(formatCitations([{ csljson: corrected }])).toBe(citation);
  expect(shownAuthors(corrected)).toBe(authors);
  // What stays as it is shown stays what it is.
  expect(correctedWork(corrected, { author: authors })).toEqual(corrected);
});
