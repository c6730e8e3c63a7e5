// A branch copy that holds only a part of its draft.
import { dict, entries, filterIntoSet, getIn, lookup, setIn, setOf, type ValueSet } from "@model/data";
import { childIds, childOrderFields, documentOrders } from "@model/document/orders";
import { type Document, type HoldsDocument, orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { linkedParagraph, wholeSectionIds } from "@model/outline/outline";
import { linksOf, type Order } from "./places";

export type ExcerptConfig = {
  readonly "script?"?: boolean;
  readonly "outline?"?: boolean;
  readonly "keep-history?"?: boolean;
  /** The notes that are kept. They count only when some are excluded. */
  readonly "note-ids"?: ValueSet<ParagraphId>;
  readonly "excluded-notes"?: ValueSet<ParagraphId>;
  /** The one beat that the copy is about, and the paragraph with which its text begins. */
  readonly "focus-beat-id"?: ParagraphId | null;
  readonly "focus-paragraph-id"?: ParagraphId | null;
};

/** What a writer chooses for the content of a copy. */
export type ExcerptChoices = {
  readonly "script-content"?: ":all" | ":beat" | ":custom";
  readonly "visible-content"?: ValueSet<":script" | ":beats">;
  readonly "exclude-history?"?: boolean;
  readonly "note-inclusion"?: ":all" | ":custom" | ":none";
  readonly "excluded-notes"?: ValueSet<ParagraphId>;
  readonly "focus-beat-ids"?: ValueSet<ParagraphId>;
};

function keptNotes(state: HoldsDocument, choices: ExcerptChoices, beatId: ParagraphId | undefined): Order {
  const all = state.document?.notes ?? [];
  switch (choices["note-inclusion"] ?? ":all") {
    case ":all":
      return all;
    case ":none":
      return [];
    case ":custom":
      return all.filter((id) =>
        beatId ? id === paragraphById(state, beatId)?.["note-id"] : !choices["excluded-notes"]?.has(id),
      );
  }
}

/** Null when the copy holds everything. */
export function branchExcerptConfig(state: HoldsDocument, choices: ExcerptChoices): ExcerptConfig | null {
  const [beatId] = choices["script-content"] === ":beat" ? (choices["focus-beat-ids"] ?? []) : [];
  const shows = (part: ":script" | ":beats") => choices["visible-content"]?.has(part) ?? true;
  const kept = setOf(keptNotes(state, choices, beatId));
  const config = {
    "script?": Boolean(beatId) || shows(":script"),
    "outline?": !beatId && shows(":beats"),
    "keep-history?": !choices["exclude-history?"],
    "note-ids": kept,
    "excluded-notes": setOf(state.document?.notes ?? []).without(kept),
    "focus-beat-id": beatId ?? null,
    "focus-paragraph-id": linkedParagraph(state, beatId)?.id ?? null,
  };
  const hasAllNotes = choices["note-inclusion"] !== ":none" && config["excluded-notes"].size === 0;
  return config["script?"] && config["outline?"] && config["keep-history?"] && hasAllNotes ? null : config;
}

/** The paragraphs that the excerpt is made for. */
function chosenIds(document: Document, config: ExcerptConfig): Order {
  const excluded = config["excluded-notes"] ?? setOf();
  const lacksNotes = excluded.size > 0;
  // The text of a source is a note that no list shows, so nobody can choose it by itself.
  const isChosen = (id: ParagraphId) => {
    const sourceId = lookup(document.paragraphs, id)?.["source-id"];
    return config["note-ids"]?.has(id) && !(sourceId && excluded.has(sourceId));
  };
  const notes = (document.notes ?? []).filter((id) => !lacksNotes || isChosen(id));
  const beatId = config["focus-beat-id"];
  if (beatId) {
    return [...wholeSectionIds({ document }, beatId), ...notes];
  }
  const lacksOutline = config["outline?"] === false;
  const isLeftOut = (list: unknown) =>
    list === ":notes" ||
    // Conversations with the assistant may quote whatever is left out.
    list === ":ai-sessions" ||
    (list === ":beats" && lacksOutline) ||
    (list === ":stash" && (lacksNotes || lacksOutline || config["script?"] === false));
  const lists = documentOrders.filter((path) => !isLeftOut(path.at(-1)));
  return [...lists.flatMap((path) => orderIds({ document }, path)), ...(document.cards ?? []), ...notes];
}

/** The chosen paragraphs with all that they own or link to, and no word of the rest. */
export function filterBranchDocument(document: Document, config: ExcerptConfig): Document {
  const kept = new Set(chosenIds(document, config));
  for (const id of kept) {
    const paragraph = lookup(document.paragraphs, id);
    const children = childOrderFields.flatMap((field) => childIds(paragraph, field) ?? []);
    for (const other of paragraph ? [...children, ...linksOf(paragraph)] : []) kept.add(other);
  }
  const isKept = (id: ParagraphId) => kept.has(id);
  let state: { readonly document: Document } = {
    document: {
      ...document,
      paragraphs: dict([...entries(document.paragraphs)].filter(([id]) => isKept(id))),
      ...(document.cards && { cards: filterIntoSet(document.cards, isKept) }),
    },
  };
  for (const path of documentOrders)
    if (getIn(state, path)) state = setIn(state, path, orderIds(state, path).filter(isKept));
  const { outline } = state.document;
  if (config["outline?"] !== false || !outline) return state.document;
  return { ...state.document, outline: { ...outline, beats: [], acts: [] } };
}
