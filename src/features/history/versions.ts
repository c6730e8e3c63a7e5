import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { openingEvents } from "@client/editing/focus/holders";
import { orderHolding } from "@client/editing/focus/text-place";
import { dictById } from "@model/data";
import { withHiddenMarks } from "@model/diff/hidden-marks";
import { fieldTextOps } from "@model/diff/reset";
import { textDiffOps } from "@model/diff/text-diff";
import { type DraftId, type Paragraph, paragraphById } from "@model/document/paragraph";
import { allRichTextKeys, richTextKeys } from "@model/document/paragraph-parts";
import { footnoteIds } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId, type RichText } from "@model/document/rich-text";
import { footnoteWithIdOps } from "@model/notes/footnotes";
import { applyDocumentOperation } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";

type HistoryChange = {
  readonly id: number;
  readonly "created-by": string | null;
  readonly "inserted-at": Date;
  readonly ops: readonly DocumentOperation[];
};

type History = {
  /** Oldest first. */
  readonly changes?: readonly HistoryChange[];
  readonly "remote/loading?"?: boolean;
  readonly "remote/error"?: boolean;
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":history/paragraphs": (draftId: DraftId, id: ParagraphId) => History | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** With the version also its other texts, such as those of a dual dialogue. */
    ":history/recover-content": {
      readonly "paragraph-id": ParagraphId;
      readonly content: RichText;
      readonly version?: Paragraph;
    };
    ":history/failed": { readonly "paragraph-id": ParagraphId; readonly error: unknown };
  }
}

export const historyRequest = (draftId: DraftId, id: ParagraphId) => ({
  remote: question(":history/paragraphs", draftId, id),
  path: [":history/paragraphs", draftId, id],
  "max-age": 60_000,
});

query(":history/paragraphs", historyRequest);

function applied(paragraph: Paragraph, operation: DocumentOperation): Paragraph {
  const [kind, params] = operation;
  if (kind === ":insert-paragraphs-after") return params.paragraphs[0] ?? paragraph;
  const state = { document: { paragraphs: dictById([paragraph]), "paragraph-order": [paragraph.id] } };
  return paragraphById(applyDocumentOperation(state, operation), paragraph.id) ?? paragraph;
}

/** A dual dialogue has four texts, nearly all else one. */
export const shownTexts = (paragraph: Paragraph) =>
  allRichTextKeys.filter((key) => richTextKeys(paragraph).includes(key));

export type Version = { readonly change: HistoryChange; readonly paragraph: Paragraph };

/** The paragraph after each change, newest first. Throws when a change doesn't fit. */
export function versionsOf(id: ParagraphId, changes: readonly HistoryChange[]): readonly Version[] {
  let paragraph: Paragraph = { id, kind: ":general" };
  return changes
    .filter(({ ops }) => ops.length > 0)
    .map((change) => {
      paragraph = change.ops.reduce(applied, paragraph);
      return { change, paragraph };
    })
    .reverse();
}

/** Gives a paragraph another wording, leaving alone what the two have in common. */
export function rewordingOps(
  { id, content = emptyRichText }: Paragraph,
  wanted: RichText = emptyRichText,
): readonly DocumentOperation[] {
  const change = textDiffOps(content, wanted);
  return change ? [[":change-content", { "paragraph-id": id, change }]] : [];
}

/** The wording with the tags and comments that the present text has on the same words. */
export const keepingMarks = (
  wording: RichText = emptyRichText,
  present: RichText = emptyRichText,
): RichText => withHiddenMarks({ t: present.t }, wording, present);

/** An earlier wording may lead to footnotes that were deleted. They come back empty, for the writer to see and fill. */
export const lostFootnoteOps = (
  state: State,
  content: RichText = emptyRichText,
): readonly DocumentOperation[] =>
  footnoteIds([{ content }])
    .filter((id) => !paragraphById(state, id))
    .flatMap((id) => footnoteWithIdOps(id, [], emptyRichText));

handle(":history/recover-content", ({ state }, { "paragraph-id": id, content, version }) => {
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  const order = orderHolding(state, id);
  const texts = version?.kind === paragraph.kind ? richTextKeys(version) : [];
  const wanted = Object.fromEntries(texts.map((key) => [key, keepingMarks(version?.[key], paragraph[key])]));
  return {
    "document-ops": [
      ...lostFootnoteOps(state, content),
      ...fieldTextOps(paragraph, {
        ...paragraph,
        ...wanted,
        content: keepingMarks(content, paragraph.content),
      }),
    ],
    "dispatch-after": [
      ...(order ? openingEvents(state, order, id) : []),
      event(":focus/set", { "paragraph-id": id, "order-path": order, offset: ":end" }),
    ],
  };
});

handle(":history/failed", ({ state }, { "paragraph-id": id, error }) => ({
  "error-tracker": { "error-obj": error, "paragraph-id": id, "draft-id": state.edit?.draft?.id },
}));
