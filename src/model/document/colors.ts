import { isKeyword, nameOf } from "@model/data";

type Shades = { readonly [shade: number]: string };

/** Shades 0, 10 and so on, the lightest first. */
const tens = (...colors: readonly string[]): Shades =>
  Object.fromEntries(colors.map((color, index) => [index * 10, color]));

const violet = tens(
  "#f3f0ff",
  "#e5dbff",
  "#d0bfff",
  "#b197fc",
  "#9775fa",
  "#845ef7",
  "#7950f2",
  "#7048e8",
  "#6741d9",
  "#5f3dc4",
);

const colorPalette = {
  lime: tens(
    "#f4fce3",
    "#e9fac8",
    "#d8f5a2",
    "#c0eb75",
    "#a9e34b",
    "#94d82d",
    "#82c91e",
    "#74b816",
    "#66a80f",
    "#5c940d",
  ),
  orange: tens(
    "#fff4e6",
    "#ffe8cc",
    "#ffd8a8",
    "#ffc078",
    "#ffa94d",
    "#ff922b",
    "#fd7e14",
    "#f76707",
    "#e8590c",
    "#d9480f",
  ),
  gray: {
    ...tens(
      "#f8f9fa",
      "#f1f3f5",
      "#e9ecef",
      "#dee2e6",
      "#ced4da",
      "#adb5bd",
      "#868e96",
      "#495057",
      "#343a40",
      "#212529",
    ),
    5: "#f9fafb",
    85: "#343638",
    95: "#060504",
  },
  yellow: tens(
    "#fff9db",
    "#fff3bf",
    "#ffec99",
    "#ffe066",
    "#ffd43b",
    "#fcc419",
    "#fab005",
    "#f59f00",
    "#f08c00",
    "#e67700",
  ),
  green: tens(
    "#ebfbee",
    "#d3f9d8",
    "#b2f2bb",
    "#8ce99a",
    "#69db7c",
    "#51cf66",
    "#40c057",
    "#37b24d",
    "#2f9e44",
    "#2b8a3e",
  ),
  indigo: tens(
    "#edf2ff",
    "#dbe4ff",
    "#bac8ff",
    "#91a7ff",
    "#748ffc",
    "#5c7cfa",
    "#4c6ef5",
    "#4263eb",
    "#3b5bdb",
    "#364fc7",
  ),
  cyan: tens(
    "#e3fafc",
    "#c5f6fa",
    "#99e9f2",
    "#66d9e8",
    "#3bc9db",
    "#22b8cf",
    "#15aabf",
    "#1098ad",
    "#0c8599",
    "#0b7285",
  ),
  violet,
  red: tens(
    "#fff5f5",
    "#ffe3e3",
    "#ffc9c9",
    "#ffa8a8",
    "#ff8787",
    "#ff6b6b",
    "#fa5252",
    "#f03e3e",
    "#e03131",
    "#c92a2a",
  ),
  blue: tens(
    "#e7f5ff",
    "#d0ebff",
    "#a5d8ff",
    "#74c0fc",
    "#4dabf7",
    "#339af0",
    "#228be6",
    "#1c7ed6",
    "#1971c2",
    "#1864ab",
  ),
  pink: tens(
    "#fff0f6",
    "#ffdeeb",
    "#fcc2d7",
    "#faa2c1",
    "#f783ac",
    "#f06595",
    "#e64980",
    "#d6336c",
    "#c2255c",
    "#a61e4d",
  ),
  teal: tens(
    "#e6fcf5",
    "#c3fae8",
    "#96f2d7",
    "#63e6be",
    "#38d9a9",
    "#20c997",
    "#12b886",
    "#0ca678",
    "#099268",
    "#087f5b",
  ),
  grape: tens(
    "#f8f0fc",
    "#f3d9fa",
    "#eebefa",
    "#e599f7",
    "#da77f2",
    "#cc5de8",
    "#be4bdb",
    "#ae3ec9",
    "#9c36b5",
    "#862e9c",
  ),
  purple: violet,
  primary: {
    1: "#EAE5F7",
    5: "#D7CDF0",
    10: "#C5B9F2",
    20: "#9981E5",
    30: "#7758D4",
    35: "#786CFF",
    40: "#5B37C2",
    50: "#4C1BB8",
    60: "#39148A",
    70: "#2E176B",
    80: "#270E5D",
    90: "#130B25",
    95: "#725DDC",
    99: "#270E5D",
  },
} as const satisfies { readonly [name: string]: Shades };

