/*
 * Checks `isKnownHost` with a table of asked name, settings and result: strict on a loopback host,
 * open behind a proxy or on 0.0.0.0.
 */
import { expect, test } from "vitest";
import { isKnownHost } from "./known-host";

/**
 * Rows change at most one of these settings, so the result depends on it alone.
 */
const own = { host: "127.0.0.1", publicUrl: undefined, trustedProxies: [] };

test.each([
  ["localhost:4230", own, true],
  ["127.0.0.1:4230", own, true],
  ["[::1]:4230", own, true],
  ["plumetta.localhost", own, true],
  ["evil.example:4230", own, false],
  ["write.example.org", { ...own, publicUrl: "https://write.example.org" }, true],
  ["evil.example", { ...own, publicUrl: "https://write.example.org" }, false],
  ["write.example.org", { ...own, trustedProxies: ["127.0.0.1"] }, true],
  ["studio.example.org:4230", { ...own, host: "0.0.0.0" }, true],
])("%s is known: %o, %s", (asked, settings, isKnown) => {
  expect(isKnownHost(settings, asked)).toBe(isKnown);
});
