// The library as the pickers offer it.
import { type Dict, getIn, lookup, remembered, values } from "@model/data";
import { textAt } from "@model/document/citations/citations";
import { shownTitle } from "@model/document/citations/wording";
import type { Paragraph } from "@model/document/paragraph";
import { shortCitation, sourceMetadata } from "@model/notes/footnotes";
import type { ZoteroItem } from "@model/notes/types";
import type { Choice } from "../parts";

type Library = Dict<string, ZoteroItem> | null | undefined;

/** Formatting ten thousand citations takes a moment, and most stay as they are. */
const choiceOf = remembered((item: ZoteroItem): Choice => {
  const subtext = shownTitle(textAt(item.csljson, ":title") || item.data.title || "").t;
  const label = shortCitation(item.csljson) ?? (subtext || item.key);
  return { id: item.key, label, subtext, words: `${label} ${subtext}` };
});

/** A work that has an attachment shows a file. */
export function workChoices(library: Library): readonly Choice[] {
  const items = [...values(library)];
  const parents = new Set(items.map(({ data }) => data["parent-item"]));
  return items
    .filter(({ data }) => !data["parent-item"])
    .map((item) =>
      parents.has(item.key) ? { ...choiceOf(item), "fuzzy/icon": ":phosphor/file" } : choiceOf(item),
    );
}

/** The work that a source is of, if the library has it. */
export const libraryItem = (library: Library, { "zotero-item": attachment }: Paragraph) =>
  lookup(library, textAt(attachment, ":data", ":parent-item") || textAt(attachment, ":key"));

/** The draft's own sources, but for those that the library offers. */
export const sourceChoices = (library: Library, sources: readonly Paragraph[]): readonly Choice[] =>
  sources
    .filter((source) => !libraryItem(library, source))
    .map((source) => {
      const subtext = source.title?.t ?? "";
      const label = shortCitation(getIn(sourceMetadata(source), [":csljson"])) ?? subtext;
      return {
        id: source.id,
        label,
        subtext,
        words: `${label} ${subtext}`,
        "fuzzy/icon": ":phosphor/file-text",
      };
    });

export const attachmentChoices = (library: Library): readonly Choice[] =>
  [...values(library)]
    .filter(({ data }) => data.contentType === "application/pdf")
    .map(({ key, data }) => {
      const parent = lookup(library, data["parent-item"] ?? "");
      const name = data.filename ?? data.title ?? key;
      return parent ? { ...choiceOf(parent), id: key } : { id: key, label: name, words: name };
    });
