import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { iconSprite } from "../icons/sprite";
import { styleSheet } from "./sheet";
import { type ColorToken, colorsOf, hueNames } from "./tokens";

const channel = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);

function luminance(hex: string): number {
  const [red, green, blue] = [1, 3, 5].map((at) => channel(Number.parseInt(hex.slice(at, at + 2), 16) / 255));
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

function contrast(one: string, other: string): number {
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light! + 0.05) / (dark! + 0.05);
}

const grounds: readonly ColorToken[] = ["ground", "app", "page", "page-read-only", "light-ui-off", "ui-off"];
const words: readonly ColorToken[] = ["text", "muted", "strong-muted", "primary-ink", "error-ink"];

/** Words on what they stand on, and lines or marks that one has to see. */
const wordPairs: readonly (readonly [ColorToken, ColorToken])[] = [
  ...words.flatMap((word) => grounds.map((ground) => [word, ground] as const)),
  ["on-primary", "primary"],
  ["on-primary", "primary-hover"],
  ["on-primary", "primary-pressed"],
  ["primary-ink", "primary-wash"],
  ["primary-ink", "primary-wash-strong"],
  ["page-text", "page"],
  ["page-text", "page-read-only"],
  ["page-text", "match"],
  ["page-text", "comment-mark"],
  ...(["info", "success", "warning", "error", "ai"] as const).map(
    (meaning) => [`${meaning}-ink`, `${meaning}-wash`] as const,
  ),
  ...hueNames.flatMap((hue) =>
    ([`${hue}-0`, "page", "app"] as const).map((ground) => [`${hue}-ink`, ground] as const),
  ),
];
const markPairs: readonly (readonly [ColorToken, ColorToken])[] = [
  ["primary-40", "page"],
  ["field", "page"],
  ["focus", "page"],
  ["focus", "app"],
  ["synced", "page"],
];

test.each([
  ["kestrane", "light"],
  ["kestrane", "dark"],
  ["plumetta", "light"],
  ["plumetta", "dark"],
] as const)("words and marks of %s can be read in the %s", (flavour, theme) => {
  const colors = colorsOf(flavour, theme);
  const tooFaint = (pairs: typeof wordPairs, least: number) =>
    pairs
      .map(([front, ground]) => [front, ground, contrast(colors[front], colors[ground])] as const)
      .filter(([, , ratio]) => ratio < least)
      .map(([front, ground, ratio]) => `${front} on ${ground}: ${ratio.toFixed(2)}`);
  // On the paper of old or locked text, too, new words have the colour of their writer or revision.
  const inks = new RegExp(theme === "light" ? "^(face|revision)-" : "^(collab|revision)-");
  const marked = (Object.keys(colors) as ColorToken[]).filter((token) => inks.test(token));
  const written = marked.map((ink) => [ink, "page-read-only"] as const);
  expect(tooFaint([...wordPairs, ...written], 4.5)).toEqual([]);
  expect(tooFaint(markPairs, 3)).toEqual([]);
});

test("a class for the pointer shows nothing without it", () => {
  expect(styleSheet().match(/(?<=^|,)\.[\w-]+-hover(?=[,{])/gm)).toBeNull();
});

test("the written files are those that the tokens and the table of icons give", () => {
  const file = (path: string) => readFileSync(fileURLToPath(new URL(path, import.meta.url)), "utf8");
  expect(file("./generated.css") === styleSheet(), "run npx tsx src/client/ui/styles/write.ts").toBe(true);
  expect(
    file("../../../../public/img/icons.svg") === iconSprite(),
    "run npx tsx src/client/ui/styles/write.ts",
  ).toBe(true);
});
