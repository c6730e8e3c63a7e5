// FDX measures in inches and points, formats in characters and lines.
import type { Keyword } from "@model/data";
import { paletteShade } from "@model/document/colors";
import type { ElementFormat } from "@model/document/element-kinds";
import type { XmlAttributes } from "../xml";

/** In the order of their settings in a file. */
export const fdxElementNames: ReadonlyMap<Keyword, string> = new Map([
  [":action", "Action"],
  [":scene", "Scene Heading"],
  [":character", "Character"],
  [":parens", "Parenthetical"],
  [":dialogue", "Dialogue"],
  [":shot", "Shot"],
  [":transition", "Transition"],
  [":start-act", "New Act"],
  [":end-act", "End Of Act"],
]);

export const fdxPageSizes = {
  ":letter": { size: { Width: "8.50", Height: "11.00" }, points: 792, lines: 54 },
  ":a4": { size: { Width: "8.26", Height: "11.69" }, points: 841.68, lines: 58 },
} as const;

export const fdxStyles = [
  { name: "Bold", mark: "b", flag: "bold?" },
  { name: "Italic", mark: "i", flag: "italic?" },
  { name: "Underline", mark: "u", flag: "underline?" },
  { name: "Strikeout", mark: "s", flag: "strike?" },
] as const;

/** Behind deleted and inserted text. */
export const changeColors: readonly string[] = ["#ADADE7E7AFAF", "#FFFFCDCDD2D2"];

/** What a header or footer fills in by itself. */
export const fdxLabels = new Map([
  ["Page #", "{{ pg }}"],
  ["Collated Revisions", "{{ collated-revision }}"],
  ["Date", "{{ current-date }}"],
]);

export const FDX_FONT = "Courier Final Draft";
export const LEFT_EDGE_INCHES = 1.5;

const charsToInches = (chars: number): string => (chars / 10).toFixed(2);
const fdxLeftIndent = (chars: number): string => (LEFT_EDGE_INCHES + chars / 10).toFixed(2);
const fdxRightIndent = (indent: number, chars: number): string => fdxLeftIndent(indent + chars);
const fdxSpaceBefore = (lines: number): string => String(12 * lines);

const fdxName = (keyword: Keyword): string => keyword.charAt(1).toUpperCase() + keyword.slice(2);

export const fdxStyleString = (...names: readonly (string | false | null | undefined)[]): string =>
  names.filter(Boolean).join("+");

type Flags = { readonly [Flag in (typeof fdxStyles)[number]["flag"]]?: boolean | null };

export const styleNamesOf = (flags: Flags | null | undefined): string[] =>
  fdxStyles.filter(({ flag }) => flags?.[flag]).map(({ name }) => name);

export const fdxTextAttrs = (flags?: Flags | null): XmlAttributes => ({
  AdornmentStyle: "0",
  Font: FDX_FONT,
  RevisionID: "0",
  Size: "12",
  Style: fdxStyleString(...styleNamesOf(flags)),
});

const colorToHex12 = (name: unknown, shade: number): string | undefined =>
  paletteShade(name, (hex) => hex.replace(/[\da-f]{2}/gi, "$&$&"), shade);

export const fdxColor = (value: unknown, shade: number): string | undefined =>
  typeof value === "string" && value.startsWith("#") ? value : colorToHex12(value, shade);

const encoded = <Value>(value: Value | null | undefined, encode: (value: Value) => string) =>
  value === null || value === undefined ? undefined : encode(value);

/** The attributes for what the format sets. */
export function formatAttributes(format: ElementFormat): XmlAttributes {
  const { indent, "max-chars": chars } = format;
  const all = {
    Alignment: encoded(format.align, fdxName),
    FirstIndent: encoded(format["indent-first"], charsToInches),
    LeftIndent: encoded(indent, fdxLeftIndent),
    RightIndent: encoded(indent, (left) => (chars ? fdxRightIndent(left, chars) : "")),
    SpaceBefore: encoded(format.top, fdxSpaceBefore),
    Spacing: encoded(format["line-height"], String),
    StartsNewPage: encoded(format["page-break?"], (breaks) => (breaks ? "Yes" : "No")),
  };
  return Object.fromEntries(Object.entries(all).filter(([, value]) => value));
}

export const plainParagraphSpec = (left: string, right: string, alignment = "Left"): XmlAttributes => ({
  Alignment: alignment,
  FirstIndent: "0.00",
  Leading: "Regular",
  LeftIndent: left,
  RightIndent: right,
  SpaceBefore: "0",
  Spacing: "1",
  StartsNewPage: "No",
});
