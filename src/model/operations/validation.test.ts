import { dictById, put } from "@model/data";
import { type Document, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { applyDocumentOperations } from "./applying/document-operations";
import { documentFixOps, documentProblems } from "./validation";

const [a, b, beat] = [crypto.randomUUID(), crypto.randomUUID(), crypto.randomUUID()];
const line = (id: string, fields: object = {}) =>
  ({ id, kind: ":action", content: { t: "12345678" }, ...fields }) as Paragraph;
const script = (paragraphs: readonly Paragraph[], fields: Partial<Document> = {}) => ({
  document: {
    paragraphs: dictById(paragraphs),
    "paragraph-order": paragraphs.map(({ id }) => id),
    ...fields,
  },
});
const marked = (start: number, end: number) => ({
  content: { t: "12345678", ms: [{ start, end, marks: { b: true } }] },
});
const linked = [line(a, { "beat-id": beat }), line(b, { "beat-id": beat }), line(beat)];

test.each([
  [":empty-main-order", script([], { notes: [] }), undefined],
  [":nil-p-in-map", script([line(a)], { paragraphs: put(dictById([line(a)]), null as never, line(a)) }), [a]],
  [":nil-pids", script([line(a)], { "paragraph-order": [b, a] }), [a]],
  [":order-uuids", script([line("x"), line(a)]), [a]],
  [":duplicate-uuids", script([line(a), line(b), line(a), line(a)]), [a, b]],
  [":duplicate-beat-ids", script(linked), [a, b, beat]],
  [":nil-beat", script([line(a, { "beat-id": beat })]), [a]],
  [":nested-title", script([line(a, { title: { t: { t: "inner" } } })]), [a]],
  [":invalid-ranges", script([line(a), line(b, marked(0, 9))]), [a, b]],
  [":invalid-ranges", script([line(a, marked(-1, 4)), line(b)]), [a, b]],
  [
    ":nil-content",
    script([line(a, { kind: ":dual", character: { t: "" }, "right-content": { t: "" } })]),
    [a],
  ],
])("%s is found and repaired without losing text", (kind, state, order) => {
  expect(documentProblems(state).map(({ problem }) => problem)).toEqual([kind]);
  const repaired = applyDocumentOperations(state, documentFixOps(state));
  expect(documentProblems(repaired)).toEqual([]);
  if (!order) return;
  expect(orderIds(repaired)).toEqual(order);
  for (const id of order) expect(paragraphById(repaired, id)?.content?.t).toBe("12345678");
});

test("the last order comes first, and each order only once", () => {
  const state = script([], { outline: { beats: [a], locations: [b] } });
  expect(
    documentProblems(state).map((problem) => "order-path" in problem && problem["order-path"].at(-1)),
  ).toEqual([":locations", ":beats", ":paragraph-order"]);
});
