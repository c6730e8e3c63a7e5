import {
  type Dict,
  equal,
  getIn,
  isMap,
  isTruthy,
  itemAfter,
  itemBefore,
  type Keyword,
  lookup,
  size,
  ValueSet,
  values,
} from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { hidesScript } from "@model/merge/shown-part";
import type { PathOperation } from "@model/operations/types";
import type { Topic } from "../routes/topics";
import { setAt } from "./set-at";
import type { State } from "./state";

const isFilled = (value: unknown): boolean =>
  Array.isArray(value)
    ? value.length > 0
    : value instanceof ValueSet
      ? value.size > 0
      : isMap(value) && size(value as object) > 0;

// Window and view settings

export const isDocumentFlavour = (state: State): boolean => state["env-info"]?.app === "plumetta";

/** Whether the open draft is a copy without its script. */
export const isScriptHidden = ({ edit }: State): boolean =>
  hidesScript(edit?.draft?.info?.["excerpt-config"]);

/** A season outline has only cards, and so has a copy without its script. */
export const hasScript = (state: State): boolean => !state.edit?.["bible?"] && !isScriptHidden(state);

export const isNarrowWindow = (state: State): boolean => Boolean(state["env-info"]?.window?.["narrow?"]);

/** With a caret there, a keyboard lies over the text, and the bars for writing take the place of the others. */
export const isHandheld = (state: State): boolean =>
  isNarrowWindow(state) && Boolean(state["env-info"]?.["touch?"]);

/** Width and height in pixels. */
export const windowDimensions = (state: State) => state["env-info"]?.window?.dimensions;

export const isChannelConnected = (state: State): boolean =>
  Boolean(state["env-info"]?.channel?.["connected?"]);
/** Unlike before the first connection. */
export const isLineLost = (state: State): boolean => state["env-info"]?.channel?.["connected?"] === false;

/** The room inside a panel; in a narrow window every panel fills the window. */
export const panelWidth = (state: State, { width }: { readonly width: number }): number =>
  (isNarrowWindow(state) ? (windowDimensions(state)?.[0] ?? width) : width) - 34;

/** The value of a view setting such as `":merge/mode"`; what it holds is up to the view. */
export const uiSetting = (state: State, key: Keyword | readonly unknown[]): unknown =>
  lookup(state.edit?.ui?.settings, key);
/** What is typed into a field that keeps its text there. */
export function textSetting(state: State, key: Keyword): string {
  const value = uiSetting(state, key);
  return typeof value === "string" ? value : "";
}

export const isUiToggled = (state: State, key: Keyword): boolean =>
  isTruthy(lookup(state.edit?.ui?.toggles, key));

// Selection and page window

export const selectionFocusId = (state: State) => state.edit?.selection?.["focus-id"];
export const selectionOrderPath = (state: State) => state.edit?.selection?.["order-path"];

export const isMultiParagraphSelection = (state: State): boolean =>
  Boolean(state.edit?.selection?.["macro?"]);

/** The selected text of the paragraph, once the selection stands and doesn't begin at its start. */
export function textSelectionRange(state: State, id: ParagraphId) {
  const { "paragraph-id": selectedId, offset, length } = state.edit?.tfm ?? {};
  if (selectedId !== id || state.edit?.selection?.["selecting?"]) return undefined;
  return offset && length ? { "offset-start": offset, "offset-end": offset + length } : undefined;
}

export const pageWindowTopParagraphId = (state: State) => state.edit?.["page/window"]?.["top-paragraph-id"];

// Analysis of the open document

export const analysisForParagraph = (state: State, id: ParagraphId) =>
  lookup(state.edit?.analysis?.paragraphs, id);
export const paragraphAnalysisField = (state: State, id: ParagraphId, field: Keyword): unknown =>
  getIn(state, [":edit", ":analysis", ":paragraphs", id, field]);
export const paragraphSceneId = (state: State, id: ParagraphId) =>
  analysisForParagraph(state, id)?.["scene-id"];
export const paragraphLines = (state: State, id: ParagraphId) => lookup(state.edit?.analysis?.lines, id);

/** The speaker whom a cue names. */
export const paragraphCharacterName = (state: State, id: ParagraphId) =>
  analysisForParagraph(state, id)?.parts?.["character/name"];

