/*
 * Checks storageTrouble on errors of a real database in memory, wrapped so that the code is found
 * only in the cause.
 */
import Database from "libsql";
import { expect, test } from "vitest";
import { storageTrouble } from "./trouble";

test("a full database is told from a fault, also behind another error", () => {
  const db = new Database(":memory:");
  // At SQLite's usual 4096 bytes a page, three pages hold 12,288, so the blob of 100,000 can't
  // fit.
  db.exec("CREATE TABLE texts (text); PRAGMA max_page_count=3");
  const errorOf = (sql: string): unknown => {
    try {
      db.exec(sql);
    } catch (error) {
      return new Error("Message failed", { cause: error });
    }
    return undefined;
  };
  expect(storageTrouble(errorOf("INSERT INTO texts VALUES (zeroblob(100000))"))).toContain("no room");
  expect(storageTrouble(errorOf("INSERT INTO nothing VALUES (1)"))).toBeUndefined();
  db.close();
});
