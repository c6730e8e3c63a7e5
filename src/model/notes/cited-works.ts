// Each citation has its own copy of the work, so whatever changes in the work is written into all of them.
import { dict, equal, getIn, isRecord, keywordOf, values } from "@model/data";
import { textAt } from "@model/document/citations/citations";
import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import { emptyRichText, type Field, type ParagraphId } from "@model/document/rich-text";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { applyTextChange } from "@model/operations/text/text-change";
import type { Operations } from "@model/outline/beat-ops";
import { changeFields } from "@model/production/set-fields";
import { isSourceContent } from "./note-ops";

type Work = Readonly<Record<string, unknown>>;

/**
 * `changed` gives the work with this id as it is now, or nothing where it stays. Only what differs is written: a co-writer may
 * be correcting the rest.
 */
export function citedWorkOps(
  state: HoldsDocument,
  changed: (id: string, work: Work) => Work | false | undefined,
): Operations {
  const citing = [...values(state.document?.paragraphs)].filter(
    (each) => each.metadata || each["zotero-item"],
  );
  const operations = citing.flatMap((paragraph) =>
    ([":metadata", ":zotero-item"] as const).flatMap((holder): Operations => {
      const work = getIn(paragraph, [holder, ":csljson"]);
      const now = isRecord(work) && changed(textAt(work, ":id"), work);
      if (!now) return [];
      const names = Object.keys({ ...work, ...now }).filter(
        (name) => !equal(work[name] ?? null, now[name] ?? null),
      );
      const partsOf = (each: Work) =>
        dict<Field, unknown>(
          names.map((name) => [[holder, ":csljson", keywordOf(name)], each[name] ?? null]),
        );
      const fields = { "paragraph-id": paragraph.id, from: partsOf(work), to: partsOf(now) };
      return names.length > 0 ? [[":set-fields", fields]] : [];
    }),
  );
  return doneEverywhere(operations);
}

const sourceIdOf = (note: Paragraph | undefined): ParagraphId | null | undefined =>
  isSourceContent(note) ? note?.["source-id"] : note?.source && note.id;

/**
 * A source, its text and the citations of it have one name: the one that a writer gives it last. A work of the reference
 * manager keeps its own.
 */
export function sourceNameOps(state: HoldsDocument, operations: Operations): Operations {
  return operations.flatMap(([kind, params]): Operations => {
    if (kind !== ":change-content" || params.field !== ":title") return [];
    const note = paragraphById(state, params["paragraph-id"]);
    const id = sourceIdOf(note);
    const title = id && applyTextChange(note?.title ?? emptyRichText, params.change).t.trim();
    if (!title) return [];
    const isNamedSo = (paragraph: Paragraph) =>
      isSourceContent(paragraph) && textAt(paragraph.metadata, ":csljson", ":id") === id;
    const texts = [...values(state.document?.paragraphs)].filter((each) => each !== note && isNamedSo(each));
    return [
      ...citedWorkOps(state, (workId, work) => workId === id && { ...work, title }),
      ...doneEverywhere(texts.flatMap((each) => changeFields(each, { title: { t: title } }))),
    ];
  });
}
