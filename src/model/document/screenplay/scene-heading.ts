import { remembered } from "@model/data";
import { placeCase } from "@model/document/text-patterns";
import type { Paragraph } from "../paragraph";
import { emptyRichText } from "../rich-text";
import { inAllLanguages, type ScriptLanguage, scriptWords, wordKey, wordKeys } from "../script-words";

/** What stands in place of an omitted scene. */
export const OMITTED = "OMITTED";

/** A file from elsewhere has the word alone. Where somebody has written another scene over it, that scene counts. */
export const isOmitted = ({ content = emptyRichText, ...heading }: Paragraph): boolean =>
  heading["omitted?"]
    ? !MARKER.test(content.t.trim().toLowerCase())
    : content.t.trim().toUpperCase() === OMITTED;

type InteriorExterior = "int" | "ext" | "i/e" | "";

/** Lower case, each with at most one of the spaces that stood around it. */
export type SceneParts = {
  readonly "scene/ie": string;
  readonly "scene/ie-kind": InteriorExterior;
  readonly "scene/location": string;
  readonly "scene/sub-location": string;
  readonly "scene/time-of-day": string;
  readonly "scene/production-info": string;
};

const [INSIDE, OUTSIDE] = [`(?:${inAllLanguages("inside")})`, `(?:${inAllLanguages("outside")})`];
/** Those that need no full stop before a space. One of another language does: "est" is a word in French, and "iç" in Turkish. */
const [PLAIN_INSIDE, PLAIN_OUTSIDE] = (["inside", "outside"] as const).map(
  (side) => `(?:${scriptWords.en[side]}|${scriptWords.de[side]})(?=\\s)`,
);
const BOTH = `(?:${INSIDE}\\.?\\s?/\\s?${OUTSIDE}|${OUTSIDE}\\.?\\s?/\\s?${INSIDE})\\.?(?!\\.)`;
const MARKER = new RegExp(
  `^(?:(${BOTH})|(${INSIDE}\\.|${PLAIN_INSIDE})|(${OUTSIDE}\\.|${PLAIN_OUTSIDE})|(i\\.?\\s?/\\s?e\\.?))(?=\\W)`,
);
const BARE_MARKER = new RegExp(`^(?:${BOTH}|${INSIDE}\\.|${OUTSIDE}\\.|i/e\\.)$`);
const INSIDE_WORD = new RegExp(`int|(?<!\\p{L})${INSIDE}(?!\\p{L})`, "u");
// A dash inside a hyphenated word has letters or digits on both sides.
const SEPARATOR = /(?<![\p{L}\p{M}\p{N}])-|-(?![\p{L}\p{M}\p{N}])/u;

/** The interior or exterior marker as written, what it stands for, and the parts between the dashes. */
function sceneHeadingPrefix(
  text: string,
): readonly [marker: string, kind: InteriorExterior, parts: readonly string[]] {
  const lower = text.toLowerCase();
  const match = MARKER.exec(lower);
  const marker = match?.[0] ?? "";
  const kind = !match ? "" : match[2] ? "int" : match[3] ? "ext" : "i/e";
  const parts = lower
    .slice(marker.length)
    .replace(marker ? /^\s+/ : "", "")
    .replace(/[—–]+/g, "-")
    .replace(/\s+/g, " ")
    .split(SEPARATOR)
    .filter((part) => part !== "");
  return [marker, kind, parts];
}

/** Whether a marker, or what somebody has typed in its place, says that a scene plays inside, or inside and outside. */
export const isInside = (marker: string): boolean => INSIDE_WORD.test(marker.toLowerCase());

const englishTimes = wordKeys(scriptWords.en.times);
const allTimes = wordKeys(inAllLanguages("times"));
const ownTimes = remembered((times: readonly string[]) => wordKeys(times.join("|")));

export const isTimeOfDay = (text: string): boolean => allTimes.has(wordKey(text));

/** Whether a text is a marker and nothing else. */
export const isSceneMarker = (text: string): boolean => BARE_MARKER.test(text.trim().toLowerCase());

