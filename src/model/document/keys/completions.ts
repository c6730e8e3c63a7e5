import { type Keyword, keys, lookup, type ValueSet } from "@model/data";
import { distinctNames, nameKey, nameKeys } from "../letter-case";
import type { Paragraph } from "../paragraph";
import { characterParts, sceneParts } from "../paragraph-parts";
import type { ParagraphId } from "../rich-text";
import type { HoldsAnalysis } from "../screenplay/characters";
import { timesOfDay } from "../screenplay/scene-heading";

const characterExtensions = ["(V.O.)", "(O.S.)", "(O.C.)", "(CONT'D)"] as const;

const transitions = [
  "CUT TO:",
  "FADE IN:",
  "FADE OUT.",
  "FADE TO:",
  "DISSOLVE TO:",
  "BACK TO:",
  "MATCH CUT TO:",
  "JUMP CUT TO:",
  "HARD CUT TO:",
  "FADE TO BLACK.",
] as const;

/** Whether a text, with the sign that ends it, is a transition; one that isn't known stands in capitals. */
export const isTransition = (text: string): boolean =>
  /^[A-Z ]+ TO:$/.test(text) ||
  /^(smash|time|flash|quick) cut to:$/i.test(text) ||
  transitions.some((known) => known === text.toUpperCase());

const scenePrefixes = ["INT. ", "EXT. ", "INT./EXT. ", "I/E. "] as const;

/** What a field offers to complete: the query is the typed text, and begins at the offset. */
type Completions = {
  readonly suggestions: readonly string[];
  readonly query: string;
  readonly offset: number;
};

/**
 * Its small letters are those of the name again: "ß" would become "SS" and make another name of it. The small "i̇" of
 * a Turkish "İ" takes two signs, which would stay two in the script.
 */
const inCapitals = (name: string): string =>
  name.replace(/[^ß]+/g, (letters) => letters.toUpperCase()).normalize("NFC");

/** The candidates that begin with the typed text, so that the rest can be written behind it. */
function completionFilter(typed: string, candidates: readonly string[]): readonly string[] {
  const query = nameKey(typed);
  return candidates.filter((candidate) => nameKey(candidate).startsWith(query));
}

/** Whether a heading, a transition or one of these names begins so. */
export function isKnownBeginning(kind: Keyword, text: string, names: Iterable<string> = []): boolean {
  const known = { ":scene": scenePrefixes, ":transition": transitions, ":character": [...names] };
  return completionFilter(text, known[kind as keyof typeof known] ?? []).length > 0;
}

export type HoldsCompletions = HoldsAnalysis & {
  readonly edit?: {
    readonly analysis?: {
      /** The cues that the caret was in last, and the time before. */
      readonly "recent-cues"?: { readonly last?: ParagraphId | null; readonly butlast?: ParagraphId | null };
    } | null;
  } | null;
  readonly "current-account"?: {
    readonly settings?: {
      readonly "completion-exclusions"?: { readonly character?: ValueSet<string> };
    } | null;
  } | null;
};

const sorted = (names: Iterable<string>): string[] => [...names].sort((a, b) => a.localeCompare(b));

/** Names for a cue. Before anything is typed the one who spoke before the last comes first, then the scene's. */
function characterNameCandidates(
  paragraph: Paragraph,
  state: HoldsCompletions,
  typed: string,
): readonly string[] {
  const analysis = state.edit?.analysis;
  const all = [...(analysis?.parts?.["character/name"] ?? [])];
  const stored = state["current-account"]?.settings?.["completion-exclusions"]?.character;
  const excluded = stored && nameKeys(stored);
  const analysed = (id: ParagraphId | null | undefined) =>
    id ? lookup(analysis?.paragraphs, id) : undefined;
  const nameOf = (id: ParagraphId | null | undefined) => analysed(id)?.parts?.["character/name"];
  const ownName = nameOf(paragraph.id);

  let names = sorted(all);
  if (typed === "") {
    if (all.length === 1) return [];
    const sceneId = analysed(paragraph.id)?.["scene-id"];
    const inScene = new Set(
      sceneId ? (lookup(analysis?.outline, sceneId) ?? []).flatMap((id) => nameOf(id) ?? []) : [],
    );
    const cue = analysis?.["recent-cues"]?.butlast;
    const partner = sceneId && analysed(cue)?.["scene-id"] === sceneId ? nameOf(cue) : undefined;
    names = [...new Set([...(partner ? [partner] : []), ...sorted(inScene), ...names])];
  }
  const isOnlyHere = (name: string) => name === ownName && lookup(analysis?.characters, name)?.lines === 1;
  return completionFilter(typed.trim(), names)
    .filter((name) => name.trim() !== "" && !isOnlyHere(name) && !excluded?.has(nameKey(name)))
    .map(inCapitals);
}

