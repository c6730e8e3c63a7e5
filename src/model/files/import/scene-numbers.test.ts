import { lookup } from "@model/data";
import { assignSceneNumbers, formatSceneNumber } from "@model/document/screenplay/scene-number";
import { expect, test } from "vitest";
import { shown } from "../test-script";
import { readFountain } from "./fountain-reader";
import { withPaddedNumbers } from "./scene-numbers";

test("numbers with a prefix and zeros stay, and new scenes get the like", () => {
  const file = readFountain("INT. A #A001#\n\nINT. B #A014B#\n\nINT. C #A114#\n\nINT. NEW");
  const { paragraphs, format } = withPaddedNumbers(file);
  const added = assignSceneNumbers(paragraphs, lookup(format?.elements, ":scene")?.numbers);
  const numbers = paragraphs.map((each) => each["scene-number"] ?? lookup(added, each.id)!);
  expect(numbers.map((number) => formatSceneNumber(number, null))).toEqual(["A001", "A014B", "A114", "A115"]);
});

test("numbers that were typed into the headings become theirs", () => {
  const { paragraphs } = readFountain(
    "12   INT. HALL - DAY   12\n\n3A. EXT. SEA\n\n4. QUAY STREET. EXT. DAY.\n\n1.01 INT. FERRY\n\n.2001",
  );
  expect(shown(paragraphs)).toEqual([
    "scene 12: INT. HALL - DAY",
    "scene 3A: EXT. SEA",
    "scene 4: QUAY STREET. EXT. DAY.",
    "scene 1.01: INT. FERRY",
    "scene: 2001",
  ]);
});