type ColorName = keyof typeof colorPalette;

/** The colours of script revisions in their order of use. */
export const revisionColors = [
  "white",
  "blue",
  "pink",
  "yellow",
  "green",
  "goldenrod",
  "buff",
  "salmon",
  "cherry",
] as const;

type RevisionColor = (typeof revisionColors)[number];

/** Revised text and the background of a revised page, as printed. */
export const pdfRevisionPageColors: {
  readonly [Color in RevisionColor | "no-show"]: { readonly text: string; readonly background?: string };
} = {
  white: { text: "inherit" },
  blue: { text: "#4B7ED4", background: "#D3E3F7" },
  pink: { text: "#E05288", background: "#FAD1E1" },
  yellow: { text: "#A58E32", background: "#FDF6CC" },
  green: { text: "#508A65", background: "#C7EDD6" },
  goldenrod: { text: "#926407", background: "#FBE6BB" },
  buff: { text: "#7D694E", background: "#F0E7DB" },
  salmon: { text: "#EA5F15", background: "#FCE7DC" },
  cherry: { text: "#EE706B", background: "#FCDDDC" },
  "no-show": { text: "inherit", background: "transparent" },
};

const entry = (hex: string, text: ":black" | ":white" = ":black") =>
  ({ background: [":hex", hex], text }) as const;

/** Colours of a scene by where and when it plays. */
export const sceneColors = {
  int: {
    day: entry("fffbaf"),
    night: entry("afc5ff"),
    morning: entry("fde68a"),
    evening: entry("c4b5fd"),
    sunrise: entry("ffb1a0"),
    sunset: entry("f2922b"),
  },
  ext: {
    day: entry("f5ec3b"),
    night: entry("5273ce", ":white"),
    morning: entry("fcd34d"),
    evening: entry("a78bfa"),
    sunrise: entry("ff9680"),
    sunset: entry("e07820"),
  },
} as const;

/** "#RRGGBB" of a hexadecimal colour with or without alpha, or with four digits for each channel. */
export function normalizeHexColor(value: unknown): string | undefined {
  if (typeof value !== "string" || !/^#(?:[\da-f]{6}|[\da-f]{8}|[\da-f]{12})$/i.test(value)) return undefined;
  const hex = value.toUpperCase();
  return hex.length === 13 ? `#${hex.slice(1, 3)}${hex.slice(5, 7)}${hex.slice(9, 11)}` : hex.slice(0, 7);
}

/** The colour of the palette, by its name as a text or a keyword. */
export function paletteColor(name: unknown, shade: number): string | undefined {
  if (typeof name !== "string") return undefined;
  const key = isKeyword(name) ? nameOf(name) : name;
  return Object.hasOwn(colorPalette, key) ? (colorPalette[key as ColorName] as Shades)[shade] : undefined;
}

/** "#RRGGBB" of a colour in either of its forms. */
export const colorToHex6 = (color: unknown, shade = 60): string | undefined =>
  normalizeHexColor(color) ?? paletteColor(color, shade);

/** A colour from outside by its name where the palette has it in this shade, or else in its hexadecimal form. */
export function storedColor(value: unknown, shade: number): string | undefined {
  const hex = normalizeHexColor(value);
  return Object.keys(colorPalette).find((name) => paletteColor(name, shade)?.toUpperCase() === hex) ?? hex;
}

export function paletteShade<Result>(
  name: unknown,
  change: (color: string) => Result,
  shade: number,
): Result | undefined {
  const color = paletteColor(name, shade);
  return color === undefined ? undefined : change(color);
}

/** The name of a tag's color ends up in a style sheet, so nothing else may pass. */
export const isTagColor = (color: unknown): color is `:${string}` =>
  typeof color === "string" && color.startsWith(":") && paletteColor(color, 20) !== undefined;
