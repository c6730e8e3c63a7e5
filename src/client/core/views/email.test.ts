/*
 * Runs spreadsheet rows, addresses behind names and bare words through the splitting of a pasted
 * list.
 */
import { expect, test } from "vitest";
import { listedAddresses } from "./email";

test.each([
  ["Ann\tann@a.org\tActor\nBob Hale\tbob@b.org", ["ann@a.org", "bob@b.org"]],
  ["Ann Hale <ann@a.org>, bob", ["ann@a.org", "bob"]],
  ["ann\tbob", ["ann", "bob"]],
])("addresses in %j", (text, expected) => {
  expect(listedAddresses(text)).toEqual(expected);
});
