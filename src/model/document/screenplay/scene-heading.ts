import { titleCase } from "@model/document/text-patterns";
import type { Paragraph } from "../paragraph";

/** What stands in place of an omitted scene. */
export const OMITTED = "OMITTED";

/** A file from elsewhere has the word alone. */
export const isOmitted = ({ content, ...heading }: Paragraph): boolean =>
  heading["omitted?"] || content?.t.trim().toUpperCase() === OMITTED;

/** The texts that count as the time of a scene unless the document has its own list. */
export const timesOfDay: readonly string[] = [
  "DAY",
  "NIGHT",
  "AFTERNOON",
  "MORNING",
  "EVENING",
  "LATER",
  "MOMENTS LATER",
  "CONTINUOUS",
  "SAME TIME",
  "THE NEXT DAY",
  "SUNRISE",
  "SUNDOWN",
  "SAME",
  "SOON AFTER",
  "LATE NIGHT",
  "LATE AFTERNOON",
  "DAWN",
  "DUSK",
  "SUNSET",
  "NOON",
  "NEXT DAY",
  "NEXT MORNING",
  "THE NEXT MORNING",
  "MAGIC HOUR",
];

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

const BOTH = /int\.\s?\/\s?ext\.|ext\.\s?\/\s?int\./.source;
const MARKER = new RegExp(`^(?:(${BOTH})|(int\\.)|(ext\\.)|(i\\.?\\s?/\\s?e\\.?))(?=\\W)`);
const BARE_MARKER = new RegExp(`^(?:${BOTH}|int\\.|ext\\.|i/e\\.)$`);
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

/** Splits a scene heading; with two parts the last one is the time of day, known or not. */
export function parseSceneHeading(text: string, times: readonly string[] = timesOfDay): SceneParts {
  const [ie, ieKind, parts] = sceneHeadingPrefix(text);
  const isTime = (part: string | undefined) =>
    part !== undefined && times.some((time) => time.trim().toUpperCase() === part.trim().toUpperCase());
  const [first = ""] = parts;
  const last = parts.at(-1);
  const second = parts.at(-2);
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
export function sceneSetName(parts: Partial<SceneParts> | null | undefined): string | undefined {
  const places = [parts?.["scene/location"], parts?.["scene/sub-location"]];
  return places.flatMap((place) => titleCase(place?.trim() ?? "") || []).join(" - ") || undefined;
}

/** How a heading begins that is set in this location of the outline. */
export const headingPrefixOfLocation = (location: {
  readonly ie?: string | null;
  readonly title?: { readonly t: string } | null;
}): string => `${location.ie === ":ext" ? "EXT." : "INT."} ${location.title?.t.toUpperCase() ?? ""} `;