type SceneHeadingPart =
  | readonly [part: ":ie", query: string, offset: 0]
  /** With the location when no part of it is named yet. */
  | readonly [part: ":time-of-day", query: string, offset: number, location: string | undefined]
  | readonly [part: ":location", query: string, offset: number]
  | readonly [part: ":none", query: "", offset: undefined];

/** The part of a scene heading that is being typed at its end. */
export function sceneHeadingCompletionPart(text: string): SceneHeadingPart {
  const parts = sceneParts(text);
  // A marker typed in full is done.
  const isMarker = completionFilter(text, scenePrefixes).some((prefix) => prefix.length > text.length);
  if (isMarker) return [":ie", text, 0];
  const time = parts["scene/time-of-day"].trimStart();
  const location = parts["scene/location"];
  if (time !== "" || text.trim().endsWith("-")) {
    const isWhole = parts["scene/sub-location"].trim() === "";
    return [":time-of-day", time, text.length - nameKey(time).length, isWhole ? location.trim() : undefined];
  }
  const marker = parts["scene/ie"];
  if (marker === "" && location === "") return [":none", "", undefined];
  const offset = marker.length + (/^\s*/.exec(text.slice(marker.length))?.[0].length ?? 0);
  return [":location", text.slice(offset), offset];
}

const upperCase = (names: Iterable<string>): string[] => sorted(names).map(inCapitals);

/** Enter takes the first, and must not make "SAME TIME" of "same". */
const typedFirst = (typed: string, suggestions: readonly string[]): readonly string[] =>
  suggestions.toSorted(
    (a, b) => Number(nameKey(b) === nameKey(typed)) - Number(nameKey(a) === nameKey(typed)),
  );

function sceneSuggestions(paragraph: Paragraph, text: string, state: HoldsCompletions): Completions {
  const [part, query, offset = 0, location] = sceneHeadingCompletionPart(text);
  const analysis = state.edit?.analysis;
  const found = (candidates: readonly string[]): Completions => ({
    suggestions: typedFirst(query, completionFilter(query, candidates)),
    query,
    offset,
  });
  switch (part) {
    case ":ie":
      return found(scenePrefixes);
    case ":location": {
      const { locations, parts } = analysis ?? {};
      // The heading that is being typed is in the analysis too.
      const isOnlyHere = (name: string) => {
        const ids = lookup(locations, name)?.["scene-ids"];
        return ids?.size === 1 && ids.has(paragraph.id);
      };
      // First the places that have a card. The spelling of the text holds.
      const names = [...(parts?.["scene/location"] ?? []), ...keys(locations)];
      return found(upperCase(distinctNames(names.filter((name) => !isOnlyHere(name)))));
    }
    case ":time-of-day": {
      const rooms = location ? (lookup(analysis?.parts?.["scene/sub-location"], location) ?? []) : [];
      const own = lookup(state.document?.format?.elements, ":scene" as Keyword)?.["times-of-day"];
      return found([...new Set([...upperCase(rooms), ...(own ?? timesOfDay)])]);
    }
    case ":none":
      return none;
  }
}

const none: Completions = { suggestions: [], query: "", offset: 0 };

/** What can complete the text of a field, by the paragraph's kind. */
export function completions(paragraph: Paragraph, text: string, state: HoldsCompletions): Completions {
  switch (paragraph.kind) {
    case ":character": {
      const { "character/name": name, "character/direction": direction } = characterParts(text.trim());
      if (direction === "")
        return { suggestions: characterNameCandidates(paragraph, state, name), query: name, offset: 0 };
      const suggestions = completionFilter(direction.trim(), characterExtensions);
      return { suggestions, query: direction, offset: name.length };
    }
    case ":transition":
      return { suggestions: completionFilter(text, transitions), query: text, offset: 0 };
    case ":scene":
      return sceneSuggestions(paragraph, text, state);
    default:
      return none;
  }
}
