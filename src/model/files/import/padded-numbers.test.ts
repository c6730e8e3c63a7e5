/*
 * Checks that scene numbers with a letter in front and leading zeros survive reading, and that a
 * new scene gets its number in the same form.
 */
import { lookup } from "@model/data";
import { assignSceneNumbers, formatSceneNumber } from "@model/document/screenplay/scene-number";
import { expect, test } from "vitest";
import { readFountain } from "./fountain-reader";
import { withPaddedNumbers } from "./padded-numbers";

test("numbers with a prefix and zeros stay, and new scenes get the like", () => {
  const file = readFountain("INT. A #A001#\n\nINT. B #A014B#\n\nINT. C #A114#\n\nINT. NEW");
  const { paragraphs, format } = withPaddedNumbers(file);
  const added = assignSceneNumbers(paragraphs, lookup(format?.elements, ":scene")?.numbers);
  // A typed number wins; the last scene has none and takes the added 115.
  const numbers = paragraphs.map((each) => each["scene-number"] ?? lookup(added, each.id)!);
  expect(numbers.map((number) => formatSceneNumber(number))).toEqual(["A001", "A014B", "A114", "A115"]);
});
