// An answer reaches its note paragraph by paragraph. What stands there is never touched again, so the writer may
// type in it meanwhile.
import type { Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type HoldsDocument, orderIds, type Paragraph } from "@model/document/paragraph";
import { type Marks, normaliseRichText, type ParagraphId } from "@model/document/rich-text";
import { markdownToParagraphs } from "@model/files/markdown-reader";
import { appendOps, removeUnchangedOps } from "@model/notes/note-ops";
import { insertOp, type Operations } from "@model/outline/beat-ops";
import { ModelFailure } from "@service/ai/model";
import { type Author, mayWriteIn, write } from "@service/notes/writing";

const PAUSE_MS = 500;

const proseKinds: ReadonlySet<Keyword> = new Set([
  ":heading-1",
  ":heading-2",
  ":heading-3",
  ":heading-4",
  ":list",
  ":list-numbered",
  ":quote",
]);

const plainMarks = ({ b, i, s, link }: Marks): Marks => ({
  ...(b && { b }),
  ...(i && { i }),
  ...(s && { s }),
  ...(/^https?:\/\//i.test(link ?? "") && { link }),
});

/** Of a line of Markdown only its words, their styles and links to the web are kept. */
export const proseOf = (line: string): Paragraph[] =>
  markdownToParagraphs(line, ":general").flatMap(({ kind, content }) => {
    if (!content?.t.trim()) return [];
    const ranges = (content.ms ?? []).map((range) => ({ ...range, marks: plainMarks(range.marks) }));
    return [
      newParagraph(proseKinds.has(kind) ? kind : ":general", {
        content: normaliseRichText(content.t, ranges),
      }),
    ];
  });

type Answering = {
  readonly read: (line: string) => readonly Paragraph[];
  /** Stands above the answer, once there is one. */
  readonly lead?: readonly Paragraph[];
};

export function answerWriter(author: Author, noteId: ParagraphId, { read, lead = [] }: Answering) {
  const path = childOrder(noteId);
  const written: Paragraph[] = [];
  let linesDone = 0;
  let lastId: ParagraphId | undefined;
  let wroteAt = 0;
  let heard = "";

  function add(lines: readonly string[]): void {
    const answered = lines.slice(linesDone).flatMap(read);
    linesDone = lines.length;
    if (answered.length === 0) return;
    const paragraphs = lastId ? answered : [...lead, ...answered];
    if (!mayWriteIn(author, noteId)) throw new ModelFailure("cancelled");
    write(author, (state) =>
      lastId && orderIds(state, path).includes(lastId)
        ? [insertOp(path, lastId, paragraphs)]
        : appendOps(state, noteId, { paragraphs }),
    );
    written.push(...paragraphs);
    lastId = paragraphs.at(-1)?.id;
    wroteAt = Date.now();
  }

  return {
    onText(soFar: string): void {
      heard = soFar;
      if (Date.now() - wroteAt >= PAUSE_MS) add(soFar.split("\n").slice(0, -1));
    },
    finish(answer: string): void {
      add(answer.split("\n"));
      if (!lastId) throw new ModelFailure("unusable");
    },
    /** Keeps what has come, and says below it why there is no more. */
    breakOff(reason: string): void {
      const lines = heard.split("\n");
      add(lines);
      if (lastId) add([...lines, reason]);
    },
    /** Takes back what it has written, except for what the writer has changed in it. */
    removalOps: (state: HoldsDocument): Operations => removeUnchangedOps(state, noteId, written),
  };
}
