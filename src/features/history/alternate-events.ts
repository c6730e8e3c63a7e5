import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { caretEffects, currentOrder, focusedId } from "@client/editing/focus/focus-ops";
import { alternatesOrder } from "@model/alternates/alternates";
import { fieldTextOps } from "@model/diff/reset";
import { retextKeepMarksOps } from "@model/diff/text-diff";
import { newParagraph } from "@model/document/new-paragraph";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { fieldTextLength } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { swapTextsOps, transferOps } from "@model/operations/making/transfer-ops";
import type { DocumentOperation } from "@model/operations/types";
import { keepingMarks, lostFootnoteOps, rewordingOps } from "./versions";

declare module "@client/core/loop/events" {
  interface Events {
    /** The text that makes way stays as an alternate. With `save-alt?` a session's result only becomes one. */
    ":alts/switch-into-document": {
      readonly "paragraph-id": ParagraphId;
      readonly "alt-id": ParagraphId;
      readonly "from-session?"?: boolean;
      readonly "save-alt?"?: boolean;
    };
    /** The same with the focused paragraph's next alternate. */
    ":alts/switch-next": null;
    ":alts/remove": {
      readonly "paragraph-id": ParagraphId;
      readonly "parent-id": ParagraphId;
      readonly "session-id"?: string | null;
    };
  }
}

/** Adds an alternate, or a session's result, after the paragraph's last. */
export function addingAlternate(
  parent: Paragraph,
  fields: Partial<Paragraph>,
): Extract<DocumentOperation, readonly [":insert-paragraphs-after", unknown]> {
  const sessionId = fields["session-id"];
  const alternate = newParagraph(parent.kind, {
    content: emptyRichText,
    ...fields,
    "alt?": true,
    "parent-id": parent.id,
  });
  const last = (sessionId ? parent["session-alts"] : parent.alts)?.at(-1) ?? null;
  return [
    ":insert-paragraphs-after",
    { path: alternatesOrder(parent.id, sessionId), "after-paragraph-id": last, paragraphs: [alternate] },
  ];
}

/**
 * An alternate of what was a dual dialogue may have lines. A paragraph with a single text can have none: once it was
 * deleted, it would not come back.
 */
function inOneLineOps(paragraph: Paragraph): readonly DocumentOperation[] {
  const { id, content = emptyRichText } = paragraph;
  if (richTextKeys(paragraph).length > 1 || !content.t.includes("\n")) return [];
  const change = retextKeepMarksOps(content, content.t.trim().replace(/(?<!\s)\s*\n\s*/g, " "));
  return [[":change-content", { "paragraph-id": id, change }]];
}

/** What is tagged stays so where the new wording has the same words. */
function keptMarksOps(old: Paragraph | undefined, paragraph: Paragraph): readonly DocumentOperation[] {
  const marked = richTextKeys(paragraph).map((key) => [key, keepingMarks(paragraph[key], old?.[key])]);
  return fieldTextOps(paragraph, { ...paragraph, ...Object.fromEntries(marked) });
}

/** Whoever switches goes on in the same place. A co-writer in one of the texts goes along with that. */
function switching(
  state: State,
  alternate: Paragraph,
  ids: readonly [parent: ParagraphId, ...others: ParagraphId[]],
  ops: readonly DocumentOperation[],
): Effects {
  const focus = focusedId(state);
  const switched = [...lostFootnoteOps(state, alternate.content), ...ops];
  const parent = paragraphById(applyDocumentOperations(state, switched), ids[0])!;
  const reworded = [...switched, ...inOneLineOps(parent)];
  const marking = keptMarksOps(
    paragraphById(state, ids[0]),
    paragraphById(applyDocumentOperations(state, reworded), ids[0])!,
  );
  const operations = [...reworded, ...marking];
  const after = applyDocumentOperations(state, operations);
  const offset = fieldTextLength(paragraphById(after, focus));
  return {
    "document-ops": operations,
    ...(focus && ids.includes(focus) && caretEffects(state, currentOrder(state), focus, { offset })),
  };
}

/** An alternate of a cue or a speech is a version of one of a dual dialogue's texts. */
function textOfVersion(parent: Paragraph, { kind, "right?": isRight }: Paragraph) {
  if (parent.kind !== ":dual" || kind === ":dual") return "content";
  const key = kind === ":character" ? "character" : "content";
  return isRight ? (`right-${key}` as const) : key;
}

/** A merge keeps a dual dialogue or a card as an alternate with all of its texts. */
function swapOps(parent: Paragraph, alternate: Paragraph): readonly DocumentOperation[] {
  const text = textOfVersion(parent, alternate);
  const others = alternate.kind === parent.kind ? richTextKeys(parent).filter((key) => alternate[key]) : [];
  return [...new Set([text, ...others])].flatMap((key) =>
    swapTextsOps(`:${key}`, parent, alternate, key === text ? ":content" : `:${key}`),
  );
}

/** The text goes into an alternate of its own, with whoever writes in it. */
function keepingOps(parent: Paragraph): readonly DocumentOperation[] {
  const adding = addingAlternate(parent, {});
  const place = { "paragraph-id": adding[1].paragraphs[0]!.id, p: 0 };
  return [adding, ...transferOps(":content", parent.content ?? emptyRichText, parent.id, place)];
}

handle(":alts/switch-into-document", ({ state, text }, payload) => {
  const [parent, alternate] = [
    paragraphById(state, payload["paragraph-id"]),
    paragraphById(state, payload["alt-id"]),
  ];
  if (!parent || !alternate) return;
  if (payload["save-alt?"])
    return {
      "document-ops": [addingAlternate(parent, { content: alternate.content })],
      dispatch: [
        event(":notifications/flash", { message: text("alts/created", "Alternate created"), emoji: "⧉" }),
      ],
    };
  if (!alternate["session-id"])
    return switching(state, alternate, [parent.id, alternate.id], swapOps(parent, alternate));
  // A session's result stays what it is, and the old wording is kept unless it is somewhere already.
  const others = [...(parent.alts ?? []), ...(parent["session-alts"] ?? [])];
  const isKept = others.some((id) => paragraphById(state, id)?.content?.t === parent.content?.t);
  const [left, keeping] = isKept ? [parent, []] : [{ ...parent, content: emptyRichText }, keepingOps(parent)];
  return switching(state, alternate, [parent.id], [...keeping, ...rewordingOps(left, alternate.content)]);
});

// The old wording goes to the end, so that the key walks through all of them and comes back.
handle(":alts/switch-next", ({ state }) => {
  const parent = paragraphById(state, focusedId(state));
  const [first, ...others] = parent?.alts ?? [];
  const alternate = paragraphById(state, first);
  if (!parent || !alternate) return;
  const path = alternatesOrder(parent.id);
  const toEnd: readonly DocumentOperation[] =
    others.length > 0
      ? [
          [
            ":paragraphs/move",
            { "paragraph-ids": [alternate.id], "from-path": path, "to-path": path, "to-id": others.at(-1) },
          ],
        ]
      : [];
  return switching(state, alternate, [parent.id], [...toEnd, ...swapOps(parent, alternate)]);
});

handle(
  ":alts/remove",
  ({ state }, { "paragraph-id": id, "parent-id": parentId, "session-id": sessionId }) => {
    const alternate = paragraphById(state, id);
    if (!alternate) return;
    return {
      "dispatch-after": [
        event(":remove-paragraphs-after", {
          path: alternatesOrder(parentId, sessionId),
          paragraphs: [alternate],
        }),
      ],
    };
  },
);
