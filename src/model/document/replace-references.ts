import { type Dict, dict, entries, InvariantError, lookup } from "@model/data";
import type { Paragraph } from "./paragraph";
import { richTextKeys } from "./paragraph-parts";
import { type MarkRange, type Marks, normaliseRichText, type ParagraphId } from "./rich-text";

/** The new id of every copied paragraph by its old one. */
export type IdReplacements = Dict<ParagraphId, { readonly id: ParagraphId }>;

export type CopyOptions = { readonly "allow-missing-refs?"?: boolean };

/** The range with its link turned to the copy; nothing when a link to nowhere was all it carried. */
function replaceParagraphLinkMark(replacements: IdReplacements, range: MarkRange): MarkRange | undefined {
  const { "paragraph-link": link, ...others } = range.marks;
  if (!link) return range;
  const copy = lookup(replacements, link);
  if (copy) return { ...range, marks: { ...range.marks, "paragraph-link": copy.id } };
  return Object.keys(others).length > 0 ? { ...range, marks: others } : undefined;
}

/** The paragraph with the links of its content turned to the copies. */
function replaceParagraphLinks(
  paragraph: Paragraph,
  replacements: IdReplacements,
  { "allow-missing-refs?": allowsMissing }: CopyOptions = {},
): Paragraph {
  const { content } = paragraph;
  const links = (content?.ms ?? []).flatMap(({ marks }) =>
    marks["paragraph-link"] ? [marks["paragraph-link"]] : [],
  );
  if (!content || links.length === 0) return paragraph;
  const missing = links.filter((id) => !lookup(replacements, id));
  if (!allowsMissing && missing.length > 0)
    throw new InvariantError("Missing paragraph link replacements", {
      "paragraph-id": paragraph.id,
      "missing-paragraph-ids": missing,
    });
  const ranges = (content.ms ?? []).flatMap((range) => replaceParagraphLinkMark(replacements, range) ?? []);
  return { ...paragraph, content: normaliseRichText(content.t, ranges) };
}

function marksOfCopy(marks: Marks, replacements: IdReplacements): Marks {
  const { footnote, "container-ref": ref, comment: _thread, "production-tagging": _tag, ...kept } = marks;
  const copyOf = (id: ParagraphId | null | undefined) => (id ? lookup(replacements, id)?.id : undefined);
  const footnoteId = copyOf(footnote);
  const targetId = copyOf(ref?.["paragraph-id"]);
  const path = ref?.["order-path"]?.map((step) => copyOf(String(step)) ?? step);
  return {
    ...kept,
    ...(footnoteId && { footnote: footnoteId }),
    ...(targetId && {
      "container-ref": { ...ref, "paragraph-id": targetId, ...(path && { "order-path": path }) },
    }),
  };
}

/**
 * For a copy in another document: footnotes and references in its texts lead to their copies. Marks for what stays
 * behind, such as comments, go; their words stay.
 */
export function replaceMarkReferences<Item extends Paragraph>(
  paragraph: Item,
  replacements: IdReplacements,
): Item {
  const texts = richTextKeys(paragraph).flatMap((key) => {
    const text = paragraph[key];
    if (!text?.ms?.length) return [];
    const ranges = text.ms.map((range) => ({ ...range, marks: marksOfCopy(range.marks, replacements) }));
    return [[key, normaliseRichText(text.t, ranges)] as const];
  });
  return texts.length > 0 ? { ...paragraph, ...Object.fromEntries(texts) } : paragraph;
}

/** The copy with everything that names another paragraph turned to that one's copy. */
export function replaceParagraphReferences(
  paragraph: Paragraph,
  replacements: IdReplacements,
  options: CopyOptions = {},
): Paragraph {
  const { id } = paragraph;
  const isMissing = (old: ParagraphId | null | undefined): old is ParagraphId =>
    !!old && !lookup(replacements, old);
  const { "beat-id": beatId, "card-id": cardId, refs, "paragraph-order": order } = paragraph;
  const referenced = Array.from(entries(refs)).flatMap(([key, isReferenced]) =>
    isReferenced === true ? [key] : [],
  );

  if (!options["allow-missing-refs?"]) {
    const fail = (message: string, data: object) => {
      throw new InvariantError(message, { "paragraph-id": id, ...data });
    };
    if (isMissing(beatId)) fail("Missing beat replacement", { "beat-id": beatId });
    if (isMissing(cardId)) fail("Missing card replacement", { "card-id": cardId });
    const missingReferences = referenced.filter(isMissing);
    if (missingReferences.length > 0)
      fail("Missing paragraph reference replacements", { "missing-reference-ids": missingReferences });
    const missingChildren = (order ?? []).filter(isMissing);
    if (missingChildren.length > 0)
      fail("Missing paragraph order replacements", { "missing-paragraph-ids": missingChildren });
  }

  const copyOf = (old: ParagraphId): ParagraphId | undefined => lookup(replacements, old)?.id;
  const copiesOf = (ids: readonly ParagraphId[]) => ids.flatMap((old) => copyOf(old) ?? []);
  const copy: { -readonly [Key in keyof Paragraph]: Paragraph[Key] } = {
    ...replaceParagraphLinks(paragraph, replacements, options),
  };
  for (const key of SINGLE_REFERENCES) {
    const old = paragraph[key];
    if (old) copy[key] = copyOf(old) ?? null;
  }
  const contentId = paragraph.source?.["content-id"];
  if (contentId) copy.source = { ...paragraph.source, "content-id": copyOf(contentId) ?? null };
  if (order) copy["paragraph-order"] = copiesOf(order);
  const sources = paragraph["source-paragraph-ids"];
  if (sources) copy["source-paragraph-ids"] = copiesOf(sources);
  if (refs) copy.refs = dict(copiesOf(referenced).map((newId) => [newId, true] as const));
  return copy;
}

const SINGLE_REFERENCES = [
  "beat-id",
  "card-id",
  "note-id",
  "source-id",
  "source-content-id",
  "category-id",
] as const;
