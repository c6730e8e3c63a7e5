import { type CaseLanguage, hasOfferedWord } from "../case-language";
import { nameKey } from "../letter-case";

/** The list of completions below a field. */
export type Autocompleter = {
  readonly suggestions?: readonly string[];
  /** May exceed the list and starts again then. */
  readonly "selected-index"?: number;
  /** The typed text that is being completed, and where it begins in the field. */
  readonly query?: string;
  readonly offset?: number;
  readonly "dismissed?"?: boolean;
  /** The caret has only come to a text that was there. Until a letter or an arrow follows, Enter takes nothing. */
  readonly "arrived?"?: boolean;
  /** Offers the next longer suggestion when the first one is typed in full. */
  readonly "skip-exact-match?"?: boolean;
};

export const isAutocompleteVisible = (state: Autocompleter | null | undefined): boolean =>
  !!state && !state["dismissed?"] && (state.suggestions?.length ?? 0) > 0;

export function autocompleteSelectedSuggestion(state: Autocompleter | null | undefined): string | undefined {
  if (!state || !isAutocompleteVisible(state)) return undefined;
  const { suggestions = [], "selected-index": index = 0, query = "" } = state;
  const isExact = nameKey(suggestions[0] ?? "") === nameKey(query);
  if (state["skip-exact-match?"] && index === 0 && suggestions.length > 1 && isExact) return suggestions[1];
  return suggestions[((index % suggestions.length) + suggestions.length) % suggestions.length];
}

/** What the chosen suggestion adds to the typed text. */
export function autocompleteCompletionRest(state: Autocompleter | null | undefined): string | undefined {
  const chosen = autocompleteSelectedSuggestion(state);
  return chosen?.slice(nameKey(state?.query ?? "").length);
}

/** The same for the text itself: "ni" becomes "night", which the page shows in capitals, and never "niGHT". */
export function writtenRest(
  state: Autocompleter | null | undefined,
  language?: CaseLanguage,
): string | undefined {
  const [query = "", rest] = [state?.query, autocompleteCompletionRest(state)];
  if (!rest || !/\p{Ll}$/u.test(query)) return rest;
  const plain = rest.toLowerCase();
  return language && !hasOfferedWord(query + plain) ? rest.toLocaleLowerCase(language) : plain;
}
