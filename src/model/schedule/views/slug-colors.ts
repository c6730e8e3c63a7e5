import { type Dict, dict, lookup } from "@model/data";
import { sceneColors } from "@model/document/colors";
import { hexToRgb } from "@model/document/rgb";
import type { SlugKey } from "../row-values";

export type SlugColor = {
  readonly "background-color": readonly [":hex", digits: string];
  readonly color: ":black" | ":white";
};

export type SlugColors = Dict<SlugKey, SlugColor>;

const times = [":day", ":night", ":morning", ":evening", ":sunrise", ":sunset"] as const;

export const slugKeys: readonly SlugKey[] = ([":int", ":ext"] as const).flatMap((place) =>
  times.map((time) => [place, time] as const),
);

export function defaultSlugColor([place, time]: SlugKey): SlugColor {
  const { background, text } = lookup(lookup(sceneColors, place), time)!;
  return { "background-color": background, color: text };
}

export const defaultSlugColors: SlugColors = dict(
  slugKeys.map((key) => [key, defaultSlugColor(key)] as const),
);

/** From "#rrggbb", with the text in whichever of black and white reads better on it. */
export function slugColorOf(css: string): SlugColor {
  const [red = 0, green = 0, blue = 0] = hexToRgb(css)?.map((channel) => (channel / 255) ** 2.2) ?? [];
  const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return {
    "background-color": [":hex", css.slice(1).toLowerCase()],
    color: luminance > 0.19 ? ":black" : ":white",
  };
}

export const slugColorStyle = ({ "background-color": [, digits], color }: SlugColor) => ({
  backgroundColor: `#${digits}`,
  color: color === ":white" ? "white" : "black",
});
