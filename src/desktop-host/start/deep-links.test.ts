import { signInLink } from "@model/account/sign-in-link";
import { encode } from "@model/data";
import { expect, test } from "vitest";
import { readDeepLink } from "./deep-links";

const base64 = (value: unknown) => Buffer.from(encode(value)).toString("base64");

test.each([
  [
    "a draft",
    `plumetta://drafts/42/?params=${base64({ a: "ü" })}`,
    { path: "drafts/42", params: { a: "ü" } },
  ],
  ["a sign-in", signInLink({ token: "x+/=" }), { path: "signin", params: { token: "x+/=" } }],
  ["unreadable params", "plumetta://signin?params=X&ios=Y", { path: "signin", params: null }],
  ["a path alone", "plumetta://desk//", { path: "desk", params: null }],
  ["nothing", "plumetta://", { path: null, params: null }],
])("%s", (_, link, expected) => {
  expect(readDeepLink(link)).toEqual(expected);
});
