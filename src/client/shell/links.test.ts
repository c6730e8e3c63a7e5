import { expect, test } from "vitest";
import { isSafeLink } from "./links";

test.each([
  ["https://example.com/a", true],
  ["mailto:ann@example.com", true],
  ["/download", true],
  ["plumetta://signin?params=", true],
  [" JavaScript:alert(1)", false],
  ["java\nscript:alert(1)", false],
  ["file:///etc/passwd", false],
  ["ms-word:ofe|u|https://example.com", false],
])("the link %j is opened: %s", (address, isOpened) => {
  expect(isSafeLink(address, "http://localhost/drafts/1")).toBe(isOpened);
});
