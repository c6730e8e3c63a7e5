import { expect, test } from "vitest";
import { folderNameOf, minuteName } from "./names";

test.each([
  ["Mon Film – Act 1/2", "Mon Film - Act 1_2"],
  ["Été à Paris", "t_ _ Paris"],
  ["../../etc/passwd", "etc_passwd"],
  ["?!…", ""],
  ["Война", ""],
  ["x".repeat(60), "x".repeat(48)],
])("the folder for %s", (title, name) => expect(folderNameOf(title)).toBe(name));

test("a minute has two digits for all but the year", () =>
  expect(minuteName(new Date(2024, 2, 7, 9, 5))).toBe("2024-03-07 09.05"));
