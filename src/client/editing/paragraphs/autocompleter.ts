import { command } from "@client/core/loop/commands";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { paragraphCharacterName } from "@client/core/state/accessors";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal, lookup, setOf, type ValueSet } from "@model/data";
import { caseLanguage } from "@model/document/case-language";
import { type Autocompleter, writtenRest } from "@model/document/keys/autocompleter";
import { completions, type HoldsCompletions } from "@model/document/keys/completions";
import { nameKey, nameKeys } from "@model/document/letter-case";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";

declare module "@client/core/state/account" {
  interface AccountSettings {
    readonly "completion-exclusions"?: { readonly character?: ValueSet<string> };
  }
}

const listOf = (state: State, id: ParagraphId) => lookup(state.edit?.autocompleter, id);

const setList = (id: ParagraphId, list: Autocompleter): readonly PathOperation[] => [
  setAt([":edit", ":autocompleter", id], list),
];

/** Changes only the given fields of a paragraph's list. */
export const autocompleteStateOps = (id: ParagraphId, fields: Autocompleter): readonly PathOperation[] =>
  setKeysAt([":edit", ":autocompleter", id], fields);

export const closeCompletionsOps = (state: State, id: ParagraphId): readonly PathOperation[] =>
  listOf(state, id) ? [{ p: [":edit", ":autocompleter"], unset: id }] : [];

/** Offers what can be written behind this text of the paragraph, at which the caret may have just arrived. */
export function completionOps(
  state: State,
  paragraph: Paragraph,
  text: string,
  hasArrived = false,
): readonly PathOperation[] {
  if (state.edit?.["translation-mode"]?.["open?"]) return closeCompletionsOps(state, paragraph.id);
  const { suggestions, query: searched, offset } = completions(paragraph, text, state as HoldsCompletions);
  // Enter takes what is offered: after a space that would tear a name apart, and it can't finish a heading.
  const end = nameKey(searched);
  const isFitting = nameKey(text).endsWith(end) && (text !== "" || paragraph.kind !== ":scene");
  const query = text.slice(text.length - end.length);
  if (suggestions.length === 0 || !isFitting) return closeCompletionsOps(state, paragraph.id);
  const shown = listOf(state, paragraph.id);
  if (shown?.query === query && shown.offset === offset && equal(shown.suggestions, suggestions)) return [];
  const list = { suggestions, query, offset, "selected-index": 0 };
  return setList(paragraph.id, hasArrived ? { ...list, "arrived?": true } : list);
}

function isFinished(state: State, paragraph: Paragraph, text: string): boolean {
  const { suggestions, query } = completions(paragraph, text, state as HoldsCompletions);
  return suggestions.some((suggestion) => nameKey(suggestion) === nameKey(query));
}

handle(":autocompleter/show", ({ state }, { "paragraph-id": id }) => {
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  const text = paragraph.content?.t ?? "";
  // The caret has only come to the end of something finished: a list would cover the next lines.
  const list = listOf(state, id);
  if (!list && isFinished(state, paragraph, text)) return;
  const hasArrived = list ? list["arrived?"] : text !== "";
  return { "apply-ops": completionOps(state, paragraph, text, hasArrived) };
});

// The analysis follows the typing by a moment, and may have known only half of the name before.
handle(":autocompleter/refresh", ({ state }) => {
  const id = state.edit?.selection?.["focus-id"];
  if (!id || state.edit?.["readonly?"]) return;
  // A list must not spring up between the last letter of a new name and Enter.
  const list = listOf(state, id);
  if (list ? list["dismissed?"] : paragraphById(state, id)?.content?.t) return;
  return { "dispatch-after": [event(":autocompleter/show", { "paragraph-id": id })] };
});
afterChangesOf([[":edit", ":analysis", ":parts"]], event(":autocompleter/refresh"));

// A dismissed list stays, so that it doesn't come back before the text changes.
handle(":autocompleter/reset", ({ state }, { "paragraph-id": id, "dismiss?": isDismissed }) => {
  const list = listOf(state, id);
  return {
    "apply-ops":
      list && isDismissed ? autocompleteStateOps(id, { "dismissed?": true }) : closeCompletionsOps(state, id),
  };
});

handle(":autocompleter/move", ({ state }, { "paragraph-id": id, by }) => {
  const list = listOf(state, id);
  const count = list?.suggestions?.length;
  if (!list || !count) return;
  const index = ((list["selected-index"] ?? 0) + by + count) % count;
  return { "apply-ops": autocompleteStateOps(id, { "selected-index": index, "arrived?": false }) };
});

handle(":autocompleter/choose", ({ state }, { "paragraph-id": id, index }) => {
  const list = listOf(state, id);
  const rest = writtenRest({ ...list, "selected-index": index }, caseLanguage(state));
  if (rest === undefined) return;
  const selection = { offset: ":end", length: 0 } as const;
  return {
    "send-commands": [
      { "paragraph-id": id, command: command(":quill/focus", ":end") },
      { "paragraph-id": id, command: command(":quill/replace-text", { replacement: rest, selection }) },
    ],
    // After the edit that the command brings, which opens the list anew.
    dispatch: [event(":autocompleter/reset", { "paragraph-id": id, "dismiss?": true })],
  };
});

handle(":characters/toggle-autocomplete", ({ state }, { "paragraph-id": id }) => {
  const name = paragraphCharacterName(state, id);
  if (!name) return;
  const key = nameKey(name);
  const excluded = nameKeys(
    state["current-account"]?.settings?.["completion-exclusions"]?.character ?? setOf<string>(),
  );
  const names = excluded.has(key) ? excluded.delete(key) : excluded.add(key);
  return { dispatch: [event(":settings/set", { p: [":completion-exclusions", ":character"], v: names })] };
});
