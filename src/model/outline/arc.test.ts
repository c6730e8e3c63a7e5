import { expect, test } from "vitest";
import { beatsPerLabel, beatX, clearZoom, labelText } from "./arc";

test.each([
  [15, 1],
  [140, 1],
])("%i beats stand apart at the first look, each with its title", (count, perLabel) => {
  const zoom = clearZoom(count);
  expect(beatX(1, count, zoom) - beatX(0, count, zoom)).toBeGreaterThanOrEqual(35.9);
  expect(beatsPerLabel(count, zoom)).toBe(perLabel);
});

test("a lone beat has its title, too", () => {
  expect(beatsPerLabel(1, 1)).toBe(1);
});

test("seen as a whole, a long arc has room between the titles that are left", () => {
  const perLabel = beatsPerLabel(140, 1);
  expect(beatX(perLabel, 140, 1) - beatX(0, 140, 1)).toBeGreaterThanOrEqual(35);
});

test("a long title is whole where there is room, ends before the next one at its height, and stays inside", () => {
  const title = "The island keeps its distance from everybody else";
  expect(labelText(title, 500, 100, 1200)).toEqual({ text: title, x: 500 });
  expect(labelText(title, 500, 36, 1200).text).toBe("The island keeps its distance from everybod…");
  expect(labelText(title, 100, 100, 1200).x).toBeGreaterThan(150);
  expect(labelText(title + title, 1000, 100, 1200).x).toBeLessThan(900);
});
