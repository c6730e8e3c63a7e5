/*
 * Checks how a platform and its kernel version become a release and the mark for old systems.
 */
import { expect, test } from "vitest";
import { osInfoOf } from "./os-info";

// Kernel 24 gives 24 - 9 = 15, and 26 gives 26 + 1 = 27. Build 19045 is below 22000, so it is old.
test.each([
  ["darwin", "24.1.0", "15", false],
  ["darwin", "21.6.0", "12", false],
  ["darwin", "19.6.0", "10.15", true],
  ["darwin", "26.0", "27", false],
  ["win32", "10.0.19045", "10.0.19045", true],
  ["win32", "10.0.22631", "10.0.22631", false],
  ["win32", "6.3.9600", "6.3.9600", true],
  ["win32", "", "", false],
] as const)("%s with the kernel %s is version %s", (platform, kernel, release, isOld) =>
  expect(osInfoOf(platform, kernel)).toMatchObject({ release, "old?": isOld }),
);

test("nothing is told of Linux", () => expect(osInfoOf("linux", "6.8.0")).toBeUndefined());
