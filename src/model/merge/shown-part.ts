// A copy that hides a part holds it all the same: without it the merge would take it out of the main draft.
import { dict, entries, filterIntoSet, indexOfId, lookup, setOf } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { OutlineExportForm } from "@model/files/export-form";
import { isBeat } from "@model/outline/cards";
import { beatAndInboxOrder } from "@model/outline/outline";
import type { ContainerType } from "@model/search/containers";
import type { ExcerptConfig } from "./excerpt";

type Parts = ExcerptConfig | null | undefined;

export const hidesScript = (parts: Parts): boolean => parts?.["script?"] === false;
/** A copy about one beat shows that one's card. */
export const hidesOutline = (parts: Parts): boolean =>
  parts?.["outline?"] === false && !parts["focus-beat-id"];

const ofScript: readonly ContainerType[] = [":main-doc", ":alternates", ":footnotes"];

/** Whether a search leaves such places out. */
export const isUnsearched = (parts: Parts, type: ContainerType): boolean =>
  (hidesScript(parts) && ofScript.includes(type)) || (hidesOutline(parts) && type === ":board");

/** Whether the copy hides a paragraph of the text or a beat. */
export const isHidden = (document: Document, parts: Parts, id: ParagraphId): boolean =>
  (hidesOutline(parts) && isBeat(lookup(document.paragraphs, id))) ||
  (hidesScript(parts) && indexOfId(document["paragraph-order"], id) >= 0);

/** What goes into a file. An outline and comments name pages (`hasPages`), which those of the whole text are. */
export function shownPart(document: Document, parts: Parts, hasPages = false): Document {
  if (hidesOutline(parts)) {
    const beats = new Set(beatAndInboxOrder({ document }));
    return {
      ...document,
      paragraphs: dict([...entries(document.paragraphs)].filter(([id]) => !beats.has(id))),
      ...(document.cards && { cards: filterIntoSet(document.cards, (id) => !beats.has(id)) }),
      outline: { ...document.outline, beats: [], acts: [] },
    };
  }
  if (!hidesScript(parts) || hasPages) return document;
  const outline = { ...document.outline, beats: beatAndInboxOrder({ document }) };
  return { ...document, "paragraph-order": [], footnotes: [], outline };
}

/** The scenes of a hidden script aren't listed. */
export const shownOutlineForm = (form: OutlineExportForm, parts: Parts): OutlineExportForm =>
  hidesScript(parts) ? { ...form, hidden: (form.hidden ?? setOf()).add(":scenes") } : form;
