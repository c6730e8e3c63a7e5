import type { Text } from "@client/core/views/translation";
import type { Keyword } from "@model/data";
import { capitalised } from "@model/document/text-patterns";

/** A name of the palette as it is stored (`":blue"`) or as it stands in a class (`"blue-50"`). */
export type Color = Keyword | (string & {});

/** The name that classes use. One name serves both themes: the style sheet changes what it shows. */
export const themeColor = (color: Color): string => (color.startsWith(":") ? color.slice(1) : color);

/** The name as people read it: "light-blue" is "Light Blue". */
export function colorLabel(text: Text, color: Color): string {
  const name = themeColor(color);
  return text(`colors/${name}`, name.split("-").map(capitalised).join(" "));
}

/** The swatches that a writer chooses from, also the order of colour selects. */
export const standardPalette = [
  "red",
  "orange",
  "yellow",
  "lime",
  "green",
  "teal",
  "cyan",
  "blue",
  "indigo",
  "violet",
  "grape",
  "pink",
  "gray",
] as const;

/** The classes that apply, parted by spaces. */
export const classes = (...names: readonly (string | false | null | undefined)[]): string | undefined =>
  names.filter(Boolean).join(" ") || undefined;
