import { expect, test } from "vitest";
import { isVersionOlder } from "./versions";

test.each([
  ["0.224.3", "0.225.0", true],
  ["1.10.0", "1.9.0", false],
  ["v1.2", "1.2.0", false],
  ["none", "1", undefined],
])("version %s is older than %s: %s", (a, b, expected) => expect(isVersionOlder(a, b)).toBe(expected));
