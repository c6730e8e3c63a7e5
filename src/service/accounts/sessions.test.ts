import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openStore } from "@service/storage/store";
import { expect, onTestFinished, test } from "vitest";
import "./records";
import { issueToken } from "./sessions";

test("tokens that nobody has used go when the account gets its next", () => {
  const folder = mkdtempSync(join(tmpdir(), "tokens-"));
  const store = openStore(folder);
  onTestFinished(() => {
    store.close();
    rmSync(folder, { recursive: true });
  });
  const token = { purpose: ":login", "account-id": "ada" } as const;
  for (const lasts of [0, 60_000, 60_000])
    issueToken(store, `${Math.random()}`, { ...token, "lasts-ms": lasts });
  expect(store.find(":tokens", "account-id", "ada")).toHaveLength(2);
});
