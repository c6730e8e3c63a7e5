/*
 * Checks that issuing a token clears away the same account's expired ones.
 */
import { testStore } from "@service/storage/test-store";
import { expect, test } from "vitest";
import "./records";
import { issueToken } from "./sessions";

test("tokens that nobody has used go when the account gets its next", () => {
  const store = testStore();
  const token = { purpose: ":login", "account-id": "ada" } as const;
  // The first lasts 0 ms and is over when the second is issued.
  for (const lasts of [0, 60_000, 60_000])
    issueToken(store, `${Math.random()}`, { ...token, "lasts-ms": lasts });
  expect(store.find(":tokens", "account-id", "ada")).toHaveLength(2);
});
