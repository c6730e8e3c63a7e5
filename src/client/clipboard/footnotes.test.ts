import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { decode, dictById } from "@model/data";
import { footnoteCitation } from "@model/document/citations/citations";
import { marked } from "@model/document/fixtures/marked";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, orderParagraphs } from "@model/document/paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import { markdownToParagraphs } from "@model/files/markdown-reader";
import { documentOf } from "@model/files/test-script";
import { footnotesIn, footnotesPath } from "@model/notes/footnotes";
import { bodyOf, newNoteOps } from "@model/notes/note-ops";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { expect, test } from "vitest";
import "@client/editing/paragraphs/operation-events";
import "./copy";
import { FOOTNOTES_TYPE, footnoteContents, markdownFootnotes } from "./footnotes";
import "./paste";

const read = (text: string) => markdownFootnotes(markdownToParagraphs(text, ":general"));

test("footnotes of Markdown get their markers; what nothing refers to stays text", () => {
  const [text, other, first, second] = read(
    "One.[^1] **Two**.[^note]\n\n[^1]: See *Hale*.\n[^note]: B.\n[^3]: C.",
  );
  expect(text?.content).toEqual({
    t: "One.* Two.*",
    ms: [
      { start: 4, end: 5, marks: { footnote: first?.id } },
      { start: 6, end: 9, marks: { b: true } },
      { start: 10, end: 11, marks: { footnote: second?.id } },
    ],
  });
  expect([first?.kind, first?.content]).toEqual([
    ":footnote",
    { t: "See Hale.", ms: [{ start: 4, end: 8, marks: { i: true } }] },
  ]);
  expect([second?.content?.t, other?.content?.t]).toEqual(["B.", "[^3]: C."]);
});

test.each([
  ["copied text has footnotes of its own", false, false, 3],
  ["cut text keeps its footnotes, and a second paste has its own", true, false, 2],
  ["copied text that comes without formatting, too", false, true, 3],
  ["and so does cut text", true, true, 2],
])("%s", (_, isCut, isPlain, count) => {
  const note = newParagraph(":footnote", { content: { t: "See Hale." } });
  const marks = [{ start: 4, end: 5, marks: { footnote: note.id } }];
  const text = newParagraph(":general", { content: { t: "One.*", ms: marks } });
  const end = newParagraph(":general", { content: { t: "End" } });
  const document = {
    paragraphs: dictById([text, end, note]),
    "paragraph-order": [text.id, end.id],
    footnotes: [note.id],
  };
  const topic = [":drafts", "draft"] as const;
  const state: State = { document, topic, "env-info": { app: "plumetta" } };
  const system = testSystem({ state });
  system.dispatch(
    event(":clipboard/copy-paragraphs", {
      paragraphs: [text],
      "cut?": isCut,
      ...(isCut && { "full-paragraph-id": text.id }),
    }),
  );
  const copied = isPlain
    ? { text: system.state.edit?.clipboard?.text }
    : { paragraphs: [text], topic, footnotes: footnotesIn(state, [text]) };
  const paste = event(":paste", { ...copied, "paragraph-id": end.id, "order-path": mainOrder });
  system.dispatch(paste);
  system.dispatch(paste);
  const markers = orderParagraphs(system.state, mainOrder).flatMap((each) => footnoteIds([each]));
  const footnotes = orderParagraphs(system.state, footnotesPath);
  expect(new Set(markers)).toEqual(new Set(footnotes.map(({ id }) => id)));
  expect(markers).toContain(note.id);
  expect(markers).toHaveLength(count);
  expect(footnotes.map(({ content }) => content?.t)).toEqual(Array(count).fill("See Hale."));
});

test("a note takes the citations of another document's text along", () => {
  const work = { type: "book", title: "Floods", author: [{ family: "Hale" }] };
  const reference = newParagraph(":reference", { metadata: { csljson: work } });
  const citation = newParagraph(":footnote", { "paragraph-order": [reference.id] });
  const text = newParagraph(":general", { content: marked("So.*", [3, 4, { footnote: citation.id }]) });
  const footnotes = footnotesIn({ document: documentOf([text, citation, reference]) }, [text]);

  const line = newParagraph(":general", { content: { t: "Mud" } });
  const { note, ops } = newNoteOps({ title: { t: "Silt" } }, [line]);
  const state = applyDocumentOperations({ document: documentOf([]) }, ops);
  const system = testSystem({
    state: { ...state, topic: [":drafts", "d"], "env-info": { app: "plumetta" } },
  });
  const place = { "paragraph-id": line.id, "order-path": childOrder(note.id) };
  system.dispatch(event(":paste", { ...place, paragraphs: [text], footnotes }));
  const [marker] = footnoteIds(bodyOf(system.state, note.id));
  expect(footnoteCitation(system.state, marker!, null)?.t).toBe("(Hale, n.d.)");
});

test.each([
  ["from a copy of the document has the footnotes of that copy", "copy", "See Hale, and Voss."],
  ["after a cut has what was written in its footnotes since", "draft", "See Hale."],
])("text that comes back %s", (_, from, expected) => {
  const note = newParagraph(":footnote", { content: { t: "See Hale." } });
  const rest = newParagraph(":general", { content: { t: "End" } });
  const document = { ...documentOf([rest]), footnotes: [note.id] };
  const state: State = {
    document: { ...document, paragraphs: dictById([rest, note]) },
    topic: [":drafts", "draft"],
    "env-info": { app: "plumetta" },
  };
  const text = newParagraph(":general", { content: marked("One.*", [4, 5, { footnote: note.id }]) });
  const other = { ...note, content: { t: "See Hale, and Voss." } };
  const topic = [":drafts", from] as const;
  const copied = footnoteContents({ document: documentOf([text, other]), topic }, [text]);
  const system = testSystem({ state });
  const place = { "paragraph-id": rest.id, "order-path": mainOrder };
  const footnotes = decode(copied[FOOTNOTES_TYPE]!);
  system.dispatch(event(":paste", { ...place, paragraphs: [text], topic, footnotes }));
  const markers = orderParagraphs(system.state, mainOrder).flatMap((each) => footnoteIds([each]));
  expect(orderParagraphs(system.state, null, markers).map(({ content }) => content?.t)).toEqual([expected]);
});
