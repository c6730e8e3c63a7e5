import { expect, test } from "vitest";
import { partsForText } from "../paragraph-parts";
import { parseSceneHeading } from "./scene-heading";

test.each([
  ["INT. HOUSE - KITCHEN - DAY", ["int", "house", "kitchen", "day", ""]],
  ["EXT. ROAD - NIGHT - CONTINUOUS", ["ext", "road", "", "night", "continuous"]],
  ["INT. HOUSE - DAY - FLASHBACK", ["int", "house", "", "day", "flashback"]],
  ["INT. HOUSE - HALL - STAIRS - DAY", ["int", "house", "hall - stairs", "day", ""]],
  ["INT. HOUSE - KITCHEN", ["int", "house", "", "kitchen", ""]],
  ["INT. HOUSE-DAY", ["int", "house", "", "day", ""]],
  ["INT. HOUSE", ["int", "house", "", "", ""]],
  ["INT./EXT. CAR – DAY", ["i/e", "car", "", "day", ""]],
  ["EXT./INT. CAR — DAY", ["i/e", "car", "", "day", ""]],
  ["I/E CAR - DAY", ["i/e", "car", "", "day", ""]],
  ["INT.", ["", "", "", "", ""]],
  ["INT/EXT. CAR", ["i/e", "car", "", "", ""]],
  ["INT KITCHEN - NIGHT", ["int", "kitchen", "", "night", ""]],
  ["EXT ROAD - DAY", ["ext", "road", "", "day", ""]],
  ["INNEN KÜCHE - TAG", ["int", "küche", "", "tag", ""]],
  ["AUSSEN WALD - TAG", ["ext", "wald", "", "tag", ""]],
  ["INTERVAL - NIGHT", ["", "interval", "", "night", ""]],
  ["EST CAFÉ - NUIT", ["", "est café", "", "nuit", ""]],
  ["TWENTY-ONE CLUB - NIGHT", ["", "twenty-one club", "", "night", ""]],
  ["INT. MOTHER-IN-LAW'S HOUSE - NIGHT", ["int", "mother-in-law's house", "", "night", ""]],
  ["EXT. CAFÉ-BAR - DUSK", ["ext", "café-bar", "", "dusk", ""]],
  ["", ["", "", "", "", ""]],
])("%s", (text, expected) => {
  const parts = parseSceneHeading(text);
  const keys = [
    "scene/ie-kind",
    "scene/location",
    "scene/sub-location",
    "scene/time-of-day",
    "scene/production-info",
  ];
  expect(keys.map((key) => parts[key as keyof typeof parts].trim())).toEqual(expected);
});

test("the writer's own times of day are recognised", () => {
  expect(parseSceneHeading("INT. HOUSE - HALL - TEATIME - LATER", ["Teatime"])).toMatchObject({
    "scene/time-of-day": " teatime ",
    "scene/production-info": " later",
  });
});

test("a spaced slash parts a location when nothing else does", () => {
  expect(partsForText(":scene", "INT. HOUSE / KITCHEN - DAY")).toMatchObject({
    "scene/location": "house ",
    "scene/sub-location": " kitchen ",
  });
  expect(partsForText(":scene", "INT. HOUSE/KITCHEN - DAY")).toMatchObject({ "scene/sub-location": "" });
});

test.each([
  ["JOHN (V.O.)", "john", "(v.o.)"],
  ["JOHN", "john", ""],
  ["(O.S.)", "", "(o.s.)"],
])("the cue %s", (text, name, direction) => {
  expect(partsForText(":character", text)).toEqual({
    "character/name": name,
    "character/direction": direction,
  });
});
