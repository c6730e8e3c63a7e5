// What a window and a spellchecker say to each other, be that in a worker or in the shell around the page.
import type { WordRange } from "./words";

export type CheckedText = { readonly id: string; readonly t: string };

type CheckerRequests = {
  /** A window that has a checker of its own names the account, whose learned words then count. */
  ":spellcheck/set-dict": { readonly locale: string; readonly "account-id"?: string };
  ":spellcheck/dicts": Record<never, never>;
  ":spellcheck/add-dict": { readonly locale: string };
  ":spellcheck": { readonly "batch-id": string; readonly paragraphs: readonly CheckedText[] };
  /** The whole payload comes back with the suggestions. */
  ":spellcheck/correct": { readonly word: string; readonly "inside-sentence?"?: boolean };
  ":spellcheck/learn": { readonly word: string };
};

export type CheckerRequest = {
  [Topic in keyof CheckerRequests]: readonly [Topic, CheckerRequests[Topic]];
}[keyof CheckerRequests];

export type Verdict = {
  readonly id: string;
  readonly ranges: readonly WordRange[];
  readonly "other-language?": boolean;
};

export type CheckerAnswers = {
  /** Without a dictionary there is no locale, and there are no verdicts. */
  ":spellcheck/result": {
    readonly "batch-id": string;
    readonly locale: string | null;
    readonly misspellings: readonly Verdict[];
  };
  ":spellcheck/show": { readonly word: string; readonly suggestions: readonly string[] };
  ":spellcheck/learned": { readonly word: string };
  ":spellcheck/dicts": { readonly dicts: readonly string[] };
  ":spellcheck/add-dict-success": { readonly dicts: readonly string[]; readonly locale: string };
  ":spellcheck/add-dict-error": { readonly message: string };
  /** Nothing can be checked until a dictionary is set again. */
  ":spellcheck/failed": { readonly message: string };
};

export type CheckerAnswer = {
  [Id in keyof CheckerAnswers]: readonly [Id, CheckerAnswers[Id]];
}[keyof CheckerAnswers];