const FOREIGN_MARKER = new RegExp(`^(?:${INSIDE}|${OUTSIDE})(\\.|\\s?/|\\s)`);
const GERMAN_MARKER = new RegExp(`^(?:${scriptWords.de.inside}|${scriptWords.de.outside})\\s`);

/**
 * Without its full stop such a marker is a word like others, unless a time of day ends the line. German capitals need
 * neither: "AUSSEN WALD".
 */
export function beginsWithForeignMarker(line: string): boolean {
  const text = line.toLowerCase();
  const end = FOREIGN_MARKER.exec(text)?.[1];
  if (end === undefined || end.trim()) return end !== undefined;
  const isInCapitals = line === line.toUpperCase();
  const isTimeBehind = (separator: RegExp) => isTimeOfDay(text.split(separator).at(-1)!);
  return isTimeBehind(/[-–—]/) || (isInCapitals && (isTimeBehind(/[\s/,]/) || GERMAN_MARKER.test(text)));
}

/** Splits a scene heading; with two parts the last one is the time of day, known or not. */
export function parseSceneHeading(text: string, times?: readonly string[]): SceneParts {
  const [ie, ieKind, parts] = sceneHeadingPrefix(text);
  const [first = ""] = parts;
  const last = parts.at(-1);
  const second = parts.at(-2);
  const isIn = (known: ReadonlySet<string>, part: string | undefined) =>
    part !== undefined && known.has(wordKey(part));
  // A heading is in one language: beside "DAY" the "TAG" of a comedy is no other time.
  const isEnglish = [last, parts.length >= 3 ? second : undefined, first.split("-").at(-1)].some((part) =>
    isIn(englishTimes, part),
  );
  const known = times ? ownTimes(times) : isEnglish ? englishTimes : allTimes;
  const isTime = (part: string | undefined) => isIn(known, part);
  const isLastTime = isTime(last);
  const isSecondTime = parts.length >= 3 && isTime(second);
  const location = BARE_MARKER.test(first.trim()) ? "" : first;
  const result = (rest: Partial<SceneParts>): SceneParts => ({
    "scene/ie": ie,
    "scene/ie-kind": ieKind,
    "scene/location": location,
    "scene/sub-location": "",
    "scene/time-of-day": "",
    "scene/production-info": "",
    ...rest,
  });
  const between = (end: number) => parts.slice(1, end).join(" - ").replace(/\s+/g, " ");

  if (!isLastTime && !isSecondTime && location) {
    const pieces = location.split("-");
    const time = pieces.pop();
    if (isTime(time)) return result({ "scene/location": pieces.join("-"), "scene/time-of-day": time });
  }
  if (isSecondTime)
    return result({
      "scene/sub-location": between(-2),
      "scene/time-of-day": second,
      "scene/production-info": last,
    });
  if (parts.length <= 1 && !isLastTime) return result({});
  return result({ "scene/sub-location": between(-1), "scene/time-of-day": last });
}

/** The set that a heading names, "Ranch - Barn"; nothing when it names no place. */
export function sceneSetName(
  parts: Partial<SceneParts> | null | undefined,
  language?: ScriptLanguage,
): string | undefined {
  const places = [parts?.["scene/location"], parts?.["scene/sub-location"]];
  return places.flatMap((place) => placeCase(place?.trim() ?? "", language) || []).join(" - ") || undefined;
}

/** How a set is named today that an earlier build has named with its marker or time: "Est. Spiaggia", "Cuisine - Nuit". */
export function rereadSetName(name: string): string {
  const [, , parts] = sceneHeadingPrefix(name);
  const places = parts.map((part) => part.trim());
  const last = places.at(-1);
  if (places.length > 1 && last && isTimeOfDay(last) && !englishTimes.has(wordKey(last))) places.pop();
  return places.join(" - ");
}

/** How a heading begins that is set in this location of the outline. */
export const headingPrefixOfLocation = (location: {
  readonly ie?: string | null;
  readonly title?: { readonly t: string } | null;
}): string => `${location.ie === ":ext" ? "EXT." : "INT."} ${location.title?.t.toUpperCase() ?? ""} `;