// Order of the document

export const sceneIds = (state: State): readonly ParagraphId[] =>
  orderParagraphs(state).flatMap(({ id, kind }) => (kind === ":scene" ? [id] : []));

/** The scene above; the last scene when the id is none of a scene. */
export const previousSceneId = (state: State, id: ParagraphId) => itemBefore(id, sceneIds(state));
export const nextSceneId = (state: State, id: ParagraphId) => itemAfter(id, sceneIds(state));

/** Whether the set or vector at the path holds the value. */
export function pathContains(state: State, value: unknown, path: readonly (string | number)[]): boolean {
  const collection = getIn(state, path);
  if (collection instanceof ValueSet) return collection.has(value);
  const members = Array.isArray(collection)
    ? collection
    : isMap(collection)
      ? values(collection as Dict<string, unknown>)
      : [];
  for (const each of members) if (equal(each, value)) return true;
  return false;
}

// Sending and stored work

export const isOutboxEmpty = (state: State): boolean =>
  !isFilled(state.outbox?.["in-flight"]) && !isFilled(state.outbox?.buffer);
export const outboxBaseId = (state: State) => state.outbox?.["base-id"];
export const isWipPersisted = (state: State): boolean => Boolean(state.edit?.wip?.["persisted?"]);

// Merging and comparing

export const isTrackingChanges = (state: State): boolean => Boolean(state.edit?.draft?.["tracking-base-id"]);
export const isScheduleMode = (state: State): boolean => Boolean(state.edit?.["schedule?"]);
/** Whether this draft is open with its text, which comes later than its screen. */
export const isTextThere = (state: State, topic: Topic | undefined): boolean =>
  Boolean(state.document) && equal(state.topic, topic);

/** Nothing on the desk, in a snapshot or in a review. */
export const openDraftId = ({ topic }: State) => (topic?.[0] === ":drafts" ? topic[1] : undefined);
export const isMergeTopic = (state: State): boolean => state.topic?.[0] === ":merge";
export const isMergePreviewActive = (state: State): boolean =>
  Boolean(state.edit?.merge?.preview?.["active?"]);
export const isMergeView = (state: State): boolean => isMergeTopic(state) && !isMergePreviewActive(state);
export const isDiffUnavailable = (state: State): boolean =>
  Boolean(state.edit?.diff?.["error?"] || state.edit?.diff?.["no-base-rev?"]);

// The series bible and notes

export const bibleDraftId = (state: State) => state.edit?.["bible-draft-id"] ?? undefined;
export const bibleDraft = (state: State) => state.edit?.bible ?? undefined;

const notesOf = (document: Document | undefined): readonly Paragraph[] =>
  (document?.notes ?? []).flatMap((id) => lookup(document?.paragraphs, id) ?? []);

/** The bible's notes, each under the title that the notes feature gives it with the card it hangs on. */
export function bibleNotes<Title>(
  state: State,
  titleOf: (note: Paragraph, card: Paragraph | undefined) => Title,
): readonly (Omit<Paragraph, "title"> & { readonly title: Title })[] {
  const document = bibleDraft(state)?.document;
  return notesOf(document).map((note) => {
    const cardId = note["card-id"];
    const card = cardId ? lookup(document?.paragraphs, cardId) : undefined;
    return { ...note, title: titleOf(note, card) };
  });
}

/** Whether a note of this title holds the writer's style for the assistant. */
export const isStyleTitle = (title: string): boolean => title.trim().toLowerCase() === "style";
export const styleGuideNote = (state: State): Paragraph | undefined =>
  notesOf(state.document).find((note) => isStyleTitle(note.title?.t ?? ""));

/** Remembers the last two character cues, so that completion can offer the other speaker first. */
export function recordCueHistory(
  state: State,
  { id }: { readonly id: ParagraphId },
): readonly PathOperation[] | undefined {
  const cues = [":edit", ":analysis", ":recent-cues"] as const;
  const last = state.edit?.analysis?.["recent-cues"]?.last;
  if (last === id) return undefined;
  return [setAt([...cues, ":last"], id), setAt([...cues, ":butlast"], last ?? null)];
}
