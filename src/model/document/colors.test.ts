import { expect, test } from "vitest";
import { normalizeHexColor, paletteColor } from "./colors";
import { pdfColorRgb } from "./rgb";

test.each([
  ["#abcdef", "#ABCDEF"],
  ["#a1b2c3d4", "#A1B2C3"],
  ["#1111AAAAFFFF", "#11AAFF"],
  ["#abc", undefined],
  ["blue", undefined],
  [null, undefined],
])("%s is %s", (value, hex) => {
  expect(normalizeHexColor(value)).toBe(hex);
});

test("names are looked up in the palette", () => {
  expect(paletteColor("blue", 60)).toBe("#228be6");
  expect(paletteColor(":blue", 60)).toBe("#228be6");
  expect(paletteColor("constructor", 60)).toBeUndefined();
  expect(paletteColor("gray", 85)).toBe("#343638");
  expect(paletteColor("lime", 85)).toBeUndefined();
  expect(["#FF0000", "blue", "ink"].map(pdfColorRgb)).toEqual([[255, 0, 0], [34, 139, 230], undefined]);
});
