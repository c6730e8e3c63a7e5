// Who wrote what changed. A text itself knows its writer only where changes were marked while it was typed.
import { type Dict, dict, keys, lookup, putAll, type ValueSet } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import type { ParagraphChanges } from "./diff-info";
import { summariseOperations } from "./summary";

type Writer = string | null | undefined;
type Written = Pick<ParagraphChanges, "inserted" | "edited" | "edited-fields">;

/** Those of each paragraph that only one account wrote in. */
class SoleWriters {
  readonly #byId = new Map<ParagraphId, Writer>();

  add({ inserted, edited, "edited-fields": fields }: Written, writerOf: (id: ParagraphId) => Writer) {
    for (const id of [...inserted, ...edited, ...keys(fields)]) {
      const writer = writerOf(id);
      this.#byId.set(id, !this.#byId.has(id) || this.#byId.get(id) === writer ? writer : null);
    }
  }

  known = (): Dict<ParagraphId, string> =>
    dict([...this.#byId].flatMap(([id, writer]) => (writer ? [[id, writer] as const] : [])));
}

type Change = {
  readonly ops: readonly DocumentOperation[];
  readonly "created-by"?: Writer;
  readonly others?: Dict<ParagraphId, string> | undefined;
};

/** In steps, between which other work can go on. */
export function* writersOfChanges(
  changes: readonly Change[],
): Generator<undefined, Dict<ParagraphId, string>> {
  const writers = new SoleWriters();
  for (const { ops, "created-by": writer, others } of changes) {
    writers.add(summariseOperations(ops), (id) => lookup(others, id) ?? writer);
    yield;
  }
  return writers.known();
}

type AnalysedSnapshot = {
  readonly analysis?: {
    readonly paragraphs: Written;
    readonly editors: ValueSet<string>;
    readonly writers?: Dict<ParagraphId, string>;
  };
};

/** Who alone wrote in each paragraph between the snapshots. */
export function writersBetween(snapshots: readonly AnalysedSnapshot[]): Dict<ParagraphId, string> {
  const found = new SoleWriters();
  for (const { analysis } of snapshots) {
    if (!analysis) continue;
    const { paragraphs, editors, writers } = analysis;
    const [only] = editors.size === 1 ? editors : [];
    found.add(paragraphs, (id) => only ?? lookup(writers, id));
  }
  return found.known();
}

/** The document with their names on all text of these paragraphs. */
export function withWriters(document: Document, snapshots: readonly AnalysedSnapshot[]): Document {
  const writers = writersBetween(snapshots);
  const named = [...keys(writers)].flatMap((id) => {
    const paragraph = lookup(document.paragraphs, id);
    if (!paragraph) return [];
    const fields = richTextKeys(paragraph).flatMap((key) => {
      const value = paragraph[key];
      const mark = { p: 0, l: value?.t.length ?? 0, m: { by: lookup(writers, id)! } };
      return value?.t ? [[key, applyTextChange(value, [mark])] as const] : [];
    });
    return [[id, { ...paragraph, ...Object.fromEntries(fields) }] as const];
  });
  return { ...document, paragraphs: putAll(document.paragraphs, named) };
}
