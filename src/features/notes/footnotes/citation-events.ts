// A quotation's way: out of a source, from note to note, and into the text.

import { event, handle } from "@client/core/loop/events";
import { textSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { writableBeside } from "@client/editing/focus/focus-ops";
import { getIn } from "@model/data";
import { type OrderPath, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { locatorOf, sourceMetadata, webpageReference, zoteroReference } from "@model/notes/footnotes";
import {
  appendOps,
  copyBlock,
  emptyLine,
  insertBlockOps,
  isSourceContent,
  noteById,
  removeDeepOps,
} from "@model/notes/note-ops";
import { citationBlock, quotationText } from "@model/notes/quotations";
import { insertOp } from "@model/outline/beat-ops";
import { briefNotice, researchNoteId } from "../state";
import { libraryItem } from "../zotero/choices";

declare module "@client/core/loop/events" {
  interface Events {
    /** The citation that is being dragged; none when the drag ends. */
    ":citations/drag": { readonly "paragraph-id": ParagraphId | null };
    /** Into a paragraph of the document. */
    ":citations/drop": { readonly "paragraph-id": ParagraphId; readonly offset?: number };
    ":citations/remove": { readonly "paragraph-id": ParagraphId; readonly "order-path": OrderPath };
    /** Copies a citation, else the dragged one, into a note. */
    ":footnotes/copy-citation": {
      readonly "order-path": OrderPath;
      readonly "citation-id"?: ParagraphId;
      readonly "after-paragraph-id"?: ParagraphId;
      readonly "at-end?"?: boolean;
    };
    ":text-format-menu/extract-citation": null;
    /** Cites a source as a whole: at the caret, or also in a footnote. */
    ":sources/cite": { readonly "source-id": ParagraphId; readonly "footnote-id"?: ParagraphId };
  }
}

const DRAGGED = ":footnotes/drag-citation-id";

handle(":citations/drag", (_, { "paragraph-id": id }) => ({
  "dispatch-after": [event(":ui/set-value", { setting: DRAGGED, value: id })],
}));

/** The library is one account's, so a co-writer cites the copy that came with the source. */
export function referencesOf(state: State, citation: Paragraph): readonly Paragraph[] {
  const source = noteById(state, citation["source-content-id"]) ?? citation;
  const item = libraryItem(state["zotero/items"], source);
  const locator = locatorOf(citation.pages);
  if (item) return [zoteroReference(item, locator)];
  return getIn(source.metadata, [":csljson"]) ? [webpageReference(sourceMetadata(source), locator)] : [];
}

handle(":citations/drop", ({ state }, { "paragraph-id": id, offset }) => {
  const citation = paragraphById(state, textSetting(state, DRAGGED));
  const text = paragraphById(state, id)?.content?.t;
  if (!citation || text === undefined) return;
  const position = offset ?? text.length;
  const space = position > 0 && text[position - 1] !== " " ? " " : "";
  const quotation = {
    "cite-text": space + quotationText(state, citation.id),
    references: referencesOf(state, citation),
  };
  return {
    "dispatch-after": [
      event(":footnotes/insert", { ...quotation, "paragraph-id": id, position }),
      event(":citations/drag", { "paragraph-id": null }),
    ],
  };
});

handle(":sources/cite", ({ state }, { "source-id": id, "footnote-id": footnoteId }) => {
  const source = noteById(state, id);
  const references = source ? referencesOf(state, source) : [];
  return {
    "dispatch-after": [
      footnoteId
        ? event(":references/add", { "footnote-id": footnoteId, references })
        : event(":footnotes/insert", { references }),
    ],
  };
});

const flash = (message: string) => briefNotice(message, { "flash?": true, "disappear-after": 5000 });

handle(
  ":footnotes/copy-citation",
  ({ state, text }, { "order-path": path, "after-paragraph-id": after, ...request }) => {
    const sentId = request["citation-id"];
    const citation = paragraphById(state, sentId ?? textSetting(state, DRAGGED));
    const note = noteById(state, String(path[2]));
    if (!citation || !note) return;
    const copy = copyBlock(state, [citation]);
    const isAtEnd = !after || after === orderIds(state, path).at(-1);
    return {
      "document-ops": isAtEnd ? appendOps(state, note.id, copy) : insertBlockOps(path, after, copy),
      "dispatch-after": [event(":citations/drag", { "paragraph-id": null })],
      // Whoever drags one sees where it lands.
      dispatch: sentId ? [flash(text("citation/sent", "Sent to main note"))] : [],
    };
  },
);

handle(":citations/remove", ({ state }, { "paragraph-id": id, "order-path": path }) => {
  if (!orderIds(state, path).includes(id)) return;
  // There must always be a paragraph to type in.
  const hasOther = writableBeside(state, path, id, ":up") ?? writableBeside(state, path, id, ":down");
  return {
    "dispatch-first": [event(":selection/clear")],
    "document-ops": [
      ...(hasOther ? [] : [insertOp(path, id, [emptyLine()])]),
      ...removeDeepOps(state, path, [id]),
    ],
  };
});

handle(":text-format-menu/extract-citation", ({ state, text }) => {
  const { "container-id": containerId, "selected-paragraphs": parts } = state.edit?.tfm ?? {};
  const container = noteById(state, containerId);
  const selected = parts?.filter((part) => part.content?.t.trim() || part.kind === ":citation") ?? [];
  if (!container || selected.length === 0) return;
  const isSource = isSourceContent(container);
  const mainId = noteById(state, researchNoteId(state))?.id;
  const targets = new Set([isSource ? noteById(state, container["source-id"])?.id : undefined, mainId]);
  const operations = [...targets].flatMap((id) =>
    id && id !== container.id
      ? appendOps(state, id, isSource ? citationBlock(container, [selected]) : copyBlock(state, selected))
      : [],
  );
  if (operations.length === 0) return;
  const message = mainId
    ? text("citation/sent", "Sent to main note")
    : text("citation/extracted", "Citation extracted");
  return {
    "document-ops": operations,
    dispatch: [event(":text-format-menu/close"), flash(message)],
  };
});
