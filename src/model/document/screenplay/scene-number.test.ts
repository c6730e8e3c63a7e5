import { lookup } from "@model/data";
import { expect, test } from "vitest";
import { SeededRandom } from "../fixtures";
import { newParagraph } from "../new-paragraph";
import type { NumberRecord, Paragraph } from "../paragraph";
import {
  assignSceneNumbers,
  formatSceneNumber,
  isNumberedScene,
  nextSceneNumber,
  parseNumberText,
} from "./scene-number";

const lettersFirst = { "numbers-format": ":pre-sub" } as const;

test.each<[NumberRecord, string, string]>([
  [{ base: 6, sub: [0] }, "6A", "A7"],
  [{ base: 6, sub: [0, 0] }, "6AA", "AB7"],
  [{ base: 6, sub: [-1, 0] }, "6aA", "AA7"],
  [{ base: null, sub: [-1, 0] }, "aA", "A1"],
  [{ base: 7, prefix: "S", "min-digits": 3 }, "S007", "S007"],
  [{ base: 12, missing: 2 }, "12-14", "12-14"],
  [{ base: 11, "inc-base?": true }, "12", "12"],
  [{ base: 0 }, "0", "0"],
  [{ "invalid?": true, input: "12 b" }, "12 b", "12 b"],
])("%j reads %s, letters first %s", (number, text, before) => {
  expect(formatSceneNumber(number, null)).toBe(text);
  expect(formatSceneNumber(number, lettersFirst)).toBe(before);
});

test.each([
  ["5", "6", "5A 5B 5C"],
  ["5A", "6", "5B 5C 5D"],
  ["5A", "5B", "5AA 5AB 5AC"],
  ["5AB", "5B", "5AC 5AD 5AE"],
  ["5AB", "5BA", "5AC 5AD 5AE"],
  ["5", "5A", "5aA 5aB 5aC"],
  ["5", "5aA", "5aaA 5aaB 5aaC"],
  ["5A", "5AA", "5AaA 5AaB 5AaC"],
  ["", "1", "aA aB aC"],
  ["5A", "", "6 7 8"],
  ["", "", "1 2 3"],
])("between %s and %s come %s", (previous, next, numbers) => {
  const read = (text: string) => (text ? parseNumberText(text) : undefined);
  const run = [0, 1, 2].map((index) =>
    formatSceneNumber(nextSceneNumber(read(previous), read(next), index), null),
  );
  expect(run.join(" ")).toBe(numbers);
});

test("typed numbers come back as typed", () => {
  const letters = ["A", "B", "Z"];
  let runs = [""];
  for (let length = 0; length <= 4; length++) {
    for (const run of runs)
      for (const base of ["1", "2", "12"]) {
        const number = parseNumberText(run + base);
        expect(formatSceneNumber(number, null)).toBe(run + base);
        // The other style names the same place, and can be typed as well.
        const other = parseNumberText(formatSceneNumber(number, { "numbers-format": ":post-sub" }));
        expect([other.base ?? null, other.sub]).toEqual([number.base ?? null, number.sub]);
      }
    runs = runs.flatMap((run) => letters.map((letter) => run + letter));
  }
  for (const text of ["12A3", "A12B", "1-2", "12 A", "12b", "A0", "Aa7", "9".repeat(30), "A".repeat(30)])
    expect(parseNumberText(text)).toEqual({ "invalid?": true, input: text });
});

test("scenes that are added, moved and numbered over and over never share a number", () => {
  for (let seed = 1; seed <= 20; seed++) {
    const random = new SeededRandom(seed);
    let scenes: Paragraph[] = Array.from({ length: 4 }, () => newParagraph(":scene"));
    for (let round = 0; round < 5; round++) {
      const numbers = assignSceneNumbers(scenes);
      scenes = scenes.map((scene) => ({
        ...scene,
        "scene-number": scene["scene-number"] ?? lookup(numbers, scene.id),
      }));
      for (const style of [":post-sub", ":pre-sub"] as const) {
        const texts = scenes.map((scene) =>
          formatSceneNumber(scene["scene-number"]!, { "numbers-format": style }),
        );
        expect(new Set(texts).size, `seed ${seed}: ${texts.join(" ")}`).toBe(scenes.length);
      }
      for (let count = random.between(1, 6); count > 0; count--)
        scenes.splice(random.between(0, scenes.length), 0, newParagraph(":scene"));
      // From now on some numbers may stand out of order.
      if (round % 2)
        scenes.splice(
          random.between(0, scenes.length - 1),
          0,
          ...scenes.splice(random.between(0, scenes.length - 1), 1),
        );
    }
  }
});

test("after a number from which none can be counted, the scenes are numbered as without it", () => {
  for (const number of [{ base: 1e30 }, { base: Number.POSITIVE_INFINITY }, { base: 1, sub: [-0.5, -0.5] }]) {
    const scenes = [{ base: 4 }, number, undefined].map((each) =>
      newParagraph(":scene", { "scene-number": each }),
    );
    expect(lookup(assignSceneNumbers(scenes), scenes[2]!.id)).toEqual({ base: 5 });
  }
});

test("temporary numbers go to unnumbered scenes only, in the document's style", () => {
  const scenes = [
    newParagraph(":scene", { "scene-number": { base: 4 } }),
    newParagraph(":action"),
    newParagraph(":scene"),
    newParagraph(":scene", { "scene-number": parseNumberText("six") }),
    newParagraph(":shot", { "scene-number?": true }),
    newParagraph(":scene", { "scene-number": { base: 5 } }),
  ];
  const numbers = assignSceneNumbers(scenes.filter(isNumberedScene), { prefix: "S", "min-digits": 2 });
  const texts = scenes.map(({ id }) => lookup(numbers, id) && formatSceneNumber(lookup(numbers, id)!, null));
  expect(texts).toEqual([undefined, undefined, "S04A", undefined, "S04B", undefined]);
});
