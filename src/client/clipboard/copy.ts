import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { editedScriptId } from "@client/core/records/script-records";
import { isProductionModeOpen } from "@client/core/state/production-modes";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { currentOrder, fieldFor, neighbourOf, writableBeside } from "@client/editing/focus/focus-ops";
import { deletionMarkOps } from "@client/editing/paragraphs/operation-events";
import { passingBeatOps } from "@client/editing/paragraphs/remove-events";
import { selectedParagraphsTrimmed, touchedParts } from "@client/richtext/selected-paragraphs";
import { caretAfterEdit } from "@client/selection/span";
import { uploadUrl } from "@client/ui/asset-url";
import { encode, lookup } from "@model/data";
import { speltParagraphs } from "@model/document/letter-case";
import { newParagraph } from "@model/document/new-paragraph";
import { withoutPageCuts } from "@model/document/page-cuts";
import { mainOrder, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { finishedText, withCitations, withNumbers } from "@model/files/finished-text";
import { FOOTNOTE_MARKER } from "@model/files/inline-writer";
import { documentToMarkdown, paragraphsToMarkdown } from "@model/files/markdown-writer";
import { wholeLines } from "./belongings";
import { checkedParagraphs } from "./checked-paragraphs";
import { type Copied, keepCopied } from "./copied";
import { footnoteContents } from "./footnotes";
import { paragraphsToHtml } from "./html-writer";
import { withQuotedWords } from "./quotations";

declare module "@client/core/loop/events" {
  interface Events {
    /** Forgets paragraphs that were cut and not pasted yet. */
    ":clipboard/reset-cut": null;
  }
}

export const OWN_TYPE = "application/kestrane";
/** The kind of the paragraph from which a piece of text was copied. */
export const KIND_TYPE = "kestrane/kind";

export type Contents = Readonly<Record<string, string>>;

declare module "@client/core/state/state" {
  interface EditState {
    /** What was last copied; a paste of the same text means these paragraphs. */
    readonly clipboard?: Partial<Copied> & {
      /** Another window has copied it. */
      readonly "elsewhere?"?: boolean;
      /** Another window has cut it: the lines that it came back as in this one. */
      readonly "back-as"?: readonly ParagraphId[];
      /** How many steps could be undone before. */
      readonly "after-steps"?: number;
    };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** By type. Browsers allow it only while they handle a click or a key. */
    readonly "write-clipboard"?: Contents | false;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":clipboard/cut?": () => boolean | undefined;
  }
}

const cutPath = [":edit", ":clipboard", ":cut?"] as const;
query(":clipboard/cut?", () => cutPath);

export const copiedParagraphs = (state: State): readonly Paragraph[] =>
  (selectedParagraphsTrimmed(state) ?? touchedParts(state).map(([paragraph]) => paragraph)).map((paragraph) =>
    withQuotedWords(state, paragraph),
  );

const imageFolder = (state: State) => uploadUrl(`/scripts/${editedScriptId(state)}`);

/** Sources are named in the text; other footnotes follow it under their numbers. */
const notesOf = (state: State, paragraphs: readonly Paragraph[]) =>
  finishedText(state, paragraphs).notes.filter(({ content }) => content?.t.trim());

function plainText(state: State, paragraphs: readonly Paragraph[]): string {
  const options = { document: state.document, "image-folder": imageFolder(state), "skip-references?": true };
  if (notesOf(state, paragraphs).length > 0) return documentToMarkdown(options, paragraphs);
  const text = paragraphsToMarkdown(options, withoutPageCuts(paragraphs));
  return `${text.replace(/^\n+/, "").replaceAll(FOOTNOTE_MARKER, "")}\n`;
}

function styledText(state: State, paragraphs: readonly Paragraph[]): string {
  const text = withNumbers({
    paragraphs: withCitations(state, speltParagraphs(state, withoutPageCuts(paragraphs))),
    notes: notesOf(state, paragraphs),
  });
  const notes = text.notes.map((content) => newParagraph(":general", { content }));
  return paragraphsToHtml([...text.paragraphs, ...notes], {
    imageFolder: imageFolder(state),
    citationStyle: state.document?.format?.citations?.style,
    elements: state.document?.format?.elements,
  });
}

/** Any page can read what is pasted there, so it holds no more than is taken from any page. */
const shownParagraphs = (state: State, paragraphs: readonly Paragraph[]) =>
  checkedParagraphs(state, paragraphs).map((each, index) => ({ ...each, id: paragraphs[index]!.id }));

export const clipboardContents = (state: State, paragraphs: readonly Paragraph[]): Contents => ({
  "text/plain": plainText(state, paragraphs),
  "text/html": styledText(state, paragraphs),
  [OWN_TYPE]: encode({ topic: state.topic ?? null, paragraphs: shownParagraphs(state, paragraphs) }),
  ...footnoteContents(state, paragraphs),
});

export function fillClipboard(copy: ClipboardEvent, contents: Contents): void {
  copy.preventDefault();
  copy.stopPropagation();
  for (const [type, data] of Object.entries(contents)) copy.clipboardData?.setData(type, data);
}

effect("write-clipboard", (contents, { platform: { window } }) => {
  const fill = (copy: ClipboardEvent) => fillClipboard(copy, contents);
  window.addEventListener("copy", fill, true);
  window.document.execCommand("copy");
  window.removeEventListener("copy", fill, true);
});

/** Also for who only reads what a link leads to. */
export const isCopyingDisabled = (state: State): boolean =>
  Boolean(lookup(state["review-info"], state.edit?.["review-id"] ?? "")?.info?.["watermark?"]);

function cutWhole(state: State, id: ParagraphId) {
  const paragraph = paragraphById(state, id);
  const above = neighbourOf(state, mainOrder, id, ":up");
  const below = neighbourOf(state, mainOrder, id, ":down");
  const [up, down] = [
    writableBeside(state, mainOrder, id, ":up"),
    writableBeside(state, mainOrder, id, ":down"),
  ];
  // Pasted again behind a picture, the line would stand elsewhere.
  const isBelow = down !== undefined && (down === below || !up);
  const next = isBelow ? down : up;
  if (!paragraph || !next) return undefined;
  const removal = { paragraphs: [paragraph], path: mainOrder, "after-paragraph-id": above?.id ?? null };
  return mergeEffects(
    {
      "document-ops": [...passingBeatOps([paragraph], below), [":remove-paragraphs-after", removal]],
      "apply-ops": deletionMarkOps(state, above?.id),
    },
    caretAfterEdit(state, mainOrder, next.id, {
      field: fieldFor(next, undefined, isBelow ? ":down" : ":up"),
      offset: isBelow ? 0 : ":end",
    }),
  );
}

handle(":clipboard/copy-paragraphs", ({ state }, payload = {}) => {
  const { paragraphs = copiedParagraphs(state), "full-paragraph-id": wholeId } = payload;
  if (paragraphs.length === 0 || isCopyingDisabled(state)) return;
  const cuts = Boolean(payload["cut?"]) && !isProductionModeOpen(state) && !state.edit?.["readonly?"];
  const copied: Copied = {
    "account-id": state["current-account"]?.id,
    topic: state.topic ?? null,
    text: plainText(state, paragraphs),
    paragraphs,
    "order-path": currentOrder(state),
    whole: wholeLines(state, paragraphs),
    translations: state.document?.translations,
    "cut?": cuts,
  };
  return mergeEffects(
    keepCopied(copied),
    {
      "apply-ops": [
        setAt([":edit", ":clipboard"], {
          ...copied,
          "after-steps": state.edit?.history?.undos?.length ?? 0,
        }),
      ],
      "write-clipboard": Boolean(payload["system-clipboard?"]) && clipboardContents(state, paragraphs),
    },
    !cuts
      ? undefined
      : wholeId
        ? cutWhole(state, wholeId)
        : { "dispatch-after": [event(":selection/delete", { direction: ":up" })] },
  );
});

handle(":clipboard/reset-cut", () => ({ "apply-ops": [setAt(cutPath, false)] }));
