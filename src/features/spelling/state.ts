import type { Events } from "@client/core/loop/events";
import { openDraftId } from "@client/core/state/accessors";
import type { AccountSettings } from "@client/core/state/account";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, lookup, type Path, type ValueSet } from "@model/data";
import { caseLanguage } from "@model/document/case-language";
import { upperCaseKinds } from "@model/document/document-format";
import { capitalsOf } from "@model/document/letter-case";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import { dictionaryFor } from "@model/spelling/dictionaries";
import type { CheckedText, CheckerAnswers } from "@model/spelling/messages";
import type { WordRange } from "@model/spelling/words";

export type Suggestions = Events[":spellcheck/suggest"] & { readonly suggestions: readonly string[] };

export type Misspelling = { readonly id: ParagraphId; readonly range: WordRange; readonly word: string };

export type Tour = {
  /** False while it is paused. */
  readonly "active?": boolean;
  readonly current?: Misspelling | null;
  /** Nothing until they have come. */
  readonly suggestions?: readonly string[] | null;
};

export type SpellcheckState = {
  /** The interface's language, which stands in for a choice, isn't that of the text. "false" once it is after all. */
  readonly "in-english?"?: boolean;
  /** What the draft is checked in; null while it isn't. */
  readonly locale?: string | null;
  /** The checker has been told the dictionary. */
  readonly "begun?"?: boolean;
  readonly queue?: ValueSet<ParagraphId>;
  /** The one batch whose result is awaited, with the texts as they were sent. */
  readonly current?: { readonly "batch-id": string; readonly paragraphs: readonly CheckedText[] } | null;
  /** Edited paragraphs that wait for a pause. */
  readonly edited?: ValueSet<ParagraphId>;
  readonly "edit-count"?: number;
  /** A word that gets its underline once the caret has left its end. */
  readonly unfinished?: { readonly id: ParagraphId; readonly end: number } | null;
  readonly misspellings?: Dict<ParagraphId, readonly WordRange[]> | null;
  /** The paragraphs of the text that were checked, and those of them that seem to be in another language. */
  readonly checked?: ValueSet<ParagraphId>;
  readonly foreign?: ValueSet<ParagraphId>;
  /** Long enough to tell, and of the dictionary's language. */
  readonly fitting?: ValueSet<ParagraphId>;
  readonly popover?: Suggestions | null;
  readonly tour?: Tour | null;
  /** The tour's word, by its paragraph. */
  readonly focused?: Dict<ParagraphId, WordRange> | null;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly spellcheck?: SpellcheckState;
  }
  interface State {
    /** What outlasts a draft. */
    readonly spelling?: {
      readonly dicts?: readonly string[];
      /** The checker doesn't work, and the browser's own check stands in. */
      readonly "failed?"?: boolean;
      readonly "told?"?: boolean;
    };
  }
}

declare module "@client/core/state/account" {
  interface AccountSettings {
    readonly spelling?: {
      readonly dict?: string | null;
      readonly "disabled?"?: boolean;
      /** The last text that was left out was in another language. */
      readonly "wrong-language?"?: boolean;
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events extends CheckerAnswers {}
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":spellcheck/dicts": () => readonly string[] | undefined;
    ":spellcheck/popover": () => Suggestions | null | undefined;
    ":spellcheck/tour": () => Tour | null | undefined;
    ":spellcheck/in-english?": () => boolean | undefined;
    ":spellcheck/dict": () => string;
    ":spellcheck/disabled?": () => boolean | undefined;
  }
}

const spellcheckPath = [":edit", ":spellcheck"] as const;

pathQueries({
  ":spellcheck/dicts": [":spelling", ":dicts"],
  ":spellcheck/popover": [...spellcheckPath, ":popover"],
  ":spellcheck/tour": [...spellcheckPath, ":tour"],
  ":spellcheck/in-english?": [...spellcheckPath, ":in-english?"],
  ":spellcheck/disabled?": [":current-account", ":settings", ":spelling", ":disabled?"],
});

const dictionaryOf = (
  settings: AccountSettings | undefined,
  info: State["env-info"],
  isInEnglish: boolean | undefined,
): string =>
  dictionaryFor(settings?.spelling?.dict, settings?.locale ?? info?.["browser-language"], isInEnglish);

query(":spellcheck/dict", () => ({
  inputs: [question(":settings"), question(":env-info"), question(":spellcheck/in-english?")],
  derive: dictionaryOf,
}));

const nothing: SpellcheckState = {};

export const spellcheckOf = (state: State): SpellcheckState => state.edit?.spellcheck ?? nothing;

export const spellcheckOps = (changes: SpellcheckState): readonly PathOperation[] =>
  setKeysAt(spellcheckPath, changes);

export const misspellingsIn = (state: State, id: ParagraphId): readonly WordRange[] =>
  lookup(spellcheckOf(state).misspellings, id) ?? [];

export const misspellingsOp = (id: ParagraphId, ranges: readonly WordRange[]): PathOperation =>
  ranges.length > 0
    ? setAt([...spellcheckPath, ":misspellings", id], ranges)
    : { p: [...spellcheckPath, ":misspellings"], unset: id };

/** What is checked of a paragraph: nothing of a character's cue, since a name is written as the writer likes. */
export function textOf(state: State, id: ParagraphId): string {
  const { kind, content } = paragraphById(state, id) ?? {};
  return kind === ":character" ? "" : (content?.t ?? "");
}

/** As the page shows it, in capitals: "london" is none that a dictionary knows. */
export function shownTextOf(state: State, id: ParagraphId): string {
  const text = textOf(state, id);
  const paragraph = paragraphById(state, id);
  const isUpper = text && upperCaseKinds.has(paragraph?.kind ?? ":general");
  const shown = isUpper ? capitalsOf(paragraph, caseLanguage(state)) : text;
  // "ß" becomes two letters, and what is found would lie beside the word.
  return shown.length === text.length ? shown : text;
}

export const chosenDictionary = (state: State): string =>
  dictionaryOf(
    state["current-account"]?.settings,
    state["env-info"],
    state.edit?.spellcheck?.["in-english?"],
  );

/** Of a draft that has turned out to be in another language: what it isn't checked in. */
export const wrongDictionaryPath = (state: State): Path => [
  ":drafts",
  openDraftId(state) ?? "",
  ":wrong-dictionary",
];

export const isInOtherLanguage = (state: State): boolean =>
  accountSetting(state, wrongDictionaryPath(state)) === chosenDictionary(state);

/** Only a draft that the writer may edit is checked. */
export function wantedLocale(state: State): string | null {
  const { topic, edit, document } = state;
  const isOff = state["current-account"]?.settings?.spelling?.["disabled?"] || isInOtherLanguage(state);
  const isWritable = topic?.[0] === ":drafts" && !edit?.["readonly?"] && !document?.schedule;
  return isWritable && !isOff ? chosenDictionary(state) : null;
}
