import type { BackReference } from "@client/analyzer/messages";
import { event } from "@client/core/loop/events";
import { textSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { useQuery } from "@client/core/views/view";
import type { Notice } from "@client/ui/overlays/notice-events";
import { type Dict, getIn, isUuid, type Keyword, lookup, type Path, type ValueSet } from "@model/data";
import { type Alike, alikeInText } from "@model/document/citations/citations";
import { type NoteCategory, sortedCategories } from "@model/document/note-categories";
import { type Document, orderParagraphs, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

/** A note, or the list of footnotes. */
export type ShownId = ParagraphId | ":footnote";

/** The panel beside the script, or the one of research mode. */
export type NoteLocation = ":left-sidebar" | ":research";

type NotesState = {
  /** The notes that were opened in each place, the oldest first, and which of them is shown. */
  readonly "nav-history"?: Dict<NoteLocation, readonly ParagraphId[]>;
  readonly "nav-cursor"?: Dict<NoteLocation, number>;
  /** The paragraph at the top of each note as it was left, unless that was the beginning. */
  readonly places?: Dict<ParagraphId, ParagraphId | null>;
  /** The imports that the service hasn't begun yet, each with the name to show. */
  readonly "sources-importing"?: readonly { readonly id: ParagraphId; readonly name: string }[];
  readonly "orphan-ids"?: readonly ParagraphId[];
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly notes?: NotesState;
    readonly "research-mode"?: { readonly "open?"?: boolean; readonly "note-id"?: ParagraphId | null } | null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":notes/selected": () => ShownId | null | undefined;
    ":notes/history": (location: NoteLocation) => readonly ParagraphId[] | undefined;
    ":notes/importing": () => NotesState["sources-importing"];
    ":notes/brief-id": () => ParagraphId | undefined;
    ":notes/readme-id": () => ParagraphId | null | undefined;
    /** Those that a note of the open script can be given, the oldest first. */
    ":notes/categories": () => readonly NoteCategory[];
    /** With those of the season outline, whose notes every episode shows. */
    ":notes/shown-categories": () => readonly NoteCategory[];
    ":notes/collapsed-groups": () => readonly string[];
    /** The prompts whose answers stand in the note. */
    ":notes/prompts-done": (id: ParagraphId) => ValueSet<unknown> | undefined;
    ":notes.refs/all": () => Dict<ParagraphId, ValueSet<BackReference>> | undefined;
    ":notes.refs/ref": (id: ParagraphId) => ValueSet<BackReference> | undefined;
    ":notes/footnote-order": () => readonly ParagraphId[] | undefined;
    /** Those with words of their own, in the order of their numbers. Citations have none. */
    ":notes/numbered-footnotes": () => readonly ParagraphId[];
    ":footnotes/ids": () => readonly ParagraphId[] | undefined;
    ":footnotes/orphan-ids": () => NotesState["orphan-ids"];
    /** The works that the text has to tell apart. */
    ":references/alike": () => Alike;
    ":research-mode/note-id": () => ParagraphId | null | undefined;
    /** The materials that lie open beside the research note, as the account keeps them for the edited draft. */
    ":research-mode/note-ids": () => readonly ParagraphId[];
  }
}

pathQueries({
  ":notes/selected": [":edit", ":ui", ":settings", ":notes/selected"],
  ":notes/history": (location) => [":edit", ":notes", ":nav-history", location],
  ":notes/importing": [":edit", ":notes", ":sources-importing"],
  ":notes/brief-id": [":edit", ":draft", ":info", ":brief-note-id"],
  ":notes/readme-id": [":document", ":settings", ":notes", ":readme-id"],
  ":notes/prompts-done": (id) => [":edit", ":analysis", ":notes", ":prompts", id],
  ":notes.refs/all": [":edit", ":analysis", ":notes/refs"],
  ":notes.refs/ref": (id) => [":edit", ":analysis", ":notes/refs", id],
  ":notes/footnote-order": [":edit", ":analysis", ":footnote-order"],
  ":footnotes/ids": [":document", ":footnotes"],
  ":footnotes/orphan-ids": [":edit", ":notes", ":orphan-ids"],
  ":research-mode/note-id": [":edit", ":research-mode", ":note-id"],
});

query(":notes/categories", () => ({
  inputs: [question(":scripts.notes/categories")],
  derive: sortedCategories,
  "check-equals?": true,
}));

query(":notes/shown-categories", () => ({
  inputs: [question(":scripts.notes/categories"), question(":bible.notes/categories")],
  derive: sortedCategories,
  "check-equals?": true,
}));

export const collapsedGroupsPath = (scriptId = ""): Path => [
  ":scripts",
  scriptId,
  ":notes",
  ":collapsed-groups",
];
export const materialsPath = (draftId = ""): Path => [":drafts", draftId, ":research-mode", ":note-ids"];

export function textsAt(settings: unknown, path: Path): readonly string[] {
  const stored = getIn(settings, path);
  return Array.isArray(stored) ? stored.filter((item) => typeof item === "string") : [];
}

query(":notes/numbered-footnotes", () => ({
  inputs: [question(":document"), question(":notes/footnote-order")],
  derive: (document: Document | undefined, order: readonly ParagraphId[] | undefined) =>
    orderParagraphs({ document }, null, order ?? []).flatMap((each) =>
      each["reference/kind"] ? [] : each.id,
    ),
  "check-equals?": true,
}));

query(":references/alike", () => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => alikeInText({ document }, document?.format?.citations?.style),
}));

query(":notes/collapsed-groups", () => ({
  inputs: [question(":settings"), question(":edited-script-id")],
  derive: (settings: unknown, id: string | undefined) => textsAt(settings, collapsedGroupsPath(id)),
  "check-equals?": true,
}));

query(":research-mode/note-ids", () => ({
  inputs: [question(":settings"), question(":edited-draft/id")],
  derive: (settings: unknown, id: string | undefined) => textsAt(settings, materialsPath(id)),
  "check-equals?": true,
}));

export function useTextSetting(setting: Keyword): string {
  const value = useQuery(":ui/setting-value", setting);
  return typeof value === "string" ? value : "";
}

export const selectedId = (state: State): ShownId | undefined =>
  textSetting(state, ":notes/selected") || undefined;

export function researchNoteId({ edit }: State): ParagraphId | undefined {
  const research = edit?.["research-mode"];
  return (research?.["open?"] && research["note-id"]) || undefined;
}

export function briefId(state: State): ParagraphId | undefined {
  const id = state.edit?.draft?.info?.["brief-note-id"];
  return isUuid(id) ? id : undefined;
}

/** Of the open draft, else of the season outline. */
export const knownParagraph = (state: State, id: ParagraphId | null | undefined): Paragraph | undefined =>
  paragraphById(state, id) ?? (id ? lookup(state.edit?.bible?.document?.paragraphs, id) : undefined);

/** Safe: each feature writes there what it has declared. */
export const editInfoOf = (state: State, id: ParagraphId) => lookup(state.edit?.paragraphs, id);

export const mayWrite = (state: State): boolean => Boolean(state.document) && !state.edit?.["readonly?"];

export const briefNotice = (message: string, more?: Notice) =>
  event(":notifications/show", { message, "disappear-after": 3000, ...more });
