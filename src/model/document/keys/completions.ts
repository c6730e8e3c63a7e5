import { type Keyword, keys, lookup, type ValueSet } from "@model/data";
import { kindOrder } from "../analysis/analysis-readers";
import { distinctNames, nameKey, nameKeys } from "../letter-case";
import { type Paragraph, paragraphById } from "../paragraph";
import { characterParts, sceneParts } from "../paragraph-parts";
import type { ParagraphId } from "../rich-text";
import type { HoldsAnalysis } from "../screenplay/characters";
import { isTimeOfDay } from "../screenplay/scene-heading";
import { scriptLanguage } from "../script-language";
import { isForeignTransition, scriptWords, wordKey } from "../script-words";

const [scenePrefixes, transitions] = (["markers", "transitions"] as const).map((list) =>
  scriptWords.en[list].split("|"),
) as [string[], string[]];

/** Whether a text, with the sign that ends it, is a transition; one that isn't known stands in capitals. */
export const isTransition = (text: string): boolean =>
  /^[A-Z ]+ TO:$/.test(text) ||
  /^(smash|time|flash|quick) cut to:$/i.test(text) ||
  transitions.some((known) => known === text.toUpperCase()) ||
  isForeignTransition(text);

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
  // One that is never offered can still be typed in full, and Enter must not make a longer one of it.
  const isHidden = (name: string) => excluded?.has(nameKey(name)) && nameKey(name) !== nameKey(typed.trim());
  return completionFilter(typed.trim(), names)
    .filter((name) => name.trim() !== "" && !isOnlyHere(name) && !isHidden(name))
    .map(inCapitals);
}

type SceneHeadingPart =
  | readonly [part: ":ie", query: string, offset: 0]
  /** With the location when no part of it is named yet. */
  | readonly [part: ":time-of-day", query: string, offset: number, location: string | undefined]
  | readonly [part: ":location", query: string, offset: number]
  | readonly [part: ":none", query: "", offset: undefined];

/** The part of a scene heading that is being typed at its end. */
export function sceneHeadingCompletionPart(
  text: string,
  markers: readonly string[] = scenePrefixes,
): SceneHeadingPart {
  const parts = sceneParts(text);
  // A marker typed in full is done.
  const isMarker = completionFilter(text, markers).some((marker) => marker.length > text.length);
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

/** What the script has already comes first, then what its language has, and what English has comes last. */
function offered(
  state: HoldsCompletions,
  list: "markers" | "times" | "transitions" | "extensions",
  own: readonly string[] = [],
): readonly string[] {
  const others = [scriptWords[scriptLanguage(state)], scriptWords.en].flatMap((row) => row[list].split("|"));
  const known = new Map<string, string>();
  for (const words of [...own, ...others]) if (!known.has(wordKey(words))) known.set(wordKey(words), words);
  return [...known.values()].filter(Boolean);
}

/** What the other paragraphs of this kind say, the most frequent first. */
function wordsOfOthers(
  { id, kind }: Paragraph,
  { edit }: HoldsCompletions,
  wordsIn: (other: ParagraphId) => string | undefined,
): readonly string[] {
  const counts = new Map<string, number>();
  for (const other of kindOrder({ sections: edit?.analysis?.sections ?? [] }, kind)) {
    // The line that is being typed is in the analysis, too.
    const words = other === id ? undefined : wordsIn(other)?.trim();
    if (words) counts.set(words, (counts.get(words) ?? 0) + 1);
  }
  return [...counts].sort(([, a], [, b]) => b - a).map(([words]) => inCapitals(words));
}

/** What other headings have as their time. In "HOUSE - KITCHEN" a room stands in its place, but for one house only. */
function timesOfOthers(paragraph: Paragraph, state: HoldsCompletions): readonly string[] {
  const placesOf = new Map<string, Set<string>>();
  const times = wordsOfOthers(paragraph, state, (id) => {
    const parts = lookup(state.edit?.analysis?.paragraphs, id)?.parts;
    const time = parts?.["scene/time-of-day"]?.trim();
    if (!time) return undefined;
    const places = placesOf.get(time) ?? new Set();
    placesOf.set(time, places.add(parts?.["scene/location"]?.trim() ?? ""));
    return time;
  });
  const known = new Set([...placesOf].flatMap(([time, { size }]) => (size > 1 ? inCapitals(time) : [])));
  return times.filter((time) => known.has(time) || isTimeOfDay(time));
}

/** Enter takes the first, and must not make "SAME TIME" of "same". */
const typedFirst = (typed: string, suggestions: readonly string[]): readonly string[] =>
  suggestions.toSorted(
    (a, b) => Number(nameKey(b) === nameKey(typed)) - Number(nameKey(a) === nameKey(typed)),
  );

function sceneSuggestions(paragraph: Paragraph, text: string, state: HoldsCompletions): Completions {
  const analysis = state.edit?.analysis;
  const markers = offered(state, "markers");
  const [part, query, offset = 0, location] = sceneHeadingCompletionPart(text, markers);
  const partOf = (id: ParagraphId) => lookup(analysis?.paragraphs, id)?.parts;
  const found = (candidates: readonly string[]): Completions => ({
    suggestions: typedFirst(query, completionFilter(query, candidates)),
    query,
    offset,
  });
  switch (part) {
    case ":ie":
      return found(
        offered(
          state,
          "markers",
          wordsOfOthers(paragraph, state, (id) => partOf(id)?.["scene/ie"]).map((marker) => `${marker} `),
        ),
      );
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
      // Once it is typed in full a time is complete, in whatever language.
      const typed = isTimeOfDay(query) ? [inCapitals(query)] : [];
      const first = [...timesOfOthers(paragraph, state), ...typed];
      const names = [...upperCase(rooms), ...(own ? [...first, ...own] : offered(state, "times", first))];
      // The list is there with the dash, before its space is typed.
      const space = text.endsWith(" -") ? " " : "";
      return found([...new Set(names)].map((name) => space + name));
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
      // Its closing bracket finishes it, also where others go on with "(CONT'D)".
      if (/[)）]$/.test(direction)) return none;
      const own = wordsOfOthers(
        paragraph,
        state,
        (id) => lookup(state.edit?.analysis?.paragraphs, id)?.parts?.["character/direction"],
      );
      const suggestions = completionFilter(direction.trim(), offered(state, "extensions", own));
      return { suggestions, query: direction, offset: name.length };
    }
    case ":transition": {
      const own = wordsOfOthers(paragraph, state, (id) => paragraphById(state, id)?.content?.t.toUpperCase());
      const suggestions = completionFilter(text, offered(state, "transitions", own));
      return { suggestions, query: text, offset: 0 };
    }
    case ":scene":
      return sceneSuggestions(paragraph, text, state);
    default:
      return none;
  }
}
