import { colorToHex6, normalizeHexColor } from "./colors";

export type Rgb = readonly [red: number, green: number, blue: number];

export function hexToRgb(value: unknown): Rgb | undefined {
  const hex = normalizeHexColor(value);
  if (!hex) return undefined;
  const channel = (at: number) => Number.parseInt(hex.slice(at, at + 2), 16);
  return [channel(1), channel(3), channel(5)];
}

export const pdfColorRgb = (color: unknown): Rgb | undefined => hexToRgb(colorToHex6(color));
